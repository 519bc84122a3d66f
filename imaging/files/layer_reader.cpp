/*
 * Pulls the rows of a started image out of its plug, converts them to the format chosen for the
 * layer and puts them where they belong, whichever end of the picture the file begins with.
 * ReadLayer fills a whole layer in chunks and turns to ReadBitmapLayer when a 24-bit layer of one
 * block is wanted, while PassingRows keeps a small moving window of rows for callers that need no
 * whole layer. The plug hands out its rows one after another, so one FileLayer serves one of these
 * ways, once. Failures leave as CodedError: kImagingRefused for layers that can't be made,
 * kImagingFile for rows that can't be read or converted.
 */
#include "imaging/files/layer_reader.h"

#include "imaging/pixels/row_converters.h"

#include <algorithm>

namespace {

constexpr int32_t kRowsAtOnce = 32;
// Enough for these in any layer. No picture has a row that is longer alone, but a damaged file may.
constexpr int64_t kMostBytesAtOnce = int64_t{kRowsAtOnce} * kLayerSideLimit * 8;
constexpr int32_t kMostPlanes = 8;

} // namespace

// Rows of a file as it hands them out, a few at a time.
class RowReader {
public:
    explicit RowReader(const FileLayer& source)
        : source_(source), rowsAtOnce_(ChooseRowsAtOnce(source)),
          step_(WidthOf(source.rows.rect) * (source.info.bits / 8)) {
        // A plug may pad its rows beyond `step_`, and the padding of the last row needs room too.
        // Ten pixels of 24 bits make a step of 30; with a rowStep of 32 and 32 rows at once the
        // buffer has 2 + 960 bytes.
        const size_t size = std::max(0, source.rows.rowStep - step_) + size_t(step_) * rowsAtOnce_;
        for (int32_t i = 0; i < std::clamp(source.rows.planeCount, 1, kMostPlanes); ++i) {
            buffers_.emplace_back(size);
            // The address stays good when `buffers_` grows, since moving a vector keeps its
            // memory.
            planes_[i] = buffers_.back().data();
        }
        // A file may say less than it has; what is missing reads as the first plane.
        std::fill(planes_ + buffers_.size(), planes_ + kMostPlanes, planes_[0]);
    }

    // The rows read, at least 1.
    int32_t Read(int32_t count) {
        const int32_t read = zelIOReadRows(source_.image, std::min(count, rowsAtOnce_), planes_, step_);
        if (read < 1)
            throw CodedError(kImagingFile);
        // Capped so that callers who add the result to their position can't pass the last row.
        return std::min(read, count);
    }
    uint8_t* const* Planes() const { return planes_; }
    int32_t RowsAtOnce() const { return rowsAtOnce_; }

private:
    // Measures a row by the larger of its file pixel and its layer pixel, because the converted
    // rows need as much room as the read ones. Rows of up to kLayerSideLimit * 8 bytes come 32 at
    // a time, rows twice as long 16 at a time. A row beyond the whole allowance is refused, so the
    // division gives at least 1.
    static int32_t ChooseRowsAtOnce(const FileLayer& source) {
        const int64_t pixel = std::max(source.info.bits / 8, BytesPerPixel(source.format.bitsPerPixel));
        // At least 1, or an empty rectangle would divide by zero below.
        const int64_t row = std::max<int64_t>(1, WidthOf(source.rows.rect) * pixel);
        if (row > kMostBytesAtOnce)
            throw CodedError(kImagingRefused);
        return static_cast<int32_t>(std::min<int64_t>(kRowsAtOnce, kMostBytesAtOnce / row));
    }

    const FileLayer& source_;
    // Members are initialized in the order of their declaration, so an oversized row throws here
    // before `step_` is computed and any buffer is allocated.
    const int32_t rowsAtOnce_;
    const int32_t step_;
    std::vector<std::vector<uint8_t>> buffers_;
    uint8_t* planes_[kMostPlanes] = {};
};

namespace {

bool IsBottomFirst(const FileLayer& source) {
    return source.rows.rowOrder == kBottomRowFirst;
}

// A layer that can't be made, a null one and an empty one all end as kImagingRefused, so callers
// need no check of their own.
Owned<CLayer> MakeLayer(const FileLayer& source, int32_t bitsPerPixel, bool isBitmap = false) {
    Owned<CLayer> layer;
    try {
        layer = CLayer::Make(source.rows.rect, isBitmap);
    } catch (const CodedError&) { // too large
    }
    if (!layer || IsEmpty(layer->rect))
        throw CodedError(kImagingRefused);
    layer->bitsPerPixel = bitsPerPixel;
    return layer;
}

void SetProperties(CLayer& layer, const FileLayer& source) {
    const RowFormat& rows = source.rows;
    if (rows.kind == kLayerText)
        layer.contentKind = kContentText;
    // The plug takes a plain function, so the lambda captures nothing and gets the layer's handle
    // through `user`.
    if (source.hasLayerInfo)
        zelIOEnumLayerInfo(
            source.image,
            [](int32_t id, int32_t size, const void* data, void* user) {
                zelSetLayerProperty(static_cast<ZelLayer*>(user), id, data, size, 0);
            },
            layer.Handle());
    // Release hands the palette block over to the layer.
    if (source.format.palette)
        layer.palette = MakePaletteBlock(*source.format.palette).Release();
    // Clamped before the cast, which would turn 300 into 44 instead of 255.
    layer.opacity = static_cast<uint8_t>(std::clamp(rows.opacity, 0, 255));
    layer.isVisible = rows.visible;
    // Comes after the items of the file, so that this name has the last word.
    if (rows.name[0])
        layer.SetProperty(kLayerName, rows.name, sizeof(rows.name));
}

// Reads chunks of rows in the file's order and calls take(first row of the layer, number of rows).
template <class Take>
void ForChunks(const FileLayer& source, RowReader& reader, int32_t rowsAtOnce, Take take) {
    const int32_t height = HeightOf(source.rows.rect);
    for (int32_t done = 0; done < height;) {
        const int32_t count = reader.Read(std::min(rowsAtOnce, height - done));
        // In a file that begins at the bottom, each chunk lies above the one before. With 100
        // rows, 32 at a time, the chunks begin at 68, 36, 4 and, for the last 4 rows, at 0.
        take(IsBottomFirst(source) ? height - done - count : done, count);
        done += count;
        source.progress.Check();
        source.progress.Report(done, height);
    }
}

// `pixels` are in the file's order.
void Store(CLayer& layer, const FileLayer& source, const uint8_t* pixels, int32_t top, int32_t count) {
    // Null is how the converters say that they can't handle the file's format.
    if (!pixels)
        throw CodedError(kImagingFile);
    const int32_t width = WidthOf(layer.rect);
    ptrdiff_t step = ptrdiff_t{width} * BytesPerPixel(layer.bitsPerPixel);
    if (IsBottomFirst(source)) {
        // The first row in memory is the lowest of the chunk, so writing starts at the last one
        // and walks back. Three rows with a step of 30 start at byte 60 and go on by -30.
        pixels += step * (count - 1);
        step = -step;
    }
    layer.WritePixels(pixels, {0, top, width, top + count}, step);
}

// Row by row into the memory of the layer's only block; straight from the plug when its rows are the layer's.
Owned<CLayer> ReadBitmapLayer(const FileLayer& source) {
    auto layer = MakeLayer(source, source.format.bitsPerPixel, true);
    SetProperties(*layer, source);
    // The block must exist before it can be locked.
    layer->EnsureBlocks(layer->rect, -1);
    LockedBlock block = layer->Data()->Lock(0);
    if (!block || !block->data)
        throw CodedError(kImagingRefused);
    const int32_t width = WidthOf(layer->rect), height = HeightOf(layer->rect), stride = block->stride;
    const ImageInfo& info = source.info;
    // A plug may write a little more than a row. That must not reach into a row that is done.
    const bool isForward = IsBottomFirst(source) == (block->kind == kBlockBottomUp);
    // When the rows go forward in memory, a surplus lands in a row that is written later and is
    // overwritten then. Going backward it would spoil a finished row, so there rowStep may not
    // exceed the stride.
    const int32_t roomBehindRows = isForward ? 127 : 0;
    const bool isStraight = info.colorModel == kColorRgb && info.bits == 24 && source.rows.planeCount == 1 &&
                            source.rows.rowStep <= stride + roomBehindRows;
    if (!isStraight) {
        RowReader reader(source);
        // One row at a time, since the rows of the block may run against those of the file.
        ForChunks(source, reader, 1, [&](int32_t y, int32_t) {
            uint8_t* row = block->Row(y + block->rect.top);
            const uint8_t* pixels =
                ConvertFileRows(row, reader.Planes(), kPixel24, false, info, source.rows, 1);
            if (!pixels)
                throw CodedError(kImagingFile);
            // The converter may answer with memory other than the row it was offered, and then the
            // pixels still have to be copied.
            if (pixels != row)
                std::copy_n(pixels, ptrdiff_t{width} * 3, row);
        });
        return layer;
    }
    for (int32_t done = 0; done < height;) {
        // Within a call the plug steps forward in memory by `stride`. Going backward, each row
        // therefore needs a call with its own address.
        const int32_t wanted = isForward ? std::min(kRowsAtOnce, height - done) : 1;
        uint8_t* first = block->Row(IsBottomFirst(source) ? height - 1 - done : done);
        const int32_t read = zelIOReadRows(source.image, wanted, &first, stride);
        if (read < 1)
            throw CodedError(kImagingFile);
        done += std::min(read, wanted);
        source.progress.Check();
        source.progress.Report(done, height);
    }
    return layer;
}

} // namespace

// ---- Rows on their way

PassingRows::PassingRows(const FileLayer& source)
    : source_(source), reader_(std::make_unique<RowReader>(source)),
      converted_(size_t(WidthOf(source.rows.rect)) * reader_->RowsAtOnce() *
                 BytesPerPixel(source.format.bitsPerPixel)),
      first_(IsBottomFirst(source) ? HeightOf(source.rows.rect) : 0), end_(first_), firstAsked_(first_) {}

// Defined here because RowReader is incomplete in the header, and unique_ptr needs the whole type
// to delete it.
PassingRows::~PassingRows() = default;

// Reads on until `y` is within [first_, end_). From the top down and without a mask, rows before y
// - 1 are dropped at once: asking for row 10 leaves 9 and 10, and the address of row 9 stays good.
// Asking for a dropped row reads to the end of the file and then throws kImagingFile.
const PassingRows::StoredRow& PassingRows::Find(int32_t y) {
    while (y < first_ || y >= end_)
        Read();
    // Who asks for the mask too begins again with the first row.
    for (; !IsBottomFirst(source_) && !source_.rows.hasMask && first_ < y - 1; ++first_)
        rows_.pop_front();
    firstAsked_ = std::min(firstAsked_, y);
    lastAsked_ = std::max(lastAsked_, y);
    return rows_[y - first_];
}

// Bottom first, the lowest row asked for and the one below it stay: after row 40 these are 40 and
// 41. Top first, it is the last one asked for and the one above.
void PassingRows::MoveOn() {
    if (IsBottomFirst(source_))
        for (; end_ > firstAsked_ + 2; --end_)
            rows_.pop_back();
    else
        for (; first_ < lastAsked_ - 1; ++first_)
            rows_.pop_front();
    // Starting values that the next row asked for replaces. Calling MoveOn again before that drops
    // nothing.
    firstAsked_ = HeightOf(source_.rows.rect);
    lastAsked_ = 0;
}

void PassingRows::Read() {
    const bool isUpwards = IsBottomFirst(source_);
    const int32_t width = WidthOf(source_.rows.rect), height = HeightOf(source_.rows.rect);
    // The window tells how far the file is read: bottom first it grows from the height down to 0,
    // otherwise from 0 up.
    const int32_t done = isUpwards ? height - first_ : end_;
    if (done >= height)
        throw CodedError(kImagingFile);
    const int32_t count = reader_->Read(height - done);
    std::vector<StoredRow> read(count);
    // Copies the rows, since `converted_` is filled anew by the next conversion. The pixels must
    // be stored before the mask is extracted into the same buffer.
    const auto store = [&](std::vector<uint8_t> StoredRow::*part, const uint8_t* rows, int32_t pixelSize) {
        if (!rows)
            throw CodedError(kImagingFile);
        for (StoredRow& row : read) {
            (row.*part).assign(rows, rows + ptrdiff_t{width} * pixelSize);
            rows += ptrdiff_t{width} * pixelSize;
        }
    };
    const LayerFormat& format = source_.format;
    store(&StoredRow::pixels,
          ConvertFileRows(converted_.data(), reader_->Planes(), format.bitsPerPixel,
                          format.palette.has_value(), source_.info, source_.rows, count),
          BytesPerPixel(format.bitsPerPixel));
    if (source_.rows.hasMask)
        store(&StoredRow::alpha,
              ExtractAlphaRows(converted_.data(), reader_->Planes(), source_.info, source_.rows, count), 1);
    // The rows are in the file's order; pushed to the front one by one, the first of a
    // bottom-first file ends up last in the deque, at height - 1.
    for (StoredRow& row : read) {
        if (isUpwards) {
            rows_.push_front(std::move(row));
            --first_;
        } else {
            rows_.push_back(std::move(row));
            ++end_;
        }
    }
    source_.progress.Check();
    source_.progress.Report(done + count, height);
}

// ---- Whole layers

Owned<CLayer> ReadLayer(const FileLayer& source) {
    const RowFormat& rows = source.rows;
    if (!(rows.kind & 1)) // no pixels
        throw CodedError(kImagingRefused);
    if (source.wantsBitmap && source.format.bitsPerPixel == kPixel24)
        return ReadBitmapLayer(source);
    auto layer = MakeLayer(source, source.format.bitsPerPixel);
    SetProperties(*layer, source);
    auto mask = rows.hasMask ? MakeLayer(source, kPixel8) : nullptr;

    RowReader reader(source);
    const int32_t width = WidthOf(rows.rect);
    // Used for the pixels of a chunk and then for its mask, which needs one byte per pixel and so
    // fits as well.
    std::vector<uint8_t> converted(size_t(width) * reader.RowsAtOnce() * BytesPerPixel(layer->bitsPerPixel));
    ForChunks(source, reader, reader.RowsAtOnce(), [&](int32_t top, int32_t count) {
        Store(*layer, source,
              ConvertFileRows(converted.data(), reader.Planes(), layer->bitsPerPixel,
                              source.format.palette.has_value(), source.info, rows, count),
              top, count);
        if (mask)
            Store(*mask, source,
                  ExtractAlphaRows(converted.data(), reader.Planes(), source.info, rows, count), top, count);
    });
    // The layer takes the mask over only after the last row. Until then both are owned here and
    // are freed if reading throws.
    if (mask)
        layer->mask = mask.release()->Handle();
    return layer;
}
