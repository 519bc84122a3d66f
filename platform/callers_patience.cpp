/*
 * Keeps a pointer to the innermost CallersPatience of each thread; its end brings back the one
 * outside it.
 */
#include "platform/callers_patience.h"

static thread_local CallersPatience* callersPatience = nullptr;

CallersPatience::CallersPatience(Patience patience)
    : patience_(std::move(patience)), outside_(std::exchange(callersPatience, this)) {}

CallersPatience::~CallersPatience() {
    callersPatience = outside_;
}

CallersPatience* CallersPatience::Find() {
    return callersPatience;
}
