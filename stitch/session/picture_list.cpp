// The pictures of a stitch and their places in the grid.
#include "stitch/session/session.h"

#include <algorithm>
#include <utility>

namespace {

// The alignment begins where the smallest picture has fewer pixels than this.
constexpr int64_t kCoarsestArea = 3600;

// In millimetres on 35 mm film. The interface has no way to name one; this is the view of a phone or of a
// moderate wide-angle lens.
constexpr double kGivenFocalLength = 28;

int PyramidDepth(int count, const ImageSize* sizes) {
    int64_t area = 0xFFFFFFF;
    for (int i = 0; i < count; ++i)
        area = i == 0 ? int64_t{sizes[i].width} * sizes[i].height
                      : std::min(area, int64_t{sizes[i].width} * sizes[i].height);
    int depth = 0;
    for (; area >= kCoarsestArea; area /= 4)
        ++depth;
    return depth;
}

} // namespace

std::u16string PathAt(const char16_t* paths, int index) {
    const char16_t* path = paths + size_t(index) * kPathUnits;
    return {path, std::find(path, path + kPathUnits, u'\0')};
}

void WritePaths(const StitchSession& session, char16_t* paths) {
    for (int i = 0; i < session.grid.count; ++i) {
        char16_t* path = paths + size_t(i) * kPathUnits;
        const std::u16string& from = session.grid.entries[i].path;
        path[from.copy(path, kPathUnits - 1)] = 0;
    }
}

void SwapEntries(ImageEntry& a, ImageEntry& b) {
    std::swap(a.path, b.path);
    std::swap(a.width, b.width);
    std::swap(a.height, b.height);
    std::swap(a.levels, b.levels);
    std::swap(a.keypoints, b.keypoints);
}

ImageEntry* ImageGrid::GetItem(int column, int row) {
    if (column < 0 || column >= columns || row < 0 || row >= rows)
        return nullptr;
    const int64_t index = column + int64_t{row} * columns;
    return index < static_cast<int64_t>(entries.size()) ? &entries[index] : nullptr;
}

ImageEntry* ImageGrid::Neighbour(int column, int row, bool toRight) {
    if (!toRight)
        return GetItem(column, row + 1);
    const bool closes = mode == kLayoutRing && column + 1 == columns;
    return GetItem(closes ? 0 : column + 1, row);
}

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

std::vector<GridCell> ImageGrid::VisitOrder() {
    // Only the last row of a grid can lack pictures, so the first cell is the corner and no cell repeats.
    std::vector<GridCell> order;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            if (GetItem(column, row) && static_cast<int>(order.size()) < count)
                order.push_back({column, row});
    return order;
}

void ImageGrid::Reshape(int newColumns, int newRows) {
    const int all = newColumns * newRows;
    columns = mode == kLayoutTiles ? newColumns : mode == kLayoutColumn ? 1 : all;
    rows = mode == kLayoutTiles ? newRows : mode == kLayoutColumn ? all : 1;
}

void ImageGrid::Drop(int place) {
    std::rotate(entries.begin() + place, entries.begin() + place + 1, entries.begin() + count);
    Reshape(--count, 1);
    droppedFrom_.push_back(place);
}

void ImageGrid::TakeDroppedBack() {
    for (; !droppedFrom_.empty(); droppedFrom_.pop_back()) {
        const auto place = entries.begin() + droppedFrom_.back();
        std::rotate(place, entries.begin() + count, entries.begin() + count + 1);
        Reshape(++count, 1);
    }
}

StitchSession::~StitchSession() {
    ReleaseList();
    FreeResult();
    files.RemoveFolder();
}

void StitchSession::FreeResult() {
    FreeBlock(std::exchange(result, nullptr));
}

void StitchSession::DeleteFiles(ComposedPicture& composed) {
    files.Delete(composed.tile);
    files.Delete(composed.wrappedTile);
    files.DeleteNumber(composed.seam.map);
    files.DeleteNumber(composed.stripSeam.map);
}

void StitchSession::ReleaseEntry(ImageEntry& entry) {
    DeleteFiles(entry.composed);
    FreeLevels(entry);
}

void StitchSession::ReleaseList() {
    for (ImageEntry& entry : grid.entries)
        ReleaseEntry(entry);
    seams.clear();
    grid.entries.clear();
    grid.count = 0;
    grid.ForgetDropped();
}

void StitchSession::ReleaseDropped(int hostCount) {
    const int end = std::min(hostCount, static_cast<int>(grid.entries.size()));
    for (int i = grid.count; i < end; ++i)
        ReleaseEntry(grid.entries[i]);
    grid.ForgetDropped();
}

void StitchSession::AdjustOrder(const char16_t* paths) {
    for (int i = 0; i < grid.count; ++i) {
        const std::u16string wanted = PathAt(paths, i);
        for (int j = i; j < grid.count; ++j)
            if (grid.entries[j].path == wanted) {
                if (j != i)
                    SwapEntries(grid.entries[i], grid.entries[j]);
                break;
            }
    }
}

void StitchSession::LoadList(int count, const char16_t* paths, const ImageSize* sizes) {
    for (int i = 0; i < count; ++i)
        if (sizes[i].width < 1 || sizes[i].height < 1)
            throw CodedError(kStitchNoPicture);
    ReleaseList();
    grid.entries.resize(count);
    grid.count = count;
    grid.Reshape(count, 1);
    coarsestLevel = PyramidDepth(count, sizes);
    finestLevel = std::min(alignmentLevel == 0 ? 0 : alignmentLevel == 1 ? 1 : 2, coarsestLevel);

    largestWidth = largestHeight = 0;
    try {
        LoadEntries(grid.entries, paths);
        ReportProgress(100);
    } catch (const CodedError& error) {
        if (error.Code() == kStitchCancelled)
            RestoreEarlierUserData();
        throw;
    }
    ForgetEarlierUserData();
    if (camera.model == kModelRotationGiven)
        camera.focalLength = kGivenFocalLength / 36 * std::max(largestWidth, largestHeight);
}

void StitchSession::LoadEntries(std::vector<ImageEntry>& entries, const char16_t* paths) {
    const int count = static_cast<int>(entries.size());
    for (int i = 0; i < count; ++i)
        entries[i].path = PathAt(paths, i);
    EndingProgress([&] {
        ReportProgress(0);
        for (int i = 0; i < count; ++i)
            LoadEntry(entries[i], {100 * i / count, 100 * (i + 1) / count});
    });
}
