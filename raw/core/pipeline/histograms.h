// Private to raw/. The two histograms for the host, of kIspHistogramSize counts. Null wants none.
#pragma once

#include "raw/core/context/pixel_walk.h"

namespace raw {

// All samples on a logarithmic scale, moved by the record's exposure and smoothed.
void BuildLogHistogram(const RecordValues& record, uint32_t* histogram, PixelBlock image);
void BuildLumaHistogram(uint32_t* histogram, PixelBlock image);

} // namespace raw
