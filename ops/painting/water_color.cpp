// Flat blotches: after a darkening, each pixel takes the most frequent colour around it. Colour layers are
// then sharpened along their rows, grey ones get a median.
#include "ops/frame/effects.h"
#include "ops/frame/rank_filter.h"
#include "ops/frame/tables.h"
#include "ops/painting/painting.h"
#include "platform/vector_code.h"

#include <cmath>

using namespace ops;

namespace {

// Also the factor that separates the count from the bin within a key, so both uses change
// together.
constexpr int32_t kBins = 256;

// Raises the brightness to the power 1 + darkening / 3, which leaves black and white in place and
// pulls the middle down. A darkening of 3 squares it: 128 becomes about 64.
OwnedLayer Darkened(ZelLayer* layer, int32_t darkening, const Progress& progress) {
    constexpr int32_t kHighlight = 250;
    const auto exponent = static_cast<float>(1 + darkening * double{0.33333334f});
    const ByteTable curve = TableOf(
        [&](int32_t value) { return std::pow(value * double{0.003921569f}, double{exponent}) * 255; });
    return MapPixels(layer, {progress}, [&](const Pixels& block) {
        if (block.pixelSize == 1)
            return ApplyTable(block, curve);
        block.ForEachPixel([&](uint8_t* pixel) {
            // One sample of 250 or more exempts the whole colour pixel, so highlights keep their
            // brightness. Grey layers take the curve throughout.
            if (*std::max_element(pixel, pixel + kChannels) < kHighlight)
                for (uint8_t& sample : std::span(pixel, kChannels))
                    sample = curve[sample];
        });
    });
}

// std::max would keep the compiler from using vectors.
VECTOR_CODE int32_t LargestOf(const int32_t* keys) {
    int32_t largest = keys[0];
    for (int32_t bin = 0; bin < kBins; ++bin)
        largest = keys[bin] > largest ? keys[bin] : largest;
    return largest;
}

// Greys have a bin each; colours one for 3, 3 and 2 bits, which shows their mean.
template <int32_t kSamples>
class ModeCounter {
public:
    // An empty bin starts with its tie-break alone. It is larger for lower bins, so among equal
    // counts the lowest bin wins.
    ModeCounter() {
        for (int32_t bin = 0; bin < kBins; ++bin)
            keys_[bin] = kBins - 1 - bin;
    }

    // Adding kBins raises the count by one and leaves the tie-break untouched. Bin 10 with a count
    // of 3 has the key 3 * 256 + 245 = 1013.
    void Add(const uint8_t* pixel) {
        keys_[BinOf(pixel)] += kBins;
        AddColor(pixel);
    }
    // Feeds the mean without giving the bin a vote. Greys need no sums, as their bin is the value
    // itself.
    void AddColor(const uint8_t* pixel) {
        if (kSamples > 1)
            sums_[BinOf(pixel)] += PackedOf(pixel);
    }
    // Only the counts of greys fall below 0.
    void Remove(const uint8_t* pixel) {
        // A colour's count stops at 0, while a grey's goes into debt that later additions pay off.
        // The sum is reduced in either colour case, so a pixel must have gone through AddColor
        // before it is removed; otherwise the unsigned fields would borrow from one another.
        const int32_t bin = BinOf(pixel);
        keys_[bin] -= kSamples == 1 || keys_[bin] >= kBins ? kBins : 0;
        if (kSamples > 1)
            sums_[bin] -= PackedOf(pixel);
    }
    void StoreMode(uint8_t* pixel) const {
        // The bin is read back from the remainder: 1013 % 256 is 245, and 255 - 245 is 10. A key
        // below kBins means that no bin has a count, and bin 0 is taken.
        const int32_t key = LargestOf(keys_), bin = key >= kBins ? kBins - 1 - key % kBins : 0;
        if (kSamples == 1) {
            *pixel = static_cast<uint8_t>(bin);
            return;
        }
        const uint64_t sum = sums_[bin];
        // The divisor comes from the sum's own top field, not from the key, because the sums can
        // hold pixels that the key has not counted. The 1 guards against an empty bin.
        const uint32_t count = std::max<uint32_t>(sum >> 48, 1);
        for (int32_t i = 0; i < kSamples; ++i)
            pixel[i] = static_cast<uint8_t>(static_cast<uint16_t>(sum >> 16 * i) / count);
    }

private:
    static int32_t BinOf(const uint8_t* pixel) {
        // Red 200, green 100 and blue 50 give 192 | 12 | 0, bin 204.
        return kSamples == 1 ? *pixel : (pixel[kRed] & 0xE0) | pixel[kGreen] >> 5 << 2 | pixel[kBlue] >> 6;
    }

    // The samples and a 1, each in 16 bits, which hold the sums of the largest window.
    static uint64_t PackedOf(const uint8_t* pixel) {
        // At radius 6 the window briefly holds 13 by 13 pixels, and 169 * 255 = 43095 fits into 16
        // bits. A radius of 8 could reach 73695 and carry into the next field.
        return uint64_t{pixel[kBlue]} | uint64_t{pixel[kGreen]} << 16 | uint64_t{pixel[kRed]} << 32 |
               uint64_t{1} << 48;
    }

    int32_t keys_[kBins]; // the count times kBins, plus more the lower the bin is
    uint64_t sums_[kSamples == 1 ? 1 : kBins] = {};
};

// The counts are built from all columns of the window but one, which is later removed all the same.
template <int32_t kSamples>
void DrawModes(const Pixels& block, const LayerReader& reader, int32_t radius) {
    const PixelBuffer source = reader.Fetch(Intersect(Inflated(block.rect, radius, radius), reader.Bounds()));
    // Rows closer than the radius to the source's top or bottom are not visited and keep what the
    // block held.
    const RECT inner = Inflated(source.rect, -radius, -radius);
    // At the layer's right edge the walk goes on to the last column with a window that loses
    // columns.
    const int32_t end = block.rect.right == reader.Bounds().right ? block.rect.right : inner.right;
    for (int32_t y = inner.top; y < inner.bottom; ++y) {
        // Counts do not carry over from row to row.
        ModeCounter<kSamples> counter;
        // Columns outside the source are skipped. Rows need no such test, as y stays within
        // `inner`.
        const auto eachOf = [&](int32_t x, auto count) {
            if (x >= source.rect.left && x < source.rect.right)
                for (int32_t row = y - radius; row <= y + radius; ++row)
                    count(source.At(x, row));
        };
        const auto add = [&](const uint8_t* pixel) { counter.Add(pixel); };
        // The window grows by two columns a step and stays centred on source column i. At the
        // layer's left edge these results remain; in a block with a full margin the main loop
        // starts at the block's first column and overwrites them.
        for (int32_t i = 0; i < radius; ++i) {
            eachOf(source.rect.left + 2 * i, add);
            eachOf(source.rect.left + 2 * i - 1, add);
            counter.StoreMode(block.At(block.rect.left + i, y));
        }
        // Colours take this column into their sums, so that its removal later is balanced there.
        eachOf(source.rect.left + 2 * radius - 1, [&](const uint8_t* pixel) { counter.AddColor(pixel); });
        for (int32_t x = std::min(inner.left, inner.right); x < end; ++x) {
            // Adding comes first because a colour's count stops at 0: a bin at 0 that gains and
            // loses a pixel ends at 0, but would end at 1 the other way round.
            eachOf(x + radius, add);
            eachOf(x - radius, [&](const uint8_t* pixel) { counter.Remove(pixel); });
            counter.StoreMode(block.At(x, y));
        }
    }
}

// The block's frame stays.
void SharpenRows(const Pixels& block) {
    std::vector<uint8_t> plain(block.RowSize()); // a neighbour already sharpened would make stripes
    for (int32_t y = block.rect.top + 1; y < block.rect.bottom - 1; ++y) {
        uint8_t* row = block.Row(y);
        std::copy_n(row, plain.size(), plain.begin());
        // A flat row stays as it is, since 4 - 1 - 1 is halved to 1. A sample of 100 between 80
        // and 90 becomes (400 - 170) >> 1 = 115.
        for (size_t i = kChannels; i + kChannels < plain.size(); ++i)
            row[i] = Clamped((4 * plain[i] - plain[i - kChannels] - plain[i + kChannels]) >> 1);
    }
}

OwnedLayer Modes(ZelLayer* layer, int32_t radius, const Progress& progress) {
    const LayerReader source(layer);
    // The radius is cut to the layer's size, so that a small layer is still worked on.
    const int32_t reach = std::min({radius, source.Bounds().right, source.Bounds().bottom});
    return MapPixels(layer, {progress}, [&](const Pixels& block) {
        // Radius 1 skips the blotches but not the sharpening, and so does a block smaller than the
        // reach.
        if (radius > 1 && block.Width() >= reach && block.Height() >= reach)
            WithSamples(block, [&]<int32_t kSamples> { DrawModes<kSamples>(block, source, reach); });
        if (block.pixelSize == kChannels)
            SharpenRows(block);
    });
}

// The rank is the middle one of (2 * radius + 1) squared values: 5 of 9 at radius 1, 13 of 25 at
// radius 2. The padding gives pixels at the edge a full window.
OwnedLayer Medians(ZelLayer* layer, int32_t radius, const Progress& progress) {
    const LayerReader source(layer);
    return MapPixels(layer, {progress}, [&](const Pixels& block) {
        RankFilter(source.FetchPadded(Inflated(block.rect, radius, radius)), radius,
                   2 * radius * (radius + 1) + 1, block);
    });
}

} // namespace

ZelLayer* zopWaterColor(ZelLayer* layer, const WaterColorParams* params, FilterProgress* progress,
                        int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        const bool isGrey = CheckLayer(layer, kEffectFormats) == kPixel8;

        const int32_t radius = std::clamp(params->radius, 1, 6),
                      darkening = std::clamp(params->darkening, 0, 10);
        // Must match the passes made below, or the shares of progress would not add up to the
        // whole.
        const int32_t stages = 1 + (darkening != 0) + isGrey;
        // Each call hands out the next share, so it is to be called once per pass and in their
        // order.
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
