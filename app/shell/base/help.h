// The pages of the folder Help, shown in the user's browser.
#pragma once

enum class HelpPage { kTutorial, kQuestions, kSupport };

void OpenTutorialLink(HelpPage page = HelpPage::kTutorial);
