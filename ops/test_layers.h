// Layers and progress records as the tests of this room use them.
#pragma once

#include "ops/frame/operation.h"

#include <gmock/gmock.h>

#include <thread>

using namespace ops;
using testing::ElementsAre;

using Bytes = std::vector<uint8_t>;
using Samples = std::vector<int32_t>;

// Small and odd, so that small layers have many blocks and a mistake at their borders shows.
constexpr SIZE kTestBlock{19, 13};

// Without pixels.
inline OwnedLayer BlankLayer(const RECT& rect, int32_t bitsPerPixel, SIZE block = kTestBlock) {
    OwnedLayer layer = Made(NewLayer(rect, bitsPerPixel));
    Expect(SetPropertyOf(layer, kLayerBlockWidth, block.cx));
    Expect(SetPropertyOf(layer, kLayerBlockHeight, block.cy));
    return layer;
}

// The whole layer in plain numbers, whatever the size of its samples. 0 where it has no block.
class Image {
public:
    explicit Image(ZelLayer* layer) : Image(BoundsOf(layer).right, BoundsOf(layer).bottom, DepthOf(layer)) {
        const PixelBuffer pixels(BoundsOf(layer), PixelSizeOf(bits));
        ReadPixels(layer, pixels);
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = IsWide() ? pixels.Row<uint16_t>(0)[i] : pixels.data[i];
    }
    Image(int32_t width, int32_t height, int32_t bits)
        : width(width), height(height), bits(bits), channels(PixelSizeOf(bits) / (IsWide() ? 2 : 1)),
          samples(size_t(width) * height * channels) {}

    // sample(x, y, channel)
    template <class Sample>
    Image(int32_t width, int32_t height, int32_t bits, Sample sample) : Image(width, height, bits) {
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] =
                sample(int32_t(i / channels % width), int32_t(i / channels / width), int32_t(i % channels));
    }

    bool IsWide() const { return bits == kPixel16 || bits == kPixel48; }

    // Outside the image its edge is repeated.
    int32_t operator()(int32_t x, int32_t y, int32_t channel = 0) const {
        return samples[(size_t(std::clamp(y, 0, height - 1)) * width + std::clamp(x, 0, width - 1)) *
                           channels +
                       channel];
    }
    Samples Pixel(int32_t x, int32_t y) const {
        const auto first = samples.begin() + (ptrdiff_t{y} * width + x) * channels;
        return {first, first + channels};
    }

    OwnedLayer ToLayer(POINT corner = {}, SIZE block = kTestBlock) const {
        OwnedLayer layer = BlankLayer(RectAt(corner, {width, height}), bits, block);
        const PixelBuffer pixels(BoundsOf(layer), PixelSizeOf(bits));
        if (IsWide())
            std::ranges::copy(samples, pixels.Row<uint16_t>(0));
        else
            std::ranges::copy(samples, pixels.data);
        WritePixels(layer, pixels);
        return layer;
    }

    bool operator==(const Image&) const = default;
    friend void PrintTo(const Image& image, std::ostream* out) {
        *out << image.width << " x " << image.height << " " << testing::PrintToString(image.samples);
    }

    int32_t width, height, bits, channels;
    Samples samples;
};

inline Image FlatImage(int32_t width, int32_t height, int32_t bits, int32_t value) {
    return Image(width, height, bits, [&](int32_t, int32_t, int32_t) { return value; });
}

// One row; colour samples are blue, green, red.
inline OwnedLayer RowLayer(int32_t bitsPerPixel, const Samples& samples) {
    Image row(std::ssize(samples) / Image(0, 0, bitsPerPixel).channels, 1, bitsPerPixel);
    row.samples = samples;
    return row.ToLayer();
}

inline OwnedLayer NoiseLayer(const RECT& rect, int32_t bitsPerPixel, uint32_t seed = 1,
                             SIZE block = kTestBlock) {
    Image noise(WidthOf(rect), HeightOf(rect), bitsPerPixel);
    for (int32_t& sample : noise.samples) {
        seed = seed * 1664525 + 1013904223;
        sample = seed >> (noise.IsWide() ? 16 : 24);
    }
    return noise.ToLayer({rect.left, rect.top}, block);
}

inline OwnedLayer WithNoiseMask(OwnedLayer layer) {
    AttachMask(layer, NoiseLayer(RectOf(layer), kPixel8, 77, BlockSizeOf(layer)));
    return layer;
}

// Of what an operation has answered, which is destroyed.
inline Image ImageOf(ZelLayer* result) {
    return Image(Made(result));
}

inline Samples SamplesOf(ZelLayer* result) {
    return ImageOf(result).samples;
}

inline Samples EdgesOf(const RECT& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

// The picture owns the layer.
inline ZelLayer* Insert(const OwnedPicture& picture, OwnedLayer layer) {
    zelInsertLayer(picture, layer, 0);
    return layer.release();
}

// Entry i is blue i, green 2 i, red 3 i.
inline void GivePalette(ZelLayer* layer, int32_t count) {
    HeapBlock block(sizeof(LayerPalette));
    block.As<LayerPalette>()->count = count;
    for (int32_t i = 0; i < 256; ++i)
        block.As<LayerPalette>()->colors[i] = {uint8_t(i), uint8_t(2 * i), uint8_t(3 * i), 0};
    Expect(SetPropertyOf(layer, kLayerPalette, block.Release()));
}

// A progress record that writes down what it hears, and cancels from the n-th question on.
struct Listener : FilterProgress {
    explicit Listener(int32_t start = 0, int32_t end = 100) : FilterProgress{start, end, this, Hear, Ask} {}
    Listener(const Listener&) = delete;

    Samples positions;
    int32_t questions = 0;
    int32_t cancelsAt = INT32_MAX;

private:
    static Listener& Self(void* user) {
        EXPECT_EQ(static_cast<Listener*>(user)->thread_, std::this_thread::get_id());
        return *static_cast<Listener*>(user);
    }
    static void Hear(int32_t position, void* user) { Self(user).positions.push_back(position); }
    static int32_t Ask(void* user) { return ++Self(user).questions >= Self(user).cancelsAt; }

    const std::thread::id thread_ = std::this_thread::get_id();
};
