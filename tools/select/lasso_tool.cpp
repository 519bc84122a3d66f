// The lasso that clings to edges: the outline is fixed up to its last anchor, and from there a live wire
// follows the pointer.
#include "platform/system/clock.h"
#include "tools/base/tool_class.h"
#include "tools/base/xor_drawing.h"
#include "tools/select/live_wire.h"
#include "tools/select/selection_change.h"
#include "tools/select/shape_masks.h"

namespace tools {
namespace {

constexpr DWORD kAnchorInterval = 100; // milliseconds after a press or an automatic anchor before the next
constexpr int32_t kMarkerRadius = 2;
constexpr COLORREF kMarkerColor = RGB(0x33, 0x00, 0xFF);

// Points of the picture on the view.
class LassoDrawing {
public:
    explicit LassoDrawing(const Site& site) : site_(site) {
        // What a trip through whole picture pixels and back loses at the origin is added to each
        // point drawn later.
        const POINT origin = viewpane::OriginOf(site.control), rounded = site.ToView(site.ToPicture(origin));
        nudge_ = {origin.x - rounded.x, origin.y - rounded.y};
    }

    // Drawing it again takes it away.
    void Invert(std::span<const POINT> path) const {
        const XorDrawing context(site_.control, PS_SOLID, kWhite);
        for (size_t i = 0; context && i < path.size(); i++) {
            const POINT point = InView(path[i]);
            // LineTo leaves out its end point, so the joints of a path are not inverted twice. A
            // line to a negative coordinate is skipped, but the position still moves there for the
            // next one.
            if (i > 0 && point.x >= 0 && point.y >= 0)
                LineTo(context, point.x, point.y);
            MoveToEx(context, point.x, point.y, nullptr);
        }
    }

    void Mark(POINT anchor) const {
        const RECT box = Inflated(RectAt(InView(anchor), {}), kMarkerRadius, kMarkerRadius);
        // A marker that does not fit wholly into the view is left out.
        if (!AreEqual(Intersect(box, viewpane::ViewRectOf(site_.control)), box))
            return;
        const XorDrawing context(site_.control, PS_SOLID, kMarkerColor);
        // Markers are painted over and not inverted, so marking again does not remove them; that
        // takes a redraw.
        SetROP2(context, R2_COPYPEN);
        Ellipse(context, box.left, box.top, box.right, box.bottom);
    }

private:
    POINT InView(POINT point) const {
        point = site_.ToView(point);
        return {point.x + nudge_.x, point.y + nudge_.y};
    }

    const Site site_;
    POINT nudge_;
};

// A press fixes the wire and sets an anchor, a move replaces the wire, a right press goes back,
// and a double click closes the outline and changes the selection. While an outline is open, both
// it and the wire are on the view, so a change to either must be drawn too or followed by a
// redraw.
class LassoTool : public ToolClass<LassoTool, kClassLassoTool> {
public:
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolSetParams:
            return SetParams(call.A(kToolSetParams), ParamsOf<OutlineParams>(call));
        case kToolPointerDown:
            // Asked on every press, since this also records the time that Move waits on.
            if (clicks_.IsDoubleClick(PointerOf(call)))
                return Finish(control_.Get());
            return Press(control_.Get(), PointerOf(call));
        case kToolPointerMove:
            return !IsActive() || Move(control_.Get(), PointerOf(call));
        case kToolRightDown:
            if (IsActive())
                GoBack(control_.Get(), PointerOf(call));
            return 1;
        case kToolCancel:
            Reset(control_.Get());
            break;
        }
        return call.Base();
    }

private:
    bool IsActive() const { return !outline_.empty(); }

    bool SetParams(ZelObject control, const OutlineParams* params) {
        if (params)
            params_ = *params;
        return params && control_.Set(control) && Send(control, kImageControlGetContext);
    }

    bool Press(const Site& site, POINT pointer) {
        if (!site || !site.IsGreyOrColor())
            return false;
        // Without a wire there is nothing to fix, and a further anchor would only repeat the last.
        if (IsActive() && wire_.empty())
            return true;
        TakeCapture(site.control);
        // The wire must join the outline before the new anchor, or the points would be out of
        // order.
        Fix(wire_.size());
        AddAnchor(site, PicturePointAt(site, pointer));
        return true;
    }

    bool Move(const Site& site, POINT pointer) {
        if (!site)
            return false;
        EdgeMap edges(site);
        Path wire = FindEdgePath(edges, outline_.back(), PicturePointAt(site, pointer));
        // When no path is found, the wire before stays, both on the view and in wire_.
        if (wire.empty())
            return true;
        // Has to happen before scrolling, while the wire still lies where it was drawn.
        LassoDrawing(site).Invert(std::exchange(wire_, {}));
        if (AutoScrollToPoint(site, pointer))
            DrawOutline(site);
        wire_ = std::move(wire);
        LassoDrawing(site).Invert(wire_);

        const DWORD now = GetTickCount();
        if (now - clicks_.time < kAnchorInterval)
            return true;
        if (const std::optional<size_t> corner = ChooseAutoAnchor(edges, wire_)) {
            clicks_.time = now;
            // After this the wire begins with the corner itself, which becomes the anchor, so the
            // index must leave at least one point. The fixed part stays on the view, and the next
            // move removes just the rest.
            Fix(*corner);
            AddAnchor(site, wire_.front());
        }
        return true;
    }

    // To the nearest anchor before the last.
    void GoBack(const Site& site, POINT pointer) {
        const POINT point = site.ToPicture(pointer);
        // The latest anchor is left out so that each step goes back, but a single one stays, which
        // keeps the outline from becoming empty.
        const auto last = anchors_.size() > 1 ? anchors_.end() - 1 : anchors_.end();
        const auto nearest = std::ranges::min_element(anchors_.begin(), last, {}, [&](size_t anchor) {
            return SquaredDistance(outline_[anchor], point);
        });
        anchors_.erase(nearest + 1, anchors_.end());
        // With anchors at 0, 40 and 75 and the nearest at 40, the outline keeps 41 points and ends
        // with that anchor.
        outline_.resize(anchors_.back() + 1);
        wire_.clear();
        site.Redraw();
        DrawOutline(site);
    }

    bool Finish(const Site& site) {
        if (!IsActive() || !site)
            return false;
        Fix(wire_.size());
        EdgeMap edges(site);
        // Searched from the first point to the last and added in reverse, so that the outline runs
        // on from its end to its beginning.
        const Path closing = FindEdgePath(edges, outline_.front(), outline_.back());
        outline_.insert(outline_.end(), closing.rbegin(), closing.rend());
        // Hosts know the steps of both lassos by one class.
        ChangeSelection(site, PointsToMaskLayer(outline_), params_.mode, kClassPolygonLassoTool);
        Reset(site);
        return true;
    }

    void Reset(const Site& site) {
        control_.Set(nullptr);
        anchors_.clear();
        wire_.clear();
        // An empty outline means that no press took the capture and nothing was drawn, so there is
        // nothing to undo.
        if (std::exchange(outline_, {}).empty())
            return;
        GiveCaptureBack(site.control);
        site.Redraw();
    }

    // So many points of the wire become the outline's.
    void Fix(size_t count) {
        const auto end = wire_.begin() + static_cast<ptrdiff_t>(count);
        outline_.insert(outline_.end(), wire_.begin(), end);
        wire_.erase(wire_.begin(), end);
    }

    void AddAnchor(const Site& site, POINT point) {
        outline_.push_back(point);
        anchors_.push_back(outline_.size() - 1);
        LassoDrawing(site).Mark(point);
    }

    void DrawOutline(const Site& site) const {
        const LassoDrawing drawing(site);
        drawing.Invert(outline_);
        for (size_t anchor : anchors_)
            drawing.Mark(outline_[anchor]);
    }

    OutlineParams params_;
    GivenControl control_;
    DoubleClickWatch clicks_;     // its time is also that of the last automatic anchor
    Path outline_;                // in the picture; it begins and ends with an anchor
    std::vector<size_t> anchors_; // indices into it
    // Follows the last anchor and is on the view, but not yet part of the outline.
    Path wire_;
};

const ModuleClasses<LassoTool> classes;

} // namespace
} // namespace tools
