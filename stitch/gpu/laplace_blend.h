// Private: the order in which the kernels blend a band. The machine that runs them is a parameter: a graphics
// card, or the processor.
//
//   float* Allocate(count)               memory of the machine, freed with it
//   void Upload(target, source, count)   Download likewise
//   void Launch(kernel, width, height)   runs the kernel over a source of that size
//   bool Good()                          false after anything failed
#pragma once

#include "stitch/gpu/laplace_kernels.h"

#include <cstddef>

// A and B have three channels, the weights of A (1 is all A) one. The result replaces A.
template <class Machine>
bool BlendBand(Machine& machine, float* a, const float* b, const float* weights, int width, int height) {
    constexpr int kLevels = 3;
    struct Level {
        int width, height;
        float *a, *b, *weights;
    } levels[kLevels];

    size_t cells = 0;
    for (int l = 0; l < kLevels; ++l)
        cells += size_t(width >> l) * (height >> l);
    float* pyramidA = machine.Allocate(3 * cells);
    float* pyramidB = machine.Allocate(3 * cells);
    float* pyramidWeights = machine.Allocate(cells);
    float* scratch = machine.Allocate(size_t(width) * height * 3);
    if (!machine.Good())
        return false;
    for (int l = 0; l < kLevels; ++l) {
        levels[l] = {width >> l, height >> l, pyramidA, pyramidB, pyramidWeights};
        const size_t size = size_t(width >> l) * (height >> l);
        pyramidA += 3 * size;
        pyramidB += 3 * size;
        pyramidWeights += size;
    }

    const size_t band = size_t(width) * height;
    machine.Upload(levels[0].a, a, 3 * band);
    machine.Upload(levels[0].b, b, 3 * band);
    machine.Upload(levels[0].weights, weights, band);

    auto reduce = [&](const Level& from, const Level& to, float* source, float* target) {
        machine.Launch(ReduceRowsBGRGPU{{{}, source, from.width, from.height}, scratch}, from.width,
                       from.height);
        machine.Launch(ReduceColumnsBGRGPU{{{}, scratch, to.width, from.height}, target}, to.width,
                       from.height);
    };
    auto expand = [&](const Level& from, const Level& to, float* source, float* target, bool reconstruct) {
        machine.Launch(ExpandRowsBGRGPU{{{}, source, from.width, from.height}, scratch}, from.width,
                       from.height);
        machine.Launch(
            ExpandColumnsBGRGPU{
                {{}, scratch, 2 * from.width, from.height}, to.width, to.height, target, reconstruct},
            2 * from.width, from.height);
    };
    auto combine = [&](const Level& level) {
        machine.Launch(
            WeightedLaplacePyramidGPU{{}, level.a, level.b, level.weights, level.width, level.height},
            level.width, level.height);
    };

    for (int l = 0; l + 1 < kLevels; ++l) {
        const Level &fine = levels[l], &coarse = levels[l + 1];
        machine.Launch(ReduceRowsGPU{{{}, fine.weights, fine.width, fine.height}, scratch}, fine.width,
                       fine.height);
        machine.Launch(ReduceColumnsGPU{{{}, scratch, coarse.width, fine.height}, coarse.weights},
                       coarse.width, fine.height);
        reduce(fine, coarse, fine.a, coarse.a);
        reduce(fine, coarse, fine.b, coarse.b);
        expand(coarse, fine, coarse.a, fine.a, false);
        expand(coarse, fine, coarse.b, fine.b, false);
        combine(fine);
    }
    combine(levels[kLevels - 1]);
    for (int l = kLevels - 1; l > 0; --l)
        expand(levels[l], levels[l - 1], levels[l].a, levels[l - 1].a, true);

    machine.Download(a, levels[0].a, 3 * band);
    return machine.Good();
}
