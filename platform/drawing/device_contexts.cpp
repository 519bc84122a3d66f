// The state of device contexts: selected objects, modes, clip, and the mapping of coordinates.
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/desktop.h"
#include "platform/drawing/device_context_private.h"
#include "platform/drawing/painting.h"

#include <QGuiApplication>
#include <QScreen>

#include <algorithm>
#include <cmath>

// Pairs the handle, which is answered to callers later, with a shared reference that keeps the
// object alive for as long as it is selected or saved.
template <class Kind>
static Selected<Kind> Select(HGDIOBJ handle) {
    return {handle, Find<Kind>(handle)};
}

PlatformDeviceContext::PlatformDeviceContext(std::shared_ptr<DrawingSurface> drawnOn)
    : surface(std::move(drawnOn)) {
    // Each kind starts with a stock object, so that code elsewhere can use the selected brush or
    // bitmap without testing for null. For a context with a surface of its own, the placeholder
    // bitmap's surface differs from `surface`, and that difference is how SelectObject and
    // RestoreDC recognize it.
    state.pen = Select<PenObject>(GetStockObject(BLACK_PEN));
    state.brush = Select<BrushObject>(GetStockObject(WHITE_BRUSH));
    state.font = Select<FontObject>(GetStockObject(SYSTEM_FONT));
    state.palette = Select<PaletteObject>(GetStockObject(DEFAULT_PALETTE));
    state.bitmap = Select<BitmapObject>(PlaceholderBitmap());
}

QRegion PlatformDeviceContext::Drawable() const {
    QRect picture;
    {
        // The lock covers only the reading of the size. The answer can be out of date right after,
        // so whoever then touches pixels has to compare with the image again under the lock.
        Guard guard(surface->lock);
        picture = surface->image.rect();
    }
    // Position `origin` in the picture is device pixel (0, 0), so subtracting it turns the
    // picture's rectangle into device pixels, the unit of `visible` and the clip.
    QRegion region(picture.translated(-origin));
    if (visible) {
        region &= *visible;
    }
    if (state.clip) {
        region &= *state.clip;
    }
    return region;
}

QTransform CoordinateMapping::ToDevice() const {
    // A point maps to (value - window origin) * scale + viewport origin. With 100 units to -96
    // pixels and both origins at 0, a y of 50 becomes -48. The divisions rely on window extents
    // that are not zero, which ExchangeExtent ensures by refusing such values.
    const double across = static_cast<double>(viewportExtent.width()) / windowExtent.width();
    const double down = static_cast<double>(viewportExtent.height()) / windowExtent.height();
    const QTransform page(across, 0, 0, down, viewportOrigin.x() - windowOrigin.x() * across,
                          viewportOrigin.y() - windowOrigin.y() * down);
    // Qt applies the factors from left to right, so swapping them would scale the shift of the
    // world transform differently.
    return world * page * outer;
}

HDC CreateCompatibleDC(HDC) {
    // Starts on the surface of the placeholder that the constructor also selects. The two match,
    // which is what lets SelectObject put a bitmap here.
    return new PlatformDeviceContext(Find<BitmapObject>(PlaceholderBitmap())->surface);
}

BOOL DeleteDC(HDC context) {
    delete context;
    return context != nullptr;
}

int SaveDC(HDC context) {
    if (!context) {
        return 0;
    }
    // Saves the DrawingState only: surface, origin, visible region and path are not part of it.
    // The answer is the new depth, so the first saved level is 1.
    context->saved.push_back(context->state);
    return static_cast<int>(context->saved.size());
}

BOOL RestoreDC(HDC context, int level) {
    if (!context) {
        return FALSE;
    }
    const auto count = static_cast<int>(context->saved.size());
    // Positive levels count from 1, negative ones back from the latest. With three saved, level 1
    // gives index 0 and -1 gives index 2. Level 0 and anything below -3 end up at -1 and are
    // refused.
    const int kept = level < 0 ? count + std::max(level, -count - 1) : level - 1;
    if (kept < 0 || kept >= count) {
        return FALSE;
    }
    // Has to be found out before the state is replaced, since it compares with the bitmap selected
    // until now.
    const bool ownsPixels = context->surface == context->state.bitmap.object->surface;
    context->state = std::move(context->saved[static_cast<size_t>(kept)]);
    // The restored level and those saved after it are gone, so the same level cannot be restored
    // twice.
    context->saved.resize(static_cast<size_t>(kept), context->state);
    // A context that draws on its bitmap must follow the restored one, or it would go on drawing
    // into the other bitmap. A window's context keeps its surface.
    if (ownsPixels) {
        context->surface = context->state.bitmap.object->surface;
    }
    return TRUE;
}

// The cast is unchecked, so callers make sure of the kind first. The reference to the former
// object is dropped here, and only its handle is answered.
template <class Kind>
static HGDIOBJ Exchange(Selected<Kind>& selected, HGDIOBJ handle,
                        const std::shared_ptr<DrawingObject>& object) {
    const HGDIOBJ before = selected.handle;
    selected = {handle, std::static_pointer_cast<Kind>(object)};
    return before;
}

HGDIOBJ SelectObject(HDC context, HGDIOBJ object) {
    if (!context) {
        return nullptr;
    }
    DrawingState& state = context->state;
    // Brushes are looked up first by their own function; a handle it does not find goes on to the
    // general lookup, where the dynamic type decides.
    if (const auto brush = FindBrush(object)) {
        return Exchange(state.brush, object, brush);
    }
    const auto found = FindDrawingObject(object);
    if (dynamic_cast<PenObject*>(found.get())) {
        return Exchange(state.pen, object, found);
    }
    if (dynamic_cast<FontObject*>(found.get())) {
        return Exchange(state.font, object, found);
    }
    // A region is not kept as a selection. Its pixels become the clip, and the answer is the kind
    // of the resulting region in the shape of a handle, not the former object.
    if (dynamic_cast<RegionObject*>(found.get())) {
        return reinterpret_cast<HGDIOBJ>(static_cast<intptr_t>(SelectClipRgn(context, object)));
    }
    const auto bitmap = std::dynamic_pointer_cast<BitmapObject>(found);
    if (!bitmap || context->surface != state.bitmap.object->surface) { // windows keep their own picture
        return nullptr;
    }
    // Surface and selected bitmap change together; the test above and RestoreDC depend on their
    // agreement.
    context->surface = bitmap->surface;
    return Exchange(state.bitmap, object, found);
}

HPALETTE SelectPalette(HDC context, HPALETTE palette, BOOL) {
    const auto found = Find<PaletteObject>(palette);
    return context && found ? Exchange(context->state.palette, palette, found) : nullptr;
}

int GetDeviceCaps(HDC context, int index) {
    if (context && context->device) {
        return context->device->Capability(index);
    }
    constexpr int kDotsPerInch = 96;
    // This size stands in when there is no desktop or no primary screen. A null context also gets
    // the values of the screen.
    QSize screen(1920, 1080);
    if (StartDesktop() && QGuiApplication::primaryScreen()) {
        screen = QGuiApplication::primaryScreen()->size();
    }
    switch (index) {
    case HORZRES:
        return screen.width();
    case VERTRES:
        return screen.height();
    case HORZSIZE:
        // Millimetres follow from the fixed 96 dots an inch and not from the real monitor: 1920
        // pixels give 1920 * 25.4 / 96 = 508.
        return static_cast<int>(std::lround(screen.width() * 25.4 / kDotsPerInch));
    case VERTSIZE:
        return static_cast<int>(std::lround(screen.height() * 25.4 / kDotsPerInch));
    case LOGPIXELSX:
    case LOGPIXELSY:
        return kDotsPerInch;
    case BITSPIXEL:
        return 32;
    case PLANES:
        return 1;
    default:
        return 0;
    }
}

int SelectClipRgn(HDC context, HRGN region) {
    return ExtSelectClipRgn(context, region, RGN_COPY);
}

int ExtSelectClipRgn(HDC context, HRGN region, int mode) {
    if (!context) {
        return ERROR;
    }
    // A null region with RGN_COPY removes the caller's clip. The context's `visible` region still
    // limits the drawing.
    if (!region && mode == RGN_COPY) {
        context->state.clip.reset();
        return RegionKind(context->Drawable());
    }
    const auto found = Find<RegionObject>(region);
    return found ? CombineClip(*context, found->pixels, mode) : ERROR;
}

int GetClipRgn(HDC context, HRGN region) {
    const auto found = Find<RegionObject>(region);
    if (!context || !found) {
        return -1;
    }
    // Answers 0 without touching the region when the caller has set no clip; limits from `visible`
    // are not reported. 1 means copied and -1 an error.
    if (!context->state.clip) {
        return 0;
    }
    found->pixels = *context->state.clip;
    return 1;
}

int GetClipBox(HDC context, RECT* box) {
    if (!context || !box) {
        return ERROR;
    }
    const QRegion drawable = context->Drawable();
    const QRect pixels = drawable.boundingRect();
    // QRect's right and bottom are the last pixels inside, while a RECT ends one behind them.
    POINT corners[2] = {{pixels.left(), pixels.top()}, {pixels.right() + 1, pixels.bottom() + 1}};
    // An empty region gets two equal corners, so the box is still empty after the conversion to
    // logical units.
    if (drawable.isEmpty()) {
        corners[0] = corners[1] = {0, 0};
    }
    DPtoLP(context, corners, 2);
    *box = {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
    return RegionKind(drawable);
}

int IntersectClipRect(HDC context, int left, int top, int right, int bottom) {
    return context ? CombineClip(*context, RectanglePixels(*context, left, top, right, bottom), RGN_AND)
                   : ERROR;
}

int ExcludeClipRect(HDC context, int left, int top, int right, int bottom) {
    return context ? CombineClip(*context, RectanglePixels(*context, left, top, right, bottom), RGN_DIFF)
                   : ERROR;
}

int OffsetClipRgn(HDC context, int x, int y) {
    if (!context) {
        return ERROR;
    }
    if (context->state.clip) {
        const QTransform mapping = context->state.mapping.ToDevice();
        // Mapping the zero point as well and subtracting it leaves the scale without the shift.
        // With a scale of 2 and an origin at 100, a distance of 3 is 106 - 100 = 6.
        const QPointF distance = mapping.map(QPointF(x, y)) - mapping.map(QPointF(0, 0));
        context->state.clip->translate(PixelAt(distance));
    }
    return RegionKind(context->Drawable());
}

// Setters of one value, which answer the one before it and 0 for a context or value that does not exist.
static int SetMode(HDC context, int DrawingState::*mode, int value, int lowest, int highest) {
    // Both ends of the range are allowed. Each range passed in starts at 1, so the answer 0 cannot
    // be mistaken for a former value.
    if (!context || value < lowest || value > highest) {
        return 0;
    }
    return std::exchange(context->state.*mode, value);
}

int SetBkMode(HDC context, int mode) {
    return SetMode(context, &DrawingState::backgroundMode, mode, TRANSPARENT, OPAQUE);
}

int SetROP2(HDC context, int mode) {
    return SetMode(context, &DrawingState::mixMode, mode, R2_BLACK, R2_WHITE);
}

int SetPolyFillMode(HDC context, int mode) {
    return SetMode(context, &DrawingState::fillMode, mode, ALTERNATE, WINDING);
}

int SetStretchBltMode(HDC context, int mode) {
    return SetMode(context, &DrawingState::stretchMode, mode, BLACKONWHITE, HALFTONE);
}

int SetArcDirection(HDC context, int direction) {
    return SetMode(context, &DrawingState::arcDirection, direction, AD_COUNTERCLOCKWISE, AD_CLOCKWISE);
}

int SetGraphicsMode(HDC context, int mode) {
    return SetMode(context, &DrawingState::graphicsMode, mode, GM_COMPATIBLE, GM_ADVANCED);
}

int SetICMMode(HDC context, int mode) {
    // A query answers the mode itself. It has to come before SetMode, whose range includes
    // ICM_QUERY and would store it.
    if (context && mode == ICM_QUERY) {
        return context->state.colourManagement;
    }
    // Setting answers only success, so the former mode, which is at least 1, is reduced to true.
    return SetMode(context, &DrawingState::colourManagement, mode, ICM_OFF, ICM_DONE_OUTSIDEDC) != 0;
}

COLORREF SetBkColor(HDC context, COLORREF colour) {
    // Only the three colour bytes are kept, so a flag in the top byte of a COLORREF is lost.
    return context ? std::exchange(context->state.backgroundColour, colour & 0xFFFFFF) : CLR_INVALID;
}

COLORREF SetTextColor(HDC context, COLORREF colour) {
    return context ? std::exchange(context->state.textColour, colour & 0xFFFFFF) : CLR_INVALID;
}

static BOOL ExchangePoint(HDC context, QPoint& value, int x, int y, POINT* before) {
    if (before) {
        *before = {value.x(), value.y()};
    }
    value = QPoint(x, y);
    return context != nullptr;
}

BOOL SetBrushOrgEx(HDC context, int x, int y, POINT* before) {
    // The test for null comes first because the reference to the member must not be formed from a
    // null context. The other setters of points and extents do the same.
    return context && ExchangePoint(context, context->state.brushOrigin, x, y, before);
}

BOOL SetWindowOrgEx(HDC context, int x, int y, POINT* before) {
    return context && ExchangePoint(context, context->state.mapping.windowOrigin, x, y, before);
}

BOOL SetViewportOrgEx(HDC context, int x, int y, POINT* before) {
    return context && ExchangePoint(context, context->state.mapping.viewportOrigin, x, y, before);
}

int SetMapMode(HDC context, int mode) {
    if (!context || mode < MM_TEXT || mode > MM_ANISOTROPIC) {
        return 0;
    }
    CoordinateMapping& mapping = context->state.mapping;
    // Units an inch of the modes with a fixed unit; y grows upwards there.
    constexpr int kUnits[] = {0, 0, 254, 2540, 100, 1000, 1440, 254, 0};
    // The origins are kept in all modes. The last two modes allow extents of the caller's choice:
    // MM_ISOTROPIC starts with 254 units an inch, while MM_ANISOTROPIC has 0 in the table and
    // keeps the extents it finds.
    if (mode == MM_TEXT) {
        mapping.windowExtent = mapping.viewportExtent = QSize(1, 1);
    } else if (kUnits[mode] != 0) {
        // The window takes the units of an inch and the viewport its dots. In mode 4, 100 units
        // become 96 pixels on a screen, and the minus sign turns y upwards.
        mapping.windowExtent = QSize(kUnits[mode], kUnits[mode]);
        mapping.viewportExtent =
            QSize(GetDeviceCaps(context, LOGPIXELSX), -GetDeviceCaps(context, LOGPIXELSY));
    }
    return std::exchange(mapping.mode, mode);
}

static BOOL ExchangeExtent(CoordinateMapping& mapping, QSize& value, int width, int height, SIZE* before) {
    // The former extent is reported even if the mode or a zero then prevents the change.
    if (before) {
        *before = {value.width(), value.height()};
    }
    if (mapping.mode != MM_ISOTROPIC && mapping.mode != MM_ANISOTROPIC) {
        return TRUE; // the unit is fixed
    }
    // A zero in the window would be a divisor in ToDevice, and one in the viewport would leave a
    // mapping that DPtoLP cannot invert.
    if (width == 0 || height == 0) {
        return FALSE;
    }
    value = QSize(width, height);
    if (mapping.mode == MM_ISOTROPIC) { // both units become the smaller one
        const QSize window = mapping.windowExtent;
        QSize& viewport = mapping.viewportExtent;
        // Only the viewport is adjusted, even when the window was set. A window of 100 by 100 and
        // a viewport of 200 by 50 have scales 2 and 0.5, so the viewport's width becomes 0.5 * 100
        // = 50.
        const double across = std::abs(static_cast<double>(viewport.width()) / window.width());
        const double down = std::abs(static_cast<double>(viewport.height()) / window.height());
        const auto fitted = [](double size, int sign) {
            // Rounds, keeps the extent between 1 and the largest int, and gives back the sign, so
            // that a mirrored axis stays mirrored and no extent becomes zero.
            const int whole = static_cast<int>(std::clamp(size + 0.5, 1.0, 2147483647.0));
            return sign < 0 ? -whole : whole;
        };
        if (across > down) {
            viewport.setWidth(fitted(down * std::abs(static_cast<double>(window.width())), viewport.width()));
        } else if (down > across) {
            viewport.setHeight(
                fitted(across * std::abs(static_cast<double>(window.height())), viewport.height()));
        }
    }
    return TRUE;
}

BOOL SetWindowExtEx(HDC context, int width, int height, SIZE* before) {
    return context &&
           ExchangeExtent(context->state.mapping, context->state.mapping.windowExtent, width, height, before);
}

BOOL SetViewportExtEx(HDC context, int width, int height, SIZE* before) {
    return context && ExchangeExtent(context->state.mapping, context->state.mapping.viewportExtent, width,
                                     height, before);
}

// Only what can be turned back again, so that every point maps to a finite place.
static BOOL TakeWorld(PlatformDeviceContext& context, const QTransform& world) {
    // An infinite or undefined number in the matrix shows up in the determinant or the shifts. A
    // refused transform leaves the current one in place.
    const bool usable = std::isfinite(world.determinant()) && std::isfinite(world.dx()) &&
                        std::isfinite(world.dy()) && world.isInvertible();
    if (usable) {
        context.state.mapping.world = world;
    }
    return usable;
}

BOOL SetWorldTransform(HDC context, const XFORM* transform) {
    if (!context || !transform || context->state.graphicsMode != GM_ADVANCED) {
        return FALSE;
    }
    return TakeWorld(*context, QTransform(transform->eM11, transform->eM12, transform->eM21, transform->eM22,
                                          transform->eDx, transform->eDy));
}

BOOL ModifyWorldTransform(HDC context, const XFORM* transform, DWORD mode) {
    if (!context || context->state.graphicsMode != GM_ADVANCED) {
        return FALSE;
    }
    if (mode == MWT_IDENTITY) {
        return TakeWorld(*context, QTransform());
    }
    const QTransform before = context->state.mapping.world;
    // The mode is tested first, so an unknown one changes nothing. SetWorldTransform then checks
    // the caller's transform and stores it for a moment, from where it is read back as `change`.
    if ((mode != MWT_LEFTMULTIPLY && mode != MWT_RIGHTMULTIPLY) || !SetWorldTransform(context, transform)) {
        return FALSE;
    }
    const QTransform change = context->state.mapping.world;
    // The left factor acts first, so MWT_LEFTMULTIPLY applies the change before the existing
    // transform. Two usable transforms can still have an unusable product; then the old one is put
    // back, as `change` is in its place by now.
    return TakeWorld(*context, mode == MWT_LEFTMULTIPLY ? change * before : before * change) ||
           (TakeWorld(*context, before), FALSE);
}

static BOOL MapPoints(const QTransform& mapping, POINT* points, int count) {
    for (int i = 0; i < count; ++i) {
        // Points are replaced in place by whole numbers, so going there and back need not return
        // the same point when the scale is not 1.
        const QPoint mapped = PixelAt(mapping.map(QPointF(points[i].x, points[i].y)));
        points[i] = {mapped.x(), mapped.y()};
    }
    return TRUE;
}

BOOL LPtoDP(HDC context, POINT* points, int count) {
    return context && points && MapPoints(context->state.mapping.ToDevice(), points, count);
}

BOOL DPtoLP(HDC context, POINT* points, int count) {
    // Inverting relies on TakeWorld and ExchangeExtent having kept out world transforms and
    // extents that cannot be undone.
    return context && points && MapPoints(context->state.mapping.ToDevice().inverted(), points, count);
}
