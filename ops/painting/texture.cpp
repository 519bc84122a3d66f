// A small picture is scaled and laid over the layer in tiles; its dark places lighten, its light ones darken.
#include "ops/filters/filters.h"
#include "ops/frame/effects.h"
#include "ops/frame/tables.h"
#include "ops/painting/painting.h"

using namespace ops;

namespace {

// From the origin, with `samples` to a pixel.
PixelBuffer Converted(const BlockRecord& block, int32_t samples) {
    // A colour texture on a grey layer is weighed down to one sample. Otherwise the texel's
    // samples are repeated as needed: i % own gives 0, 0, 0 for a grey texture on a colour layer
    // and 0, 1, 2 when both are colour.
    const int32_t own = PixelSizeOf(block.bitsPerPixel);
    PixelBuffer texture({0, 0, WidthOf(block.rect), HeightOf(block.rect)}, samples);
    const GreyShares shares;
    const uint8_t* texel = block.data;
    texture.ForEachPixel([&](uint8_t* pixel) {
        if (own > samples)
            *pixel = Clamped(shares.Sum({texel[0], texel[1], texel[2]})); // blue weighs as red
        else
            for (int32_t i = 0; i < samples; ++i)
                pixel[i] = texel[i % own];
        // The texels are read as one unbroken run, so this relies on rows without padding and on
        // ForEachPixel keeping to the order of the data.
        texel += own;
    });
    return texture;
}

// Rows take the step of the columns; a texture that keeps its width keeps its rows.
PixelBuffer Scaled(const Pixels& texture, double percent) {
    constexpr int32_t kWholeBits = 16, kFractionBits = 7, kOne = 1 << kFractionBits;
    // The size is cut down, not rounded: 50 texels at 25 percent give 12. The floor of 1 keeps a
    // tiny texture from vanishing.
    const int32_t width = std::max(static_cast<int32_t>(texture.Width() * percent * 0.01), 1);
    const int32_t height = std::max(static_cast<int32_t>(percent * texture.Height() * 0.01), 1);
    // The step is in 65536ths of a texel and leads the last column onto the last texel. From 3
    // texels to 5 it is (2 << 16) / 4 = 32768, half a texel. A width of 1 needs its own case, as
    // width - 1 is the divisor.
    const int64_t step = width == texture.Width() ? 1 << kWholeBits
                         : width == 1             ? 0
                                      : (int64_t{texture.Width() - 1} << kWholeBits) / (width - 1);
    struct Between {
        int32_t first, second, fraction;
    };
    // Finds the two texels around a scaled position and the 128ths between them. Both are held
    // inside the texture because rows can overshoot: 101 by 2 texels at 200 percent have a step of
    // 32604, so row 3 lies at 1.49 and takes row 1 twice.
    const auto between = [&](int32_t index, int32_t length) {
        const int64_t position = index * step;
        const auto first = static_cast<int32_t>(std::min<int64_t>(position >> kWholeBits, length - 1));
        return Between{first, std::min(first + 1, length - 1),
                       static_cast<int32_t>(position >> (kWholeBits - kFractionBits) & (kOne - 1))};
    };

    PixelBuffer scaled({0, 0, width, height}, texture.pixelSize);
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) {
            const Between rows = between(y, texture.Height()), columns = between(x, texture.Width());
            for (int32_t i = 0; i < texture.pixelSize; ++i) {
                // The mix along a row stays multiplied by 128 to keep its fraction for the second
                // mix. Samples 100 and 200 with fraction 64 give 6400 + 12800 = 19200, which is
                // 150 * 128.
                const auto along = [&](int32_t row) {
                    const int32_t left = texture.At(columns.first, row)[i];
                    return (texture.At(columns.second, row)[i] - left) * columns.fraction + kOne * left;
                };
                const int32_t top = along(rows.first), bottom = along(rows.second);
                // The first shift removes the row fraction's factor, the second the one left by
                // `along`. The result lies between the samples mixed, so the cast needs no
                // clamping.
                scaled.At(x, y)[i] = static_cast<uint8_t>(
                    (((bottom - top) * rows.fraction >> kFractionBits) + top) >> kFractionBits);
            }
        }
    return scaled;
}

// Blurs the bands along two opposite edges as they meet when tiles are laid. `shift` leads from the first to
// the last; `band` from the first to its neighbour.
void SmoothSeam(const Pixels& texture, const RECT& first, POINT shift, POINT band) {
    // The two bands swap places: with a band of 4 in a height of 100, rows 96 to 99 move to 0 to 3
    // and rows 0 to 3 move to 4 to 7, as they would touch in neighbouring tiles. Reading back
    // through the same views puts the blurred rows where they came from.
    const Pixels head = texture.Part(first).MovedBy(band.x, band.y);
    const Pixels tail = texture.Part(Moved(first, shift.x, shift.y)).MovedBy(-shift.x, -shift.y);
    const OwnedLayer seam = Made(NewLayer(Unite(head.rect, tail.rect), 8 * texture.pixelSize));
    WritePixels(seam, head);
    WritePixels(seam, tail);
    // One of the two is 0, so the sum is the width of the band.
    const int32_t size = band.x + band.y;
    const OwnedLayer blurred = Made(zopGaussianBlur(seam, &size, nullptr, nullptr));
    ReadPixels(blurred, head);
    ReadPixels(blurred, tail);
}

// A direction too short for two separate bands is left out, since they would overlap. The second
// pass works on what the first has blurred, so the corners go through both.
void SmoothSeams(const Pixels& texture, int32_t band) {
    const int32_t width = texture.Width(), height = texture.Height();
    if (2 * band <= height)
        SmoothSeam(texture, {0, 0, width, band}, {0, height - band}, {0, band});
    if (2 * band <= width)
        SmoothSeam(texture, {0, 0, band, height}, {width - band, 0}, {band, 0});
}

bool IsUsable(const BlockRecord* texture) {
    return texture && texture->data && !IsEmpty(texture->rect) &&
           (texture->bitsPerPixel == kPixel8 || texture->bitsPerPixel == kPixel24);
}

} // namespace

ZelLayer* zopTexture(ZelLayer* layer, const TextureParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        // An unusable texture turns the allowed formats into 0, so this one check has to stop both
        // cases: the texture is dereferenced below without another test.
        const int32_t samples =
            PixelSizeOf(CheckLayer(layer, IsUsable(params->texture) ? kEffectFormats : 0));

        const int32_t direction = std::clamp<int32_t>(params->direction, kTextureUpright, kTextureTurned);
        const int32_t depth = std::clamp(params->depth, 1, 100);
        // Written as a comparison so that a scale that is not a number also becomes 20.
        const double percent = params->scale >= 20 ? std::min(params->scale, 400.0) : 20;
        const PixelBuffer texture = Scaled(Converted(*params->texture, samples), percent);
        // Only enlarged textures are smoothed. The band grows slowly: 4 at 150 percent, 6 at 400.
        if (percent > 100)
            SmoothSeams(texture, static_cast<int32_t>(percent * 0.01 + 2.8));
        std::vector<int16_t> offsets;
        // The offsets are worked out once per texel, in the order in which `print` indexes them.
        // At depth 50 a mean of 200 gives 50 * (128 - 200) / 100 = -36. Black at depth 100 gives
        // 128, one more than a signed byte holds.
        texture.ForEachPixel([&](const uint8_t* texel) {
            offsets.push_back(
                static_cast<int16_t>(depth * (128 - SumOfSamples(texel, samples) / samples) / 100));
        });

        // The tiles start in the bottom left corner.
        const int32_t width = texture.Width(), height = texture.Height(),
                      lastRow = BoundsOf(layer).bottom - 1;
        const bool isTurned = direction == kTextureTurned;
        const int32_t shift = direction == kTextureShifted ? width / 2 : 0;
        // Positions are counted from the layer's edges and not from the block's, so the pattern
        // runs on across blocks whatever their order.
        const auto print = [&](const Pixels& block) {
            for (int32_t y = block.rect.top; y < block.rect.bottom; ++y) {
                // With a height of 10 and a last row of 99, row 99 has `up` 0 and takes texture
                // row 9, row 90 takes row 0, and row 89 starts the next tile. Turned tiles use
                // `up` itself and mirror the columns too, which makes half a turn.
                const int32_t up = (lastRow - y) % height;
                const int16_t* row = &offsets[size_t(isTurned ? up : height - 1 - up) * width];
                for (int32_t x = block.rect.left; x < block.rect.right; ++x) {
                    const int32_t column = (x + shift) % width;
                    // The samples of a pixel share one offset, so a colour shifts in brightness
                    // until a sample is clamped.
                    for (uint8_t& sample : std::span(block.At(x, y), samples))
                        sample = Clamped(sample + row[isTurned ? width - 1 - column : column]);
                }
            }
        };
        return MapPixels(layer, {progress}, print, EmptyCells::kCountAsBlack);
    });
}
