#include "skin/surface/images/kinds/resampling.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

// Where a row or a column of the target comes from. At an edge there is no second neighbour.
struct Place {
    int first;
    int weight; // of the next one, in 1/255
    bool isEdge;
};

std::vector<Place> PlacesOf(int source, int target, bool isCentred, bool isColor) {
    std::vector<Place> places(target);
    const double step = static_cast<double>(source) / target;
    for (int i = 0; i < target; i++) {
        const double at = isCentred ? step * (i + 0.5) - 0.5 : step * i;
        const int first = static_cast<int>(isColor ? at + 1e-9 : at);
        if (!isColor && at < 0)
            places[i] = {0, 0, true};
        else if (first >= source - 1)
            places[i] = {source - 1, 0, true};
        else
            places[i] = {first, at > first ? static_cast<int>((at - first) * 255 + 0.5) : 0, false};
    }
    return places;
}

inline int Between(int a, int b, int weight) {
    return a + (weight * (b - a) >> 8);
}

} // namespace

void Resample(const PixelRows& source, const PixelRows& target, bool isColor) {
    const int samples = isColor ? 3 : 1;
    if (source.size.cx == target.size.cx && source.size.cy == target.size.cy) {
        for (int y = 0; y < target.size.cy; y++)
            std::memcpy(target.pixels + y * target.stride, source.pixels + y * source.stride,
                        static_cast<size_t>(target.size.cx) * samples);
        return;
    }
    std::vector<Place> columns = PlacesOf(source.size.cx, target.size.cx, true, isColor);
    const std::vector<Place> rows = PlacesOf(source.size.cy, target.size.cy, isColor, isColor);
    if (isColor)
        columns.back() = {source.size.cx - 1, 0, true};

    for (int y = 0; y < target.size.cy; y++) {
        const Place& row = rows[y];
        const uint8_t* upper = source.pixels + row.first * source.stride;
        const uint8_t* lower = row.isEdge ? upper : upper + source.stride;
        uint8_t* out = target.pixels + y * target.stride;
        for (const Place& column : columns) {
            const int at = column.first * samples;
            for (int i = at; i < at + samples; i++)
                *out++ = row.isEdge || column.isEdge
                             ? upper[i]
                             : static_cast<uint8_t>(std::clamp(
                                   Between(Between(upper[i], upper[i + samples], column.weight),
                                           Between(lower[i], lower[i + samples], column.weight), row.weight),
                                   0, 255));
        }
    }
}
