// What is left of the breaks at the seams of drawn scenes with near things. A change to the numbers of
// seam_shift.cpp is worth a look at photographs when a scene gets better and none gets worse.
//
// - was, breaks: how much changes at the seam before and after, in levels.
// - strays: how far straight posts beside the seam get bent, in pixels.
#include "stitch/blend/drawn_seam.h"

#include <benchmark/benchmark.h>

namespace {

// Draws pairs of pictures in which some things stand elsewhere in the second one, and measures how
// well LineUp closes the seam between them. LineUpScene takes a Look from kScenes, adds grain to
// it and has DrawnSeam paint both layers. The breaks before and after LineUp go out as counters
// beside the time.
constexpr int kRows = DrawnSeam::kRows, kSeam = DrawnSeam::kSeam;

// Each picture has its own.
void AddGrain(double row, double column, bool isSecond, uint8_t* pixel) {
    // The flag goes into the hash, so the two pictures differ in grain at the same place. The last
    // shift leaves three bits, 0 to 7, which become -3.5 to 3.5 levels.
    uint32_t grain = (uint32_t(row) * 73856093u ^ uint32_t(column) * 19349663u ^ isSecond) * 2654435761u;
    grain = (grain ^ grain >> 15) * 2246822519u >> 29;
    Paint(pixel, pixel[1] + double(grain) - 3.5);
}

const struct Scene {
    const char* name;
    DrawnSeam::Look look;
} kScenes[] = {
    {"paving up to the feet",
     [](double row, double column, bool isSecond, uint8_t* pixel) {
         const double near = std::max(row - 120, 0.0) / (kRows - 120);
         const double y = row - isSecond * near * (12 + 0.1 * (column - kSeam));
         const double x = column - isSecond * near * 4;
         LookAtWorld(y * 2, x * 2, pixel);
         double joints = 0;
         // The joints slope by 0.4, so 0.93, about 1 / sqrt(1 + 0.4 * 0.4), turns the distance
         // down a column into that across the line.
         for (int i = 0; i < 8; i++)
             joints = std::max(joints, Line((y - 70 * i + 0.4 * x) * 0.93, 2));
         Paint(pixel, 110 + pixel[1] / 5 - 50 * joints);
     }},
    {"grass that lies askew", LookAtGrass},
    {"shelves at arm's length", LookAtShelves},
    {"a screen before a room",
     [](double row, double column, bool isSecond, uint8_t* pixel) {
         const bool isScreen = row > 200;
         LookAtWorld(row - isSecond * (isScreen ? 12 : 0), column - isSecond * (isScreen ? 5 : 0), pixel);
     }},
    {"a post on near ground",
     [](double row, double column, bool isSecond, uint8_t* pixel) {
         // One pixel more for every 25 rows, so 4 at row 300. The post takes the unshifted column
         // and stays straight in both pictures, as Strays expects.
         const double near = std::max(row - 200, 0.0) / 25;
         LookPastPost(row - isSecond * near, column - isSecond * near, kSeam + 25, column, pixel);
     }},
    {"a railing before trees",
     [](double row, double column, bool isSecond, uint8_t* pixel) {
         const double x = column - isSecond * 9;
         LookAtWorld(row, column, pixel);
         if (std::abs(std::remainder(x, 31)) < 3 || std::abs(row - isSecond * 4 - 200) < 5)
             Paint(pixel, 70);
     }},
    {"cables before a sky",
     [](double row, double column, bool isSecond, uint8_t* pixel) {
         double cables = 0;
         for (int i = 0; i < 4; i++)
             cables = std::max(cables, Line(row - isSecond * 7 - 60 - 90 * i - (0.3 * i - 0.4) * column, 2));
         Paint(pixel, 200 - 130 * cables);
     }},
    {"somebody who went on",
     [](double row, double column, bool isSecond, uint8_t* pixel) {
         LookAtWorld(row, column, pixel);
         // The figure takes its pattern along: its middle, at column 90 or 150, shows column 790
         // of the wall in both pictures.
         if (std::hypot((row - 220) / 3, column - kSeam - isSecond * 60) < 25)
             LookAtWorld(row, column + 700 - isSecond * 60, pixel);
     }},
};

void LineUpScene(benchmark::State& state, const Scene& scene) {
    // A Look is a plain function pointer, so the lambda below can't capture the scene and has to
    // find it in a static.
    static DrawnSeam::Look look;
    look = scene.look;
    const DrawnSeam::Look withGrain = [](double row, double column, bool isSecond, uint8_t* pixel) {
        look(row, column, isSecond, pixel);
        AddGrain(row, column, isSecond, pixel);
    };
    for (auto _ : state) {
        // LineUp rewrites the layers, so every pass needs a freshly drawn seam; the drawing and
        // the first count stay off the clock.
        state.PauseTiming();
        DrawnSeam seam(withGrain, true);
        state.counters["was"] = seam.Breaks();
        state.ResumeTiming();
        seam.LineUp();
        state.counters["breaks"] = seam.Breaks();
        state.counters["strays"] = seam.Strays();
    }
}

const bool registered = [] {
    for (const Scene& scene : kScenes)
        benchmark::RegisterBenchmark(scene.name, LineUpScene, scene)
            ->Unit(benchmark::kMillisecond)
            ->Iterations(3);
    return true;
}();

} // namespace
