// Layers in another pixel format.
#include "ops/geometry/geometry.h"
#include "ops/geometry/rearranging.h"
#include "platform/numbers.h"
#include "platform/vector_code.h"

using namespace ops;

namespace {

using RowConverter = std::function<void(const uint8_t* from, uint8_t* to, int32_t width)>;

// Asking at strips 0, 15, 30 and so on keeps the calls to the caller few.
constexpr int32_t kStripsPerCancel = 15;

// Each share is cut off by itself, so white becomes 251.
constexpr uint8_t WeightedGrey(uint8_t blue, uint8_t green, uint8_t red) {
    // The weights add up to 1, but white gives 31 + 15 + 127 + 15 + 63 = 251.
    return blue / 8 + green / 16 + green / 2 + red / 16 + red / 4;
}

VECTOR_CODE void ColorToGrey(const uint8_t* from, uint8_t* to, int32_t width) {
    for (int32_t x = 0; x < width; ++x, from += 3)
        to[x] = WeightedGrey(from[0], from[1], from[2]);
}

// Samples have their low byte first, so bytes 1, 3 and 5 are the high ones and the low ones are
// ignored. The grey goes into both bytes, which spreads it over 16 bits: 251 becomes 251 * 257.
VECTOR_CODE void DeepColorToDeepGrey(const uint8_t* from, uint8_t* to, int32_t width) {
    for (int32_t x = 0; x < width; ++x, from += 6, to += 2)
        to[0] = to[1] = WeightedGrey(from[1], from[3], from[5]);
}

template <int32_t kSamples>
VECTOR_CODE void KeepHighBytes(const uint8_t* from, uint8_t* to, int32_t width) {
    for (int32_t i = 0; i < width * kSamples; ++i)
        to[i] = from[2 * i + 1];
}

// The same byte twice multiplies by 257, so 0 stays 0 and 255 becomes 65535, and KeepHighBytes
// gets the old value back.
template <int32_t kSamples>
VECTOR_CODE void DoubleBytes(const uint8_t* from, uint8_t* to, int32_t width) {
    for (int32_t i = 0; i < width * kSamples; ++i)
        to[2 * i] = to[2 * i + 1] = from[i];
}

// Of the layer, or else of its picture, or else the greys. Black beyond its end.
std::array<PaletteColor, 256> ColorsOf(ZelLayer* layer) {
    HANDLE block = PropertyOf(layer, kLayerPalette);
    if (!block)
        block = PropertyOf(PropertyOf(layer, kLayerPicture), kPicturePalette);
    std::array<PaletteColor, 256> colors{};
    if (const HeapLock lock(nullptr, block); lock) {
        LayerPalette palette{};
        // The block may be shorter than a full palette; what it lacks stays 0. The count comes
        // from the block too, so it is limited before it is used.
        std::memcpy(&palette, lock.As<uint8_t>(), std::min(zelHeapSize(nullptr, block), sizeof(palette)));
        std::copy_n(palette.colors, std::clamp(palette.count, 0, 256), colors.begin());
    } else {
        for (int32_t grey = 0; grey < 256; ++grey)
            colors[grey] = {uint8_t(grey), uint8_t(grey), uint8_t(grey), 0};
    }
    return colors;
}

// The colours are copied into the converter once, so rows need no further lookup of the palette.
// The first three bytes of an entry go into the pixel as they lie.
RowConverter IndexToColor(ZelLayer* layer) {
    return [colors = ColorsOf(layer)](const uint8_t* from, uint8_t* to, int32_t width) {
        for (int32_t x = 0; x < width; ++x)
            std::memcpy(to + kChannels * x, &colors[from[x]], kChannels);
    };
}

struct Conversion {
    int32_t bitsPerPixel;
    RowConverter convert;
};

// CheckLayer refuses formats that the mode does not take, and its answer picks the row function
// where two formats are allowed. An unknown mode leaves the switch and is refused as a bad
// argument.
Conversion ConversionFor(ZelLayer* layer, int32_t mode) {
    switch (mode) {
    case kConvertTo8:
        return {kPixel8, CheckLayer(layer, kColor24 | kGrey16) == kPixel24 ? ColorToGrey : KeepHighBytes<1>};
    case kConvertTo16:
        return {kPixel16,
                CheckLayer(layer, kGrey8 | kColor48) == kPixel8 ? DoubleBytes<1> : DeepColorToDeepGrey};
    case kConvertTo24:
        // Grey and palette layers share one way, since ColorsOf gives the plain greys when it
        // finds no palette.
        if (CheckLayer(layer, kGrey8 | kPalette8 | kColor48) == kPixel8)
            return {kPixel24, IndexToColor(layer)};
        return {kPixel24, KeepHighBytes<kChannels>};
    case kConvertTo48:
        CheckLayer(layer, kColor24);
        return {kPixel48, DoubleBytes<kChannels>};
    }
    throw Refusal(kFilterArgument);
}

// Tells of every strip that the blocks so far amount to.
Walk StripWalk(const Progress& progress, int32_t height) {
    const int64_t strips = DivideUp(height, kStripHeight);
    // The walk gets no progress of its own, so reports come only from here. The count of strips
    // lives on in the lambda between calls. With 10 strips and 4 blocks, the first block reports
    // strips 1 and 2, the second 3 to 5, and the last ends at 10.
    return {.progress = {}, .afterBlock = [progress, strips, strip = 0](int64_t done, int64_t total) mutable {
                while (strip < strips * done / total) {
                    if (strip % kStripsPerCancel == 0)
                        progress.CheckCancel();
                    progress.Report(++strip, strips);
                }
            }};
}

} // namespace

ZelLayer* zopConvertLayer(ZelLayer* layer, int32_t mode, FilterProgress* progress, int32_t* error) {
    return Operation(error, Stores::kRefusals, [&] {
        // Comes first, so that a wrong mode or format is refused before a result is made.
        const Conversion conversion = ConversionFor(layer, mode);

        const LayerReader source(layer);
        OwnedLayer result = EmptyLike(layer);
        DropTextContent(result);
        DropPalette(result);
        // Must precede FillBlocks, as the converter writes pixels of the new size into the blocks.
        Expect(SetPropertyOf(result, kLayerBitsPerPixel, conversion.bitsPerPixel));
        CopyMask(layer, result);

        FillBlocks(result, StripWalk(progress, source.Bounds().bottom), [&](Cell& cell) {
            // Returning before Block() is called leaves the cell without pixels in the result as
            // well.
            if (!source.HasPixelsIn(cell.rect))
                return;
            const PixelBuffer from = source.Fetch(cell.rect);
            const Pixels to = cell.Block().View();
            for (int32_t y = to.rect.top; y < to.rect.bottom; ++y)
                conversion.convert(from.Row(y), to.Row(y), to.Width());
        });
        return result;
    });
}

ZelLayer* zopConvertLayer24ToGray(ZelLayer* layer, int32_t* error) {
    // A depth of 0 is passed on, so that zopConvertLayer deals with it; other depths return before
    // `error` is touched.
    const int32_t bits = DepthOf(layer);
    return bits == 0 || bits == kPixel24 ? zopConvertLayer(layer, kConvertTo8, nullptr, error) : nullptr;
}
