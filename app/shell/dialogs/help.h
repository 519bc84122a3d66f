// The pages of the folder Help, shown in the user's browser.
#pragma once

#include "platform/types.h"

enum class HelpPage { kTutorial, kQuestions, kSupport };

// Posted to the main window when no browser shows the page.
constexpr UINT kMessageNoBrowser = 10002;

void OpenTutorialLink(HelpPage page = HelpPage::kTutorial);
