/*
 * Finds the large, nearly white areas of a picture on a coarse grid of cells, and tells for each
 * pixel how much it belongs to one. The constructor does all the analysis, in an order that
 * matters: it marks the white cells, joins those that touch into areas, weighs each area by its
 * size and then lets the shares fade outwards. ReadRow only interpolates in the finished grid, so
 * rows can be read in any order.
 */
#include "stitch/exposure/white_areas.h"

#include "stitch/session/rows.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kCells = 64;              // along the longer side
constexpr int kGrey = 3 * 235;          // sums of the three channels that count nothing,
constexpr int kWhite = 3 * 250 - kGrey; // and in full
constexpr int kReach = 12;              // cells over which an area fades out

} // namespace

// A cell is a 64th of the longer side, rounded up: 645 x 480 pixels give cells of 11 and a grid of
// 59 x 44, with 7 pixels left for the last column. The other members are computed from cell_, so
// it has to stay declared first.
WhiteAreas::WhiteAreas(const CImage& picture)
    : cell_(std::max((std::max(picture.Width(), picture.Height()) + kCells - 1) / kCells, 1)),
      columns_((picture.Width() + cell_ - 1) / cell_), rows_((picture.Height() + cell_ - 1) / cell_),
      shares_(columns_ * rows_) {
    const int width = picture.Width(), height = picture.Height();
    std::vector<char> isWhite(shares_.size());
    ForRows(0, rows_, 1, nullptr, [&](int row) {
        std::vector<int64_t> white(columns_);
        const int end = std::min((row + 1) * cell_, height);
        for (int y = row * cell_; y < end; y++) {
            const uint8_t* pixel = picture.Row(y);
            for (int x = 0; x < width; x++, pixel += 3)
                white[x / cell_] += std::clamp(pixel[0] + pixel[1] + pixel[2] - kGrey, 0, kWhite);
        }
        for (int i = 0; i < columns_; i++) {
            // Cells at the right and lower edge count by the pixels they really have. White takes
            // more than half of the full sum: with 100 pixels, 51 full ones are enough and 50 are
            // not.
            const int64_t area = int64_t{std::min(cell_, width - i * cell_)} * (end - row * cell_);
            isWhite[row * columns_ + i] = 2 * white[i] > kWhite * area;
        }
    });

    // Areas count from a hundredth of the picture on, and in full from three hundredths.
    const int cells = static_cast<int>(shares_.size());
    const auto forNeighbours = [&](int at, auto visit) {
        // Without these checks the end of one row would touch the start of the next.
        if (at % columns_ > 0)
            visit(at - 1);
        if (at % columns_ < columns_ - 1)
            visit(at + 1);
        if (at >= columns_)
            visit(at - columns_);
        if (at < cells - columns_)
            visit(at + columns_);
    };
    std::vector<int> area;
    for (int first = 0; first < cells; first++) {
        if (!isWhite[first])
            continue;
        area.assign(1, first);
        isWhite[first] = false;
        // The list grows while it is walked, hence an index and no iterator. A cell loses its mark
        // as it enters, so none enters twice.
        for (size_t i = 0; i < area.size(); i++)
            forNeighbours(area[i], [&](int next) {
                if (isWhite[next]) {
                    isWhite[next] = false;
                    area.push_back(next);
                }
            });
        const int size = static_cast<int>(area.size());
        // Of 3072 cells, an area of 31 gets about 0.005, one of 62 about 0.51, and one of 93 gets
        // 1.
        for (const int at : area)
            shares_[at] = std::clamp((100 * size / static_cast<float>(cells) - 1) / 2, 0.0f, 1.0f);
    }
    for (int step = 0; step < kReach; step++) {
        // Reading from a copy lets each step reach just one cell further. A share of 1 is used up
        // after 12 cells, one of 0.5 after 6.
        const std::vector<float> before = shares_;
        for (int at = 0; at < cells; at++)
            forNeighbours(
                at, [&](int next) { shares_[at] = std::max(shares_[at], before[next] - 1.0f / kReach); });
    }
}

void WhiteAreas::ReadRow(int y, std::vector<float>& shares) const {
    // Between the middles of the cells.
    struct Place {
        int cell, next;
        float part;
    };
    const float perPixel = 1.0f / static_cast<float>(cell_);
    const auto find = [perPixel](int pixel, int count) {
        // With cells of 10, pixel 12 lies at 0.75: a quarter of cell 0 and three quarters of cell
        // 1. Pixels beyond the outermost middles take the outermost cell's share.
        const float at = std::clamp((static_cast<float>(pixel) + 0.5f) * perPixel - 0.5f, 0.0f,
                                    static_cast<float>(count - 1));
        const int cell = static_cast<int>(at);
        return Place{cell, std::min(cell + 1, count - 1), at - static_cast<float>(cell)};
    };
    const Place down = find(y, rows_);
    std::vector<float> line(columns_);
    for (int i = 0; i < columns_; i++)
        line[i] = std::lerp(shares_[down.cell * columns_ + i], shares_[down.next * columns_ + i], down.part);
    for (int x = 0; x < static_cast<int>(shares.size()); x++) {
        const Place right = find(x, columns_);
        shares[x] = line[right.cell] + (line[right.next] - line[right.cell]) * right.part;
    }
}
