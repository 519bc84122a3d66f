#include "platform/windows/messages.h"
#include "platform/drawing/desktop.h"
#include "platform/system/clock.h"
#include "platform/system/text.h"
#include "platform/windows/desktop_events.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/shared_windows_private.h"
#include "platform/windows/update_regions.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

// The message that this thread took last.
static thread_local MSG lastTaken = {};

// Since when this thread has found nothing but posted messages.
static thread_local std::optional<MessageQueue::Clock::time_point> floodedSince;

static bool IsFlooded() {
    constexpr std::chrono::milliseconds kPatience(30);
    return floodedSince && MessageQueue::Clock::now() - *floodedSince > kPatience;
}

bool TakeMessage(MSG& message, const MessageFilter& filter, bool remove, bool looksAtDesktop) {
    MessageQueue& queue = *MessageQueue::Mine();
    const bool hasInput = OnDesktopThread();
    const auto takePosted = [&] {
        queue.AnswerSentMessages();
        if (!queue.TakePosted(message, filter, remove)) {
            return false;
        }
        floodedSince = floodedSince.value_or(MessageQueue::Clock::now());
        return true;
    };
    const auto takeOther = [&] {
        return queue.TakeQuit(message, remove) ||
               (hasInput && (TakeInput(message, filter, remove) || TakePaint(message, filter)));
    };
    if (hasInput && looksAtDesktop && DesktopEventsAreOverdue()) {
        HandleDesktopEvents();
    }
    // Messages that keep being posted let one of the others through now and then.
    bool found = IsFlooded() && (takeOther() || queue.TakeTimer(message, filter, remove));
    if (found || !takePosted()) {
        floodedSince.reset();
        found = found || takeOther();
        if (!found && hasInput && looksAtDesktop) {
            HandleDesktopEvents();
            found = takePosted() || takeOther();
        }
        // Following the desktop may have posted one, and nothing would wake this thread for it.
        if (!found && !takePosted() && !queue.TakeTimer(message, filter, remove)) {
            return false;
        }
    }
    if (remove) {
        lastTaken = message;
    }
    return true;
}

BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last) {
    MSG found;
    while (!TakeMessage(found, {window, first, last}, true, true)) {
        MessageQueue::Mine()->Wait();
    }
    if (message) {
        *message = found;
    }
    return found.message != WM_QUIT;
}

BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
    MSG found;
    if (!TakeMessage(found, {window, first, last}, remove & PM_REMOVE, true)) {
        return FALSE;
    }
    if (message) {
        *message = found;
    }
    return TRUE;
}

BOOL GetMessageA(MSG* message, HWND window, UINT first, UINT last) {
    return GetMessageW(message, window, first, last);
}
BOOL PeekMessageA(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
    return PeekMessageW(message, window, first, last, remove);
}

BOOL TranslateMessage(const MSG* message) {
    const bool isKey = message && message->message >= WM_KEYDOWN && message->message <= WM_SYSKEYUP;
    if (isKey && (message->message == WM_KEYDOWN || message->message == WM_SYSKEYDOWN)) {
        QueueLettersOf(*message);
    }
    return isKey;
}

LRESULT DispatchMessageW(const MSG* message) {
    if (!message) {
        return 0;
    }
    if (message->message == WM_TIMER && message->lParam) {
        const auto procedure = reinterpret_cast<TIMERPROC>(message->lParam);
        procedure(message->hwnd, WM_TIMER, message->wParam, GetTickCount());
        return 0;
    }
    const auto window = FindWindowRecord(message->hwnd);
    return window ? Call(*window, message->message, message->wParam, message->lParam) : 0;
}

LRESULT DispatchMessageA(const MSG* message) {
    return DispatchMessageW(message);
}

BOOL PostMessageW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const MSG record{handle, message, wParam, lParam, GetTickCount(), LastMousePoint()};
    if (!handle) {
        return MessageQueue::Mine()->Post(record);
    }
    const auto window = FindWindowRecord(handle);
    return window ? window->queue && window->queue->Post(record) : PostToSharedWindow(record);
}

BOOL PostThreadMessageW(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto queue = MessageQueue::OfThread(thread);
    return queue && queue->Post({nullptr, message, wParam, lParam, GetTickCount(), LastMousePoint()});
}

BOOL PostMessageA(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return PostMessageW(window, message, wParam, lParam);
}
BOOL PostThreadMessageA(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam) {
    return PostThreadMessageW(thread, message, wParam, lParam);
}

void PostQuitMessage(int code) {
    MessageQueue::Mine()->Quit(code);
}

LRESULT SendMessageW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto window = FindWindowRecord(handle);
    if (!window) {
        return 0;
    }
    if (!window->queue || window->queue == MessageQueue::Mine()) {
        return Call(*window, message, wParam, lParam);
    }
    return window->queue->Send(handle, message, wParam, lParam);
}

LRESULT SendMessageA(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_SETTEXT && lParam) {
        const std::u16string text = ToUtf16(reinterpret_cast<const char*>(lParam));
        return SendMessageW(window, message, wParam, reinterpret_cast<LPARAM>(text.c_str()));
    }
    if (message == WM_GETTEXT && lParam && wParam) {
        std::u16string text(static_cast<size_t>(GetWindowTextLengthW(window)) + 1, u'\0');
        SendMessageW(window, message, text.size(), reinterpret_cast<LPARAM>(text.data()));
        std::string narrow = ToUtf8(text.c_str());
        size_t length = std::min(narrow.size(), wParam - 1);
        while (length < narrow.size() && (narrow[length] & 0xC0) == 0x80) { // never half a letter
            --length;
        }
        narrow.resize(length);
        std::memcpy(reinterpret_cast<char*>(lParam), narrow.c_str(), length + 1);
        return static_cast<LRESULT>(length);
    }
    return SendMessageW(window, message, wParam, lParam);
}

LONG GetMessageTime() {
    return static_cast<LONG>(lastTaken.time);
}

DWORD GetMessagePos() {
    return static_cast<DWORD>(MAKELPARAM(lastTaken.pt.x, lastTaken.pt.y));
}

int TranslateAcceleratorW(HWND, HACCEL, const MSG*) {
    return 0;
}
