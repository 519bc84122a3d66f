/*
 * Turns exposure, brightness, black point and input range into lookup tables, and runs the
 * exposure tables over pixels. AllocateToneTables raises the flags of tables it has to make, and
 * the builders then refill what is flagged: BuildToneTable composes toneTable, which
 * CommitCurveTable copies into workingCurve. ExposureTablesOf bundles the exposure tables for
 * Expose, where a null factor table picks the path without darkening. It asks Darkens about the
 * same gain as BuildExposureTables, so exposureCurve is read with the meaning it was filled with.
 */
#include "raw/core/tone/exposure.h"

#include "platform/vector_code.h"
#include "raw/core/context/effective_values.h"
#include "raw/core/context/tone_tables.h"
#include "raw/gpu/tables.h"

#include <cmath>

namespace raw {
namespace {

constexpr double kBrightnessStrength = 1.4;
constexpr double kToeEnd = 0.018;
constexpr double kSampleBits = 14;
constexpr size_t kBatchPixels = 512;
constexpr int32_t kSamplesPerPoint = 64;
constexpr double kIndexWeights[] = {204.8, 204.8, 614.4}; // blue, green, red; together kFixedOne

// Null for a picture that is rendered already.
const uint16_t* ToneCurveOf(const RawContext& context) {
    if (context.hostImageMode || context.isX3F || context.decoder.colorimetricReference != 0)
        return nullptr;
    return context.styleToneMode > 0 ? context.styleToneTable.data() : context.contextToneCurve.data();
}

// The power acts on the distance from white, hence the mirrored index. Brightness 0.5 gives
// exponent 1.7: a middle level lies 0.5 from white, 0.5^1.7 is 0.31, and the level rises to 0.69.
// Brightness 0 gives exponent 1 and the identity.
void FillBrightness(uint16_t* table, double brightness) {
    const double exponent =
        brightness >= 0 ? 1 + kBrightnessStrength * brightness : 1 / (1 - kBrightnessStrength * brightness);
    // The straight piece meets the power at kToeEnd, so the table has no jump there.
    const double toeSlope = std::pow(kToeEnd, exponent) / kToeEnd;
    for (int32_t i = 0; i < kSampleCount; ++i) {
        const double x = static_cast<double>(i) / kMaxSample;
        const double y = x <= kToeEnd ? x * toeSlope : std::pow(x, exponent);
        table[kMaxSample - i] = kMaxSample - RoundedSample(y * kMaxSample);
    }
}

// Takes low to black and high to white.
uint16_t Stretched(int32_t sample, float low, float high) {
    // Testing low first also covers a high that is not above it: a sample past low is then past
    // high too, and the slope goes unused.
    if (sample <= low)
        return 0;
    const float slope = kMaxSample / (high - low);
    return sample >= high ? kMaxSample : RoundedSample((sample - double{low}) * slope);
}

// Levels are logarithmic: 0 gives 0, 128 gives 2^7.03 - 1 or about 129.5, and 255 gives 16383.
float SampleOfLevel(int32_t level) {
    return static_cast<float>(std::exp2(level * kSampleBits / kMaxLevel) - 1);
}

// MapKeepingHue in vector code, to the same bit: a double divides these integers exactly enough.
VECTOR_CODE void MapBatchKeepingHue(const uint16_t* map, uint16_t* pixels, size_t count) {
    alignas(32) uint16_t lows[kBatchPixels], middles[kBatchPixels], highs[kBatchPixels];
    alignas(32) uint16_t bases[kBatchPixels], tops[kBatchPixels];
    // The samples become indices into the map, which ends at kMaxSample.
    for (size_t i = 0; i < count * kSamplesPerPixel; ++i)
        pixels[i] = std::min<uint16_t>(pixels[i], kMaxSample);
    for (size_t i = 0; i < count; ++i) {
        const uint16_t blue = pixels[3 * i], green = pixels[3 * i + 1], red = pixels[3 * i + 2];
        lows[i] = std::min(blue, std::min(green, red));
        highs[i] = std::max(blue, std::max(green, red));
        middles[i] = static_cast<uint16_t>(blue + green + red - lows[i] - highs[i]);
    }
    for (size_t i = 0; i < count; ++i) {
        bases[i] = map[lows[i]];
        tops[i] = map[highs[i]];
    }
    for (size_t i = 0; i < count; ++i) {
        // The middle sample keeps its relative place between the other two. With 100, 200, 300 and
        // a map that doubles, it becomes 200 + 400 * 100 / 200 = 400. A span of at least 1 keeps
        // gray pixels from dividing by zero.
        const double part = (tops[i] - bases[i]) * (middles[i] - lows[i]),
                     span = std::max(highs[i] - lows[i], 1);
        middles[i] = static_cast<uint16_t>(bases[i] + static_cast<int32_t>(part / span));
    }
    for (size_t i = 0; i < count; ++i) {
        const uint16_t low = lows[i], high = highs[i], base = bases[i], middle = middles[i], top = tops[i];
        for (size_t c = 0; c < kSamplesPerPixel; ++c) {
            uint16_t& sample = pixels[3 * i + c];
            // Ties need no case of their own: a middle equal to low or high was interpolated to
            // exactly base or top.
            const uint16_t upper = sample == high ? top : middle;
            sample = sample == low ? base : upper;
        }
    }
}

} // namespace

void AllocateToneTables(ParamRecord& record) {
    // Flags go up before the allocation, so after a failure they still stand for the next call,
    // which finds the earlier tables present.
    const auto have = [&](auto& table, uint32_t flags, size_t count = kSampleCount) {
        if (!table)
            record.Raise(flags);
        return table || table.Allocate(count);
    };
    // A table that is derived from another shares its flag: workingCurve copies toneTable, and the
    // channel tables read levelTables[0].
    bool all = have(record.exposureCurve, kExposureDirty, kBoostedCount) &&
               have(record.exposureMap, kExposureDirty) && have(record.toneTable, kToneDirty | kCurveDirty) &&
               have(record.workingCurve, kCurveDirty) &&
               have(record.levelTables[0], kContrastDirty | kLevelsDirty) &&
               have(record.levelTables[1], kHighlightsShadowsDirty);
    for (int c = 0; c < kSamplesPerPixel; ++c)
        all = all && have(record.channelTables[c], kLevelsDirty) && have(record.hueTables[c], kHueSatDirty);
    if (!all)
        throw std::bad_alloc();
}

void BuildExposureTables(const RawContext& context, ParamRecord& record) {
    if (!record.IsDirty(kExposureDirty))
        return;
    const float gain = GetExposureGain(context, record);
    const bool brightens = gain - 1.0 >= kNegligible;
    Buffer<uint16_t>& curve = record.exposureCurve;
    if (Darkens(gain)) {
        FillCompression(curve.data(), gain);
        // Turns each compressed level into a factor in units of kMaxSample. At gain 0.5, level
        // 1001 compresses to 501 and its factor is 501 * 16383 / 1001 = 8199. Entry 0 is skipped
        // as it would divide by zero.
        for (int32_t i = 1; i < kSampleCount; ++i)
            curve[i] = static_cast<uint16_t>(curve[i] * kMaxSample / i);
    } else if (brightens) {
        FillRollOff(curve.data(), gain);
    }

    const uint16_t* tone = ToneCurveOf(context);
    // Keeps v * gain inside the kBoostedCount entries of the roll-off. Levels from `end` on become
    // white below.
    const int32_t end = brightens ? Truncated((kBoostedCount - 1.0) / gain, 0, kSampleCount) : kSampleCount;
    for (int32_t v = 0; v < end; ++v) {
        // When the gain darkens, the map leaves it out, since Expose applies the factors pixel by
        // pixel before the map.
        const uint16_t exposed =
            brightens ? curve[static_cast<size_t>(v * double{gain} + 0.5)] : ClampSample(v);
        record.exposureMap[v] = tone ? tone[exposed] : exposed;
    }
    std::fill(record.exposureMap.data() + end, record.exposureMap.data() + kSampleCount, kMaxSample);
    GpuUploadExposureTables(record);
    record.Clear(kExposureDirty);
}

void BuildToneTable(const RawContext& context, ParamRecord& record) {
    if (!record.IsDirty(kToneDirty))
        return;
    std::array<uint16_t, kSampleCount> bright;
    FillBrightness(bright.data(), GetEffectiveBrightness(context, record));
    const float black = GetEffectiveShadows(context, record) * kMaxSample;
    const float low = SampleOfLevel(record.linearLow), high = SampleOfLevel(record.linearHigh);
    // The input range comes first, then brightness, then the black point. Each step indexes or
    // stretches the result of the one before, so their order matters.
    for (int32_t i = 0; i < kSampleCount; ++i)
        record.toneTable[i] = Stretched(bright[Stretched(i, low, high)], black, kMaxSample);
    record.Clear(kToneDirty);
}

void CommitCurveTable(ParamRecord& record) {
    if (!record.IsDirty(kCurveDirty))
        return;
    // Copies only under kCurveDirty, which BuildToneTable does not raise. Whoever raises
    // kToneDirty for a new setting has to raise this flag too.
    std::copy_n(record.toneTable.data(), kSampleCount, record.workingCurve.data());
    GpuUploadCurveTable(record);
    record.Clear(kCurveDirty);
}

void StoreDiscreteCurve(RecordValues& record, std::span<const float> xs, std::span<const float> ys,
                        IspChannel channel) {
    auto& curve = record.channelCurves[channel];
    const auto store = [&](int32_t x, float y) {
        curve[x] = ClampSample(Truncated(y * kSamplesPerPoint, 0, kMaxSample));
    };
    for (int32_t x = 0; x < kCurvePointCount && x <= xs.front(); ++x)
        store(x, ys.front());
    for (size_t k = 1; k < xs.size(); ++k) {
        const double left = xs[k - 1], right = xs[k];
        // Points that nearly coincide get width 1, so the division below never meets zero.
        const double width = std::abs(right - left) >= kNegligible ? right - left : 1;
        // Covers the whole levels after left up to and including right. Between (10, 20) and (110,
        // 220), level 60 gets (50 * 20 + 50 * 220) / 100 = 120, stored as 7680.
        for (int32_t x = Truncated(left, -1, kMaxLevel) + 1; x <= Truncated(right, -1, kMaxLevel); ++x)
            store(x, static_cast<float>(((right - x) * ys[k - 1] + (x - left) * ys[k]) / width));
    }
    // Holds the last value through the extra point behind level 255, which interpolation at the
    // top needs.
    for (int32_t x = Truncated(xs.back(), 0, kCurvePointCount); x < kCurvePointCount; ++x)
        store(x, ys.back());
}

ExposureTables ExposureTablesOf(const RawContext& context, const ParamRecord& record, Machine machine) {
    const auto& [map, curve] = machine.isDevice
                                   ? std::tie(record.deviceExposureMap, record.deviceExposureCurve)
                                   : std::tie(record.exposureMap, record.exposureCurve);
    ExposureTables tables = {
        map.data(), Darkens(GetExposureGain(context, record)) ? curve.data() : nullptr, {}};
    for (int c = 0; c < kSamplesPerPixel; ++c)
        tables.weights[c] =
            Truncated(kIndexWeights[c] / UsableMultiplier(context.cameraWbMultipliers[2 - c]), 0, INT32_MAX);
    return tables;
}

void ApplyExposureMap(const uint16_t* map, PixelBlock image) {
    ForEachRun(image.Count(), [&](size_t first, size_t end) {
        // No batch may exceed kBatchPixels, the size of the arrays on the callee's stack.
        for (; first < end; first += kBatchPixels)
            MapBatchKeepingHue(map, image.samples + first * kSamplesPerPixel,
                               std::min(end - first, kBatchPixels));
    });
}

void Expose(PixelBlock image, PixelBlock source, const ExposureTables& tables) {
    if (!tables.factors)
        return ApplyExposureMap(tables.map, image);
    ForEachPixel(image, [=](uint16_t* pixel) {
        // The offset in `image` is reused in `source`, so both need the same layout and `source`
        // at least as many pixels.
        DarkenAndMap(tables.map, tables.factors, tables.weights, source.samples + (pixel - image.samples),
                     pixel);
    });
}

} // namespace raw
