// Which pixels a layer gets from which file.
#include "imaging/files/layer_reader.h"

#include <algorithm>

namespace {

// Any depth other than 8, 16 or 24 counts as 48, so callers should pass only those four.
int32_t FlagOf(int32_t bitsPerPixel) {
    switch (bitsPerPixel) {
    case kPixel8:
        return kImport8;
    case kPixel16:
        return kImport16;
    case kPixel24:
        return kImport24;
    default:
        return kImport48;
    }
}

// The order of the list is the preference: the first depth whose flag is set in `accepted` wins,
// with no palette. With {24, 48, 8, 16} and only the flags for 8 and 16 set, the answer is 8.
std::optional<LayerFormat> FirstAccepted(std::initializer_list<int32_t> preferred, int32_t accepted) {
    for (int32_t bitsPerPixel : preferred)
        if (accepted & FlagOf(bitsPerPixel))
            return LayerFormat{bitsPerPixel, {}};
    return {};
}

LayerPalette TakeColors(const PaletteColor* colors, int32_t count) {
    // The count comes from a file, so it is brought into range before it decides how much is
    // copied: -1 becomes 0 and 300 becomes 256.
    LayerPalette palette{std::clamp(count, 0, 256), {}};
    std::copy_n(colors, palette.count, palette.colors);
    return palette;
}

} // namespace

void LayerFormat::TakePaletteOf(const RowFormat& rows) {
    // A layer whose format was chosen without a palette stays so; its colors are converted
    // instead.
    if (!palette || !rows.hasPalette)
        return;
    bitsPerPixel = kPixel8;
    palette = TakeColors(rows.palette, rows.paletteCount);
}

std::optional<LayerFormat> ChooseLayerFormat(const ImageInfo& info, int32_t accepted) {
    switch (info.colorModel) {
    case kColorPlanar:
    case kColorRgb:
    case kColorCmyk:
        if (info.bits == 48)
            return FirstAccepted({48, 24}, accepted);
        if (info.bits == 16)
            return FirstAccepted({48, 24, 16, 8}, accepted);
        return FirstAccepted({24, 48, 8, 16}, accepted);
    case kColorGrey:
        if (info.bits == 16)
            return FirstAccepted({16, 48, 8, 24}, accepted);
        return FirstAccepted({8, 16, 24, 48}, accepted);
    case kColorPalette:
        break;
    default:
        return {};
    }
    const LayerPalette palette = TakeColors(info.palette, info.paletteCount);
    const bool isGrey = std::all_of(palette.colors, palette.colors + palette.count, [](PaletteColor color) {
        return color.red == color.green && color.green == color.blue;
    });
    // A long grey ramp is better off as plain 8-bit grey. With 256 grey entries and kImport8 the
    // palette is dropped even if kImportKeepPalette is set; with 16 entries it is kept.
    const bool prefersGrey = isGrey && palette.count > 16 && (accepted & kImport8);
    if ((accepted & kImportKeepPalette) && !prefersGrey)
        return LayerFormat{kPixel8, palette};
    return isGrey ? FirstAccepted({8, 24, 16, 48}, accepted) : FirstAccepted({24, 8, 16, 48}, accepted);
}

SIZE FitInto(SIZE box, int32_t width, int32_t height) {
    // Compares the proportions by cross-multiplying in 64 bits, without rounding. A 400 x 200
    // picture in a box of 100 x 100 keeps the width and gets the height 100 * 200 / 400 = 50.
    if (int64_t{box.cy} * width < int64_t{box.cx} * height)
        box.cx = static_cast<int32_t>(int64_t{box.cy} * width / height);
    else
        box.cy = static_cast<int32_t>(int64_t{box.cx} * height / width);
    // A very flat picture rounds down to nothing: 1000 x 1 in a box of 100 x 100 gives the height
    // 0, which becomes 1.
    return {std::max(box.cx, 1), std::max(box.cy, 1)};
}
