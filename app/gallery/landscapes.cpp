/*
 * Computes landscapes pixel by pixel: a sky that pales downwards, with four layers of hills laid
 * over it from far to near. Places are parts of one closed horizon, so pictures of any size and
 * start show the same scene. For the album, strips of it are put into canvases that are made on
 * first use and then shared.
 */
#include "app/gallery/landscapes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

constexpr int kWidth = 160, kHeight = 116;
constexpr int kKinds = 24;    // then they repeat
constexpr double kStep = 0.6; // of a picture, from one to the next

using Rgb = std::array<double, 3>;

Rgb Mix(const Rgb& a, const Rgb& b, double share) {
    const double s = std::clamp(share, 0.0, 1.0);
    return {a[0] + (b[0] - a[0]) * s, a[1] + (b[1] - a[1]) * s, a[2] + (b[2] - a[2]) * s};
}

// A line of hills around the whole horizon, 0 to 1.
double Ridge(double angle, int layer) {
    // Whole factors of the angle make the line meet itself after a full turn. The four waves add
    // up to 0.49 at most, so the result stays between 0.01 and 0.99.
    const double seed = layer * 1.7;
    return 0.5 + 0.26 * std::sin(3 * angle + seed) + 0.14 * std::sin(7 * angle + 2 * seed) +
           0.06 * std::sin(19 * angle + 3 * seed) + 0.03 * std::sin(47 * angle + seed);
}

Rgb ColorAt(double angle, double y, int rows) {
    const Rgb zenith = {74, 128, 186}, horizon = {206, 222, 232};
    Rgb color = Mix(zenith, horizon, y * 2.2);
    struct Layer {
        double top, height;
        Rgb color;
    };
    constexpr Layer kLayers[] = {{0.30, 0.20, {128, 152, 170}},
                                 {0.40, 0.22, {84, 112, 112}},
                                 {0.56, 0.20, {58, 84, 52}},
                                 {0.78, 0.14, {122, 116, 104}}};
    int number = 0;
    for (const Layer& layer : kLayers) {
        // How far the point lies below the ridge, negative above it. For the first layer and a
        // ridge of 0.5, the edge is at 0.30 + 0.20 * 0.5 = 0.40 of the height.
        const double below = y - layer.top - layer.height * (1 - Ridge(angle, number++));
        const Rgb dark = {layer.color[0] * 0.6, layer.color[1] * 0.6, layer.color[2] * 0.6};
        // Measured in rows, the share goes from 0 half a row above the edge to 1 half a row below
        // it.
        color = Mix(color, Mix(layer.color, dark, below * 2.5), below * rows + 0.5); // a smooth edge
    }
    return color;
}

} // namespace

std::vector<uint8_t> LandscapePixels(SIZE size, double start, double span) {
    std::vector<uint8_t> pixels;
    for (int y = 0; y < size.cy; y++)
        for (int x = 0; x < size.cx; x++) {
            const double turn = start + span * x / size.cx;
            const Rgb color = ColorAt(turn * 2 * std::numbers::pi, static_cast<double>(y) / size.cy, size.cy);
            for (int channel : {2, 1, 0})
                pixels.push_back(static_cast<uint8_t>(color[static_cast<size_t>(channel)]));
        }
    return pixels;
}

ObjectRef LandscapeCanvas(int item) {
    // The array is not destroyed at exit, when main has already shut down the libraries that the
    // canvases need.
    static std::array<ObjectRef, kKinds>& canvases = *new std::array<ObjectRef, kKinds>;
    // Item 24 gets the canvas of item 0. The item must not be negative.
    ObjectRef& canvas = canvases[static_cast<size_t>(item % kKinds)];
    if (canvas)
        return canvas;

    // Starts are 1/24 of the horizon apart and a strip spans 1/0.6/24, about 0.069, so neighbours
    // share 40 percent.
    const std::vector<uint8_t> pixels =
        LandscapePixels({kWidth, kHeight}, static_cast<double>(item % kKinds) / kKinds, 1 / kStep / kKinds);
    canvas = ObjectRef::New(kClassCanvas);
    constexpr uint32_t kOpaque = 255;
    const PictureRecord records[] = {
        {sizeof(PictureRecord), kWidth, kHeight, kClassScaledImage, pixels.data(), kPlaneColor, kWidth * 3},
        {sizeof(PictureRecord), 0, 0, kClassSolidImage, &kOpaque, kPlaneAlpha, 0}};
    for (const PictureRecord& record : records) {
        const CanvasSetting setting = {kCanvasPicture, Word(&record)};
        Send(canvas, kCanvasSet, 0, &setting);
    }
    return canvas;
}
