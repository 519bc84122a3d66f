// The tool that covers a layer with copies of a pattern.
#include "tools/base/row_painting.h"
#include "tools/base/tool_class.h"
#include "tools/select/dragging.h"
#include "tools/stamps/stamps.h"

#include <span>

namespace tools {
namespace {

constexpr int32_t kPatternPixelSize = 3;
constexpr int32_t kAllPercent = 100;

// Hundredths of a level.
int32_t LuminanceOf(const uint8_t* pixel) {
    // The weights add up to 100, so white gives 25500.
    return 11 * pixel[0] + 59 * pixel[1] + 30 * pixel[2];
}

// The copies of a pattern over a layer.
class Tiles {
public:
    // Reads the pattern once and works out the byte offset for each column in advance, so that the
    // kernel needs no division per pixel. The table is half a pattern longer than the layer is
    // wide, because a shifted brick row starts that much later: a pattern of 4 on a layer of 300
    // needs 302 entries.
    Tiles(ZelLayer* pattern, PatternTiling tiling, int32_t layerWidth) : tiling_(tiling) {
        const RECT rect = RectOf(pattern);
        size_ = {WidthOf(rect), HeightOf(rect)};
        pixels_.resize(Stride() * size_.cy);
        if (!ReadPixels(pattern, rect, pixels_.data(), static_cast<int32_t>(Stride())))
            throw std::bad_alloc();
        for (int32_t x = 0; x < layerWidth + size_.cx / 2; x++)
            columns_.push_back(Within(x, size_.cx) * kPatternPixelSize);
    }

    // The pattern's pixel for pixel i of a row of the layer is at pixels + columns[i].
    struct Row {
        const uint8_t* pixels;
        const int32_t* columns;
    };
    // The row points into the vectors of this object, which must outlive it. In the brick tiling
    // each second row of copies starts half a pattern further on; with a pattern 2 high, row 258
    // is in copy 129 and is shifted.
    Row RowAt(POINT start) const {
        const bool isShifted = tiling_ == PatternTiling::kBrick && start.y / size_.cy % 2;
        return {&pixels_[Within(start.y, size_.cy) * Stride()],
                &columns_[start.x + (isShifted ? size_.cx / 2 : 0)]};
    }

private:
    size_t Stride() const { return static_cast<size_t>(size_.cx) * kPatternPixelSize; }
    // Mirrored copies with an odd number run backwards. With length 4, position 5 is in copy 1 and
    // gives 3 - 1 = 2, so the order is 0, 1, 2, 3, 3, 2, 1, 0.
    int32_t Within(int32_t at, int32_t length) const {
        return tiling_ == PatternTiling::kMirrored && at / length % 2 ? length - 1 - at % length
                                                                      : at % length;
    }

    const PatternTiling tiling_;
    SIZE size_;
    std::vector<uint8_t> pixels_;
    std::vector<int32_t> columns_;
};

void PatternKernel(const PaintedRow& row, Tiles::Row tiles, const PatternParams& params, bool keepsCoverage) {
    const int32_t strength = std::clamp(params.strength, 0, kAllPercent), opacity = LevelOfPercent(strength);
    for (int32_t i = 0; i < row.length; i++) {
        // Without a stencil the whole row is painted; with one, pixels at level 0 are not touched.
        if (row.stencil && !row.stencil[i])
            continue;
        const uint8_t* color = tiles.pixels + tiles.columns[i];
        if (params.screensLuminance) {
            // One factor of 100 takes back the hundredths, the other the percent: white at
            // strength 50 gives 25500 * 50 / 10000 = 127. Each sample gets the same light, and
            // coverage is left as it is.
            const int32_t light = LuminanceOf(color) * strength / (kAllPercent * kAllPercent);
            for (uint8_t& sample : std::span(row.pixels + i * row.pixelSize, row.pixelSize))
                sample = static_cast<uint8_t>(UnionTable(sample, light));
        } else {
            const auto grey = static_cast<uint8_t>(LuminanceOf(color) / kAllPercent);
            PaintPixel(row, i, row.pixelSize == 1 ? &grey : color, opacity, keepsCoverage);
        }
    }
}

bool ApplyPattern(const Site& site, ZelLayer* pattern, const PatternParams& params) {
    const int32_t index = site.CurrentIndex();
    // Coverage is kept and the copy does not grow when the layer is locked. A floating layer does
    // not grow either.
    const bool isLocked = PropertyOf(site.CurrentLayer(), kLayerCoverageLock);
    ZelLayer* floating = zelLayerGetFloat(site.CurrentLayer(), nullptr);
    PictureEdit edit(site);
    if (DepthOf(pattern) != kPixel24 || !site.CurrentLayer() || (!floating && !edit.MergeFloat()))
        return false;

    // The rows are painted on a copy, which replaces the layer only after PaintRows has succeeded.
    LooseLayer target =
        CopyForPainting(floating ? floating : site.CurrentLayer(), site.picture, !floating && !isLocked);
    const Tiles tiles(pattern, params.tiling, WidthOf(RectOf(target)));
    ZelLayer* selection = site.Selection();
    if (!PaintRows(target, RectOf(selection ? selection : target), selection, [&](const PaintedRow& row) {
            PatternKernel(row, tiles.RowAt(row.start), params, isLocked);
        }))
        return false;
    floating ? edit.ReplaceFloat(index, std::move(target)) : edit.ReplaceLayer(index, std::move(target));
    edit.Record(kClassPatternFillTool);
    site.Redraw();
    return true;
}

class PatternFillTool : public ToolClass<PatternFillTool, kClassPatternFillTool> {
public:
    Word Answer(const Call& call) {
        if (call.message == kToolSetParams)
            return SetParams(call.A(kToolSetParams), ParamsOf<PatternParams>(call));
        if (call.message != kToolPointerDown)
            return call.Base();
        const Site site = control_.Get();
        return call.B(kToolPointerDown) && site && site.Accepts(site.IsGreyOrColor()) &&
               ApplyPattern(site, pattern_.get(), params_);
    }

private:
    bool SetParams(ZelObject control, const PatternParams* params) {
        if (!params || !control_.Set(control))
            return false;
        params_ = *params;
        // The host's pointer is not kept, since the bits may be gone by the next click; pattern_
        // is made from them now. A pattern of another depth is accepted here and refused by
        // ApplyPattern.
        const LayerBitsRecord* bits = std::exchange(params_.pattern, nullptr);
        pattern_ = bits && !IsEmpty(bits->rect) ? CreateLayerFromBits(bits) : nullptr;
        return pattern_ != nullptr;
    }

    PatternParams params_ = {};
    std::shared_ptr<ZelLayer> pattern_; // a layer, which nobody changes
    GivenControl control_;
};

const ModuleClasses<PatternFillTool> classes;

} // namespace
} // namespace tools
