// Flat blotches: after a darkening, each pixel takes the most frequent colour around it. Colour layers are
// then sharpened along their rows, grey ones get a median.
#include "ops/frame/effects.h"
#include "ops/frame/rank_filter.h"
#include "ops/frame/tables.h"
#include "platform/vector_code.h"

#include <cmath>

using namespace ops;

namespace {

constexpr int32_t kBins = 256;

OwnedLayer Darkened(HANDLE layer, int32_t darkening, const Progress& progress) {
    constexpr int32_t kHighlight = 250;
    const auto exponent = static_cast<float>(1 + darkening * double{0.33333334f});
    const ByteTable curve = TableOf(
        [&](int32_t value) { return std::pow(value * double{0.003921569f}, double{exponent}) * 255; });
    return MapPixels(layer, {progress}, [&](const Pixels& block) {
        if (block.pixelSize == 1)
            return ApplyTable(block, curve);
        block.ForEachPixel([&](uint8_t* pixel) {
            if (*std::max_element(pixel, pixel + kChannels) < kHighlight)
                for (uint8_t& sample : std::span(pixel, kChannels))
                    sample = curve[sample];
        });
    });
}

VECTOR_CODE int32_t LargestOf(const int32_t* keys) {
    int32_t largest = keys[0];
    for (int32_t bin = 0; bin < kBins; ++bin)
        largest = std::max(largest, keys[bin]);
    return largest;
}

// Greys have a bin each; colours one for 3, 3 and 2 bits, which shows the colour last added.
template <int32_t kSamples>
class ModeCounter {
public:
    ModeCounter() {
        for (int32_t bin = 0; bin < kBins; ++bin)
            keys_[bin] = kBins - 1 - bin;
    }

    void Add(const uint8_t* pixel) {
        const int32_t bin = BinOf(pixel);
        keys_[bin] += kBins;
        CopyPixel(pixel, colors_[bin], kSamples);
    }
    // Only the counts of greys fall below 0.
    void Remove(const uint8_t* pixel) {
        if (int32_t& key = keys_[BinOf(pixel)]; kSamples == 1 || key >= kBins)
            key -= kBins;
    }
    void StoreMode(uint8_t* pixel) const {
        const int32_t key = LargestOf(keys_);
        CopyPixel(colors_[key >= kBins ? kBins - 1 - key % kBins : 0], pixel, kSamples);
    }

private:
    static int32_t BinOf(const uint8_t* pixel) {
        return kSamples == 1 ? *pixel : (pixel[kRed] & 0xE0) | pixel[kGreen] >> 5 << 2 | pixel[kBlue] >> 6;
    }

    int32_t keys_[kBins]; // the count times kBins, plus more the lower the bin is
    uint8_t colors_[kBins][kSamples] = {};
};

// The window is built from all of its columns but one, which is later removed all the same.
template <int32_t kSamples>
void DrawModes(const Pixels& block, const LayerReader& reader, int32_t radius) {
    const PixelBuffer source = reader.Fetch(Intersect(Inflated(block.rect, radius, radius), reader.Bounds()));
    const RECT inner = Inflated(source.rect, -radius, -radius);
    const int32_t end = block.rect.right == reader.Bounds().right ? block.rect.right : inner.right;
    for (int32_t y = inner.top; y < inner.bottom; ++y) {
        ModeCounter<kSamples> counter;
        const auto count = [&](int32_t x, bool adds) {
            if (x >= source.rect.left && x < source.rect.right)
                for (int32_t row = y - radius; row <= y + radius; ++row)
                    adds ? counter.Add(source.At(x, row)) : counter.Remove(source.At(x, row));
        };
        for (int32_t i = 0; i < radius; ++i) {
            count(source.rect.left + 2 * i, true);
            count(source.rect.left + 2 * i - 1, true);
            counter.StoreMode(block.At(block.rect.left + i, y));
        }
        for (int32_t x = std::min(inner.left, inner.right); x < end; ++x) {
            count(x + radius, true);
            count(x - radius, false);
            counter.StoreMode(block.At(x, y));
        }
    }
}

// Each pixel sees its left neighbour already sharpened. The block's frame stays.
void SharpenRows(const Pixels& block) {
    for (int32_t y = block.rect.top + 1; y < block.rect.bottom - 1; ++y) {
        uint8_t* row = block.Row(y);
        for (size_t i = kChannels; i + kChannels < block.RowSize(); ++i)
            row[i] = Clamped((4 * row[i] - row[i - kChannels] - row[i + kChannels]) >> 1);
    }
}

OwnedLayer Modes(HANDLE layer, int32_t radius, const Progress& progress) {
    const LayerReader source(layer);
    const int32_t reach = std::min({radius, source.Bounds().right, source.Bounds().bottom});
    return MapPixels(layer, {progress}, [&](const Pixels& block) {
        if (radius > 1 && block.Width() >= reach && block.Height() >= reach)
            WithSamples(block, [&]<int32_t kSamples> { DrawModes<kSamples>(block, source, reach); });
        if (block.pixelSize == kChannels)
            SharpenRows(block);
    });
}

OwnedLayer Medians(HANDLE layer, int32_t radius, const Progress& progress) {
    const LayerReader source(layer);
    return MapPixels(layer, {progress}, [&](const Pixels& block) {
        RankFilter(source.FetchPadded(Inflated(block.rect, radius, radius)), radius,
                   2 * radius * (radius + 1) + 1, block);
    });
}

} // namespace

HANDLE zopWaterColor(HANDLE layer, const WaterColorParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        const bool isGrey = CheckLayer(layer, kEffectFormats) == kPixel8;

        const int32_t radius = std::clamp(params->radius, 1, 6),
                      darkening = std::clamp(params->darkening, 0, 10);
        const int32_t stages = 1 + (darkening != 0) + isGrey;
        auto share = [&, whole = Progress(progress), stage = 0]() mutable {
            ++stage;
            return whole.Share(stage - 1, stage, stages);
        };
        OwnedLayer work = darkening ? Darkened(layer, darkening, share()) : CopyOf(layer);
        work = Modes(work, radius, share());
        if (isGrey)
            work = Medians(work, radius, share());
        return work;
    });
}
