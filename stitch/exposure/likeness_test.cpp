#include "stitch/exposure/likeness.h"
#include "stitch/photographed_world.h"

#include <gtest/gtest.h>

#include <random>

constexpr int kNarrow = 32; // pixels

// The sea, darker towards the camera and to one side. The path says which waves it has, how many tenths of
// those of "a", and whether there is a rock, or grain that only the finer levels show, or it goes on from
// another picture that shares a narrow strip.
static int32_t LoadSea(const char16_t* path, void** dib, void*) {
    constexpr int kWidth = 640, kHeight = 480, kWave = 32;
    auto* block = static_cast<uint8_t*>(std::calloc(1, sizeof(BITMAPINFOHEADER) + 3 * kWidth * kHeight));
    ++PhotographedWorld::blocks;
    auto* header = reinterpret_cast<BITMAPINFOHEADER*>(block);
    header->biSize = sizeof *header;
    header->biWidth = kWidth;
    header->biHeight = kHeight;
    header->biBitCount = 24;
    uint8_t* pixel = block + sizeof(BITMAPINFOHEADER);
    std::minstd_rand random(1);
    const int left = path[1] == u'n' ? kWidth - kNarrow : 0;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x, pixel += 3) {
            const auto waveOf = [&](char sea) {
                return std::hash<std::string>()(std::to_string((left + x) / kWave) + sea +
                                                std::to_string(y / kWave)) %
                       24;
            };
            const int tenths = path[1] == u'2' || path[1] == u'3' ? path[1] - u'0' : 0;
            const size_t wave = (waveOf(char(path[0])) * (10 - tenths) + waveOf('a') * tenths) / 10;
            const bool isRock = path[1] == u'r' && std::abs(x - 300) < 60 && std::abs(y - 200) < 60;
            std::fill_n(pixel, 3, uint8_t(isRock ? 0 : 30 + y * 90 / kHeight + x * 90 / kWidth));
            pixel[1] += isRock ? 0 : wave; // only green stands for brightness
            if (path[1] == u'g')
                pixel[1] = uint8_t(std::clamp(pixel[1] + int(random() % 121) - 60, 0, 255));
        }
    *dib = block;
    return 0;
}

TEST(Likeness, WavesAreNotTheSameBecauseTheSeaGetsDarker) {
    const struct {
        const char *first, *second;
        bool fits;
        int points = 24;
        int size = 100; // of the second picture: percent
    } cases[] = {{"a", "a", true},           {"a", "b", false},           {"a", "b2", false},
                 {"a", "b3", true},          {"ar", "br", true},          {"a", "an", true},
                 {"a", "bn", false},         {"an", "a", true},           {"a", "ag", true},
                 {"a", "b2", true, 25, 115}, {"a", "b2", false, 25, 125}, {"a", "b2", true, 25, 85},
                 {"a", "b2", false, 25, 80}, {"a", "b", false, 40}};
    for (const auto& c : cases) {
        PhotographedWorld world({{c.first, 0, 0, 640, 480}, {c.second, 0, 0, 640, 480}});
        StitchCallbacks callbacks = world.Callbacks();
        callbacks.loadImage = LoadSea;
        StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionPlanar, &callbacks);
        ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
        NeighbourLink& link = stitch->grid.entries[0].right;
        for (int i = 0; i < c.points; i++)
            link.points.push_back({100 + 10 * i, 10 * i, i * c.size / 10, i * c.size / 10});
        link.transform = Matrix3d::Identity();
        if (c.second[1] == 'n')
            link.transform.m02 = (640 - kNarrow) >> stitch->finestLevel;
        if (c.first[1] == 'n') // at its right the neighbour holds a whole block only where blocks overlap
            link.transform.m02 = -((640 - kNarrow) >> stitch->finestLevel);
        JudgeLinks(*stitch, stitch->grid.Pairs());
        EXPECT_EQ(link.fits, c.fits) << c.first << c.second << c.points << " " << c.size;
        MosReleaseStitch(stitch);
    }
}
