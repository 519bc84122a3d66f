// The two tools whose outline is straight from click to click, and freehand while the button is held.
#include "tools/base/tool_class.h"
#include "tools/base/xor_drawing.h"
#include "tools/select/selection_change.h"
#include "tools/select/shape_masks.h"

namespace tools {
namespace {

// Collects the corners of a polygon from presses and held moves, draws them as they come, and
// makes them a selection on a double click. PolygonTool checks the calls and holds the control and
// params, while PolygonOutline keeps the points and what is drawn of them. A press adds a corner,
// moves with the button down add freehand points, and a release starts the rubber band, which goes
// on until the next press. SetParams has to come first, because Press relies on its control. Close
// makes the mask, and Reset clears the outline.
constexpr COLORREF kBlack = 0;

// An outline while it is drawn, and what the view shows of it. Pointers are in the view.
class PolygonOutline {
public:
    bool IsActive() const { return !points_.empty(); }
    const std::vector<POINT>& Points() const { return points_; }

    // The rubber band stays as the edge to the new corner.
    void Press(const Site& site, POINT pointer) {
        TakeCapture(site.control);
        if (isFollowing_)
            ShowRubberBand(site, pointer);
        Append(site, pointer, false);
        isFollowing_ = false;
        // The band is forgotten, not drawn again: in XOR a second drawing would remove it.
        rubberBand_.reset();
    }

    void Move(const Site& site, POINT pointer) {
        if (AutoScrollToPoint(site, pointer)) {
            // After a scroll the old band is no longer where it was drawn, and drawing it again
            // would add a line instead of removing one.
            rubberBand_.reset();
            DrawWhole(site);
        }
        if (isFollowing_)
            ShowRubberBand(site, pointer);
        else
            DrawTo(site, pointer, true);
    }

    void Release(const Site& site, const POINT* lastPoint) {
        if (isFollowing_)
            return;
        if (lastPoint)
            DrawTo(site, *lastPoint, false);
        isFollowing_ = true;
    }

private:
    void Append(const Site& site, POINT pointer, bool isDragged) {
        isDragged_.push_back(isDragged);
        points_.push_back(PicturePointAt(site, pointer));
    }

    DragCorners LineFromLast(const Site& site, POINT pointer) const {
        // Through the picture and back, so the line ends where the stored point is shown.
        return {site.ToView(points_.back()), site.ToView(PicturePointAt(site, pointer))};
    }

    void DrawTo(const Site& site, POINT pointer, bool isDragged) {
        // Before Append, which makes the pointer the last point.
        LineFromLast(site, pointer).DrawLine(XorDrawing(site.control, PS_SOLID, kWhite));
        Append(site, pointer, isDragged);
    }

    void ShowRubberBand(const Site& site, POINT pointer) {
        // One pen for both lines, because the old band only vanishes when it is drawn again in the
        // same way.
        const XorDrawing dotted(site.control, PS_DOT, kBlack);
        if (rubberBand_)
            rubberBand_->DrawLine(dotted);
        rubberBand_.emplace(LineFromLast(site, pointer)).DrawLine(dotted);
    }

    void DrawWhole(const Site& site) const {
        // One pen for each pass, chosen by the flag of the point where a line ends.
        for (const bool isDragged : {false, true}) {
            const XorDrawing dotted(site.control, PS_DOT, isDragged ? kWhite : kBlack);
            for (size_t i = 1; i < points_.size(); i++)
                if (isDragged_[i] == isDragged)
                    DragCorners{site.ToView(points_[i - 1]), site.ToView(points_[i])}.DrawLine(dotted);
        }
    }

    std::vector<POINT> points_;   // in the picture
    std::vector<bool> isDragged_; // for each of them
    bool isFollowing_ = false;    // the button is up, and a rubber band follows the pointer
    std::optional<DragCorners> rubberBand_;
};

// Both tools share this code, and id settles the differences: the shape tool also closes on
// kToolDoubleClick, adds no point on release, refuses params during an outline and lets go of its
// control afterwards.
template <uint32_t id>
class PolygonTool : public ToolClass<PolygonTool<id>, id> {
public:
    Word Answer(const Call& call) {
        // Read once for the press, the move and the release; it may be null.
        const POINT* pointer = call.B(kToolPointerDown);
        switch (call.message) {
        case kToolSetParams:
            return SetParams(call.A(kToolSetParams), ParamsOf<OutlineParams>(call));
        case kToolPointerDown:
            return pointer && (clicks_.IsDoubleClick(*pointer) ? Close() : Press(*pointer));
        case kToolDoubleClick:
            return kIsShapeTool ? Word(Close()) : call.Base();
        case kToolPointerMove:
            if (!pointer || !IsDrawing())
                return 0;
            outline_.Move(control_.Get(), *pointer);
            return 1;
        case kToolPointerUp:
            if (!IsDrawing())
                return 0;
            outline_.Release(control_.Get(), kIsShapeTool ? nullptr : pointer);
            return 1;
        case kToolCancel:
            Reset();
            break;
        }
        return call.Base();
    }

private:
    static constexpr bool kIsShapeTool = id == kClassShapeSelectTool;

    bool IsDrawing() const { return outline_.IsActive() && control_.Get(); }

    bool SetParams(ZelObject control, const OutlineParams* params) {
        if (!params || (kIsShapeTool && outline_.IsActive()))
            return false;
        params_ = *params;
        return control_.Set(control);
    }

    bool Press(POINT pointer) {
        const Site site = control_.Get();
        if (site)
            outline_.Press(site, pointer);
        return static_cast<bool>(site);
    }

    bool Close() {
        // Asked before Reset, which empties the outline.
        const bool isDrawing = IsDrawing();
        if (isDrawing && kIsShapeTool)
            ChangeSelection(control_.Get(), OutlineToMaskLayer(outline_.Points()), params_.mode,
                            kClassMarqueeSelectTool);
        else if (isDrawing)
            ChangeSelection(control_.Get(), PointsToMaskLayer(outline_.Points()), params_.mode, id);
        Reset();
        return isDrawing;
    }

    void Reset() {
        // Fetched before the control is cleared, for the capture and the redraw below.
        const Site site = control_.Get();
        if (kIsShapeTool)
            control_.Set(nullptr);
        if (!std::exchange(outline_, {}).IsActive())
            return;
        GiveCaptureBack(site.control);
        site.Redraw();
    }

    OutlineParams params_;
    GivenControl control_;
    DoubleClickWatch clicks_;
    PolygonOutline outline_;
};

const ModuleClasses<PolygonTool<kClassPolygonLassoTool>, PolygonTool<kClassShapeSelectTool>> classes;

} // namespace
} // namespace tools
