// The detector's half that goes by redness: which samples are red, the square that they fill, the regions
// that they form.
#include "tools/redeye/classifier/classifier.h"
#include "tools/redeye/point/detector.h"

namespace redeye {
namespace {

// Boxes of the regions whose samples touch at their sides, in the order of their first sample. Nothing when
// the plane is so speckled that it can't be a face.
std::optional<std::vector<Box>> FindComponents(const Plane& red) {
    constexpr int kMostBeginnings = 2048;
    constexpr uint8_t kSeen = 2;
    std::vector<uint8_t> samples(red.samples, red.samples + red.Bounds().Area());
    const Plane plane{samples.data(), red.width, red.height};
    std::vector<Box> boxes;
    std::vector<std::pair<int, int>> open;
    int beginnings = 0;
    ForBox(plane.Bounds().Grown(-1), [&](int x, int y) { // the border is never red
        beginnings += red.At(x, y) && !red.At(x - 1, y) && !red.At(x, y - 1);
        if (plane.At(x, y) != 1)
            return;
        Box& box = boxes.emplace_back(Box::Around(x, y, 0));
        for (open.push_back({x, y}); !open.empty();) {
            const auto [u, v] = open.back();
            open.pop_back();
            if (plane.At(u, v) != 1)
                continue;
            plane.At(u, v) = kSeen;
            box = box.With(Box::Around(u, v, 0));
            open.insert(open.end(), {{u - 1, v}, {u + 1, v}, {u, v - 1}, {u, v + 1}});
        }
    });
    return beginnings > kMostBeginnings ? std::nullopt : std::optional(boxes);
}

// A quarter of a side, as long as enough stays between the two.
int MarginOf(int side) {
    constexpr int kLeastInner = 48;
    return std::max(std::min(side / 4, (side - kLeastInner) / 2), 0);
}

} // namespace

Plane RedEyeDetector::RednessMap() {
    if (redness_.empty()) {
        redness_.reserve(area_.Area());
        ForBox(area_, [&](int x, int y) {
            redness_.push_back(static_cast<uint8_t>(RednessByte(picture_.At(x, y))));
        });
    }
    return {redness_.data(), area_.Width(), area_.Height()};
}

// A plane of the search area's size: 1 where three of nine neighbours stand out within the box.
std::vector<uint8_t> RedEyeDetector::RedSamples(const Box& box) {
    const Plane map = RednessMap();
    int64_t sum = 0;
    int least = 255, most = 0;
    ForBox(box, [&](int x, int y) {
        sum += map.At(x, y);
        least = std::min<int>(least, map.At(x, y));
        most = std::max<int>(most, map.At(x, y));
    });
    const int64_t threshold = sum / std::max(box.Area(), 1) + (most - least) / 5;
    std::vector<uint8_t> samples(redness_.size());
    const Plane red{samples.data(), map.width, map.height};
    ForBox(box.Grown(1).Within(map.Bounds().Grown(-1)), [&](int x, int y) {
        int votes = 0;
        ForBox(Box::Around(x, y, 1).Within(box), [&](int u, int v) { votes += map.At(u, v) > threshold; });
        red.At(x, y) = votes > 2;
    });
    return samples;
}

// Shrinks a square for as long as its fullest place gains by it.
RedEyeDetector::Square RedEyeDetector::FindFullestSquare(const Plane& red, const Box& part) const {
    constexpr int kTiny = 2;
    std::vector<int32_t> memory(red.Bounds().Area());
    const Integral sums{memory.data(), red.width};
    IntegralImage(red, sums);
    int side = ShorterSide() / 3, best = -side * side;
    Square found;
    while (--side > 0) {
        int fullest = -1;
        Eye place;
        ForBox({part.left + 1, part.top + 1, part.right - side, part.bottom - side}, [&](int x, int y) {
            if (const int count = sums.OfSquare(x, y, side); count > fullest) {
                fullest = count;
                place = {x + side / 2, y + side / 2, side / 2};
            }
        });
        const int gain = 2 * std::max(fullest, 0) - side * side;
        const bool isBetter = gain > best;
        if (isBetter) {
            best = gain;
            found = {place, gain > 0};
        }
        if (side <= kTiny)
            break;
        if (!isBetter)
            return found;
    }
    found.eye.radius = kTiny;
    found.isTiny = true;
    return found;
}

void RedEyeDetector::LocatePupil(const Eye& rough) {
    const Box whole = RednessMap().Bounds();
    std::vector<uint8_t> red =
        RedSamples(Box::Around(rough.x, rough.y, 2 * std::max(rough.radius, 3)).Within(whole));
    const Square square = FindFullestSquare({red.data(), whole.Width(), whole.Height()}, whole);
    score = square.isTiny ? (square.isMostlyFull ? 90 : 75) : (square.isMostlyFull ? 100 : 80);
    eye = square.isTiny && !square.isMostlyFull ? Eye{clickX_, clickY_, ShorterSide() / 15}
                                                : InPicture(square.eye);
}

// Of the regions that the classifier takes for eyes, the largest for its distance from the click.
bool RedEyeDetector::VerifyRegions(bool onlyClicked) {
    constexpr int kScore = 80, kNear = 10;
    const Box whole = RednessMap().Bounds();
    std::vector<uint8_t> samples = RedSamples(whole);
    const std::optional<std::vector<Box>> boxes =
        FindComponents({samples.data(), whole.Width(), whole.Height()});
    if (!boxes)
        throw std::bad_alloc();
    int best = -1;
    for (const Box& box : *boxes) {
        const auto diameter = static_cast<int>(ExactSqrt((box.Width() - 1) * (box.Height() - 1)));
        Eye candidate = InPicture({box.CenterX(), box.CenterY(), (diameter + 1) / 2});
        if (candidate.radius == 0 || (onlyClicked && !IsClicked(candidate)) ||
            !VerifyEyeRegion(picture_, candidate))
            continue;
        if (const int value = candidate.radius * 20 / std::max(DistanceToClick(candidate), kNear);
            value >= best) {
            best = value;
            eye = candidate;
            score = kScore;
        }
    }
    return best >= 0;
}

bool RedEyeDetector::GuessByRedness() {
    const Box whole = RednessMap().Bounds();
    std::vector<uint8_t> samples = RedSamples(whole);
    const Plane red{samples.data(), whole.Width(), whole.Height()};
    const int across = MarginOf(red.width), down = MarginOf(red.height);
    const Square square = FindFullestSquare(red, {across, down, whole.right - across, whole.bottom - down});
    if (!square.isMostlyFull)
        return false;
    eye = InPicture(square.eye);
    score = square.isTiny ? 60 : 70;
    return true;
}

} // namespace redeye
