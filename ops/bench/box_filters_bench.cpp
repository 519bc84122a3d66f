// Sharpening beside libvips, and the box blur, whose size is to cost nothing.
#include "ops/bench/libvips.h"
#include "ops/filters/filters.h"

BENCHMARK_CAPTURE(With, Sharpen, zopSharpen, {30, 3, 0})->Apply(OnAllCores);
BENCHMARK_CAPTURE(Vips, Sharpen, "sharpen")->Apply(OnAllCores);

BENCHMARK_CAPTURE(With, Average3, zopAverage, 3)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, Average100, zopAverage, 100)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, Average1000, zopAverage, 1000)->Apply(OnAllCores);
