// Private. Things of which every busy core needs one of its own, such as counters that are summed up at the
// end. They are made when they are first needed.
#pragma once

#include "platform/locks.h"

#include <functional>
#include <list>

namespace ops {

template <class Thing>
class PerCore {
public:
    // One call of `make` runs at a time.
    explicit PerCore(std::function<Thing()> make = [] { return Thing{}; }) : make_(std::move(make)) {}

    // work(Thing&) has it to itself. When the work throws, the thing is dropped.
    template <class Work>
    void Use(Work work) {
        std::list<Thing> taken;
        {
            Guard guard(lock_);
            if (idle_.empty())
                idle_.push_back(make_());
            taken.splice(taken.begin(), idle_, idle_.begin());
        }
        work(taken.front());
        Guard guard(lock_);
        idle_.splice(idle_.begin(), taken);
    }

    // When the cores have finished.
    const std::list<Thing>& All() const NOT_FOLLOWED { return idle_; }

private:
    Mutex lock_;
    std::function<Thing()> make_ GUARDED_BY(lock_);
    std::list<Thing> idle_ GUARDED_BY(lock_);
};

} // namespace ops
