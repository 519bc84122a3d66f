/*
 * Finds corners in one pass down the area, with each stage a row behind the one before. At step y
 * the row y + 1 is made grey and smoothed along itself, row y is smoothed across rows, row y - 1
 * gets its responses, and row y - 2 is searched for peaks. So three rows of each stage are enough,
 * kept in rings by the row's remainder by 3. The strongest response is known only at the end, so
 * the peaks are sifted once more before they are sorted and picked.
 */
#include "stitch/align/corners.h"

#include "platform/vector_code.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

namespace {

// With 2, every neighbour a peak is compared with has a response of its own; the outermost rows
// and columns get none.
constexpr int kMargin = 2;          // corners keep this far from the area's edge
constexpr int kMaximumCorners = 80; // beyond it only the strongest stay
constexpr int kThresholdTenths = 1; // of the strongest response

struct Corner {
    int x, y, response;
};

// Grey, smoothed along the row. `grey` has room for the row and one more on each side.
VECTOR_CODE void SmoothRow(const uint8_t* pixels, int width, uint16_t* grey, uint16_t* smooth) {
    // The weights add up to 1024, so the shift by 10 keeps grey within 0 .. 255.
    for (int x = 0; x < width; ++x)
        grey[x + 1] =
            uint16_t((117 * pixels[3 * x] + 601 * pixels[3 * x + 1] + 306 * pixels[3 * x + 2]) >> 10);
    // The outer pixels are repeated, so the first and last column are smoothed like the others.
    grey[0] = grey[1];
    grey[width + 1] = grey[width];
    for (int x = 0; x < width; ++x)
        smooth[x] = uint16_t((grey[x] + 2 * grey[x + 1] + grey[x + 2]) >> 2);
}

VECTOR_CODE void SmoothColumns(const uint16_t* above, const uint16_t* row, const uint16_t* below, int width,
                               int16_t* smooth) {
    for (int x = 0; x < width; ++x)
        smooth[x] = int16_t((above[x] + 2 * row[x] + below[x]) >> 2);
}

// How strongly the gradient turns, for all but the first and last column; the strongest one comes back.
VECTOR_CODE int RespondRow(const int16_t* above, const int16_t* row, const int16_t* below, int width,
                           int16_t* response) {
    int strongest = 0;
    for (int x = 1; x < width - 1; ++x) {
        // Along a straight upright edge iy, iyy and ixy are 0, and so is the response, however
        // strong the edge. With ix 30, iy 40, ixx 10, iyy 20 and ixy 5 the sum is 16000 + 18000 -
        // 12000 = 22000, and divided by 2501 it gives 8. The 1 in the divisor is for flat ground,
        // where both gradients are 0.
        const int ix = row[x + 1] - row[x - 1], iy = below[x] - above[x];
        const int ixx = std::abs(row[x + 1] + row[x - 1] - 2 * row[x]);
        const int iyy = std::abs(above[x] + below[x] - 2 * row[x]);
        const int ixy = std::abs(above[x - 1] - below[x - 1] - above[x + 1] + below[x + 1]);
        const int turn = iy * iy * ixx + ix * ix * iyy - 2 * std::abs(ix) * std::abs(iy) * ixy;
        // Both are small enough for the quotient to be cut as the whole numbers would be.
        const int r = int(double(turn) / double(ix * ix + iy * iy + 1));
        response[x] = int16_t(r);
        strongest = std::max(strongest, r);
    }
    return strongest;
}

} // namespace

std::vector<POINT> FindCorners(const CImage& picture, const RECT& wanted, int most) {
    const RECT area = Intersect(wanted, {0, 0, picture.Width() - 1, picture.Height() - 1});
    const int width = area.right - area.left + 1, height = area.bottom - area.top + 1;
    // Four columns or rows are all margin; five leave one to search.
    if (width <= 2 * kMargin || height <= 2 * kMargin)
        return {};

    // Three rows of each stage are alive at a time.
    std::vector<uint16_t> grey(width + 2), lines(size_t(width) * 3);
    std::vector<int16_t> smooth(size_t(width) * 3), responses(size_t(width) * 3);
    // The clamp repeats the first row above the area and the last one below it.
    const auto line = [&](int y) { return &lines[size_t(std::clamp(y, 0, height - 1) % 3) * width]; };
    const auto smoothed = [&](int y) { return &smooth[size_t(y % 3) * width]; };
    const auto response = [&](int y) { return &responses[size_t(y % 3) * width]; };
    const auto prepare = [&](int y) {
        SmoothRow(picture.Row(area.top + y) + area.left * 3, width, grey.data(), line(y));
    };
    int strongest = 0;
    const auto threshold = [&] { return strongest * kThresholdTenths / 10 + 1; };
    std::vector<Corner> corners;
    // Each step prepares only the row below its own, so row 0 has to be there first.
    prepare(0);
    for (int y = 0; y < height; ++y) {
        if (y + 1 < height)
            prepare(y + 1);
        SmoothColumns(line(y - 1), line(y), line(y + 1), width, smoothed(y));
        if (y < 2)
            continue;
        const int inRow = RespondRow(smoothed(y - 2), smoothed(y - 1), smoothed(y), width, response(y - 1));
        strongest = std::max(strongest, inRow);
        if (y - 2 < kMargin)
            continue;
        const int16_t *above = response(y - 3), *r = response(y - 2), *below = response(y - 1);
        // The threshold grows with the strongest response so far and never falls, so nothing is
        // lost here that would pass at the end. A peak must exceed its four neighbours; two equal
        // ones side by side both drop out.
        for (int x = kMargin, least = threshold(); x < width - kMargin; ++x)
            if (r[x] >= least && r[x] > r[x - 1] && r[x] > r[x + 1] && r[x] > above[x] && r[x] > below[x])
                corners.push_back({x, y - 2, r[x]});
    }
    // Now the strongest of the whole area counts: with 200 the threshold is 21, and early peaks
    // that passed a lower one go.
    std::erase_if(corners, [&](const Corner& c) { return c.response < threshold(); });
    // Equal responses are ordered from the top and then from the left, so the result doesn't
    // depend on how the sort treats ties.
    const auto isStronger = [](const Corner& a, const Corner& b) {
        return std::tuple(b.response, a.y, a.x) < std::tuple(a.response, b.y, b.x);
    };
    // The ones as strong as the last that stays, stay too.
    if (corners.size() > kMaximumCorners) {
        std::ranges::nth_element(corners, corners.begin() + kMaximumCorners, isStronger);
        const int last = corners[kMaximumCorners].response;
        std::erase_if(corners, [&](const Corner& c) { return c.response < last; });
    }
    std::ranges::sort(corners, isStronger);

    // A twentieth of the shorter side: 20 pixels for 600 by 400, but 4 for 60 by 40.
    const int apart = std::clamp(std::min(width, height) / 20, 4, 32);
    std::vector<POINT> picked;
    for (const Corner& corner : corners) {
        if (int(picked.size()) == most)
            break;
        const POINT point{area.left + corner.x, area.top + corner.y};
        // The strongest come first, so of two that stand too close the weaker one goes.
        if (std::none_of(picked.begin(), picked.end(), [&](const POINT& p) {
                return std::abs(p.x - point.x) <= apart && std::abs(p.y - point.y) <= apart;
            }))
            picked.push_back(point);
    }
    return picked;
}
