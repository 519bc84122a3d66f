// Private: where the pixels of a transformed layer come from, and mixing them from the four around that
// place.
#pragma once

#include "imaging/imaging.h"
#include "platform/numbers.h"
#include "platform/rects.h"

#include <array>
#include <vector>

// For each pixel of a row, the source's pixel at or before its place, and the weights of the next column and
// row, of 256.
struct Samples {
    explicit Samples(int32_t count) : columns(count), rows(count), right(count), below(count) {}
    std::vector<int32_t> columns, rows;
    std::vector<uint16_t> right, below;
};

// Maps the rectangle of a source through a matrix. Places are counted from its corner.
class Sampler {
public:
    Sampler(const RECT& source, const TransformMatrix& matrix);
    virtual ~Sampler() = default;

    // Where the source's rectangle comes to lie. Empty when it has no size that a layer can have.
    RECT Bounds() const;

    // The source's pixels that a rectangle of the result is made of, with the next column and row. Places
    // beyond the source take its nearest pixels.
    RECT Needed(const RECT& part) const;

    // The samples of a row of the result from `left` to `right`, which may come closer to each other.
    virtual void Locate(int32_t y, int32_t& left, int32_t& right, Samples& samples) const = 0;

protected:
    struct Point {
        double x, y;
    };
    Point PlaceOf(int32_t x, int32_t y) const;

    const RECT source_;
    const int32_t width_, height_;
    TransformMatrix inverse_;
    std::array<Point, 4> corners_; // of the source's rectangle in the result, in their order around it
};

// For any matrix. Pixels that the source's rectangle does not touch have no samples.
class SlantedSampler final : public Sampler {
public:
    using Sampler::Sampler;
    void Locate(int32_t y, int32_t& left, int32_t& right, Samples& samples) const override;

private:
    std::pair<int32_t, int32_t> Span(int32_t y) const;
};

// Without rotation and shear. At the source's edges pixels are plain means.
class UprightSampler final : public Sampler {
public:
    using Sampler::Sampler;
    void Locate(int32_t y, int32_t& left, int32_t& right, Samples& samples) const override;
};

// A part of a source's pixels, with its last column and row once more.
class SampledPixels {
public:
    SampledPixels(const RECT& part, int32_t pixelSize);

    // Calls read(bytes, part, bytes from row to row).
    template <class Read>
    void Fill(Read read) {
        read(bytes_.data(), part_, step_);
        RepeatEdges();
    }

    void Mix(uint8_t* target, const Samples& samples, int32_t count) const;

private:
    void RepeatEdges();
    const uint8_t* PixelOf(const Samples& samples, int32_t i) const {
        return bytes_.data() + step_ * (samples.rows[i] - part_.top) +
               ptrdiff_t{samples.columns[i] - part_.left} * size_;
    }
    template <int size>
    void MixEach(uint8_t* target, const Samples& samples, int32_t first, int32_t count) const;
    int32_t MixColors(uint8_t* target, const Samples& samples, int32_t count) const;

    RECT part_;
    int32_t size_;
    ptrdiff_t step_;
    std::vector<uint8_t> bytes_;
    bool isEven_ = false; // all bytes are the same
};
