#include "platform/errand.h"

#include "platform/background_threads.h"
#include "platform/kernel/mounts.h"
#include "platform/locks.h"
#include "platform/system/text.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdlib>
#include <ctime>
#include <map>
#include <pthread.h>

namespace {

using Clock = std::chrono::steady_clock;
using Path = std::filesystem::path;

constexpr std::chrono::milliseconds kBetweenLooks(40);
// The least for a disk that is silent already, as a part of what others get, and what a busy computer needs.
constexpr int kImpatience = 10;
constexpr std::chrono::milliseconds kLeastPatience(50);

// Where errands were left behind that still haven't come back, and since when nothing was heard of them.
struct SilentPlaces {
    using Since = std::multimap<std::string, Clock::time_point>;
    Mutex lock;
    Since places GUARDED_BY(lock);
};

// It is never destroyed: a thread may come back while the process ends.
SilentPlaces& Silent() {
    static auto& silent = *new SilentPlaces;
    return silent;
}

// The disk, by the host's table. On the home folder's own disk a link may lead anywhere: there it is the
// folder.
std::string PlaceOf(const std::u16string& where) {
    const Path path = ToHostPath(where);
    if (!path.is_absolute())
        return path;
    const char* home = std::getenv("HOME");
    const Path place = MountOf(path);
    return IsInside(home ? home : "/", place) ? path.parent_path() : place;
}

// What the work tells of itself.
class Told {
public:
    explicit Told(std::u16string place) : place_(std::move(place)) {}
    std::u16string Place() const {
        const Guard guard(lock_);
        return place_;
    }
    void SetPlace(const std::u16string& place) {
        const Guard guard(lock_);
        place_ = place;
    }
    std::atomic<std::chrono::milliseconds> sending{};

private:
    mutable Mutex lock_;
    std::u16string place_ GUARDED_BY(lock_);
};

// On the thread of an errand.
thread_local const std::atomic<bool>* isGivenUpHere = nullptr;
thread_local Told* here = nullptr;

} // namespace

struct ErrandThread::State {
    Told told;
    std::function<void()> work; // for whoever does it
    std::atomic<bool> isGivenUp = false;
    Mutex lock;
    std::condition_variable ended;
    bool hasEnded GUARDED_BY(lock) = false;
    std::optional<clockid_t> clock GUARDED_BY(lock);      // the time that its thread has computed
    std::chrono::nanoseconds computed GUARDED_BY(lock){}; // when it was last heard of
    Clock::time_point lastHeard GUARDED_BY(lock) = Clock::now();
    std::optional<SilentPlaces::Since::iterator> silence GUARDED_BY(lock);

    State(std::u16string where, std::function<void()> work) : told(std::move(where)), work(std::move(work)) {}

    void Begin() {
        clockid_t own;
        const Guard guard(lock);
        if (pthread_getcpuclockid(pthread_self(), &own) == 0)
            clock = own;
        isGivenUpHere = &isGivenUp;
        here = &told;
    }
    void Work() {
        work();
        work = nullptr; // what it holds goes first
        const Guard guard(lock);
        hasEnded = true;
        ended.notify_all();
        if (!silence)
            return;
        const Guard silenceGuard(Silent().lock);
        Silent().places.erase(*silence);
    }
    // It stands still while it waits for a disk, and gets on a little with each answer of it.
    std::chrono::nanoseconds Computed() const REQUIRES(lock) {
        timespec time{};
        if (clock)
            clock_gettime(*clock, &time);
        return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
    }
    Clock::duration Silence() REQUIRES(lock) {
        if (const auto now = Computed(); now != computed) {
            computed = now;
            lastHeard = Clock::now();
        }
        return Clock::now() - lastHeard - told.sending.load();
    }
    // What others have waited for the disk already counts: one that wakes up gets its time all the same.
    std::chrono::milliseconds Left(std::chrono::milliseconds time) const {
        const Guard guard(Silent().lock);
        if (Silent().places.empty())
            return time;
        const Clock::time_point now = Clock::now();
        Clock::time_point since = now;
        const auto [first, last] = Silent().places.equal_range(PlaceOf(told.Place()));
        for (auto place = first; place != last; ++place)
            since = std::min(since, place->second);
        const auto left = time - std::chrono::duration_cast<std::chrono::milliseconds>(now - since);
        return std::min(time, std::max({left, time / kImpatience, kLeastPatience}));
    }
    void LeaveBehind() REQUIRES(lock) {
        isGivenUp = true;
        const std::string place = PlaceOf(told.Place());
        const Guard guard(Silent().lock);
        silence = Silent().places.emplace(place, lastHeard);
    }
};

bool IsGivenUp() {
    return isGivenUpHere && *isGivenUpHere;
}

void TellPlace(const std::u16string& where) {
    if (here)
        here->SetPlace(where);
}

void TellSending(int64_t bytes) {
    constexpr int64_t kSlowest = 100; // bytes in a millisecond
    if (here)
        here->sending = std::chrono::milliseconds(bytes / kSlowest);
}

ErrandThread::ErrandThread(std::u16string where, std::function<void()> work)
    : state_(std::make_shared<State>(std::move(where), std::move(work))) {
    const auto send = [state = state_] {
        state->Begin();
        state->Work();
    };
    if (!StartBackgroundThread(send))
        state_->Work();
}

ErrandThread::~ErrandThread() {
    if (state_)
        state_->isGivenUp = true;
}

bool ErrandThread::HasEnded() const {
    const Guard guard(state_->lock);
    return state_->hasEnded;
}

bool ErrandThread::Wait(const Patience& patience) {
    State& state = *state_;
    const std::chrono::milliseconds time = state.Left(patience.time);
    Guard guard(state.lock);
    state.computed = state.Computed();
    state.lastHeard = Clock::now();
    while (!state.ended.wait_for(guard, std::min(time, kBetweenLooks),
                                 [&]() REQUIRES(state.lock) { return state.hasEnded; })) {
        if (patience.goOn) {
            guard.unlock();
            const bool goesOn = patience.goOn();
            guard.lock();
            if (!goesOn && !state.hasEnded) {
                state.isGivenUp = true;
                return false;
            }
        }
        if (!state.hasEnded && (patience.goOn ? state.Silence() : Clock::now() - state.lastHeard) >= time) {
            state.LeaveBehind();
            return false;
        }
    }
    return true;
}

bool ErrandThread::IsSilentFor(std::chrono::milliseconds time) {
    time = state_->Left(time);
    const Guard guard(state_->lock);
    return !state_->hasEnded && state_->Silence() >= time;
}
