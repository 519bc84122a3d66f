// The tools that paint a colour: paint brush, pencil, airbrush and soft brush.
#include "platform/numbers.h"
#include "platform/system/clock.h"
#include "tools/brushes/stroke_tool.h"

namespace tools::brushes {
namespace {

constexpr int32_t kFirstOpacity = 100; // of 255

struct Paints {
    COLORREF color;
    int32_t opacity; // 0 to 255
    int32_t radius;  // at full pressure
};

// A share of `whole`, but never nothing.
int32_t ByPressure(float pressure, int32_t whole) {
    // Pressure 0.5 of 100 gives 50; a pressure above 1 stops at `whole`, and 0 gives 1.
    return std::max(std::min(ToInt(pressure * static_cast<float>(whole)), whole), 1);
}

// ---- The brushes

class PaintingBrush : public StrokeMaskBrush {
public:
    PaintingBrush(const BrushSetup& setup, const Paints& paints)
        : StrokeMaskBrush(setup, {.growsLayer = true}), paints(paints), opacity(paints.opacity) {}

protected:
    const Paints paints;
    int32_t opacity;

private:
    // Opacity enters twice: in the mask it weakens the single dab, and in the kernel it limits the
    // whole stroke. The kernel follows the lock, as PaintOpaqueKernel is handed the pixels without
    // their alpha.
    void Paint(Patch& mask, LayerPatch& live) override {
        ScaleMask(mask, opacity);
        const LayerPatch saved = context.Original(mask.rect);
        const Ink ink = InkOf(paints.color, live.pixels.channels);
        if (context.IsCoverageLocked())
            PaintOpaqueKernel(mask, live.pixels, saved.pixels, ink, opacity);
        else
            PaintOverKernel(mask, live, saved, ink, opacity);
    }
};

class SoftRoundBrush : public PaintingBrush {
public:
    using PaintingBrush::PaintingBrush;
    static Tip MakeTip(int32_t radius) { return MakeSoftTip(radius); }

private:
    // Taken from the full value and not from the last one, so a firmer press can raise it again.
    void TakePressure(float pressure) override { opacity = ByPressure(pressure, paints.opacity); }
};

class HardRoundBrush : public PaintingBrush {
public:
    using PaintingBrush::PaintingBrush;
    static Tip MakeTip(int32_t radius) { return MakeHardTip(radius); }

private:
    void TakePressure(float pressure) override {
        const int32_t radius = ByPressure(pressure, paints.radius);
        // Builds a new tip when the radius changes in whole pixels, not for each report of
        // pressure.
        if (std::exchange(radius_, radius) != radius)
            tip = MakeTip(radius);
    }

    int32_t radius_ = paints.radius;
};

// Goes on spraying while the pointer rests.
class AirbrushBrush : public PaintingBrush {
public:
    using PaintingBrush::PaintingBrush;
    static Tip MakeTip(int32_t radius) {
        return MakeSoftTip(radius, radius <= kLargestFineRadius ? kFinePeak : kBroadPeak);
    }

    void AddPoint(Dab point) override {
        PaintingBrush::AddPoint(point);
        // The next Flush starts the wait afresh, so points that keep coming hold off the extra
        // dabs.
        lastSpray_.reset();
    }

    void Flush() override {
        RenderPending();
        // The first Flush after a point starts the clock: begun at 1000, a dab is added at 1301
        // but not at 1300. Unsigned subtraction carries the difference over the wrap of the tick
        // count: from 0xFFFFFF00 to 100 is 356.
        const DWORD now = GetTickCount();
        if (!lastSpray_) {
            lastSpray_ = now;
        } else if (dabs && now - *lastSpray_ > kSprayMilliseconds) {
            // However long the gap was, one dab is added and the wait begins again.
            lastSpray_ = now;
            dabs->RepeatLastPoint();
            RenderPending();
        }
    }

private:
    static constexpr int32_t kLargestFineRadius = 32;
    static constexpr int32_t kFinePeak = 128, kBroadPeak = 164;
    static constexpr DWORD kSprayMilliseconds = 300;

    void TakePressure(float pressure) override {
        const int32_t peak = ByPressure(pressure, kOpaque);
        if (std::exchange(peak_, peak) != peak)
            tip = MakeSoftTip(paints.radius, peak);
    }

    // ByPressure gives at least 1, so the first pressure builds a tip whatever it is.
    int32_t peak_ = 0;
    std::optional<DWORD> lastSpray_;
};

// ---- The tools

constexpr Manners kWithPen = {.cancel = Manners::kEndsStroke, .takesPen = true, .refusalLastsUntilUp = true};

// SetParams makes the tip from the host's record at once, while a round one is made by Press when
// there is none yet. With no tip and radius 0 the press still returns a brush, which then has
// nothing to stamp.
template <uint32_t id, class Brush>
struct PaintTool : StrokeTool<PaintTool<id, Brush>, id, PaintToolParams, kWithPen> {
    void SetParams(const PaintToolParams& given) {
        this->tip = MakeTipFromRecord(given.tip);
        this->params = given;
        if (this->tip)
            this->params.radius = 0;
        // At least 1, so 0 percent still paints faintly.
        opacity = std::max(LevelOfPercent(given.opacity), 1);
    }

    Pressed Press(const Site& site, Dab) {
        if (!site.CanPaintOn(site.CurrentLayer()))
            return nullptr;
        const PaintToolParams& given = this->params;
        if (!this->tip && given.radius != 0)
            this->tip = Brush::MakeTip(given.radius);
        // A pen gets spacing 1 whatever the host asked for.
        const BrushSetup setup = {site, id, this->tip, this->gesture.IsByPen() ? 1 : given.spacing};
        return std::make_unique<Brush>(setup, Paints{given.color, opacity, given.radius});
    }

    int32_t opacity = kFirstOpacity;
};

using PaintBrushTool = PaintTool<kClassPaintBrushTool, SoftRoundBrush>;
using PencilTool = PaintTool<kClassPencilTool, HardRoundBrush>;
using AirbrushTool = PaintTool<kClassAirbrushTool, AirbrushBrush>;

struct SoftBrushTool
    : StrokeTool<SoftBrushTool, kClassSoftBrushTool, SoftBrushParams, Manners{.refusalLastsUntilUp = true}> {
    Pressed Press(const Site& site, Dab) {
        const int32_t depth = DepthOf(site.CurrentLayer());
        if ((depth != kPixel8 && depth != kPixel24) || site.HasPalette())
            return nullptr;
        // Opacity is a level here and not a percentage, and 0 stays 0.
        const Paints paints = {params.color, std::clamp<int32_t>(params.opacity, 0, kOpaque), params.radius};
        return std::make_unique<SoftRoundBrush>(SoftSetup(site, params.spacing, params.peak), paints);
    }
};

const ModuleClasses<PaintBrushTool, PencilTool, AirbrushTool, SoftBrushTool> classes;

} // namespace
} // namespace tools::brushes
