// The order of the search, and its half that uses the classifier.
#include "tools/redeye/point/detector.h"

#include "tools/redeye/classifier/classifier.h"

#include <new>

namespace redeye {
namespace {

// Searches for one eye in stages, then fits and scores whatever came out. The classifier scans
// windows at one or two scales, and its hits are ranked by the redness map; red regions come next,
// also when the hit lies off the click, and last the fullest red square if guessing is allowed.
// The stages hand over their result in the shared members eye and score, so a later success
// overwrites an earlier one. Candidates count from the corner of the search area, but eye counts
// from that of the picture.
constexpr int kLargestPlane = 96;
// Both levels fill the same list, so a first level with this many hits leaves no room for the
// second.
constexpr size_t kMostCandidates = 51;
constexpr int kDefaultScore = 30;

constexpr struct {
    int side, step;
} kSearchWindowSizes[] = {{20, 1}, {24, 1}, {29, 2}, {35, 2}, {42, 3}, {50, 3}, {60, 4}, {72, 5}, {86, 6}};

// Two thirds of the way to the farther border, on both sides of the click.
Box PlanSearchArea(const RgbPicture& picture, int x, int y) {
    // In a picture 300 wide a click at 100 gives 2 * 200 / 3 = 133, so the area would run from -33
    // to 233 and is cut to start at 0.
    const int across = 2 * std::max(x, picture.width - x) / 3, down = 2 * std::max(y, picture.height - y) / 3;
    return Box{x - across, y - down, x + across, y + down}.Within(picture.Bounds());
}

Rgb MeanOfFour(const RgbPicture& picture, int x, int y) {
    Rgb sum{};
    ForBox({x, y, x + 1, y + 1}, [&](int u, int v) {
        const Rgb color = picture.At(u, v);
        sum = {sum.red + color.red, sum.green + color.green, sum.blue + color.blue};
    });
    return {sum.red >> 2, sum.green >> 2, sum.blue >> 2};
}

} // namespace

RedEyeDetector::RedEyeDetector(const RgbPicture& picture, int clickX, int clickY)
    : picture_(picture), clickX_(clickX), clickY_(clickY), area_(PlanSearchArea(picture, clickX, clickY)) {}

void RedEyeDetector::Detect(int defaultRadius, bool mayGuess) {
    bool isFound = false;
    try {
        isFound = DetectByClassifier();
        // It passes over pupils of a few pixels, and may have seen the other eye instead.
        if (!isFound || !IsClicked(eye))
            isFound |= VerifyRegions(isFound);
        // VerifyRegions throws bad_alloc for a plane that is too speckled as well; that skips this
        // guess and leaves isFound as the classifier set it.
        isFound = isFound || (mayGuess && GuessByRedness());
    } catch (const std::bad_alloc&) {
        // as good as no eye
    }
    if (!isFound) {
        eye = {clickX_, clickY_, defaultRadius};
        score = kDefaultScore;
    }
    const std::optional<Eye> pupil = FitPupil(picture_, eye);
    eye = pupil.value_or(eye);
    // Without guessing, an eye keeps its score only if a red pupil was fitted and it lies in a
    // face or passes the strict test. VerifyEye leaves a 0 at 0.
    if (!mayGuess && !(pupil && (LiesInFace(picture_, *pupil, kClickedFace) || IsCertain(*pupil))))
        score = 0;
    score = VerifyEye(picture_, eye, score);
}

// As certain as the automatic search has to be, without the leniency to clicks.
bool RedEyeDetector::IsCertain(Eye found) const {
    return VerifyEyeRegion(picture_, found, kAutomaticDeviations);
}

bool RedEyeDetector::DetectByClassifier() {
    const std::optional<Eye> rough = RefineCandidates(ScanCandidates());
    if (rough)
        LocatePupil(*rough);
    return rough.has_value();
}

// The middle of the search area as it is, then up to twice as much of it, reduced.
std::vector<RedEyeDetector::Candidate> RedEyeDetector::ScanCandidates() const {
    // A shorter side of 150 becomes 148: the first level takes the middle 96 unreduced, the second
    // the middle 148 reduced to 96.
    const int shorter = ShorterSide() & ~3, side = std::min(shorter, kLargestPlane);
    std::vector<Candidate> found;
    ScanLevel(side, side, true, found);
    if (shorter >= kLargestPlane)
        ScanLevel(side, std::min(shorter, 2 * side), false, found);
    return found;
}

void RedEyeDetector::ScanLevel(int side, int sourceSide, bool isFirst, std::vector<Candidate>& found) const {
    if (side == 0)
        return;
    const int offsetX = (area_.Width() - sourceSide) >> 1, offsetY = (area_.Height() - sourceSide) >> 1;
    const int left = area_.left + offsetX, top = area_.top + offsetY;
    const float scale = static_cast<float>(sourceSide) / static_cast<float>(side);
    std::vector<int32_t> memory(EyePlanes::WordsFor(side));
    EyePlanes planes(memory.data(), side);
    planes.Fill([&](int column, int row) {
        // The planes stand upside down: row 0 is the lowest row of the source square.
        const int x = left + column * sourceSide / side, y = top + (side - 1 - row) * sourceSide / side;
        return YccOf(sourceSide == 2 * side ? MeanOfFour(picture_, x, y) : picture_.At(x, y));
    });

    const auto scaled = [&](int length) { return static_cast<int>(static_cast<float>(length) * scale); };
    // The part that the first level covered, in samples of this plane: with 192 reduced to 96 the
    // margin is 48 / 2 = 24, and windows wholly within 24 to 71 are skipped.
    const int margin = static_cast<int>(static_cast<float>((sourceSide - side) / 2) / scale);
    const Box seen = Box{0, 0, side - 1, side - 1}.Grown(-margin);
    for (const auto [window, step] : kSearchWindowSizes) {
        for (int y = 1; y < side - window - 1; y += step) {
            for (int x = 1; x < side - window - 1 && found.size() < kMostCandidates; x += step) {
                const bool wasSeen = !isFirst && seen.Encloses({x, y, x + window - 1, y + window - 1});
                // The row is turned upright again here: for side 96, window 20 and y = 1 the
                // middle lies at 96 - (10 + 1 + 1) = 84.
                if (!wasSeen && planes.ShowsEye(x, y, window, kScanDeviations))
                    found.push_back({scaled(x + window / 2) + offsetX,
                                     scaled(side - (window / 2 + y + 1)) + offsetY, window, scale});
            }
        }
    }
}

// The candidate with the largest and reddest pupil for its distance from the click.
std::optional<Eye> RedEyeDetector::RefineCandidates(const std::vector<Candidate>& candidates) {
    constexpr int kLeastRadius = 2;
    std::optional<Eye> chosen;
    int best = -1;
    for (const Candidate& candidate : candidates) {
        const Plane map = RednessMap();
        // A window of 42 suggests a pupil 84 / 7 = 12 wide, or 24 at scale 2.
        const int diameter =
            static_cast<int>(static_cast<float>(2 * candidate.windowSide / 7) * candidate.scale);
        const Box box = Box::Around(candidate.x, candidate.y, 2 * diameter).Within(map.Bounds().Grown(-1));
        const std::vector<int> edges =
            RadialEdgeHistogram(map, kNeutral, candidate.x, candidate.y, box, ExactSqrt);
        const Eye rough{candidate.x, candidate.y,
                        std::max(StrongestRadius(edges, diameter / 2, kLeastRadius), kLeastRadius)};
        // The first candidate stands in case none is redder inside than outside, so the answer is
        // empty only for an empty list.
        if (!chosen)
            chosen = rough;
        const RednessInOut means = MeanRednessInOut(picture_, InPicture(rough)).value_or(RednessInOut{});
        // Radius 8 with redness 120 inside and 60 outside is worth 8 + 120 / 10 = 20 at distance
        // 10, but 8 + 120 / 40 = 11 at distance 40.
        const int value = rough.radius +
                          2 * (means.inside - means.outside) / std::max(DistanceToClick(InPicture(rough)), 1);
        if (means.inside > means.outside && value > best) {
            best = value;
            chosen = rough;
        }
    }
    return chosen;
}

} // namespace redeye
