// Opening metafiles. The chain of records is checked here once: each lies inside the file, and the last one
// says that it is the last.
#include "platform/metafiles/metafiles.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_budget.h"
#include "platform/drawing/painting.h"
#include "platform/metafiles/metafile_player.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>

// Opens metafiles of both kinds as one PlatformMetafile, plays them and frees them. Enhanced ones
// come from a file with their own header; Windows ones come from memory and get a header built
// from the reference device and from measuring their records. The opening functions hand ownership
// to the caller, who ends it with DeleteEnhMetaFile. Playing picks the player by the `enhanced`
// flag, and all playings draw on the one allowance of work stored in the metafile.
static constexpr uint32_t kSignature = 0x464D4520; // " EMF"
static constexpr uint64_t kLargest = 512 << 20;
static constexpr uint64_t kShortestHead = 88;

static bool ReadHeader(const RecordBytes& head, ENHMETAHEADER& header) {
    // The length is tested first, since reading beyond the bytes would throw instead of returning
    // false.
    if (!head.Has(0, kShortestHead) || head.U32(0) != 1 || head.U32(40) != kSignature) {
        return false;
    }
    header = {};
    // Copies no more than the structure, the record's stated size and the bytes at hand allow. A
    // head of 88 bytes therefore leaves the later fields at the zeros set above.
    std::memcpy(&header, head.Data(), std::min<size_t>({sizeof header, head.U32(4), head.Size()}));
    const auto usable = [](const SIZE& size) {
        return size.cx > 0 && size.cy > 0 && size.cx <= 0xFFFF && size.cy <= 0xFFFF;
    };
    return header.nSize >= kShortestHead && header.nBytes >= header.nSize && usable(header.szlDevice) &&
           usable(header.szlMillimeters);
}

// Follows the sizes from record to record: heads of 88 and 20 bytes put the third record at 108.
// Only reaching the end record counts as whole; bytes after it are ignored.
static bool RecordsAreWhole(const std::vector<uint8_t>& bytes) {
    constexpr uint32_t kEnd = 14;
    const RecordBytes all(bytes.data(), bytes.size());
    for (uint64_t at = 0; all.Has(at, 8); at += all.U32(at + 4)) {
        // A size below 8 cannot hold type and size, and a size of 0 would keep the loop in place
        // for ever.
        if (all.U32(at + 4) < 8 || !all.Has(at, all.U32(at + 4))) {
            return false;
        }
        if (all.U32(at) == kEnd) {
            return true;
        }
    }
    return false;
}

HENHMETAFILE GetEnhMetaFileA(const char* path) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(path ? std::fopen(path, "rbe") : nullptr, std::fclose);
    if (!file) {
        return nullptr;
    }
    auto metafile = std::make_unique<PlatformMetafile>();
    std::vector<uint8_t>& bytes = metafile->bytes;
    bytes.resize(sizeof(ENHMETAHEADER));
    // Shrinks to what was really read, so that a short file fails in ReadHeader.
    bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file.get()));
    // The stated size is held against the limit and the real length of the file before memory is
    // taken for it. A failing ftell gives -1, which is below any accepted size.
    if (!ReadHeader({bytes.data(), bytes.size()}, metafile->header) || metafile->header.nBytes > kLargest ||
        std::fseek(file.get(), 0, SEEK_END) != 0 ||
        std::ftell(file.get()) < static_cast<long>(metafile->header.nBytes) ||
        std::fseek(file.get(), 0, SEEK_SET) != 0) {
        return nullptr;
    }
    bytes.resize(metafile->header.nBytes);
    if (std::fread(bytes.data(), 1, bytes.size(), file.get()) != bytes.size() || !RecordsAreWhole(bytes)) {
        return nullptr;
    }
    return metafile.release();
}

// In hundredths of a millimetre, so that the whole pixels can be had back from it.
static LONG FrameEdge(double pixel, LONG pixels, LONG millimetres) {
    // The clamp keeps the result within a 32-bit LONG.
    const double edge = std::clamp(pixel * millimetres * 100 / pixels, -2e9, 2e9);
    // Rounds away from zero. Pixel 100 of 1920 on 508 mm is 2645.83, stored as 2646, which leads
    // back to 100.006; 2645 would lead to 99.97 and lose the pixel when cut.
    return static_cast<LONG>(edge < 0 ? std::floor(edge) : std::ceil(edge));
}

// The window, unless shapes reach clearly beyond it. Then it is all that is drawn, in the window's
// proportions. What leads far away is meant to be cut off.
static QRectF WindowOrMore(const WindowsBounds& bounds) {
    constexpr double kLittle = 0.05, kFar = 1; // of the window; outlines often reach a little over
    const QRectF& window = bounds.window;
    // Grows the window by a share of its size on every side. For a window from 0 to 100, shapes up
    // to 103 keep it, shapes up to 150 widen the frame, and shapes up to 250 are cut off.
    const auto reachesOver = [&](double share) {
        const double across = window.width() * share, down = window.height() * share;
        return !window.adjusted(-across, -down, across, down).contains(bounds.shapes);
    };
    if (window.isEmpty() || bounds.shapes.isEmpty() || !reachesOver(kLittle) || reachesOver(kFar)) {
        return window;
    }
    // The smallest size in the window's proportions that covers the drawing: a square window and a
    // drawing of 150 by 100 give 150 by 150, centred on the drawing.
    const QSizeF size = window.size().scaled(bounds.drawn.size(), Qt::KeepAspectRatioByExpanding);
    QRectF frame(QPointF(), size);
    frame.moveCenter(bounds.drawn.center());
    return frame;
}

// Sets which part of the recorded device is played and the frame told to callers. A given picture
// decides the frame by its extents; without one, the frame follows from what is drawn.
static void FindFrame(PlatformMetafile& metafile, const METAFILEPICT* picture) {
    constexpr int kMostScreens = 4; // what is larger was not measured in pixels
    ENHMETAHEADER& header = metafile.header;
    const SIZE &device = header.szlDevice, &millimetres = header.szlMillimeters;
    const WindowsBounds bounds = MeasureWindowsRecords(metafile);
    QRectF& source = metafile.source;
    source = picture ? WindowOrMore(bounds)
                     : QRectF(PixelAt(bounds.drawn.topLeft()), PixelAt(bounds.drawn.bottomRight()));
    // The player divides by the source's width and height, so an empty one is replaced by the
    // whole device.
    if (source.isEmpty()) {
        source = QRectF(0, 0, device.cx, device.cy);
    }
    if (picture) {
        header.rclFrame = {0, 0, picture->xExt, picture->yExt};
        return;
    }
    const double screens = std::max(source.width() / device.cx, source.height() / device.cy);
    // A drawing 9600 wide on a device of 1920 is 5 screens, so its bounds and frame shrink to a
    // fifth. The source stays as it is, and playing still shows all of it.
    const double scale = screens > kMostScreens ? 1 / screens : 1;
    // The bounds include their last pixel, hence the 1 taken off: 0 to 200 becomes 0 to 199.
    header.rclBounds = {LONG(source.left() * scale), LONG(source.top() * scale),
                        LONG(source.right() * scale) - 1, LONG(source.bottom() * scale) - 1};
    header.rclFrame = {FrameEdge(source.left() * scale, device.cx, millimetres.cx),
                       FrameEdge(source.top() * scale, device.cy, millimetres.cy),
                       FrameEdge(source.right() * scale, device.cx, millimetres.cx),
                       FrameEdge(source.bottom() * scale, device.cy, millimetres.cy)};
}

HENHMETAFILE SetWinMetaFileBits(UINT size, const BYTE* bits, HDC reference, const METAFILEPICT* picture) {
    constexpr uint64_t kHead = 18, kShortestRecord = 6;
    if (!bits || size < kHead + kShortestRecord || size > kLargest) {
        return nullptr;
    }
    const RecordBytes all(bits, size);
    if ((all.U16(0) != 1 && all.U16(0) != 2) || all.U16(2) != kHead / 2) {
        return nullptr;
    }
    uint64_t at = kHead;
    // Sizes count 16-bit words and are doubled in 64 bits; in 32 bits, 0x80000003 would wrap round
    // to a believable 6. The walk stops at function 0 or where no full record head is left.
    for (; all.Has(at, kShortestRecord) && all.U16(at + 4) != 0; at += uint64_t{2} * all.U32(at)) {
        if (uint64_t{2} * all.U32(at) < kShortestRecord || !all.Has(at, uint64_t{2} * all.U32(at))) {
            return nullptr;
        }
    }
    auto metafile = std::make_unique<PlatformMetafile>();
    metafile->bytes.assign(bits, bits + at);
    // The added bytes are zero, and function 0 marks the end, so the stored copy has its last
    // record whether or not the input did.
    metafile->bytes.resize(at + kShortestRecord); // the last record, which some files lack
    metafile->enhanced = false;
    ENHMETAHEADER& header = metafile->header;
    header.iType = 1;
    header.nSize = sizeof header;
    header.dSignature = kSignature;
    header.nVersion = 0x10000;
    header.nBytes = static_cast<DWORD>(metafile->bytes.size());
    header.szlDevice = {GetDeviceCaps(reference, HORZRES), GetDeviceCaps(reference, VERTRES)};
    header.szlMillimeters = {GetDeviceCaps(reference, HORZSIZE), GetDeviceCaps(reference, VERTSIZE)};
    // Must be in place before FindFrame, which goes through the records to measure them.
    const DrawingBudget budget(metafile->work);
    FindFrame(*metafile, picture);
    return metafile.release();
}

UINT GetEnhMetaFileHeader(HENHMETAFILE metafile, UINT size, ENHMETAHEADER* header) {
    if (!metafile) {
        return 0;
    }
    if (!header) {
        return sizeof *header;
    }
    // A smaller buffer gets the front part of the header, and the return value tells how much.
    const UINT given = std::min<UINT>(size, sizeof *header);
    std::memcpy(header, &metafile->header, given);
    return given;
}

BOOL PlayEnhMetaFile(HDC context, HENHMETAFILE metafile, const RECT* rectangle) {
    if (!context || !metafile || !rectangle) {
        return FALSE;
    }
    const RECT& frame = metafile->header.rclFrame;
    // Only equal edges are refused. A rectangle with left beyond right passes and gives a negative
    // scale, which mirrors the picture.
    if (rectangle->left == rectangle->right || rectangle->top == rectangle->bottom ||
        frame.left == frame.right || frame.top == frame.bottom) {
        return FALSE;
    }
    const DrawingBudget budget(metafile->work);
    BOOL played = FALSE;
    try {
        played = metafile->enhanced ? PlayEnhancedRecords(*metafile, *context, *rectangle)
                                    : PlayWindowsRecords(*metafile, *context, *rectangle);
    } catch (const CodedError& error) {
        SetLastError(static_cast<DWORD>(error.Code()));
    }
    // Asks, while the budget is still in force, whether any work is left. If not, the playing
    // counts as failed even when the player returned TRUE, though part of it may already be drawn.
    if (!DrawingBudget::Spend(0)) {
        SetLastError(ERROR_TIMEOUT);
        return FALSE;
    }
    return played;
}

BOOL DeleteEnhMetaFile(HENHMETAFILE metafile) {
    delete metafile;
    return metafile != nullptr;
}
