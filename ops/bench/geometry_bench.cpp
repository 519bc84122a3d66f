// Scaling and turning beside libvips.
#include "ops/bench/libvips.h"
#include "ops/geometry/geometry.h"

namespace {

// libvips is loaded at run time without its headers, so its enumeration values are written out
// here. They travel as int through the variable arguments of vips_call.
constexpr int kVipsNearest = 0, kVipsLinear = 1, kVipsQuarterTurn = 1;

// Two fifths each way, which is the 0.4 given to libvips: 6000 by 4000 becomes 2400 by 1600.
BENCHMARK_CAPTURE(With, ShrinkNearest, zopResize, {2, 5, 2, 5, kResizeNearest})->Apply(OnAllCores);
BENCHMARK_CAPTURE(Vips, ShrinkNearest, "resize", 0.4, "kernel", kVipsNearest)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, ShrinkLinear, zopResize, {2, 5, 2, 5, kResizeLinear})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, ShrinkByArea, zopResize, {2, 5, 2, 5, kResizeByArea})->Apply(OnAllCores);
BENCHMARK_CAPTURE(Vips, ShrinkLinear, "resize", 0.4, "kernel", kVipsLinear)->Apply(OnAllCores);
// The result has 2.25 times the pixels of the photograph, 54 million.
BENCHMARK_CAPTURE(With, EnlargeLinear, zopResize, {3, 2, 3, 2, kResizeLinear})->Apply(OnAllCores);
BENCHMARK_CAPTURE(Vips, EnlargeLinear, "resize", 1.5, "kernel", kVipsLinear)->Apply(OnAllCores);

BENCHMARK_CAPTURE(With, Rotate90, zopRotateLayer, {90, kPhotoWidth, kPhotoHeight, 0, 0, 0, 0, 0})
    ->Apply(OnAllCores);
BENCHMARK_CAPTURE(Vips, Rotate90, "rot", kVipsQuarterTurn)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, Rotate7, zopRotateLayer, {7, kPhotoWidth, kPhotoHeight, 0, 0, 0, 0, 0})
    ->Apply(OnAllCores);
// The angle has to be written 7.0: variable arguments are not converted, and libvips reads a
// double.
BENCHMARK_CAPTURE(Vips, Rotate7, "rotate", 7.0)->Apply(OnAllCores);

} // namespace
