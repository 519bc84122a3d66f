// Chalk: where a pixel differs from a neighbour, its colour is drawn that way in a short, grainy stroke.
#include "ops/frame/effects.h"
#include "ops/frame/tables.h"
#include "ops/frame/tile_walk.h"
#include "ops/painting/painting.h"

using namespace ops;

namespace {

constexpr int32_t kStrokeLength = 10, kLeastDifference = 11;
constexpr int32_t kPatternRows = 800, kMarks = 1200, kFullStrength = 5;
// Out of kRandomMax: how often a pixel beside the stroke is smudged.
constexpr int32_t kSmudgeOfDark = 22936, kSmudgeOfLight = 26213;

// Holds the grain of the chalk and draws the strokes of a tile. The pattern is fixed once built,
// while patternRow_ moves on with each step of a stroke, so neighbouring strokes get different
// grain.
class Chalk {
public:
    Chalk() {
        for (int32_t mark = 0; mark < kMarks; ++mark) {
            // Columns run from 0 to 9 and rows from 0 to 719, so the last 80 rows of the pattern
            // stay empty and draw nothing.
            const int32_t column = NextRandom() % 99 / 10;
            uint8_t& strength = pattern_[NextRandom() % 7200 / 10][column];
            // Marks on the same spot add up but stop at 5, the last index of fifths_.
            strength += strength < kFullStrength;
        }
        // The full strength moves nothing.
        for (int32_t strength = 0; strength < kFullStrength; ++strength)
            fifths_[strength] = TableOf([&](int32_t value) { return value * strength / kFullStrength; });
    }

    template <int32_t kSamples>
    void Draw(const Tile& tile) {
        const RECT& rect = tile.source.rect;
        // Each tile reads the pattern from its start, wherever the tile before it stopped.
        patternRow_ = 0;
        for (int32_t y = rect.top; y < rect.bottom; ++y) {
            tile.progress.Report(y - rect.top + 1, HeightOf(rect));
            tile.progress.CheckCancel();
            for (int32_t x = rect.left; x < rect.right; ++x)
                for (POINT step : {POINT{0, 1}, POINT{0, -1}, POINT{1, 0}, POINT{-1, 0}})
                    if (Contains(rect, POINT{x + step.x, y + step.y}))
                        Stroke<kSamples>(tile, {x, y}, step);
        }
    }

private:
    template <int32_t kSamples>
    void Stroke(const Tile& tile, POINT at, POINT step) {
        const uint8_t *color = tile.source.At(at.x, at.y),
                      *next = tile.source.At(at.x + step.x, at.y + step.y);
        // The channel that differs most decides, with its sign: negative where this pixel is the
        // darker one. On a tie the earlier channel stays.
        int32_t difference = 0;
        for (int32_t i = 0; i < kSamples; ++i)
            if (std::abs(color[i] - next[i]) > std::abs(difference))
                difference = color[i] - next[i];
        if (std::abs(difference) < kLeastDifference)
            return;

        const Pixels& canvas = tile.destination;
        const int32_t smudge = difference < 0 ? kSmudgeOfDark : kSmudgeOfLight;
        for (int32_t k = 0; k < kStrokeLength && Contains(canvas.rect, at);
             ++k, at.x += step.x, at.y += step.y) {
            // Row and column advance together, so a stroke reads the pattern along a diagonal.
            const int32_t strength = pattern_[patternRow_][k];
            patternRow_ = patternRow_ + 1 == kPatternRows ? 0 : patternRow_ + 1;
            if (!strength)
                continue;
            const auto blend = [&, &share = fifths_[strength]](POINT place) {
                uint8_t* pixel = canvas.At(place.x, place.y);
                // The colour comes from the source and not from the canvas, so strokes do not pass
                // on one another's colour. With strength 2, a pixel of 100 under a colour of 200
                // becomes 100 + 80 - 40 = 140, two fifths of the way.
                for (int32_t i = 0; i < kSamples; ++i)
                    pixel[i] = static_cast<uint8_t>(pixel[i] + share[color[i]] - share[pixel[i]]);
            };
            blend(at);
            for (int32_t side : {1, -1}) {
                const POINT beside = step.x ? POINT{at.x, at.y + side} : POINT{at.x + side, at.y};
                if (Contains(canvas.rect, beside) && NextRandom() < smudge)
                    blend(beside);
            }
        }
    }

    uint8_t pattern_[kPatternRows][kStrokeLength] = {};
    ByteTable fifths_[kFullStrength + 1] = {};
    int32_t patternRow_ = 0;
};

} // namespace

ZelLayer* zopPastel(ZelLayer* layer, const int32_t* amount, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(amount);
        CheckLayer(layer, kEffectFormats);

        // The tiles share this chalk and Draw changes its patternRow_, so two tiles must not be
        // drawn at once.
        Chalk chalk;
        const ByteTable tone =
            TableOf([&](int32_t value) { return value * (60 - std::clamp(*amount, 1, 20)) / 60; });
        // The margin is as long as a stroke, since one that begins beside a tile can run into it.
        return FilterTiles(
            layer, progress, {kStrokeLength, kStrokeLength}, Masking::kCopy, [&](const Tile& tile) {
                tile.destination.CopyFrom(tile.source);
                WithSamples(tile.source, [&]<int32_t kSamples> { chalk.Draw<kSamples>(tile); });
                // Toning comes last, because the strokes lay on untoned colours from the source.
                ApplyTable(tile.destination, tone);
                return tile.destination;
            });
    });
}
