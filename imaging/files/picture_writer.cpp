/*
 * Feeds the pixels of a layer, or of a picture as composed, to the image file library in the row
 * order and planes that the target asks for. The three functions at the end first start the layer
 * or image with the library, then build a RowWriter and give it callbacks that deliver rows.
 * RowWriter fetches up to 64 rows at a time, splits them into file planes in batches of up to 8,
 * lets the mask callback fill its plane and sends the batch on. Failures leave as CodedError, and
 * nothing here takes back rows that were already written.
 */
#include "imaging/files/picture_writer.h"

#include "imaging/pixels/row_converters.h"
#include "imaging/render/layer_blending.h"

#include <algorithm>

namespace {

constexpr int32_t kRowsAtOnce = 8; // given to the plug
constexpr int32_t kRowsRead = 64;  // since blocks may come from a file whenever they are locked

// Rows of one picture in the order and the planes that the plug wants.
class RowWriter {
public:
    // sourceStep_ is a row of whole pixels, fileStep_ a row of one file plane: 100 pixels of 24
    // bits for planes of 8 bits give 300 and 100. The target is kept by reference and has to
    // outlive the writer.
    RowWriter(const FileTarget& target, int32_t width, int32_t height, int32_t bitsPerPixel,
              int32_t planeCount)
        : target_(target), width_(width), height_(height), bitsPerPixel_(bitsPerPixel),
          sourceStep_(width * BytesPerPixel(bitsPerPixel)), fileStep_(width * (target.info.bits / 8)) {
        // Plugs may look a little behind the last row.
        source_.resize(Room(sourceStep_, kRowsRead));
        for (int32_t i = 0; i < planeCount; ++i) {
            buffers_.emplace_back(Room(fileStep_, kRowsAtOnce));
            // These pointers stay good while buffers_ grows, since moving a vector leaves its
            // storage where it is.
            planes_.push_back(buffers_.back().data());
        }
    }

    // Calls read(top, count, rows, step) for a few rows at a time, and readMask(top, count, rows) when there
    // is a plane for the mask.
    template <class Read, class ReadMask>
    void Write(const FileProgress& progress, Read read, ReadMask readMask) {
        const bool isTopFirst = target_.layout.rowOrder & kTopRowFirst;
        const FilePlanes file{planes_.data(), static_cast<int32_t>(planes_.size()), fileStep_,
                              target_.info.colorModel, target_.info.bits};
        // An empty range, so that the first batch is sure to read.
        int32_t readTop = 0, readEnd = 0;
        for (int32_t done = 0; done < height_;) {
            const int32_t count = std::min(kRowsAtOnce, height_ - done);
            const int32_t top = isTopFirst ? done : height_ - done - count;
            if (top < readTop || top + count > readEnd) {
                // For files that start with the bottom row, the window ends with the batch and
                // reaches back, so the next batches find their rows in it. With 100 rows the first
                // batch is 92 to 100 and the window 36 to 100; the ninth batch, 28 to 36, then
                // reads 0 to 36.
                readTop = isTopFirst ? top : std::max(top + count - kRowsRead, 0);
                readEnd = std::min(readTop + kRowsRead, isTopFirst ? height_ : top + count);
                read(readTop, readEnd - readTop, source_.data(), sourceStep_);
            }
            uint8_t* source[] = {source_.data() + ptrdiff_t{sourceStep_} * (top - readTop)};
            uint8_t** planes = SplitLayerRows(width_, count, source, bitsPerPixel_, sourceStep_, file);
            if (!planes)
                throw CodedError(kImagingFile);
            // The mask has to be in its plane before Send passes the batch to the library.
            readMask(top, count, file);
            Send(planes, count, isTopFirst);
            progress.Check();
            progress.Report(done, height_);
            done += count;
        }
    }

private:
    // Bytes for the rows, plus whatever the library's row step exceeds ours by: a row step of 304
    // against 300 with 8 rows gives 4 + 2400.
    size_t Room(int32_t step, int32_t rowCount) const {
        return std::max(target_.layout.rowStep - step, 0) + size_t(step) * rowCount;
    }

    // Bottom row first, the pointers start at the batch's last row, row 7 of 8, and walk back by a
    // negative step. The library may take fewer rows than it is offered, so the pointers move by
    // the number it took and the rest is offered again.
    void Send(uint8_t** planes, int32_t count, bool isTopFirst) {
        uint8_t* rows[8] = {};
        // Planes that are not the writer's own count as one pointer.
        const size_t planeCount = std::min(planes == planes_.data() ? planes_.size() : 1, std::size(rows));
        for (size_t i = 0; i < planeCount; ++i)
            rows[i] = planes[i] + (isTopFirst ? 0 : ptrdiff_t{fileStep_} * (count - 1));
        for (int32_t sent = 0; sent < count;) {
            const int32_t step = isTopFirst ? fileStep_ : -fileStep_;
            const int32_t written = zelIOWriteRows(target_.image, count - sent, rows, step);
            // An answer of 0 has to raise too, or the loop would never end.
            if (written < 1)
                throw CodedError(isTopFirst ? kImagingFile : kImagingWrite);
            for (size_t i = 0; i < planeCount; ++i)
                rows[i] += ptrdiff_t{step} * written;
            sent += written;
        }
    }

    const FileTarget& target_;
    const int32_t width_, height_, bitsPerPixel_, sourceStep_, fileStep_;
    std::vector<uint8_t> source_;
    std::vector<std::vector<uint8_t>> buffers_;
    std::vector<uint8_t*> planes_;
};

constexpr auto kNoMask = [](int32_t, int32_t, const FilePlanes&) {};

// Planar files count bits per sample, so 8 becomes 24 and 16 becomes 48; for other files the
// number already covers the whole pixel.
int32_t BitsFor(const ImageCreateInfo& info) {
    return info.colorModel == kColorPlanar ? 3 * info.bits : info.bits;
}

// Reads rows of a layer in the file's kind of pixels, whatever the layer's own is.
class FittingRows {
public:
    // When the depths agree, Read copies straight through and needs no description. Otherwise the
    // layer is described as if it were a file, so that ConvertFileRows can turn its rows into the
    // wanted depth. Only layers of 8 bits are asked for a palette.
    FittingRows(CLayer& layer, int32_t bitsPerPixel) : layer_(layer), bitsPerPixel_(bitsPerPixel) {
        if (layer.bitsPerPixel == bitsPerPixel)
            return;
        const PaletteCopy palette = layer.bitsPerPixel == kPixel8 ? layer.Palette() : nullptr;
        info_.colorModel = palette ? kColorPalette : layer.bitsPerPixel <= kPixel16 ? kColorGrey : kColorRgb;
        info_.bits = layer.bitsPerPixel;
        if (palette) {
            info_.paletteCount = palette->count;
            std::copy(std::begin(palette->colors), std::end(palette->colors), info_.palette);
        }
        format_.rect = layer.rect;
    }

    void Read(int32_t top, int32_t count, uint8_t* rows, int32_t step) {
        const int32_t width = WidthOf(layer_.rect);
        const RECT part{0, top, width, top + count};
        std::fill_n(rows, size_t(step) * count, uint8_t{255});
        if (layer_.bitsPerPixel == bitsPerPixel_)
            return layer_.ReadPixels(rows, part, step);
        const ptrdiff_t ownStep = ptrdiff_t{width} * BytesPerPixel(layer_.bitsPerPixel);
        // Rows of the layer's own depth, without padding, are the input of the conversion. They
        // start as 255 for the same reason as above: pixels that the layer doesn't deliver need a
        // defined value.
        own_.assign(ownStep * count, 255);
        layer_.ReadPixels(own_.data(), part, ownStep);
        uint8_t* planes[] = {own_.data()};
        const uint8_t* pixels = ConvertFileRows(rows, planes, bitsPerPixel_, false, info_, format_, count);
        if (!pixels)
            throw CodedError(kImagingFile);
    }

private:
    CLayer& layer_;
    const int32_t bitsPerPixel_;
    ImageInfo info_{};
    RowFormat format_{};
    std::vector<uint8_t> own_;
};

int32_t HandOverItem(ZelEngineObject*, int32_t id, void* value, int32_t size, intptr_t, void* image) {
    zelIOAddLayerInfo(static_cast<ZelIOImage*>(image), id, value, size);
    // 0 would make the result of the enumeration -1.
    return 1;
}

// How much of the layer shows, in its coordinates.
void ReadShownRows(CLayer& layer, const RECT& part, uint8_t* coverage, ptrdiff_t step) {
    // The mask is read in picture coordinates, the blocks are looked up in those of the layer.
    // Coverage comes first, because the gaps are then cleared in it: for the part 0, 8, 100, 16
    // and a missing block from x = 64 on, the last 36 bytes of each row become 0.
    ReadCoverage({layer.Mask(), nullptr}, layer.ToPicture(part), coverage, step);
    const auto hide = [&](const RECT& gap) {
        for (int32_t y = gap.top; y < gap.bottom; ++y)
            std::fill_n(coverage + step * (y - part.top) + (gap.left - part.left), WidthOf(gap), uint8_t{0});
    };
    const CDataLayer* data = layer.Data();
    if (!data)
        return hide(part);
    data->ForCellsOf(part, [&](int32_t cell) {
        if (!data->BlockAt(cell))
            hide(Intersect(data->CellRect(cell), part));
    });
}

// Expects a zeroed record: the name is read into one unit less than there is room for, so the last
// unit stays zero.
void DescribeLayer(const FileTarget& target, CLayer& layer, RowFormat& rows) {
    rows.size = sizeof(rows);
    rows.kind = kLayerPlain;
    // Files have pixels everywhere: what was never written needs a mask.
    rows.hasMask = layer.Mask() || !layer.IsWhole();
    // The mask counts as one more plane, so three channels become four.
    rows.planeCount = target.info.channelCount + rows.hasMask;
    if (const PaletteCopy palette = layer.Palette()) {
        rows.hasPalette = 1;
        rows.paletteCount = palette->count;
        std::copy_n(palette->colors, rows.paletteCount, rows.palette);
    }
    rows.rect = layer.rect;
    rows.visible = layer.isVisible;
    rows.opacity = layer.opacity;
    layer.GetProperty(kLayerName, rows.name, sizeof(rows.name) - sizeof(rows.name[0]));
}

void HandOverItems(ZelIOImage* image, CLayer& layer) {
    layer.EnumerateProperties(HandOverItem, image);
    if (TextLayerRecord text{};
        layer.contentKind == kContentText && layer.GetProperty(kLayerTextRecord, &text, sizeof(text))) {
        zelIOAddLayerInfo(image, kItemLayerText, &text, sizeof(text));
        // The record came with a text block of its own, which has to be freed here once the
        // library has been given it.
        zelHeapFree(nullptr, text.text);
    }
    zelIOAddLayerInfo(image, kLayerCoverageLock, &layer.coverageLock, sizeof(layer.coverageLock));
}

} // namespace

void WriteLayer(const FileTarget& target, CLayer& layer, const FileProgress& progress) {
    RowFormat rows{};
    DescribeLayer(target, layer, rows);
    // The library answers with the layout for this layer, which may differ from the target's, so
    // it goes into a copy. The writer below has to use that copy.
    FileTarget own = target;
    if (zelIOCreateLayer(target.image, &rows, &own.layout) != 0)
        throw CodedError(kImagingFile);
    HandOverItems(target.image, layer);
    if (zelIOStartWriteLayer(target.image) != 0)
        throw CodedError(kImagingFile);

    const int32_t width = WidthOf(layer.rect), bitsPerPixel = BitsFor(target.info);
    FittingRows source(layer, bitsPerPixel);
    RowWriter writer(own, width, HeightOf(layer.rect), bitsPerPixel, rows.planeCount);
    // Room for one batch, the most that the mask callback is asked for at once.
    std::vector<uint8_t> coverage(rows.hasMask ? size_t(width) * kRowsAtOnce : 0);
    writer.Write(
        progress,
        [&](int32_t top, int32_t count, uint8_t* to, int32_t step) { source.Read(top, count, to, step); },
        [&](int32_t top, int32_t count, const FilePlanes& file) {
            if (!rows.hasMask)
                return;
            ReadShownRows(layer, {0, top, width, top + count}, coverage.data(), width);
            StoreMaskRows(width, count, coverage.data(), width, file);
        });
}

void WriteSeenPicture(const FileTarget& target, CPicture& picture, const FileProgress& progress) {
    if (zelIOStartWriteImage(target.image) != 0)
        throw CodedError(kImagingFile);
    const int32_t width = picture.width, bitsPerPixel = picture.bitsPerPixel;
    // As tall as the largest read of RowWriter; the same block serves for each of them.
    auto block = CBlock::MakeFor({0, 0, width, kRowsRead}, bitsPerPixel);
    RowWriter writer(target, width, picture.height, bitsPerPixel, target.info.channelCount);
    writer.Write(
        progress,
        [&](int32_t top, int32_t count, uint8_t* to, int32_t step) {
            const RECT area{0, top, width, top + count};
            // The block moves to the rows being read, as drawing takes its place from its
            // rectangle. It is filled with white first, since drawing leaves pixels alone where no
            // layer lies.
            block->rect = area;
            block->FillRect(area, 0xFFFFFFFF);
            if (const int32_t error =
                    zelGetPictureBits(block.get(), picture.Handle(), 0, top, width, area.bottom, 0))
                throw CodedError(error);
            block->ReadRect(area, to, step);
        },
        kNoMask);
}

// The source is asked for the layer's own depth, so nothing is converted and the target has to be
// described to match. The mask is not written, and the empty progress leaves only IsInterrupted to
// stop the work.
void WriteLonelyLayer(const FileTarget& target, CLayer& layer) {
    if (zelIOStartWriteImage(target.image) != 0)
        throw CodedError(kImagingFile);
    FittingRows source(layer, layer.bitsPerPixel);
    RowWriter writer(target, WidthOf(layer.rect), HeightOf(layer.rect), layer.bitsPerPixel,
                     target.info.channelCount);
    writer.Write(
        {}, [&](int32_t top, int32_t count, uint8_t* to, int32_t step) { source.Read(top, count, to, step); },
        kNoMask);
}
