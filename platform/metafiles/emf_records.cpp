// Playing the records of enhanced metafiles.
#include "platform/drawing/drawing_budget.h"
#include "platform/drawing/gradients.h"
#include "platform/drawing/shapes.h"
#include "platform/drawing/text_drawing.h"
#include "platform/metafiles/metafile_player.h"

#include <algorithm>
#include <cmath>

namespace {

// The first number of each record. A name without a value is one more than the name before, so a
// new one in the middle shifts those up to the next explicit value. From kFillRegion = 71, for
// example, kPolyBezier16 comes to 85 and kPolyDraw16 to 92, the range that IsNarrow tests.
enum Record : uint32_t {
    kPolyBezier = 2,
    kPolygon,
    kPolyline,
    kPolyBezierTo,
    kPolylineTo,
    kPolyPolyline,
    kPolyPolygon,
    kSetWindowExtent,
    kSetWindowOrigin,
    kSetViewportExtent,
    kSetViewportOrigin,
    kSetBrushOrigin,
    kEnd,
    kSetPixel,
    kSetMapMode = 17,
    kSetBackgroundMode,
    kSetFillMode,
    kSetMixMode,
    kSetStretchMode,
    kSetTextAlignment,
    kSetTextColour = 24,
    kSetBackgroundColour,
    kOffsetClip,
    kMoveTo,
    kSetMetaRegion,
    kExcludeClip,
    kIntersectClip,
    kScaleViewport,
    kScaleWindow,
    kSave,
    kRestore,
    kSetWorldTransform,
    kModifyWorldTransform,
    kSelectObject,
    kCreatePen,
    kCreateBrush,
    kDeleteObject,
    kAngleArc,
    kEllipse,
    kRectangle,
    kRoundRectangle,
    kArc,
    kChord,
    kPie,
    kSelectPalette,
    kCreatePalette,
    kSetPaletteEntries,
    kLineTo = 54,
    kArcTo,
    kPolyDraw,
    kSetArcDirection,
    kSetMiterLimit,
    kBeginPath,
    kEndPath,
    kCloseFigure,
    kFillPath,
    kStrokeAndFillPath,
    kStrokePath,
    kFlattenPath,
    kWidenPath,
    kSelectClipPath,
    kAbortPath,
    kFillRegion = 71,
    kFrameRegion,
    kInvertRegion,
    kPaintRegion,
    kSelectClipRegion,
    kBitBlt,
    kStretchBlt,
    kMaskBlt,
    kParallelogramBlt,
    kSetDibitsToDevice,
    kStretchDibits,
    kCreateFont,
    kTextNarrow,
    kTextWide,
    kPolyBezier16,
    kPolygon16,
    kPolyline16,
    kPolyBezierTo16,
    kPolylineTo16,
    kPolyPolyline16,
    kPolyPolygon16,
    kPolyDraw16,
    kCreateMonoBrush,
    kCreatePatternBrush,
    kCreateWidePen,
    kManyTextsNarrow,
    kManyTextsWide,
    kSmallText = 108,
    kAlphaBlend = 114,
    kTransparentBlt = 116,
    kGradient = 118,
};

// Bounds the points of a single record in Points, and also the elements of a path that many
// records build up together, which Play checks after drawing.
constexpr size_t kMostPoints = size_t{1} << 21;

// Turns each record into a call on dc_, or into a change of context_ where no call does the same.
// Offsets count from the start of the record: its kind is at 0 and its size at 4, so its own
// fields begin at 8.
class EnhancedPlayer : public MetafilePlayer {
public:
    EnhancedPlayer(const PlatformDeviceContext& context, const ENHMETAHEADER& header, const RECT& target)
        : MetafilePlayer(context, FramePixels(header), target) {
        // The sizes of the recorded device replace those of the present one, as the records were
        // made for it.
        device_ = header.szlDevice;
        millimetres_ = header.szlMillimeters;
        // World transforms are only accepted in the advanced mode, and the records may set them.
        SetGraphicsMode(dc_, GM_ADVANCED);
    }

    void Play(uint32_t kind, const RecordBytes& record);

private:
    // The frame on the recorded device.
    static QRectF FramePixels(const ENHMETAHEADER& header) {
        // The frame counts hundredths of a millimetre. With 1920 pixels on 480 millimetres this is
        // 0.04, so a frame from 0 to 10000 is 400 pixels wide. The leading double{1} keeps the
        // division from being done in whole numbers, which would give 0.
        const double across = double{1} * header.szlDevice.cx / header.szlMillimeters.cx / 100;
        const double down = double{1} * header.szlDevice.cy / header.szlMillimeters.cy / 100;
        const RECT& frame = header.rclFrame;
        // The differences are taken as doubles too, since right minus left may not fit into a
        // LONG.
        return QRectF(frame.left * across, frame.top * down, (double{1} * frame.right - frame.left) * across,
                      (double{1} * frame.bottom - frame.top) * down);
    }

    // Reads `count` points from `at`, either as pairs of signed 16-bit numbers or as pairs of
    // 32-bit ones.
    std::vector<POINT> Points(const RecordBytes& record, uint64_t at, size_t count, bool narrow) const {
        const size_t size = narrow ? 4 : 8;
        // Tested before the vector is made, so that a false count can't ask for memory that the
        // record doesn't account for. The limit comes first and also keeps the product small.
        if (count > kMostPoints || !record.Has(at, count * size)) {
            throw CodedError(static_cast<int32_t>(ERROR_INVALID_PARAMETER));
        }
        std::vector<POINT> points(count);
        for (size_t i = 0; i < count; ++i) {
            const uint64_t here = at + i * size;
            points[i] = narrow ? POINT{record.I16(here), record.I16(here + 2)} : record.Point(here);
        }
        return points;
    }

    void DrawPoints(uint32_t kind, const RecordBytes& record);
    void DrawManyLines(uint32_t kind, const RecordBytes& record);
    void DrawMixed(const RecordBytes& record, bool narrow);
    void DrawTurnedArc(const RecordBytes& record);
    void DrawText(const RecordBytes& record, uint64_t at, bool wide);
    void DrawManyTexts(const RecordBytes& record, bool wide);
    void DrawSmallText(const RecordBytes& record);
    void CreateObject(uint32_t kind, const RecordBytes& record);
    void CreateWidePen(const RecordBytes& record);
    void CreateFontFrom(const RecordBytes& record);
    bool SetState(uint32_t kind, const RecordBytes& record);
    void DrawRegion(uint32_t kind, const RecordBytes& record);
    void DrawBitmap(uint32_t kind, const RecordBytes& record);
    void DrawDibits(uint32_t kind, const RecordBytes& record);
    void DrawGradients(const RecordBytes& record);
    void CutOut(QImage& picture, const RecordBytes& record, uint64_t mask) const;
    QRegion ReadRegion(const RecordBytes& data) const;
    std::optional<RecordedBitmap> Bitmap(const RecordBytes& record, uint64_t offsets, UINT usage,
                                         std::optional<uint32_t> rows = {}) const;
};

// Relies on the 16-bit kinds standing next to each other in Record.
bool IsNarrow(uint32_t kind) {
    return kind >= kPolyBezier16 && kind <= kPolyDraw16;
}

void EnhancedPlayer::DrawPoints(uint32_t kind, const RecordBytes& record) {
    // The bounds at 8 are passed over; the count is at 24. All points are read before anything is
    // drawn, so a record that is too short draws nothing.
    const std::vector<POINT> points = Points(record, 28, record.U32(24), IsNarrow(kind));
    const auto count = static_cast<int>(points.size());
    switch (kind) {
    case kPolyBezier:
    case kPolyBezier16:
        PolyBezier(dc_, points.data(), points.size());
        break;
    case kPolygon:
    case kPolygon16:
        Polygon(dc_, points.data(), count);
        break;
    case kPolyline:
    case kPolyline16:
        Polyline(dc_, points.data(), count);
        break;
    case kPolyBezierTo:
    case kPolyBezierTo16:
        PolyBezierTo(dc_, points.data(), points.size());
        break;
    // Only kPolylineTo and kPolylineTo16 are left of the kinds that Play sends here.
    default:
        PolylineTo(dc_, points.data(), count);
    }
}

// The number of lines is at 24 and that of all points at 28, then comes a table with the count of
// each line, then the points without gaps. Two lines of 3 and 4 points have their counts at 32 and
// 36, and 7 points from 40 on.
void EnhancedPlayer::DrawManyLines(uint32_t kind, const RecordBytes& record) {
    const uint32_t lines = record.U32(24);
    // Called for its check alone: the table must lie in the record before `lines` decides the size
    // of a vector.
    record.View(32, uint64_t{lines} * 4);
    const std::vector<POINT> points =
        Points(record, 32 + uint64_t{lines} * 4, record.U32(28), IsNarrow(kind));
    std::vector<DWORD> counts(lines);
    // In 64 bits the sum can't wrap, whatever the counts are. A wrapped one could pass the test
    // below.
    uint64_t all = 0;
    for (uint32_t i = 0; i < lines; ++i) {
        counts[i] = record.U32(32 + uint64_t{i} * 4);
        all += counts[i];
    }
    // The drawing calls trust the counts and would read behind the vector. Fewer than there are
    // points does no harm, and the rest is not drawn.
    if (all > points.size()) {
        throw CodedError(static_cast<int32_t>(ERROR_INVALID_PARAMETER));
    }
    if (kind == kPolyPolygon || kind == kPolyPolygon16) {
        // The two calls want different types. No count is above kMostPoints here, so each one fits
        // into an int.
        const std::vector<int> signedCounts(counts.begin(), counts.end());
        PolyPolygon(dc_, points.data(), signedCounts.data(), static_cast<int>(lines));
    } else {
        PolyPolyline(dc_, points.data(), counts.data(), lines);
    }
}

void EnhancedPlayer::DrawMixed(const RecordBytes& record, bool narrow) {
    // The lowest bit of a type closes the figure, and the others say what to draw: 3 is a line
    // that closes, 5 the end of a curve that closes.
    constexpr uint8_t kClose = 1, kLine = 2, kCurve = 4, kMove = 6;
    const std::vector<POINT> points = Points(record, 28, record.U32(24), narrow);
    // One byte for each point, directly behind the points, whose size depends on `narrow`.
    const RecordBytes types = record.View(28 + points.size() * (narrow ? 4 : 8), points.size());
    POINT start{};
    // Moves only to learn the present position, and the next line moves back. A figure that begins
    // without a move is closed to this point.
    MoveToEx(dc_, 0, 0, &start);
    MoveToEx(dc_, start.x, start.y, nullptr);
    for (size_t i = 0; i < points.size(); ++i) {
        const uint8_t type = types.Data()[i];
        if ((type & ~kClose) == kMove) {
            start = points[i];
            MoveToEx(dc_, start.x, start.y, nullptr);
        } else if ((type & ~kClose) == kLine) {
            LineTo(dc_, points[i].x, points[i].y);
        } else if ((type & ~kClose) == kCurve && i + 2 < points.size()) {
            // A curve takes this point and the next two. With 10 points one may still begin at 7,
            // but at 8 it would reach behind the vector and is left out.
            PolyBezierTo(dc_, &points[i], 3);
            // Now `i` is at the last point of the curve, whose type holds the closing bit that is
            // tested below.
            i += 2;
        }
        if (types.Data()[i] & kClose) {
            LineTo(dc_, start.x, start.y);
        }
    }
}

// A line to the start of a part of a circle, and that part: centre, radius, and two angles in degrees.
void EnhancedPlayer::DrawTurnedArc(const RecordBytes& record) {
    const POINT centre = record.Point(8);
    const double radius = std::min(record.U32(16), 1u << 24);
    const double start = record.F32(20), sweep = record.F32(24);
    // Numbers that aren't finite would pass through the clamps and can't be turned into a LONG.
    // The sweep needs no upper limit, since from 360 degrees on its size no longer matters.
    if (!std::isfinite(start) || !std::isfinite(sweep) || std::abs(start) > 1e6) {
        return;
    }
    // A point far out in the direction of the angle, so that rounding to whole units hardly turns
    // it. The sine is subtracted because y grows downwards: 90 degrees around (0, 0) gives (0,
    // -1048576).
    const auto at = [&](double degrees) {
        constexpr double kFar = 1 << 20; // only the direction counts
        return POINT{
            static_cast<LONG>(std::clamp(centre.x + kFar * std::cos(degrees * M_PI / 180), -2e9, 2e9)),
            static_cast<LONG>(std::clamp(centre.y - kFar * std::sin(degrees * M_PI / 180), -2e9, 2e9))};
    };
    // The radius may lead beyond the range of an int when the centre is near its end.
    const auto edge = [&](double from, double distance) {
        return static_cast<int>(std::clamp(from + distance, -2e9, 2e9));
    };
    // For a full turn both points are the same, which ArcTo takes as the whole ellipse.
    const POINT first = at(start), last = at(std::abs(sweep) >= 360 ? start : start + sweep);
    const int before = SetArcDirection(dc_, sweep < 0 ? AD_CLOCKWISE : AD_COUNTERCLOCKWISE);
    ArcTo(dc_, edge(centre.x, -radius), edge(centre.y, -radius), edge(centre.x, radius),
          edge(centre.y, radius), first.x, first.y, last.x, last.y);
    // The direction belongs to the state that kSetArcDirection sets, and later arcs depend on it.
    SetArcDirection(dc_, before);
}

// `at`: where the record describes the text.
void EnhancedPlayer::DrawText(const RecordBytes& record, uint64_t at, bool wide) {
    // From `at` on stand the position, the count at 8, the place of the letters at 12, the options
    // at 16, the box at 20 and the place of the distances at 36, together 40 bytes.
    const uint32_t count = record.U32(at + 8), options = record.U32(at + 16);
    const RECT box = record.Rectangle(at + 20);
    // This place, like that of the distances, counts from the start of the record and not from
    // `at`.
    RecordBytes letters = record.View(record.U32(at + 12), uint64_t{count} * (wide ? 2 : 1));
    if (options & ETO_GLYPH_INDEX) { // numbers of shapes in a font that may not be here
        // With no letters the distances are skipped too, but DrawLetters still gets the box and
        // the options.
        letters = letters.View(0, 0);
    }
    const uint32_t offset = record.U32(at + 36);
    // With ETO_PDY each letter has a step across and a step down, so 3 letters have 6 numbers in
    // 24 bytes.
    const uint64_t steps = uint64_t{count} * (options & ETO_PDY ? 2 : 1);
    std::vector<int> distances;
    // Distances that are missing or don't fit are no error: the list stays empty and the text is
    // drawn all the same.
    if (offset != 0 && letters.Size() > 0 && record.Has(offset, steps * 4)) {
        for (uint64_t i = 0; i < steps; ++i) {
            distances.push_back(record.I32(offset + i * 4));
        }
    }
    DrawLetters(record.Point(at), options, &box, letters, wide, distances);
}

void EnhancedPlayer::DrawManyTexts(const RecordBytes& record, bool wide) {
    // The descriptions that DrawText reads follow each other without gaps, so the third one is at
    // 40 + 2 * 40 = 120.
    constexpr uint64_t kFirst = 40, kSize = 40;
    // Texts may share their letters, so that a small record asks for much work.
    for (uint64_t i = 0; i < record.U32(36) && DrawingBudget::Spend(1); ++i) {
        DrawText(record, kFirst + i * kSize, wide);
    }
}

// The short form has no distances, and its box is optional. Without a box its 16 bytes are missing
// as well, so the letters begin at 36 instead of 52.
void EnhancedPlayer::DrawSmallText(const RecordBytes& record) {
    constexpr uint32_t kNoRectangle = 0x100, kNarrowLetters = 0x200;
    const uint32_t count = record.U32(16), options = record.U32(20);
    const bool hasBox = !(options & kNoRectangle), wide = !(options & kNarrowLetters);
    const RECT box = hasBox ? record.Rectangle(36) : RECT{};
    // The two flags above lie over the lowest byte and mean something only in this record, so they
    // are cut off. ETO_PDY goes with them, which fits, as there are no distances.
    DrawLetters(record.Point(8), options & 0xFF, hasBox ? &box : nullptr,
                record.View(hasBox ? 52 : 36, uint64_t{count} * (wide ? 2 : 1)), wide);
}

void EnhancedPlayer::CreateWidePen(const RecordBytes& record) {
    constexpr uint32_t kGeometric = 0x10000, kOwnDashes = 7, kEveryOther = 8, kNoBrush = 1;
    const uint32_t style = record.U32(28);
    auto pen = std::make_shared<PenObject>();
    const uint32_t dashes = style & 15;
    // The first match wins, so the brush is looked at only when the dashes are neither of the two
    // special kinds. The lengths of a pen's own dashes aren't read, and PS_DASH stands for them.
    // Other numbers above PS_INSIDEFRAME become PS_INSIDEFRAME.
    pen->style = dashes == kOwnDashes         ? PS_DASH
                 : dashes == kEveryOther      ? PS_DOT
                 : record.U32(36) == kNoBrush ? PS_NULL
                                              : static_cast<int>(std::min<uint32_t>(dashes, PS_INSIDEFRAME));
    // Only a geometric pen has a width of its own. For others the number in the record is ignored.
    pen->width = style & kGeometric ? record.U32(32) : 0;
    pen->dashedWhenWide = style & kGeometric;
    pen->colour = Colour(record.U32(40));
    // The cap is in bits 8 to 11 of the style and the join in bits 12 to 15. Values not named here
    // are drawn round.
    pen->cap = (style & 0xF00) == 0x100   ? Qt::SquareCap
               : (style & 0xF00) == 0x200 ? Qt::FlatCap
                                          : Qt::RoundCap;
    pen->join = (style & 0xF000) == 0x1000   ? Qt::BevelJoin
                : (style & 0xF000) == 0x2000 ? Qt::MiterJoin
                                             : Qt::RoundJoin;
    SetObject(record.U32(8), KeepDrawingObject(std::move(pen)));
}

void EnhancedPlayer::CreateFontFrom(const RecordBytes& record) {
    LOGFONTW font;
    // Copied, because the bytes in the record needn't be aligned for the structure. What a longer
    // record holds behind it isn't used.
    std::memcpy(&font, record.View(12, sizeof font).Data(), sizeof font);
    SetObject(record.U32(8), CreateFontIndirectW(&font));
}

// Puts a new object under the number at 8, by which later records select or delete it. Only
// kSetPaletteEntries changes an object that is there already.
void EnhancedPlayer::CreateObject(uint32_t kind, const RecordBytes& record) {
    const uint32_t number = record.U32(8);
    switch (kind) {
    case kCreatePen:
        // The width is stored as a point of which only x counts, so the colour follows at 24 and
        // not at 20.
        SetObject(number,
                  CreatePen(static_cast<int>(record.U32(12) & 15), record.I32(16), Colour(record.U32(24))));
        break;
    case kCreateBrush:
        SetObject(number, MakeBrush(record.U32(12), record.U32(16), record.U32(20)));
        break;
    case kCreateMonoBrush:
    case kCreatePatternBrush:
        // The usage at 12 comes before the four numbers that Bitmap reads from 16 on.
        SetObject(number, MakePatternBrush(Bitmap(record, 16, record.U32(12)), kind == kCreateMonoBrush));
        break;
    case kCreatePalette:
    // Both kinds fill a run of colours, but from different places: a new palette has a 16-bit
    // count at 14 and its colours from 16, a change has its first index at 12, a 32-bit count at
    // 16 and its colours from 20.
    case kSetPaletteEntries: {
        const bool create = kind == kCreatePalette;
        const uint32_t first = create ? 0 : record.U32(12);
        const uint32_t count = create ? record.U16(14) : record.U32(16);
        auto palette = create ? std::make_shared<PaletteObject>() : Find<PaletteObject>(Object(number));
        // A change to a number that holds no palette is passed over. The limits keep the sum below
        // from wrapping and the palette at 131072 colours or fewer.
        if (!palette || first > 65536 || count > 65536) {
            break;
        }
        // Grows but doesn't shrink: 4 colours from index 20 on make a palette of 16 into one of
        // 24, while in one of 256 they only replace four.
        palette->colours.resize(std::max<size_t>(palette->colours.size(), first + count));
        for (uint32_t i = 0; i < count; ++i) {
            // The highest byte holds flags and no colour.
            palette->colours[first + i] = record.U32((create ? 16 : 20) + uint64_t{i} * 4) & 0xFFFFFF;
        }
        if (create) {
            SetObject(number, KeepDrawingObject(std::move(palette)));
        }
        break;
    }
    default:
        break;
    }
}

// Handles the records that change settings, objects or the clip and draw nothing. Returns false
// for any other kind, which Play then looks up in its own list.
bool EnhancedPlayer::SetState(uint32_t kind, const RecordBytes& record) {
    // Read only when a case asks for it: kinds such as kBeginPath also come through here, and
    // their records may end after 8 bytes.
    const auto value = [&] { return record.I32(8); };
    CoordinateMapping& mapping = context_.state.mapping;
    switch (kind) {
    case kSetWindowExtent:
        SetWindowExtEx(dc_, value(), record.I32(12), nullptr);
        return true;
    case kSetWindowOrigin:
        SetWindowOrgEx(dc_, value(), record.I32(12), nullptr);
        return true;
    case kSetViewportExtent:
        SetViewportExtEx(dc_, value(), record.I32(12), nullptr);
        return true;
    case kSetViewportOrigin:
        SetViewportOrgEx(dc_, value(), record.I32(12), nullptr);
        return true;
    case kScaleViewport:
    case kScaleWindow: {
        // `at` leads to a multiplier with its divisor behind it: 1000 with 3 and 2 becomes 1500.
        // The product needs 64 bits, and the result is clamped to fit an int again. A divisor of 0
        // leaves the size as it is.
        const auto scaled = [&](int size, uint64_t at) {
            const int64_t divisor = record.I32(at + 4);
            const int64_t result = divisor == 0 ? size : int64_t{size} * record.I32(at) / divisor;
            return static_cast<int>(std::clamp<int64_t>(result, INT32_MIN, INT32_MAX));
        };
        const QSize size = kind == kScaleWindow ? mapping.windowExtent : mapping.viewportExtent;
        (kind == kScaleWindow ? SetWindowExtEx : SetViewportExtEx)(dc_, scaled(size.width(), 8),
                                                                   scaled(size.height(), 16), nullptr);
        return true;
    }
    case kSetBrushOrigin:
        SetBrushOrgEx(dc_, value(), record.I32(12), nullptr);
        return true;
    case kSetMapMode:
        SetUnit(value());
        return true;
    case kSetBackgroundMode:
        SetBkMode(dc_, value());
        return true;
    case kSetFillMode:
        SetPolyFillMode(dc_, value());
        return true;
    case kSetMixMode:
        SetROP2(dc_, value());
        return true;
    case kSetStretchMode:
        SetStretchBltMode(dc_, value());
        return true;
    case kSetTextAlignment:
        SetTextAlign(dc_, record.U32(8));
        return true;
    case kSetTextColour:
        SetTextColor(dc_, Colour(record.U32(8)));
        return true;
    case kSetBackgroundColour:
        SetBkColor(dc_, Colour(record.U32(8)));
        return true;
    case kSetArcDirection:
        SetArcDirection(dc_, value());
        return true;
    case kSetMiterLimit:
        // There is no call for it here, so it goes straight into the state. A limit of 0.5 becomes
        // 1, which is the least that a miter can have.
        context_.state.miterLimit = std::clamp(record.F32(8), 1.0f, 1000.0f);
        return true;
    case kSave:
        Save();
        return true;
    case kRestore:
        RestoreDC(dc_, value());
        return true;
    case kSetWorldTransform:
    case kModifyWorldTransform: {
        XFORM transform;
        // The transform takes 24 bytes from 8 on, so the mode of kModifyWorldTransform is at 32.
        std::memcpy(&transform, record.View(8, sizeof transform).Data(), sizeof transform);
        if (kind == kSetWorldTransform) {
            SetWorldTransform(dc_, &transform);
        } else {
            ModifyWorldTransform(dc_, &transform, record.U32(32));
        }
        return true;
    }
    case kSelectObject: {
        // The highest bit marks objects that the system provides: 0x80000005 is stock object 5,
        // while 5 is the one that the metafile created under that number.
        constexpr uint32_t kStock = 0x80000000;
        const uint32_t number = record.U32(8);
        const HGDIOBJ object =
            number & kStock ? GetStockObject(static_cast<int>(number & ~kStock)) : Object(number);
        SelectObject(dc_, object);
        return true;
    }
    case kSelectPalette:
        SelectPalette(dc_, Object(record.U32(8)), FALSE);
        return true;
    case kDeleteObject:
        // Empties the place, so that a later record can use the number again.
        SetObject(record.U32(8), nullptr);
        return true;
    case kOffsetClip:
        OffsetClipRgn(dc_, value(), record.I32(12));
        return true;
    case kExcludeClip:
    case kIntersectClip: {
        const RECT box = record.Rectangle(8);
        (kind == kExcludeClip ? ExcludeClipRect : IntersectClipRect)(dc_, box.left, box.top, box.right,
                                                                     box.bottom);
        return true;
    }
    case kSetMetaRegion: // from now on the clip is cut out of what can be seen now
        // Must come before the reset, since the present clip has a part in what is drawable.
        context_.visible = context_.Drawable();
        context_.state.clip.reset();
        return true;
    default:
        return false;
    }
}

// Rectangles of the recorded device or in logical units, as numbers of one picture.
QRegion EnhancedPlayer::ReadRegion(const RecordBytes& data) const {
    constexpr uint32_t kMostRectangles = 1 << 16;
    const uint32_t headSize = data.U32(0), count = data.U32(8);
    // Each rectangle is united with all before it, which grows slow with their number.
    if (count > kMostRectangles) {
        throw CodedError(static_cast<int32_t>(ERROR_INVALID_PARAMETER));
    }
    QRegion region;
    for (uint32_t i = 0; i < count; ++i) {
        // The rectangles begin where the head says that it ends, not at a fixed place.
        const RECT part = data.Rectangle(headSize + uint64_t{i} * sizeof(RECT));
        // Empty or reversed rectangles add nothing.
        if (part.left < part.right && part.top < part.bottom) {
            // A RECT leaves out its right and bottom edge, but a QRect made from two points
            // includes both. So 0 to 10 becomes 0 to 9, which is 10 pixels wide.
            region |= QRegion(QRect(QPoint(part.left, part.top), QPoint(part.right - 1, part.bottom - 1)));
        }
    }
    return region;
}

void EnhancedPlayer::DrawRegion(uint32_t kind, const RecordBytes& record) {
    // Where the region begins depends on what comes before it: kFillRegion has a brush at 28,
    // kFrameRegion a brush and two widths, and kSelectClipRegion only its size at 8 and its mode
    // at 12.
    const uint64_t start = kind == kFillRegion         ? 32
                           : kind == kFrameRegion      ? 40
                           : kind == kSelectClipRegion ? 16
                                                       : 28;
    const uint32_t size = record.U32(kind == kSelectClipRegion ? 8 : 24);
    const int mode = kind == kSelectClipRegion ? record.I32(12) : 0;
    // No region at all means that the clip is taken away, whatever the mode.
    if (kind == kSelectClipRegion && size == 0) {
        SelectClipRgn(dc_, nullptr);
        return;
    }
    // This makes an object of its own, which is deleted at the end. The cases therefore leave the
    // switch with break and not with return.
    const HRGN region = MakeRegion(ReadRegion(record.View(start, size)));
    switch (kind) {
    case kFillRegion:
        FillRgn(dc_, region, Object(record.U32(28)));
        break;
    case kFrameRegion:
        FrameRgn(dc_, region, Object(record.U32(28)), record.I32(32), record.I32(36));
        break;
    case kInvertRegion:
        InvertRgn(dc_, region);
        break;
    case kPaintRegion:
        PaintRgn(dc_, region);
        break;
    default: { // in pixels of the recorded device
        // A mapping with nothing but `outer`, which leads from the recorded device to the target.
        // While it is in place, RegionPixels doesn't apply the window, viewport and world
        // transform of the records.
        CoordinateMapping device;
        device.outer = context_.state.mapping.outer;
        const CoordinateMapping mapping = std::exchange(context_.state.mapping, device);
        const QRegion pixels = RegionPixels(context_, Find<RegionObject>(region)->pixels);
        // Put back before anything else, as later records draw with it.
        context_.state.mapping = mapping;
        CombineClip(context_, pixels, mode);
    }
    }
    DeleteObject(region);
}

// `offsets`: where the record keeps the place and size of the head, then of the pixels.
std::optional<RecordedBitmap> EnhancedPlayer::Bitmap(const RecordBytes& record, uint64_t offsets, UINT usage,
                                                     std::optional<uint32_t> rows) const {
    // The four numbers are the place and size of the head, then the place and size of the pixels.
    // A head of size 0 means that the record has no bitmap, which some raster operations don't
    // need.
    const uint32_t headSize = record.U32(offsets + 4);
    if (headSize == 0) {
        return std::nullopt;
    }
    return RecordedBitmap::Read(record.View(record.U32(offsets), headSize),
                                record.View(record.U32(offsets + 8), record.U32(offsets + 12)), usage,
                                *context_.state.palette.object, rows);
}

// Makes the picture see-through where a mask is black. `mask`: where the record keeps the place in the mask,
// its usage and its bitmap.
void EnhancedPlayer::CutOut(QImage& picture, const RecordBytes& record, uint64_t mask) const {
    // The position in the mask takes 8 bytes and the usage 4, hence the 12. Without a mask the
    // picture stays whole.
    const auto bitmap = Bitmap(record, mask + 12, record.U32(mask + 8));
    if (!bitmap) {
        return;
    }
    // The piece is as large as the picture, so that the pixels of both match one to one.
    const QImage shown =
        bitmap->Picture({record.I32(mask), record.I32(mask + 4), picture.width(), picture.height()}, false);
    for (int y = 0; y < shown.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(picture.scanLine(y));
        const auto* maskRow = reinterpret_cast<const QRgb*>(shown.constScanLine(y));
        for (int x = 0; x < shown.width(); ++x) {
            // Compared with opaque black. Any other colour in the mask keeps the pixel.
            row[x] = maskRow[x] == 0xFF000000 ? 0 : row[x];
        }
    }
}

void EnhancedPlayer::DrawBitmap(uint32_t kind, const RecordBytes& record) {
    // Comes first because its fields lie elsewhere than those of the other kinds.
    if (kind == kParallelogramBlt) { // onto three corners: upper left, upper right, lower left
        const POINT a = record.Point(24), b = record.Point(32), c = record.Point(40);
        const DirectedRect from{record.I32(48), record.I32(52), record.I32(56), record.I32(60)};
        const auto source = Bitmap(record, 96, record.U32(92));
        if (source) {
            const QTransform before = context_.state.mapping.world;
            // Maps the unit square onto the corners: (0, 0) to a, (1, 0) to b and (0, 1) to c. For
            // (10, 10), (30, 10) and (10, 50) the point (1, 1) comes to (30, 50), the corner that
            // the record leaves out.
            const QTransform corners(double{1} * b.x - a.x, double{1} * b.y - a.y, double{1} * c.x - a.x,
                                     double{1} * c.y - a.y, a.x, a.y);
            QImage picture = source->Picture(from, false);
            CutOut(picture, record, 112);
            // Qt applies the left factor first: from the unit square to logical units, then on
            // through the world transform that was set.
            context_.state.mapping.world = corners * before;
            PaintPicture(context_, QRectF(0, 0, 1, 1), picture, QPainter::CompositionMode_SourceOver, 1);
            context_.state.mapping.world = before;
        }
        return;
    }
    const DirectedRect target{record.I32(24), record.I32(28), record.I32(32), record.I32(36)};
    const uint32_t operation = record.U32(40);
    const auto source = Bitmap(record, 84, record.U32(80));
    // Without a size of its own the source is as large as the target, so that nothing is
    // stretched.
    DirectedRect from{record.I32(44), record.I32(48), target.width, target.height};
    if (kind == kStretchBlt || kind == kAlphaBlend || kind == kTransparentBlt) {
        from.width = record.I32(100);
        from.height = record.I32(104);
    }
    // These two go on even without a source, as their operation may only need the brush or the
    // target.
    if (kind == kBitBlt || kind == kStretchBlt) {
        Blit(target, source, from, operation);
        return;
    }
    if (!source) {
        return;
    }
    // For kAlphaBlend the operation is four bytes of blending settings. The highest is 1 when the
    // pixels have an alpha of their own, and the third is the opacity of the whole: 0x01800000
    // means both, with 128 / 255.
    QImage picture = source->Picture(from, kind == kAlphaBlend && operation >> 24 == 1);
    double opacity = 1;
    if (kind == kAlphaBlend) {
        opacity = (operation >> 16 & 255) / 255.0;
    } else if (kind == kTransparentBlt) {
        // Here the same field is the colour that is to be see-through.
        const QRgb clear = ToColour(operation).rgb();
        for (int y = 0; y < picture.height(); ++y) {
            auto* row = reinterpret_cast<QRgb*>(picture.scanLine(y));
            std::replace(row, row + picture.width(), clear, QRgb{0});
        }
    } else {
        // Only kMaskBlt is left. It has its mask where the stretching kinds have the size of their
        // source.
        CutOut(picture, record, 100);
    }
    const QRectF place(static_cast<double>(target.x), static_cast<double>(target.y),
                       static_cast<double>(target.width), static_cast<double>(target.height));
    // A negative size mirrors. From x = 100 with a width of -40 the place becomes 60 to 100, and
    // the picture is turned round in it.
    PaintPicture(context_, place.normalized(), picture.mirrored(target.width < 0, target.height < 0),
                 QPainter::CompositionMode_SourceOver, opacity);
}

void EnhancedPlayer::DrawDibits(uint32_t kind, const RecordBytes& record) {
    const POINT place = record.Point(24);
    const POINT source = record.Point(32);
    const SIZE size{record.I32(40), record.I32(44)};
    const UINT usage = record.U32(64);
    if (kind == kStretchDibits) {
        const auto bitmap = Bitmap(record, 48, usage);
        const DirectedRect target{place.x, place.y, record.I32(72), record.I32(76)};
        const int64_t height = bitmap ? bitmap->Rows().Height() : 0;
        // In a bitmap stored from the bottom up, y counts from the lowest row, while Blit gets it
        // from the top. With 100 rows, y = 10 and a height of 30, the piece begins at row 60.
        const int64_t top =
            bitmap && bitmap->Info().bmiHeader.biHeight > 0 ? height - source.y - size.cy : source.y;
        Blit(target, bitmap, {source.x, top, size.cx, size.cy}, record.U32(68));
        return;
    }
    // This kind may hold only a band of the bitmap: `rows` rows, beginning with `firstRow`.
    const uint32_t firstRow = record.U32(68), rows = record.U32(72);
    const auto bitmap = Bitmap(record, 48, usage, rows);
    if (!bitmap) {
        return;
    }
    // Turns y into a row of the band. With a band height of 20, firstRow 40, y = 45 and a height
    // of 10, this is 20 + 40 - 45 - 10 = 5 from the bottom up, and 45 - 40 = 5 from the top down.
    const int64_t top = bitmap->Info().bmiHeader.biHeight > 0
                            ? int64_t{bitmap->Rows().Height()} + firstRow - source.y - size.cy
                            : int64_t{source.y} - firstRow;
    // The size is in pixels of the recorded device.
    CoordinateMapping device;
    device.outer = context_.state.mapping.outer;
    // Only the corner is in logical units. It goes through the full mapping and back through
    // `outer`, which gives pixels of the recorded device. This needs the old mapping, so it comes
    // before the exchange.
    const QPoint corner =
        PixelAt((context_.state.mapping.ToDevice() * device.outer.inverted()).map(QPointF(place.x, place.y)));
    const CoordinateMapping mapping = std::exchange(context_.state.mapping, device);
    Blit({corner.x(), corner.y(), size.cx, size.cy}, bitmap, {source.x, top, size.cx, size.cy}, SRCCOPY);
    context_.state.mapping = mapping;
}

// Rectangles or triangles between corners that have colours of their own.
void EnhancedPlayer::DrawGradients(const RecordBytes& record) {
    constexpr uint32_t kFromTop = 1, kTriangles = 2;
    const uint32_t corners = record.U32(24), shapes = record.U32(28), mode = record.U32(32);
    // The corners take 16 bytes each from 36 on, and the shapes follow, as numbers of corners.
    // With 4 corners they begin at 100.
    const uint64_t numbers = 36 + uint64_t{corners} * 16;
    const auto corner = [&](uint32_t number) {
        const uint64_t at = 36 + uint64_t{number} * 16;
        // Channels have 16 bits, of which the upper 8 are used: 0xFF00 becomes 255. A lambda, so
        // that nothing is read before the number is checked.
        const auto level = [&](int channel) { return record.U16(at + 8 + 2 * channel) >> 8; };
        // A number that is too high would take the list of shapes, or what follows, for a corner.
        if (number >= corners) {
            throw CodedError(static_cast<int32_t>(ERROR_INVALID_PARAMETER));
        }
        return GradientCorner{record.Point(at), RGB(level(0), level(1), level(2))};
    };
    for (uint64_t i = 0; i < shapes; ++i) {
        // Three numbers make a triangle. Any other mode is read as rectangles, with two numbers
        // for opposite corners.
        if (mode == kTriangles) {
            const uint64_t at = numbers + i * 12;
            FillGradientTriangle(
                context_, {corner(record.U32(at)), corner(record.U32(at + 4)), corner(record.U32(at + 8))});
        } else {
            const uint64_t at = numbers + i * 8;
            FillGradientRectangle(context_, corner(record.U32(at)), corner(record.U32(at + 4)),
                                  mode == kFromTop);
        }
    }
}

void EnhancedPlayer::Play(uint32_t kind, const RecordBytes& record) {
    // Settings are done here and skip the check of the path at the end, as they add nothing to it.
    if (SetState(kind, record)) {
        return;
    }
    switch (kind) {
    case kPolyBezier:
    case kPolygon:
    case kPolyline:
    case kPolyBezierTo:
    case kPolylineTo:
    case kPolyBezier16:
    case kPolygon16:
    case kPolyline16:
    case kPolyBezierTo16:
    case kPolylineTo16:
        DrawPoints(kind, record);
        break;
    case kPolyPolyline:
    case kPolyPolygon:
    case kPolyPolyline16:
    case kPolyPolygon16:
        DrawManyLines(kind, record);
        break;
    case kPolyDraw:
    case kPolyDraw16:
        DrawMixed(record, IsNarrow(kind));
        break;
    case kSetPixel:
        SetPixel(dc_, record.I32(8), record.I32(12), Colour(record.U32(16)));
        break;
    case kMoveTo:
        MoveToEx(dc_, record.I32(8), record.I32(12), nullptr);
        break;
    case kLineTo:
        LineTo(dc_, record.I32(8), record.I32(12));
        break;
    case kAngleArc:
        DrawTurnedArc(record);
        break;
    case kEllipse:
    case kRectangle: {
        const RECT box = record.Rectangle(8);
        (kind == kEllipse ? Ellipse : Rectangle)(dc_, box.left, box.top, box.right, box.bottom);
        break;
    }
    case kRoundRectangle: {
        const RECT box = record.Rectangle(8);
        RoundRect(dc_, box.left, box.top, box.right, box.bottom, record.I32(24), record.I32(28));
        break;
    }
    case kArc:
    case kChord:
    case kPie:
    case kArcTo: {
        const RECT box = record.Rectangle(8);
        const POINT start = record.Point(24), end = record.Point(32);
        // The four calls take the same arguments, so only the function is chosen.
        const auto draw = kind == kArc ? Arc : kind == kChord ? Chord : kind == kPie ? Pie : ArcTo;
        draw(dc_, box.left, box.top, box.right, box.bottom, start.x, start.y, end.x, end.y);
        break;
    }
    case kCreatePen:
    case kCreateBrush:
    case kCreatePalette:
    case kSetPaletteEntries:
    case kCreateMonoBrush:
    case kCreatePatternBrush:
        CreateObject(kind, record);
        break;
    case kCreateWidePen:
        CreateWidePen(record);
        break;
    case kCreateFont:
        CreateFontFrom(record);
        break;
    case kTextNarrow:
    case kTextWide:
        // The description of the text begins behind the bounds, the graphics mode and two scales.
        DrawText(record, 36, kind == kTextWide);
        break;
    case kManyTextsNarrow:
    case kManyTextsWide:
        DrawManyTexts(record, kind == kManyTextsWide);
        break;
    case kSmallText:
        DrawSmallText(record);
        break;
    case kBeginPath:
        BeginPath(dc_);
        break;
    case kEndPath:
        EndPath(dc_);
        break;
    case kCloseFigure:
        CloseFigure(dc_);
        break;
    case kFillPath:
        FillPath(dc_);
        break;
    case kStrokeAndFillPath:
        StrokeAndFillPath(dc_);
        break;
    case kStrokePath:
        StrokePath(dc_);
        break;
    case kFlattenPath:
        FlattenPath(dc_);
        break;
    case kWidenPath:
        WidenPath(dc_);
        break;
    case kSelectClipPath:
        SelectClipPath(dc_, record.I32(8));
        break;
    case kAbortPath:
        AbortPath(dc_);
        break;
    case kFillRegion:
    case kFrameRegion:
    case kInvertRegion:
    case kPaintRegion:
    case kSelectClipRegion:
        DrawRegion(kind, record);
        break;
    case kBitBlt:
    case kStretchBlt:
    case kMaskBlt:
    case kParallelogramBlt:
    case kAlphaBlend:
    case kTransparentBlt:
        DrawBitmap(kind, record);
        break;
    case kSetDibitsToDevice:
    case kStretchDibits:
        DrawDibits(kind, record);
        break;
    case kGradient:
        DrawGradients(record);
        break;
    default: // comments, and what changes nothing that is drawn here
        break;
    }
    // Each record is bounded, but a path can grow over many of them. It is dropped before the
    // throw, or the records after this one would go on adding to it.
    if (context_.path && static_cast<size_t>(context_.path->elementCount()) > kMostPoints) {
        AbortPath(dc_);
        throw CodedError(static_cast<int32_t>(ERROR_INVALID_PARAMETER));
    }
}

} // namespace

// Plays the records in order up to kEnd. True only when none was damaged and the drawing budget
// lasted.
bool PlayEnhancedRecords(const PlatformMetafile& metafile, const PlatformDeviceContext& context,
                         const RECT& target) {
    EnhancedPlayer player(context, metafile.header, target);
    const RecordBytes all(metafile.bytes.data(), metafile.bytes.size());
    bool isWhole = true;
    // The second number of a record is its size and leads to the next. The header is a record as
    // well, and Play passes over it because its kind isn't listed.
    for (uint64_t at = 0; all.U32(at) != kEnd; at += all.U32(at + 4)) {
        // Play comes before isWhole, since the other way round && would skip all records after a
        // damaged one. The view ends with the record, so its fields can't be read from the next.
        isWhole = PassOverDamage([&] { player.Play(all.U32(at), all.View(at, all.U32(at + 4))); }) && isWhole;
        // Paid for each record, even for one of size 0, which would leave `at` where it is.
        if (!DrawingBudget::Spend(1)) {
            return false;
        }
    }
    return isWhole;
}
