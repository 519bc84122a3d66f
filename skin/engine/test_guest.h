// For tests: what a host puts among the elements without being one. It lies everywhere and knows no parent.
#pragma once

#include "skin/engine/element_calls.h"

struct Guest : ZelClass<Guest, Tag("gues")> {
    Word Handle(const Call& call) {
        return call.message == kGetPosition ? Word(1) : call.message == kElementHitTest ? self : call.Base();
    }
};
