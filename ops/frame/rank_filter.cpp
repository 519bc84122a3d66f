/*
 * Slides a square window over the target in a snake, right along one row and left along the next,
 * and keeps a histogram for each channel. A move adds one line of samples and removes another
 * instead of counting the whole square again. The value last written stays with the counts and is
 * the starting point of the next search, which is short where neighbours are alike.
 */
#include "ops/frame/rank_filter.h"

namespace ops {
namespace {

// The counts of a window that slides, and where the rank lies in them.
template <int32_t kSize>
class Window {
public:
    explicit Window(int32_t rank) : rank_(rank) {}

    template <int32_t kChange>
    void Count(const uint8_t* pixel, ptrdiff_t step, int32_t length) {
        int32_t passed[kSize] = {};
        for (int32_t i = 0; i < length; ++i, pixel += step) {
            for (int32_t c = 0; c < kSize; ++c) {
                counts_[c][pixel[c]] += kChange;
                // Keeps upToValue_ equal to the number of samples at or below value_, which Write
                // relies on.
                passed[c] += pixel[c] <= value_[c];
            }
        }
        for (int32_t c = 0; c < kSize; ++c)
            upToValue_[c] += kChange * passed[c];
    }

    void Write(uint8_t* pixel) {
        for (int32_t c = 0; c < kSize; ++c) {
            int32_t value = value_[c], upTo = upToValue_[c];
            // Climbs until rank_ samples are covered, then steps down while fewer values would
            // still do. With 4 samples of 10, 5 of 20 and rank 5, value 10 covers 4, so it climbs
            // to 20, which covers 9. The rank must lie between 1 and the window's area, or the
            // search leaves the table.
            while (upTo < rank_)
                upTo += counts_[c][++value];
            while (upTo - counts_[c][value] >= rank_)
                upTo -= counts_[c][value--];
            value_[c] = value;
            upToValue_[c] = upTo;
            pixel[c] = static_cast<uint8_t>(value);
        }
    }

private:
    const int32_t rank_;
    int32_t value_[kSize] = {}, upToValue_[kSize] = {};
    // Radius 127 gives 255 * 255 = 65025 samples, which still fits 16 bits.
    uint16_t counts_[kSize][256] = {};
};

// To the right in one row, to the left in the next.
template <int32_t kSize>
void Slide(const Pixels& source, int32_t radius, int32_t rank, const Pixels& target) {
    const int32_t side = 2 * radius + 1;
    const auto [left, top, right, bottom] = target.rect;
    Window<kSize> window(rank);
    // One row short of the full window; the loop below adds the bottom row.
    for (int32_t y = top - radius; y < top + radius; ++y)
        window.template Count<1>(source.At(left - radius, y), kSize, side);
    for (int32_t x = left, y = top, step = 1; y < bottom; ++y, step = -step) {
        window.template Count<1>(source.At(x - radius, y + radius), kSize, side);
        window.Write(target.At(x, y));
        for (int32_t moves = right - left - 1; moves > 0; --moves) {
            window.template Count<-1>(source.At(x - step * radius, y - radius), source.stride, side);
            x += step;
            window.template Count<1>(source.At(x + step * radius, y - radius), source.stride, side);
            window.Write(target.At(x, y));
        }
        // Drops the top row while x stays at the end where this row finished, so the next one
        // starts there.
        window.template Count<-1>(source.At(x - radius, y - radius), kSize, side);
    }
}

} // namespace

void RankFilter(const Pixels& source, int32_t radius, int32_t rank, const Pixels& target) {
    (target.pixelSize == 1 ? Slide<1> : Slide<kChannels>)(source, radius, rank, target);
}

} // namespace ops
