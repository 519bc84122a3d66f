/*
 * Makes copies of a picture with palette indices or grey levels in a single layer. MakeCopy
 * prepares the copy and walks the source in bands, so only a few rows are held as 24-bit pixels at
 * a time. ReducePicture fills the bands through ApplyPalette, GreyPicture straight from SeenRows.
 */
#include "imaging/color/color_reduction.h"

#include "imaging/pixels/row_converters.h"

namespace {

// A picture of the same kind with one empty layer. Calls fill(band, rows) to get the pixels, packed.
template <class Fill>
Owned<CPicture> MakeCopy(CPicture& source, int32_t bitsPerPixel, Fill fill) {
    auto copy = MakeObject<CPicture>();
    copy->CopyProperties(source);
    // Palette and depth are set after CopyProperties so that the new values stand.
    copy->SetPalette(nullptr);
    copy->bitsPerPixel = bitsPerPixel;
    auto layer = CLayer::Make({0, 0, source.width, source.height});
    if (!layer)
        throw CodedError(kImagingArgument);
    layer->bitsPerPixel = bitsPerPixel;
    const ptrdiff_t step = ptrdiff_t{source.width} * (bitsPerPixel / 8);
    // Reused for each band. The last may be shorter: 11 rows make bands of 8 and 3.
    std::vector<uint8_t> rows(step * kBandHeight);
    for (int32_t top = 0; top < source.height; top += kBandHeight) {
        const RECT band{0, top, source.width, std::min(top + kBandHeight, source.height)};
        fill(band, rows.data());
        layer->WritePixels(rows.data(), band, step);
    }
    copy->InsertLayer(*layer.release(), 1);
    return copy;
}

} // namespace

const uint8_t* SeenRows::Read(const RECT& area) {
    if (!block_ || !HaveSameSize(block_->rect, area))
        block_ = CBlock::MakeFor(area, kPixel24);
    block_->rect = area;
    // A reused block still holds the previous band, so it is cleared before the picture is drawn.
    block_->FillRect(area, 0xFFFFFF);
    if (const int32_t error = zelGetPictureBits(block_.get(), picture_.Handle(), area.left, area.top,
                                                area.right, area.bottom, 0))
        throw CodedError(error);
    return block_->data;
}

Owned<CPicture> ReducePicture(CPicture& picture, int32_t ditherMethod, int32_t paletteMethod,
                              int32_t colorCount) {
    // Built once for the whole picture, so an index means the same colour in every band.
    const ReducedPalette palette = BuildPalette(picture, paletteMethod, colorCount);
    auto copy = MakeCopy(picture, kPixel8, [&](const RECT& band, uint8_t* rows) {
        ApplyPalette(rows, picture, band, palette, ditherMethod);
    });
    copy->SetPalette(MakePaletteBlock(palette.colors).Handle());
    return copy;
}

Owned<CPicture> GreyPicture(CPicture& picture, int32_t bitsPerPixel) {
    if (bitsPerPixel != kPixel8 && bitsPerPixel != kPixel16)
        return nullptr;
    SeenRows seen(picture);
    return MakeCopy(picture, bitsPerPixel, [&](const RECT& band, uint8_t* rows) {
        const uint8_t* row = seen.Read(band);
        for (int32_t y = band.top; y < band.bottom; ++y, row += seen.Step())
            for (int32_t x = 0; x < band.right; ++x) {
                const uint8_t blue = row[3 * x], green = row[3 * x + 1], red = row[3 * x + 2];
                // Each term is cut off separately. Blue 8, green 160 and red 64 give 1 + 10 + 80 +
                // 4 + 16 = 111, and white gives 251, not 255.
                const auto grey =
                    static_cast<uint8_t>(blue / 8 + green / 16 + green / 2 + red / 16 + red / 4);
                // At 16 bits the same byte is written twice.
                for (int32_t byte = 0; byte < bitsPerPixel / 8; ++byte)
                    *rows++ = grey;
            }
    });
}
