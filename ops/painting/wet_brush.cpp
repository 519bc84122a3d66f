// A wet brush: the layer is averaged, its brightness is bent, small brushes dab light strokes in, and dark
// colours run.
#include "ops/frame/color_models.h"
#include "ops/frame/effects.h"
#include "ops/frame/tables.h"
#include "ops/painting/mirrored_box.h"
#include "ops/painting/painting.h"

#include <cmath>
#include <ctime>

using namespace ops;

namespace {

// Larger brushes skip the dabs and go straight from tone to drips.
constexpr int32_t kLargestDabbingBrush = 7;

// ---- Tone

// Both run from 0 to 1000.
double ContrastCurve(int32_t input, int32_t contrast) {
    // From contrast 50 up, the ends are cut off and the middle is stretched. At 75 the knee is
    // 250, so 300 becomes 50 / 0.5 = 100 and 750 becomes 1000. At 100 the comparisons catch every
    // input before the divisor, then 0, is used.
    const int32_t knee = 10 * contrast - 500;
    if (knee >= 0)
        return input >= 1000 - knee ? 1000 : input > knee ? (input - knee) / ((1000 - 2 * knee) * 0.001) : 0;
    // Below 50 the range is squeezed around 500. Contrast 25 has a half range of 125 and maps 0 to
    // 375 and 1000 to 625. Contrast 0 makes everything 500, and the test avoids dividing by 0.
    const int32_t halfRange = (knee + 500) / 2;
    return (halfRange ? std::trunc(input / (1000.0 / (2 * halfRange))) : 0) + 500 - halfRange;
}

OwnedLayer Toned(ZelLayer* layer, int32_t brightness, int32_t contrast, const Progress& progress) {
    // Brightness 50 adds nothing. The divisor falls from 11 to 1 as contrast rises, so the same
    // brightness counts for more: 100 adds a sixth of the range at contrast 50 and all of it at
    // contrast 100.
    const double offset = (brightness - 50) * 0.01 * 2 / (11 - contrast * 0.1);
    const ByteTable values = TableOf([&](int32_t value) {
        const double bent = ContrastCurve(value ? (1000 * value - 1) / 255 : 0, contrast);
        return (offset + (bent >= 1000 ? 1 : std::max(bent, 0.0) * 0.001)) * 255;
    });
    return MapPixels(layer, {progress}, [&](const Pixels& block) {
        if (block.pixelSize == 1)
            return ApplyTable(block, values);
        block.ForEachPixel([&](uint8_t* pixel) {
            // Only the value is bent; hue and saturation go back as they came.
            Hsv color = RgbToHsv(RgbAt(pixel));
            color.value = values[color.value];
            Store(pixel, HsvToRgb(color));
        });
    });
}

// ---- Dabs

class Dabs {
public:
    // Small brushes dab more often and more strongly: brush 3 has a gain of 35 and a chance of 1
    // in 45, brush 7 a gain of 19 and a chance of 1 in 245.
    Dabs(const Pixels& block, int32_t brush)
        : block_(block), source_(block.rect, block.pixelSize), reach_(brush / 2),
          gain_(std::max(35 - (brush - 3) * (brush - 3), 10)),
          chance_(1.0f / (5 * brush * brush)), room_{block.rect.left + reach_ + 1,
                                                     block.rect.top + reach_ + 1,
                                                     block.rect.right - brush % 2 - reach_,
                                                     block.rect.bottom - brush % 2 - reach_} {
        // Dabs take their colours from this copy, so one dab does not pick up the paint of
        // another.
        source_.CopyFrom(block);
    }

    void Draw() {
        // Gives 0 to 0.999 in thousandths, which is also how finely a chance can be told apart.
        const auto draw = [] { return NextRandom() % 1000 * double{0.001f}; };
        for (int32_t y = block_.rect.top; y < block_.rect.bottom; ++y)
            for (int32_t x = block_.rect.left; x < block_.rect.right; ++x) {
                // The number is drawn before the position is tested, so pixels near the border use
                // up random numbers as well.
                if (draw() < chance_ && x >= room_.left && x < room_.right)
                    DabAcross(x, y);
                if (draw() > 1 - chance_ && y >= room_.top && y < room_.bottom)
                    DabDown(x, y);
            }
    }

private:
    void DabAcross(int32_t x, int32_t y) {
        const uint8_t* pixel = source_.At(x, y);
        // Has to be set before DrawLift, which reads it.
        value_ = *std::max_element(pixel, pixel + source_.pixelSize) * double{0.003921569f};
        const int32_t lift = DrawLift();
        // The stroke spreads the colour of its left end over 2 * reach_ pixels; its last pixel
        // takes the colour beside that end.
        for (int32_t column = x - reach_; column < x + reach_; ++column)
            Put(source_.At(x - reach_, y), lift, block_.At(column, y));
        Put(source_.At(x - reach_ + 1, y), lift, block_.At(x + reach_, y));
    }

    void DabDown(int32_t x, int32_t y) {
        const int32_t lift = DrawLift();
        // Two columns wide, each with the colour at its own top. The second is dropped at the
        // block's right edge, as `room_` leaves no space for it when the brush is small or large
        // alike.
        for (int32_t column = x; column < std::min(x + 2, block_.rect.right); ++column)
            for (int32_t row = y - reach_; row < y + reach_; ++row)
                Put(source_.At(column, y - reach_), lift, block_.At(column, row));
    }

    int32_t DrawLift() const {
        // One draw in four doubles the range, so a few dabs stand out.
        const int32_t range = NextRandom() & 3 ? gain_ : 2 * gain_;
        const int32_t lift = NextRandom() % range;
        // Under 0.5 the lift is multiplied by 1 - 2 * value_: whole at 0, a fifth at 0.4. From 0.5
        // on it is whole.
        return value_ < 0.5 ? static_cast<int32_t>((0.5 - value_) * lift * 2) : lift;
    }

    void Put(const uint8_t* color, int32_t lift, uint8_t* pixel) const {
        for (int32_t i = 0; i < block_.pixelSize; ++i)
            pixel[i] = Clamped(color[i] + lift);
    }

    const Pixels block_;
    const PixelBuffer source_;
    // Declared ahead of `room_`, whose initialiser reads reach_; members are set up in the order
    // of declaration.
    const int32_t reach_, gain_;
    const double chance_;
    const RECT room_;  // for the middle of a dab
    double value_ = 0; // under the last dab across
};

// ---- Drips

bool IsDark(const uint8_t* pixel, int32_t samples) {
    const auto below = [&](int32_t limit) {
        return std::count_if(pixel, pixel + samples, [&](int32_t sample) { return sample < limit; });
    };
    // Every sample must be below 200 and at most one may reach 150: 190, 100, 100 is dark, 190,
    // 160, 100 is not. For greys the second test holds by itself.
    return below(200) == samples && below(150) >= samples - 1;
}

void Drip(const Pixels& block, const LayerReader& reader, int32_t brush) {
    // The longer the drip, the rarer it is.
    const double chance = brush <= 7    ? 0.5
                          : brush <= 14 ? 0.3
                          : brush <= 19 ? 0.2
                          : brush <= 29 ? 0.15
                                        : 0.05;
    const int32_t reach = brush / 2, samples = block.pixelSize;
    // The margin brings in dark pixels of neighbouring blocks whose drips reach into this one.
    // Colours are read from here, not from the block, so drips do not pass on what earlier drips
    // left.
    const PixelBuffer source = reader.Fetch(Intersect(Inflated(block.rect, reach, reach), reader.Bounds()));
    const RECT& rect = source.rect;
    const RECT room{rect.left + reach, rect.top + reach, rect.right - brush % 2 - reach,
                    rect.bottom - brush % 2 - reach};
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        // Rows go in pairs counted from the layer's bottom: the last two run across, the two above
        // them down, and so on. Counting from the layer keeps the pairs whole across blocks.
        const bool runsAcross = (reader.Bounds().bottom - 1 - y) % 4 < 2;
        for (int32_t x = rect.left; x < rect.right; ++x) {
            const uint8_t* color = source.At(x, y);
            // Random numbers are drawn for dark pixels only.
            if (!IsDark(color, samples) || NextRandom() % 10000 * 0.0001 >= chance)
                continue;
            if (runsAcross ? x < room.left || x >= room.right : y < room.top || y >= room.bottom)
                continue;
            // Covers 2 * reach pixels and is cut to the block, since its start may lie in the
            // margin.
            const RECT drip =
                Intersect(block.rect, runsAcross ? RECT{x - reach, y, x + reach, y + 1}
                                                 : RECT{x, y - reach + 1, x + 1, y + reach + 1});
            if (!IsEmpty(drip))
                block.Part(drip).ForEachPixel([&](uint8_t* pixel) { Soften(color, pixel, samples); });
        }
    }
}

} // namespace

ZelLayer* zopWetBrush(ZelLayer* layer, const WetBrushParams* params, FilterProgress* progress,
                      int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kEffectFormats);

        const int32_t brush = std::clamp(params->brushSize, 3, 50), side = brush / 2;
        const Progress whole(progress);
        // Progress starts at a tenth, and each pass that really runs moves `position` on by a
        // fifth. Skipped passes do not call nextFifth, so the drips simply get a longer share.
        const int32_t fifth = whole.At(1, 5) - whole.Start();
        int32_t position = whole.At(1, 10);
        const auto nextFifth = [&] {
            position += fifth;
            return whole.Between(position - fifth, position);
        };

        // Brush 3 has a side of 1, for which the averaging is skipped.
        OwnedLayer work = side > 1 ? MirroredBoxMeans(layer, side, Mirror::kAboutEdgePixel,
                                                      EmptyCells::kStayEmpty, nextFifth())
                                   : CopyOf(layer);
        work = Toned(work, std::clamp(params->brightness, 0, 100), std::clamp(params->contrast, 0, 100),
                     nextFifth());
        if (brush <= kLargestDabbingBrush)
            work = MapPixels(work, {nextFifth(), Order::kInTurn},
                             [&](const Pixels& block) { Dabs(block, brush).Draw(); });
        // The clock counts whole seconds here, so runs within the same second give the drips the
        // same seed.
        SeedRandom(static_cast<uint32_t>(std::time(nullptr)));
        // Reads the layer as it was before the drips, while MapPixels builds the result.
        const LayerReader dry(work);
        return MapPixels(work, {whole.Between(position, whole.End()), Order::kInTurn},
                         [&](const Pixels& block) { Drip(block, dry, brush); });
    });
}
