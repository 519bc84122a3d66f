// sample_painter FOLDER: five overlapping photographs of the landscape, as if taken by hand from left to
// right.
#include "app/sample/camera_file.h"
#include "app/sample/strip.h"
#include "platform/parallel.h"

#include <cstdio>
#include <filesystem>
#include <numbers>

namespace {

// Renders the landscape once into a wide strip of angles, then cuts five flat pictures from it and
// writes them as lake-1.jpg to lake-5.jpg. Each pixel's ray is turned into a heading and an
// elevation, looked up in the strip, and put through exposure and tone curve. The strip is only
// read by then, so rows can run in parallel.
constexpr SIZE kSize = {1200, 900};
constexpr float kFocalLength = 1100; // pixels
constexpr float kDegree = std::numbers::pi_v<float> / 180;
constexpr int kHour = 17, kSecondsApart = 3;

struct Shot {
    float heading, pitch; // degrees
    float exposure;
};
constexpr Shot kShots[] = {
    {-62, 0.9f, 1.1f}, {-32, 0.3f, 1.05f}, {0, 1, 1}, {31, 0.5f, 1.04f}, {62, 0.8f, 0.98f}};

// A camera's curve: highlights roll off instead of clipping.
uint8_t Develop(float light) {
    // Light of 1 gives 233. However strong the light, the sum stays below 256 and fits the byte.
    return uint8_t(255 * std::pow(1 - std::exp(-1.9f * light), 1 / 1.8f) + 0.5f);
}

std::vector<uint8_t> Photograph(const Strip& strip, const Shot& shot) {
    const float sine = std::sin(shot.pitch * kDegree), cosine = std::cos(shot.pitch * kDegree);
    std::vector<uint8_t> pixels(size_t{3} * kSize.cx * kSize.cy);
    ParallelFor(kSize.cy, [&](int row) {
        uint8_t* pixel = &pixels[size_t{3} * kSize.cx * row];
        const float up = row + 0.5f - kSize.cy / 2;
        // Tilts the ray by the pitch; row 0 is the lowest of the picture.
        const float y = up * cosine + kFocalLength * sine, z = kFocalLength * cosine - up * sine;
        for (int column = 0; column < kSize.cx; column++) {
            const float x = column + 0.5f - kSize.cx / 2;
            const Light light =
                strip.At(shot.heading * kDegree + std::atan2(x, z), std::atan2(y, std::hypot(x, z)));
            for (const float part : {light.blue, light.green, light.red})
                *pixel++ = Develop(part * shot.exposure);
        }
    });
    return pixels;
}

} // namespace

int main(int count, char** arguments) try {
    if (count != 2) {
        std::fputs("Usage: sample_painter FOLDER\n", stderr);
        return 2;
    }
    const std::filesystem::path folder = arguments[1];
    std::filesystem::create_directories(folder);
    // The outer shots reach about 62 + 29 degrees sideways, just within 92. At a picture's side
    // edges a radian takes 1100 * (1 + (600 / 1100)²), or 1427 pixels, hence the factor 1.3.
    const Strip strip(92 * kDegree, 23 * kDegree, 24 * kDegree, 1.3f * kFocalLength);
    for (int i = 0; i < int(std::size(kShots)); i++) {
        std::vector<uint8_t> pixels = Photograph(strip, kShots[i]);
        WriteCameraFile(folder / ("lake-" + std::to_string(i + 1) + ".jpg"), kSize, pixels, kHour,
                        i * kSecondsApart);
    }
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
