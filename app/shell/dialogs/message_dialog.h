// Every question, warning and error of the program.
#pragma once

#include "app/shell/base/strings.h"

#include <span>

// One choice of buttons and one icon.
constexpr uint32_t kButtonsOk = 0;
constexpr uint32_t kButtonsOkCancel = 1;
constexpr uint32_t kButtonsYesNoCancel = 3;
constexpr uint32_t kButtonsYesNo = 4;
constexpr uint32_t kIconError = 0x10;
constexpr uint32_t kIconQuestion = 0x20;
constexpr uint32_t kIconWarning = 0x30;
constexpr uint32_t kIconInformation = 0x40;

// Enter is Yes or OK; Esc is Cancel, else No, else kAnswerNone.
constexpr int kAnswerNone = -1;
constexpr int kAnswerOk = 1;
constexpr int kAnswerCancel = 2;
constexpr int kAnswerYes = 6;
constexpr int kAnswerNo = 7;

// Those that take a number don't tell a user that a disk is silent when he has just given it up himself.
// These three bring the main window to the front first.
int ShowMessageById(int stringId, uint32_t flags);
// Their names stand below the text.
int ShowMessageAboutFiles(std::span<const std::u16string> paths, int stringId, uint32_t flags);
int ShowMessageActivated(const std::u16string& text, uint32_t flags);

int ShowMessageTextById(HWND parent, int stringId, uint32_t flags);
int ShowMessageWithParent(HWND parent, const std::u16string& text, uint32_t flags);
