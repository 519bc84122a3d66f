// The tool that drags out a gradient.
#include "platform/numbers.h"
#include "tools/base/tool_class.h"
#include "tools/base/xor_drawing.h"
#include "tools/gradients/gradient_fill.h"
#include "tools/select/dragging.h"

#include <cmath>

namespace tools {
namespace {

bool HasEqualSides(GradientType type) {
    return type == GradientType::kCircle || type == GradientType::kSquare;
}

// Drawn by XOR, so a second call with the same type and corners removes the outline. The corners
// come by value and can be evened out here while the caller keeps those it needs for erasing.
void DrawGradientPreview(const Site& site, GradientType type, DragCorners drag) {
    const XorDrawing context(site.control, PS_SOLID, kWhite);
    if (type == GradientType::kLinear)
        return drag.DrawLine(context);
    if (const SIZE extent = drag.Extent(); HasEqualSides(type))
        drag.SetExtent(std::min(extent.cx, extent.cy), std::min(extent.cx, extent.cy));
    const RECT box = drag.Box(true);
    const bool isRound = type == GradientType::kCircle || type == GradientType::kEllipse;
    (isRound ? Ellipse : Rectangle)(context, box.left, box.top, box.right, box.bottom);
}

DragCorners FittedToType(GradientType type, DragCorners drag) {
    constexpr double kCircleAngle = 1.3089969166666666; // 75 degrees
    const SIZE extent = drag.Extent();
    // Only unequal sides are changed. A circle dragged 30 by 40 gets 0.966 * 30 = 28.98, cut to
    // 28, while one dragged 30 by 30 keeps 30. A square takes the shorter side as it is.
    if (HasEqualSides(type) && extent.cx != extent.cy) {
        const int32_t shorter = std::min(extent.cx, extent.cy);
        const int32_t side =
            type == GradientType::kCircle ? ToInt(std::sin(kCircleAngle) * shorter) : shorter;
        drag.SetExtent(side, side);
    }
    return drag;
}

// With a selection, the current layer gets a floating layer of it, unless it has one.
bool PrepareGradientTarget(const Site& site, PictureEdit& edit) {
    const int32_t index = site.CurrentIndex();
    const bool hasFloat = zelFindLayerWithFloat(site.picture) == index;
    // Without a selection the gradient covers the whole layer, so a float on it is merged first.
    // One on another layer stays.
    if (!site.Selection())
        return !hasFloat || edit.MergeFloat();
    // A float on another layer has to be merged before this layer can get its own.
    return hasFloat || (edit.MergeFloat() && edit.LiftSelection(index));
}

bool PaintGradient(const Site& site, const GradientStyle& style, DragCorners drag) {
    // Read from the layer itself, also when its float is what gets painted.
    const bool keepsCoverage = PropertyOf(site.CurrentLayer(), kLayerCoverageLock);
    PictureEdit edit(site);
    if (!site.CurrentLayer() || !PrepareGradientTarget(site, edit))
        return false;
    ZelLayer* floating = zelLayerGetFloat(site.CurrentLayer(), nullptr);
    LooseLayer target = CopyForPainting(floating ? floating : site.CurrentLayer(), site.picture, !floating);
    // Converted only now, because the points are relative to the target, whose origin can differ
    // from the current layer's once it has grown. Sides are evened out after this, in layer pixels
    // and not in those of a zoomed view.
    for (POINT* point : {&drag.start, &drag.end})
        zelVPtoLP(site.view, target, point, 1);
    drag = FittedToType(style.type, drag);

    const auto fill = GradientFill::Begin(style, drag.start, drag.end);
    // Returning before Record leaves no step behind, and only the copy has been painted so far.
    if (!fill || !fill->Render(target, site.Selection(), keepsCoverage))
        return false;
    const int32_t index = site.CurrentIndex();
    floating ? edit.ReplaceFloat(index, std::move(target)) : edit.ReplaceLayer(index, std::move(target));
    // Comes after the replacement, so that preparing the target and painting it make a single
    // step.
    edit.Record(kClassGradientTool);
    site.Redraw();
    return true;
}

// Holds a drag from press to release or cancel; outside that time drag_ is empty, and moves and
// releases answer false. Each move replaces the outline, the release paints, and a cancel only
// tidies up. Corners stay in view coordinates until the painting converts them.
class GradientTool : public ToolClass<GradientTool, kClassGradientTool> {
public:
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolSetParams:
            return SetParams(call.A(kToolSetParams), ParamsOf<GradientParams>(call));
        case kToolPointerDown:
            return Press(control_.Get(), PointerOf(call));
        case kToolPointerMove:
            return Move(control_.Get(), PointerOf(call));
        case kToolPointerUp:
            return Release(control_.Get(), PointerOf(call));
        case kToolCancel:
            Cancel(control_.Get());
        }
        return call.Base();
    }

private:
    struct Drag {
        DragCorners corners;
        std::optional<GradientType> shown; // as which outline
    };

    bool SetParams(ZelObject control, const GradientParams* params) {
        // Missing parameters also clear the control, and the early return keeps them from being
        // read below.
        const bool isUsable = params && Send(control, kImageControlGetContext);
        if (!control_.Set(isUsable ? control : nullptr))
            return false;
        style_ = GradientStyle(*params);
        return true;
    }

    bool Press(const Site& site, POINT point) {
        if (!site || !site.Accepts(site.IsGreyOrColor()))
            return false;
        // A drag that never saw its release may still have an outline on the window, and it can be
        // erased only while its corners are known.
        EraseOutline(site);
        TakeCapture(site.control);
        drag_ = Drag{{point, point}, std::nullopt};
        return true;
    }

    bool Move(const Site& site, POINT point) {
        if (!drag_ || !site || !site.Accepts(site.IsGreyOrColor()))
            return false;
        // Must precede the assignment, which overwrites the old corners. The old type is kept in
        // the drag too, since new parameters can arrive in the middle of it.
        EraseOutline(site);
        drag_ = Drag{{drag_->corners.start, point}, style_.type};
        DrawGradientPreview(site, style_.type, drag_->corners);
        return true;
    }

    bool Release(const Site& site, POINT point) {
        if (!drag_)
            return false;
        EraseOutline(site);
        const DragCorners drag = {drag_->corners.start, point};
        // Emptied before the capture goes back, so a cancel that arrives meanwhile finds nothing
        // to do.
        drag_.reset();
        GiveCaptureBack(site.control);
        const auto [width, height] = drag.Extent();
        // A line may be level or upright: 0 by 40 is enough for it, but not for the shapes.
        const bool hasSize = style_.type == GradientType::kLinear ? width || height : width && height;
        return site && hasSize && PaintGradient(site, style_, drag);
    }

    // The window may have been painted since the outline was drawn.
    void Cancel(const Site& site) {
        if (!drag_)
            return;
        drag_.reset();
        GiveCaptureBack(site.control);
        site.Redraw();
    }

    void EraseOutline(const Site& site) const {
        if (drag_ && drag_->shown)
            DrawGradientPreview(site, *drag_->shown, drag_->corners);
    }

    GivenControl control_;
    GradientStyle style_;
    NotCopied<std::optional<Drag>> drag_;
};

const ModuleClasses<GradientTool> classes;

} // namespace
} // namespace tools
