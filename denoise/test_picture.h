// A photograph of known content for the tests: two plain areas with a straight edge between them, stripes,
// and the noise of a sensor.
#pragma once

#include "denoise/denoise.h"
#include "denoise/image/image_formats.h"

#include <cmath>
#include <cstring>
#include <memory>
#include <random>

namespace denoise {

// Owns its pixels: the constructor obtains them and the destructor gives them back, so a copy gets
// pixels of its own and assignment is ruled out.
struct TestPicture {
    DenoiseImage image = {};

    TestPicture(int32_t format, int width, int height) {
        if (NRX_CreateImgData(nullptr, &image, format, width, height) != 0)
            throw std::bad_alloc();
        // Padding at the row ends is cleared too, because operator== compares whole strides.
        memset(image.pixels, 0, Bytes());
    }
    TestPicture(const TestPicture& other)
        : TestPicture(other.image.format, other.image.width, other.image.height) {
        memcpy(image.pixels, other.image.pixels, Bytes());
    }
    ~TestPicture() { NRX_ReleaseImgData(nullptr, &image); }
    TestPicture& operator=(const TestPicture&) = delete;

    // Sums stride times rows over the planes. Callers count these bytes from image.pixels, so the
    // planes must lie there one after the other.
    size_t Bytes() const {
        const ImageView view = ViewOf(image);
        size_t bytes = 0;
        for (int i = 0; i < view.format->PlaneCount(); ++i)
            bytes += view.stride[i] * view.format->Rows(i, view.height);
        return bytes;
    }
    // Both pictures must have the same format and size, since the byte count comes from this one
    // alone.
    bool operator==(const TestPicture& other) const {
        return memcmp(image.pixels, other.image.pixels, Bytes()) == 0;
    }

    // The 8-bit luminance, or another channel.
    double At(int x, int y, int channel = 0) const {
        const ImageView view = ViewOf(image);
        const Format& format = *view.format;
        const ChannelLayout layout = format.Channel(channel);
        const int column = channel == 0 ? x : x / format.ColumnsPerChroma();
        const uint8_t* row = view.At(layout.plane, 0, y);
        // Fourteen significant bits become the 8-bit scale and keep their fraction: 10880 / 64 is
        // 170.
        return format.type == SampleType::kU16
                   ? reinterpret_cast<const uint16_t*>(row)[layout.Index(column)] / 64.0
                   : row[layout.Index(column)];
    }
};

constexpr int kDark = 70, kBright = 170;

// The edge stands in the middle; the lowest quarter has stripes.
inline TestPicture NoisyPicture(int32_t format, int width, int height, double sigma) {
    TestPicture source(kDenoiseBGR, width, height);
    // A fixed seed gives every call with the same arguments the same noise.
    std::mt19937 random(7);
    std::normal_distribution<double> noise(0, sigma);
    for (int y = 0; y < height; ++y) {
        auto* row = static_cast<uint8_t*>(source.image.pixels) + y * source.image.stride;
        for (int x = 0; x < 3 * width; ++x) {
            // x counts samples, three to a pixel, so x / 3 is the column. At height 256 the
            // stripes begin at row 192, eight columns wide and eight apart.
            const bool striped = y >= height - height / 4 && x / 3 % 16 < 8;
            const int value = x / 3 < width / 2 ? kDark : kBright;
            // Noise can leave the range of a byte, and converting such a double without the clamp
            // would be undefined.
            row[x] = static_cast<uint8_t>(std::clamp(value + (striped ? 40 : 0) + noise(random), 0.0, 255.0));
        }
    }
    if (format == kDenoiseBGR)
        return source;
    TestPicture result(format, width, height);
    NRX_ImgFmtTrans(&source.image, &result.image);
    return result;
}

struct HandleDeleter {
    void operator()(DenoiseHandle* handle) const { NRX_ReleaseHandle(handle); }
};
using Handle = std::unique_ptr<DenoiseHandle, HandleDeleter>;

inline Handle MakeHandle(DenoisePool* pool = nullptr) {
    DenoiseHandle* handle;
    NRX_CreateHandle(pool, &handle);
    return Handle(handle);
}

} // namespace denoise
