// Private: what mouse, keyboard and desktop did, in its order. Which window gets a message is
// decided when the program takes it, by what has the focus, the capture or lies under the mouse then. All of
// it belongs to the thread of the desktop.
#pragma once

#include "platform/windows/keyboard.h"
#include "platform/windows/message_queue.h"
#include "platform/windows/mouse.h"

#include <functional>
#include <variant>

// The mouse went out of all parts of a top-level window.
struct PointerLeft {
    HWND topLevel;
};

// Something to be followed that the desktop did with a window, such as moving or activating it.
using DesktopChange = std::function<void()>;

using InputRecord = std::variant<MouseRecord, KeyRecord, PointerLeft, DesktopChange, MSG>;

void QueueInput(InputRecord record);
// Puts the letters of a key message that was just taken before everything else that waits.
bool QueueLettersOf(const MSG& key);
bool TakeInput(MSG& message, const MessageFilter& filter, bool remove);
void ForgetInput(HWND window);
// Then the press that is being handled is over, even if the button is down again.
bool IsLeftReleaseWaiting();

// The same after some time, for what the desktop may not have settled yet.
void QueueLater(std::chrono::milliseconds delay, DesktopChange change);
