// Private to raw/. The lists of a parameter record: what the host adds to a picture one entry at a time.
// Copying any of these types copies all that it holds.
#pragma once

#include "raw/core/context/basics.h"
#include "raw/core/context/buffer.h"

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

namespace raw {

constexpr size_t kMaxSpots = 49;
constexpr size_t kMaxHealingPoints = 200;
constexpr size_t kMaxPictureStyles = 200;
constexpr size_t kMaxAdjustments = 20; // of each kind

template <typename Point>
struct MarkedPoint {
    Point point{};
    int32_t mark = 0; // 0 from the setter; the stages' own afterwards
};

// A spot's pixels, row by row, with its patch copied in; and what healing made of them.
struct SolvedPatch {
    using Pixel = std::array<uint16_t, kSamplesPerPixel>;

    Rect area; // from the spot's centre
    int32_t radius = 0;
    LargeVector<Pixel> patched, solution;
};

struct StrokeMask {
    Rect bounds;               // in the full picture, unless stated
    LargeVector<uint8_t> data; // row by row; 0 no effect, 255 full effect

    size_t IndexOf(int32_t x, int32_t y) const {
        return size_t(y - bounds.top) * bounds.Width() + (x - bounds.left);
    }
    uint8_t& At(int32_t x, int32_t y) { return data[IndexOf(x, y)]; }
    uint8_t At(int32_t x, int32_t y) const { return data[IndexOf(x, y)]; }
};

// Indexed by a sample. A table is missing when its values change nothing.
struct EffectTables {
    std::vector<uint16_t> exposure, tone;
    std::shared_ptr<const std::array<Buffer<int32_t>, 3>> hueSaturation; // never changed, so copies share it
};

// What is worked out for a brush when it is set.
struct AdjustTables : EffectTables {
    std::vector<StrokeMask> masks; // one a stroke
};

struct StoredStroke {
    LocalStroke values{}; // its pointers are null
    std::vector<int32_t> xs, ys;
};

struct LocalAdjust {
    LocalAdjustParam values{}; // its pointer is null
    std::vector<StoredStroke> strokes;
    AdjustTables tables;
};

// Two different points, as GraduatedAdjustParam has them.
struct GraduatedLine {
    int32_t x0, y0, x1, y1;
};

struct GraduatedAdjust {
    GraduatedAdjustParam values{};
    EffectTables tables;
    std::optional<GraduatedLine> line; // the last that it was given
};

struct RecordEdits {
    std::vector<MarkedPoint<SpotPoint>> spotPoints;
    std::vector<MarkedPoint<HealingPoint>> healingPoints;
    std::vector<MarkedPoint<RedEyePoint>> redEyePoints;
    std::vector<PictureStyleEntry> pictureStyles;
    std::vector<LocalAdjust> localAdjusts;
    std::vector<GraduatedAdjust> graduatedAdjusts;
};

} // namespace raw
