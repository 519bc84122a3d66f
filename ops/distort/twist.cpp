// Turns rings of the ellipse by angles that rise and fall within each ring, and are smaller from ring to
// ring.
#include "ops/distort/distort.h"
#include "ops/distort/remapping.h"

#include <cmath>

using namespace ops;

namespace {

// Finds for each pixel inside the ellipse the place it is turned from, and leaves the pixels
// outside it alone. Twist scales the ellipse to a circle, finds the ring and the position within
// it, turns the point and scales it back. zopTwist checks the parameters and the size first,
// because the constructor divides by the ring count and by both centres.
constexpr double kFirstRingAngle = 2.0943951023931953,
                 kAnglePerRing = 0.3490658503988659; // 120 and 20 degrees
constexpr double kRising = 0.382, kFalling = 0.618;  // of a ring's width

class Twist {
public:
    // The centres are halved as integers, so widths 101 and 102 both give 50. With amount 100 and
    // 5 rings the angle is -(120 + 4 * 20) = -200 degrees.
    Twist(const RECT& bounds, const TwistParams& params)
        : bounds_(bounds), centreX_((bounds.right - 1) / 2), centreY_((bounds.bottom - 1) / 2),
          radius_(std::max(centreX_, centreY_)), scaleX_(radius_ / centreX_), scaleY_(radius_ / centreY_),
          ringWidth_(radius_ / params.rings),
          angle_(-params.amount * 0.01 * (kFirstRingAngle + (params.rings - 1) * kAnglePerRing)) {}

    // The upper half is the lower one, turned about the centre.
    POINT operator()(int32_t column, int32_t row) const {
        const bool isUpper = row <= bounds_.bottom / 2;
        const double x = ((isUpper ? bounds_.right - 1 - column : column) - centreX_) * scaleX_;
        // In the lower half rows are counted from the bottom. The upper half is mirrored in both
        // directions and gets there too, so one formula serves both.
        const double y = ((isUpper ? row : bounds_.bottom - 1 - row) - centreY_) * scaleY_;
        if (x * x + y * y >= radius_ * radius_)
            return {column, row};
        const double distance = std::sqrt(x * x + y * y), ring = std::trunc(distance / ringWidth_),
                     inRing = distance - ring * ringWidth_;
        // The share climbs from 0 to 1 at the peak and is back at 0 at the ring's outer edge, so
        // neighbouring rings join without a jump.
        const double peak = kRising * ringWidth_,
                     share = inRing <= peak ? inRing / peak : 1 - (inRing - peak) / (kFalling * ringWidth_);
        // Rings count from 0: an angle of -200 degrees turns the second ring by at most 100.
        const double turn = share * angle_ / (ring + 1), cosine = std::cos(turn), sine = std::sin(turn);
        double fromX = centreX_ + (x * cosine - y * sine) / scaleX_,
               fromY = centreY_ + (y * cosine + x * sine) / scaleY_;
        if (isUpper) {
            fromX = 2 * centreX_ - fromX;
            fromY = 2 * centreY_ - fromY;
        }
        const auto whole = [](double value) { return static_cast<int64_t>(value >= 0 ? value : 1 - value); };
        return Limited(whole(fromX), bounds_.bottom - 1 - whole(fromY), bounds_);
    }

private:
    const RECT bounds_;
    // Initialised in this order, and later ones are computed from earlier ones, so the order must
    // stay.
    const double centreX_, centreY_, radius_, scaleX_, scaleY_, ringWidth_, angle_;
};

} // namespace

ZelLayer* zopTwist(ZelLayer* layer, const TwistParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->amount >= -100 && params->amount <= 100 && params->rings >= 1 &&
                params->rings <= 20);
        CheckLayer(layer, kDistortFormats);

        const RECT bounds = BoundsOf(layer);
        // Below 3 pixels the integer half is 0 and the scales would divide by it. The empty
        // callback changes no pixel.
        if (bounds.right < 3 || bounds.bottom < 3) // it has no ellipse
            return MapPixels(layer, {progress}, [](const Pixels&) {});
        return RemapLayer(layer, {progress}, Masking::kFilter, Twist(bounds, *params));
    });
}
