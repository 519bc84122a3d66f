/*
 * Measures how red an eye is against its surroundings, then walks a box around it and rewrites
 * pixels by a weight of up to 255. The weight comes from the distance to the centre and, except
 * for the least sure detections, also from a curve over the pixel's redness. The means have to be
 * taken before the first pixel changes, since the repair is made in place. A new color depends on
 * no neighbour, so the order of the walk does not matter.
 */
#include "tools/redeye/repair.h"

#include "tools/redeye/base/measures.h"

#include <cmath>

namespace redeye {
namespace {

using RepairCurve = std::array<uint8_t, 256>; // by the redness byte

// Rises from the outside mean, and is full two thirds of the way to the inside mean.
RepairCurve BuildRepairCurve(RednessInOut means) {
    // An inside no redder than the outside is raised by 1, which keeps the span from being 0 in
    // the division below.
    const int outside = means.outside, inside = std::max(means.inside, outside + 1), span = inside - outside;
    RepairCurve curve{};
    // With means 40 and 100, redness 60 gives 240 * 20 * 255 / 7200 = 170, and 80 gives 255. From
    // there to 100 the parabola bulges above 255, so ToByte has to cut it. Entries below the
    // outside mean stay 0.
    for (int i = outside; i < 256; ++i)
        curve[i] = static_cast<uint8_t>(i > inside ? 255
                                                   : ToByte((5 * inside - 2 * outside - 3 * i) *
                                                            (i - outside) * 255 / (2 * span * span)));
    return curve;
}

// The weight nearer than the radius plus 1, plus 2, and so on; 0 beyond.
using RingLevels = std::array<uint8_t, 11>;
constexpr RingLevels kRingOfSmallEye{255, 225, 154, 82, 34, 11, 2};

const RingLevels& RingLevelsFor(int radius) {
    static constexpr RingLevels kFrom10{235, 235, 185, 138, 82, 34, 11, 2};
    static constexpr RingLevels kFrom15{255, 255, 225, 154, 154, 82, 34, 11, 2};
    static constexpr RingLevels kFrom20{255, 255, 225, 225, 225, 154, 154, 82, 34, 11, 2};
    return radius < 10 ? kRingOfSmallEye : radius < 15 ? kFrom10 : radius < 20 ? kFrom15 : kFrom20;
}

int RingWeight(uint32_t squaredDistance, int radius, const RingLevels& levels) {
    // Compares squares to spare the root, and the first ring that holds the pixel wins. For radius
    // 6, a squared distance of 48 is in the first ring and 49 in the second.
    for (size_t i = 0; i < levels.size(); ++i)
        if (squaredDistance < SquaredLength(radius + 1 + static_cast<int>(i), 0))
            return levels[i];
    return 0;
}

// 255 at the centre. At the radius, a factor of 0.25 still leaves 198 and a factor of 1 leaves 93.
int GaussianWeight(uint32_t squaredDistance, int radius, double factor) {
    return static_cast<int>(255 * std::exp(-factor * squaredDistance / SquaredLength(radius, 0)));
}

// Outside the eye it also falls to 0 at the reach.
int RedEyeRepairWeight(uint32_t squaredDistance, int radius, double factor, int reach) {
    if (squaredDistance >= SquaredLength(reach, 0))
        return 0;
    const int weight = GaussianWeight(squaredDistance, radius, factor);
    if (squaredDistance <= SquaredLength(radius, 0))
        return weight;
    const double left = reach - std::sqrt(squaredDistance);
    // At the radius this equals the Gaussian, so there is no step. For radius 6, reach 18, factor
    // 0.25 and distance 12 it gives 198.6 * 36 / 144 = 49, less than the Gaussian's 93.
    return std::min(weight, static_cast<int>(255 * std::exp(-factor) * left * left /
                                             std::max(SquaredLength(reach - radius, 0), 1u)));
}

// `weight` in 256ths.
Rgb Repaired(Rgb color, int weight) {
    const Ycc c = YccOf(color);
    // For a red pixel the target is darker than its luma: Y 102, Cb -24 and Cr 70 give 59.
    const int kept = 256 - weight, target = (c.cb * 71393 + c.y * 100000 - c.cr * 35707) / 100000;
    const int luma = ToByte((kept * c.y + weight * target) >> 8), cr = kept * c.cr >> 8,
              cb = kept * c.cb >> 8;
    return {luma + (cr * 22970 >> 14), luma + ((-5638 * cb - 11700 * cr) >> 14), luma + (cb * 29030 >> 14)};
}

// The last ring of a small eye ends at the radius plus 7, farther than three radii when the radius
// is 3 or less.
int ReachOf(const Eye& eye) {
    return eye.radius > 4 ? 3 * eye.radius : eye.radius + 7;
}

// Without a curve the distance alone decides.
template <class Falloff>
void Repair(const RgbPicture& picture, const Box& box, const Eye& eye, const RepairCurve* curve,
            Falloff falloff) {
    ForBox(box.Within(Box::Around(eye.x, eye.y, ReachOf(eye) - 1)), [&](int x, int y) {
        const Rgb color = picture.At(x, y);
        int weight = falloff(SquaredLength(x - eye.x, y - eye.y));
        if (curve)
            weight = weight * (*curve)[RednessByte(color)] >> 8;
        // Skipping weight 0 spares these pixels the rounding of a trip through Y, Cb and Cr.
        if (weight > 0)
            picture.Set(x, y, Repaired(color, weight));
    });
}

} // namespace

bool RepairDetected(const RgbPicture& picture, const Eye& eye, int score, bool staysInside) {
    constexpr int kSure = 81, kLikely = 51;
    const std::optional<RednessInOut> means = MeanRednessInOut(picture, eye);
    if (!means)
        return false;
    const RepairCurve curve = BuildRepairCurve(*means);
    if (score >= kSure) {
        Repair(picture, picture.Bounds(), eye, &curve,
               [&](uint32_t squared) { return RingWeight(squared, eye.radius, kRingOfSmallEye); });
        return true;
    }
    const double factor = score >= kLikely ? 0.25 : 1;
    const int toBorder = std::min({eye.x, picture.width - eye.x, eye.y, picture.height - eye.y});
    // At least 1, so that an eye centred on the border still has its middle pixel repaired.
    const int reach = std::min(ReachOf(eye), std::max(toBorder, 1));
    Repair(picture, picture.Bounds(), eye, score >= kLikely ? &curve : nullptr, [&](uint32_t squared) {
        return staysInside ? RedEyeRepairWeight(squared, eye.radius, factor, reach)
                           : GaussianWeight(squared, eye.radius, factor);
    });
    return true;
}

bool RepairSpot(const RgbPicture& picture, const Eye& eye) {
    const std::optional<RednessInOut> means = MeanRednessInOut(picture, eye);
    if (!means)
        return false;
    const RepairCurve curve = BuildRepairCurve(*means);
    const RingLevels& levels = RingLevelsFor(eye.radius);
    // EyeBox is used without a test, relying on the means having been found for the same eye.
    Repair(picture, *EyeBox(picture, eye), eye, &curve,
           [&](uint32_t squared) { return RingWeight(squared, eye.radius, levels); });
    return true;
}

} // namespace redeye
