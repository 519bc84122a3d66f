#include "denoise/noise/noise_map.h"

#include <gtest/gtest.h>

#include <vector>

using namespace denoise;

namespace {

// The detail of a tile of 16 x 16 map samples, which has two samples for each of them.
struct Detail {
    std::vector<int8_t> samples = std::vector<int8_t>(48 * 48);
    Plane plane;

    Detail() {
        plane.data = reinterpret_cast<uint8_t*>(samples.data());
        plane.type = SampleType::kS8;
        plane.width = plane.height = plane.stride = 48;
        plane.margins = SameMargins(8);
    }
    void Set(int mapX, int mapY, int8_t value) { samples[2 * mapY * 48 + 2 * mapX] = value; }
};

} // namespace

TEST(NoiseMap, RisesAtEdges) {
    Detail detail;
    for (int y = 0; y < 24; ++y) {
        detail.Set(6, y, -9);
        detail.Set(10, y, 8);
        // Texture
        for (int x = 16; x < 24; ++x)
            detail.Set(x, y, x % 2 == y % 2 ? 40 : 0);
    }
    NoiseMap mask(nullptr, {16, 16});
    mask.MarkEdges(nullptr, detail.plane);
    for (int x = 0; x < 24; ++x)
        EXPECT_EQ(mask.Row(12)[x], x == 6 ? 255 : 0) << x;

    for (const auto& [before, raised] : {std::pair(20, 160), {40, 255}}) {
        NoiseMap map(nullptr, {16, 16});
        std::fill_n(map.data.get(), map.stride * map.height, static_cast<uint8_t>(before));
        map.RaiseAtEdges(nullptr, mask);
        EXPECT_EQ(map.Row(12)[15], before);
        // One of four columns is raised before the map is smoothed.
        EXPECT_EQ(map.Row(12)[6], (3 * before + raised) / 4);
    }
}
