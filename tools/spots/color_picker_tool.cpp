// The tool that reports the colour under the pointer.
#include "platform/drawing/drawing_objects.h"
#include "tools/base/tool_class.h"
#include "tools/select/dragging.h"
#include "tools/spots/spots.h"

namespace tools {
namespace {

constexpr int32_t kPixelSize = 3;
constexpr int32_t kLongestSide = 1 << 20; // more than covers any picture

bool PickAverageColor(const Site& site, POINT centre, int32_t side) {
    // A side of 3 around x 10 covers 9 to 11. An even side has one pixel more to the left: 4
    // covers 8 to 11.
    const RECT square =
        Intersect(RectAt({centre.x - side / 2, centre.y - side / 2}, {side, side}), site.PictureRect());
    const size_t count = static_cast<size_t>(WidthOf(square)) * HeightOf(square);
    std::vector<uint8_t> pixels(count * kPixelSize, 255);
    const LayerBitsRecord bits = {kBlockTopDown, pixels.data(), square, kPixel24,
                                  WidthOf(square) * kPixelSize};
    // A side of 0 or a square wholly outside the picture ends here, before the division by count.
    if (count == 0)
        return false;
    Send(site.element, kPictureReadBits, 0, &bits);
    // A white square of 4200 by 4200 pixels would already overflow 32 bits.
    uint64_t sums[kPixelSize] = {};
    // The rows have no padding, so i % 3 gives the channel throughout: blue, green, red.
    for (size_t i = 0; i < pixels.size(); i++)
        sums[i % kPixelSize] += pixels[i];
    NotifyHost(site.control, kNotifyColorPicked, RGB(sums[2] / count, sums[1] / count, sums[0] / count));
    return true;
}

struct ColorPickerTool : ToolClass<ColorPickerTool, kClassColorPickerTool> {
    Word Answer(const Call& call) {
        if (call.message == kToolSetParams) {
            const auto* params = ParamsOf<ColorPickerParams>(call);
            // Negative sides become 0, and so do missing parameters, which makes later presses
            // answer false.
            side = params ? std::clamp(params->side, 0, kLongestSide) : 0;
            // The control is taken over even if the parameters are missing.
            return control.Set(call.A(kToolSetParams)) && params;
        }
        if (call.message != kToolPointerDown)
            return call.Base();
        const Site site = control.Get();
        return site && PickAverageColor(site, site.ToPicture(PointerOf(call)), side);
    }

    int32_t side = 0;
    GivenControl control;
};

const ModuleClasses<ColorPickerTool> classes;

} // namespace
} // namespace tools
