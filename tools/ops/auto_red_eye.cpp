// The filter that finds and repairs all red eyes of a layer.
#include "tools/ops/filter_class.h"
#include "tools/redeye/redeye.h"

#include <algorithm>

namespace tools {
namespace {

constexpr int32_t kPixelSize = 3;

// Writes only what differs, so that the result shares all other blocks with the layer that it replaces.
bool WriteChanges(ZelLayer* layer, const uint8_t* pixels, SIZE size) {
    std::vector<uint8_t> old(static_cast<size_t>(size.cx) * kPixelSize);
    const auto stride = static_cast<int32_t>(old.size());
    for (int32_t y = 0; y < size.cy; y++, pixels += stride) {
        // Cleared for each row, so that pixels the read leaves alone compare as black and not as
        // the row above. RepairEyes starts from zeroed pixels too, so both sides agree there.
        std::ranges::fill(old, 0);
        ReadPixels(layer, {0, y, size.cx, y + 1}, old.data(), stride);
        if (std::equal(old.begin(), old.end(), pixels))
            continue;
        // Goes pixel by pixel, because writing the whole row would also touch blocks in which
        // nothing changed.
        for (int32_t x = 0; x < size.cx; x++)
            if (const uint8_t* pixel = pixels + x * kPixelSize;
                !std::equal(pixel, pixel + kPixelSize, &old[x * kPixelSize]) &&
                !WritePixels(layer, {x, y, x + 1, y + 1}, pixel, stride))
                return false;
    }
    return true;
}

ZelLayer* RepairEyes(ZelLayer* layer, void*, const Site& site) {
    const RECT rect = RectOf(layer);
    const SIZE size = {WidthOf(rect), HeightOf(rect)};
    const int32_t stride = size.cx * kPixelSize;
    // Stays empty for any depth but 24 bits, which leads to the same notice as a layer without red
    // eyes.
    std::vector<uint8_t> pixels(DepthOf(layer) == kPixel24 ? static_cast<size_t>(stride) * size.cy : 0);
    // The order matters: the repair works in place on pixels that must have been read first.
    if (pixels.empty() || !ReadPixels(layer, RectAt({}, size), pixels.data(), stride) ||
        redeye::RedEyeAutoFix(pixels.data(), redeye::kBlueFirst, size.cx, size.cy, stride) <= 0) {
        NotifyHost(site.control, kNotifyNothingToRepair);
        return nullptr;
    }
    // Cloned only once something was repaired; a failed write gives null, not a half-repaired
    // layer.
    LooseLayer result = CloneWholeLayer(layer);
    return result && WriteChanges(result, pixels.data(), size) ? result.release() : nullptr;
}

struct AutoRedEyeOper : OperClass<AutoRedEyeOper, kClassAutoRedEyeOper> {
    Word Answer(const Call& call) { return filter.Answer({nullptr, 0, Preview::kNone, RepairEyes}, call); }

    Filter filter;
};

const ModuleClasses<AutoRedEyeOper> classes;

} // namespace
} // namespace tools
