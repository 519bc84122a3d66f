// The drawings and paintings, at the settings that show them well.
#include "ops/bench/photograph.h"
#include "ops/drawing/drawing.h"
#include "ops/painting/painting.h"

// With works on one shared layer that is fetched before the timed loop, so making the photograph
// is not in the times. It deduces the type of the settings from the operation alone.
BENCHMARK_CAPTURE(With, Charcoal, zopCharcoal, CharcoalParams{10, 10, 1})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, CrossHatch, zopCrossHatch, CrossHatchParams{20})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, Pointillism, zopPointillism, PointillismParams{20})->Apply(OnAllCores);
// Operations with a single setting take a pointer to a number; With keeps the 5 and passes its
// address.
BENCHMARK_CAPTURE(With, OilPainting, zopOilPainting, 5)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, OldPhoto, zopOldPhoto, OldPhotoParams{1, kOldPhotoBorderLast, 1, 1, 100})
    ->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, Pastel, zopPastel, 5)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, StainedGlass, zopStainedGlass, StainedGlassParams{20, 4, 0, 3})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, WaterColor, zopWaterColor, WaterColorParams{4, 1})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, WetBrush, zopWetBrush, WetBrushParams{12, 55, 60})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, Frost, zopFrost, FrostParams{5, 5, 20, 60})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, Melt, zopMelt, 30)->Apply(OnAllCores);
