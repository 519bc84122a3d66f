// Private: the pixels of a span row by row, whether they lie there, repeat, or are one value.
#pragma once

#include "skin/engine/image_records.h"

#include <vector>

class SpanRows {
public:
    SpanRows(const LayerSpan& span, int bytesPerPixel, int width);

    // The whole width of a row, until the next call.
    const uint8_t* Row(int y);

private:
    void Repeat(const uint8_t* period, int periodBytes, int start);

    const LayerSpan& span_;
    const int bytesPerPixel_;
    const int rowBytes_;
    bool repeatsAcross_ = false;
    int builtRow_ = -1; // of the period
    std::vector<uint8_t> built_;
};
