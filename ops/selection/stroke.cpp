// Paints a band along the outline of a selection. The band is where the selection, grown outwards, meets its
// complement, grown inwards.
#include "ops/selection/selection.h"
#include "ops/selection/stamping.h"
#include "platform/drawing/drawing_objects.h"

using namespace ops;

namespace {

constexpr int32_t kWidestStroke = 120;
constexpr int32_t kHalfSelected = 128;
constexpr SIZE kGridOfComplement = {256, 256}; // that of a new layer

// Worked out block by block, in the coordinates of the layer.
class Band {
public:
    Band(const StrokeParams& params, const RECT& frame)
        : selection_(params.selection), blockSize_(BlockSizeOf(params.selection)),
          dx_(frame.left - RectOf(params.selection).left), dy_(frame.top - RectOf(params.selection).top) {
        const int32_t width = std::clamp(params.width, 1, kWidestStroke);
        inwards_ = params.position <= kStrokeCentred  ? (width + 1) / 2
                   : params.position == kStrokeInside ? width
                                                      : 0;
        outwards_ = width - inwards_;
    }

    // Calls visit(x, y) for its pixels within the rectangle.
    template <class Visit>
    void ForEachPixel(const RECT& rect, Visit visit) const {
        const RECT part = Moved(rect, dx_, dy_);
        const PixelBuffer outer = Grown(part),
                          inner = inwards_ > 0 ? GrownComplement(part) : Complement(part);
        for (int32_t y = part.top; y < part.bottom; ++y)
            for (int32_t x = part.left; x < part.right; ++x)
                if (*outer.At(x, y) >= kHalfSelected && *inner.At(x, y) >= kHalfSelected)
                    visit(x - dx_, y - dy_);
    }

private:
    // These three are in the coordinates of the selection.
    PixelBuffer Complement(const RECT& part) const {
        PixelBuffer values = selection_.Fetch(part);
        values.ForEachPixel([](uint8_t* value) { *value = kSelected - *value; });
        return values;
    }

    PixelBuffer Grown(const RECT& part) const {
        if (outwards_ == 0)
            return selection_.Fetch(part);
        PixelBuffer grown(part, 1);
        StampBlock(
            grown, [&](const RECT& rect) { return selection_.Fetch(rect); }, blockSize_,
            Square::OfRadius(outwards_));
        return grown;
    }

    // A ring around the selection's rectangle stands for all that lies outside, and its corner is the grid's.
    PixelBuffer GrownComplement(const RECT& part) const {
        const auto withRing = [&](const RECT& rect) {
            PixelBuffer values(rect, 1);
            const RECT inside = Intersect(Moved(rect, -1, -1), Inflated(selection_.Bounds(), 1, 1));
            if (!IsEmpty(inside))
                values.MovedBy(-1, -1).CopyFrom(Complement(inside));
            return values;
        };
        PixelBuffer grown(part, 1);
        StampBlock(grown.MovedBy(1, 1), withRing, kGridOfComplement, Square::OfRadius(inwards_));
        return grown;
    }

    const LayerReader selection_;
    const SIZE blockSize_;
    const int32_t dx_, dy_;
    int32_t inwards_, outwards_; // pixels
};

} // namespace

ZelLayer* zopSelectStroke(ZelLayer* layer, const StrokeParams* params, FilterProgress* progress,
                          int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->selection);
        CheckLayer(layer, kGrey8 | kColor24);
        CheckLayer(params->selection, kSelectionFormats);

        const COLORREF color = params->color;
        const Paint paint(layer, {GetRValue(color), GetGValue(color), GetBValue(color)},
                          params->opacity >= 1 && params->opacity <= 99 ? params->opacity : 100);
        const Band band(*params, RectOf(layer));
        return Painted(layer, paint, progress,
                       [&](const RECT& cell, auto visit) { band.ForEachPixel(cell, visit); });
    });
}
