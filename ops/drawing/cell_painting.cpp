// One point falls into every cell of a grid and takes the colour around it. Each pixel is painted from the
// nearest points: everywhere, or only within round dots.
#include "ops/drawing/drawing.h"
#include "ops/frame/effects.h"

#include <cmath>

using namespace ops;

namespace {

// Scatters one dot per grid cell, gives it the mean colour of the pixels around it, and paints
// every pixel from the dots nearest to it. DotGrid does the first two steps in its constructor, so
// a finished grid is ready for NearestTo. Jitter changes the stored colours and therefore has to
// run before Paint. The two exported functions differ in grid spacing, in jitter and in what they
// make of the distance and the mean.
struct Dot {
    POINT place;
    uint8_t color[kChannels];
};

// `sums` adds up the colours of `count` dots that share the same truncated distance; the mean is
// taken later, in Paint.
struct Nearest {
    int32_t distance, count;
    int32_t sums[kChannels];
};

class DotGrid {
public:
    // The extra column and row cover what is left of a side after division, so some dots can land
    // beyond the layer.
    DotGrid(const LayerReader& source, int32_t size, int32_t spacing)
        : bounds_(source.Bounds()), samples_(source.PixelSize()), size_(size),
          spacing_(spacing), grid_{0, 0, bounds_.right / spacing + 1, bounds_.bottom / spacing + 1} {
        dots_.reserve(size_t(grid_.right) * grid_.bottom);
        for (int32_t row = 0; row < grid_.bottom; ++row)
            for (int32_t column = 0; column < grid_.right; ++column) {
                // All places are drawn here in one sequence, before the colours are spread over
                // groups, so the grouping cannot affect them.
                const int32_t x = column * spacing + NextRandom() % spacing;
                dots_.push_back({{x, row * spacing + NextRandom() % spacing}, {}});
            }
        constexpr int32_t kPixelsOfGroup = 256;
        // Groups keep a fetch to roughly 256 pixels a side: spacing 10 gives 26 cells, or 260
        // pixels. Each group writes only the dots of its own cells.
        const int32_t side = kPixelsOfGroup / spacing + 1;
        const std::vector<RECT> groups = CellsOf(grid_, {side, side});
        Spread(groups.size(), [&](int i) { TakeColors(groups[i], source); });
    }

    void Jitter() {
        for (Dot& dot : dots_)
            for (uint8_t& sample : std::span(dot.color, samples_))
                sample = Jittered(sample, 100);
    }

    // Distances are truncated, so several dots may be the nearest.
    Nearest NearestTo(int32_t x, int32_t y) const {
        // The search starts at twice the dot size, and only dots closer than that plus one count.
        // If there are none, `count` stays 0 and the sums stay zero.
        Nearest nearest{2 * size_, 0, {}};
        // Only the pixel's own cell and its eight neighbours are searched.
        const RECT cells = Intersect(RectAt({x / spacing_ - 1, y / spacing_ - 1}, {3, 3}), grid_);
        for (int32_t row = cells.top; row < cells.bottom; ++row)
            for (const Dot& dot : std::span(&dots_[IndexOf(cells.left, row)], WidthOf(cells))) {
                const int32_t dx = dot.place.x - x, dy = dot.place.y - y, squared = dx * dx + dy * dy;
                // With a nearest distance of 5, squares from 25 to 35 are ties, 36 is skipped and
                // 24 starts afresh at 4. Dots beyond the right or bottom side are skipped because
                // they may have no colour.
                if (squared >= (nearest.distance + 1) * (nearest.distance + 1) ||
                    dot.place.x > bounds_.right || dot.place.y > bounds_.bottom)
                    continue;
                if (squared < nearest.distance * nearest.distance)
                    nearest = {static_cast<int32_t>(std::sqrt(squared)), 0, {}};
                ++nearest.count;
                for (int32_t i = 0; i < kChannels; ++i)
                    nearest.sums[i] += dot.color[i];
            }
        return nearest;
    }

private:
    size_t IndexOf(int32_t column, int32_t row) const { return size_t(row) * grid_.right + column; }

    void TakeColors(const RECT& cells, const LayerReader& reader) {
        const int32_t reach = std::max(size_ / 6, 1);
        const RECT area{cells.left * spacing_, cells.top * spacing_, cells.right * spacing_,
                        cells.bottom * spacing_};
        // A dot at the border of its cell takes colour from pixels outside the group, so the fetch
        // is widened by the same reach.
        const PixelBuffer source = reader.Fetch(Intersect(Inflated(area, reach, reach), bounds_));
        for (int32_t row = cells.top; row < cells.bottom; ++row)
            for (Dot& dot : std::span(&dots_[IndexOf(cells.left, row)], WidthOf(cells)))
                if (const RECT around = Intersect(Inflated(RectAt(dot.place, {}), reach, reach), bounds_);
                    !IsEmpty(around))
                    StoreMean(source.Part(around), dot.color);
    }

    const RECT bounds_;
    const int32_t samples_, size_, spacing_;
    // In cells, not pixels.
    const RECT grid_;
    std::vector<Dot> dots_;
};

// finish(nearest, their mean sample) answers the pixel's sample.
template <class Finish>
OwnedLayer Paint(ZelLayer* layer, const DotGrid& grid, const Progress& progress, Finish finish) {
    return MapPixels(layer, {progress}, [&](const Pixels& block) {
        for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
            for (int32_t x = block.rect.left; x < block.rect.right; ++x) {
                const Nearest nearest = grid.NearestTo(x, y);
                // Dividing only for ties also keeps a count of 0 from being a divisor.
                for (int32_t i = 0; i < block.pixelSize; ++i)
                    block.At(x, y)[i] = static_cast<uint8_t>(finish(
                        nearest, nearest.count > 1 ? nearest.sums[i] / nearest.count : nearest.sums[i]));
            }
    });
}

} // namespace

ZelLayer* zopImpressionistic(ZelLayer* layer, const ImpressionisticParams* params, FilterProgress* progress,
                             int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kEffectFormats);

        const int32_t size = std::clamp(params->cellSize, 3, 300);
        return Paint(layer, DotGrid(LayerReader(layer), size, size), progress,
                     [](const Nearest&, int32_t mean) { return mean; });
    });
}

ZelLayer* zopPointillism(ZelLayer* layer, const PointillismParams* params, FilterProgress* progress,
                         int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kEffectFormats);

        // Dots stand closer than their size, so they can overlap: size 10 gives spacing 8 and
        // radius 5. Size 3 gives spacing 2, which is raised to 3.
        const int32_t size = std::clamp(params->dotSize, 3, 300), spacing = 8 * size / 10, radius = size / 2;
        DotGrid grid(LayerReader(layer), size, spacing + (spacing < 4));
        grid.Jitter();
        return Paint(layer, grid, progress, [&](const Nearest& nearest, int32_t mean) {
            // A rim pixel that belongs to one dot alone is mixed half with white; where several
            // dots tie it takes their plain mean.
            const bool isRim = nearest.distance == radius && nearest.count == 1;
            return nearest.distance > radius ? 255 : isRim ? (mean + 255) / 2 : mean;
        });
    });
}
