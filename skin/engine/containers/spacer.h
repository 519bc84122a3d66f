// Private: a gap of a given length among the children of a container.
#pragma once

#include "skin/engine/engine.h"

struct Spacer : ZelClass<Spacer, kClassSpacer> {
    ZelObject owner = nullptr;
    int32_t length = 0;
    int32_t id = 0;

    Spacer() = default;
    Spacer(const Spacer& other) : ZelClass(other), length(other.length), id(other.id) {}

    Word Handle(const Call& call);
};
