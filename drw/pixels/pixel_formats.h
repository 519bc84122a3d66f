// Private: how one pixel of each format is written and blended. Pixel<format> has its size in bytes, Write
// and Blend.
//
// A blend weight runs from 0 (nothing) to 255; from 240 on the colour replaces the pixel, except in 8-bit
// canvases, where only 255 does. The colour bytes are those of the canvas: red and blue are exchanged before
// they get here.
#pragma once

#include "drw/drw.h"

#include <cstring>

constexpr int32_t kOpaqueWeight = 240;

inline int32_t Channel(uint32_t color, int index) {
    return static_cast<int32_t>(color >> (8 * index) & 255);
}

// (to - from) may be negative: the shift rounds down.
inline uint8_t Towards(int32_t from, int32_t to, int32_t factor) {
    return static_cast<uint8_t>(from + (((to - from) * factor) >> 8));
}

// Blends two channels, 16 bits apart, with one multiplication. The overflow is meant: the lower channel's
// borrow can take one from the upper.
inline uint32_t PairTowards(uint32_t from, uint32_t to, uint32_t factor) {
    return from + (((to - from) * factor) >> 8);
}

template <DrawPixelFormat format>
struct Pixel;

template <>
struct Pixel<kDrawGray8> {
    static constexpr int32_t kBytes = 1;
    static void Write(uint8_t* p, uint32_t color) { *p = static_cast<uint8_t>(color); }
    static void Blend(uint8_t* p, uint32_t color, int32_t weight) {
        if (weight)
            *p = Towards(*p, Channel(color, 0), weight + 1);
    }
};

// 16-bit words whose middle channel is moved out of the way, so that one multiplication blends all three.
template <uint32_t outerBits, uint32_t middleBits, int middleShift, int levelBits>
struct PackedPixel {
    static constexpr int32_t kBytes = 2;

    static uint32_t Spread(uint32_t word) { return (word & middleBits) << middleShift | (word & outerBits); }

    static void BlendWords(uint8_t* p, uint32_t source, int32_t weight) {
        uint16_t word;
        std::memcpy(&word, p, 2);
        const uint32_t from = Spread(word);
        const uint32_t factor = static_cast<uint32_t>(weight >> (8 - levelBits)) + 1;
        constexpr uint32_t kAll = middleBits << middleShift | outerBits;
        const uint32_t mixed = ((((Spread(source) - from) * factor) >> levelBits) + from) & kAll;
        word = static_cast<uint16_t>(mixed | mixed >> middleShift);
        std::memcpy(p, &word, 2);
    }

    static void Store(uint8_t* p, uint32_t word) {
        const auto low = static_cast<uint16_t>(word);
        std::memcpy(p, &low, 2);
    }
};

template <class Layout, class Packed>
struct WordPixel {
    static constexpr int32_t kBytes = 2;
    static void Write(uint8_t* p, uint32_t color) { Packed::Store(p, Layout::Word(color)); }
    static void Blend(uint8_t* p, uint32_t color, int32_t weight) {
        if (weight >= kOpaqueWeight) {
            Write(p, color);
        } else if (weight) {
            Packed::BlendWords(p, Layout::Word(color), weight);
        }
    }
};

struct Layout12 {
    static uint32_t Word(uint32_t c) { return (c >> 4 & 15) << 8 | (c >> 12 & 15) << 4 | (c >> 20 & 15); }
};
struct Layout15 {
    static uint32_t Word(uint32_t c) { return (c >> 3 & 31) << 10 | (c >> 11 & 31) << 5 | (c >> 19 & 31); }
};
struct Layout16 {
    static uint32_t Word(uint32_t c) { return (c >> 3 & 31) << 11 | (c >> 10 & 63) << 5 | (c >> 19 & 31); }
};

template <>
struct Pixel<kDrawRgb12> : WordPixel<Layout12, PackedPixel<0xF0F, 0x0F0, 12, 4>> {};
template <>
struct Pixel<kDrawRgb12Plain> : Pixel<kDrawRgb12> {};
template <>
struct Pixel<kDrawRgb15> : WordPixel<Layout15, PackedPixel<0x7C1F, 0x3E0, 16, 5>> {};
template <>
struct Pixel<kDrawRgb16> : WordPixel<Layout16, PackedPixel<0xF81F, 0x7E0, 16, 5>> {};

template <>
struct Pixel<kDrawRgb18> {
    static constexpr int32_t kBytes = 3;
    static void Write(uint8_t* p, uint32_t c) {
        Store(p, (c >> 2 & 63) << 12 | (c >> 10 & 63) << 6 | (c >> 18 & 63));
    }
    static void Blend(uint8_t* p, uint32_t color, int32_t weight) {
        if (weight >= kOpaqueWeight)
            return Write(p, color);
        if (!weight)
            return;
        const uint32_t bits = p[0] | p[1] << 8 | p[2] << 16;
        const auto factor = static_cast<uint32_t>(weight) + 1;
        const uint32_t greenBlue = (bits >> 6 & 63) << 18 | (bits & 63) << 2;
        const uint32_t pair = PairTowards(greenBlue, (color >> 8 & 255) << 16 | (color >> 16 & 255), factor);
        const uint32_t red = Towards((bits >> 12 & 63) << 2, Channel(color, 0), weight + 1);
        Store(p, red >> 2 << 12 | (pair >> 18 & 63) << 6 | (pair >> 2 & 63));
    }

private:
    static void Store(uint8_t* p, uint32_t bits) {
        p[0] = static_cast<uint8_t>(bits);
        p[1] = static_cast<uint8_t>(bits >> 8);
        p[2] = static_cast<uint8_t>(bits >> 16);
    }
};

// Three colour bytes in memory, red at `red` and blue at `blue`.
template <int red, int blue>
struct BytePixel {
    static void Write(uint8_t* p, uint32_t color) {
        p[red] = static_cast<uint8_t>(color);
        p[1] = static_cast<uint8_t>(color >> 8);
        p[blue] = static_cast<uint8_t>(color >> 16);
    }
    static void Blend(uint8_t* p, uint32_t color, int32_t weight) {
        if (weight >= kOpaqueWeight)
            return Write(p, color);
        if (!weight)
            return;
        const uint32_t greenBlue = static_cast<uint32_t>(p[1]) << 16 | p[blue];
        const uint32_t pair = PairTowards(greenBlue, (color >> 8 & 255) << 16 | (color >> 16 & 255),
                                          static_cast<uint32_t>(weight) + 1);
        p[blue] = static_cast<uint8_t>(pair);
        p[1] = static_cast<uint8_t>(pair >> 16);
        p[red] = Towards(p[red], Channel(color, 0), weight + 1);
    }
};

template <>
struct Pixel<kDrawRgb24> : BytePixel<2, 0> {
    static constexpr int32_t kBytes = 3;
};

template <>
struct Pixel<kDrawRgb32> : BytePixel<0, 2> {
    static constexpr int32_t kBytes = 4;
    static void Write(uint8_t* p, uint32_t color) {
        color &= 0xFFFFFF;
        std::memcpy(p, &color, 4);
    }
    static void Blend(uint8_t* p, uint32_t color, int32_t weight) {
        BytePixel::Blend(p, color, weight);
        if (weight)
            p[3] = 0;
    }
};

// The colours are multiplied by alpha; the pixel's own alpha moves towards 256.
template <>
struct Pixel<kDrawRgba32> {
    static constexpr int32_t kBytes = 4;
    static void Write(uint8_t* p, uint32_t color) {
        color |= 0xFF000000;
        std::memcpy(p, &color, 4);
    }
    static void Blend(uint8_t* p, uint32_t color, int32_t weight) {
        if (weight >= kOpaqueWeight)
            return Write(p, color);
        const auto factor = static_cast<uint32_t>(weight);
        if (p[3] == 0) {
            for (int i = 0; i < 3; i++)
                p[i] = static_cast<uint8_t>((Channel(color, i) * weight) >> 8);
            p[3] = static_cast<uint8_t>(weight);
            return;
        }
        if (!weight)
            return;
        const uint32_t greenBlue = PairTowards(static_cast<uint32_t>(p[1]) << 16 | p[2],
                                               (color >> 8 & 255) << 16 | (color >> 16 & 255), factor);
        const uint32_t alphaRed =
            PairTowards(static_cast<uint32_t>(p[3]) << 16 | p[0], 256u << 16 | (color & 255), factor);
        p[0] = static_cast<uint8_t>(alphaRed);
        p[1] = static_cast<uint8_t>(greenBlue >> 16);
        p[2] = static_cast<uint8_t>(greenBlue);
        p[3] = static_cast<uint8_t>(alphaRed >> 16);
    }
};
