// Private: what stands behind the handles of pens, brushes, fonts, bitmaps, regions and
// palettes. A handle is a number in a table, so a stale one is refused. What a context has selected lives as
// long as it needs.
#pragma once

#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/text_drawing.h"
#include "platform/locks.h"

#include <QImage>
#include <QRegion>

#include <cstdlib>
#include <functional>
#include <memory>
#include <vector>

// Pixels that device contexts draw into: a bitmap, or the picture of a window.
struct DrawingSurface {
    // Held while pixels are drawn, read, or the picture is replaced. Contexts take it themselves.
    RecursiveMutex lock;
    // Format_RGB32 for windows. Bitmaps also use Format_BGR888, Format_Indexed8 and Format_Mono. Never keep a
    // copy of it: the next painter would then write elsewhere.
    QImage image GUARDED_BY(lock);
    // The same for somebody who has the surface to himself, such as its maker.
    QImage& Unshared() NOT_FOLLOWED { return image; }
    // The last row in memory is the top one.
    bool bottomUp = false;
    // Called after something was drawn, without the lock and on the thread that drew, with the pixels that
    // may have changed.
    std::function<void(const QRect&)> drawn;
};

struct DrawingObject {
    virtual ~DrawingObject() = default;
};

struct PenObject : DrawingObject {
    int style = PS_SOLID;
    double width = 0; // logical units
    COLORREF colour = 0;
    // As a recorded pen may ask: how wide lines end and meet, and that they are dashed although wide.
    Qt::PenCapStyle cap = Qt::RoundCap;
    Qt::PenJoinStyle join = Qt::RoundJoin;
    bool dashedWhenWide = false;
};

struct BitmapObject : DrawingObject {
    std::shared_ptr<DrawingSurface> surface = std::make_shared<DrawingSurface>();
    std::unique_ptr<uint8_t, void (*)(void*)> memory{nullptr, std::free}; // the rows
    bool isSection = false; // the program knows the address of the rows
};

struct BrushObject : DrawingObject {
    enum Kind { None, Solid, Hatched, Pattern };
    Kind kind = Solid;
    COLORREF colour = 0;
    int hatch = 0;
    std::shared_ptr<BitmapObject> pattern;
};

struct FontObject : DrawingObject {
    LOGFONTW record{};
};

struct RegionObject : DrawingObject {
    QRegion pixels;
};

struct PaletteObject : DrawingObject {
    std::vector<COLORREF> colours;
};

HGDIOBJ KeepDrawingObject(std::shared_ptr<DrawingObject> object);
std::shared_ptr<DrawingObject> FindDrawingObject(HGDIOBJ handle);

// Null when the handle names no living object of that kind.
template <class Kind>
std::shared_ptr<Kind> Find(HGDIOBJ handle) {
    return std::dynamic_pointer_cast<Kind>(FindDrawingObject(handle));
}

std::shared_ptr<FontObject> MakeFont(const LOGFONTW& record);
// The bitmap that a new memory context holds until a real one is selected.
HBITMAP PlaceholderBitmap();
RECT ToRecord(const QRect& box);
HRGN MakeRegion(const QRegion& pixels);
// Answers the kind of the region, such as SIMPLEREGION.
int RegionKind(const QRegion& pixels);
// A brush handle, or the index of a system colour plus 1.
std::shared_ptr<BrushObject> FindBrush(HBRUSH handle);
