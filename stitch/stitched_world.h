// For tests: a stitch of photographs of the test world, with its results.
#pragma once

#include "stitch/photographed_world.h"
#include "stitch/session/session.h"

// Runs a whole stitch in its constructor: the pictures are loaded and, if that succeeds, stitched.
// `code` keeps the outcome, so a test checks it before it reads the results. `result`, `overlaps`
// and `seams` belong to the stitch and end with it. The destructor releases the stitch while
// `world`, whose callbacks it uses, still lives; a copy would release it twice.
struct StitchedWorld {
    PhotographedWorld world;
    StitchSession* stitch;
    int32_t code = 0, overlapCount = 0, seamCount = 0;
    void* result = nullptr;
    RECT* overlaps = nullptr;
    uint16_t** seams = nullptr;
    RECT crop{};

    StitchedWorld(const std::vector<Photograph>& photographs, int layout, int option, int32_t columns,
                  int32_t rows, int alignmentLevel = 0)
        : world(photographs) {
        const StitchCallbacks callbacks = world.Callbacks();
        stitch = MosCreateStitch(layout, alignmentLevel, option, &callbacks);
        code = MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes());
        if (code == 0)
            code = MosAutoStitch(stitch, 0xFFFFFF, &columns, &rows, world.Paths(), &result, &overlaps,
                                 &overlapCount, &seams, &seamCount, &crop);
    }
    ~StitchedWorld() { MosReleaseStitch(stitch); }
    StitchedWorld(const StitchedWorld&) = delete;

    // The bytes of the result's block.
    std::vector<uint8_t> Pixels() const {
        // The header comes first, then rows padded to 4 bytes: 5 pixels take 16 bytes, not 15.
        auto* block = static_cast<const uint8_t*>(stitch->result.get());
        const int width = WidthOf(stitch->canvas), height = HeightOf(stitch->canvas);
        return {block, block + sizeof(BITMAPINFOHEADER) + size_t(RowStride(width)) * height};
    }
};
