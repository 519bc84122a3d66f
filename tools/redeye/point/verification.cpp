// Penalties for what pupils don't have: cloth, lips, skin in warm light and lamps are red too.
#include "tools/redeye/point/detector.h"

namespace redeye {
namespace {

// Lowers an eye's score by comparing its colour with the rings around it. The constructor of
// EyeStats measures the mean colour, its redness level and a threshold between eye and
// surroundings; the four penalty methods share these and look at rings whose widths are multiples
// of the radius. VerifyEye subtracts their penalties in turn until the score is used up. Counts
// are weighed against the area of the pupil's disc, so that the limits hold for eyes of different
// sizes.
constexpr int kPenalty = 10;

class EyeStats {
public:
    // The area is that of a circle in whole numbers: radius 10 gives 314. It is worked out in 64
    // bits, because past radius 261 the product no longer fits 32.
    EyeStats(const RgbPicture& picture, const Eye& eye)
        : picture_(picture), eye_(eye), area_(int64_t{eye.radius} * eye.radius * 31416 / 10000) {
        Histogram histogram{};
        ForBox(picture.Around(eye.x, eye.y, NearReach()),
               [&](int x, int y) { ++histogram[RednessLevel(picture.YccAt(x, y))]; });
        // An inner reach of -1 makes an empty box, so the middle pixel is counted too. The order
        // matters: the colour comes from this mean, and the level from the colour.
        mean_ = MeanOfRing(-1, eye.radius);
        color_ = YccOf(mean_);
        level_ = RednessLevel(color_);
        const int ring = RednessLevel(YccOf(MeanOfRing(eye.radius, NearReach())));
        // With level 100 in the eye and 20 in the ring the bounds are 60 and 80, which keeps the
        // threshold nearer to the eye's red than to the surroundings.
        threshold_ = SplitThresholdBounded(histogram, (level_ + ring) >> 1, (ring + 3 * level_) >> 2);
    }

    // For an eye that hardly stands out, and for the wrong red.
    int SkinRingPenalty() const {
        constexpr int kMost = 30;
        const int contrast = level_ - RednessLevel(YccOf(MeanOfRing(eye_.radius, 2 * eye_.radius)));
        const int faint = contrast < 0 ? 25 : contrast < 8 ? 15 : contrast < 16 ? 10 : 0;
        int pale = level_ <= 40 ? 5 : 0;
        if (color_.cr < 7)
            pale += faint != 0 ? 10 : 5;
        else if (!LeansToRed(color_, 18, 16) || color_.y <= 26 || color_.y >= 190)
            pale += 5;
        // A wrong red costs more when the eye is faint too: with pale 5, wrong(12, 7) gives 12 for
        // a clear eye, but for faint 15 it gives 32, cut to 30.
        const auto wrong = [&](int ifFaint, int otherwise) {
            return std::min(pale + (faint != 0 ? faint + ifFaint : otherwise), kMost);
        };
        if (const std::optional<RedTone> tone = RedTone::Of(mean_)) {
            if (!tone->IsOfPupil())
                return wrong(12, 7);
            return tone->IsRedEnough(level_) && tone->IsPureEnough(color_.y) ? faint + pale : wrong(5, 5);
        }
        // A mean without a red tone may still be a purplish pupil, such as red 120, green 60, blue
        // 140; it costs a little less than other colours.
        const bool isPurple = mean_.green < mean_.red && mean_.blue >= mean_.red && mean_.red > 40 &&
                              mean_.blue - mean_.red < 36;
        return isPurple ? wrong(10, 8) : wrong(15, 10);
    }

    // For red, or the eye's own colour, right beside it.
    int HistogramPenalty() const {
        const int64_t red =
            Count(eye_.radius, NearReach(), [&](Ycc c) { return RednessLevel(c) > threshold_; });
        const int64_t alike =
            Count(eye_.radius, NearReach(), [&](Ycc c) { return IsAlike(c, color_, kFarLuma); });
        // Each count that is too large costs 10, so both together cost 20. At radius 10 it takes
        // 377 samples to exceed 120 percent of 314.
        return kPenalty * (Exceeds(red, 120) + Exceeds(alike, 120));
    }

    // The same farther out.
    int ColorRingPenalty() const {
        const int r = eye_.radius;
        const auto isAlike = [&](Ycc c) { return IsAlike(c, color_, kNearLuma); };
        const int64_t red = Count(r, 3 * r, [&](Ycc c) { return IsRedAbove(c, threshold_); }),
                      alike = Count(r, 3 * r, isAlike);
        // One penalty at most, whichever test fails. The widest ring is counted only if the first
        // two tests pass, and its samples are added to those already found nearer.
        return kPenalty * (Exceeds(red, 120) || Exceeds(alike, 120) ||
                           Exceeds(alike + Count(3 * r, 5 * r, isAlike), 150));
    }

    // For surroundings that are no skin.
    int OuterRingPenalty() const {
        const int r = eye_.radius;
        // Dark neutral samples, which hair or a pupil's surroundings may hold, are allowed up to
        // four times the eye's area, colourful ones only one and a half times.
        return kPenalty * (Exceeds(Count(3 * r, 4 * r, IsDarkNeutral), 400) +
                           Exceeds(Count(3 * r, 4 * r, IsColorful), 150));
    }

private:
    int NearReach() const { return 3 * eye_.radius / 2; }
    bool Exceeds(int64_t count, int percentOfEye) const { return 100 * count > area_ * percentOfEye; }

    template <class Test>
    int64_t Count(int inner, int outer, Test test) const {
        return CountInRing(picture_, eye_.x, eye_.y, inner, outer, test);
    }

    Rgb MeanOfRing(int inner, int outer) const {
        int64_t red = 0, green = 0, blue = 0, count = 0;
        ForRing(picture_.Around(eye_.x, eye_.y, outer), Box::Around(eye_.x, eye_.y, inner),
                [&](int x, int y) {
                    const Rgb color = picture_.At(x, y);
                    red += color.red;
                    green += color.green;
                    blue += color.blue;
                    ++count;
                });
        const auto mean = [&](int64_t sum) { return static_cast<int>(sum / std::max<int64_t>(count, 1)); };
        return {mean(red), mean(green), mean(blue)};
    }

    // Only referred to, so the picture must outlive these statistics.
    const RgbPicture& picture_;
    const Eye eye_;
    const int64_t area_;
    Rgb mean_;
    Ycc color_;
    int level_, threshold_;
};

} // namespace

int VerifyEye(const RgbPicture& picture, const Eye& eye, int score) {
    // Set once from the score at the start, so an eye that begins at 80 keeps the halved penalties
    // after it has dropped lower: penalties of 12, 10, 0 and 10 leave 80 - 6 - 5 - 5 = 64.
    const int divisor = score < 80 ? 1 : 2; // what the classifier saw is doubted less
    const EyeStats stats(picture, eye);
    for (const auto penalty : {&EyeStats::SkinRingPenalty, &EyeStats::HistogramPenalty,
                               &EyeStats::ColorRingPenalty, &EyeStats::OuterRingPenalty})
        if (score > 0)
            score -= (stats.*penalty)() / divisor;
    // The last penalty may take more than was left.
    return std::max(score, 0);
}

} // namespace redeye
