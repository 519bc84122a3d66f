// Streaks along the rows, each row with a length of its own.
#include "ops/frame/effects.h"
#include "ops/painting/painting.h"

#include <atomic>

using namespace ops;

namespace {

// The largest difference in one sample between neighbours that still lets a streak go on.
constexpr int32_t kLargestSimilarStep = 100;

// `ahead` is the distance in bytes to the next pixel against the wind.

// The pixel is lightened to the mean of the similar ones that begin with it.
template <int32_t kSamples>
void Streak(uint8_t* pixel, ptrdiff_t ahead, int32_t limit) {
    // In the row 100, 150, 200, 90 the walk stops at 200, whose next step is 110. It has counted
    // 100 and 150, so the pixel becomes 125. A limit of 0 or less leaves the pixel alone, and a
    // darker mean does too.
    int32_t sums[kSamples] = {}, count = 0;
    for (const uint8_t* next = pixel; count < limit; ++count, next += ahead) {
        bool isSimilar = true;
        for (int32_t i = 0; i < kSamples; ++i)
            isSimilar &= std::abs(next[i] - next[i + ahead]) <= kLargestSimilarStep;
        if (!isSimilar)
            break;
        for (int32_t i = 0; i < kSamples; ++i)
            sums[i] += next[i];
    }
    if (count > 1)
        for (int32_t i = 0; i < kSamples; ++i)
            pixel[i] = std::max(pixel[i], static_cast<uint8_t>(sums[i] / count));
}

template <int32_t kSamples>
void Stagger(uint8_t* pixel, ptrdiff_t ahead, int32_t distance) {
    // Takes the mean of the pixels `distance` and `distance` + 1 ahead, so both must lie in the
    // row.
    const uint8_t* from = pixel + distance * ahead;
    for (int32_t i = 0; i < kSamples; ++i)
        pixel[i] = static_cast<uint8_t>((from[i] + from[i + ahead]) >> 1);
}

template <int32_t kSamples>
void Blow(const Pixels& pixels, const WindParams& params, int32_t longest) {
    const bool isLeftwards = params.direction == kWindLeftwards;
    // The walk goes the way it reads, from the left end for leftward wind and from the right end
    // otherwise. The pixels ahead are thus still unchanged, and the rows can be worked on in
    // place.
    const ptrdiff_t ahead = isLeftwards ? kSamples : -kSamples;
    for (int32_t y = pixels.rect.top; y < pixels.rect.bottom; ++y) {
        // One draw per row and no more, whatever the row's width; blocks side by side depend on
        // this to agree.
        const int32_t length = NextRandom() % longest;
        uint8_t* pixel = pixels.At(isLeftwards ? pixels.rect.left : pixels.rect.right - 1, y);
        // `room` is the number of pixels still ahead. The cap of room - 1 keeps the furthest read,
        // one beyond the distance, on the row's last pixel: with 5 pixels the first may look 3
        // ahead and reads 3 and 4. The last pixel has nothing ahead and stays.
        for (int32_t room = pixels.Width() - 1; room > 0; --room, pixel += ahead)
            if (params.kind == kWindStagger)
                Stagger<kSamples>(pixel, ahead, std::min(length, room - 1));
            else
                Streak<kSamples>(pixel, ahead, std::min(length - isLeftwards, room - 1));
    }
}

} // namespace

ZelLayer* zopWind(ZelLayer* layer, const WindParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && (params->direction == kWindLeftwards || params->direction == kWindRightwards));
        Require(params->kind >= kWindBreeze && params->kind <= kWindStagger);
        CheckLayer(layer, kEffectFormats);

        // Gives each call another pattern; atomic because calls may come from several threads.
        static std::atomic<uint32_t> calls;
        const uint32_t call = ++calls;
        // The length drawn stays below this, so a breeze reaches at most 9 pixels.
        const int32_t longest = params->kind == kWindBreeze ? 10 : params->kind == kWindGale ? 40 : 20;
        // Each block seeds the generator of its own core.
        OwnedLayer result =
            DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& source) {
                // A margin of `longest` is enough, as the furthest read is one beyond a length of
                // at most longest - 1.
                const PixelBuffer rows =
                    source.Fetch(Intersect(Inflated(block.rect, longest, 0), source.Bounds()));
                // The seed depends on the block's top but not on its left, so blocks side by side
                // draw the same length for the same row and streaks cross their border unbroken.
                // It also makes the result independent of which core takes which block.
                SeedRandom(call + block.rect.top);
                WithSamples(rows, [&]<int32_t kSamples> { Blow<kSamples>(rows, *params, longest); });
                block.CopyFrom(rows);
            });
        SeedRandom(call); // whichever blocks this thread has had
        return result;
    });
}
