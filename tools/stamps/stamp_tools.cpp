// The two tools that scale a stamp into a dragged box: one cuts its shape out of a layer, one paints it.
#include "ops/geometry/geometry.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/numbers.h"
#include "tools/base/blend_tables.h"
#include "tools/base/row_painting.h"
#include "tools/base/tool_class.h"
#include "tools/select/dragging.h"
#include "tools/stamps/stamps.h"

#include <atomic>

namespace tools {
namespace {

// What a drag has made of the stamp.
struct Imprint {
    ZelLayer* shape; // with the box as its rectangle
    int32_t opacity;
    COLORREF color;
};

// The scale is given as two fractions, box over stamp: a stamp of 12 by 6 in a box of 90 by 45
// grows by 90/12 and 45/6. The result then gets the box as its rectangle, so that it lies in the
// picture where it was dragged.
LooseLayer ScaledInto(ZelLayer* stamp, const RECT& box) {
    const RECT rect = RectOf(stamp);
    const ResizeParams scale = {WidthOf(box), WidthOf(rect), HeightOf(box), HeightOf(rect), kResizeByArea};
    LooseLayer scaled(zopResize(stamp, &scale, nullptr, nullptr));
    return SetPropertyOf(scaled, kLayerRect, box) ? std::move(scaled) : nullptr;
}

// Null when nothing shows of the layer under the imprint afterwards.
LooseLayer Stamped(LooseLayer layer, const Imprint& imprint,
                   const std::function<void(const PaintedRow&)>& kernel) {
    // Atomic, because the kernel may run for several rows at once. It stays false when no row is
    // painted, as with an imprint beside the layer.
    std::atomic<bool> shows = false;
    const bool isDone = PaintRows(layer, RectOf(imprint.shape), imprint.shape, [&](const auto& row) {
        kernel(row);
        // The mask is looked at after the kernel, which may have cleared it. A row without a mask
        // counts as showing.
        if (!row.mask || std::any_of(row.mask, row.mask + row.length, std::identity()))
            shows = true;
    });
    return isDone && shows ? std::move(layer) : nullptr;
}

LooseLayer CutToShape(const Site& site, const Imprint& imprint) {
    LooseLayer cropped = CopyLayerToRect(site.CurrentLayer(), RectOf(imprint.shape));
    TurnTextIntoPixels(cropped);
    return Stamped(std::move(cropped), imprint, [&](const PaintedRow& row) {
        // Coverage is multiplied by the opacity and by the shape's level, so level 0 empties a
        // pixel, and level 255 at full opacity leaves it alone.
        for (int32_t i = 0; i < row.length; i++)
            row.mask[i] = ProductTable(ProductTable(imprint.opacity, row.mask[i]), row.stencil[i]);
    });
}

void ShapeFillKernel(const PaintedRow& row, const Imprint& imprint, bool keepsCoverage) {
    // The order is that of the bytes in a pixel. Layers with one byte per pixel use only the first
    // entry, which is then the colour's luma.
    const int32_t color[] = {row.pixelSize == 1 ? LumaOfColor(imprint.color) : GetBValue(imprint.color),
                             GetGValue(imprint.color), GetRValue(imprint.color)};
    for (int32_t i = 0; i < row.length; i++)
        PaintPixel(row, i, color, ProductTable(row.stencil[i], imprint.opacity), keepsCoverage);
}

LooseLayer PaintShapeLayer(const Site& site, const Imprint& imprint) {
    const bool isLocked = PropertyOf(site.CurrentLayer(), kLayerCoverageLock);
    return Stamped(CopyForPainting(site.CurrentLayer(), site.picture, !isLocked), imprint,
                   [&](const PaintedRow& row) { ShapeFillKernel(row, imprint, isLocked); });
}

// The layer stays as locked as it was.
bool PutFloatDown(const Site& site, PictureEdit& edit) {
    const int32_t index = zelFindLayerWithFloat(site.picture);
    const int32_t lock = PropertyOf(site.Layer(index), kLayerCoverageLock);
    // The lock is read before the merge and set afterwards, on the layer looked up afresh, since
    // the merge may have put another one at this index.
    if (!edit.MergeFloat())
        return false;
    SetPropertyOf(site.Layer(index), kLayerCoverageLock, lock);
    return true;
}

template <uint32_t id>
class StampTool : public ToolClass<StampTool<id>, id> {
public:
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolSetParams:
            return SetParams(call.A(kToolSetParams), ParamsOf<Params>(call));
        case kToolPointerDown:
            return Press(ControlOf(call.self), PointerOf(call));
        case kToolPointerMove:
            Move(control_.Get(), PointerOf(call));
            return 1;
        case kToolPointerUp:
            return Release(control_.Get(), PointerOf(call));
        case kToolCancel:
            // A cancelled drag ends here, and the message still goes on to the base class.
            Reset();
        }
        return call.Base();
    }

private:
    static constexpr bool kCrops = id == kClassCropTool;
    using Params = std::conditional_t<kCrops, CropToolParams, StampFillParams>;

    // A stamp that is not 8 bits deep or is empty leaves stamp_ null without an error: a drag can
    // still run, but its release changes nothing. As in the parameters only the pixels' address
    // would remain, the pointer is cleared once the copy is made.
    bool SetParams(ZelObject control, const Params* params) {
        if (control && params) {
            if constexpr (kCrops)
                params_.shape = *params;
            else
                params_ = *params;
            const LayerBitsRecord* bits = std::exchange(params_.shape.stamp, nullptr);
            const bool isStamp = bits && bits->bitsPerPixel == kPixel8 && !IsEmpty(bits->rect);
            stamp_ = isStamp ? CreateLayerFromBits(bits) : nullptr;
        }
        return control_.Set(params ? control : nullptr);
    }

    bool Press(ZelObject control, POINT point) {
        // Ends a drag that never got its release. The control is kept only from press to release,
        // so a move without a press finds no site and does nothing.
        Reset();
        const Site site = control_.Set(control) ? control_.Get() : Site();
        if (!(kCrops ? site.CanPaintOnPicture() : site.Accepts(site.IsGreyOrColor())))
            return false;
        drag_.Begin(site, point);
        return true;
    }

    void Move(const Site& site, POINT point) {
        if (!site || !drag_.IsRunning())
            return;
        drag_.Follow(site, point);
        drag_.Show(site, BoxTo(site, point));
    }

    bool Release(const Site& site, POINT point) {
        if (site && stamp_ && drag_.IsRunning())
            Apply(site, drag_.End(site, BoxTo(site, point)));
        // Reset clears the control, but the site was made before that and still serves for the
        // redraw.
        Reset();
        site.Redraw();
        return static_cast<bool>(site);
    }

    void Reset() {
        drag_.Cancel(control_.Get());
        control_.Set(nullptr);
    }

    // The side that is too long for the stamp's ratio is shortened, never the other one
    // lengthened. A drag of 90 by 90 with a stamp of 12 by 6 has the ratio 2, so the height
    // becomes 45. Dividing by the height works because empty stamps are refused in SetParams.
    RECT BoxTo(const Site& site, POINT point) const {
        DragCorners corners = drag_.CornersInPicture(site, point, params_.shape.isCentred);
        if (params_.shape.keepsStampRatio && stamp_) {
            const RECT rect = RectOf(stamp_.get());
            const double ratio = static_cast<double>(WidthOf(rect)) / HeightOf(rect);
            const auto [width, height] = corners.Extent();
            if (width > ratio * height)
                corners.SetExtent(ToInt(ratio * height), height);
            else
                corners.SetExtent(width, ToInt(width / ratio));
        }
        return corners.SnappedToView(site).Box(params_.shape.isCentred);
    }

    LooseLayer StampedLayer(const Site& site, const RECT& box) const {
        const LooseLayer shape = ScaledInto(stamp_.get(), box);
        // Transparency is turned round: 128 gives an opacity of 127, and 255 or more gives 0.
        const int32_t opacity = kFullLevel - std::clamp(params_.shape.transparency, 0, kFullLevel);
        return shape ? (kCrops ? CutToShape : PaintShapeLayer)(site, {shape, opacity, params_.color})
                     : nullptr;
    }

    // What happens to the floating layer and the selection is a step even when the layer stays: the steps
    // before it could not be undone otherwise.
    void Apply(const Site& site, const RECT& box) const {
        PictureEdit edit(site);
        if (!site.CurrentLayer() || !PutFloatDown(site, edit))
            return;
        // An empty box, as from a mere click, does not count as coming to nothing, so no
        // notification follows and the selection is still dropped.
        const bool comesToNothing =
            !IsEmpty(box) && !edit.ReplaceLayer(site.CurrentIndex(), StampedLayer(site, box));
        // Has to be asked before the selection is added below. Only while the edit is empty is it
        // known that the step will hold nothing but the selection.
        const StepOptions options = edit.IsEmpty() ? kSelectionStep : StepOptions{};
        // Cropping drops the selection even when the layer stays; filling keeps it then.
        if (site.Selection() && (kCrops || !comesToNothing))
            edit.SetSelection(nullptr);
        if (!edit.IsEmpty())
            edit.Record(id, options);
        if (comesToNothing)
            NotifyHost(site.control, kNotifyRectDone);
    }

    StampFillParams params_ = {};
    std::shared_ptr<ZelLayer> stamp_; // a layer, which nobody changes
    GivenControl control_;
    NotCopied<BoxDrag> drag_;
};

const ModuleClasses<StampTool<kClassCropTool>, StampTool<kClassStampFillTool>> classes;

} // namespace
} // namespace tools
