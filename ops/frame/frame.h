// What all operations share, and the drivers with which a caller can run a filter of its own over a layer.
// Part of ops/ops.h.
#pragma once

#include "imaging/imaging.h"

enum FilterError : int32_t {
    kFilterDone = 0,
    kFilterFailed = 1,   // also: cancelled, out of memory
    kFilterArgument = 2, // no layer, no record, or a value that is refused
    kFilterFormat = 3,
};

// Some operations narrow start and end in place, so a caller fills the record afresh for every call.
struct FilterProgress {
    int32_t start, end; // the positions of no work and of all work done
    void* user;
    ProgressFunction progress; // may be null
    CancelFunction cancel;     // may be null
};

// ---- Drivers. They call back on the caller's thread, row by row and from left to right, with rectangles in
// layer coordinates. A callback answers 0 to fail the whole call.

struct FilterProcContext {
    FilterProgress* progress;
    int32_t done;  // blocks; goes on counting from call to call
    int32_t total; // blocks of the whole job
    void* user;
};

using BlockFilterCallback = int32_t (*)(BlockRecord* destination, BlockRecord* source, int32_t bitsPerPixel,
                                        void* user);
using LayerBlockCallback = int32_t (*)(BlockRecord* destination, ZelLayer* source, int32_t bitsPerPixel,
                                       void* user);

// With `filtersMask` the callback is also run over the mask, with 8 bits; without, the mask is copied.

// The source is the layer's pixels of the same rectangle. Cells without a block stay empty.
EXPORTED_C ZelLayer* ZopProc_PixelUnCorrelation_Layer(ZelLayer* layer, BlockFilterCallback callback,
                                                      FilterProcContext* context, int32_t filtersMask);

// The source has a margin, as far as the layer reaches: the first int32_t of the context's user record. A
// layer whose mask is filtered gets no margins.
EXPORTED_C ZelLayer* ZopProc_VelyPixelUnCorrelation_Layer(ZelLayer* layer, BlockFilterCallback callback,
                                                          FilterProcContext* context, int32_t filtersMask);

// The callback reads the layer by itself; the rows of the destination are not padded. Two names, one driver.
EXPORTED_C ZelLayer* ZopProc_PixelProcess_Layer(ZelLayer* layer, LayerBlockCallback callback,
                                                FilterProcContext* context, int32_t filtersMask);
EXPORTED_C ZelLayer* ZopProc_BlockProcess_Layer(ZelLayer* layer, LayerBlockCallback callback,
                                                FilterProcContext* context, int32_t filtersMask);

// Both buffers hold the fetched rectangle in rows without padding. `resultInSource` says in which of them the
// tile is left; it starts as 1 and keeps its value from tile to tile.
using NeighbourhoodCallback = int32_t (*)(uint8_t* source, uint8_t* destination, const RECT* fetched,
                                          const RECT* tile, int32_t bitsPerPixel, int32_t* resultInSource,
                                          void* user);

struct NeighbourhoodParams {
    FilterProgress* progress;
    int32_t keepMask;     // 0: the mask is filtered too
    int32_t marginBefore; // left and above
    int32_t marginAfter;  // right and below
    NeighbourhoodCallback callback;
    void* user;
};

// The tiles are the layer's blocks.
EXPORTED_C ZelLayer* ZopProc_PixelCorrelation_Layer(ZelLayer* layer, const NeighbourhoodParams* params);
