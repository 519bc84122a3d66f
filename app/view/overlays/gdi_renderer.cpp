/*
 * Makes the layers for texts, seams, crop rectangles and frames, and draws texts and rectangles
 * straight into a device context through GDI+. A layer is a plain area of colour joined with an
 * 8-bit mask that says where it shows. Texts and seams are drawn in white on a black bitmap whose
 * pixels become that mask, while simple rectangles are filled into the mask directly. Measuring
 * and drawing a text use the same style and zoom, so that a part cut from its box fits the whole.
 */
#include "app/view/overlays/gdi_renderer.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/pictures/layers.h"
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/shapes.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <cmath>

namespace {

constexpr COLORREF kWhite = 0xFFFFFF;
constexpr ARGB kOpaqueWhite = 0xFFFFFFFF;
constexpr int32_t kCovered = 255;
constexpr double kScreenDotsPerInch = 96, kPointsPerInch = 72;

// A black bitmap to draw on in white, whose pixels then become a part of a mask.
class MaskCanvas {
public:
    explicit MaskCanvas(SIZE size) : size_(size), context_(CreateCompatibleDC(nullptr)) {
        BITMAPINFO info = {};
        // The negative height puts the top row first, as the mask wants it, and rows of 32 bits
        // have no padding, so the pixels can be read as one run.
        info.bmiHeader = {sizeof(BITMAPINFOHEADER), size.cx, -size.cy, 1, kBits, BI_RGB, 0, 0, 0, 0, 0};
        bitmap_ = CreateDIBSection(context_, &info, DIB_RGB_COLORS, &pixels_, nullptr, 0);
        SelectObject(context_, bitmap_);
    }
    MaskCanvas(const MaskCanvas&) = delete;
    MaskCanvas& operator=(const MaskCanvas&) = delete;
    ~MaskCanvas() {
        // The bitmap is still selected into the context, and GDI doesn't delete a selected one, so
        // the context goes first.
        DeleteDC(context_);
        DeleteObject(bitmap_);
    }

    HDC Context() const { return context_; }

    bool CopyInto(ZelObject mask, POINT corner) const {
        // There is no bitmap when GDI could not make one, for instance for lack of memory.
        if (!bitmap_)
            return false;
        const auto* pixels = static_cast<const uint32_t*>(pixels_);
        std::vector<uint8_t> grey(size_t(size_.cx) * size_.cy);
        for (size_t i = 0; i < grey.size(); i++)
            grey[i] = static_cast<uint8_t>(pixels[i]);
        const LayerBitsRecord rows = {
            .data = grey.data(), .rect = RectAt(corner, size_), .bitsPerPixel = kPixel8, .stride = size_.cx};
        return Send(mask, kLayerWriteBits, 0, &rows);
    }

private:
    static constexpr WORD kBits = 32;

    SIZE size_;
    HDC context_;
    HBITMAP bitmap_ = nullptr;
    void* pixels_ = nullptr;
};

// ---- Texts

class Graphics {
public:
    explicit Graphics(HDC context) : status(GdipCreateFromHDC(context, &graphics_)) {
        // Smooths in greys. The coloured edges of ClearType would make the one channel that
        // CopyInto reads differ from the others.
        GdipSetTextRenderingHint(graphics_, TextRenderingHintAntiAlias);
    }
    Graphics(const Graphics&) = delete;
    Graphics& operator=(const Graphics&) = delete;
    ~Graphics() { GdipDeleteGraphics(graphics_); }
    operator GpGraphics*() const { return graphics_; }

private:
    // Must stay declared before `status`: members are initialised in this order, and the null here
    // would otherwise wipe out the pointer that GdipCreateFromHDC has stored.
    GpGraphics* graphics_ = nullptr;

public:
    const GpStatus status;
};

// Relative to the point about which the format aligns the text.
GpStatus MeasureText(GpGraphics* graphics, std::u16string_view text, const GpFont* font,
                     const GpStringFormat* format, GpRectF* box) {
    // A layout rectangle without a size sets no limit, so lines break only where the text itself
    // breaks them.
    const GpRectF unbounded = {};
    return GdipMeasureString(graphics, text.data(), static_cast<int>(text.size()), font, &unbounded, format,
                             box, nullptr, nullptr);
}

// The text's box begins at (x, y), however its lines are aligned in it.
GpStatus DrawTextAt(GpGraphics* graphics, std::u16string_view text, const GpFont* font,
                    const GpStringFormat* format, const GpBrush* brush, float x, float y) {
    GpRectF box = {};
    if (const GpStatus status = MeasureText(graphics, text, font, format, &box))
        return status;
    // Centred about 0, a text 80 wide has its box at -40. To begin at 10 it is drawn about 10 + 40
    // = 50, and so reaches from 10 to 90.
    const GpRectF origin = {x - box.X, y - box.Y, 0, 0};
    return GdipDrawString(graphics, text.data(), static_cast<int>(text.size()), font, &origin, format, brush);
}

void SetTabStops(GpStringFormat* format, const GpFont* font) {
    constexpr float kLettersToTab = 8, kLetterWidth = 0.56f;
    float size = 0;
    GdipGetFontSize(font, &size);
    // A font size of 10 puts the stops 44.8 apart.
    const float distance = size * kLettersToTab * kLetterWidth;
    const float distances[] = {distance, distance, distance};
    GdipSetStringFormatTabStops(format, 0, std::size(distances), distances);
}

// `part` of the text's box, drawn band by band so that no bitmap gets large.
ObjectRef RenderTextMask(const TextItem& item, double zoom, const RECT& part) {
    // At 4 bytes a pixel a canvas takes at most 12 MB. A part of 7000 x 600 is drawn in four
    // bands, the last of them 856 x 88.
    constexpr SIZE kBand = {6144, 512};
    const RECT whole = {0, 0, WidthOf(part), HeightOf(part)};
    ObjectRef mask = MakeLayer(whole, kPixel8);
    const TextItemStyle style(item, zoom);
    GpSolidFill* white = nullptr;
    GdipCreateSolidFill(kOpaqueWhite, &white);
    // When a band fails the mask is emptied, which ends both loops and is returned as the failure.
    for (int32_t top = 0; mask && top < whole.bottom; top += kBand.cy) {
        for (int32_t left = 0; mask && left < whole.right; left += kBand.cx) {
            const RECT band = Intersect(RectAt({left, top}, kBand), whole);
            const MaskCanvas canvas({WidthOf(band), HeightOf(band)});
            // The whole text is drawn for each band, moved so that the band's corner falls on (0,
            // 0); the bitmap cuts off the rest.
            DrawTextAt(Graphics(canvas.Context()), item.text, style.font, style.format, white,
                       static_cast<float>(-part.left - left), static_cast<float>(-part.top - top));
            if (!canvas.CopyInto(mask, {left, top}))
                mask.Reset();
        }
    }
    GdipDeleteBrush(white);
    return mask;
}

// ---- Seams

void DrawLine(HDC context, std::span<const POINT> points, POINT origin) {
    std::vector<POINT> shifted;
    for (const POINT point : points)
        shifted.push_back({point.x - origin.x, point.y - origin.y});
    if (shifted.size() < 2)
        return;
    const HPEN pen = CreatePen(PS_SOLID, Scaled(1), kWhite);
    const HGDIOBJ before = SelectObject(context, pen);
    Polyline(context, shifted.data(), static_cast<int>(shifted.size()));
    // The pen has to leave the context before it can be deleted.
    SelectObject(context, before);
    DeleteObject(pen);
}

} // namespace

TextItemStyle::TextItemStyle(const TextItem& item, double zoom) {
    // At a zoom and a shrinkage of 1, 12 points become 12 * 96 / 72 = 16 pixels.
    const double letterSize = item.pointSize * item.shrinkage * kScreenDotsPerInch * zoom / kPointsPerInch;
    // Taken at its full length, so a name without a closing zero is not read past the array. A
    // leading @ marks vertical writing and is cut from the name before the family is looked up.
    const std::u16string_view stored(item.font.lfFaceName, LF_FACESIZE);
    const bool isVertical = stored.starts_with(u'@');
    const std::u16string face(stored.substr(0, stored.find(u'\0')).substr(isVertical));
    GpFontFamily* family = nullptr;
    GdipCreateFontFamilyFromName(face.c_str(), nullptr, &family);
    const int style =
        (item.font.lfWeight == FW_BOLD ? FontStyleBold : 0) | (item.font.lfItalic ? FontStyleItalic : 0);
    GdipCreateFont(family, static_cast<float>(letterSize), style, UnitPixel, &font);
    GdipDeleteFontFamily(family);

    GdipCreateStringFormat(isVertical ? StringFormatFlagsDirectionVertical : 0, 0, &format);
    GdipSetStringFormatAlign(format, item.alignment == kTextLeft    ? StringAlignmentNear
                                     : item.alignment == kTextRight ? StringAlignmentFar
                                                                    : StringAlignmentCenter);
    SetTabStops(format, font);
}

TextItemStyle::~TextItemStyle() {
    GdipDeleteStringFormat(format);
    GdipDeleteFont(font);
}

SIZE CGdiRenderer::MeasureTextItem(const TextItem& item, double zoom) {
    // The empty size makes RenderTextItem return an empty layer as well.
    if (item.text.empty())
        return {};
    const TextItemStyle style(item, zoom);
    // Nothing is drawn while measuring, so a single pixel is enough to get a context.
    const MaskCanvas canvas({1, 1});
    GpRectF box = {};
    MeasureText(Graphics(canvas.Context()), item.text, style.font, style.format, &box);
    // Never below 1, so that a text which isn't empty doesn't get an empty box.
    return {std::max(ToInt(box.Width + 0.5), 1), std::max(ToInt(box.Height + 0.5), 1)};
}

ObjectRef CGdiRenderer::RenderTextItem(const TextItem& item, double zoom, const RECT* clip) {
    const RECT box = RectAt({}, MeasureTextItem(item, zoom));
    // `clip` counts from the corner of the text's box. The layer is only as large as the part, and
    // RenderTextMask moves the text to match.
    const RECT part = clip ? Intersect(box, *clip) : box;
    if (IsEmpty(part))
        return {};
    return WithMask(
        MakeFilledLayer({WidthOf(part), HeightOf(part)}, kPixel24, static_cast<int32_t>(item.color)),
        RenderTextMask(item, zoom, part));
}

ObjectRef CGdiRenderer::RenderSeamMask(const SeamMaskSpec& spec) {
    constexpr int32_t kPointReach = 3, kPointCoreReach = 2; // a white core in the colour of the line
    if (IsEmpty(spec.area))
        return {};
    // A bitmap needs at least one pixel each way, even when the output is empty.
    const SIZE size = {std::max(WidthOf(spec.output), 1), std::max(HeightOf(spec.output), 1)};
    const POINT origin = {spec.output.left, spec.output.top};
    ObjectRef layer = MakeFilledLayer(size, kPixel24, static_cast<int32_t>(spec.color));
    const MaskCanvas canvas(size);
    const HBRUSH white = GetStockObject(WHITE_BRUSH);
    const int32_t reach = Scaled(kPointReach), coreReach = Scaled(kPointCoreReach);
    if (spec.showsSeams) {
        DrawLine(canvas.Context(), spec.secondLine, origin);
        DrawLine(canvas.Context(), spec.seam, origin);
        for (const POINT point : spec.controlPoints) {
            // An empty rectangle at the point, widened to both sides: unscaled, the mask gets a
            // square of 6 x 6 and the colour layer a white core of 4 x 4, which leaves a ring one
            // pixel wide in the line's colour.
            const RECT centre = RectAt({point.x - origin.x, point.y - origin.y}, {});
            const RECT square = Inflated(centre, reach, reach);
            FillRect(canvas.Context(), &square, white);
            FillLayer(layer, Intersect(Inflated(centre, coreReach, coreReach), RectAt({}, size)), kWhite);
        }
    } else {
        // Without seams only the border of the area is marked, one scaled pixel wide and lying
        // inside it.
        const RECT outline = Moved(spec.area, -origin.x, -origin.y);
        for (const RECT& side : Around(outline, Inflated(outline, -Scaled(1), -Scaled(1))))
            FillRect(canvas.Context(), &side, white);
    }
    ObjectRef mask = MakeLayer(RectAt({}, size), kPixel8);
    return canvas.CopyInto(mask, {}) ? WithMask(std::move(layer), std::move(mask)) : ObjectRef();
}

ObjectRef CGdiRenderer::RenderRectMask(std::span<const RECT> holes, const RECT& output) {
    if (IsEmpty(output))
        return {};
    const SIZE size = {WidthOf(output), HeightOf(output)};
    ObjectRef mask = MakeFilledLayer(size, kPixel8, kCovered);
    for (const RECT& hole : holes)
        FillLayer(mask, Intersect(hole, RectAt({}, size)), 0);
    return WithMask(MakeFilledLayer(size, kPixel24, kWhite), std::move(mask));
}

GpStatus CGdiRenderer::DrawTextItem(const PrintTextSpec& spec) {
    constexpr double kOffsetsPerInch = 64;
    if (!spec.context || spec.text.empty() || !spec.font || !spec.brush)
        return InvalidParameter;
    const Graphics graphics(spec.context);
    if (graphics.status != Ok)
        return graphics.status;
    const auto shift = [&](int32_t resolution, int32_t offset, int32_t areaStart) {
        // The offset is in 64ths of an inch. At 600 dots per inch an offset of 32 is 300 dots, and
        // with the printable area starting at 100 the shift is 200.
        return static_cast<float>(std::round(resolution * (offset / kOffsetsPerInch)) - areaStart);
    };
    const float dx = shift(spec.resolution.cx, spec.userOffsets.x, spec.printArea.left);
    const float dy = shift(spec.resolution.cy, spec.userOffsets.y, spec.printArea.top);
    // The clip moves with the text, and the 0 lets it replace the clip that was there.
    GdipSetClipRect(graphics, static_cast<float>(spec.clip.left) + dx, static_cast<float>(spec.clip.top) + dy,
                    static_cast<float>(WidthOf(spec.clip)), static_cast<float>(HeightOf(spec.clip)), 0);
    // Changes the format of the caller, which keeps these tab stops afterwards.
    SetTabStops(spec.format, spec.font);
    return DrawTextAt(graphics, spec.text, spec.font, spec.format, spec.brush, spec.x + dx, spec.y + dy);
}

GpStatus CGdiRenderer::FillRectangles(HDC context, std::span<const RECT> rectangles, const GpBrush* brush) {
    const Graphics graphics(context);
    GpStatus status = graphics.status;
    // The first failure stops the filling and is what the caller gets.
    for (const RECT& rect : rectangles)
        if (status == Ok)
            status = GdipFillRectangle(graphics, brush, static_cast<float>(rect.left),
                                       static_cast<float>(rect.top), static_cast<float>(WidthOf(rect)),
                                       static_cast<float>(HeightOf(rect)));
    return status;
}

FrameBands BandsOfFrame(SIZE picture, const RECT& margins) {
    // Top, bottom, left, right; CFrameOverlay relies on the first two lying across. The side bands
    // overlap them in the corners, which changes nothing since all get one colour.
    return {RECT{0, 0, picture.cx, margins.top}, RECT{0, picture.cy - margins.bottom, picture.cx, picture.cy},
            RECT{0, 0, margins.left, picture.cy},
            RECT{picture.cx - margins.right, 0, picture.cx, picture.cy}};
}

// Between the bands nothing is written, so that the frame of a large picture takes little memory.
ObjectRef CreateCropMaskImage(const RECT& layerRect, const FrameBands& bands, COLORREF color) {
    ObjectRef layer = MakeLayer(layerRect, kPixel24);
    ObjectRef mask = MakeLayer(layerRect, kPixel8);
    for (const RECT& band : bands) {
        // The bands count from the corner of the layer, not from that of layerRect's own
        // coordinates.
        const RECT inside = Intersect(band, {0, 0, WidthOf(layerRect), HeightOf(layerRect)});
        FillLayer(layer, inside, static_cast<int32_t>(color));
        FillLayer(mask, inside, kCovered);
    }
    return WithMask(std::move(layer), std::move(mask));
}

bool IsTextTooLarge(int32_t pointSize, size_t length) {
    constexpr double kPixelsPerPointAndLetter = 2.75, kWidestText = 32768;
    // At 100 points, 100 letters give 27500 and pass, while 120 give 33000 and are too many.
    // Reckoned in double, so a long text can't overflow it.
    return pointSize * static_cast<double>(length) * kPixelsPerPointAndLetter > kWidestText;
}

void FillElementImage(ZelObject element, COLORREF color) {
    // A COLORREF has red in its lowest byte and the pixel has blue there, so the two change
    // places: 0x112233 becomes 0x332211.
    const uint32_t pixel = (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
    const PictureRecord picture = {sizeof picture, 0, 0, kClassSolidImage, &pixel, kPlaneColor, 0};
    const CanvasSetting setting = {kCanvasPicture, Word(&picture)};
    Send(Send(Send(element, kElementGetPart), kLookGetCanvas), kCanvasSet, 0, &setting);
    Send(element, kElementLayoutChanged);
}
