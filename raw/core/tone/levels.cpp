/*
 * Builds the tables for contrast, curves and levels and applies them to pixels. Contrast goes into
 * levelTables[0], which BuildLevelTables folds with the curves and levels into one table per
 * channel, so a change of contrast has to raise kLevelsDirty as well. The highlights and shadows
 * curve stays apart in levelTables[1], and LevelTablesOf hands it out only while one of its
 * amounts is set.
 */
#include "raw/core/tone/levels.h"

#include "raw/core/context/effective_values.h"
#include "raw/core/tone/channel_maps.h"
#include "raw/core/tone/parametric_curve.h"
#include "raw/gpu/tables.h"

#include <cmath>
#include <numeric>

namespace raw {
namespace {

constexpr int32_t kHalf = kSampleCount / 2, kQuarter = kSampleCount / 4;
constexpr int32_t kPointScale = 16; // the points of the parametric table are sixteenths of a level

// The shift takes out the 64 samples between neighbouring points, by which BetweenPoints scales
// its result.
uint16_t ThroughCurve(const RecordValues& record, int channel, int32_t sample) {
    return ClampSample(BetweenPoints(record.channelCurves[channel], sample) >> 6);
}

uint16_t ThroughLevels(const RecordValues& record, int channel, int32_t sample) {
    const int32_t blackLevel = record.levelBlack[channel];
    const double black = static_cast<double>(blackLevel) / kMaxLevel;
    // White stays at least one level above black, so the range below is never zero.
    const double white = std::max<double>(record.levelWhite[channel], blackLevel + 1) / kMaxLevel;
    const double x =
        (std::clamp(static_cast<double>(sample) / kMaxSample, black, white) - black) / (white - black);
    const double gamma = record.levelGamma[channel];
    return RoundedSample((gamma == 1 ? x : std::pow(x, 1 / gamma)) * kMaxSample);
}

bool BendsCurve(const HighlightsShadowsParam& values) {
    return values.highlights || values.lights || values.darks || values.shadows;
}

} // namespace

void BuildContrastTable(const RawContext& context, ParamRecord& record) {
    if (!record.IsDirty(kContrastDirty))
        return;
    const double strength = GetEffectiveContrast(record) + context.modeContrast / 100.0 - 1;
    for (int32_t i = 0; i < kSampleCount; ++i) {
        // A triangle wave that is 0 at black, middle and white and peaks at the quarters. Contrast
        // 1.5 without a mode contrast gives strength 0.5: 4096 drops by 2048 to 2048, and 12288
        // rises to 14336.
        const int32_t bump = Truncated((kQuarter - std::abs(i % kHalf - kQuarter)) * strength, -kHalf, kHalf);
        record.levelTables[0][i] = ClampSample(i < kHalf ? i - bump : i + bump);
    }
    record.Clear(kContrastDirty);
}

void BuildLevelTables(ParamRecord& record) {
    if (!record.IsDirty(kLevelsDirty))
        return;
    for (int c = 0; c < kSamplesPerPixel; ++c) {
        // Tables are in pixel order, blue first, while the channel numbers count down from blue to
        // red.
        const int channel = kIspBlue - c;
        for (int32_t i = 0; i < kSampleCount; ++i) {
            const uint16_t curved =
                ThroughCurve(record, channel, ThroughCurve(record, kIspMaster, record.levelTables[0][i]));
            record.channelTables[c][i] =
                ThroughLevels(record, channel, ThroughLevels(record, kIspMaster, curved));
        }
    }
    GpuUploadLevelTables(record);
    record.Clear(kLevelsDirty);
}

void BuildHighlightsShadowsTable(ParamRecord& record) {
    uint16_t* table = record.levelTables[1].data();
    if (!BendsCurve(record.highlightsShadows)) {
        // Nothing is uploaded here, because LevelTablesOf returns null for these amounts and the
        // table goes unread.
        std::iota(table, table + kSampleCount, uint16_t{0});
        return;
    }
    const PercentCurve curve = BuildHighlightsShadowsCurve(record.highlightsShadows);
    std::array<int32_t, kCurvePointCount> points;
    for (int32_t i = 0; i <= kMaxLevel; ++i)
        points[i] = RoundedSample(CurveAt(curve, i * 100.0 / kMaxLevel) * (kMaxLevel / 100.0) * kPointScale);
    // The point behind level 255 lets the top 63 samples go on rising. On a neutral curve 16383
    // lies 63/64 of the way from 4080 to 4096 and comes out as 16383.
    points.back() = (kMaxLevel + 1) * kPointScale;
    for (int32_t i = 0; i < kSampleCount; ++i)
        table[i] = ClampSample(BetweenPoints(points, i) / kPointScale);
    GpuUploadToneTable(record);
}

LevelTables LevelTablesOf(const ParamRecord& record, Machine machine) {
    const auto& [parametric, maps] =
        machine.isDevice ? std::tie(record.deviceHighlightsShadowsTable, record.deviceChannelTables)
                         : std::tie(record.levelTables[1], record.channelTables);
    return {BendsCurve(record.highlightsShadows) ? parametric.data() : nullptr,
            {maps[0].data(), maps[1].data(), maps[2].data()}};
}

void ApplyCurvesAndLevels(PixelBlock image, const LevelTables& tables) {
    if (!tables.parametric)
        return ApplyChannelMaps(tables.maps, image);
    ForEachPixel(image, [=](uint16_t* pixel) { MapThroughCurves(tables.parametric, tables.maps, pixel); });
}

} // namespace raw
