// Chains of short diagonal strokes, three pixels thick, in the mean colour of what lies under them: first
// rising ones, then falling ones, which only lighten.
#include "ops/drawing/drawing.h"
#include "ops/frame/effects.h"

#include <array>
#include <map>

using namespace ops;

namespace {

// Copies of the cells of a layer that the last chains have touched.
class NearCells {
public:
    // With `writes`, changed copies go back to the layer, but only when Sweep drops them; until
    // then the layer lags behind.
    NearCells(ZelLayer* layer, bool writes)
        : layer_(layer), writes_(writes), bounds_(BoundsOf(layer)), size_(BlockSizeOf(layer)) {}

    const RECT& Bounds() const { return bounds_; }
    int32_t PixelSize() const { return PixelSizeOf(DepthOf(layer_)); }

    // Null in a cell without a block.
    uint8_t* At(POINT place) {
        // Neighbouring pixels mostly share a cell, so the last one is tried before the map. The
        // place must lie within the bounds, and the pointer holds only until a Sweep drops the
        // cell.
        if (!Contains(last_.rect, place))
            Find(place);
        return last_.data ? last_.At(place.x, place.y) : nullptr;
    }

    // Lets go of those that were not touched since the last call.
    void Sweep() {
        // The last cell may be about to go. Forgetting it also forces the next At through Find,
        // which renews the sweep mark; otherwise a cell in constant use would look untouched.
        last_ = {};
        std::erase_if(cells_, [&](const auto& entry) {
            const Copy& copy = entry.second;
            if (writes_ && copy.sweep != sweep_)
                WritePixels(layer_, copy.pixels);
            return copy.sweep != sweep_;
        });
        ++sweep_;
    }

private:
    struct Copy {
        PixelBuffer pixels;
        int32_t sweep;
    };

    void Find(POINT place) {
        // Cells start at multiples of the block size: with blocks of 256, x = 300 belongs to the
        // cell at 300 - 44 = 256.
        const std::pair corner{place.x - place.x % size_.cx, place.y - place.y % size_.cy};
        auto found = cells_.find(corner);
        if (found == cells_.end()) {
            const RECT cell = Intersect(RectAt({corner.first, corner.second}, size_), bounds_);
            if (!HasBlockAt(layer_, {cell.left, cell.top})) {
                // Remembered without data, so further places in this cell return null without
                // another search.
                last_ = {nullptr, cell};
                return;
            }
            PixelBuffer pixels(cell, PixelSize());
            ReadPixels(layer_, pixels);
            found = cells_.emplace(corner, Copy{std::move(pixels), sweep_}).first;
        }
        // Marks reused cells as well as new ones, which keeps them through the next Sweep.
        found->second.sweep = sweep_;
        last_ = found->second.pixels;
    }

    ZelLayer* const layer_;
    const bool writes_;
    const RECT bounds_;
    const SIZE size_;
    std::map<std::pair<int32_t, int32_t>, Copy> cells_;
    int32_t sweep_ = 0;
    Pixels last_;
};

enum LineKind { kMain, kFaint, kStrong };
// The weights are the factors in 255ths: 0.2 * 255 = 51, and 0.9215686274 * 255 is 235.
constexpr int32_t kWeights[] = {255, 51, 235};
constexpr double kFactors[] = {1, 0.2, 0.9215686274};

struct Line {
    LineKind kind;
    POINT foot; // its lower end
    int32_t length;
};

class Chain {
public:
    Chain(NearCells& source, NearCells& canvas, int32_t length, bool rises)
        : source_(source), canvas_(canvas), bounds_(source.Bounds()), samples_(source.PixelSize()),
          length_(length), rises_(rises) {}

    // It starts below the layer and runs upwards.
    void Draw(int32_t number) {
        // The phase moves the start along the chain's own diagonal, so chains with successive
        // numbers stay three pixels apart, the thickness of a stroke.
        const int32_t phase = NextRandom() % length_, sign = rises_ ? 1 : -1, n = length_;
        int32_t across = 3 * number + sign * phase, up = phase - 2 * n;
        // Enough steps to pass the top from 2 * n below the layer, as each climbs at least 3
        // pixels for a length of 5 or more. For n = 12 and a height of 70 that is 24 + 27 + 1 = 52
        // strokes of 10 pixels' climb.
        for (int32_t steps = 2 * n + (n + bounds_.bottom) / 3; steps >= 0; --steps) {
            // Two less than the length, so successive strokes overlap and a wobble of one pixel
            // opens no gap.
            across += sign * (n - 2);
            up += n - 2;
            const int32_t wobble = NextRandom() & 1, x = across + wobble,
                          y = bounds_.bottom - 1 - up - wobble;
            // The chain has not reached the layer from the side yet; later strokes may.
            if (rises_ ? x < -n : x > bounds_.right + n)
                continue;
            if (y < 0 || (rises_ ? x >= bounds_.right : x < -n))
                return;
            if (rises_)
                Stroke({{{kMain, {x, y}, n}, {kFaint, {x, y - 1}, n - 1}, {kStrong, {x + 1, y}, n - 1}}});
            else
                Stroke({{{kMain, {x + n - 1, y}, n},
                         {kStrong, {x + n - 2, y}, n - 2},
                         {kFaint, {x + n - 1, y - 1}, n - 2}}});
        }
    }

private:
    template <class Visit>
    void ForEachPixel(NearCells& cells, const Line& line, Visit visit) const {
        for (int32_t i = 0; i < line.length; ++i)
            if (const POINT place{line.foot.x + (rises_ ? i : -i), line.foot.y - i}; Contains(bounds_, place))
                if (uint8_t* pixel = cells.At(place))
                    visit(pixel);
    }

    void Stroke(const std::array<Line, 3>& lines) {
        // Colours are averaged from the source, never from the canvas, so earlier strokes do not
        // bleed into later ones.
        int32_t sums[kChannels] = {}, weight = 0;
        for (const Line& line : lines)
            ForEachPixel(source_, line, [&](const uint8_t* pixel) {
                for (int32_t i = 0; i < samples_; ++i)
                    sums[i] += static_cast<int32_t>(pixel[i] * kFactors[line.kind]);
                weight += kWeights[line.kind];
            });

        uint8_t colors[3][kChannels];
        for (int32_t turn = 0; turn < samples_; ++turn) {
            // A stroke that met no pixel has weight 0, and the 1 avoids a division by zero.
            const int32_t i = rises_ ? samples_ - 1 - turn : turn, mean = sums[i] * 255 / std::max(weight, 1);
            colors[kMain][i] = Clamped(static_cast<int32_t>(mean * 1.1));
            colors[kFaint][i] = Clamped(static_cast<int32_t>(Jittered(mean, 50) * 1.1));
            colors[kStrong][i] = Clamped(static_cast<int32_t>(mean * 1.0137254901960784));
        }
        for (const Line& line : lines)
            ForEachPixel(canvas_, line, [&, color = colors[line.kind]](uint8_t* pixel) {
                for (int32_t i = 0; i < samples_; ++i)
                    pixel[i] = rises_ ? color[i] : std::max(pixel[i], color[i]);
            });
    }

    NearCells &source_, &canvas_;
    const RECT bounds_;
    const int32_t samples_, length_;
    const bool rises_;
};

} // namespace

ZelLayer* zopCrossHatch(ZelLayer* layer, const CrossHatchParams* params, FilterProgress* progress,
                        int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kEffectFormats);

        const int32_t length = std::clamp(params->strokeLength, 5, 60);
        const RECT bounds = BoundsOf(layer);
        // Chains start three pixels apart, and those that enter through a side need extra numbers.
        // For length 12 on 90 x 70 pixels fromSide is 27 and last is 61: rising chains run from
        // -27 to 34, falling ones from 0 to 61.
        const int32_t fromSide = (length + bounds.bottom) / 3, last = (length + bounds.right) / 3 + fromSide;
        const OwnedLayer original = CopyOf(layer);
        OwnedLayer result = MapPixels(layer, {}, [](const Pixels&) {});
        NearCells source(original, false), canvas(result, true);
        for (const bool rises : {true, false}) {
            // The booleans count as 0 and 1: the rising pass reports the share from 0 to 1 of 2,
            // the falling one from 1 to 2.
            const Progress half = Progress(progress).Share(!rises, !rises + 1, 2);
            for (int32_t chain = 0; chain <= last; ++chain) {
                half.Report(chain, last);
                half.CheckCancel();
                Chain(source, canvas, length, rises).Draw(rises ? chain - fromSide : chain);
                // Sweeping after each chain limits the copies held to the cells along its path,
                // which the next chain mostly needs again.
                source.Sweep();
                canvas.Sweep();
            }
        }
        // The sweep after the last chain kept the cells that chain touched. This second one finds
        // them untouched since and writes them back; without it their strokes would be lost.
        canvas.Sweep();
        return result;
    });
}
