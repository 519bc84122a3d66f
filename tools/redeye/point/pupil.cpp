// Where exactly the red of a pupil ends, whatever led there: a click beside the middle mends the same pixels
// as one on it. It also tells a red pupil from a brown or a mended one, in which the flash left only a trace.
#include "tools/redeye/point/detector.h"

#include <functional>
#include <utility>

namespace redeye {
namespace {

// Levels of redness: skin and brown eyes stay below 60. Most pupils reach 90 and more; a fainter one has to
// stand out from what lies around it.
constexpr int kLeastPupil = 60, kPlainPupil = 80, kLeastEdge = 60;
constexpr int kFaintOverSurround = 3;

// The mean of the reddest half, for a catchlight may hide much of the pupil. 0 when that isn't a pupil's red.
int PupilLevel(const RgbPicture& picture, const Eye& eye) {
    std::vector<Rgb> colors;
    ForBox(picture.Around(eye.x, eye.y, eye.radius), [&](int x, int y) {
        if (SquaredLength(x - eye.x, y - eye.y) <= SquaredLength(eye.radius, 0))
            colors.push_back(picture.At(x, y));
    });
    const auto levelOf = [](Rgb color) { return RednessLevel(YccOf(color)); };
    std::ranges::sort(colors, std::greater(), levelOf);
    const int count = static_cast<int>(colors.size() + 1) / 2;
    Rgb sum{};
    int level = 0;
    for (const Rgb& color : std::span(colors).first(count)) {
        sum = {sum.red + color.red, sum.green + color.green, sum.blue + color.blue};
        level += levelOf(color);
    }
    const std::optional<RedTone> tone =
        count > 0 ? RedTone::Of({sum.red / count, sum.green / count, sum.blue / count}) : std::nullopt;
    return tone && tone->IsOfPupil() ? level / count : 0;
}

int SurroundLevel(const RgbPicture& picture, const Eye& eye) {
    int sum = 0, count = 1;
    ForRing(picture.Around(eye.x, eye.y, 3 * eye.radius), Box::Around(eye.x, eye.y, 3 * eye.radius / 2),
            [&](int x, int y) {
                sum += RednessLevel(picture.YccAt(x, y));
                ++count;
            });
    return sum / count;
}

// How many red samples each column and row of a window has, of those that hang together with its middle.
struct RedPatch {
    std::vector<int> columns, rows;

    RedPatch(const RgbPicture& window, const Box& middle, int edge)
        : columns(window.width), rows(window.height) {
        std::vector<uint8_t> samples(window.Bounds().Area());
        const Plane seen{samples.data(), window.width, window.height};
        std::vector<std::pair<int, int>> open;
        ForBox(middle.Within(window.Bounds()), [&](int x, int y) { open.push_back({x, y}); });
        while (!open.empty()) {
            const auto [x, y] = open.back();
            open.pop_back();
            if (!window.Bounds().Holds(x, y) || std::exchange(seen.At(x, y), 1) ||
                RednessLevel(window.YccAt(x, y)) <= edge)
                continue;
            ++columns[x];
            ++rows[y];
            open.insert(open.end(), {{x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}});
        }
    }
};

struct Span {
    int first = 0, last = -1;
    int Length() const { return last - first + 1; }
    int Middle() const { return (first + last + 1) / 2; }
};

// From the first to the last that has a quarter of the most: lids that are red too lie beyond.
Span FullPart(const std::vector<int>& counts) {
    const int least = std::max(*std::ranges::max_element(counts) / 4, 1);
    Span span;
    for (int i = 0; i < static_cast<int>(counts.size()); ++i) {
        if (counts[i] < least)
            continue;
        if (span.last < 0)
            span.first = i;
        span.last = i;
    }
    return span;
}

} // namespace

std::optional<Eye> FitPupil(const RgbPicture& picture, Eye eye) {
    constexpr int kRounds = 4; // each starts from a better place
    bool isFaint = false;
    for (int round = 0; round < kRounds; ++round) {
        const int pupil = PupilLevel(picture, eye);
        if (pupil < kLeastPupil)
            return std::nullopt;
        isFaint |= pupil < kPlainPupil;
        const int edge =
            std::max((pupil + SurroundLevel(picture, eye)) / 2, std::min(kLeastEdge, 3 * pupil / 4));
        const Box box = picture.Around(eye.x, eye.y, 2 * eye.radius + 2);
        const RedPatch patch(picture.Part(box),
                             Box::Around(eye.x - box.left, eye.y - box.top, eye.radius / 2), edge);
        const Span across = FullPart(patch.columns), down = FullPart(patch.rows);
        if (across.Length() == 0 || across.Length() > 2 * down.Length() ||
            down.Length() > 2 * across.Length())
            return std::nullopt;
        eye = {box.left + across.Middle(), box.top + down.Middle(),
               std::max((across.Length() + down.Length() + 2) / 4, 1)};
    }
    if (isFaint && PupilLevel(picture, eye) < kFaintOverSurround * SurroundLevel(picture, eye))
        return std::nullopt;
    eye.radius += eye.radius / 6; // the edge of a large one is soft, and would stay as a red rim
    return eye;
}

} // namespace redeye
