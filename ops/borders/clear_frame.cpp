// A frame of light and shade: an outer band that rises like a ramp, a steep inner bevel, and round corners.
#include "ops/borders/borders.h"
#include "ops/borders/framing.h"
#include "platform/numbers.h"

#include <cmath>
#include <numbers>
#include <optional>

using namespace ops;

namespace {

constexpr int32_t kWidestBevel = 15;

// Offsets of brightness. A ramp runs from 0 at the border to its value at the bevel.
constexpr int32_t kLitRamp = 30, kShadedRamp = -60;
constexpr int32_t kLitBevel = 30, kShadedBevel = -175, kShadedBevelCorner = -150;
constexpr int32_t kLeftBevelStep = -5;                     // each column darker than the one before
constexpr double kBevelTurnStart = -250, kBevelTurn = 400; // lower left corner; the turn is per half circle

// The offset at a place whose y counts from the bottom. The parts are tried in turn, around the frame, and
// the first that holds a pixel has it.
class FrameShade {
public:
    FrameShade(SIZE size, int32_t band, int32_t bevel)
        : width_(size.cx), height_(size.cy), band_(band), depth_(band + bevel + 1), right_(width_ - depth_),
          top_(height_ - depth_) {}

    RECT Hole() const { return {depth_ + 1, depth_ + 1, right_, top_}; }

    int32_t operator()(int32_t x, int32_t y) const {
        for (auto part :
             {&FrameShade::LeftAndUpperLeft, &FrameShade::LowerLeft, &FrameShade::BottomAndLowerRight,
              &FrameShade::RightAndUpperRight, &FrameShade::Top})
            if (const Offset offset = (this->*part)(x, y))
                return *offset;
        return 0;
    }

private:
    using Offset = std::optional<int32_t>;

    // Of a corner's centre from a pixel. Exact where it is whole, so it can be compared with radii.
    static double Distance(double dx, double dy) { return std::sqrt(dx * dx + dy * dy); }

    int32_t BevelRadius() const { return depth_ - band_; }

    // Where the shaded ramp (along) turns into the lit one (across).
    int32_t TurningRamp(double distance, int32_t along, int32_t across) const {
        const double degrees = along ? std::atan(double(across) / along) * 180 / std::numbers::pi : 90;
        return ToInt((depth_ - distance) * (degrees + kShadedRamp) / band_);
    }

    Offset LeftAndUpperLeft(int32_t x, int32_t y) const {
        if (x >= depth_ || y < depth_)
            return {};
        if (y <= top_ && x > band_)
            return kShadedBevel + kLeftBevelStep * (x - band_);
        if (y <= top_)
            return kLitRamp * x / band_;
        const double distance = Distance(x - depth_, y - top_);
        if (distance < BevelRadius())
            return kShadedBevel;
        return distance <= depth_ ? ToInt(depth_ - distance) * kLitRamp / band_ : 0;
    }

    Offset LowerLeft(int32_t x, int32_t y) const {
        if (x > depth_ || y > depth_)
            return {};
        const double distance = Distance(x - depth_, y - depth_);
        if (y >= x && distance <= BevelRadius())
            return ToInt(std::atan2(depth_ - y, depth_ - x) * kBevelTurn / std::numbers::pi +
                         kBevelTurnStart);
        if (distance < BevelRadius())
            return kLitBevel;
        return distance <= depth_ ? TurningRamp(distance, depth_ - y, depth_ - x) : 0;
    }

    Offset BottomAndLowerRight(int32_t x, int32_t y) const {
        if (y > depth_)
            return {};
        if (x <= right_ && y < depth_)
            return y > band_ ? kLitBevel : kShadedRamp * y / band_;
        if (x < right_)
            return {};
        const double distance = Distance(x - right_, y - depth_);
        if (distance < BevelRadius())
            return kLitBevel;
        return distance > BevelRadius() && distance <= depth_
                   ? ToInt((depth_ - distance) * kShadedRamp / band_)
                   : 0;
    }

    Offset RightAndUpperRight(int32_t x, int32_t y) const {
        if (x > right_ && y <= top_)
            return x < width_ - band_ ? kLitBevel : kShadedRamp * (width_ - x) / band_;
        if (x < right_ || y <= top_)
            return {};
        const double distance = Distance(x - right_, y - top_);
        if (x > right_ && distance < BevelRadius())
            return y - top_ <= x - right_ ? kLitBevel : kShadedBevelCorner;
        if (distance >= BevelRadius() && distance < depth_)
            return TurningRamp(distance, x - right_, y - top_);
        return {};
    }

    Offset Top(int32_t x, int32_t y) const {
        if (y > top_ && y < height_ - band_ && x <= right_)
            return kShadedBevel;
        if (y >= height_ - band_ && x < right_)
            return kLitRamp * (height_ - y) / band_;
        return {};
    }

    const int32_t width_, height_;
    const int32_t band_;
    const int32_t depth_; // of band and bevel: the radius of the corners, and the left and lower centres
    const int32_t right_, top_; // the other centres
};

} // namespace

ZelLayer* zopClearFrame(ZelLayer* layer, const ClearFrameParams* params, FilterProgress* progress,
                        int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->width >= 1 && params->bevel >= 1 && params->bevel <= kWidestBevel &&
                params->intensity <= 100);
        const bool isGrey = CheckLayer(layer, kGrey8 | kColor24) == kPixel8;
        const RECT bounds = BoundsOf(layer);
        const int32_t band =
            std::min(params->width, std::min(bounds.right, bounds.bottom) / 2 - params->bevel - 1);
        if (band < 1)
            return MapPixels(layer, {progress}, [](const Pixels&) {});

        const FrameShade shade({bounds.right, bounds.bottom}, band, params->bevel);
        const double factor = params->intensity * 0.01;
        return PaintAround(layer, shade.Hole(), progress,
                           [&](std::span<uint8_t> pixel, int32_t x, int32_t y) {
                               const double offset = shade(x, y) * factor;
                               for (uint8_t& sample : pixel)
                                   sample = Clamped(ToInt((isGrey ? offset : std::trunc(offset)) + sample));
                           });
    });
}
