// Playing the records of Windows metafiles: 16-bit numbers, mostly in the reverse order of the call they
// stand for.
#include "platform/drawing/drawing_budget.h"
#include "platform/drawing/shapes.h"
#include "platform/drawing/text_drawing.h"
#include "platform/metafiles/metafile_player.h"
#include "platform/metafiles/recorded_text.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cmath>

namespace {

// Numbers that stand in the file itself. A function that is not listed here ends in the default
// case of Draw, where it does nothing.
enum Record : uint16_t {
    kEnd = 0x0000,
    kSave = 0x001E,
    kCreatePalette = 0x00F7,
    kSetBackgroundMode = 0x0102,
    kSetMapMode = 0x0103,
    kSetMixMode = 0x0104,
    kSetFillMode = 0x0106,
    kSetStretchMode = 0x0107,
    kRestore = 0x0127,
    kInvertRegion = 0x012A,
    kPaintRegion = 0x012B,
    kSelectClipRegion = 0x012C,
    kSelectObject = 0x012D,
    kSetTextAlignment = 0x012E,
    kCreateDibBrush = 0x0142,
    kDeleteObject = 0x01F0,
    kCreatePatternBrush = 0x01F9,
    kSetBackgroundColour = 0x0201,
    kSetTextColour = 0x0209,
    kSetWindowOrigin = 0x020B,
    kSetWindowExtent = 0x020C,
    kSetViewportOrigin = 0x020D,
    kSetViewportExtent = 0x020E,
    kOffsetWindow = 0x020F,
    kOffsetViewport = 0x0211,
    kLineTo = 0x0213,
    kMoveTo = 0x0214,
    kOffsetClip = 0x0220,
    kFillRegion = 0x0228,
    kSelectPalette = 0x0234,
    kCreatePen = 0x02FA,
    kCreateFont = 0x02FB,
    kCreateBrush = 0x02FC,
    kPolygon = 0x0324,
    kPolyline = 0x0325,
    kScaleWindow = 0x0410,
    kScaleViewport = 0x0412,
    kExcludeClip = 0x0415,
    kIntersectClip = 0x0416,
    kEllipse = 0x0418,
    kRectangle = 0x041B,
    kSetPixel = 0x041F,
    kFrameRegion = 0x0429,
    kText = 0x0521,
    kPolyPolygon = 0x0538,
    kRoundRectangle = 0x061C,
    kPatternBlt = 0x061D,
    kCreateRegion = 0x06FF,
    kArc = 0x0817,
    kPie = 0x081A,
    kChord = 0x0830,
    kBitBlt = 0x0922,
    kDibBitBlt = 0x0940,
    kPlacedText = 0x0A32,
    kStretchBlt = 0x0B23,
    kDibStretchBlt = 0x0B41,
    kSetDibitsToDevice = 0x0D33,
    kStretchDibits = 0x0F43,
};

// Turns each record into calls on `dc_`, or, once StartMeasuring has been called, into rectangles
// gathered in `bounds_`. The numbers are read from the record each time, so the only things kept
// between records are the state of the context, the numbered objects and the fields below.
class WindowsPlayer : public MetafilePlayer {
public:
    WindowsPlayer(const PlatformDeviceContext& context, const ENHMETAHEADER& header, const QRectF& source,
                  const RECT& target)
        : MetafilePlayer(context, source, target) {
        device_ = header.szlDevice;
        millimetres_ = header.szlMillimeters;
        // What the file calls its window fills the device, whatever its unit.
        SetMapMode(dc_, MM_ANISOTROPIC);
        // Window and viewport start out equal, so one unit is one pixel of the device until the
        // file names a window of its own.
        window_ = context_.state.mapping.windowExtent = context_.state.mapping.viewportExtent =
            QSize(device_.cx, device_.cy);
    }

    // `record` begins behind the size and the function.
    void Play(uint16_t function, const RecordBytes& record);

    // From now on nothing is drawn, only measured.
    void StartMeasuring() {
        // With a path open, shapes and letters gather in the path of the context instead of being
        // painted. AddPathBounds empties it after each record that draws.
        isMeasuring_ = true;
        BeginPath(dc_);
    }
    const WindowsBounds& Bounds() const { return bounds_; }

private:
    bool SetState(uint16_t function, const RecordBytes& record);
    void CreateObject(uint16_t function, const RecordBytes& record);
    void DrawShape(uint16_t function, const RecordBytes& record);
    void DrawText(const RecordBytes& record);
    void DrawPlacedText(const RecordBytes& record);
    void DrawPoints(uint16_t function, const RecordBytes& record);
    void DrawRegion(uint16_t function, const RecordBytes& record);
    void DrawBitmap(uint16_t function, const RecordBytes& record);
    std::optional<RecordedBitmap> Bitmap(const RecordBytes& record, uint64_t at, UINT usage,
                                         std::optional<uint32_t> rows = {}) const;
    // A bitmap of the device brings no colours along, so the text and background colours in force
    // when the record is played go with it.
    std::optional<RecordedBitmap> DeviceBitmap(const RecordBytes& record, uint64_t head,
                                               uint64_t bits) const {
        const DrawingState& state = context_.state;
        return RecordedBitmap::ReadDeviceBitmap(record.From(head), record.From(bits), state.textColour,
                                                state.backgroundColour);
    }
    HRGN ReadRegion(const RecordBytes& record) const;
    void SetWindow(int width, int height);
    void Draw(uint16_t function, const RecordBytes& record);
    void Put(const DirectedRect& target, const std::optional<RecordedBitmap>& bitmap,
             const DirectedRect& from, DWORD operation);
    // Only while measuring.
    void AddBounds(QRectF pixels, bool isText = false);
    void AddPathBounds(uint16_t function);

    QSize window_; // as the file names it, also where its units are fixed and this changes nothing
    // These turn true once and never back. They are no part of the saved state, so a restore
    // record leaves them as they are, and `window_` too.
    bool setsViewport_ = false, hasDrawn_ = false, isMeasuring_ = false;
    WindowsBounds bounds_;
};

// The first windows fill the device as far as their shape allows, unless the file knows better.
void WindowsPlayer::SetWindow(int width, int height) {
    // No scale can be had from an extent of 0, so such a record leaves the former window standing.
    if (width == 0 || height == 0) {
        return;
    }
    CoordinateMapping& mapping = context_.state.mapping;
    window_ = QSize(width, height);
    SetWindowExtEx(dc_, width, height, nullptr);
    // The viewport takes the shape of the window: 200 by -200 on a device of 1000 by 500 gives 500
    // by 500. The sign stays in the window extent alone, where it turns the axis round. A window
    // of 10000 by 1 on 100 by 100 would give a height of 0, which becomes 1.
    if (mapping.mode == MM_ANISOTROPIC && !setsViewport_ && !hasDrawn_) {
        mapping.viewportExtent = QSize(std::abs(width), std::abs(height))
                                     .scaled(device_.cx, device_.cy, Qt::KeepAspectRatio)
                                     .expandedTo(QSize(1, 1));
    }
}

// Takes pixels of the device, not units of the file. What lies outside the clip adds nothing,
// because an empty intersection is a null rectangle and a union passes over those. Text counts in
// `drawn` but not in `shapes`.
void WindowsPlayer::AddBounds(QRectF pixels, bool isText) {
    if (const std::optional<QRegion>& clip = context_.state.clip) {
        pixels &= QRectF(clip->boundingRect());
    }
    bounds_.drawn |= pixels;
    bounds_.shapes |= isText ? QRectF() : pixels;
}

void WindowsPlayer::AddPathBounds(uint16_t function) {
    // Taking the path away leaves an empty one for the next record, so each record is measured
    // with the pen that was selected when it was drawn.
    const QPainterPath path = std::exchange(*context_.path, QPainterPath());
    // Bitmaps and regions have reported their bounds already and leave no path. Without this
    // return, the empty rectangle of such a path would add a spot at 0, 0.
    if (path.elementCount() == 0) {
        return;
    }
    const PenObject& pen = *context_.state.pen.object;
    const bool isText = function == kText || function == kPlacedText;
    // One scale for both directions, the root of how much an area grows: 4 across and 1 down give
    // 2, and a pen 5 units wide then reaches 5 pixels to each side.
    const double scale = std::sqrt(std::abs(context_.state.mapping.ToDevice().determinant()));
    const double reach = isText                 ? 1 // what fitting letters to the pixels may add
                         : pen.style == PS_NULL ? 0
                                                : std::floor(pen.width * scale / 2);
    // Paths lead through the centres of pixels. Only polygons without an outline leave the last ones out.
    const bool leavesEdge = pen.style == PS_NULL && (function == kPolygon || function == kPolyPolygon);
    // A rectangle from 10 to 20 with a pen of one pixel has a reach of 0 and also touches pixel
    // 20, so its bounds end at 21. A polygon of the same size without an outline ends at 20.
    const double end = reach + (leavesEdge ? 0 : 1);
    // Control points enclose their curves, so this rectangle may be larger than the path but not
    // smaller.
    AddBounds(path.controlPointRect().adjusted(-reach, -reach, end, end), isText);
}

// The way of all bitmaps and filled boxes. Measuring looks at the target alone, so callers that
// only measure may pass no bitmap. A mirrored target has a negative width or height and is
// normalized before it joins the bounds.
void WindowsPlayer::Put(const DirectedRect& target, const std::optional<RecordedBitmap>& bitmap,
                        const DirectedRect& from, DWORD operation) {
    if (isMeasuring_) {
        const QRectF place(static_cast<double>(target.x), static_cast<double>(target.y),
                           static_cast<double>(target.width), static_cast<double>(target.height));
        AddBounds(context_.state.mapping.ToDevice().mapRect(place.normalized()));
    } else {
        Blit(target, bitmap, from, operation);
    }
}

// The pixels follow the colours, which follow the head.
std::optional<RecordedBitmap> WindowsPlayer::Bitmap(const RecordBytes& record, uint64_t at, UINT usage,
                                                    std::optional<uint32_t> rows) const {
    const RecordBytes head = record.From(at);
    uint64_t start = head.U32(0);
    // The old short head of 12 bytes has its bit count at 10 and three bytes for each colour: with
    // 8 bits the pixels start at 12 + 256 * 3 = 780. Above 8 bits there is no table.
    if (start == 12) {
        start += head.U16(10) <= 8 ? (uint64_t{1} << head.U16(10)) * 3 : 0;
    } else {
        BITMAPINFOHEADER info;
        std::memcpy(&info, head.View(0, sizeof info).Data(), sizeof info);
        // Above 8 bits a table is optional, and its stated length is held to 256 so that a wild
        // number cannot push the start far away. Each entry takes four bytes as a colour but two
        // as an index into the palette, so 256 entries are 1024 bytes or 512.
        const uint64_t colours =
            info.biBitCount <= 8 ? ColourTableEntries(info) : std::min(info.biClrUsed, 256u);
        start = HeadBytes(info) + colours * (usage == DIB_RGB_COLORS ? sizeof(RGBQUAD) : 2);
    }
    return RecordedBitmap::Read(head, head.From(start), usage, *context_.state.palette.object, rows);
}

// True when the record was one of state and is done with; false sends Play on to objects and
// drawing. `number` counts in 16-bit steps, and since parameters are stored last first, x or width
// mostly comes from a higher index than y or height.
bool WindowsPlayer::SetState(uint16_t function, const RecordBytes& record) {
    const auto number = [&](int index) { return record.I16(uint64_t{2} * static_cast<uint64_t>(index)); };
    CoordinateMapping& mapping = context_.state.mapping;
    const auto scaled = [&](int size, int index) {
        // The divisor is stored before the factor: a width of 300 with 3 and then 2 becomes 200. A
        // divisor of 0 leaves the size alone. The product needs 64 bits, and the lower end is
        // -INT32_MAX because SetWindow takes the absolute value, which INT32_MIN does not have.
        const int64_t result = number(index) == 0 ? size : int64_t{size} * number(index + 1) / number(index);
        return static_cast<int>(std::clamp<int64_t>(result, -INT32_MAX, INT32_MAX));
    };
    switch (function) {
    case kSave:
        Save();
        return true;
    case kRestore:
        RestoreDC(dc_, number(0));
        return true;
    case kSetBackgroundMode:
        SetBkMode(dc_, number(0));
        return true;
    case kSetMapMode:
        SetUnit(number(0));
        return true;
    case kSetMixMode:
        SetROP2(dc_, number(0));
        return true;
    case kSetFillMode:
        SetPolyFillMode(dc_, number(0));
        return true;
    case kSetStretchMode:
        SetStretchBltMode(dc_, number(0));
        return true;
    case kSetTextAlignment:
        SetTextAlign(dc_, record.U16(0));
        return true;
    case kSetBackgroundColour:
        SetBkColor(dc_, Colour(record.U32(0)));
        return true;
    case kSetTextColour:
        SetTextColor(dc_, Colour(record.U32(0)));
        return true;
    case kSetWindowOrigin:
        SetWindowOrgEx(dc_, number(1), number(0), nullptr);
        return true;
    case kSetWindowExtent:
        SetWindow(number(1), number(0));
        return true;
    case kSetViewportOrigin:
        SetViewportOrgEx(dc_, number(1), number(0), nullptr);
        return true;
    case kSetViewportExtent:
        // From here on the viewport belongs to the file, and SetWindow no longer fits one to the
        // window.
        setsViewport_ = true;
        SetViewportExtEx(dc_, number(1), number(0), nullptr);
        return true;
    case kOffsetWindow:
        mapping.windowOrigin += QPoint(number(1), number(0));
        return true;
    case kOffsetViewport:
        mapping.viewportOrigin += QPoint(number(1), number(0));
        return true;
    case kScaleWindow:
        // Scales the window as the file named it and goes through SetWindow, so the viewport
        // follows under the same conditions as for a new extent.
        SetWindow(scaled(window_.width(), 2), scaled(window_.height(), 0));
        return true;
    case kScaleViewport:
        setsViewport_ = true;
        SetViewportExtEx(dc_, scaled(mapping.viewportExtent.width(), 2),
                         scaled(mapping.viewportExtent.height(), 0), nullptr);
        return true;
    case kOffsetClip:
        OffsetClipRgn(dc_, number(1), number(0));
        return true;
    case kExcludeClip:
        if (!isMeasuring_) // a hole changes no bounds
            ExcludeClipRect(dc_, number(3), number(2), number(1), number(0));
        return true;
    case kIntersectClip:
        IntersectClipRect(dc_, number(3), number(2), number(1), number(0));
        return true;
    case kSelectObject:
        SelectObject(dc_, Object(record.U16(0)));
        return true;
    case kSelectPalette:
        SelectPalette(dc_, Object(record.U16(0)), FALSE);
        return true;
    case kDeleteObject:
        SetObject(record.U16(0), nullptr);
        return true;
    default:
        return false;
    }
}

// The number of bands is at 10 and the first band at 22. Each band has a count of edges, top and
// bottom, the edges in pairs of left and right, and the count once more.
HRGN WindowsPlayer::ReadRegion(const RecordBytes& record) const {
    QRegion region;
    uint64_t at = 22;
    for (int i = 0; i < record.U16(10); ++i) { // bands of pixels with the same edges
        const int count = record.U16(at), top = record.I16(at + 2), bottom = record.I16(at + 4);
        // An odd edge at the end has no partner and is left out.
        for (int k = 0; k + 1 < count; k += 2) {
            const int left = record.I16(at + 6 + uint64_t{2} * static_cast<uint64_t>(k));
            const int right = record.I16(at + 8 + uint64_t{2} * static_cast<uint64_t>(k));
            if (left < right && top < bottom) {
                region |= QRegion(left, top, right - left, bottom - top);
            }
        }
        // Three numbers before the edges and one behind them make the 8 bytes. A band with two
        // edges takes 12, so the one after the first starts at 34.
        at += 8 + uint64_t{2} * static_cast<uint64_t>(count);
    }
    return MakeRegion(region);
}

void WindowsPlayer::CreateObject(uint16_t function, const RecordBytes& record) {
    HGDIOBJ made = nullptr;
    switch (function) {
    case kCreatePen:
        // The mask keeps the line style and drops the flags above it. The width is stored as a
        // point, of which only x counts, so the colour follows at 6 and not at 4.
        made = CreatePen(record.U16(0) & 15, record.I16(2), Colour(record.U32(6)));
        break;
    case kCreateBrush:
        made = MakeBrush(record.U16(0), record.U32(2), record.U16(6));
        break;
    case kCreateFont: {
        LOGFONTW font{};
        font.lfHeight = record.I16(0);
        font.lfWidth = record.I16(2);
        font.lfEscapement = record.I16(4);
        font.lfOrientation = record.I16(6);
        font.lfWeight = record.I16(8);
        std::memcpy(&font.lfItalic, record.View(10, 8).Data(), 8); // the same eight bytes in both records
        const auto* name = record.Data() + 18;
        // The name ends at its first zero, at the end of the record or after 32 bytes, whichever
        // comes first, since the zero may be missing.
        const auto* end =
            std::find(name, record.Data() + std::min(record.Size(), size_t{18} + LF_FACESIZE), 0);
        // Must come after the eight bytes were copied: the character set is among them, and
        // ReadText needs it to turn the bytes of the name into letters.
        CopyText(font.lfFaceName, LF_FACESIZE,
                 ReadText({name, static_cast<size_t>(end - name)}, false, {}, 1, font).letters);
        made = CreateFontIndirectW(&font);
        break;
    }
    case kCreateDibBrush:
        made = MakePatternBrush(Bitmap(record, 4, record.U16(2)), false);
        break;
    case kCreatePatternBrush:
        // Here the pixels start at 32, whereas in the blits they follow the head after 10 bytes.
        made = MakePatternBrush(DeviceBitmap(record, 0, 32), true);
        break;
    case kCreatePalette: {
        auto palette = std::make_shared<PaletteObject>();
        for (uint32_t i = 0; i < record.U16(2); ++i) {
            // The fourth byte of an entry holds flags and is no part of the colour.
            palette->colours.push_back(record.U32(4 + uint64_t{i} * 4) & 0xFFFFFF);
        }
        made = KeepDrawingObject(std::move(palette));
        break;
    }
    // Of the functions that Play sends here, only kCreateRegion is left.
    default:
        made = ReadRegion(record);
    }
    SetObject(FreeNumber(), made ? made : CreatePen(PS_SOLID, 0, 0)); // later numbers count on each object
}

void WindowsPlayer::DrawShape(uint16_t function, const RecordBytes& record) {
    const auto number = [&](int index) { return record.I16(uint64_t{2} * static_cast<uint64_t>(index)); };
    switch (function) {
    case kLineTo:
        LineTo(dc_, number(1), number(0));
        break;
    case kRectangle:
        Rectangle(dc_, number(3), number(2), number(1), number(0));
        break;
    case kEllipse:
        Ellipse(dc_, number(3), number(2), number(1), number(0));
        break;
    case kRoundRectangle:
        RoundRect(dc_, number(5), number(4), number(3), number(2), number(1), number(0));
        break;
    case kSetPixel:
        // A single pixel does not become part of a path, so its bounds have to be reported by
        // hand.
        if (isMeasuring_) {
            Put({number(3), number(2), 1, 1}, {}, {}, 0);
        }
        SetPixel(dc_, number(3), number(2), Colour(record.U32(0)));
        break;
    default: {
        // The three share one order of parameters: the box is in the last four numbers, the point
        // where the curve starts in 3 and 2, and the point where it ends in 1 and 0.
        const auto draw = function == kArc ? Arc : function == kPie ? Pie : Chord;
        draw(dc_, number(7), number(6), number(5), number(4), number(3), number(2), number(1), number(0));
    }
    }
}

// A lone polygon is drawn as a group of one, so both kinds share a path. Unlike the parameters of
// other records, points are stored with x first.
void WindowsPlayer::DrawPoints(uint16_t function, const RecordBytes& record) {
    const int polygons = function == kPolyPolygon ? record.U16(0) : 1;
    std::vector<int> counts;
    size_t all = 0;
    for (int i = 0; i < polygons; ++i) {
        counts.push_back(
            record.U16(uint64_t{2} * static_cast<uint64_t>(function == kPolyPolygon ? i + 1 : i)));
        all += static_cast<size_t>(counts.back());
    }
    // A group has its number of polygons and then all the counts before the first point: with two
    // polygons the points start at 2 + 2 * 2 = 6.
    const uint64_t start = 2 + (function == kPolyPolygon ? uint64_t{2} * counts.size() : 0);
    // The result is not used. Asking for the whole range checks that the record really holds as
    // many points as it claims, before memory is set aside for them.
    record.View(start, all * 4);
    std::vector<POINT> points(all);
    for (size_t i = 0; i < all; ++i) {
        points[i] = {record.I16(start + i * 4), record.I16(start + i * 4 + 2)};
    }
    if (function == kPolyline) {
        Polyline(dc_, points.data(), counts.front());
    } else {
        PolyPolygon(dc_, points.data(), counts.data(), polygons);
    }
}

void WindowsPlayer::DrawText(const RecordBytes& record) {
    // Letters are padded to an even number of bytes: five take six, so y is at 8 and x at 10.
    const uint64_t count = record.U16(0), behind = 2 + (count + 1) / 2 * 2;
    DrawLetters({record.I16(behind + 2), record.I16(behind)}, 0, nullptr, record.View(2, count), false);
}

void WindowsPlayer::DrawPlacedText(const RecordBytes& record) {
    const uint64_t count = record.U16(4);
    // The record is read with one distance for each letter, so the flag that announces pairs of
    // them must not reach the drawing.
    const UINT options = record.U16(6) & ~ETO_PDY;
    uint64_t at = 8;
    RECT box{};
    // The box is in the record only when one of these options needs it. Without it the letters
    // start at 8, with it at 16.
    if (options & (ETO_OPAQUE | ETO_CLIPPED)) {
        box = {record.I16(8), record.I16(10), record.I16(12), record.I16(14)};
        at += 8;
    }
    const RecordBytes letters = record.View(at, count);
    at += (count + 1) / 2 * 2;
    std::vector<int> distances;
    // Distances are optional. They count only when there is one for every letter; otherwise the
    // list stays empty.
    if (count > 0 && record.Has(at, count * 2)) {
        for (uint64_t i = 0; i < count; ++i) {
            distances.push_back(record.I16(at + i * 2));
        }
    }
    // The filled box can be larger than the letters, whose path says nothing about it.
    if (isMeasuring_ && options & ETO_OPAQUE) {
        Put({box.left, box.top, int64_t{box.right} - box.left, int64_t{box.bottom} - box.top}, {}, {}, 0);
    }
    DrawLetters({record.I16(2), record.I16(0)}, options, &box, letters, false, distances);
}

void WindowsPlayer::DrawRegion(uint16_t function, const RecordBytes& record) {
    const HRGN region = Object(record.U16(0));
    // Painting a region leaves no path to measure, so its pixels go straight into the bounds,
    // whichever of the four functions it is.
    if (const auto pixels = Find<RegionObject>(region); isMeasuring_ && pixels) {
        AddBounds(RegionPixels(context_, pixels->pixels).boundingRect());
        return;
    }
    switch (function) {
    case kInvertRegion:
        InvertRgn(dc_, region);
        break;
    case kPaintRegion:
        PaintRgn(dc_, region);
        break;
    case kFillRegion:
        FillRgn(dc_, region, Object(record.U16(2)));
        break;
    default:
        FrameRgn(dc_, region, Object(record.U16(2)), record.I16(6), record.I16(4));
    }
}

void WindowsPlayer::DrawBitmap(uint16_t function, const RecordBytes& record) {
    const auto number = [&](int index) {
        return int64_t{record.I16(uint64_t{2} * static_cast<uint64_t>(index))};
    };
    if (function == kPatternBlt) {
        Put({number(5), number(4), number(3), number(2)}, {}, {}, record.U32(0));
        return;
    }
    if (function == kSetDibitsToDevice) {
        const auto bitmap = Bitmap(record, 18, record.U16(0), record.U16(2));
        const int64_t height = number(5), width = number(6);
        const int64_t rows = bitmap ? bitmap->Rows().Height() : 0;
        // The source counts rows from the bottom of the whole image, the bitmap holds only a band
        // of it. With 40 rows that begin at row 20, a source y of 30 and a height of 10 give 40 +
        // 20 - 30 - 10 = 20, counted from the top of the band.
        Put({number(8), number(7), width, height}, bitmap,
            {number(4), rows + record.U16(4) - number(3) - height, width, height}, SRCCOPY);
        return;
    }
    const bool stretched = function != kBitBlt && function != kDibBitBlt;
    const bool withUsage = function == kStretchDibits;
    // Operation, usage, source size when it is stretched, source place, target size, target place, bitmap.
    int next = withUsage ? 3 : 2;
    DirectedRect from{};
    if (stretched) {
        from.height = number(next);
        from.width = number(next + 1);
        next += 2;
    }
    from.y = number(next);
    from.x = number(next + 1);
    next += 2;
    // Four numbers for the target come before the bitmap. For kDibBitBlt it would start at 16.
    const uint64_t behind = uint64_t{2} * static_cast<uint64_t>(next + 4);
    // Without a bitmap the record has one unused number ahead of the target size, which makes it
    // 18 bytes long in the case of kDibBitBlt. Only a longer one can hold a bitmap, and `next`
    // skips the unused number otherwise.
    const bool withBitmap = record.Size() > behind + 2;
    next += withBitmap ? 0 : 1;
    const DirectedRect target{number(next + 3), number(next + 2), number(next + 1), number(next)};
    if (!stretched) {
        from.width = target.width;
        from.height = target.height;
    }
    const bool deviceBitmap = function == kBitBlt || function == kStretchBlt;
    const auto bitmap = !withBitmap    ? std::nullopt
                        : deviceBitmap ? DeviceBitmap(record, behind, behind + 10)
                                       : Bitmap(record, behind, withUsage ? record.U16(4) : 0);
    // A positive height means that rows are stored from the bottom up, and this function then
    // counts y from there too: of 100 rows, y 10 and height 20 start at row 70 from the top.
    if (withUsage && bitmap && bitmap->Info().bmiHeader.biHeight > 0) {
        from.y = bitmap->Rows().Height() - from.y - from.height;
    }
    Put(target, bitmap, from, record.U32(0));
}

// State, objects, the current position and the clip region are dealt with before Draw, so none of
// them counts as drawing and SetWindow may still fit the viewport after them.
void WindowsPlayer::Play(uint16_t function, const RecordBytes& record) {
    if (SetState(function, record)) {
        return;
    }
    switch (function) {
    case kCreatePalette:
    case kCreateDibBrush:
    case kCreatePatternBrush:
    case kCreatePen:
    case kCreateFont:
    case kCreateBrush:
    case kCreateRegion:
        CreateObject(function, record);
        break;
    case kMoveTo:
        MoveToEx(dc_, record.I16(2), record.I16(0), nullptr);
        break;
    case kSelectClipRegion:
        SelectClipRgn(dc_, Object(record.U16(0)));
        break;
    default:
        Draw(function, record);
    }
}

void WindowsPlayer::Draw(uint16_t function, const RecordBytes& record) {
    if (!hasDrawn_) {
        const CoordinateMapping& mapping = context_.state.mapping;
        // Worked out again until something is drawn, so what stays is the window in force at the
        // first drawing. Its extent may be negative, hence the normalizing.
        bounds_.window =
            mapping.ToDevice().mapRect(QRectF(mapping.windowOrigin, QSizeF(window_)).normalized());
    }
    switch (function) {
    case kLineTo:
    case kRectangle:
    case kEllipse:
    case kRoundRectangle:
    case kSetPixel:
    case kArc:
    case kPie:
    case kChord:
        DrawShape(function, record);
        break;
    case kPolygon:
    case kPolyline:
    case kPolyPolygon:
        DrawPoints(function, record);
        break;
    case kText:
        DrawText(record);
        break;
    case kPlacedText:
        DrawPlacedText(record);
        break;
    case kInvertRegion:
    case kPaintRegion:
    case kFillRegion:
    case kFrameRegion:
        DrawRegion(function, record);
        break;
    case kPatternBlt:
    case kBitBlt:
    case kDibBitBlt:
    case kStretchBlt:
    case kDibStretchBlt:
    case kSetDibitsToDevice:
    case kStretchDibits:
        DrawBitmap(function, record);
        break;
    default: // escapes, and what changes nothing that is drawn here
        // Returns before `hasDrawn_` is set, so an escape ahead of the real window does not freeze
        // the viewport.
        return;
    }
    hasDrawn_ = true;
    if (isMeasuring_) {
        AddPathBounds(function);
    }
}

// False when something was damaged, or the work too much.
bool PlayRecords(const PlatformMetafile& metafile, WindowsPlayer& player) {
    constexpr uint64_t kHead = 18;
    const RecordBytes all(metafile.bytes.data(), metafile.bytes.size());
    bool isWhole = true;
    // A record starts with its size in 16-bit units, then the function at 4 and the parameters at
    // 6. A line is 5 units long, so the next record is 10 bytes on. A size of 0 would keep `at` in
    // place, and then the budget is what ends the loop.
    for (uint64_t at = kHead; all.U16(at + 4) != kEnd; at += uint64_t{2} * all.U32(at)) {
        // The call stands to the left of && so that it runs even after earlier damage. The other
        // way round, the first damaged record would silence all that follow.
        isWhole = PassOverDamage([&] {
                      player.Play(all.U16(at + 4), all.View(at, uint64_t{2} * all.U32(at)).From(6));
                  }) &&
                  isWhole;
        if (!DrawingBudget::Spend(1)) {
            return false;
        }
    }
    return isWhole;
}

} // namespace

// Plays onto a surface of its own, with source and target both the size of the device, so that the
// bounds come out in the device's pixels. The result of PlayRecords is dropped: after damage, the
// bounds cover what could be played.
WindowsBounds MeasureWindowsRecords(const PlatformMetafile& metafile) {
    const SIZE& device = metafile.header.szlDevice;
    const PlatformDeviceContext nothing(std::make_shared<DrawingSurface>());
    WindowsPlayer player(nothing, metafile.header, QRectF(0, 0, device.cx, device.cy),
                         {0, 0, device.cx, device.cy});
    player.StartMeasuring();
    PlayRecords(metafile, player);
    return player.Bounds();
}

// Draws the part of the picture given by the file's source into `target`. On false, the records
// that could be played have still been drawn.
bool PlayWindowsRecords(const PlatformMetafile& metafile, const PlatformDeviceContext& context,
                        const RECT& target) {
    WindowsPlayer player(context, metafile.header, metafile.source, target);
    return PlayRecords(metafile, player);
}
