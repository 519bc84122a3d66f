// Private to raw/jpeg/. Encodes a picture as a baseline stream with the standard tables.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

namespace raw::jpeg {

struct Picture {
    const uint8_t* pixels; // blue, green, red; the bottom row first
    int width, height, stride;
    bool isGray = false; // one byte a pixel, and a stream without chroma

    bool IsEncodable() const;
};

enum class Chroma { kFull, kHalfWidth, kHalfHeight, kHalfBoth };

// Takes the next piece of the stream; false stops the encoding.
using Sink = std::function<bool(std::span<const uint8_t>)>;

// `exif` is the body of the APP1 segment; without one the stream gets a JFIF segment. May throw bad_alloc.
bool EncodeJpeg(const Picture& picture, Chroma chroma, int quality, std::span<const uint8_t> exif,
                const Sink& sink);

} // namespace raw::jpeg
