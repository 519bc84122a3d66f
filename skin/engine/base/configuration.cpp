// Values that the program sets once and every library of the skin reads.
#include "skin/engine/base/configuration.h"

#include "platform/numbers.h"

#include "platform/controls/native_look.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int kSlots = 9;

// Longer lengths can only come from damaged files, and would not add up.
constexpr int kLongest = 1 << 20;

// Indexed by slot, with these defaults until the program sets others.
int32_t values[kSlots] = {0, -1, 0, 0, 0x00E2FFFF, 255, 0, 0, 0};
double scale = 1.0;

} // namespace

// Does no range check, so the slot must lie from 0 to 8.
int ConfiguredValue(int slot) {
    return values[slot];
}

double DisplayScale() {
    return scale;
}

int Scaled(int length) {
    // The product is bounded while it is still a double, so a huge length never overflows an int.
    // At a scale of 1.5 a length of 5 gives 7.5, which becomes 7.
    return ToInt(std::clamp<double>(scale * length, -kLongest, kLongest));
}

int ScaledSize(int length) {
    // At a scale of 0.5 a size of 1 would come out as 0 and is raised to 1. Sizes of 0 or less are
    // not scaled, only bounded below.
    return length > 0 ? std::max(1, Scaled(length)) : std::max(length, -kLongest);
}

void Zel0ConfigEngine(int slot, intptr_t value) {
    if (slot == kConfigScale) {
        // The scale arrives as the address of a double. Null keeps the present scale, which is
        // still handed on to the native controls.
        if (value)
            std::memcpy(&scale, reinterpret_cast<const void*>(value), sizeof(scale));
        SetNativeScale(scale);
    } else if (slot >= 0 && slot < kSlots) {
        // The comparison is unsigned, so -1 counts as a huge number and ends as 255, just as 300
        // does.
        values[slot] = slot == kConfigTipAlpha ? static_cast<int32_t>(std::min<uint32_t>(value, 255))
                                               : static_cast<int32_t>(value);
    }
}

int Zel0GetEngineConfig(int slot, void* value) {
    if (slot < 0 || slot >= kSlots || !value)
        return 0;
    if (slot == kConfigScale)
        std::memcpy(value, &scale, sizeof(scale));
    else
        std::memcpy(value, &values[slot], sizeof(values[slot]));
    return 1;
}
