// Operations on layers: tone and colour, filters, geometry, selections and frames, effects.
//
// An operation reads a layer and returns a new one that belongs to no picture and is the caller's, or null.
// The source is never changed. Unless a declaration says otherwise, the result has the source's rectangle,
// block size and format and a copy of its mask, and a FilterError is stored through `error` on every return.
// `progress` and `error` may be null. The work is spread over the cores, but callbacks come on the caller's
// thread, and no exception leaves a call.
//
// "Grey" is a layer of 8 bits whose picture has no palette; other formats are named by their bits per pixel.
//
// The library also exports the interface of denoise/denoise.h.
#pragma once

#include "ops/adjust/adjust.h"
#include "ops/borders/borders.h"
#include "ops/distort/distort.h"
#include "ops/drawing/drawing.h"
#include "ops/filters/filters.h"
#include "ops/frame/frame.h"
#include "ops/geometry/geometry.h"
#include "ops/painting/painting.h"
#include "ops/selection/selection.h"
