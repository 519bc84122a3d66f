// For tests: a world that can be photographed from its middle in any direction.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <string>
#include <vector>

struct Photograph {
    std::string name;
    double yaw, pitch; // degrees to the right and up; pixels on a flat wall
    int width = 320, height = 240;
    bool flat = false;               // a copy of a piece of the wall
    double zoom = 1;                 // a longer lens shows the world softer
    double gain = 1;                 // of the levels
    int bareLeft = 0, bareRight = 0; // columns at its sides that show a grey wall
    double shade = 0;                // how much darker it gets from the first row to the last
    double bend = 0;   // how much farther its lens sees at the left and right than in the middle
    double front = 0;  // how much a house front hides of the world
    int date = 0;      // columns at the lower right that it is printed on
    double warmth = 1; // of its white balance: red gains by this, and blue loses
};

class PaintedWorld {
public:
    static constexpr double kFocalLength = 300; // pixels

    PaintedWorld() { Create(); }

    // What there is to see in a direction, in radians to the right and up; blue, green, red.
    void Look(double azimuth, double elevation, uint8_t* colour) const {
        const double u = (azimuth / std::numbers::pi + 1) / 2 * kMapWidth;
        const double v = (elevation / std::numbers::pi + 0.5) * (kMapHeight - 1);
        const int x = int(u), y = std::min(int(v), kMapHeight - 2);
        for (int i = 0; i < 3; ++i) {
            auto at = [&](int column, int row) {
                return double(map_[(size_t(row) * kMapWidth + column % kMapWidth) * 3 + i]);
            };
            const double value = (1 - (v - y)) * ((1 - (u - x)) * at(x, y) + (u - x) * at(x + 1, y)) +
                                 (v - y) * ((1 - (u - x)) * at(x, y + 1) + (u - x) * at(x + 1, y + 1));
            colour[i] = uint8_t(std::clamp(value, 0.0, 255.0));
        }
    }
    void LookAtWall(double x, double y, uint8_t* colour) const {
        Look(x / kFocalLength, y / kFocalLength, colour);
    }

    // Fills rows that run upwards.
    void Expose(const Photograph& photograph, uint8_t* rows, ptrdiff_t stride,
                double focalLength = kFocalLength) const {
        const auto& [name, yaw, pitch, width, height, flat, zoom, gain, bareLeft, bareRight, shade, bend,
                     houseFront, date, warmth] = photograph;
        const double a = yaw * std::numbers::pi / 180, b = pitch * std::numbers::pi / 180;
        for (int row = 0; row < height; ++row) {
            uint8_t* pixels = rows + row * stride;
            for (int column = 0; column < width; ++column) {
                // The camera looks along -z.
                double x = (column - (width - 1) / 2.0) / zoom, y = (row - (height - 1) / 2.0) / zoom;
                const double drawn = 1 + bend * (x * x + y * y) * 4 / (width * width);
                x *= drawn;
                y *= drawn;
                if (flat) {
                    LookAtWall(x + yaw, y + pitch, pixels + 3 * column);
                    continue;
                }
                const double up = y * std::cos(b) + focalLength * std::sin(b);
                const double ahead = focalLength * std::cos(b) - y * std::sin(b);
                const double right = x * std::cos(a) + ahead * std::sin(a);
                const double front = ahead * std::cos(a) - x * std::sin(a);
                Look(std::atan2(right, front), std::atan2(up, std::hypot(right, front)), pixels + 3 * column);
                const int wall =
                    houseFront > 0 ? LookAtFront(std::atan2(right, front), up / std::hypot(right, front)) : 0;
                for (int i = 0; i < 3; ++i)
                    pixels[3 * column + i] =
                        uint8_t(houseFront * wall + (1 - houseFront) * pixels[3 * column + i]);
            }
            const double light = gain * (1 - shade * row / height);
            const double lights[] = {light / warmth, light, light * warmth};
            for (int i = 0; i < 3 * width; ++i)
                pixels[i] = uint8_t(std::min(pixels[i] * lights[i % 3], 255.0));
            std::fill_n(pixels, 3 * bareLeft, kWallGrey);
            std::fill_n(pixels + 3 * (width - bareRight), 3 * bareRight, kWallGrey);
            for (int i = 0; i < date && row >= 20 && row < 50; ++i)
                std::fill_n(pixels + 3 * (width - 20 - i), 3,
                            (i / 5 * 7 + row / 5 * 3) * 2654435761u >> 20 & 1 ? 255 : 0);
        }
    }

private:
    // Windows side by side that look much alike: most of them lack a part above or below.
    static int LookAtFront(double azimuth, double height) {
        constexpr double kWindow = 0.13; // radians
        const int column = int(std::floor(azimuth / kWindow)), row = int(std::floor(height / kWindow));
        const double x = azimuth / kWindow - column, y = height / kWindow - row;
        const auto lacks = [](int window) {
            const uint32_t random = uint32_t(window + 1000) * 2654435761u;
            return (random >> 16) % 100 < 75 ? 0.2 * ((random >> 8) % 100) / 100 : 0;
        };
        const bool isGlass = x > 0.3 && x < 0.8 && std::abs(x - 0.5) > 0.03 &&
                             y > 0.2 + lacks(column * 31 + row) && y < 0.75 - lacks(column * 17 + 5 * row);
        return isGlass ? 60 : 190;
    }

    static constexpr int kMapWidth = 2160, kMapHeight = 1080; // of all directions
    static constexpr uint8_t kWallGrey = 128;

    // Soft random spots of every size, in three colours.
    void Create() {
        map_.assign(size_t(3) * kMapWidth * kMapHeight, 128);
        uint32_t state = 1;
        std::vector<float> spots;
        for (int size : {120, 40, 15, 6}) {
            const int columns = kMapWidth / size, rows = kMapHeight / size + 2;
            spots.resize(size_t(3) * columns * rows);
            for (float& spot : spots) {
                state = state * 1664525u + 1013904223u;
                spot = float(state >> 24) / 255 - 0.5f;
            }
            for (int y = 0; y < kMapHeight; ++y) {
                for (int x = 0; x < kMapWidth; ++x) {
                    const int column = x / size, row = y / size, next = (column + 1) % columns;
                    const float across = float(x % size) / float(size), down = float(y % size) / float(size);
                    auto at = [&](int c, int r, int channel) {
                        return spots[(r * columns + c) * 3 + channel];
                    };
                    for (int i = 0; i < 3; ++i)
                        map_[(size_t(y) * kMapWidth + x) * 3 + i] +=
                            70 *
                            ((1 - down) * ((1 - across) * at(column, row, i) + across * at(next, row, i)) +
                             down * ((1 - across) * at(column, row + 1, i) + across * at(next, row + 1, i)));
                }
            }
        }
    }

    std::vector<float> map_;
};
