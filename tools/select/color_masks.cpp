#include "tools/select/color_masks.h"

#include "platform/numbers.h"
#include "tools/select/shape_masks.h"

namespace tools {
namespace {

constexpr int32_t kTileSide = 256;
constexpr int kChannels = 3;

// What is known of a pixel.
constexpr uint8_t kOther = 0, kAlike = 1, kMember = kOpaque;

using Values = std::vector<uint8_t>;

// Compares pixels with the seed.
class ColorMatcher {
public:
    explicit ColorMatcher(const ColorSearch& search)
        : search_(search), pixelSize_(DepthOf(search.layer) / 8),
          isExtended_(!AreEqual(search.area, RectOf(search.layer))),
          readable_(HasOutlineMask(search.layer) ? CloneWithPixelMask(search.layer) : nullptr) {
        const RECT seed = RectAt(search.seed, {1, 1});
        const Values pixel = PixelsOf(search.layer, seed);
        seedCoverage_ = CoverageOf(seed, pixel)[0];
        // Of samples with two bytes the upper one counts.
        const int32_t samples = pixelSize_ < kChannels ? 1 : kChannels, sampleSize = pixelSize_ / samples;
        for (int i = 0; i < kChannels; i++) {
            offsets_[i] = i % samples * sampleSize + sampleSize - 1;
            seed_[i] = pixel[offsets_[i]];
        }
    }

    // kAlike or kOther for each pixel.
    Values Match(const RECT& tile, const Tolerances& colors) const {
        const Values pixels = PixelsOf(search_.layer, tile);
        Values values = CoverageOf(tile, pixels);
        const auto [red, green, blue] = search_.tolerances;
        const int32_t coverageTolerance = std::min({red, green, blue}), seedCoverage = seedCoverage_;
        const auto offsets = offsets_, seed = seed_;
        const uint8_t* pixel = pixels.data();
        for (uint8_t& value : values) {
            const auto isNear = [&](int i, int32_t most) {
                return std::abs(pixel[offsets[i]] - seed[i]) <= most;
            };
            const bool hasColor = isNear(0, colors.blue) & isNear(1, colors.green) & isNear(2, colors.red);
            value = (std::abs(value - seedCoverage) <= coverageTolerance) & (hasColor | (seedCoverage == 0));
            pixel += pixelSize_;
        }
        return values;
    }

    bool IsGrey() const { return pixelSize_ < kChannels; }

private:
    Values CoverageOf(const RECT& tile, const Values& pixels) const {
        ZelLayer* mask = MaskOf(readable_ ? readable_ : search_.layer);
        Values coverage = PixelsOf(mask, tile, kOpaque);
        if (!isExtended_)
            return coverage;
        // Where the layer has no pixels, reading leaves the buffer as it was.
        const Values again = PixelsOf(search_.layer, tile, kOpaque);
        for (size_t i = 0; i < coverage.size(); i++)
            if (pixels[i * pixelSize_] != again[i * pixelSize_])
                coverage[i] = 0;
        return coverage;
    }

    const ColorSearch search_;
    const int32_t pixelSize_;
    const bool isExtended_;
    const LooseLayer readable_;                     // in place of a layer whose mask is an outline
    std::array<int32_t, kChannels> offsets_, seed_; // blue, green, red
    int32_t seedCoverage_;
};

// The states of an area's pixels, compared tile by tile when they are first asked for. Its coordinates start
// at the area's corner.
class Region {
public:
    Region(const RECT& area, const ColorMatcher& matcher, const Tolerances& colors)
        : area_(area), matcher_(matcher), colors_(colors), rects_(TilesOf(area, {kTileSide, kTileSide})),
          columns_(static_cast<int32_t>(DivideUp(WidthOf(area), kTileSide))), tiles_(rects_.size()) {}

    int32_t Width() const { return WidthOf(area_); }
    int32_t Height() const { return HeightOf(area_); }

    // The first x from `x` to before `end` whose pixel is kAlike, or is not; else `end`.
    int32_t Find(int32_t x, int32_t end, int32_t y, bool isAlike) {
        ForPieces(x, end, y, [&](const uint8_t* states, int32_t count) {
            const auto found = std::find_if(states, states + count,
                                            [&](uint8_t state) { return (state == kAlike) == isAlike; });
            x += static_cast<int32_t>(found - states);
            return found == states + count;
        });
        return x;
    }

    // Where the run of kAlike that holds a pixel begins.
    int32_t StartOfRun(int32_t x, int32_t y) {
        while (x > 0 && *At(x - 1, y) == kAlike)
            x--;
        return x;
    }

    void Take(int32_t left, int32_t right, int32_t y) {
        ForPieces(left, right, y, [](uint8_t* states, int32_t count) {
            std::fill_n(states, count, kMember);
            return true;
        });
        bounds_ = Unite(bounds_, Moved({left, y, right, y + 1}, area_.left, area_.top));
    }

    LooseLayer MaskOfTaken() {
        LooseLayer mask = IsEmpty(bounds_) ? nullptr : NewFilledLayer(bounds_, kPixel8, 0);
        for (size_t i = 0; mask && i < tiles_.size(); i++) {
            Values values = std::move(tiles_[i]);
            for (uint8_t& value : values)
                value = value == kMember ? kMember : kOther;
            if (!values.empty())
                WriteMaskTile(mask, rects_[i], values);
        }
        return mask;
    }

private:
    uint8_t* At(int32_t x, int32_t y) {
        const int32_t index = y / kTileSide * columns_ + x / kTileSide;
        if (tiles_[index].empty())
            tiles_[index] = matcher_.Match(rects_[index], colors_);
        return &tiles_[index][y % kTileSide * WidthOf(rects_[index]) + x % kTileSide];
    }

    // Visits a part of a row tile by tile, as long as the answer is true.
    template <class Visit>
    void ForPieces(int32_t x, int32_t end, int32_t y, Visit visit) {
        for (int32_t count = 0; x < end; x += count) {
            count = std::min(end - x, kTileSide - x % kTileSide);
            if (!visit(At(x, y), count))
                return;
        }
    }

    const RECT area_;
    const ColorMatcher& matcher_;
    const Tolerances colors_;
    const std::vector<RECT> rects_;
    const int32_t columns_;
    std::vector<Values> tiles_;
    RECT bounds_ = {}; // in the picture
};

// Takes every run of a row that touches [left, right), and tells where it lies.
template <class Taken>
void TakeRuns(Region& region, int32_t left, int32_t right, int32_t y, Taken taken) {
    for (int32_t x = left; (x = region.Find(x, right, y, true)) < right;) {
        const int32_t start = region.StartOfRun(x, y);
        x = region.Find(x, region.Width(), y, false);
        region.Take(start, x, y);
        taken(start, x);
    }
}

// A part of a row that is still to be looked at, reached by a step of dy.
struct SeedSpan {
    int32_t left, right, y, dy;
};

} // namespace

LooseLayer FloodFillMask(const ColorSearch& search) {
    if (!search.layer || !Contains(search.area, search.seed))
        return nullptr;
    const ColorMatcher matcher(search);
    Region region(search.area, matcher, search.tolerances);
    std::vector<SeedSpan> spans;
    const auto push = [&](const SeedSpan& span) {
        if (span.left < span.right && span.y >= 0 && span.y < region.Height())
            spans.push_back(span);
    };
    const POINT seed = {search.seed.x - search.area.left, search.seed.y - search.area.top};
    push({seed.x, seed.x + 1, seed.y + 1, 1});
    push({seed.x, seed.x + 1, seed.y, -1});
    while (!spans.empty()) {
        const SeedSpan span = spans.back();
        spans.pop_back();
        TakeRuns(region, span.left, span.right, span.y, [&](int32_t left, int32_t right) {
            push({left, right, span.y + span.dy, span.dy});
            // What reaches beyond the span may lead back.
            push({left, span.left, span.y - span.dy, -span.dy});
            push({span.right, right, span.y - span.dy, -span.dy});
        });
    }
    return region.MaskOfTaken();
}

LooseLayer ColorMatchMask(const ColorSearch& search) {
    if (!search.layer || !Contains(search.area, search.seed))
        return nullptr;
    const ColorMatcher matcher(search);
    const int32_t blue = search.tolerances.blue;
    Region region(search.area, matcher, matcher.IsGrey() ? Tolerances{blue, blue, blue} : search.tolerances);
    for (int32_t y = 0; y < region.Height(); y++)
        TakeRuns(region, 0, region.Width(), y, [](int32_t, int32_t) {});
    return region.MaskOfTaken();
}

} // namespace tools
