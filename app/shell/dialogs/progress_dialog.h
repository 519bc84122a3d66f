// The one window that shows how far long work is. All other windows are disabled while it is open.
#pragma once

#include "platform/types.h"

#include <string>

void ProgressShow(const std::u16string& text, HWND owner, bool cancelAllowed);
// Handles the messages that wait. True when the user has cancelled; the window is then closed. False while
// none is open. A null text keeps the one that is there.
bool ProgressSetPercent(const char16_t* text, int percent);
// Only handles the messages, for work that doesn't know how far the whole is. The same answer, but the window
// stays until the next call of the other, which tells it again.
bool ProgressKeepAlive();
// For the user's wish to end the program. True when work goes on: that is finished first, unless he cancels
// it, and then the main window is asked to close, with a first word of 1: it does so once no dialog is open.
bool ProgressPutsOffEnd();
void ProgressAllowCancel(bool allowed);
void ProgressClose();
bool ProgressIsCancellable();
bool ProgressIsOpen();
