// Pixels picked by chance climb their column for as long as they are as bright as the one above.
#include "ops/frame/effects.h"
#include "ops/painting/painting.h"
#include "platform/numbers.h"

using namespace ops;

namespace {

// Cuts the layer into strips of full height, moves randomly picked pixels up within their columns
// and writes the strips to a new layer. MeltStrip works on a copy of the strip turned into columns
// of Drop, so that a climb runs through neighbouring memory and compares stored brightness. A
// pixel never leaves its column, so a strip needs nothing from the others. A mask is melted by the
// same code after the layer.
constexpr int32_t kRowsOfFullStrip = 2000; // higher layers get narrower strips

struct Drop {
    int16_t brightness;
    uint8_t samples[kChannels];
};

Drop DropOf(const uint8_t* pixel, int32_t samples) {
    const int32_t sum = SumOfSamples(pixel, samples);
    // Sums from 0 to 765 map to -343 to 419, hence the signed 16 bits. The order of sums is kept,
    // though some neighbouring sums become equal.
    Drop drop{static_cast<int16_t>(samples == 1 ? sum : 255 - (((600 - sum) * 255 + 127) >> 8)), {}};
    CopyPixel(pixel, drop.samples, samples);
    return drop;
}

void MeltStrip(const Pixels& strip, int32_t amount, const Progress& progress) {
    const int32_t width = strip.Width(), height = strip.Height();
    std::vector<Drop> drops(size_t(width) * height); // column by column
    const auto forEachDrop = [&](auto visit) {
        for (int32_t y = 0; y < height; ++y)
            for (int32_t x = 0; x < width; ++x)
                visit(drops[size_t(x) * height + y], strip.At(strip.rect.left + x, y));
    };
    forEachDrop([&](Drop& drop, const uint8_t* pixel) { drop = DropOf(pixel, strip.pixelSize); });

    // Divides first, so a strip of fewer than 100 pixels is left unchanged; 2000000 pixels with
    // amount 30 get 600000 picks.
    const int64_t count = std::ssize(drops) / 100 * amount;
    const int64_t batch = std::max<int64_t>(count / std::max(progress.End() - progress.Start(), 1), 1);
    for (int64_t done = 0; done < count; done += batch) {
        progress.CheckCancel();
        for (int64_t i = std::min(batch, count - done); i > 0; --i) {
            Drop* column = &drops[size_t(NextRandom() % width) * height];
            int32_t y = NextRandom() % height;
            const Drop climbing = column[y];
            // Row 0 never changes. If rows 0 to 3 have brightness 9, 3, 5, 7 and row 3 is picked,
            // the column becomes 9, 7, 3, 5.
            for (; y > 1 && climbing.brightness >= column[y - 1].brightness; --y)
                column[y] = column[y - 1];
            column[y] = climbing;
        }
        progress.Report(done, count);
    }
    forEachDrop([&](const Drop& drop, uint8_t* pixel) { CopyPixel(drop.samples, pixel, strip.pixelSize); });
}

void MeltInto(ZelLayer* target, const LayerReader& source, int32_t amount, const Progress& progress) {
    const RECT& bounds = source.Bounds();
    // Blocks 256 wide and a height of 5000 give strips of 256 / 3 = 85 columns.
    const int32_t width = std::max(BlockSizeOf(target).cx / (bounds.bottom / kRowsOfFullStrip + 1), 1);
    const int32_t strips = DivideUp(bounds.right, width);
    for (int32_t k = 0; k < strips; ++k) {
        progress.CheckCancel();
        const PixelBuffer strip =
            source.Fetch({k * width, 0, std::min((k + 1) * width, bounds.right), bounds.bottom});
        MeltStrip(strip, amount, progress.Share(k, k + 1, strips));
        WritePixels(target, strip);
        progress.Report(k + 1, strips);
    }
}

} // namespace

ZelLayer* zopMelt(ZelLayer* layer, const int32_t* amount, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(layer && amount && *amount >= 1 && *amount <= 100);
        Require(!progress || !progress->cancel || !progress->cancel(progress->user));
        CheckLayer(layer, kEffectFormats);

        const Progress whole(progress);
        const LayerReader source(layer);
        const auto mask = MaskReader(layer);
        OwnedLayer result = EmptyResult(layer, Masking::kFilter);
        MeltInto(result, source, *amount, mask ? whole.Share(0, 1, 2) : whole);
        if (mask) {
            if (progress)
                progress->start = whole.At(1, 2);
            // Draws fresh random numbers, so the mask's pixels do not follow those of the layer.
            MeltInto(MaskOf(result), *mask, *amount, whole.Share(1, 2, 2));
        }
        return result;
    });
}
