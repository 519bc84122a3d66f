#include "raw/core/rendering/hue_saturation.h"

#include "raw/core/context/effective_values.h"
#include "raw/stages/kernels/hue.h"

namespace raw {
namespace {

constexpr float kLuma[] = {0.114f, 0.587f, 0.299f};

} // namespace

void BuildHueSaturationTables(HueTables& tables, int32_t saturation) {
    for (int32_t v = 0; v < kSampleCount; ++v) {
        tables[1][v] = (50 - (v << kShareBits) * saturation) / 100;
        tables[0][v] = (v << kShareBits) - tables[1][v];
        tables[2][v] = v ? (1 << kReciprocalBits) / (kSextant * v) : 0;
    }
}

void UpdateHueSaturationTables(ParamRecord& record) {
    if (record.IsDirty(kHueSatDirty))
        BuildHueSaturationTables(record.hueTables, GetEffectiveSaturation(record));
    record.Clear(kHueSatDirty);
}

int32_t CombinedHue(const RecordValues& record) {
    const int32_t hue = record.hue + record.dppHue;
    return hue > kHalfTurn ? hue - kTurn : hue < -kHalfTurn ? hue + kTurn : hue;
}

void ApplyHueSaturation(PixelBlock image, int32_t hue, const HueTables& tables) {
    ForEachPixel(image, [&](uint16_t* pixel) {
        TurnAndSaturate(pixel, hue, tables[0].data(), tables[1].data(), tables[2].data());
    });
}

FixedMatrix DppSaturationMatrix(int32_t amount) {
    const float factor = amount * 0.01f + 1;
    FixedMatrix matrix;
    for (int r = 0; r < kSamplesPerPixel; ++r)
        for (int c = 0; c < kSamplesPerPixel; ++c)
            matrix[3 * r + c] =
                static_cast<int32_t>((kLuma[c] + ((r == c) - kLuma[c]) * factor) * kFixedOne + 0.5);
    return matrix;
}

void ApplyDppSaturation(PixelBlock image, int32_t amount) {
    if (amount == 0)
        return;
    const FixedMatrix matrix = DppSaturationMatrix(amount);
    ForEachPixel(image, [&](uint16_t* pixel) { ScaleColor(pixel, pixel, matrix, kNoClipping); });
}

bool HasValidHueAndSaturation(const RecordValues& record) {
    return std::abs(record.hue) <= kHalfTurn && std::abs(GetEffectiveSaturation(record)) <= 100;
}

int32_t HueSaturationCpu(ParamRecord& record) {
    if (!HasValidHueAndSaturation(record))
        return kIspBadArgument;
    PixelBlock image = ImageInWork(record);
    if (!record.previewMode) {
        image = {record.imageAux[1], record.planeSizes[0]};
        CopyPixels(record.imageAux[0], image);
    }
    if (const int32_t hue = CombinedHue(record); hue != 0 || GetEffectiveSaturation(record) != 0) {
        UpdateHueSaturationTables(record);
        ApplyHueSaturation(image, hue, record.hueTables);
    }
    ApplyDppSaturation(image, record.dppSaturation);
    return kIspOk;
}

} // namespace raw
