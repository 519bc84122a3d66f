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
constexpr int kImpatience = 10; // how much less there is for a disk that is silent already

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

bool IsInside(const Path& path, const Path& folder) {
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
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

thread_local const std::atomic<bool>* isGivenUpHere = nullptr;

} // namespace

struct ErrandThread::State {
    const std::u16string where;
    std::atomic<bool> isGivenUp = false;
    Mutex lock;
    std::condition_variable ended;
    bool hasEnded GUARDED_BY(lock) = false;
    std::optional<clockid_t> clock GUARDED_BY(lock); // the time that its thread has computed
    std::optional<std::string> silentPlace GUARDED_BY(lock);

    explicit State(std::u16string where) : where(std::move(where)) {}

    void Begin() {
        clockid_t own;
        const Guard guard(lock);
        if (pthread_getcpuclockid(pthread_self(), &own) == 0)
            clock = own;
        isGivenUpHere = &isGivenUp;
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
    void LeaveBehind() REQUIRES(lock) {
        isGivenUp = true;
        silentPlace = PlaceOf(where);
        const Guard silence(Silent().lock);
        Silent().places.insert(*silentPlace);
    }
};

bool IsGivenUp() {
    return isGivenUpHere && *isGivenUpHere;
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
    std::chrono::milliseconds time = patience.time;
    {
        const Guard silence(Silent().lock);
        if (!Silent().places.empty() && Silent().places.contains(PlaceOf(state.where)))
            time /= kImpatience;
    }
    Guard guard(state.lock);
    std::chrono::nanoseconds computed = state.Computed();
    Clock::time_point lastHeard = Clock::now();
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
            if (const auto now = state.Computed(); now != computed) {
                computed = now;
                lastHeard = Clock::now();
            }
        }
        if (!state.hasEnded && Clock::now() - lastHeard >= time) {
            state.LeaveBehind();
            return false;
        }
    }
    return true;
}
