// Private to raw/. For what a call changes for its own run: every way out puts it back.
#pragma once

#include <type_traits>
#include <utility>

namespace raw {

template <typename Value>
class Restoring {
public:
    Restoring(Value& place, std::type_identity_t<Value> meanwhile)
        : place_(place), before_(std::exchange(place, std::move(meanwhile))) {}
    explicit Restoring(Value& place) : Restoring(place, place) {}
    Restoring(const Restoring&) = delete;
    ~Restoring() { place_ = std::move(before_); }

private:
    Value& place_;
    Value before_;
};

template <typename Action>
class OnLeaving {
public:
    explicit OnLeaving(Action action) : action_(action) {}
    OnLeaving(const OnLeaving&) = delete;
    ~OnLeaving() { action_(); }

private:
    Action action_;
};

} // namespace raw
