#include "raw/core/rendering/hue_saturation.h"

#include "raw/core/context/effective_values.h"

namespace raw {
namespace {

constexpr int32_t kSextant = 60, kHalfTurn = 180, kTurn = 360;
constexpr int32_t kShareBits = 7, kReciprocalBits = 26;
constexpr int32_t kSixtieth = 1092; // of 65536
constexpr float kLuma[] = {0.114f, 0.587f, 0.299f};

// For each sextant, the channel that is largest, the one between, and the smallest.
constexpr int kChannelOrder[6][3] = {{2, 1, 0}, {1, 2, 0}, {1, 0, 2}, {0, 1, 2}, {0, 2, 1}, {2, 0, 1}};

// Angles are degrees times the chroma.
void RotateHue(int32_t* color, int32_t high, int32_t low, int32_t hue, const int32_t* reciprocals) {
    const int32_t chroma = high - low, width = kSextant * chroma;
    const int32_t own = color[2] == high   ? color[1] - color[0]
                        : color[1] == high ? color[0] - color[2] + 2 * chroma
                                           : color[2] - color[1] - 2 * chroma;
    int32_t angle = chroma * hue + kSextant * own;
    if (angle < 0)
        angle += kTurn * chroma;
    auto sextant = static_cast<int32_t>(int64_t{reciprocals[chroma]} * angle >> kReciprocalBits);
    for (angle -= width * sextant; angle > width; angle -= width)
        ++sextant;
    if (sextant % 2 == 0)
        angle = width - angle;
    const int* order = kChannelOrder[sextant % 6];
    color[order[0]] = high;
    color[order[1]] = high - ((angle * kSixtieth + (1 << 15)) >> 16);
    color[order[2]] = low;
}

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
        int32_t color[] = {ClampSample(pixel[0]), ClampSample(pixel[1]), ClampSample(pixel[2])};
        const auto [low, high] = std::minmax({color[0], color[1], color[2]});
        if (low == high)
            return;
        if (hue != 0)
            RotateHue(color, high, low, hue, tables[2].data());
        for (int c = 0; c < kSamplesPerPixel; ++c)
            pixel[c] = ClampSample((tables[0][color[c]] + tables[1][high]) >> kShareBits);
    });
}

void ApplyDppSaturation(PixelBlock image, int32_t amount) {
    if (amount == 0)
        return;
    const float factor = amount * 0.01f + 1;
    int32_t matrix[kSamplesPerPixel][kSamplesPerPixel];
    for (int r = 0; r < kSamplesPerPixel; ++r)
        for (int c = 0; c < kSamplesPerPixel; ++c)
            matrix[r][c] =
                static_cast<int32_t>((kLuma[c] + ((r == c) - kLuma[c]) * factor) * kFixedOne + 0.5);
    ForEachPixel(image, [&](uint16_t* pixel) {
        const uint16_t blue = pixel[0], green = pixel[1], red = pixel[2];
        for (int c = 0; c < kSamplesPerPixel; ++c)
            pixel[c] = ClampSample(WeightedSum(matrix[c], blue, green, red));
    });
}

int32_t HueSaturationCpu(ParamRecord& record) {
    const int32_t saturation = GetEffectiveSaturation(record);
    if (std::abs(record.hue) > kHalfTurn || std::abs(saturation) > 100)
        return kIspBadArgument;
    PixelBlock image = ImageInWork(record);
    if (!record.previewMode) {
        image = {record.imageAux[1], record.planeSizes[0]};
        CopyPixels(record.imageAux[0], image);
    }
    if (const int32_t hue = CombinedHue(record); hue != 0 || saturation != 0) {
        UpdateHueSaturationTables(record);
        ApplyHueSaturation(image, hue, record.hueTables);
    }
    ApplyDppSaturation(image, record.dppSaturation);
    return kIspOk;
}

} // namespace raw
