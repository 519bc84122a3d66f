// Private: things that stand in only one of two overlapping pictures, such as people who walked on. They tell
// nothing about the light, and one red coat would colour a whole panorama.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Marked pixels of a picture at one level; without marks when there is nothing to mark.
struct PixelMarks {
    int width = 0, height = 0, level = 0;
    std::vector<char> marks;

    // For a pixel of any level.
    bool Has(int x, int y, int atLevel) const {
        const int u = (x << atLevel) >> level, v = (y << atLevel) >> level;
        return !marks.empty() && u < width && v < height && marks[std::size_t(v) * width + u];
    }
};

// Two reduced pictures as they lie over each other: three channels a pixel, and which pixels both show.
struct PicturesTogether {
    int width, height;
    std::vector<uint8_t> first, second;
    std::vector<char> shared;

    PicturesTogether(int width, int height)
        : width(width), height(height), first(std::size_t(3) * width * height), second(first.size()),
          shared(std::size_t(width) * height) {}
    void Set(std::size_t pixel, const uint8_t* a, const uint8_t* b) {
        for (int c = 0; c < 3; c++) {
            first[3 * pixel + c] = a[c];
            second[3 * pixel + c] = b[c];
        }
        shared[pixel] = true;
    }
};

// The marks are of `level`, and lie as the pictures were laid together.
PixelMarks FindMovedThings(const PicturesTogether& pictures, int level);
