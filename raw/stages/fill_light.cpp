/*
 * Builds gain tables from the settings and applies them to an image by way of its gain plane. The
 * plane's value at a pixel is the index into a table, and the entry found there scales the pixel.
 * Tables are rebuilt and uploaded while their dirty flag is raised, so a change of setting has to
 * raise the flag before it shows.
 */
#include "raw/stages/fill_light.h"

#include "raw/gpu/tables.h"

#include <cmath>

namespace raw {
namespace {

constexpr double kExponentPerAmount = 1.33;
constexpr double kLargestAmount = 3; // its gains still fit an entry
constexpr double kFullRecovery = 100;
constexpr int32_t kEntriesPerSample = 4;

} // namespace

// Every fourth entry is computed, until the gain has reached its limit; straight lines join them.
void BuildGainTable(int16_t* table, double amount) {
    const double exponent = kExponentPerAmount * std::clamp(amount, -kLargestAmount, kLargestAmount);
    const auto limit = static_cast<int16_t>(kUnitGain * std::exp(exponent));
    // The smaller the exponent, the faster the curve runs to its limit. The 0.0625 keeps the
    // divisor above 0 when the amount is 0.
    const double growth = std::exp(8 / (1024 * std::pow(std::abs(exponent) + 0.0625, 0.25)));
    table[0] = kUnitGain;
    double power = 1;
    int32_t last = 0;
    for (int32_t index = 1; index <= INT16_MAX; index += kEntriesPerSample) {
        power *= growth;
        // The bracket grows from 0 at power 1 towards 1, so the gain starts at 1 and tends to
        // e^exponent.
        const double gain = std::exp(exponent * (1 - 2 / (power + 1)));
        table[index] = static_cast<int16_t>(kUnitGain * gain + 0.5);
        // A gain of 1 gives 256, a gain of 2 gives 243 and a gain of 0.5 gives 282: the opposite
        // direction, and much weaker.
        table[-index] = static_cast<int16_t>(230.9 + 25.6 / gain);
        // Fills the three entries between two computed ones, on both sides of 0. From 1 to 5,
        // entry 2 takes three parts of entry 1 and one of entry 5. In the first round index is 1
        // and there is nothing between.
        for (int32_t step = 1; last + step < index; ++step)
            for (int32_t side : {1, -1})
                table[side * (last + step)] = static_cast<int16_t>(
                    ((kEntriesPerSample - step) * table[side * last] + step * table[side * index] + 2) >> 2);
        last = index;
        if (table[index] == limit)
            break;
    }
    // Both ends go on with the last computed value, so each int16_t from -32768 to 32767 finds an
    // entry.
    std::fill(table + last + 1, table + INT16_MAX + 1, table[last]);
    std::fill(table + INT16_MIN, table - last, table[-last]);
}

void BuildFillLightTable(ParamRecord& record, double fillLight) {
    if (!record.fillLightTables || !record.IsDirty(kFillLightDirty))
        return;
    BuildGainTable(GainTable(record.fillLightTables.data(), kFillLightTable), fillLight);
    GpuUploadGainTables(record);
    // Lowered last, once the new table is built and passed on.
    record.Clear(kFillLightDirty);
}

void BuildHighlightShadowTables(ParamRecord& record, int32_t highlight, int32_t shadow) {
    if (!record.fillLightTables || !record.IsDirty(kHighlightShadowDirty))
        return;
    // The sign is turned: a highlight of 100 gives the amount -1, whose gains fall towards
    // e^-1.33, about 0.26. A shadow of 100 gives 1 and gains up to about 3.8.
    BuildGainTable(GainTable(record.fillLightTables.data(), kHighlightTable), -highlight / kFullRecovery);
    BuildGainTable(GainTable(record.fillLightTables.data(), kShadowTable), shadow / kFullRecovery);
    GpuUploadGainTables(record);
    record.Clear(kHighlightShadowDirty);
}

void ApplyGainTable(Pixels image, const int16_t* gainPlane, const int16_t* table) {
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        // The plane has no gaps between rows, whatever the image's row length. Its values may be
        // negative, so table must point at entry 0, in the middle of its memory.
        ScalePixel(image.At(x, y), table[gainPlane[size_t(y) * image.width + x]]);
    });
}

void RecoverShadows(Pixels image, const int16_t* gainPlane, const int16_t* highlights,
                    const int16_t* shadows) {
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        RecoverPixel(image.At(x, y), gainPlane[size_t(y) * image.width + x], highlights, shadows);
    });
}

} // namespace raw
