// Bends the layer about its centre: each row is scaled by its distance from the middle row, each column
// likewise.
#include "ops/distort/distort.h"
#include "ops/frame/operation.h"

#include <cmath>

using namespace ops;

namespace {

// Builds a table of scale factors for each direction, then finds a fractional source position for
// every target pixel and blends the four pixels around it. The tables are made once, before any
// block is drawn, and are only read after that. A block walks its places twice, first to learn
// which source rectangle to fetch, then to blend from it.
constexpr int32_t kBits = 10, kOne = 1 << kBits;

// One direction of the layer.
class Axis {
public:
    // A factor below kOne reads nearer the centre, one above it farther out. At distance middle_,
    // amount 100 gives sqrt(0.5), stored as 724, and -100 gives sqrt(1.5), stored as 1254.
    Axis(int32_t side, int32_t amount) : middle_((side + 1) / 2), factors_(middle_ + 1) {
        for (int32_t i = 0; i <= middle_; ++i) {
            const double share = double(i) / middle_;
            factors_[i] = static_cast<int32_t>(
                kOne * std::sqrt(1 - 0.005 * std::clamp(amount, -100, 100) * (share * share)) + 0.5);
        }
    }

    int32_t FactorAt(int32_t at) const { return factors_[std::abs(at - middle_)]; }
    int32_t Scaled(int32_t at, int32_t factor) const { return kOne * middle_ + (at - middle_) * factor; }

private:
    const int32_t middle_;
    std::vector<int32_t> factors_;
};

void BendBlock(const Pixels& block, const LayerReader& source, const Axis& across, const Axis& down) {
    const auto forPlaces = [&](auto visit) {
        for (int32_t y = block.rect.top; y < block.rect.bottom; ++y) {
            for (int32_t x = block.rect.left; x < block.rect.right; ++x) {
                // The factors cross over: the row decides how far x is scaled, and the column how
                // far y is.
                const POINT fine{across.Scaled(x, down.FactorAt(y)), down.Scaled(y, across.FactorAt(x))};
                if (const POINT at{fine.x >> kBits, fine.y >> kBits}; Contains(source.Bounds(), at))
                    visit(block.At(x, y), at, fine.x & (kOne - 1), fine.y & (kOne - 1));
            }
        }
    };
    RECT from{};
    forPlaces([&](uint8_t*, POINT at, int32_t, int32_t) { from = Unite(from, RectAt(at, {2, 2})); });
    if (IsEmpty(from))
        return;
    const PixelBuffer fetched = source.FetchPadded(from);
    forPlaces([&](uint8_t* to, POINT at, int32_t right, int32_t lower) {
        const uint8_t* upperRow = fetched.At(at.x, at.y);
        const auto mixed = [&](const uint8_t* left) {
            return right * left[kChannels] + (kOne - right) * left[0];
        };
        // The weights add up to kOne in each direction, so a sum is at most 255 * 2^20. That fits
        // 32 bits, and the shift takes both scales out again.
        for (int32_t c = 0; c < kChannels; ++c)
            to[c] = static_cast<uint8_t>(
                (mixed(upperRow + c) * (kOne - lower) + mixed(upperRow + fetched.stride + c) * lower) >>
                2 * kBits);
    });
}

} // namespace

ZelLayer* zopLens(ZelLayer* layer, const LensParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kColor24);

        const RECT bounds = BoundsOf(layer);
        const Axis across(bounds.right, params->horizontal), down(bounds.bottom, params->vertical);
        return DrawBlocks(
            layer, {.progress = progress, .cancelEvery = 1},
            [&](const Pixels& block, const LayerReader& source) { BendBlock(block, source, across, down); });
    });
}
