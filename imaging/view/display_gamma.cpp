/*
 * Turns the shared gamma values into lookup tables and runs pixels through them. DisplayGamma
 * hands out the setting itself for changing, and GammaFor compares it with the values its tables
 * were made from, so a change takes effect at the next call. CorrectGamma works in place, so each
 * run over the same pixels corrects them once more.
 */
#include "imaging/view/display_gamma.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::array<int32_t, 3> kNeutral{1000, 1000, 1000};

std::array<uint8_t, 256> TableFor(int32_t gamma) {
    // 1000 gives power 1 and 2000 gives 0.5, which lifts 64 to 128. The clamp keeps a gamma of 0
    // from dividing by zero.
    const double power = 1 / std::clamp(gamma * 0.001, 0.001, 16.0);
    std::array<uint8_t, 256> table;
    for (int32_t i = 0; i < 256; ++i)
        table[i] = static_cast<uint8_t>(std::pow(i * 0.00392156862745098, power) * 255 + 0.5);
    return table;
}

bool IsIdentity(const std::array<uint8_t, 256>& table) {
    for (int32_t i = 0; i < 256; ++i)
        if (table[i] != i)
            return false;
    return true;
}

} // namespace

std::array<int32_t, 3>& DisplayGamma() {
    static std::array<int32_t, 3> gamma = kNeutral;
    return gamma;
}

const GammaTables* GammaFor(CView& view) {
    static std::array<int32_t, 3> known = kNeutral;
    static GammaTables tables;
    static bool isActive = false;

    int32_t isOn = 1;
    view.GetProperty(kViewGammaOn, &isOn, sizeof(isOn));
    if (!isOn)
        return nullptr;
    if (known != DisplayGamma()) {
        known = DisplayGamma();
        tables = {TableFor(known[0]), TableFor(known[1]), TableFor(known[2])};
        // Values near 1000 can still round to unchanged tables, as 1001 does; correction is then
        // skipped.
        isActive = !IsIdentity(tables.red) || !IsIdentity(tables.green) || !IsIdentity(tables.blue);
    }
    return isActive ? &tables : nullptr;
}

void CorrectGamma(CBlock& block, const RECT& part, const GammaTables& tables) {
    const RECT inside = Intersect(part, block.rect);
    for (int32_t y = inside.top; y < inside.bottom; ++y) {
        uint8_t* pixel = block.Pixel(inside.left, y);
        for (int32_t x = inside.left; x < inside.right; ++x, pixel += 3) {
            // Pixels are stored blue first, while the tables are listed red first.
            pixel[0] = tables.blue[pixel[0]];
            pixel[1] = tables.green[pixel[1]];
            pixel[2] = tables.red[pixel[2]];
        }
    }
}
