// Private: what tools share that follow the pointer over the picture. A tool that drags out a box does this:
//
//     press:    drag_.Begin(site, point);
//     move:     drag_.Follow(site, point), drag_.Show(site, Box(site, point));
//     release:  const RECT inPicture = drag_.End(site, Box(site, point));   // then its work, then a redraw
//     cancel:   drag_.Cancel(site);
//
// where its own Box constrains what CornersInPicture gives, before or after SnappedToView.
#pragma once

#include "tools/base/site.h"

#include <optional>

namespace tools {

using viewpane::BoxOf;

// The right and the lower edge count as inside.
POINT ClampedToPicture(const Site& site, POINT inPicture);

inline POINT PicturePointAt(const Site& site, POINT inView) {
    return ClampedToPicture(site, site.ToPicture(inView));
}

// The first pixel of the view that shows this one of the picture.
POINT PictureToViewCeil(const Site& site, POINT inPicture);

// Scrolls after a pointer that has left the view and answers how far. With an answer, even of zeros, the view
// was redrawn and all outlines are gone.
std::optional<POINT> AutoScrollToPoint(const Site& site, POINT pointer);

bool IsShiftHeld();

// Where a drag began and where it is.
struct DragCorners {
    POINT start, end;

    DragCorners SnappedToView(const Site& site) const {
        return {PictureToViewCeil(site, start), PictureToViewCeil(site, end)};
    }
    // A centred box has the start in its middle.
    RECT Box(bool isCentred) const {
        return BoxOf(isCentred ? POINT{2 * start.x - end.x, 2 * start.y - end.y} : start, end);
    }
    // The end moves to these distances from the start, on the sides where it is.
    void SetExtent(int32_t width, int32_t height) {
        end = {start.x + (end.x < start.x ? -width : width), start.y + (end.y < start.y ? -height : height)};
    }
    SIZE Extent() const { return {std::abs(end.x - start.x), std::abs(end.y - start.y)}; }

    void DrawLine(HDC context) const;
};

// A rectangle with corners of this ellipse, or an ellipse.
struct BoxFigure {
    bool isEllipse = false;
    SIZE corner = {};

    void Draw(HDC context, const RECT& box) const;
};

// A drag with a dotted outline. Points and boxes are those of the view, unless noted.
class BoxDrag {
public:
    bool IsRunning() const { return isRunning_; }
    POINT Start() const { return start_; }

    // Takes the capture.
    void Begin(const Site& site, POINT start, const BoxFigure& figure = {});

    // Scrolls when the pointer is outside; the start stays on its spot of the picture.
    void Follow(const Site& site, POINT pointer);

    // Both within the picture, and so is the whole of a centred box.
    DragCorners CornersInPicture(const Site& site, POINT pointer, bool isCentred) const;

    // In place of the outline before.
    void Show(const Site& site, const RECT& box);

    // Takes the outline away and gives the capture back. Answers the box within the picture, in its pixels.
    RECT End(const Site& site, const RECT& box);
    void Cancel(const Site& site);

private:
    bool isRunning_ = false;
    POINT start_ = {};
    BoxFigure figure_;
    RECT shown_ = {};
};

// Tells the second press of a double click. The press after it is a first one again.
class DoubleClickWatch {
public:
    bool IsDoubleClick(POINT press);

    DWORD time = 0; // of the last press, in milliseconds

private:
    std::optional<POINT> last_;
};

// The control that a tool was given with its parameters.
class GivenControl {
public:
    GivenControl() = default;
    GivenControl(const GivenControl& other) { link_ = static_cast<ZelObject>(other.link_); }

    // False when it shows no picture.
    bool Set(ZelObject control) {
        link_ = control;
        return static_cast<bool>(Get());
    }
    Site Get() const { return Site::OfControl(link_); }

private:
    ElementLink link_;
};

} // namespace tools
