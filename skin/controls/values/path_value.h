// Private: the text of a path, in one buffer that is read and written as 8-bit text or as UTF-16.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

#include <array>

struct PathValue : ZelClass<PathValue, kClassPathValue> {
    static constexpr bool kCopiesShare = true;

    alignas(char16_t) std::array<std::byte, MAX_PATH * sizeof(char16_t)> bytes = {};

    Word Handle(const Call& call);
};
