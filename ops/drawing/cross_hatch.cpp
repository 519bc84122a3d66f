// Chains of short diagonal strokes, three pixels thick, in the mean colour of what lies under them: first
// rising ones, then falling ones, which only lighten.
#include "ops/frame/effects.h"
#include "platform/numbers.h"

#include <array>

using namespace ops;

namespace {

// The blocks that one chain has touched. Every cell of the layer has a block with pixels.
class LockedBlocks {
public:
    LockedBlocks(HANDLE layer, bool writes)
        : layer_(layer), writes_(writes), cell_(BlockSizeOf(layer)),
          across_(DivideUp(BoundsOf(layer).right, cell_.cx)) {}
    LockedBlocks(const LockedBlocks&) = delete;
    ~LockedBlocks() {
        for (const auto& [index, block] : blocks_)
            zelUnlockBlock(block, writes_);
    }

    uint8_t* At(POINT place) {
        if (!Contains(last_.rect, place))
            Find(place);
        return last_.At(place.x, place.y);
    }

private:
    void Find(POINT place) {
        const int32_t index = place.y / cell_.cy * across_ + place.x / cell_.cx;
        const auto found = std::find_if(blocks_.rbegin(), blocks_.rend(),
                                        [&](const auto& entry) { return entry.first == index; });
        const BlockRecord* block = found != blocks_.rend() ? found->second : Lock(index, place);
        last_ = {block->data, block->rect, PixelSizeOf(block->bitsPerPixel), block->stride};
    }
    const BlockRecord* Lock(int32_t index, POINT place) {
        BlockRecord*& block = blocks_.emplace_back(index, nullptr).second;
        block = zelLockBlock(layer_, place.x, place.y, nullptr);
        if (!block)
            blocks_.pop_back();
        Expect(!blocks_.empty() && blocks_.back().first == index && blocks_.back().second->data);
        return blocks_.back().second;
    }

    const HANDLE layer_;
    const bool writes_;
    const SIZE cell_;
    const int32_t across_;
    std::vector<std::pair<int32_t, BlockRecord*>> blocks_;
    Pixels last_;
};

enum LineKind { kMain, kFaint, kStrong };
constexpr int32_t kWeights[] = {255, 51, 235};
constexpr double kFactors[] = {1, 0.2, 0.9215686274};

struct Line {
    LineKind kind;
    POINT foot; // its lower end
    int32_t length;
};

class Chain {
public:
    Chain(HANDLE source, HANDLE canvas, int32_t length, bool rises)
        : source_(source, false), canvas_(canvas, true), bounds_(BoundsOf(source)),
          samples_(PixelSizeOf(BitsOf(source))), length_(length), rises_(rises) {}

    // It starts below the layer and runs upwards.
    void Draw(int32_t number) {
        const int32_t phase = NextRandom() % length_, sign = rises_ ? 1 : -1, n = length_;
        int32_t across = 3 * number + sign * phase, up = phase - 2 * n;
        for (int32_t steps = 2 * n + (n + bounds_.bottom) / 3; steps >= 0; --steps) {
            across += sign * (n - 2);
            up += n - 2;
            const int32_t wobble = NextRandom() & 1, x = across + wobble,
                          y = bounds_.bottom - 1 - up - wobble;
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
    void ForEachPlace(const Line& line, Visit visit) const {
        for (int32_t i = 0; i < line.length; ++i)
            if (const POINT place{line.foot.x + (rises_ ? i : -i), line.foot.y - i}; Contains(bounds_, place))
                visit(place);
    }

    void Stroke(const std::array<Line, 3>& lines) {
        int32_t sums[kChannels] = {}, weight = 0;
        for (const Line& line : lines)
            ForEachPlace(line, [&](POINT place) {
                const uint8_t* pixel = source_.At(place);
                for (int32_t i = 0; i < samples_; ++i)
                    sums[i] += static_cast<int32_t>(pixel[i] * kFactors[line.kind]);
                weight += kWeights[line.kind];
            });

        uint8_t colors[3][kChannels];
        for (int32_t turn = 0; turn < samples_; ++turn) {
            const int32_t i = rises_ ? samples_ - 1 - turn : turn, mean = sums[i] * 255 / std::max(weight, 1);
            colors[kMain][i] = Clamped(static_cast<int32_t>(mean * 1.1));
            colors[kFaint][i] = Clamped(static_cast<int32_t>(Jittered(mean, 50) * 1.1));
            colors[kStrong][i] = Clamped(static_cast<int32_t>(mean * 1.0137254901960784));
        }
        for (const Line& line : lines)
            ForEachPlace(line, [&, color = colors[line.kind]](POINT place) {
                uint8_t* pixel = canvas_.At(place);
                for (int32_t i = 0; i < samples_; ++i)
                    pixel[i] = rises_ ? color[i] : std::max(pixel[i], color[i]);
            });
    }

    LockedBlocks source_, canvas_;
    const RECT bounds_;
    const int32_t samples_, length_;
    const bool rises_;
};

OwnedLayer WithPixelsInEveryCell(HANDLE layer) {
    return MapPixels(
        layer, {}, [](const Pixels&) {}, EmptyCells::kCountAsBlack);
}

} // namespace

HANDLE zopCrossHatch(HANDLE layer, const CrossHatchParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kEffectFormats);

        const int32_t length = std::clamp(params->strokeLength, 5, 60);
        const RECT bounds = BoundsOf(layer);
        const int32_t fromSide = (length + bounds.bottom) / 3, last = (length + bounds.right) / 3 + fromSide;
        const OwnedLayer source = WithPixelsInEveryCell(layer);
        OwnedLayer canvas = WithPixelsInEveryCell(layer);
        for (const bool rises : {true, false}) {
            const Progress half = Progress(progress).Share(!rises, !rises + 1, 2);
            for (int32_t chain = 0; chain <= last; ++chain) {
                half.Report(chain, last);
                half.CheckCancel();
                Chain(source, canvas, length, rises).Draw(rises ? chain - fromSide : chain);
            }
        }
        return canvas;
    });
}
