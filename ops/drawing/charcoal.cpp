// The equalised greys are split into a dark and a light range. Each becomes a layer of grainy marks on mid
// grey, and the marks are stamped as strokes into one picture.
#include "ops/drawing/drawing.h"
#include "ops/frame/effects.h"
#include "ops/frame/histogram.h"
#include "ops/frame/tables.h"

#include <numeric>

using namespace ops;

namespace {

// Turns the layer into greys, equalises them and draws two layers of marks, one darker and one
// lighter than kPaper. zopCharcoal runs the steps in order, as each needs the result of the one
// before: greys, histograms, tone tables, marks, strokes. kPaper is the neutral value throughout:
// it means no mark, it fills the surroundings of the layer, and Compose measures the strength of a
// stroke by the distance from it.
constexpr int32_t kPaper = 128;
constexpr uint32_t kGrainSeed = 2; // of every block

// ---- Tones

OwnedLayer GreysOf(ZelLayer* layer, const Progress& progress) {
    const LayerReader source(layer);
    OwnedLayer greys = Made(NewMaskFor(layer));
    FillBlocks(greys, {progress}, [&](Cell& cell) {
        const PixelBuffer colors = source.Fetch(cell.rect);
        // This pointer moves on by pixels only, with no step at the end of a row, so it relies on
        // packed rows and on the greys being visited in the same order.
        const uint8_t* color = colors.data;
        cell.Block().View().ForEachPixel([&](uint8_t* grey) {
            *grey = colors.pixelSize == 1
                        ? *color
                        : static_cast<uint8_t>(0.1 * color[kBlue] + 0.7 * color[kGreen] + 0.2 * color[kRed]);
            color += colors.pixelSize;
        });
    });
    return greys;
}

// Both ends are included.
int64_t CountOf(const Histogram& counts, int32_t first, int32_t last) {
    return std::accumulate(counts.begin() + first, counts.begin() + last + 1, int64_t{0});
}

// Of the equalised greys.
struct Tones {
    ByteTable equalised, dark, light;
};

// `selected` leaves out what a grey layer's mask hides.
Tones TonesOf(const Histogram& selected, const Histogram& all, const CharcoalParams& params) {
    Tones tones;
    tones.equalised =
        TableOf([&](int32_t grey) { return CountOf(selected, 0, grey) * 255 / CountOf(all, 0, 255); });
    // The histogram as it looks after equalising, because the two ranges below are cut from
    // equalised tones.
    Histogram counts{};
    for (int32_t grey = 0; grey < 256; ++grey)
        counts[tones.equalised[grey]] += all[grey];

    // Range 0 for both gives 90 and 170. Range 20 gives 170 and 90, so the two ranges can overlap.
    const int32_t low = 90 + 4 * params.darkRange, high = 170 - 4 * params.lightRange;
    const int64_t darks = CountOf(counts, 0, low), lights = CountOf(counts, high, 255);
    // Contrast 1 gives cut 0 and changes nothing. Contrast 0 gives cut -21 and flattens, so that 0
    // becomes 18 and 255 becomes 237; higher values steepen.
    const int32_t cut = 21 * params.contrast - 21, range = 255 - 2 * cut;
    const ByteTable contrast =
        TableOf([&](int32_t tone) { return (255 * (tone - cut) + range / 2) / range; });
    // Tones below `low` are equalised again within 0 to kPaper: if a quarter of the dark pixels
    // are no lighter than a tone, it becomes 32. Tone 0 is kept at 0 however many pixels share it.
    tones.dark = TableOf([&](int32_t grey) {
        return contrast[grey == 0             ? 0
                        : darks && grey < low ? CountOf(counts, 0, grey) * kPaper / darks
                                              : kPaper];
    });
    // The same for the tones above `high`, from kPaper upwards. The limit is needed because the
    // full count would give 256, one past the end of the contrast table.
    tones.light = TableOf([&](int32_t grey) {
        return contrast[lights && grey > high
                            ? std::min<int64_t>(kPaper + CountOf(counts, high + 1, grey) * kPaper / lights,
                                                255)
                            : kPaper];
    });
    return tones;
}

// ---- Marks. `toneAt` answers a pixel's tone by its offset.

template <class ToneAt>
int32_t DarkMark(ToneAt toneAt, int32_t contrast) {
    // Returns before drawing a random number, so blank pixels do not advance the sequence.
    if (toneAt(0, 0) >= kPaper - 1)
        return kPaper;
    // The lightest of three pixels on a rising diagonal, so a dark pixel with a light neighbour
    // there gives only a weak mark.
    const int32_t tone = std::max({toneAt(0, 0), toneAt(-1, 1), toneAt(1, -1)});
    // Darker tones take larger steps: tone 100 has step 6 and becomes 112 in 90 of 100 draws.
    // Higher contrast leaves fewer single steps and adds steps into the dark.
    const int32_t step = tone >= 123 ? 1 : static_cast<int32_t>(26 - 0.2 * tone), draw = NextRandom() % 100;
    return tone + step * (draw < 90 ? 2 : draw < 98 - 4 * contrast ? 1 : draw < 101 - 2 * contrast ? 0 : -1);
}

template <class ToneAt>
int32_t LightMark(ToneAt toneAt, int32_t contrast) {
    if (toneAt(0, 0) <= kPaper)
        return kPaper;
    // The darkest of three pixels on the falling diagonal, the direction in which the light
    // strokes of Compose run.
    const int32_t tone = std::min({toneAt(0, 0), toneAt(3, 3), toneAt(-3, -3)});
    // Tone 220 has step (220 - 100) / 10 = 12, and three steps make it 184. With contrast 0 that
    // happens in 80 of 100 draws, with contrast 5 in 55.
    const int32_t step = tone > 130 ? (tone - (tone > 210   ? 100
                                               : tone > 150 ? 110
                                                            : 120)) /
                                          10
                                    : 1,
                  draw = NextRandom() % 100;
    return tone - step * (draw < 80 - 5 * contrast    ? 3
                          : draw < 90 - 5 * contrast  ? 2
                          : draw < 101 - 3 * contrast ? 1
                          : draw < 101 - contrast     ? 0
                                                      : -1);
}

OwnedLayer Marks(ZelLayer* greys, const Tones& tones, Keep keep, int32_t contrast, const Progress& progress) {
    const bool isDark = keep == Keep::kDarker;
    const ByteTable& table = isDark ? tones.dark : tones.light;
    return DrawBlocks(greys, {progress}, [&](const Pixels& block, const LayerReader& reader) {
        const RECT& bounds = reader.Bounds();
        // The 3 is the farthest offset the marks ask for, in LightMark; a longer one needs a wider
        // fetch.
        const PixelBuffer source = reader.Fetch(Intersect(Inflated(block.rect, 3, 3), bounds));
        // Restarting the sequence in every block makes the grain independent of the order in which
        // blocks are drawn.
        SeedRandom(kGrainSeed);
        for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
            for (int32_t x = block.rect.left; x < block.rect.right; ++x) {
                // The first row is nobody's upper neighbour, and for light marks the first column nobody's
                // left one. Dark marks repeat the sides, since their strokes are too short to reach them from
                // inside.
                const auto toneAt = [&](int32_t dx, int32_t dy) -> int32_t {
                    const POINT at{isDark ? std::clamp(x + dx, 0, bounds.right - 1) : x + dx, y + dy};
                    const bool isThere =
                        Contains({!isDark && dx < 0, dy < 0, bounds.right, bounds.bottom}, at);
                    // Two lookups: the grey is equalised first, then mapped by the table of the
                    // chosen range.
                    return table[isThere ? tones.equalised[*source.At(at.x, at.y)] : kPaper];
                };
                *block.At(x, y) = Clamped(isDark ? DarkMark(toneAt, contrast) : LightMark(toneAt, contrast));
            }
    });
}

// ---- Strokes

// Each mark is spread over the rectangles of the shape, which are given as offsets from it.
PixelBuffer Stamped(const RECT& rect, const LayerReader& reader, Keep keep, std::span<const RECT> shape) {
    // Has to be at least the largest offset in the shapes, which is 5.
    constexpr int32_t kReach = 6;
    const PixelBuffer marks(Inflated(rect, kReach, kReach), 1);
    // Must come before Read, so that whatever lies outside the layer counts as blank and adds no
    // stroke.
    marks.FillBytes(kPaper);
    reader.Read(marks);
    PixelBuffer stamps(rect, 1);
    stamps.FillBytes(kPaper);
    for (const RECT& part : shape)
        for (int32_t dy = part.top; dy < part.bottom; ++dy)
            for (int32_t dx = part.left; dx < part.right; ++dx)
                KeepExtremes(stamps, marks.MovedBy(dx, dy), keep);
    return stamps;
}

void Compose(const Pixels& block, const LayerReader& darkMarks, const LayerReader& lightMarks) {
    // An upright block, 4 wide and 5 high.
    constexpr RECT kDarkShape[] = {{-3, -2, 1, 3}};
    // A slanted stroke, one row per rectangle, moving down to the right.
    constexpr RECT kLightShape[] = {{-5, -4, -2, -3}, {-5, -3, -1, -2}, {-4, -2, 0, -1},
                                    {-3, -1, 1, 0},   {-2, 0, 2, 1},    {-1, 1, 3, 2},
                                    {0, 2, 4, 3},     {1, 3, 5, 4},     {2, 4, 6, 5}};
    const PixelBuffer darks = Stamped(block.rect, darkMarks, Keep::kDarker, kDarkShape);
    const PixelBuffer lights = Stamped(block.rect, lightMarks, Keep::kLighter, kLightShape);
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
        for (int32_t x = block.rect.left; x < block.rect.right; ++x) {
            const double dark = *darks.At(x, y), light = *lights.At(x, y);
            double grey = light;
            // Where both strokes meet, each weighs by its distance from kPaper: dark 32 and light
            // 160 give 0.75 * 32 + 0.25 * 160 = 64. The divisor is positive, since dark is below
            // kPaper here and light above it.
            if (dark < kPaper)
                grey = light == kPaper ? dark
                                       : (kPaper - dark) / (light - dark) * dark +
                                             (light - kPaper) / (light - dark) * light;
            std::fill_n(block.At(x, y), block.pixelSize, static_cast<uint8_t>(grey));
        }
}

} // namespace

ZelLayer* zopCharcoal(ZelLayer* layer, const CharcoalParams* params, FilterProgress* progress,
                      int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        const bool isGrey = CheckLayer(layer, kEffectFormats) == kPixel8;

        const CharcoalParams limited{std::clamp(params->darkRange, 0, 20),
                                     std::clamp(params->lightRange, 0, 20),
                                     std::clamp(params->contrast, 0, 5)};
        const Progress whole(progress);
        const OwnedLayer greys = GreysOf(layer, whole.Silent());
        const Histogram all = LayerHistogram(greys, {}).pooled;
        // A grey layer is counted once more by itself, so that its mask takes part; for colour
        // both histograms are the same.
        const Tones tones = TonesOf(isGrey ? LayerHistogram(layer, {}).pooled : all, all, limited);

        const LayerReader darks(Marks(greys, tones, Keep::kDarker, limited.contrast, whole.Share(0, 1, 4)));
        const LayerReader lights(Marks(greys, tones, Keep::kLighter, limited.contrast, whole.Share(1, 2, 4)));
        SeedRandom(kGrainSeed); // whichever blocks this thread has had
        return DrawBlocks(layer, {whole.Share(2, 4, 4)},
                          [&](const Pixels& block, const LayerReader&) { Compose(block, darks, lights); });
    });
}
