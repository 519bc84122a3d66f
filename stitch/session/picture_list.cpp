// The pictures of a stitch and their places in the grid.
#include "stitch/session/session.h"

#include <algorithm>

namespace {

// The alignment begins where the smallest picture has fewer pixels than this.
constexpr int64_t kCoarsestArea = 3600;

// In millimetres on 35 mm film. The interface has no way to name one; this is the view of a phone or of a
// moderate wide-angle lens.
constexpr double kGivenFocalLength = 28;

// Counts the halvings of both sides, each a quartering of the area: 480 x 480 goes 230400, 57600,
// 14400, 3600, 900 and gives 4. With no pictures the starting area alone decides.
int PyramidDepth(int count, const ImageSize* sizes) {
    int64_t area = 0xFFFFFFF;
    for (int i = 0; i < count; ++i)
        area = std::min(area, int64_t{sizes[i].width} * sizes[i].height);
    int depth = 0;
    for (; area >= kCoarsestArea; area /= 4)
        ++depth;
    return depth;
}

} // namespace

std::u16string PathAt(const char16_t* paths, int index) {
    const char16_t* path = paths + size_t(index) * kPathUnits;
    // A slot without a closing zero is taken whole, and the search never leaves it.
    return {path, std::find(path, path + kPathUnits, u'\0')};
}

void WritePaths(const StitchSession& session, char16_t* paths) {
    for (int i = 0; i < session.grid.count; ++i) {
        char16_t* path = paths + size_t(i) * kPathUnits;
        const std::u16string& from = session.grid.entries[i].path;
        // copy returns how many units it wrote, at most kPathUnits - 1, so the zero still fits in
        // the slot.
        path[from.copy(path, kPathUnits - 1)] = 0;
    }
}

ImageEntry* ImageGrid::GetItem(int column, int row) {
    if (column < 0 || column >= columns || row < 0 || row >= rows)
        return nullptr;
    // The last row of a grid may be only partly filled, so a place inside the grid can still be
    // null.
    const int64_t index = column + int64_t{row} * columns;
    return index < static_cast<int64_t>(entries.size()) ? &entries[index] : nullptr;
}

ImageEntry* ImageGrid::Neighbour(int column, int row, bool toRight) {
    if (!toRight)
        return GetItem(column, row + 1);
    // In a ring of one picture this makes it its own neighbour, which Pairs filters out.
    const bool closes = mode == kLayoutRing && column + 1 == columns;
    return GetItem(closes ? 0 : column + 1, row);
}

GridPair ImageGrid::PairAt(int column, int row, bool toRight) {
    ImageEntry* picture = GetItem(column, row);
    ImageEntry* neighbour = Neighbour(column, row, toRight);
    if (!picture || !neighbour || std::ssize(entries) < columns * rows)
        throw CodedError(kStitchNoPicture);
    return {column, row, toRight, picture, neighbour};
}

// All pairs side by side come first, row by row, then those one above the other, column by column.
// A ring of two gives its pair twice, once each way.
std::vector<GridPair> ImageGrid::Pairs() {
    std::vector<GridPair> pairs;
    const auto add = [&](int column, int row, bool toRight) {
        ImageEntry* picture = GetItem(column, row);
        ImageEntry* neighbour = Neighbour(column, row, toRight);
        if (picture && neighbour && picture != neighbour)
            pairs.push_back({column, row, toRight, picture, neighbour});
    };
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            add(column, row, true);
    for (int column = 0; column < columns; ++column)
        for (int row = 0; row < rows; ++row)
            add(column, row, false);
    return pairs;
}

void ImageGrid::Reshape(int newColumns, int newRows) {
    const int all = newColumns * newRows;
    columns = mode == kLayoutTiles ? newColumns : mode == kLayoutColumn ? 1 : all;
    rows = mode == kLayoutTiles ? newRows : mode == kLayoutColumn ? all : 1;
}

void ImageGrid::SetCount(int newCount) {
    count = newCount;
    if (mode != kLayoutTiles)
        Reshape(count, 1);
}

// The picture moves just behind the kept ones: dropping 1 and then 2 from abcde gives acde|b, then
// ace|db. The flag is handed on first, since the rotation shifts the indexes.
void ImageGrid::Drop(int place, int standIn) {
    entries[standIn].isReference |= entries[place].isReference;
    std::rotate(entries.begin() + place, entries.begin() + place + 1, entries.begin() + count);
    SetCount(count - 1);
    droppedFrom_.push_back(place);
}

// Undoes the latest drop first, because each place counts in the list as it was at that drop. From
// ace|db, d returns to 2 and then b to 1.
void ImageGrid::TakeDroppedBack(size_t before) {
    for (; droppedFrom_.size() > before; droppedFrom_.pop_back()) {
        const auto place = entries.begin() + droppedFrom_.back();
        std::rotate(place, entries.begin() + count, entries.begin() + count + 1);
        SetCount(count + 1);
    }
}

void ImageGrid::ReleaseDropped() {
    entries.erase(entries.begin() + count, entries.begin() + count + std::ssize(droppedFrom_));
    droppedFrom_.clear();
}

void StitchSession::LoadList(int count, const char16_t* paths, const ImageSize* sizes) {
    // Checked before anything changes, so a refused list leaves the earlier one in place.
    for (int i = 0; i < count; ++i)
        if (sizes[i].width < 1 || sizes[i].height < 1)
            throw CodedError(kStitchNoPicture);
    // Empties the record of drops, whose places would mean nothing in the new list.
    grid.TakeDroppedBack();
    grid.entries = std::vector<ImageEntry>(count);
    grid.count = count;
    grid.Reshape(count, 1);
    coarsestLevel = PyramidDepth(count, sizes);
    // Never finer work than the pictures allow: a setting of 5 counts as 2, and a coarsest level
    // of 0 forces 0.
    finestLevel = std::min(alignmentLevel == 0 ? 0 : alignmentLevel == 1 ? 1 : 2, coarsestLevel);

    largestWidth = largestHeight = 0;
    try {
        LoadEntries(grid.entries, paths);
    } catch (const CodedError& error) {
        // Only a cancelled load goes back to the earlier user data; after any other failure the
        // new data stays.
        if (error.Code() == kStitchCancelled)
            RestoreEarlierUserData();
        throw;
    }
    ForgetEarlierUserData();
    // A film frame is 36 mm wide, so a longer side of 900 pixels gives 28 / 36 * 900 = 700. The
    // largest sides are reset above and must be known by now.
    if (camera.model == kModelRotationGiven)
        camera.focalLength = kGivenFocalLength / 36 * std::max(largestWidth, largestHeight);
}

void StitchSession::LoadEntries(std::vector<ImageEntry>& entries, const char16_t* paths) {
    const int count = static_cast<int>(entries.size());
    for (int i = 0; i < count; ++i)
        entries[i].path = PathAt(paths, i);
    EndingProgress([&] {
        ReportProgress(0);
        // Each picture gets its own share of the bar: three of them get 0 to 33, 33 to 66 and 66
        // to 100.
        for (int i = 0; i < count; ++i)
            LoadEntry(entries[i], {100 * i / count, 100 * (i + 1) / count});
        ReportProgress(100);
    });
}
