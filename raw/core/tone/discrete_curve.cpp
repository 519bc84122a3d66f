// A channel's curve from the host's control points.
#include "raw/core/color/spline.h"
#include "raw/core/tone/exposure.h"
#include "raw/raw.h"

#include <cmath>

using namespace raw;

namespace {

// The arrays are made with malloc and may be handed to the host, who returns them through
// ispFreeDiscreteCurve, so they must be released with free and not delete.
struct FreeArray {
    void operator()(float* values) const { std::free(values); }
};
using CurveArray = std::unique_ptr<float[], FreeArray>;

struct DiscreteCurve {
    CurveArray xs, ys;
    size_t count = 0;
};

// A sample at every whole level from the first control point to the last.
void GenerateBSplineCurve(DiscreteCurve& curve, const float* controlXs, const float* controlYs,
                          int32_t controlCount) {
    std::vector<NaturalSpline::Point> points;
    for (int32_t i = 0; i < controlCount; ++i)
        points.push_back({controlXs[i], controlYs[i]});
    if (!NaturalSpline::Accepts(points))
        throw CodedError(kIspBadArgument);
    // Only whole levels inside the control points count: 10.2 to 12.9 gives 11 and 12, while 10.2
    // to 10.8 gives 11 and 10 and is refused. The limits of kMaxLevel + 1 and -1 make points
    // wholly outside the range fail the same test.
    const int32_t first = Truncated(std::ceil(points.front().x), 0, kMaxLevel + 1);
    const int32_t last = Truncated(std::floor(points.back().x), -1, kMaxLevel);
    if (first > last)
        throw CodedError(kIspBadArgument);

    curve.count = last - first + 1;
    for (CurveArray* values : {&curve.xs, &curve.ys})
        values->reset(static_cast<float*>(std::malloc(curve.count * sizeof(float))));
    if (!curve.xs || !curve.ys)
        throw std::bad_alloc();
    const NaturalSpline spline(std::move(points));
    for (int32_t x = first; x <= last; ++x) {
        curve.xs[x - first] = static_cast<float>(x);
        // The spline can swing beyond its control points, so each value is held to the valid
        // levels.
        curve.ys[x - first] = static_cast<float>(std::clamp<double>(spline.At(x), 0, kMaxLevel));
    }
}

} // namespace

int32_t ispGenerateBSplineAndSetCurve(RawImageInfo* info, float** xs, float** ys, int32_t* count,
                                      const float* controlXs, const float* controlYs, int32_t controlCount,
                                      int32_t channel) {
    ParamRecord* record = GetCurrentRecord(info);
    if (!record || !controlXs || !controlYs || channel < 0 || channel >= kIspChannelCount)
        return kIspBadArgument;
    DiscreteCurve curve;
    // A refused curve returns before anything is stored, so the record keeps the one it had.
    if (const int32_t status =
            Guarded([&] { return GenerateBSplineCurve(curve, controlXs, controlYs, controlCount); }))
        return status;
    // The record is served before the release below, while the arrays are still owned here.
    StoreDiscreteCurve(*record, {curve.xs.get(), curve.count}, {curve.ys.get(), curve.count},
                       static_cast<IspChannel>(channel));
    if (count)
        *count = static_cast<int32_t>(curve.count);
    // The host gets the arrays only if it asks for both; otherwise they are freed on return.
    if (xs && ys) {
        *xs = curve.xs.release();
        *ys = curve.ys.release();
    }
    return kIspOk;
}

int32_t ispFreeDiscreteCurve(float* xs, float* ys) {
    std::free(xs);
    std::free(ys);
    return kIspOk;
}
