/*
 * Turns hue and saturation settings into lookup tables and a matrix, then runs pixels through
 * them. HueSaturationOf checks the ranges and rebuilds the record's tables only while they are
 * marked dirty. ApplyHueSaturation copies the pixels first and changes them in place: through the
 * tables, then through the matrix of the recipe's saturation. The result points into the record,
 * so the record must outlive it.
 */
#include "raw/core/rendering/hue_saturation.h"

#include "raw/core/context/effective_values.h"
#include "raw/stages/kernels/hue.h"

namespace raw {
namespace {

constexpr float kLuma[] = {0.114f, 0.587f, 0.299f};

} // namespace

void BuildHueSaturationTables(HueTables& tables, int32_t saturation) {
    for (int32_t v = 0; v < kSampleCount; ++v) {
        // At saturation -100 this share is the whole v * 128 and the channel's own is 0, which
        // gives grey; the two always add up to v * 128.
        tables[1][v] = (50 - (v << kShareBits) * saturation) / 100;
        tables[0][v] = (v << kShareBits) - tables[1][v];
        tables[2][v] = v ? (1 << kReciprocalBits) / (kSextant * v) : 0;
    }
}

std::optional<HueSaturation> HueSaturationOf(ParamRecord& record) {
    const int32_t saturation = GetEffectiveSaturation(record);
    if (std::abs(record.hue) > kHalfTurn || std::abs(saturation) > 100)
        return std::nullopt;
    const int32_t sum = record.hue + record.dppHue;
    // Folds a sum that leaves the half turn: 170 + 20 = 190 becomes -170.
    const int32_t hue = sum > kHalfTurn ? sum - kTurn : sum < -kHalfTurn ? sum + kTurn : sum;
    // Returns before the dirty mark is cleared, so tables that are skipped here are still built
    // when they are needed.
    if (hue == 0 && saturation == 0)
        return HueSaturation{0, nullptr, record.dppSaturation};
    if (record.IsDirty(kHueSatDirty))
        BuildHueSaturationTables(record.hueTables, saturation);
    record.Clear(kHueSatDirty);
    return HueSaturation{hue, &record.hueTables, record.dppSaturation};
}

FixedMatrix DppSaturationMatrix(int32_t amount) {
    // An amount of -100 gives factor 0, which leaves the luma weights in each row and so grey; 0
    // gives the identity.
    const float factor = amount * 0.01f + 1;
    FixedMatrix matrix;
    for (int r = 0; r < kSamplesPerPixel; ++r)
        for (int c = 0; c < kSamplesPerPixel; ++c)
            matrix[3 * r + c] =
                static_cast<int32_t>((kLuma[c] + ((r == c) - kLuma[c]) * factor) * kFixedOne + 0.5);
    return matrix;
}

void ApplyHueSaturation(PixelBlock from, PixelBlock to, const HueSaturation& change) {
    CopyPixels(from, to);
    if (change.tables)
        ForEachPixel(to, [hue = change.hue, &tables = *change.tables](uint16_t* pixel) {
            TurnAndSaturate(pixel, hue, tables[0].data(), tables[1].data(), tables[2].data());
        });
    if (change.dppSaturation != 0)
        ForEachPixel(to, [matrix = DppSaturationMatrix(change.dppSaturation)](uint16_t* pixel) {
            ScaleColor(pixel, pixel, matrix, kNoClipping);
        });
}

} // namespace raw
