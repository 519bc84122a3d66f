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
#include <pthread.h>
#include <set>

namespace {

using Clock = std::chrono::steady_clock;
using Path = std::filesystem::path;

constexpr std::chrono::milliseconds kBetweenLooks(40);
// How much less there is for a disk that is silent already, and the least that a busy computer needs.
constexpr int kImpatience = 10;
constexpr std::chrono::milliseconds kLeastPatience(50);

// Where errands were left behind that still haven't come back.
struct SilentPlaces {
    Mutex lock;
    std::multiset<std::string> places GUARDED_BY(lock);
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
    Path place = "/";
    for (const Mount& mount : Mounts())
        if (IsInside(path, mount.folder) && IsInside(mount.folder, place))
            place = mount.folder;
    return IsInside(home ? home : "/", place) ? path.parent_path() : place;
}

class Where {
public:
    explicit Where(std::u16string path) : path_(std::move(path)) {}
    std::u16string Get() const {
        const Guard guard(lock_);
        return path_;
    }
    void Set(const std::u16string& path) {
        const Guard guard(lock_);
        path_ = path;
    }

private:
    mutable Mutex lock_;
    std::u16string path_ GUARDED_BY(lock_);
};

// On the thread of an errand.
thread_local const std::atomic<bool>* isGivenUpHere = nullptr;
thread_local Where* here = nullptr;

} // namespace

struct ErrandThread::State {
    Where where;
    std::atomic<bool> isGivenUp = false;
    Mutex lock;
    std::condition_variable ended;
    bool hasEnded GUARDED_BY(lock) = false;
    std::optional<clockid_t> clock GUARDED_BY(lock);      // the time that its thread has computed
    std::chrono::nanoseconds computed GUARDED_BY(lock){}; // when it was last heard of
    Clock::time_point lastHeard GUARDED_BY(lock) = Clock::now();
    std::optional<std::string> silentPlace GUARDED_BY(lock);

    explicit State(std::u16string where) : where(std::move(where)) {}

    void Begin() {
        clockid_t own;
        const Guard guard(lock);
        if (pthread_getcpuclockid(pthread_self(), &own) == 0)
            clock = own;
        isGivenUpHere = &isGivenUp;
        here = &where;
    }
    void End() {
        const Guard guard(lock);
        hasEnded = true;
        ended.notify_all();
        if (!silentPlace)
            return;
        const Guard silence(Silent().lock);
        Silent().places.erase(Silent().places.find(*silentPlace));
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
        return Clock::now() - lastHeard;
    }
    // While the disk is silent for others already, there is little patience.
    std::chrono::milliseconds Left(std::chrono::milliseconds time) const {
        const Guard silence(Silent().lock);
        const bool isSilent = !Silent().places.empty() && Silent().places.contains(PlaceOf(where.Get()));
        return isSilent ? std::min(time, std::max(time / kImpatience, kLeastPatience)) : time;
    }
    void LeaveBehind() REQUIRES(lock) {
        isGivenUp = true;
        silentPlace = PlaceOf(where.Get());
        const Guard silence(Silent().lock);
        Silent().places.insert(*silentPlace);
    }
};

bool IsGivenUp() {
    return isGivenUpHere && *isGivenUpHere;
}

void TellPlace(const std::u16string& where) {
    if (here)
        here->Set(where);
}

ErrandThread::ErrandThread(std::u16string where, std::function<void()> work)
    : state_(std::make_shared<State>(std::move(where))) {
    StartBackgroundThread([state = state_, work = std::move(work)]() mutable {
        state->Begin();
        work();
        work = nullptr; // what it holds goes first
        state->End();
    });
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
