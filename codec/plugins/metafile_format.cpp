// Reads enhanced and Windows metafiles: the drawing is played into bitmaps when more than its size is wanted,
// on white and, to learn which pixels it covers, on black.
#include "codec/bytes.h"
#include "codec/format_plug.h"
#include "codec/plugins/pack.h"
#include "outside/zelsys/zelsys.h"
#include "platform/background_work.h"
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/shapes.h"
#include "platform/errors.h"
#include "platform/metafiles/metafiles.h"
#include "platform/numbers.h"
#include "platform/windows/window_painting.h"

#include <optional>

namespace {

constexpr uint32_t kPlaceableMark = 0x9AC6CDD7;
// A placeable file puts 22 bytes with bounds and units per inch before the usual head of 18.
constexpr size_t kPlaceableSize = 22, kHeadSize = 18;
// A drawing has no size of its own, only what its file claims.
constexpr int64_t kMostPixels = 100'000'000;
constexpr int64_t kMostBytes = 256 << 20;

struct DeleteMetafile {
    void operator()(HENHMETAFILE metafile) const { DeleteEnhMetaFile(metafile); }
};
using Metafile = std::unique_ptr<PlatformMetafile, DeleteMetafile>;

// A drawing and the size in pixels at which it is shown.
struct Drawing {
    Metafile metafile;
    // 64 bits wide, so that absurd claims survive unchanged until OpenDrawing checks them.
    int64_t width = 0, height = 0;
};

// Three bytes a pixel. Rows run downwards, or each shape would be drawn on a copy.
class Canvas {
public:
    // The row size has to match that of the bitmap, whose rows are padded to four bytes: 5 pixels
    // take 15 bytes and are stored in 16.
    Canvas(int width, int height) : width_(width), height_(height), rowBytes_(RowStride(width)) {
        BITMAPINFO info{};
        // The negative height is what makes the rows run downwards.
        info.bmiHeader = {sizeof info.bmiHeader, width, -height, 1, 24, BI_RGB, 0, 0, 0, 0, 0};
        void* memory = nullptr;
        bitmap_ = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &memory, nullptr, 0);
        if (!bitmap_ || !memory)
            throw std::bad_alloc();
        // This memory belongs to the bitmap and goes with it in the destructor.
        rows_ = static_cast<const uint8_t*>(memory);
    }
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;
    ~Canvas() { DeleteObject(bitmap_); }

    // Raises when the drawing takes too long.
    void Draw(HENHMETAFILE metafile, int backgroundBrush) {
        const HDC context = CreateCompatibleDC(nullptr);
        const HGDIOBJ before = SelectObject(context, bitmap_);
        const RECT all{0, 0, width_, height_};
        FillRect(context, &all, GetStockObject(backgroundBrush));
        // A drawing that fails for another reason keeps what was drawn so far. The error code is
        // read right away, before the clean-up calls below can replace it.
        const bool isEndless = !PlayEnhMetaFile(context, metafile, &all) && GetLastError() == ERROR_TIMEOUT;
        SelectObject(context, before);
        DeleteDC(context);
        // Raised only after the context is released, which an earlier exit would leak.
        if (isEndless)
            throw CodedError(kErrorUnsupported);
    }
    // Counts from the bottom although the memory starts at the top: with 48 rows, 0 answers stored
    // row 47.
    const uint8_t* Row(int fromBottom) const {
        return rows_ + static_cast<size_t>(height_ - 1 - fromBottom) * rowBytes_;
    }

private:
    int width_, height_, rowBytes_;
    HBITMAP bitmap_;
    const uint8_t* rows_;
};

// ---- Opening

Metafile OpenEnhanced(ZelIOStream* stream) {
    // The metafile is opened by its path and not through the stream, so a stream without a name is
    // refused, even if it holds a Windows metafile.
    const std::u16string path = FileNameOf(stream);
    if (path.empty())
        throw CodedError(kErrorUnsupported);
    char bytes[3 * 260];
    // Empty when the file is no enhanced metafile; OpenDrawing then tries the other kind.
    return Metafile(GetEnhMetaFileA(zelStrToCStr(bytes, path.c_str())));
}

// What the frame, in hundredths of a millimetre, measures on the screen.
void SizeByFrame(Drawing& drawing) {
    ENHMETAHEADER head{};
    GetEnhMetaFileHeader(drawing.metafile.get(), sizeof head, &head);
    const RECT& frame = head.rclFrame;
    const HDC screen = GetDC(nullptr);
    // Position times pixels over hundredths of a millimetre: on a screen of 1920 pixels and 480
    // mm, 2500 gives 2500 * 1920 / 48000 = 100. The lower bound of 1 keeps a screen that reports
    // no size from dividing by zero.
    const auto pixels = [&](int64_t position, int resolution, int size) {
        return position * GetDeviceCaps(screen, resolution) /
               (std::max(1, GetDeviceCaps(screen, size)) * 100);
    };
    // Each edge is cut to whole pixels by itself before the difference is taken.
    drawing.width = pixels(frame.right, HORZRES, HORZSIZE) - pixels(frame.left, HORZRES, HORZSIZE);
    drawing.height = pixels(frame.bottom, VERTRES, VERTSIZE) - pixels(frame.top, VERTRES, VERTSIZE);
    ReleaseDC(nullptr, screen);
}

// A drawing that names no window of its own has that of the file.
void AppendWindow(ByteRecord& records, const ByteView& placeable) {
    // The size of a record counts 16-bit words: two for the size itself, one for the function and
    // two for the values.
    constexpr int kSetWindowOrigin = 0x020B, kSetWindowExtent = 0x020C, kWords = 5;
    const int left = placeable.I16(6), top = placeable.I16(8);
    // These records store the vertical value before the horizontal one.
    records.U32(kWords).U16(kSetWindowOrigin).U16(top).U16(left);
    // Bounds from 0, 0 to 1440, 720 give an extent of 720 down and 1440 across.
    records.U32(kWords).U16(kSetWindowExtent).U16(placeable.I16(12) - top).U16(placeable.I16(10) - left);
}

Drawing OpenWindowsMetafile(ZelIOStream* stream) {
    StreamReader reader(stream, 0, 4096);
    uint8_t bytes[kPlaceableSize + kHeadSize] = {};
    reader.ReadOrZero(bytes, sizeof bytes);
    const ByteView all(bytes);
    const bool isPlaceable = all.U32(0) == kPlaceableMark;
    const size_t start = isPlaceable ? kPlaceableSize : 0;
    const ByteView head(all.Part(start, kHeadSize));
    // The type is 1 or 2, and the head states its own size in words, 18 / 2 = 9.
    if ((head.U16(0) != 1 && head.U16(0) != 2) || head.U16(2) != kHeadSize / 2)
        throw CodedError(kErrorUnsupported);

    // The bounds may run either way, so only their distance counts. Without the placeable mark
    // these bytes mean something else, and perInch stays 0 so that the values go unused.
    const int across = std::abs(all.I16(10) - all.I16(6)), down = std::abs(all.I16(12) - all.I16(8));
    const int perInch = isPlaceable && across > 0 && down > 0 ? all.U16(14) : 0;
    ByteRecord records;
    // The order matters: the added window stands before the file's own records, so that a window
    // set there replaces it.
    records.Bytes(head.Part(0, kHeadSize));
    if (perInch != 0)
        AppendWindow(records, all);
    // Up to the end of the file, since many heads count wrong.
    const auto body = static_cast<int64_t>(start + kHeadSize);
    reader.Seek(body);
    // A file that ends within its head gives 0 bytes instead of a negative count.
    records.Bytes(reader.ReadBytes(
        static_cast<size_t>(std::clamp<int64_t>(stream->seek(stream, 0, 2) - body, 0, kMostBytes))));

    Drawing drawing;
    const METAFILEPICT picture{MM_ANISOTROPIC, across, down, nullptr};
    // Without usable bounds no picture is passed, and the size is then taken from the frame of the
    // converted metafile.
    drawing.metafile.reset(SetWinMetaFileBits(static_cast<UINT>(records.Size()), records.Get().data(),
                                              nullptr, perInch != 0 ? &picture : nullptr));
    if (!drawing.metafile)
        throw CodedError(kErrorUnsupported);
    if (perInch != 0) {
        const auto pixels = [&](int units) {
            // The whole-number part gives tenths of a millimetre, the factor turns them into
            // pixels at about 96 an inch. 1440 units at 1440 an inch are 254 tenths, then 96.1,
            // cut to 96.
            return static_cast<int64_t>(units * 254 / perInch * 0.3785011355034065);
        };
        drawing.width = pixels(across);
        drawing.height = pixels(down);
    } else {
        SizeByFrame(drawing);
    }
    return drawing;
}

Drawing OpenDrawing(ZelIOStream* stream) {
    Drawing drawing;
    drawing.metafile = OpenEnhanced(stream);
    // The enhanced kind goes first; only when that gives nothing is the stream itself read.
    if (drawing.metafile)
        SizeByFrame(drawing);
    else
        drawing = OpenWindowsMetafile(stream);
    // Divides instead of multiplying, so that huge sizes cannot overflow. Zero and negative sizes
    // are refused first, which also keeps the division valid.
    if (drawing.width <= 0 || drawing.height <= 0 || drawing.width > kMostPixels / drawing.height)
        throw CodedError(kErrorUnsupported);
    return drawing;
}

// ---- The format

class MetafileFormat : public Format {
public:
    static constexpr int32_t kOnlyError = kErrorUnsupported;

    // Raises when the stream is no metafile.
    MetafileFormat(ZelIOStream* stream, int32_t mode) : Format(stream, mode), drawing_(OpenDrawing(stream)) {}

    void ReadInfo();
    void EnumImageInfo(InfoItemCallback callback, void* user);
    void StartReadImage(RowFormat& rows);
    // The only layer is the picture as a whole.
    void StartReadLayer(RowFormat& rows) { StartReadImage(rows); }
    int ReadRows(int count, uint8_t* const* planes, int step);

private:
    void ChooseSize(int askedWidth, int askedHeight);
    void Play();

    // Keeps the full size, which EnumImageInfo reports even when a smaller one is drawn.
    const Drawing drawing_;
    int width_ = 0, height_ = 0;
    int row_ = 0;
    std::optional<LargeMemory> memory_;
    // Empty until Play has run; from then on width_ and height_ must stay as they are.
    std::unique_ptr<Canvas> colors_;
    std::vector<uint8_t> mask_; // empty when the drawing covers everything
};

// A thumbnail needs no drawing at its full size, only enough pixels for smooth edges.
void MetafileFormat::ChooseSize(int askedWidth, int askedHeight) {
    constexpr int64_t kFinest = 4;
    int64_t divisor = 1;
    // Halves the size as long as one side would still be at least four times what was asked. For
    // 96 x 48 and an asked 6 x 6, 96 >= 48 and 96 >= 96 hold but 96 >= 192 does not, so the
    // divisor is 4 and the result 24 x 12. Without an asked size the drawing keeps its full one.
    while (askedWidth > 0 && askedHeight > 0 &&
           (drawing_.width >= 2 * divisor * kFinest * askedWidth ||
            drawing_.height >= 2 * divisor * kFinest * askedHeight))
        divisor *= 2;
    // A long, thin drawing may be divided down to nothing on its short side, so one pixel is kept.
    width_ = static_cast<int>(std::max<int64_t>(drawing_.width / divisor, 1));
    height_ = static_cast<int>(std::max<int64_t>(drawing_.height / divisor, 1));
}

// Pixels that take over the background are not covered.
void MetafileFormat::Play() {
    constexpr int kPixelBytes = 3 + 3 + 1;
    // Two canvases of three bytes and a mask of one: 1000 x 1000 pixels count as 7,000,000 bytes.
    memory_.emplace(int64_t{width_} * height_ * kPixelBytes);
    colors_ = std::make_unique<Canvas>(width_, height_);
    Canvas onBlack(width_, height_);
    colors_->Draw(drawing_.metafile.get(), WHITE_BRUSH);
    onBlack.Draw(drawing_.metafile.get(), BLACK_BRUSH);
    std::vector<uint8_t> mask(static_cast<size_t>(width_) * height_);
    bool coversAll = true;
    for (int y = 0; y < height_; y++) {
        const uint8_t *white = colors_->Row(y), *black = onBlack.Row(y);
        for (int x = 0; x < width_; x++, white += 3, black += 3) {
            // An untouched pixel is white on one canvas and black on the other, while an opaque
            // red is the same on both. A blended pixel differs too and so gets 0.
            const bool isCovered = std::equal(white, white + 3, black);
            // Both canvases are walked from the bottom row, so the mask has the row order in which
            // ReadRows delivers.
            mask[static_cast<size_t>(y) * width_ + x] = isCovered ? 255 : 0;
            coversAll = coversAll && isCovered;
        }
    }
    // The mask is kept only if it says something; that it is empty stands for 24 bits everywhere
    // else.
    if (!coversAll)
        mask_ = std::move(mask);
}

void MetafileFormat::ReadInfo() {
    // On entry the caller's info holds the size asked for, so it is read before the real size
    // replaces it below. Once drawn, the size is fixed.
    if (!colors_)
        ChooseSize(info.width, info.height);
    // A request for the size alone skips the costly drawing. The mask is then still empty, and 24
    // bits are reported.
    if (!colors_ && info.request != kRequestSizeOnly)
        Play();
    info.layerCount = 1;
    info.colorModel = kColorRgb;
    info.bits = mask_.empty() ? 24 : 32;
    info.channelCount = 1;
    info.width = width_;
    info.height = height_;
    info.request = 0;
}

void MetafileFormat::EnumImageInfo(InfoItemCallback callback, void* user) {
    // Both fit 32 bits, since OpenDrawing allows no more than 100 million pixels.
    const auto width = static_cast<int32_t>(drawing_.width), height = static_cast<int32_t>(drawing_.height);
    callback(kItemFullWidth, sizeof width, &width, user);
    callback(kItemFullHeight, sizeof height, &height, user);
}

void MetafileFormat::StartReadImage(RowFormat& rows) {
    if (!colors_) { // only the size was asked for, and 24 bits were promised
        // Uses the size that ReadInfo chose, so ReadInfo must have run. Without the mask,
        // uncovered parts show the white background.
        Play();
        mask_.clear();
    }
    rows.rect = {0, 0, width_, height_};
    rows.hasMask = !mask_.empty();
    rows.rowStep = width_ * 3;
    rows.rowOrder = kBottomRowFirst;
    // Starts again at the bottom row, so the picture can be read more than once.
    row_ = 0;
}

int MetafileFormat::ReadRows(int count, uint8_t* const* planes, int step) {
    // Answers fewer rows than asked at the end of the picture, and 0 after it.
    count = std::min(count, height_ - row_);
    for (int i = 0; i < count; i++, row_++) {
        uint8_t* to = RowOf(planes, 0, i, step);
        const uint8_t* from = colors_->Row(row_);
        if (mask_.empty()) {
            std::memcpy(to, from, static_cast<size_t>(width_) * 3);
            continue;
        }
        const uint8_t* mask = mask_.data() + static_cast<size_t>(row_) * width_;
        // With a mask each pixel grows from three bytes to four, the last one being its coverage.
        for (int x = 0; x < width_; x++, from += 3, to += 4) {
            std::memcpy(to, from, 3);
            to[3] = mask[x];
        }
    }
    return count;
}

} // namespace

PlugInstance* GetMetafilePlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    constexpr int kShortestFile = 10;
    // The stream is checked before its length is asked for. A seek that fails with a negative
    // result counts as too short.
    if ((format != kFormatAny && format != kFormatMetafile) || mode != kPlugRead || !stream ||
        stream->seek(stream, 0, 2) <= kShortestFile)
        return nullptr;
    return MakePlug<MetafileFormat>(stream, mode);
}
