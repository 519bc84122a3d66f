// Private: what waits for the windows of one thread.
#pragma once

#include "platform/locks.h"
#include "platform/windows/messages.h"
#include "platform/windows/timers.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <optional>
#include <vector>

struct MessageFilter {
    HWND window = nullptr;
    UINT first = 0, last = 0;

    bool Passes(HWND target, UINT message) const;
};

// A message of the calling thread: posted ones first, then input, painting and timers. Sent ones are answered
// on the way. Without `looksAtDesktop` only what is known already counts.
bool TakeMessage(MSG& message, const MessageFilter& filter, bool remove, bool looksAtDesktop);

class MessageQueue {
public:
    using Clock = std::chrono::steady_clock;

    // The queue of the calling thread, made at the first call.
    static const std::shared_ptr<MessageQueue>& Mine();
    // Null for a thread that has none.
    static std::shared_ptr<MessageQueue> OfThread(DWORD thread);

    MessageQueue();

    // --- from any thread
    bool Post(const MSG& message);                                         // false when its thread has ended
    LRESULT Send(HWND window, UINT message, WPARAM wParam, LPARAM lParam); // waits for the answer
    // Makes the thread look into its queue again.
    void Wake();
    // The window is gone: so are its messages and timers.
    void Forget(HWND window);

    // --- from the queue's own thread
    void AnswerSentMessages();
    bool TakePosted(MSG& message, const MessageFilter& filter, bool remove);
    bool TakeQuit(MSG& message, bool remove);
    bool TakeTimer(MSG& message, const MessageFilter& filter, bool remove);
    void Quit(int code) { quitCode_ = code; }
    // Until something comes in from another thread or a timer is due. Desktop events are waited for as well
    // where they arrive.
    void Wait();

    uintptr_t StartTimer(HWND window, uintptr_t timer, std::chrono::milliseconds interval,
                         TIMERPROC procedure);
    bool StopTimer(HWND window, uintptr_t timer);
    std::optional<Clock::time_point> NextTimer() const;

private:
    struct Owner; // ends the queue with its thread

    struct SentMessage {
        HWND window;
        UINT message;
        WPARAM wParam;
        LPARAM lParam;
        MessageQueue* sender;
        LRESULT result = 0;
        bool answered = false;
    };
    struct Timer {
        HWND window;
        uintptr_t number;
        std::chrono::milliseconds interval;
        TIMERPROC procedure;
        Clock::time_point due;
    };

    void End();
    bool Erase(HWND window, uintptr_t timer) REQUIRES(lock_);
    static void Answer(SentMessage& sent, LRESULT result);

    const DWORD thread_;
    mutable Mutex lock_;
    std::condition_variable changed_;
    std::deque<MSG> posted_ GUARDED_BY(lock_);
    std::deque<SentMessage*> sent_ GUARDED_BY(lock_);
    uint64_t arrivals_ GUARDED_BY(lock_) = 0;
    bool ended_ GUARDED_BY(lock_) = false;
    std::vector<Timer> timers_ GUARDED_BY(lock_);

    uint64_t arrivalsSeen_ = 0;
    std::optional<int> quitCode_;
};
