// The gain plane of the fill light: the logarithm of the luminance, smoothed over all scales at once. Fine
// texture takes the gain of its surroundings and so keeps its contrast; strong edges take their own, or they
// would get halos.
#include "raw/stages/kernels/retinex.h"
#include "raw/stages/fill_light.h"

#include <numeric>
#include <vector>

namespace raw {
namespace {

using namespace retinex;

constexpr double kReferenceLevel = 0.045 * kSampleCount; // of an ordinary picture
constexpr double kCoarsestWeight = 0.9, kWeightDecay = 0.65;
constexpr double kFillLightPerLog = 0.5, kLargestAutoFillLight = 1;

struct OwnPlane : Plane {
    OwnPlane(Machine machine, Size size)
        : Plane{nullptr, size.width, size.height, 1}, values(machine.Allocate<int16_t>(Count())) {
        data = values.data();
    }

    Buffer<int16_t> values;
};

int32_t ComputePlaneMean(Machine machine, const Plane& plane) {
    std::vector<int32_t> sums((plane.Count() + kSummedRun - 1) / kSummedRun);
    Buffer<int32_t> partial = machine.Allocate<int32_t>(sums.size());
    machine.Run<SumRun>({static_cast<int32_t>(sums.size()), 1}, plane, partial.data());
    machine.Download(sums.data(), partial.data(), sums.size());
    return static_cast<int32_t>(std::accumulate(sums.begin(), sums.end(), int64_t{0}) /
                                int64_t(plane.Count()));
}

// The coarsest level is a single row or column.
void ScalePlane(Machine machine, const Plane& plane, double factor) {
    std::vector<int16_t> values(plane.Count());
    machine.Download(values.data(), plane.data, values.size());
    for (int16_t& value : values)
        value = Limited(static_cast<int64_t>(value * factor + 0.5));
    machine.Upload(plane.data, values.data(), values.size());
}

// The coarse plane is left blurred. The scratch has room for its height at the fine plane's width.
void LaunchSmoothBlend(Machine machine, const Plane& coarse, const Plane& fine, const Plane& result,
                       double coarseWeight, double fineWeight, int16_t* scratch) {
    const auto fixed = [](double weight) { return static_cast<int32_t>(kBlendOne * weight + 0.5); };
    const Plane blurred{scratch, coarse.width, coarse.height, 1}, wide{scratch, fine.width, coarse.height, 1};
    machine.Run<Blur<1, 0>>(coarse.Extent(), coarse, blurred);
    machine.Run<Blur<0, 1>>(coarse.Extent(), blurred, coarse);
    machine.Run<DoubleWidth>(wide.Extent(), coarse, wide);
    machine.Run<DoubleHeightAndBlend>(fine.Extent(), wide, fine, result, fixed(coarseWeight),
                                      fixed(fineWeight));
}

// Halves the plane again and again, then blends the levels from the top down. Each counts as if it had the
// mean of the input, from which odd sizes draw it away. The output may be the input.
void BuildRetinexPyramid(Machine machine, const Plane& input, const Plane& output) {
    const double mean = ComputePlaneMean(machine, input);
    std::vector<OwnPlane> levels;
    std::vector<double> corrections;
    for (Plane fine = input; fine.width >= 2 && fine.height >= 2; fine = levels.back()) {
        const Plane& coarse = levels.emplace_back(machine, Size{(fine.width + 1) / 2, (fine.height + 1) / 2});
        machine.Run<Halve>(coarse.Extent(), fine, coarse);
        const int32_t own = ComputePlaneMean(machine, coarse);
        corrections.push_back(own != 0 ? mean / own : 1);
    }
    if (levels.empty()) {
        if (output.data != input.data)
            machine.Copy(output.data, input.data, input.Count());
        return;
    }

    ScalePlane(machine, levels.back(), corrections.back());
    Buffer<int16_t> scratch = machine.Allocate<int16_t>(size_t(input.width) * levels.front().height);
    double weight = kCoarsestWeight;
    for (size_t level = levels.size() - 1; level > 0; --level, weight *= kWeightDecay)
        LaunchSmoothBlend(machine, levels[level], levels[level - 1], levels[level - 1], 1 - weight,
                          weight * corrections[level - 1], scratch.data());
    LaunchSmoothBlend(machine, levels.front(), input, output, 1 - weight, weight, scratch.data());
}

} // namespace

double RunRetinexGain(Machine machine, Pixels image, PixelView<int16_t> gains) {
    const Size size = image.Extent();
    const OwnPlane logs(machine, size), surroundings(machine, size), contrast(machine, size);
    Buffer<int32_t> table = machine.Allocate<int32_t>(kRootCount);

    machine.Run<FillLogarithms>({kSampleCount, 1}, table.data());
    machine.Run<TakeLogarithm>(size, image, logs, table.data());
    const int32_t mean = ComputePlaneMean(machine, logs);
    const double shortfall = kLogOne * std::log(kReferenceLevel) - mean;
    const auto distance = static_cast<int32_t>(shortfall / 2 + kLogOne / 2);
    machine.Run<MoveLevel>(size, logs, distance);
    BuildRetinexPyramid(machine, logs, surroundings);

    // How far pixels lie from their surroundings hereabouts: a root mean square.
    machine.Run<SquareDetail>(size, logs, surroundings, contrast);
    BuildRetinexPyramid(machine, contrast, contrast);
    machine.Run<FillRoots>({kRootCount, 1}, table.data());
    machine.Run<TakeRoot>(size, contrast, table.data());

    const auto edgeLevel =
        static_cast<int32_t>(std::sqrt(double(kLogOne) * ComputePlaneMean(machine, contrast)));
    machine.Run<FillTextureShares>({kContrastCount, 1}, table.data(), std::max(edgeLevel, 1));
    const int32_t pivot = mean + distance; // before the move
    machine.Run<WriteGain>(size, gains, logs, surroundings, contrast, table.data(), pivot + distance);
    return std::clamp(kFillLightPerLog * shortfall / kLogOne, 0.0, kLargestAutoFillLight);
}

std::optional<double> ComputeRetinexGain(Pixels image, int16_t* gainPlane) {
    try {
        return image.Count() > 0
                   ? RunRetinexGain(kProcessor, image, {gainPlane, image.width, image.height, 1})
                   : 0;
    } catch (const std::bad_alloc&) {
        return std::nullopt;
    }
}

} // namespace raw
