// The marquee: rectangles and ellipses, dragged out or placed by a click; also all, nothing and the inverse.
#include "platform/numbers.h"
#include "tools/base/tool_class.h"
#include "tools/select/selection_change.h"
#include "tools/select/shape_masks.h"

namespace tools {
namespace {

// Turns a press, a drag or a command into a box, draws the shape of MarqueeParams in it as a mask,
// and combines that with the selection through ApplySelectionShape. Press either places a box of
// fixed size at once or begins a BoxDrag; Move then keeps the moving corner in current_, and
// Release applies the box made from it. Box and Move both limit the corner through KeepRatio.
// RunCommand goes a shorter way, with the whole picture or an empty box, and needs no tool.
BoxFigure FigureOf(const MarqueeParams& params, ZoomFactor zoom = {1, 1}) {
    using enum MarqueeShape;
    const auto zoomed = [&](double length) { return ToInt(length * zoom.numerator / zoom.denominator); };
    if (params.shape == kRounded)
        return {.corner = {zoomed(params.cornerWidth), zoomed(params.cornerHeight)}};
    return {.isEllipse = params.shape == kEllipse || params.shape == kCircle};
}

void ApplySelectionShape(const Site& site, const RECT& box, const MarqueeParams& params) {
    // The test relies on kRectangle and kRounded being the first and last of the shapes. An
    // unknown shape has no mask, but ChangeSelection is called all the same.
    const bool isKnown = params.shape >= MarqueeShape::kRectangle && params.shape <= MarqueeShape::kRounded;
    ChangeSelection(site, isKnown ? CreateFigureMask(box, FigureOf(params)) : nullptr, params.mode,
                    kClassMarqueeSelectTool);
}

void RunCommand(const Site& site, SelectCommand command) {
    using enum SelectCommand;
    if (!site || command < kAll || command > kNone)
        return;
    // Inverting takes the old selection out of a box as large as the picture; the other commands
    // replace it, kNone with an empty box.
    const auto mode =
        command == kInvert ? SelectCombineMode::kSubtractFromShape : SelectCombineMode::kReplace;
    ApplySelectionShape(site, command == kNone ? RECT{} : site.PictureRect(), {.mode = mode});
    site.Redraw();
}

// Moved into the picture, and cut only when it is the larger one.
RECT FixedBoxAt(POINT press, SIZE picture, const MarqueeParams& params) {
    if (params.isCentred)
        press = {press.x - params.width / 2, press.y - params.height / 2};
    // Cut before the clamp, whose upper limit would otherwise fall below 0. A box 100 wide, not
    // centred and pressed at x = 600 in a picture 640 wide, starts at 540.
    const SIZE size = {std::min(params.width, picture.cx), std::min(params.height, picture.cy)};
    return RectAt(
        {std::clamp(press.x, 0, picture.cx - size.cx), std::clamp(press.y, 0, picture.cy - size.cy)}, size);
}

// Cuts the side that is too long.
void KeepRatio(DragCorners& corners, int64_t width, int64_t height) {
    // An extent of 100 by 90 at 4 to 3 compares 90 * 4 = 360 with 100 * 3 = 300, so the height
    // becomes 3 * 100 / 4 = 75. The 64-bit sides keep the products from overflowing.
    const SIZE extent = corners.Extent();
    if (width < 1 || height < 1)
        corners.SetExtent(0, 0);
    else if (extent.cy * width < extent.cx * height)
        corners.SetExtent(static_cast<int32_t>(width * extent.cy / height), extent.cy);
    else
        corners.SetExtent(extent.cx, static_cast<int32_t>(height * extent.cx / width));
}

class MarqueeSelectTool : public ToolClass<MarqueeSelectTool, kClassMarqueeSelectTool> {
public:
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolSetParams:
            return SetParams(call.A(kToolSetParams), ParamsOf<MarqueeParams>(call));
        case kToolPointerDown:
            return Press(PointerOf(call));
        case kToolPointerMove:
            Move(control_.Get(), PointerOf(call));
            return 1;
        case kToolPointerUp:
            return Release(control_.Get(), PointerOf(call));
        case kToolCancel:
            drag_.Cancel(control_.Get());
            control_.Set(nullptr);
            break;
        case kMarqueeCommand:
            RunCommand(Site::OfControl(call.A(kMarqueeCommand)), call.B(kMarqueeCommand));
            break;
        }
        return call.Base();
    }

private:
    bool SetParams(ZelObject control, const MarqueeParams* params) {
        if (control && params)
            params_ = *params;
        return control_.Set(control) && params;
    }

    bool Press(POINT press) {
        hasSeenShiftUp_ = false;
        if (!control_.Set(ControlOf(self)))
            return false;
        const Site site = control_.Get();
        // No drag begins here, so Release finds none running and has nothing more to apply.
        if (params_.hasFixedSize) {
            if (params_.width < 1 || params_.height < 1)
                return false;
            TakeCapture(site.control);
            ApplySelectionShape(site, FixedBoxAt(site.ToPicture(press), site.PictureSize(), params_),
                                params_);
            return true;
        }
        const RECT shown = site.ToView(site.PictureRect());
        // A press beside the picture starts the drag on its nearest border.
        current_ = {std::clamp(press.x, shown.left, shown.right),
                    std::clamp(press.y, shown.top, shown.bottom)};
        drag_.Begin(site, current_, FigureOf(params_, viewpane::ZoomOf(site.control)));
        return true;
    }

    void Move(const Site& site, POINT pointer) {
        // Noted on each move: with shiftNeedsRelease, a Shift that is held since the press does
        // nothing until it has been let go once.
        hasSeenShiftUp_ |= !IsShiftHeld();
        if (!site || !drag_.IsRunning())
            return;
        drag_.Follow(site, pointer);
        DragCorners corners = {drag_.Start(), pointer};
        if (params_.shiftMakesSquare && IsShiftHeld() && (hasSeenShiftUp_ || !params_.shiftNeedsRelease))
            KeepRatio(corners, 1, 1);
        current_ = corners.end;
        drag_.Show(site, Box(site));
    }

    bool Release(const Site& site, POINT pointer) {
        control_.Set(nullptr);
        if (!site) {
            drag_.Cancel(site);
            return false;
        }
        if (drag_.IsRunning()) {
            // With Shift held the corner from the last Move stays, as the raw pointer would undo
            // its square.
            if (!IsShiftHeld())
                current_ = pointer;
            ApplySelectionShape(site, drag_.End(site, Box(site)), params_);
        }
        GiveCaptureBack(site.control);
        site.Redraw();
        return true;
    }

    // In the view.
    RECT Box(const Site& site) const {
        // The ratio comes after the snapping. A square or circle goes by 1 to 1 even when
        // keepsRatio is set.
        DragCorners corners = drag_.CornersInPicture(site, current_, params_.isCentred).SnappedToView(site);
        if (params_.shape == MarqueeShape::kSquare || params_.shape == MarqueeShape::kCircle)
            KeepRatio(corners, 1, 1);
        else if (params_.keepsRatio)
            KeepRatio(corners, params_.width, params_.height);
        return corners.Box(params_.isCentred);
    }

    MarqueeParams params_;
    GivenControl control_;
    NotCopied<BoxDrag> drag_;
    // The moving corner, in the view.
    POINT current_ = {};
    bool hasSeenShiftUp_ = false;
};

const ModuleClasses<MarqueeSelectTool> classes;

} // namespace
} // namespace tools
