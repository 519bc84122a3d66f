/*
 * The constructor makes two tables: for each view column an offset in source columns, for each
 * view pixel a source row with its weight. Render() shifts both to the point looked at and mixes
 * four neighbouring source pixels, with the output rows in parallel. Callers take the column from
 * ColumnInside() first, because ColumnsAt() makes up for at most one width on the left.
 */
#include "app/result/full_screen/cylinder_projection.h"

#include "platform/numbers.h"
#include "platform/parallel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int32_t kWhole = 8;
constexpr int32_t kChannels = 3;

// At position 10.25, column 10 gets 6 eighths and column 11 the other 2.
int32_t WeightOf(double position) {
    return ToInt((ToInt(position) + 1 - position) * kWhole + 0.5);
}

} // namespace

CylinderProjection::CylinderProjection(SIZE source, SIZE view, double zoom, int32_t fullTurn)
    : source_(source), view_(view), angleOffsets_(view.cx), rows_(size_t(view.cx) * view.cy) {
    const double radius = fullTurn * (std::numbers::inv_pi / 2);
    // From the middle almost to the end: rounding must not lead beyond it.
    const double halfAngle = 0.498 * source.cx / radius;
    // A source of less than half a turn could end inside the view; the zoom then grows until the
    // outermost view column falls just short of that end.
    if (halfAngle < std::numbers::pi / 2)
        zoom *= std::max(double{1} * view.cx / 2 * source.cy / (std::tan(halfAngle) * radius * view.cy), 1.0);
    const double focalLength = radius * view.cy * zoom / source.cy;
    // With 60 rows and a zoom of 2, the middle column of the view shows 30 rows, which leaves 30 -
    // 15 = 15 each way.
    verticalLimit_ = std::max(ToInt(source.cy / 2 - source.cy / (2 * zoom)), 0);
    std::vector<double> stretches(view.cx);
    for (int32_t i = 0; i < view.cx; i++) {
        const double aside = i - view.cx / 2;
        angleOffsets_[i] = radius * std::atan(aside / focalLength);
        stretches[i] = std::hypot(focalLength, aside) / radius;
    }
    reach_ = fullTurn > source.cx && view.cx > 0 ? ToInt(1 - angleOffsets_.front()) : 0;
    ParallelFor(view.cy, [&](int row) {
        const int32_t above = view.cy - 1 - row - view.cy / 2;
        for (int32_t i = 0; i < view.cx; i++) {
            const double y = std::max(source.cy / 2 + above / stretches[i], 0.0);
            rows_[size_t(row) * view.cx + i] = {ToInt(y), WeightOf(y)};
        }
    });
}

int32_t CylinderProjection::ColumnInside(int32_t x) const {
    if (reach_ == 0)
        return x - static_cast<int32_t>(DivideDown(x, source_.cx)) * source_.cx;
    // Keeps the view's reach inside the ends. When the reach exceeds half the source, aside is 0
    // and x stays in the middle.
    const int32_t middle = source_.cx / 2, aside = std::max(middle - reach_, 0);
    return std::clamp(x, middle - aside, middle + aside);
}

std::vector<CylinderProjection::Sample> CylinderProjection::ColumnsAt(int32_t x) const {
    std::vector<Sample> columns;
    for (const double offset : angleOffsets_) {
        const double position = x + offset < 0 ? x + offset + source_.cx : x + offset;
        const int32_t column = ToInt(position) % source_.cx;
        // The last column has no right neighbour to mix with, so it counts in full.
        columns.push_back({column, column < source_.cx - 1 ? WeightOf(position) : kWhole});
    }
    return columns;
}

void CylinderProjection::Render(const uint8_t* source, POINT at, uint8_t* output) const {
    const std::vector<Sample> columns = ColumnsAt(at.x);
    const ptrdiff_t stride = RowStride<ptrdiff_t>(source_.cx);
    const int32_t lastRow = source_.cy - 1;
    ParallelFor(view_.cy, [&](int y) {
        uint8_t* out = output + RowStride<ptrdiff_t>(view_.cx) * y;
        const Sample* rows = &rows_[size_t(y) * view_.cx];
        for (int32_t x = 0; x < view_.cx; x++, out += kChannels) {
            // The weights still hold after this shift, as at.y is whole. The clamp repeats the
            // edge rows.
            const int32_t row = std::clamp(rows[x].index - at.y, 0, lastRow);
            const int32_t left = columns[x].weight, right = kWhole - left;
            const int32_t lower = rows[x].weight, upper = kWhole - lower;
            // Nothing is read beyond the last column and the last row.
            const uint8_t* below = source + stride * row + columns[x].index * kChannels;
            const uint8_t* above = row < lastRow ? below + stride : below;
            const int32_t next = right > 0 ? kChannels : 0;
            for (int32_t c = 0; c < kChannels; c++) {
                const int32_t sum = lower * (left * below[c] + right * below[c + next]) +
                                    upper * (left * above[c] + right * above[c + next]);
                // Both pairs of weights add up to 8, so the sum is in 64ths; adding 32 rounds to
                // nearest.
                out[c] = static_cast<uint8_t>((sum + kWhole * kWhole / 2) / (kWhole * kWhole));
            }
        }
    });
}
