// Private: the sample planes of one tile, a pyramid of them for every channel.
#pragma once

#include "denoise/image/image_formats.h"
#include "denoise/pools/memory_pool.h"

#include <type_traits>

namespace denoise {

struct Margins {
    int left, top, right, bottom;
};

constexpr Margins SameMargins(int size) {
    return {size, size, size, size};
}

// An inner region, which belongs to the tile, with margins of context around it. (windowX, windowY) is where
// the inner region starts in the picture, at the plane's scale; validWidth and validHeight are the picture's
// size at that scale.
struct Plane {
    uint8_t* data = nullptr;
    SampleType type = SampleType::kU8;
    int width = 0, height = 0, stride = 0; // samples, margins included
    Margins margins = {};
    int windowX = 0, windowY = 0;
    int validWidth = 0, validHeight = 0;

    int InnerWidth() const { return width - margins.left - margins.right; }
    int InnerHeight() const { return height - margins.top - margins.bottom; }
    // Where the plane's first column and row lie in the picture.
    int FirstX() const { return windowX - margins.left; }
    int FirstY() const { return windowY - margins.top; }
    // The columns and rows of the plane that lie in the picture.
    Rect Valid() const {
        return {std::max(0, -FirstX()), std::max(0, -FirstY()), std::min(width, validWidth - FirstX()),
                std::min(height, validHeight - FirstY())};
    }

    template <class Sample>
    Sample* Row(int row) const {
        return reinterpret_cast<Sample*>(data) + intptr_t(row) * stride;
    }
    template <class Sample>
    Sample* Inner(int x, int y) const {
        return Row<Sample>(margins.top + y) + margins.left + x;
    }
};

// Calls visit with a sample of the plane's type.
template <class Visit>
void WithSampleOf(SampleType type, Visit visit) {
    switch (type) {
    case SampleType::kU8:
        return visit(uint8_t());
    case SampleType::kS8:
        return visit(int8_t());
    case SampleType::kU16:
        return visit(uint16_t());
    case SampleType::kS16:
        return visit(int16_t());
    }
}

// Fills what lies outside the rectangle by reflection about its edge samples, back and forth where the
// rectangle is smaller than its surroundings.
void MirrorExtend(const Plane& plane, const Rect& inside);
inline void MirrorExtend(const Plane& plane) {
    MirrorExtend(plane, plane.Valid());
}

constexpr int kMostLevels = 5;

// Level 0 is the finest. The detail plane of a level lies in the buffer of its low-pass plane: making the
// detail overwrites the samples there.
struct ChannelPyramid {
    int levels = 0;
    Plane lowPass[kMostLevels];
    Plane detail[kMostLevels];
    PoolArray<uint8_t> buffers[kMostLevels];
};

struct LevelCounts {
    int luminance, chrominance;

    int Of(int channel) const { return channel == 0 ? luminance : chrominance; }
    int Most() const { return std::max(luminance, chrominance); }
};

// The pyramids of Y, Cb and Cr for one tile.
class PyramidSet {
public:
    // `context` is what the finest level needs around the tile; every level keeps at least `detail`. The
    // samples are `type` (unsigned), the details its signed counterpart.
    PyramidSet(DenoisePool* pool, const ImageView& image, SampleType type, const Rect& tile, int context,
               int detail, LevelCounts levels);

    ChannelPyramid channels[3];

private:
    void Build(DenoisePool* pool, ChannelPyramid& channel, SampleType type, Size size, Size valid,
               Margins context, Margins detail);
    void Place(const Rect& tile, Size image);
};

} // namespace denoise
