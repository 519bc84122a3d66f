// The gain plane of the fill light: the logarithm of the luminance, smoothed over all scales at once. Fine
// texture takes the gain of its surroundings and so keeps its contrast; strong edges take their own, or they
// would get halos.
#include "raw/stages/fill_light.h"

#include <cmath>
#include <numeric>
#include <vector>

namespace raw {
namespace {

constexpr int32_t kLogOne = 1024;                        // a factor of e in the planes
constexpr double kReferenceLevel = 0.045 * kSampleCount; // of an ordinary picture
constexpr double kCoarsestWeight = 0.9, kWeightDecay = 0.65;
constexpr int32_t kBlendOne = 256;
constexpr double kFillLightPerLog = 0.5, kLargestAutoFillLight = 1;

struct Plane {
    explicit Plane(Size size) : size(size), values(size_t(size.width) * size.height) {}

    int16_t& At(int32_t x, int32_t y) { return values[size_t(y) * size.width + x]; }
    int32_t Nearest(int32_t x, int32_t y) const {
        return *PixelView<const int16_t>{values.data(), size.width, size.height, 1}.Nearest(x, y);
    }
    int32_t Mean() const {
        return static_cast<int32_t>(std::accumulate(values.begin(), values.end(), int64_t{0}) /
                                    std::ssize(values));
    }

    Size size;
    std::vector<int16_t> values;
};

template <typename Kernel>
Plane MakePlane(Size size, Kernel kernel) {
    Plane plane(size);
    RunKernel(size, [&](int32_t x, int32_t y) { plane.At(x, y) = static_cast<int16_t>(kernel(x, y)); });
    return plane;
}

Plane Halved(const Plane& fine) {
    return MakePlane({(fine.size.width + 1) / 2, (fine.size.height + 1) / 2}, [&](int32_t x, int32_t y) {
        return (fine.Nearest(2 * x, 2 * y) + fine.Nearest(2 * x + 1, 2 * y) + fine.Nearest(2 * x, 2 * y + 1) +
                fine.Nearest(2 * x + 1, 2 * y + 1) + 2) >>
               2;
    });
}

Plane Blurred(const Plane& plane, int32_t dx, int32_t dy) {
    return MakePlane(plane.size, [&](int32_t x, int32_t y) {
        return (plane.Nearest(x - dx, y - dy) + 2 * plane.Nearest(x, y) + plane.Nearest(x + dx, y + dy) +
                2) >>
               2;
    });
}

// The coarse plane at a place of the next finer one, in 16ths.
int32_t Doubled(const Plane& coarse, int32_t x, int32_t y) {
    const int32_t column = x / 2, row = y / 2;
    const int32_t otherColumn = column + (x & 1 ? 1 : -1), otherRow = row + (y & 1 ? 1 : -1);
    return 9 * coarse.Nearest(column, row) +
           3 * (coarse.Nearest(otherColumn, row) + coarse.Nearest(column, otherRow)) +
           coarse.Nearest(otherColumn, otherRow);
}

// Blends the plane's pyramid from the top down. Gives in `weight` the share that the next finer level gets.
Plane Smoothed(const Plane& plane, double& weight) {
    if (plane.size.width < 2 || plane.size.height < 2) {
        weight = kCoarsestWeight;
        return plane;
    }
    const Plane coarse = Blurred(Blurred(Smoothed(Halved(plane), weight), 1, 0), 0, 1);
    const auto own = static_cast<int32_t>(kBlendOne * weight + 0.5);
    weight *= kWeightDecay;
    return MakePlane(plane.size, [&](int32_t x, int32_t y) {
        return (plane.Nearest(x, y) * 16 * own + Doubled(coarse, x, y) * (kBlendOne - own) + 8 * kBlendOne) /
               (16 * kBlendOne);
    });
}

Plane LogLuminance(Pixels image) {
    std::vector<int16_t> logarithms(kSampleCount);
    for (int32_t level = 1; level < kSampleCount; ++level)
        logarithms[level] = static_cast<int16_t>(kLogOne * std::log(level) + 0.5);
    return MakePlane(image.Extent(), [&](int32_t x, int32_t y) {
        return logarithms[LimitSample(PixelLuminance(image.At(x, y)))];
    });
}

// How far pixels lie from their surroundings hereabouts: a root mean square.
Plane LocalContrast(const Plane& logs, const Plane& surroundings) {
    double weight = 0;
    Plane contrast = Smoothed(MakePlane(logs.size,
                                        [&](int32_t x, int32_t y) {
                                            const int32_t detail =
                                                logs.Nearest(x, y) - surroundings.Nearest(x, y);
                                            return std::min(detail * detail / kLogOne, INT16_MAX);
                                        }),
                              weight);
    RunKernel(contrast.size, [&](int32_t x, int32_t y) {
        contrast.At(x, y) = static_cast<int16_t>(std::sqrt(float(kLogOne * contrast.At(x, y))));
    });
    return contrast;
}

double WriteGains(Pixels image, int16_t* gainPlane) {
    const Plane logs = LogLuminance(image);
    const int32_t mean = logs.Mean();
    const double shortfall = kLogOne * std::log(kReferenceLevel) - mean;
    const int32_t pivot = mean + static_cast<int32_t>(shortfall / 2 + kLogOne / 2);
    double weight = 0;
    const Plane surroundings = Smoothed(logs, weight);
    const Plane contrast = LocalContrast(logs, surroundings);
    const int32_t edgeLevel = std::max(static_cast<int32_t>(std::sqrt(double(kLogOne) * contrast.Mean())), 1);
    RunKernel(logs.size, [&](int32_t x, int32_t y) {
        const int32_t level = logs.Nearest(x, y);
        const int32_t texture =
            (level - surroundings.Nearest(x, y)) * edgeLevel / (edgeLevel + contrast.Nearest(x, y));
        gainPlane[size_t(y) * image.width + x] = static_cast<int16_t>((pivot - level + texture) >> 1);
    });
    return std::clamp(kFillLightPerLog * shortfall / kLogOne, 0.0, kLargestAutoFillLight);
}

} // namespace

std::optional<double> ComputeRetinexGain(Pixels image, int16_t* gainPlane) {
    try {
        return image.Count() > 0 ? WriteGains(image, gainPlane) : 0;
    } catch (const std::bad_alloc&) {
        return std::nullopt;
    }
}

} // namespace raw
