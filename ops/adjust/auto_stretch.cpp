// Corrections from the histogram: stretching the channels together or each by itself, and equalising.
#include "ops/adjust/adjust.h"
#include "ops/frame/histogram.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

using namespace ops;

namespace {

constexpr double kClippedShare = 0.005;      // of the pixels, at each end
constexpr int32_t kEqualizeScanPercent = 30; // of the progress

struct Cut {
    int32_t level;
    int64_t count; // from the end up to and with the level
};

// The first level from one end at which more than so many samples are passed; one beyond the other end if
// none.
Cut CutFrom(const Histogram& histogram, int32_t end, int64_t clipped) {
    Cut cut{end, 0};
    for (; cut.level >= 0 && cut.level <= 255; cut.level += end == 0 ? 1 : -1) {
        cut.count += histogram[cut.level];
        if (cut.count > clipped)
            break;
    }
    return cut;
}

// One table for the channels. Fails when they are flat.
ByteTable StretchTable(std::span<const Histogram> channels, int64_t clipped) {
    Cut bottom{256, 0}, top{-1, 0};
    for (const Histogram& histogram : channels) {
        const Cut low = CutFrom(histogram, 0, clipped), high = CutFrom(histogram, 255, clipped);
        bottom = {std::min(bottom.level, low.level), bottom.count + low.count};
        top = {std::max(top.level, high.level), top.count + high.count};
    }
    const int64_t few = 2 * clipped * std::ssize(channels);
    const int32_t black = bottom.level == 0 && bottom.count < few ? 1 : bottom.level;
    const int32_t white = top.level == 255 && top.count < few ? 254 : top.level;
    Expect(black < white);
    return TableOf([&](int32_t value) { return (value - black) * 255.0 / (white - black) + 0.5; });
}

OwnedLayer Stretched(ZelLayer* layer, const Progress& progress, bool linksChannels) {
    const int32_t bits = CheckLayer(layer, kGrey8 | kColor24);

    const auto clipped = static_cast<int64_t>(kClippedShare * AreaOf(layer));
    const Histograms counts = LayerHistogram(layer, progress.Share(0, 1, 2));
    const std::span channels(counts.channels);
    const Walk walk{progress.Share(1, 2, 2)};
    if (bits == kPixel8 || linksChannels)
        return MapThrough(layer, StretchTable(channels.first(PixelSizeOf(bits)), clipped), walk);
    ChannelTables tables;
    for (int32_t channel = 0; channel < kChannels; ++channel)
        tables[channel] = StretchTable(channels.subspan(channel, 1), clipped);
    return MapThrough(layer, tables, walk);
}

ByteTable EqualizeTable(const Histogram& histogram, int64_t samples) {
    int64_t below = 0;
    return TableOf([&](int32_t value) {
        return 255.0 / (samples + 1) * std::exchange(below, below + histogram[value]) + 0.5;
    });
}

} // namespace

ZelLayer* zopAutoContrast(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] { return Stretched(layer, progress, true); });
}

ZelLayer* zopAutoLevel(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] { return Stretched(layer, progress, false); });
}

ZelLayer* zopEqualization(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        const int32_t bits = CheckLayer(layer, kGrey8 | kColor24);

        const Progress whole(progress);
        const Histograms counts = LayerHistogram(layer, whole.Share(0, kEqualizeScanPercent, 100));
        return MapThrough(layer, EqualizeTable(counts.pooled, AreaOf(layer) * PixelSizeOf(bits)),
                          {whole.Share(kEqualizeScanPercent, 100, 100)});
    });
}
