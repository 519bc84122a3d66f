// Private to raw/. Where the lens corrections fetch a pixel from, and the plain geometry around them.
#pragma once

#include "raw/core/context/record_values.h"

#include <cmath>

namespace raw {

inline bool IsSet(double amount) {
    return std::abs(amount) >= kNegligible;
}

struct Place {
    double x = 0, y = 0;
};

// Each map takes a place in the corrected picture to its place before, at the scale of the given size.
class DistortionMap {
public:
    DistortionMap(Size picture, float rate, float center);
    Place operator()(int32_t x, int32_t y) const {
        const double dx = x - middle_.x, dy = y - middle_.y;
        const double square = (dx * dx + dy * dy) / fixedRadiusSquared_;
        const double factor = std::sqrt(square) * linear_ + square * quadratic_ + constant_;
        return {dx * factor + middle_.x, dy * factor + middle_.y};
    }

private:
    Place middle_;
    double fixedRadiusSquared_; // pixels this far out stay where they are
    float constant_, linear_, quadratic_;
};

// Where the perspective correction fetches the corners of the frame, -1..1, is scaled and moved into the
// picture by these.
struct PerspectiveFill {
    double scale = 1;
    Place offset;
};

// The tilt is the gradient of the map's divisor over -1..1. Without switches.isScale nothing is filled.
PerspectiveFill PerspectiveFillFor(Place tilt);

class PerspectiveMap {
public:
    PerspectiveMap(Size picture, float vertical, float horizontal);
    Place operator()(int32_t x, int32_t y) const {
        const double dx = x - middle_.x, dy = y - middle_.y;
        const double factor = scale_ / (1 + tilt_.x * dx + tilt_.y * dy);
        return {dx * factor + sourceMiddle_.x, dy * factor + sourceMiddle_.y};
    }

private:
    Place middle_, sourceMiddle_, tilt_;
    double scale_;
};

// From a canvas on which the unturned picture has these margins. A positive angle turns it clockwise.
class RotationMap {
public:
    RotationMap(Size picture, int32_t marginX, int32_t marginY, double radians);
    Place operator()(int32_t x, int32_t y) const {
        const double dx = x - margin_.x - middle_.x, dy = y - margin_.y - middle_.y;
        return {cosine_ * dx + sine_ * dy + middle_.x, cosine_ * dy - sine_ * dx + middle_.y};
    }

private:
    Place middle_, margin_;
    double cosine_, sine_; // whole 65536ths
};

// The part of a picture that, turned by the angle, still fills its frame.
double RotationFitScale(int32_t width, int32_t height, double radians);

// The root in 0..limit of a t^3 + b t^2 + c t + d, which must rise there from 0 or below.
double SolveCubicBisection(double a, double b, double c, double d, double limit);

// The corners run clockwise on the screen. Touching counts as inside.
bool RectInsideQuad(const double xs[4], const double ys[4], double left, double right, double top,
                    double bottom);

} // namespace raw
