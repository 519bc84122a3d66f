// Private: the struct behind HDC, for the services that make contexts of their own.
//
// A window keeps one DrawingSurface for its life and replaces the image in it, under its lock, when the size
// changes. GetDC and BeginPaint answer `new PlatformDeviceContext(surface)`, with `visible` set as needed;
// ReleaseDC and EndPaint delete it. A context may be used on any thread, by one thread at a time.
#pragma once

#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_object_private.h"
#include "platform/drawing/regions.h"
#include "platform/drawing/shapes.h"

#include <QFont>
#include <QPainterPath>
#include <QPoint>
#include <QTransform>

#include <optional>

template <class Kind>
struct Selected {
    HGDIOBJ handle = nullptr;
    std::shared_ptr<Kind> object;
};

// From logical units to device pixels: world transform, then window to viewport, then `outer`.
struct CoordinateMapping {
    int mode = MM_TEXT;
    QPoint windowOrigin, viewportOrigin;
    QSize windowExtent{1, 1}, viewportExtent{1, 1};
    QTransform world;
    QTransform outer; // where a metafile is played into

    QTransform ToDevice() const;
};

// Everything that SaveDC keeps.
struct DrawingState {
    std::optional<QRegion> clip; // selected by the caller, in device pixels
    CoordinateMapping mapping;
    int graphicsMode = GM_COMPATIBLE;

    Selected<PenObject> pen;
    Selected<BrushObject> brush;
    Selected<FontObject> font;
    Selected<BitmapObject> bitmap;
    Selected<PaletteObject> palette;

    COLORREF textColour = 0x000000;
    COLORREF backgroundColour = 0xFFFFFF;
    int backgroundMode = OPAQUE;
    int mixMode = R2_COPYPEN;
    int fillMode = ALTERNATE;
    int arcDirection = AD_COUNTERCLOCKWISE;
    int stretchMode = BLACKONWHITE;
    int colourManagement = ICM_OFF;
    UINT textAlignment = 0;
    double miterLimit = 10;
    QPoint brushOrigin;   // device pixels
    QPointF currentPoint; // logical units
};

// What a context prints on.
struct OutputDevice {
    virtual ~OutputDevice() = default;
    virtual int Capability(int index) const = 0; // as GetDeviceCaps
};

struct PlatformDeviceContext {
    explicit PlatformDeviceContext(std::shared_ptr<DrawingSurface> drawnOn);

    std::shared_ptr<DrawingSurface> surface; // never null
    QPoint origin;                           // where device pixel (0, 0) lies in the surface's picture
    std::optional<QRegion> visible; // all that may be drawn on, in device pixels; none: the whole picture
    HWND window = nullptr;          // whose context it is, for the services of windows
    std::unique_ptr<OutputDevice> device; // none: the screen

    bool hardEdges = false; // text without smoothing, whatever its font asks for

    DrawingState state;
    std::vector<DrawingState> saved;

    // The selected font as it was last used: making it anew costs more than a short text.
    struct {
        std::shared_ptr<FontObject> object;
        QSizeF scale;
        QFont font;
    } readyFont;

    std::optional<QPainterPath> path; // device pixels
    bool collectingPath = false;

    // What can be drawn on now, in device pixels: the picture, cut to `visible` and to the clip.
    QRegion Drawable() const;
};
