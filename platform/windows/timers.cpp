/*
 * Checks and bounds what a caller asks of a timer, then leaves the timer itself to the caller's
 * own message queue.
 */
#include "platform/windows/timers.h"
#include "platform/windows/message_queue.h"
#include "platform/windows/window_private.h"

uintptr_t SetTimer(HWND window, uintptr_t timer, UINT milliseconds, TIMERPROC procedure) {
    constexpr UINT kShortest = 10, kLongest = 0x7FFFFFFF;
    const auto& queue = MessageQueue::Mine();
    if (window) {
        const auto record = FindWindowRecord(window);
        // The timer would be started in the caller's queue, so a window that belongs to another
        // queue is refused.
        if (!record || record->queue != queue) {
            return 0;
        }
    }
    // An interval of 0 becomes 10 ms.
    const std::chrono::milliseconds interval(std::clamp(milliseconds, kShortest, kLongest));
    const uintptr_t number = queue->StartTimer(window, timer, interval, procedure);
    return window ? std::max<uintptr_t>(number, 1) : number; // a window's timer 0 was started all the same
}

BOOL KillTimer(HWND window, uintptr_t timer) {
    return MessageQueue::Mine()->StopTimer(window, timer);
}
