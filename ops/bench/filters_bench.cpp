// The bell and the median beside libvips. A bell of 21 pixels has a deviation of 5.
#include "ops/bench/libvips.h"
#include "ops/filters/filters.h"

BENCHMARK_CAPTURE(With, Gaussian5, zopGaussianBlur, 5)->Apply(OnAllCores);
BENCHMARK_CAPTURE(Vips, Gaussian5, "gaussblur", 1.2)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, Gaussian21, zopGaussianBlur, 21)->Apply(OnAllCores);
BENCHMARK_CAPTURE(Vips, Gaussian21, "gaussblur", 5.0)->Apply(OnAllCores);

BENCHMARK_CAPTURE(With, Median5, zopMedian, 2)->Apply(OnAllCores);
BENCHMARK_CAPTURE(Vips, Median5, "rank", 5, 5, 12)->Apply(OnAllCores);
