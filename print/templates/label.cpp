/*
 * Does the arithmetic of label cells: rescaling between resolutions, counting and repeating cells,
 * centring them in an area and turning a layout for a printer. Lengths are whole units of the
 * resolution stored in the record, so an area from elsewhere is rescaled before it is combined
 * with them. Results are held within a bound that leaves room for further sums. The functions keep
 * no state and work on the record or list they are given.
 */
#include "print/templates/label.h"
#include "platform/numbers.h"

#include <algorithm>

namespace printdesk {

namespace {

using Length = int32_t LabelCell::*;

// Keeps the sum of a few lengths in range, whatever a file has said.
int32_t Bounded(int64_t length) {
    // Seven such lengths still add up to less than INT32_MAX.
    constexpr int64_t kLongest = 1 << 28;
    return static_cast<int32_t>(std::clamp(length, -kLongest, kLongest));
}

void CenterAlong(std::vector<LabelCell>& cells, Length place, Length size, int32_t start, int32_t end) {
    // Starting values that the first cell replaces; the list must not be empty.
    int32_t first = INT32_MAX, last = INT32_MIN;
    for (const LabelCell& cell : cells) {
        first = std::min(first, cell.*place);
        last = std::max(last, cell.*place + cell.*size);
    }
    // Cells from 100 to 700 in an area from 0 to 1000 leave 400 spare, so the block starts at 200
    // and every cell moves by 100. A block larger than the area starts at the area's edge instead.
    if (const int32_t spare = (end - start) - (last - first); spare >= 0)
        start = RoundHalfAway(start + spare / 2.0);
    for (LabelCell& cell : cells) {
        cell.*place = Bounded(cell.*place + start - first);
        // The far end is the one to cut, since the move leaves no cell before the area's start.
        cell.*size = std::min(cell.*size, end - cell.*place);
    }
}

int32_t FirstPitch(const std::vector<LabelCell>& cells, Length place) {
    // The list runs column by column, so cells of the same column share x and are passed over:
    // 100, 100, 1300 give a pitch of 1200. With a single column, or a next cell that lies before
    // the first, the pitch is 0.
    const auto moved =
        std::ranges::find_if(cells, [&](const LabelCell& cell) { return cell.*place != cells[0].*place; });
    return moved == cells.end() ? 0 : std::max((*moved).*place - cells[0].*place, 0);
}

} // namespace

int32_t Rescaled(int32_t length, int32_t from, int32_t to) {
    // Multiplied as double, since the product of two int32_t could overflow. `from` must not be 0.
    return Bounded(RoundHalfAway(double(length) * to / from));
}

int64_t CountFitting(int64_t start, int64_t size, int64_t pitch, int64_t limit) {
    const int64_t spare = limit - start - size;
    // Start 100, size 400, pitch 500 and limit 1500 leave 1000 spare, so 1000 / 500 + 1 = 3 cells
    // fit, the last ending exactly at 1500.
    return spare < 0 ? 0 : pitch > 0 ? spare / pitch + 1 : 1;
}

std::optional<std::vector<LabelCell>> Repeated(const LabelCell& first, SIZE pitch, int64_t columns,
                                               int64_t rows) {
    std::vector<LabelCell> cells;
    // No columns or rows is a valid, empty answer, unlike the nullopt for too many cells.
    if (columns <= 0 || rows <= 0)
        return cells;
    if (columns * rows > kMostCells)
        return std::nullopt;
    for (int64_t column = 0; column < columns; ++column) {
        for (int64_t row = 0; row < rows; ++row) {
            // Mask path and object name are copied along with the size.
            LabelCell& cell = cells.emplace_back(first);
            cell.x = Bounded(first.x + column * pitch.cx);
            cell.y = Bounded(first.y + row * pitch.cy);
        }
    }
    return cells;
}

void CentreLabelCells(tagTPLABEL& label, SIZE resolution, const RECT& area) {
    // The edges are rescaled and the size taken as their difference, so a filling cell ends
    // exactly on the rescaled edge.
    const int32_t left = Rescaled(area.left, resolution.cx, label.resolution.cx);
    const int32_t right = Rescaled(area.right, resolution.cx, label.resolution.cx);
    const int32_t top = Rescaled(area.top, resolution.cy, label.resolution.cy);
    const int32_t bottom = Rescaled(area.bottom, resolution.cy, label.resolution.cy);
    if (label.cells.empty()) {
        label.cells.push_back({left, top, right - left, bottom - top});
        return;
    }
    CenterAlong(label.cells, &LabelCell::x, &LabelCell::width, left, right);
    CenterAlong(label.cells, &LabelCell::y, &LabelCell::height, top, bottom);
}

void BringToPrinter(tagTPLABEL& label, bool portrait, SIZE resolution) {
    const bool turns = label.portrait != portrait;
    // Done before the lengths, because each swapped length is then divided by the resolution it
    // was measured in. An upright 5100 by 6600 at 600 becomes 3300 by 2550 on a landscape printer
    // of 300.
    if (turns)
        std::swap(label.resolution.cx, label.resolution.cy);
    const auto bring = [&](int32_t& across, int32_t& down) {
        if (turns)
            std::swap(across, down);
        across = Rescaled(across, label.resolution.cx, resolution.cx);
        down = Rescaled(down, label.resolution.cy, resolution.cy);
    };
    bring(label.paper.cx, label.paper.cy);
    for (LabelCell& cell : label.cells) {
        bring(cell.x, cell.y);
        bring(cell.width, cell.height);
    }
    // Set last, as the conversions above still divide by the record's old resolution.
    label.portrait = portrait;
    label.resolution = resolution;
}

std::optional<std::vector<LabelCell>> GetIndexCellList(const tagTPLABEL& label, const RECT& area,
                                                       int32_t textRoom) {
    if (label.cells.empty())
        return label.cells;
    LabelCell first = label.cells.front();
    if (std::ranges::any_of(label.cells, [&](const LabelCell& cell) {
            return cell.width != first.width || cell.height != first.height;
        }))
        return std::nullopt;
    const SIZE pitch = {FirstPitch(label.cells, &LabelCell::x), FirstPitch(label.cells, &LabelCell::y)};
    // Room for text that exceeds the area's height leaves a height of 0, not a negative one.
    const int32_t bottom = std::max(area.bottom - textRoom, area.top);
    // A pitch of 0 means that the record has a single column or row, and then there is nothing to
    // repeat in that direction.
    const int64_t columns = pitch.cx > 0 ? CountFitting(first.x, first.width, pitch.cx, area.right) : 1;
    const int64_t rows = pitch.cy > 0 ? CountFitting(first.y, first.height, pitch.cy, bottom) : 1;
    // Centres the block of rows in the height that is left: 3 rows of 800 with a pitch of 1000
    // take 2800 of 3000, so the first starts 100 below the top. Columns keep the record's own left
    // edge.
    first.y = Bounded(area.top + (bottom - pitch.cy * (rows - 1) - area.top - first.height) / 2);
    return Repeated(first, pitch, columns, rows);
}

} // namespace printdesk
