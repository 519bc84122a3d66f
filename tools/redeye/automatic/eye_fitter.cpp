/*
 * Turns a red region into an eye, or into nothing as soon as one test fails. The window's redness
 * levels and their histogram are computed once; a blob is found with thresholds from the region's
 * means, measured, grown with thresholds from its own means, and measured again. Colour and
 * surroundings are tested next, then a circle is fitted to the edge around the blob and checked
 * for how well it is filled. The tests share the means, the blob's colour and its pixel count, so
 * they are valid only after the measuring.
 */
#include "tools/redeye/automatic/eye_fitter.h"

#include "tools/redeye/automatic/blob.h"

namespace redeye {
namespace {

// Coordinates are the window's unless they are said to be the picture's.
class EyeFitter {
public:
    // Fills the caller's `levels` with the window's redness, overwriting what an earlier fit left
    // there. Members are initialized in the order of their declaration: `window_` needs `left_`
    // and `top_`, and `blob_` needs `window_` and `levels_`.
    EyeFitter(const YccPicture& picture, const Box& window, uint8_t* levels)
        : picture_(picture), left_(window.left),
          top_(window.top), window_{{picture.Bytes(left_, top_), window.Width(), window.Height(),
                                     picture.stride}},
          levels_{levels, window.Width(), window.Height()}, blob_(window_, levels_) {
        ForBox(window_.Bounds(), [&](int x, int y) {
            ++histogram_[levels_.At(x, y) = static_cast<uint8_t>(window_.LevelAt(x, y))];
        });
    }

    std::optional<EyeRecord> Fit(const Box& box, const RedRegion& region, int extent) {
        constexpr int kLeastContrast = 12;
        // The region's means are only a first guess to find the blob with; MeasureBlob replaces
        // them by those of the blob and its window.
        inside_ = region.meanLevel;
        outside_ = region.surroundLevel;
        if (!blob_.Find(BlobThreshold(),
                        {box.left - left_, box.top - top_, box.right - left_, box.bottom - top_}))
            return std::nullopt;
        MeasureBlob();
        if (outside_ >= inside_ || !blob_.GrowEyeRegion(BlobThreshold(), extent))
            return std::nullopt;
        MeasureBlob();
        const int threshold = SplitThresholdBounded(histogram_, (outside_ + inside_) >> 1, inside_);
        // FitEyeRadius has to come before the last two tests, which read `eye_`.
        if (inside_ - outside_ < kLeastContrast || !EyeColourTest() || !BlobHistogramTest(threshold) ||
            !BlobRingTest(threshold) || !FitEyeRadius() || !FillsCircle() || !BlobSkinTest())
            return std::nullopt;
        return EyeRecord{{eye_.x + left_, eye_.y + top_, eye_.radius}, inside_, outside_};
    }

private:
    int BlobThreshold() const {
        // With means of 40 outside and 120 inside, the two limits are 80 and 100.
        return SplitThresholdBounded(histogram_, (outside_ + inside_) >> 1, (outside_ + 3 * inside_) >> 2);
    }
    bool Exceeds(int64_t count, int percentOfBlob) const {
        // For a blob of 50 pixels and 120 percent, 60 is still allowed and 61 exceeds.
        return 100 * count > int64_t{pixels_} * percentOfBlob;
    }

    template <class Test>
    int64_t CountAround(int x, int y, int inner, int outer, Test test) const {
        return CountInRing(picture_, x + left_, y + top_, inner, outer, test);
    }

    void MeasureBlob() {
        int level = 0;
        Ycc sum{};
        pixels_ = 0;
        blob_.ForPixels([&](int x, int y) {
            const Ycc c = window_.YccAt(x, y);
            sum = {sum.y + c.y, sum.cb + c.cb, sum.cr + c.cr};
            level += levels_.At(x, y);
            ++pixels_;
        });
        // Find only takes a blob that has pixels, so `pixels_` isn't zero here.
        inside_ = level / pixels_;
        color_ = {sum.y / pixels_, sum.cb / pixels_, sum.cr / pixels_};
        level = 0;
        // Pixels within the blob's box that aren't its own count for neither mean.
        ForRing(window_.Bounds(), blob_.Bounds(), [&](int x, int y) { level += levels_.At(x, y); });
        outside_ =
            level / (window_.Bounds().Area() - blob_.Bounds().Area()); // a blob never touches the border
    }

    bool EyeColourTest() const {
        // Red and blue come from luma and centred chroma, green from what they leave of the luma.
        // Y 80, Cb -10 and Cr 60 give red 164, blue 63 and green 40.
        const int red = ToByte(color_.y + color_.cr * 1402 / 1000),
                  blue = ToByte(color_.y + color_.cb * 1772 / 1000);
        const std::optional<RedTone> tone =
            RedTone::Of({red, ToByte((1000 * color_.y - 299 * red - 114 * blue) / 587), blue});
        return tone && tone->IsOfPupil() && tone->IsRedEnough(inside_) && tone->IsPureEnough(color_.y);
    }

    // The rest of the window has little of the blob's redness or colour.
    bool BlobHistogramTest(int threshold) const {
        int red = 0, alike = 0;
        ForBox(window_.Bounds(), [&](int x, int y) {
            if (blob_.Holds(x, y))
                return;
            red += levels_.At(x, y) > threshold;
            alike += IsAlike(window_.YccAt(x, y), color_, kFarLuma);
        });
        return !Exceeds(red, 120) && !Exceeds(alike, 120);
    }

    // Nor have the rings around it, which may reach beyond the window.
    bool BlobRingTest(int threshold) const {
        const Box& box = blob_.Bounds();
        // For a side of 10 the rings go from 5 to 15 and from 15 to 25. Pixels of the blob's
        // colour may number 120 percent of the blob in the inner ring, and 150 percent in both
        // together.
        const int side = std::max(box.Width(), box.Height()), x = box.CenterX(), y = box.CenterY();
        const auto isAlike = [&](Ycc c) { return IsAlike(c, color_, kNearLuma); };
        const int64_t red =
            CountAround(x, y, side >> 1, 3 * side >> 1, [&](Ycc c) { return IsRedAbove(c, threshold); });
        const int64_t alike = CountAround(x, y, side >> 1, 3 * side >> 1, isAlike);
        return !Exceeds(red, 120) && !Exceeds(alike, 120) &&
               !Exceeds(alike + CountAround(x, y, 3 * side >> 1, 5 * side >> 1, isAlike), 150);
    }

    bool BlobSkinTest() const {
        const auto count = [&](auto test) {
            // Looks three to four radii away. Around a blob of 300 pixels, 450 colourful pixels
            // are let pass there, and 1200 dark neutral ones.
            return CountAround(eye_.x, eye_.y, 3 * eye_.radius, 4 * eye_.radius, test);
        };
        return !Exceeds(count(IsColorful), 150) && !Exceeds(count(IsDarkNeutral), 400);
    }

    bool FitEyeRadius() {
        const Box& box = blob_.Bounds();
        // Edges are looked for up to one and a half widths and heights beyond the box, but not on
        // the window's outermost pixels.
        const int across = 3 * box.Width() / 2, down = 3 * box.Height() / 2;
        const Box around =
            Box{box.left - across, box.top - down, box.right + across, box.bottom + down}.Within(
                window_.Bounds().Grown(-1));
        const int x = (box.left + box.right + 1) >> 1, y = (box.top + box.bottom + 1) >> 1;
        const int radius =
            StrongestRadius(RadialEdgeHistogram(levels_, 0, x, y, around, IntSqrt), (across + down) >> 2, 0);
        // A radius of 1 is raised to 2, while 0 fails the fit.
        eye_ = {x, y, std::max(radius, 2)};
        return radius > 0;
    }

    // How much a level looks like the pupil: an S from the outside mean to the inside mean.
    int PupilLikeness(int level) const {
        const int middle = (inside_ + outside_) >> 1;
        // Past this line the level lies strictly between the means, so neither division below is
        // by zero.
        if (level <= outside_ || level >= inside_)
            return level <= outside_ ? 0 : 255;
        if (level <= middle) {
            // With means of 40 and 120 the middle is 80; level 60 has a share of 128 and answers
            // 32.
            const int share = 256 * (level - outside_) / (middle - outside_);
            return std::min(share * share >> 9, 128);
        }
        // With the same means, level 100 has a share of 128 and answers 112 + 128 = 240. Close to
        // the inside mean the curve rises past 255, hence the limit.
        const int share = 256 * (level - middle) / (inside_ - middle);
        return std::min(((1280 - 3 * share) * share >> 10) + 128, 255);
    }

    // Above this luma a pixel is the catchlight; 255 when such light lies mostly outside the pupil.
    int HighlightThreshold() const {
        constexpr int kLeast = 180;
        const int x = eye_.x + left_, y = eye_.y + top_;
        int brightest = 0, surplus = 0;
        ForBox(picture_.Around(x, y, eye_.radius + 5),
               [&](int u, int v) { brightest = std::max(brightest, picture_.YccAt(u, v).y); });
        // A blob luma of 80 and a brightest pixel of 250 give 197.
        const int threshold = std::max((color_.y + 6 * brightest) >> 3, kLeast);
        ForBox(picture_.Around(x, y, 2 * eye_.radius), [&](int u, int v) {
            if (const Ycc c = picture_.YccAt(u, v);
                c.y > threshold && std::abs(c.cb) < 10 && std::abs(c.cr) < 10)
                surplus += IsInCircle(u - left_, v - top_) ? 1 : -1;
        });
        // No luma is above 255, so that answer leaves FillsCircle without a catchlight.
        return surplus < 0 ? 255 : threshold;
    }

    bool IsInCircle(int x, int y) const {
        return SquaredLength(x - eye_.x, y - eye_.y) <= SquaredLength(eye_.radius, 0);
    }

    bool FillsCircle() const {
        const int highlight = HighlightThreshold(), radius = eye_.radius;
        int sum = 0, count = 0, ofBlob = 0;
        ForBox(window_.Around(eye_.x, eye_.y, radius), [&](int x, int y) {
            if (!IsInCircle(x, y))
                return;
            const bool isBlob = blob_.Holds(x, y);
            // A catchlight isn't red, but counts in full so that it doesn't leave a hole in the
            // pupil.
            sum += isBlob || window_.YccAt(x, y).y > highlight ? 255 : PupilLikeness(levels_.At(x, y));
            ofBlob += isBlob;
            ++count;
        });
        // At radius 10 the mean has to be above 135. The blob itself must also cover 30 percent of
        // the circle, so likeness alone isn't enough.
        return 100 * ofBlob >= 30 * count && sum / count > (radius > 24   ? 160
                                                            : radius > 12 ? 150
                                                            : radius > 6  ? 135
                                                                          : 120);
    }

    const YccPicture& picture_;
    const int left_, top_; // of the window in the picture
    const YccPicture window_;
    const Plane levels_;
    Histogram histogram_{};
    Blob blob_;
    int pixels_ = 0, inside_ = 0, outside_ = 0;
    Ycc color_{};
    Eye eye_;
};

} // namespace

std::optional<EyeRecord> FitEye(const YccPicture& picture, const Box& window, const Box& box,
                                const RedRegion& region, int extent, uint8_t* levels) {
    return EyeFitter(picture, window, levels).Fit(box, region, extent);
}

} // namespace redeye
