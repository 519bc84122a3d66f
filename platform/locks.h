// Mutexes that clang can follow. Data says which mutex guards it with GUARDED_BY, and a function that is only
// called under one with REQUIRES; `scripts/check-locks` then refuses code that touches or calls them without.
// In the program these are the mutexes of the C++ library.
//
//     Mutex lock_;
//     int count_ GUARDED_BY(lock_) = 0;
//     ...
//     const Guard guard(lock_);
//     ++count_;
#pragma once

#include <mutex>
#include <shared_mutex>

#ifdef __clang__
#define FOR_THREAD_ANALYSIS(attribute) __attribute__((attribute))
#else
#define FOR_THREAD_ANALYSIS(attribute)
#endif

#define GUARDED_BY(mutex) FOR_THREAD_ANALYSIS(guarded_by(mutex))
// The same for what a pointer leads to.
#define PT_GUARDED_BY(mutex) FOR_THREAD_ANALYSIS(pt_guarded_by(mutex))
// Also for a lambda, as in `changed.wait(guard, [this]() REQUIRES(lock_) { return count_ > 0; })`.
#define REQUIRES(mutex) FOR_THREAD_ANALYSIS(requires_capability(mutex))
#define REQUIRES_SHARED(mutex) FOR_THREAD_ANALYSIS(requires_shared_capability(mutex))
// For a function that the analysis can't follow. Say there why it is right.
#define NOT_FOLLOWED FOR_THREAD_ANALYSIS(no_thread_safety_analysis)

template <class Kind>
class FOR_THREAD_ANALYSIS(capability("mutex")) FollowedMutex : public Kind {
public:
    using Plain = Kind;
};

using Mutex = FollowedMutex<std::mutex>;
using RecursiveMutex = FollowedMutex<std::recursive_mutex>;
using SharedMutex = FollowedMutex<std::shared_mutex>;

// Holds a mutex until the end of the scope. Condition variables take it too.
template <class Kind>
class FOR_THREAD_ANALYSIS(scoped_lockable) Guard : public std::unique_lock<typename Kind::Plain> {
    using Base = std::unique_lock<typename Kind::Plain>;

public:
    // Locked first: to the compiler that is the same as std::lock_guard, without any check.
    explicit Guard(Kind& mutex) FOR_THREAD_ANALYSIS(acquire_capability(mutex))
        : Base((mutex.lock(), mutex), std::adopt_lock) {}
    ~Guard() FOR_THREAD_ANALYSIS(release_capability()) {}

    void lock() FOR_THREAD_ANALYSIS(acquire_capability()) { Base::lock(); }
    void unlock() FOR_THREAD_ANALYSIS(release_capability()) { Base::unlock(); }
};

// Holds two, whichever of them others take first.
template <class Kind>
class FOR_THREAD_ANALYSIS(scoped_lockable) GuardOfTwo {
public:
    GuardOfTwo(Kind& first, Kind& second) FOR_THREAD_ANALYSIS(acquire_capability(first, second))
        : guard_(first, second) {}
    ~GuardOfTwo() FOR_THREAD_ANALYSIS(release_capability()) {}

private:
    std::scoped_lock<Kind, Kind> guard_;
};

// Holds a mutex together with others who only read.
class FOR_THREAD_ANALYSIS(scoped_lockable) SharedGuard : public std::shared_lock<std::shared_mutex> {
public:
    explicit SharedGuard(SharedMutex& mutex) FOR_THREAD_ANALYSIS(acquire_shared_capability(mutex))
        : std::shared_lock<std::shared_mutex>(mutex) {}
    ~SharedGuard() FOR_THREAD_ANALYSIS(release_capability()) {}
};
