// Private. Things of which every busy core needs one of its own, such as counters that are summed up at the
// end. They are made when they are first needed.
#pragma once

#include <functional>
#include <list>
#include <mutex>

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
            std::lock_guard guard(lock_);
            if (idle_.empty())
                idle_.push_back(make_());
            taken.splice(taken.begin(), idle_, idle_.begin());
        }
        work(taken.front());
        std::lock_guard guard(lock_);
        idle_.splice(idle_.begin(), taken);
    }

    // When the cores have finished.
    const std::list<Thing>& All() const { return idle_; }

private:
    std::function<Thing()> make_;
    std::list<Thing> idle_;
    std::mutex lock_;
};

} // namespace ops
