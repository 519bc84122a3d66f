// Gives each pixel the mean brightness of the largest window around it that holds no edge; near edges, that
// of its similar neighbours. Windows end 6 pixels beyond the block.
#include "ops/filters/filters.h"
#include "ops/frame/operation.h"

#include <array>

using namespace ops;

namespace {

// The margin must hold the longest reach in Settings. That is 6, after the pixel, at the greatest
// size of 12.5.
constexpr int32_t kMargin = 6, kScaleStep = 6;

// Pixels before and after the one in the middle.
struct Reach {
    int32_t before, after;

    // The right and bottom ends are exclusive, as SumOf expects. Windows are cut off at the
    // bounds, so they hold fewer pixels there.
    RECT Around(int32_t x, int32_t y, const RECT& bounds) const {
        return Intersect({x - before, y - before, x + after + 1, y + after + 1}, bounds);
    }
};

struct Settings {
    // A gradient above this is an edge. A third of it is the limit for similar neighbours.
    int32_t edge;
    std::vector<Reach> scales; // the largest first
    Reach similar;

    Settings(const SmartBlurParams& params, int32_t bits) {
        // Grows ever more slowly and is flat at 1 / (2 * factor). The ranges below stop there, so
        // a larger parameter never gives a smaller result.
        const auto damped = [](double value, double factor) { return value * (1 - factor * value); };
        // Radius 1000 goes from 100 to 50, 25 and 12.5; radius 300 ends near 11.8.
        const double size =
            damped(damped(damped(double{0.1f} * std::clamp(params.radius, 1, 1000), 0.005f), 0.01f), 0.02f);
        // Threshold 1000 becomes 50 and then 300, or 256 times that for 16-bit samples.
        edge = static_cast<int32_t>(damped(double{0.1f} * std::clamp(params.threshold, 1, 1000), 0.005f) *
                                    (bits == kPixel48 ? 1536 : 6));
        // Size 12.5 gives two windows, {5, 6} and {2, 3}. Below size 6 there are none and only
        // similar neighbours count.
        for (int32_t i = 0; i < static_cast<int32_t>(size / kScaleStep); ++i)
            scales.push_back({static_cast<int32_t>((size - kScaleStep * i - 1) * 0.5),
                              static_cast<int32_t>((size - kScaleStep * i) * 0.5)});
        // At least 3 pixels wide; an even side has its extra pixel after the middle. Size 12.5
        // gives side 10 and {4, 5}.
        const auto side = static_cast<int32_t>(std::max(0.8 * size, 3.0) + 0.5);
        similar = {(side - 1) / 2, side / 2};
    }
};

// Values over a rectangle, counted from its corner.
template <class Value>
class Plane {
public:
    // The values start at zero, which the first row and column of sums_ rely on.
    Plane(int32_t width, int32_t height) : width_(width), values_(size_t(width) * height) {}
    Value& operator()(int32_t x, int32_t y) { return values_[size_t(y) * width_ + x]; }

private:
    int32_t width_;
    std::vector<Value> values_;
};

// The shares of blue, green and red in a pixel's brightness.
struct Shares {
    std::array<int32_t, kChannels> of;

    int32_t Brightness() const { return of[0] + of[1] + of[2]; }
    int32_t DistanceTo(const Shares& other) const {
        return std::abs(of[0] - other.of[0]) + std::abs(of[1] - other.of[1]) + std::abs(of[2] - other.of[2]);
    }
};

// Works on one block and its margin. The constructor prepares brightness and running sums, so that
// Write can test a window for edges and take its mean with four look-ups each, whatever its size.
template <class Sample>
class SmartBlur {
public:
    // The corner of the source is (0, 0).
    SmartBlur(const Pixels& source, const Settings& settings)
        : source_(source), settings_(settings), width_(source.Width()), height_(source.Height()),
          shares_(width_, height_), sums_(width_ + 1, height_ + 1) {
        for (int32_t y = 0; y < height_; ++y) {
            for (int32_t x = 0; x < width_; ++x) {
                const Sample* pixel = source.At<Sample>(x, y);
                // Each share is cut to a whole number, so white in bytes is 25 + 153 + 76 = 254.
                // Means are compared with brightness made the same way, so flat areas don't
                // darken.
                shares_(x, y) = {{pixel[kBlue] / 10, 6 * pixel[kGreen] / 10, 3 * pixel[kRed] / 10}};
            }
        }
        // Without scales MeanAt never reads the sums. All shares must be ready by now, because
        // GradientAt looks at the row below.
        for (int32_t y = 0; y < height_ && !settings.scales.empty(); ++y) {
            Sums row;
            for (int32_t x = 0; x < width_; ++x) {
                row = {row.edges + (GradientAt(x, y) > settings.edge),
                       row.brightness + shares_(x, y).Brightness()};
                // One row and column larger than the source, so windows that touch its top or left
                // need no special case.
                sums_(x + 1, y + 1) = {sums_(x + 1, y).edges + row.edges,
                                       sums_(x + 1, y).brightness + row.brightness};
            }
        }
    }

    void Write(const Pixels& block) {
        for (int32_t y = block.rect.top; y < block.rect.bottom; ++y) {
            for (int32_t x = block.rect.left; x < block.rect.right; ++x) {
                // The same change goes to all three samples, which alters brightness and keeps the
                // differences between colours unless a sample is clipped.
                const int32_t change = MeanAt(x, y) - shares_(x, y).Brightness();
                for (int32_t c = 0; c < kChannels; ++c)
                    block.At<Sample>(x, y)[c] = Clamped<Sample>(source_.At<Sample>(x, y)[c] + change);
            }
        }
    }

private:
    // Of all above and to the left. They may wrap around; those of a window don't.
    struct Sums {
        // Unsigned, so that wrapping is well defined and cancels out in SumOf. The largest window
        // has 12 * 12 pixels and its own sum stays below 10 million.
        uint32_t edges = 0, brightness = 0;
    };

    // The border takes that of the pixels next to it.
    int32_t GradientAt(int32_t column, int32_t row) {
        // There is no inner pixel to borrow from, and the clamps below would get a lower limit
        // above the upper one.
        if (width_ < 3 || height_ < 3)
            return 0;
        const int32_t x = std::clamp(column, 1, width_ - 2), y = std::clamp(row, 1, height_ - 2);
        int32_t gradient = 0;
        for (int32_t c = 0; c < kChannels; ++c) {
            const auto at = [&](int32_t dx, int32_t dy) { return shares_(x + dx, y + dy).of[c]; };
            // Sobel's weights across and down, added over the shares. A straight step of 120 in
            // grey gives 4 * 120 = 480, which is an edge even at the highest threshold for bytes,
            // 300.
            gradient += std::abs(2 * (at(1, 0) - at(-1, 0)) + at(1, -1) + at(1, 1) - at(-1, -1) - at(-1, 1)) +
                        std::abs(2 * (at(0, 1) - at(0, -1)) + at(-1, 1) + at(1, 1) - at(-1, -1) - at(1, -1));
        }
        return gradient;
    }

    uint32_t SumOf(const RECT& r, uint32_t Sums::*field) {
        return sums_(r.right, r.bottom).*field - sums_(r.left, r.bottom).*field -
               sums_(r.right, r.top).*field + sums_(r.left, r.top).*field;
    }

    int32_t MeanAt(int32_t x, int32_t y) {
        // The first window without an edge wins, so the scales must stay sorted from large to
        // small.
        for (const Reach& scale : settings_.scales)
            if (const RECT window = scale.Around(x, y, source_.rect); SumOf(window, &Sums::edges) == 0)
                return static_cast<int32_t>(SumOf(window, &Sums::brightness)) /
                       (WidthOf(window) * HeightOf(window));
        const RECT window = settings_.similar.Around(x, y, source_.rect);
        const Shares own = shares_(x, y);
        int32_t sum = 0, count = 0;
        for (int32_t v = window.top; v < window.bottom; ++v) {
            for (int32_t u = window.left; u < window.right; ++u) {
                // The pixel itself is at distance 0 and edge is never negative, so count is at
                // least 1 and the division holds.
                const bool isSimilar = 3 * shares_(u, v).DistanceTo(own) <= settings_.edge;
                sum += isSimilar * shares_(u, v).Brightness();
                count += isSimilar;
            }
        }
        return sum / count;
    }

    const Pixels source_;
    const Settings& settings_;
    // Must stand before the planes, which are built from these two.
    const int32_t width_, height_;
    Plane<Shares> shares_;
    Plane<Sums> sums_;
};

template <class Sample>
void BlurBlock(const Pixels& block, const LayerReader& source, const Settings& settings) {
    // Cut to the layer and not padded, so pixels beyond its border don't enter a mean.
    const PixelBuffer fetched =
        source.Fetch(Intersect(Inflated(block.rect, kMargin, kMargin), source.Bounds()));
    // Moves both so that the fetched corner is (0, 0). A block that starts at 100 is fetched from
    // 94 and then starts at 6.
    const int32_t dx = -fetched.rect.left, dy = -fetched.rect.top;
    SmartBlur<Sample>(fetched.MovedBy(dx, dy), settings).Write(block.MovedBy(dx, dy));
}

} // namespace

ZelLayer* zopSmartBlur(ZelLayer* layer, const SmartBlurParams* params, FilterProgress* progress,
                       int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        const int32_t bits = CheckLayer(layer, kColor24 | kColor48);

        // Lives until DrawBlocks returns, as the blocks refer to it without copying.
        const Settings settings(*params, bits);
        const auto blur = bits == kPixel48 ? BlurBlock<uint16_t> : BlurBlock<uint8_t>;
        return DrawBlocks(
            layer, {.progress = progress, .cancelEvery = 1},
            [&](const Pixels& block, const LayerReader& source) { blur(block, source, settings); });
    });
}
