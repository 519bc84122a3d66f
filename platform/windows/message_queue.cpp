// Posted and sent messages, quitting and timers of one thread.
#include "platform/windows/message_queue.h"
#include "platform/drawing/desktop.h"
#include "platform/kernel/threads.h"
#include "platform/system/clock.h"
#include "platform/windows/desktop_events.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <map>

static Mutex queuesLock;

static auto& Queues() REQUIRES(queuesLock) {
    static auto* queues = new std::map<DWORD, std::shared_ptr<MessageQueue>>; // outlives every thread
    return *queues;
}

bool MessageFilter::Passes(HWND target, UINT message) const {
    const bool wanted = (!first && !last) || (message >= first && message <= last);
    if (!wanted || !window) {
        return wanted;
    }
    if (window == reinterpret_cast<HWND>(static_cast<intptr_t>(-1))) {
        return !target;
    }
    return target == window || IsChild(window, target);
}

struct MessageQueue::Owner {
    std::shared_ptr<MessageQueue> queue = std::make_shared<MessageQueue>();

    Owner() {
        const Guard guard(queuesLock);
        Queues()[queue->thread_] = queue;
    }
    ~Owner() {
        queue->End();
        const Guard guard(queuesLock);
        Queues().erase(queue->thread_);
    }
};

const std::shared_ptr<MessageQueue>& MessageQueue::Mine() {
    thread_local Owner owner;
    return owner.queue;
}

std::shared_ptr<MessageQueue> MessageQueue::OfThread(DWORD thread) {
    const Guard guard(queuesLock);
    const auto found = Queues().find(thread);
    return found == Queues().end() ? nullptr : found->second;
}

MessageQueue::MessageQueue() : thread_(GetCurrentThreadId()) {}

void MessageQueue::End() {
    std::deque<SentMessage*> unanswered;
    {
        const Guard guard(lock_);
        ended_ = true;
        posted_.clear();
        unanswered.swap(sent_);
    }
    for (SentMessage* sent : unanswered) {
        Answer(*sent, 0);
    }
    ForgetWindows(*this);
}

void MessageQueue::Wake() {
    {
        const Guard guard(lock_);
        ++arrivals_;
    }
    changed_.notify_all();
    if (GetCurrentThreadId() != thread_) {
        WakeDesktopThread(thread_);
    }
}

bool MessageQueue::Post(const MSG& message) {
    {
        const Guard guard(lock_);
        if (ended_) {
            return false;
        }
        posted_.push_back(message);
    }
    Wake();
    return true;
}

void MessageQueue::Answer(SentMessage& sent, LRESULT result) {
    MessageQueue& sender = *sent.sender;
    const Guard guard(sender.lock_);
    sent.result = result;
    sent.answered = true; // from here on the record may be gone
    ++sender.arrivals_;
    sender.changed_.notify_all();
}

LRESULT MessageQueue::Send(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    MessageQueue& mine = *Mine();
    SentMessage sent{window, message, wParam, lParam, &mine};
    {
        const Guard guard(lock_);
        if (ended_) {
            return 0;
        }
        sent_.push_back(&sent);
    }
    Wake();
    // Meanwhile this thread answers what others send to its own windows, or two threads could wait for each
    // other.
    Guard guard(mine.lock_);
    while (!sent.answered) {
        if (mine.sent_.empty()) {
            mine.changed_.wait(guard);
        } else {
            guard.unlock();
            mine.AnswerSentMessages();
            guard.lock();
        }
    }
    return sent.result;
}

void MessageQueue::AnswerSentMessages() {
    for (;;) {
        SentMessage* next = nullptr;
        {
            const Guard guard(lock_);
            arrivalsSeen_ = arrivals_;
            if (sent_.empty()) {
                return;
            }
            next = sent_.front();
            sent_.pop_front();
        }
        const auto window = FindWindowRecord(next->window);
        Answer(*next, window ? Call(*window, next->message, next->wParam, next->lParam) : 0);
    }
}

void MessageQueue::Forget(HWND window) {
    const Guard guard(lock_);
    std::erase_if(posted_, [&](const MSG& message) { return message.hwnd == window; });
    std::erase_if(timers_, [&](const Timer& timer) { return timer.window == window; });
}

bool MessageQueue::TakePosted(MSG& message, const MessageFilter& filter, bool remove) {
    Guard guard(lock_);
    for (size_t i = 0; i < posted_.size(); ++i) {
        const MSG candidate = posted_[i];
        guard.unlock(); // the filter may look at windows; only this thread takes messages out
        const bool passes = filter.Passes(candidate.hwnd, candidate.message);
        guard.lock();
        if (passes) {
            message = candidate;
            if (remove) {
                posted_.erase(posted_.begin() + static_cast<ptrdiff_t>(i));
            }
            return true;
        }
    }
    return false;
}

bool MessageQueue::TakeQuit(MSG& message, bool remove) {
    if (!quitCode_) {
        return false;
    }
    message = {nullptr, WM_QUIT, static_cast<WPARAM>(*quitCode_), 0, GetTickCount(), {}};
    if (remove) {
        quitCode_.reset();
    }
    return true;
}

bool MessageQueue::TakeTimer(MSG& message, const MessageFilter& filter, bool remove) {
    const auto now = Clock::now();
    std::vector<Timer> due;
    {
        const Guard guard(lock_);
        std::ranges::copy_if(timers_, std::back_inserter(due),
                             [&](const Timer& timer) { return timer.due <= now; });
    }
    std::ranges::stable_sort(due, {}, &Timer::due);
    // Without the lock, as the filter may look at windows. Another thread may end one meanwhile.
    const auto first =
        std::ranges::find_if(due, [&](const Timer& timer) { return filter.Passes(timer.window, WM_TIMER); });
    if (first == due.end()) {
        return false;
    }
    message = {first->window,  WM_TIMER, first->number, reinterpret_cast<LPARAM>(first->procedure),
               GetTickCount(), {}};
    if (remove) {
        const Guard guard(lock_);
        for (Timer& timer : timers_) {
            if (timer.window == first->window && timer.number == first->number) {
                // ticks that were missed are not made up for
                timer.due += timer.interval * ((now - timer.due) / timer.interval + 1);
            }
        }
    }
    return true;
}

std::optional<MessageQueue::Clock::time_point> MessageQueue::NextTimer() const {
    const Guard guard(lock_);
    const auto first = std::min_element(timers_.begin(), timers_.end(),
                                        [](const Timer& a, const Timer& b) { return a.due < b.due; });
    return first == timers_.end() ? std::nullopt : std::optional(first->due);
}

void MessageQueue::Wait() {
    const auto timer = NextTimer();
    if (OnDesktopThread()) {
        WaitForDesktopEvents(timer);
        return;
    }
    Guard guard(lock_);
    const auto changed = [&]() REQUIRES(lock_) { return arrivals_ != arrivalsSeen_; };
    if (timer) {
        changed_.wait_until(guard, *timer, changed);
    } else {
        changed_.wait(guard, changed);
    }
}

uintptr_t MessageQueue::StartTimer(HWND window, uintptr_t number, std::chrono::milliseconds interval,
                                   TIMERPROC procedure) {
    const Guard guard(lock_);
    if (!window) { // such a timer gets a number of its own, unless it is set again
        const bool known = std::any_of(timers_.begin(), timers_.end(), [&](const Timer& timer) {
            return !timer.window && timer.number == number;
        });
        static std::atomic<uintptr_t> last = 0x7000;
        number = known ? number : ++last;
    }
    Erase(window, number);
    timers_.push_back({window, number, interval, procedure, Clock::now() + interval});
    return number;
}

bool MessageQueue::StopTimer(HWND window, uintptr_t number) {
    const Guard guard(lock_);
    return Erase(window, number);
}

bool MessageQueue::Erase(HWND window, uintptr_t number) {
    return std::erase_if(timers_, [&](const Timer& timer) {
               return timer.window == window && timer.number == number;
           }) > 0;
}
