/*
 * Builds the mask of one brush adjustment by laying its stored stroke masks, one after the other,
 * into a mask at the scale of the view. A ColorGate weakens a stroke where the finished full image
 * differs in colour from a sample point, so the parts of that image it reads are fetched before it
 * is made. The order of the strokes matters, because an erasing stroke takes away only what
 * earlier ones have laid down.
 */
#include "raw/core/local/brush_mask.h"

#include "raw/core/retouch/full_image.h"

#include <cmath>

namespace raw {
namespace {

constexpr int32_t kFullMask = 255;
constexpr int32_t kSampleReach = 3;
constexpr int64_t kLargestDistance = 256 * 256; // squared; from here on a colour is shut out

using Color = std::array<int64_t, kSamplesPerPixel>;

int64_t SelectivityOf(const LocalStroke& stroke) {
    // The setting acts by its square: 100 gives 10000 * 0.4096 + 0.5, cut to 4096. The result 0
    // switches the gate off.
    const double value = stroke.colorSelectivity;
    return Truncated(value * value * 0.64 * 0.64 + 0.5, 0, 1 << 20);
}

// Lets through the pixels of the full image whose colour is like the one around a point.
class ColorGate {
public:
    ColorGate(const RawContext& context, const RecordValues& record, VisibleImage image, int32_t x, int32_t y,
              int64_t selectivity)
        : context_(context), record_(record), image_(image), selectivity_(selectivity) {
        // Without selectivity no pixel is read, here or in WeightAt, so the image may then be
        // empty.
        if (selectivity > 0)
            sample_ = Comparable(SampleWorkColor(x, y));
    }

    int32_t WeightAt(int32_t x, int32_t y) const {
        if (selectivity_ == 0)
            return kFullMask;
        const uint16_t* pixel = image_.Nearest(x / context_.fullAspectX, y / context_.fullAspectY);
        const Color color = Comparable({pixel[0], pixel[1], pixel[2]});
        int64_t square = 0;
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
            square += (color[channel] - sample_[channel]) * (color[channel] - sample_[channel]);
        // At a selectivity of 4096 with sRGB primaries, a difference of 64 in one channel gives 4
        // * 4096 = 16384, whose root 128 leaves a weight of 127. A difference of 128 gives 65536
        // and shuts the pixel out. The other case shifts by 14 bits in all instead of 10, so a
        // difference must be about four times as large for the same effect. Below the limit the
        // root is cut to at most 255, so the weight does not go negative.
        const int64_t distance =
            context_.srgbPrimaries ? (square >> 10) * selectivity_ : (square >> 11) * selectivity_ >> 3;
        return distance < kLargestDistance ? kFullMask - static_cast<int32_t>(std::sqrt(double(distance)))
                                           : 0;
    }

private:
    // The mean around the point; black if all of that lies outside.
    Color SampleWorkColor(int64_t x, int64_t y) const {
        // Columns are counted in pixels of the full image, but rows in pixels of the picture,
        // which are divided by the aspect only when read. The two bounds below differ for that
        // reason.
        const int64_t middle = x / context_.fullAspectX;
        Color sum{};
        int32_t count = 0;
        for (int64_t row = y - kSampleReach; row <= y + kSampleReach; ++row)
            for (int64_t column = middle - kSampleReach; column <= middle + kSampleReach; ++column) {
                if (row < 0 || row >= context_.orientedHeight || column < 0 || column >= image_.width)
                    continue;
                const uint16_t* pixel = image_.Nearest(int32_t(column), int32_t(row) / context_.fullAspectY);
                for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
                    sum[channel] += pixel[channel];
                ++count;
            }
        // With no pixel counted the sum is 0, and the divisor 1 keeps it so.
        for (int64_t& value : sum)
            value /= std::max(count, 1);
        return sum;
    }

    // The sample and the pixels both go through this, so that WeightAt compares them in the same
    // space.
    Color Comparable(Color color) const {
        if (!context_.srgbPrimaries)
            return color;
        const auto row = [&](int32_t channel) {
            return WeightedSum(&record_.scaleMatrix[channel * kSamplesPerPixel], color[0], color[1],
                               color[2]);
        };
        return {row(0), row(1), row(2)};
    }

    // Held by reference, so the context and the record must outlive the gate.
    const RawContext& context_;
    const RecordValues& record_;
    VisibleImage image_;
    int64_t selectivity_;
    Color sample_{};
};

// Holds all that a gate samples, also where a pixel of the full image is two of the picture.
Rect SampledAround(Size picture, int32_t x, int32_t y) {
    // Limiting the point first keeps the additions below from overflowing for a sample far outside
    // the picture.
    x = std::clamp(x, 0, picture.width);
    y = std::clamp(y, 0, picture.height);
    return Rect{x, x + 1, y, y + 1}.Grown(2 * (kSampleReach + 1));
}

void AddStroke(StrokeMask& mask, const StrokeMask& stroke, const ColorGate& gate, bool erases,
               int32_t shift) {
    // Rounds the left and top edges up, so that a mask pixel taken back to full scale is not
    // before the stroke's box. With a shift of 2, left 5 becomes 2, and 2 << 2 = 8 is inside,
    // where 1 << 2 = 4 would not be.
    const int32_t rest = (1 << shift) - 1;
    const Rect area =
        Rect{stroke.bounds.left + rest, stroke.bounds.right, stroke.bounds.top + rest, stroke.bounds.bottom}
            .Halved(shift)
            .Within(mask.bounds);
    if (area.IsEmpty())
        return;
    RunKernel({area.Width(), area.Height()}, [&](int32_t column, int32_t row) {
        const int32_t x = area.left + column, y = area.top + row;
        const int32_t value = stroke.At(x << shift, y << shift);
        if (value == 0)
            return;
        // Adding fills a share of what is still free, so overlapping strokes approach the full
        // mask without passing it. A value of 128 through an open gate gives 128 * 255 >> 8 = 127;
        // on an old 100 it adds 127 * 156 >> 8 = 77, which makes 177. Erasing subtracts the gated
        // value as it is.
        const int32_t gated = value * gate.WeightAt(x << shift, y << shift) >> 8, old = mask.At(x, y);
        mask.At(x, y) = static_cast<uint8_t>(erases ? std::max(old - gated, 0)
                                                    : std::min(old + (gated * (256 - old) >> 8), kFullMask));
    });
}

} // namespace

void BuildLocalMask(RawImageInfo& info, const RecordValues& record, const LocalAdjust& adjustment,
                    const ViewPlacement& view, StrokeMask& mask) {
    const std::vector<StrokeMask>& strokes = adjustment.tables.masks;
    Rect all;
    for (const StrokeMask& stroke : strokes)
        all = all.With(stroke.bounds);
    // The data is emptied along with the new bounds, so that the resize below fills it with 0
    // whatever the mask held before.
    mask = {all.Halved(view.shift).Within(view.rect), {}};
    if (mask.bounds.IsEmpty())
        return;
    mask.data.resize(size_t(mask.bounds.Width()) * mask.bounds.Height());

    // Back at the scale of the picture, in which the strokes and the full image are read.
    const Rect inPicture = {mask.bounds.left << view.shift, mask.bounds.right << view.shift,
                            mask.bounds.top << view.shift, mask.bounds.bottom << view.shift};
    VisibleImage image;
    for (size_t i = 0; i < strokes.size(); ++i) {
        const LocalStroke& stroke = adjustment.strokes[i].values;
        const int64_t selectivity = SelectivityOf(stroke);
        const int32_t x = stroke.ownSample ? stroke.sampleX : adjustment.values.sampleX,
                      y = stroke.ownSample ? stroke.sampleY : adjustment.values.sampleY;
        // Both areas have to be there before the gate is made, since its constructor already reads
        // around the sample point.
        if (selectivity > 0)
            for (const Rect read : {strokes[i].bounds.Within(inPicture), SampledAround(SizeOf(info), x, y)})
                GetFinishedImage(info, record.recordAbort, read, image);
        const ColorGate gate(*info.context, record, image, x, y, selectivity);
        AddStroke(mask, strokes[i], gate, stroke.erase != 0, view.shift);
    }
}

} // namespace raw
