// For tests: a world that can be photographed from its middle in any direction, and a host that hands the
// photographs to the engine.
#pragma once

#include "platform/drawing/bitmaps.h"
#include "platform/numbers.h"
#include "stitch/session/host_callbacks.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <map>
#include <numbers>
#include <string>
#include <vector>

struct Photograph {
    std::string name;
    double yaw, pitch; // degrees to the right and up; pixels on a flat wall
    int width = 320, height = 240;
    bool flat = false; // a copy of a piece of the wall
};

class PhotographedWorld {
public:
    static constexpr double kFocalLength = 300; // pixels

    explicit PhotographedWorld(const std::vector<Photograph>& photographs) {
        Create();
        for (const Photograph& photograph : photographs) {
            const std::u16string path(photograph.name.begin(), photograph.name.end());
            album_[path] = photograph;
            paths_.resize(paths_.size() + kPathUnits);
            path.copy(paths_.data() + paths_.size() - kPathUnits, kPathUnits - 1);
            sizes_.push_back({photograph.width, photograph.height});
        }
    }

    PhotographedWorld(const PhotographedWorld&) = delete;
    // The engine keeps the callbacks of the last stitch.
    ~PhotographedWorld() { SetHost({}); }

    // In the order given; the engine may write a new order into the paths.
    char16_t* Paths() { return paths_.data(); }
    const ImageSize* Sizes() const { return sizes_.data(); }
    int Count() const { return int(sizes_.size()); }
    std::string Names() const {
        std::string names;
        for (const char16_t* path = paths_.data(); path < paths_.data() + paths_.size(); path += kPathUnits) {
            names += names.empty() ? "" : " ";
            for (const char16_t* unit = path; *unit; ++unit)
                names += char(*unit);
        }
        return names;
    }

    StitchCallbacks Callbacks() {
        StitchCallbacks callbacks{};
        callbacks.userData = this;
        callbacks.progress = [](int32_t percent, int32_t* cancel, void* world) {
            auto& reports = static_cast<PhotographedWorld*>(world)->reports;
            reports.push_back(percent);
            *cancel = int(reports.size()) == static_cast<PhotographedWorld*>(world)->cancelAt;
        };
        callbacks.loadImage = [](const char16_t* path, void** dib, void* world) {
            return static_cast<PhotographedWorld*>(world)->Develop(path, dib);
        };
        callbacks.releaseImage = [](void** dib, void*) {
            Free(*dib);
            *dib = nullptr;
        };
        callbacks.fetchResult = [](void* dib, void* world) {
            const std::vector<uint8_t>& shown = static_cast<PhotographedWorld*>(world)->shown;
            if (shown.empty())
                return int32_t{kStitchNoPicture};
            std::copy(shown.begin(), shown.end(), static_cast<uint8_t*>(dib));
            return int32_t{0};
        };
        callbacks.allocate = [](uint32_t bytes) { return Allocate(bytes); };
        callbacks.lock = [](void* block) { return block; };
        callbacks.unlock = [](void*) { return 0; };
        callbacks.free = Free;
        return callbacks;
    }

    std::vector<int> reports;                  // every percentage that the engine told
    std::vector<uint8_t> shown;                // the block of the result that the host shows
    int cancelAt = -1;                         // the number of the report that is answered with a cancel
    static inline std::atomic<int> blocks = 0; // of the host's memory, not yet given back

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

private:
    static constexpr int kPathUnits = 260;
    static constexpr int kMapWidth = 2160, kMapHeight = 1080; // of all directions

    static void* Allocate(size_t bytes) {
        ++blocks;
        return std::calloc(1, bytes);
    }
    static void Free(void* block) {
        --blocks;
        std::free(block);
    }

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

    int32_t Develop(const char16_t* path, void** dib) const {
        const auto found = album_.find(path);
        if (found == album_.end())
            return 77;
        const auto& [name, yaw, pitch, width, height, flat] = found->second;
        const int stride = RowStride(width);
        auto* block = static_cast<uint8_t*>(Allocate(sizeof(BITMAPINFOHEADER) + size_t(stride) * height));
        auto* header = reinterpret_cast<BITMAPINFOHEADER*>(block);
        header->biSize = sizeof *header;
        header->biWidth = width;
        header->biHeight = height;
        header->biPlanes = 1;
        header->biBitCount = 24;
        const double a = yaw * std::numbers::pi / 180, b = pitch * std::numbers::pi / 180;
        for (int row = 0; row < height; ++row) {
            uint8_t* pixels = block + sizeof *header + size_t(row) * stride;
            for (int column = 0; column < width; ++column) {
                // The camera looks along -z; stored rows run upwards.
                const double x = column - (width - 1) / 2.0, y = row - (height - 1) / 2.0;
                if (flat) {
                    LookAtWall(x + yaw, y + pitch, pixels + 3 * column);
                    continue;
                }
                const double up = y * std::cos(b) + kFocalLength * std::sin(b);
                const double ahead = kFocalLength * std::cos(b) - y * std::sin(b);
                const double right = x * std::cos(a) + ahead * std::sin(a);
                const double front = ahead * std::cos(a) - x * std::sin(a);
                Look(std::atan2(right, front), std::atan2(up, std::hypot(right, front)), pixels + 3 * column);
            }
        }
        *dib = block;
        return 0;
    }

    std::vector<float> map_;
    std::map<std::u16string, Photograph> album_;
    std::vector<char16_t> paths_;
    std::vector<ImageSize> sizes_;
};
