/*
 * Works out the constants of the three lens maps once, so that asking for a place costs little
 * arithmetic per pixel. Each map measures from the middle of the picture and gives the place to
 * fetch from, so a factor below 1 enlarges what is seen. switches.isScale is read while a map is
 * built and decides whether it also fills the frame; later changes don't reach a finished map. The
 * last two functions are plain geometry and use no switches.
 */
#include "raw/stages/geometry.h"

#include "raw/core/context/switches.h"

#include <algorithm>

namespace raw {
namespace {

constexpr float kTiltPerUnit = 0.34906584f; // 20 degrees
constexpr float kViewAngle = 1.2217305f;    // 70 degrees
constexpr double kRotationOne = 65536;

// Whole-number halves: a picture 7 wide and 5 high has its middle at 3, 2, exactly on a pixel.
Place MiddleOf(Size picture) {
    return {double(picture.width / 2), double(picture.height / 2)};
}

} // namespace

DistortionMap::DistortionMap(Size picture, float rate, float center) : middle_(MiddleOf(picture)) {
    // A negative rate pulls the sides in. To fill the frame, the nearest side must then stay in place.
    const double radius =
        rate < 0 && switches.isScale ? std::min(middle_.x, middle_.y) : std::hypot(middle_.x, middle_.y);
    // At least 1, as a picture of a single pixel has its middle at 0 and the map divides by this.
    fixedRadiusSquared_ = std::max(radius * radius, 1.0);
    // center shifts the effect between the two terms. Rate 1 and center 0 give 0.125 for each and
    // a constant of 0.75; center 1 leaves the linear term at 0 and gives 0.25 to the quadratic
    // one.
    linear_ = rate >= 0 ? (0.5f - 0.5f * center) * 0.25f * rate : (0.9f - 0.1f * center) * 0.2f * rate;
    quadratic_ = rate >= 0 ? (0.5f + 0.5f * center) * 0.25f * rate : (0.1f + 0.1f * center) * 0.2f * rate;
    // Makes the three add up to 1, so the factor is 1 at the fixed radius.
    constant_ = 1 - quadratic_ - linear_;
}

PerspectiveFill PerspectiveFillFor(Place tilt) {
    if (!switches.isScale)
        return {};
    Place low, high;
    for (double y : {-1, 1})
        for (double x : {-1, 1}) {
            // Stays above 0 only while the two tilts together are below 1 in size. An amount of 1
            // gives a tilt of about 0.13, far from that.
            const double divisor = 1 + tilt.x * x + tilt.y * y;
            low = {std::min(low.x, x / divisor), std::min(low.y, y / divisor)};
            high = {std::max(high.x, x / divisor), std::max(high.y, y / divisor)};
        }
    // The wider side of the box around the fetched corners decides. A tilt of 0.1, 0 fetches x
    // from -1.111 to 0.909 and y from -1.111 to 1.111, so the scale is 2 / 2.222 = 0.9 and the x
    // offset 0.202 * 0.9 / 2 = 0.091.
    const double scale = std::min<float>(2 / (high.x - low.x), 2 / (high.y - low.y));
    const auto offset = [scale](double sum) { return static_cast<float>(sum * scale * -0.5); };
    return {scale, {offset(high.x + low.x), offset(high.y + low.y)}};
}

PerspectiveMap::PerspectiveMap(Size picture, float vertical, float horizontal) : middle_(MiddleOf(picture)) {
    const auto tiltOf = [](float amount) { return std::tan(amount * kTiltPerUnit) / std::tan(kViewAngle); };
    const Place tilt = {tiltOf(horizontal), tiltOf(vertical)};
    const PerspectiveFill fill = PerspectiveFillFor(tilt);
    // From the gradient over -1..1 to one per pixel, since the map is asked in pixels.
    tilt_ = {tilt.x / std::max(middle_.x, 1.0), tilt.y / std::max(middle_.y, 1.0)};
    scale_ = fill.scale;
    // The offset counts in halves of the picture, hence the product with its middle.
    sourceMiddle_ = {middle_.x * (1 + fill.offset.x), middle_.y * (1 + fill.offset.y)};
}

RotationMap::RotationMap(Size picture, int32_t marginX, int32_t marginY, double radians)
    : middle_(MiddleOf(picture)), margin_{double(marginX), double(marginY)} {
    const double scale =
        switches.isScale && IsSet(radians) ? RotationFitScale(picture.width, picture.height, radians) : 1;
    cosine_ = std::round(std::cos(radians) * scale * kRotationOne) / kRotationOne;
    sine_ = std::round(std::sin(radians) * scale * kRotationOne) / kRotationOne;
}

double RotationFitScale(int32_t width, int32_t height, double radians) {
    if (radians == 0 || width <= 0 || height <= 0)
        return 1;
    const double c = std::abs(std::cos(radians)), s = std::abs(std::sin(radians));
    // The smaller ratio keeps both sides inside. At 90 degrees a 400 x 200 picture gives 200 / 400
    // = 0.5, less 2 / 400 for a small margin: 0.495.
    return std::min(width / (width * c + height * s), height / (width * s + height * c)) - 2.0 / width;
}

double SolveCubicBisection(double a, double b, double c, double d, double limit) {
    constexpr double kTolerance = 1e-7f;
    constexpr int32_t kMostHalvings = 200; // also ends the search among numbers too large to come that close
    double low = 0, high = limit, middle = limit * 0.5;
    for (int32_t i = 0; i < kMostHalvings; ++i) {
        const double value = middle * a * middle * middle + middle * b * middle + middle * c + d;
        (value > 0 ? high : low) = middle;
        middle = (high + low) * 0.5;
        if (std::abs(high - low) < kTolerance || std::abs(value) < kTolerance)
            break;
    }
    return middle;
}

bool RectInsideQuad(const double xs[4], const double ys[4], double left, double right, double top,
                    double bottom) {
    for (double y : {top, bottom})
        for (double x : {left, right})
            for (int32_t from = 0; from < 4; ++from) {
                const int32_t to = (from + 1) % 4;
                // The cross product is 0 or more when the point lies on the inner side of the
                // edge, given the corners' order with y running down. The places that pass for all
                // four edges form a convex area, so testing the rectangle's corners settles it for
                // the whole rectangle.
                if ((xs[from] - x) * (ys[to] - y) - (ys[from] - y) * (xs[to] - x) < 0)
                    return false;
            }
    return true;
}

} // namespace raw
