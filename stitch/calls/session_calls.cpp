// The exported functions that make and release a stitch and keep its list of pictures.
#include "stitch/order/layout_chooser.h"
#include "stitch/session/session.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <utility>

// The caller owns the session and hands it to MosReleaseStitch in the end. Until the last line a
// unique_ptr holds it, so an exception on the way frees it.
StitchSession* MosCreateStitch(int32_t layout, int32_t alignmentLevel, int32_t modelOption,
                               const StitchCallbacks* callbacks) {
    if (!callbacks)
        return nullptr;
    return AnswerOr<StitchSession*>(nullptr, [&] {
        auto stitch = std::make_unique<StitchSession>();
        stitch->files.MakeFolder();
        stitch->grid.mode = layout;
        stitch->alignmentLevel = alignmentLevel;
        stitch->projection = layout == kLayoutTiles ? kProjectionSphere : kProjectionCylinder;
        // A full turn has no planar picture. A ring with the planar option takes neither branch,
        // and so keeps the cylinder and the camera's default model.
        if (modelOption == kModelOptionPlanar && layout != kLayoutRing) {
            stitch->projection = kProjectionPlanar;
            stitch->camera.model = kModelPlanar;
        } else if (modelOption != kModelOptionPlanar && modelOption != kModelOptionRotation) {
            stitch->camera.model = kModelRotationGiven;
        }
        // The host is set without reference to a session, so the callbacks don't belong to this
        // one alone.
        SetHost(*callbacks);
        return stitch.release();
    });
}

void MosReleaseStitch(StitchSession* stitch) {
    delete stitch;
}

// From then on, a correction that redraws part of the picture has to fetch it from the host first.
void MosReleaseResultDIB(StitchSession* stitch) {
    if (stitch)
        stitch->result.reset();
}

void MosGetCanvasSize(const StitchSession* stitch, int32_t* width, int32_t* height) {
    if (!stitch || !width || !height)
        return;
    *width = WidthOf(stitch->canvas);
    *height = HeightOf(stitch->canvas);
}

// The answer is 0 where the picture can't close on itself sideways: without a stitch, on a plane,
// or in a single column.
int32_t MosGetFullTurn(const StitchSession* stitch) {
    const bool turnsAcross = stitch && !stitch->IsPlanar() && stitch->grid.mode != kLayoutColumn;
    return turnsAcross ? stitch->circumference : 0;
}

int32_t MosLoadImages(StitchSession* stitch, int32_t count, const char16_t* paths, const ImageSize* sizes) {
    if (!stitch || !paths || !sizes || count < 0)
        return kStitchNoPicture;
    return Guarded([&] { stitch->LoadList(count, paths, sizes); });
}

int32_t MosAppendImages(StitchSession* stitch, int32_t count, const char16_t* paths, const ImageSize* sizes) {
    if (!stitch || !paths || !sizes || count < 0)
        return kStitchNoPicture;
    // No list has been loaded so far, so this one becomes the first.
    if (stitch->coarsestLevel < 0)
        return MosLoadImages(stitch, count, paths, sizes);
    return Guarded([&] {
        ImageGrid& grid = stitch->grid;
        grid.TakeDroppedBack();
        // Loaded into a list of their own, so that a failure in between leaves the pictures of the
        // stitch as they were. The reserve below likewise gets the memory before anything is cut
        // off or moved.
        std::vector<ImageEntry> added(count);
        stitch->LoadEntries(added, paths);
        grid.entries.reserve(grid.entries.size() + count);
        // Pictures that the last stitch was not asked for may stand behind the list.
        grid.entries.resize(grid.count);
        std::ranges::move(added, std::back_inserter(grid.entries));
        // Comes last, because the count until now marks where the old list ends. With 4 counted of
        // 6 entries and 2 added, the list is cut to 4, grows to 6, and 6 is the new count.
        grid.SetCount(grid.count + count);
    });
}

int32_t MosDeleteImages(StitchSession* stitch, int32_t count, const int32_t* indexes) {
    if (!stitch || !indexes || count < 0)
        return kStitchNoPicture;
    return Guarded([&] {
        ImageGrid& grid = stitch->grid;
        grid.TakeDroppedBack();
        grid.entries.resize(grid.count);
        // Backwards, so that erasing doesn't shift entries still to be looked at. Repeated or
        // foreign indexes do no harm: of 4 pictures, {1, 1, 9} removes only number 1.
        for (int i = grid.count - 1; i >= 0; --i)
            if (std::find(indexes, indexes + count, i) != indexes + count)
                grid.entries.erase(grid.entries.begin() + i);
        grid.SetCount(static_cast<int>(grid.entries.size()));
    });
}

int32_t MosAdjustOrder(StitchSession* stitch, const char16_t* paths) {
    if (!stitch || !paths)
        return kStitchNoMemory;
    return Guarded([&] {
        ImageGrid& grid = stitch->grid;
        grid.TakeDroppedBack();
        const auto end = grid.entries.begin() + grid.count;
        // Places before i are settled, so the search starts at i, and a path that occurs twice
        // finds two different entries. From a, b, c to c, a, b it swaps the first with the third,
        // then the second with the third. A path that isn't found leaves its place alone.
        for (int i = 0; i < grid.count; ++i) {
            const auto entry = grid.entries.begin() + i;
            if (const auto wanted = std::find_if(
                    entry, end,
                    [path = PathAt(paths, i)](const ImageEntry& other) { return other.path == path; });
                wanted != end)
                SwapEntries(*entry, *wanted);
        }
    });
}

int32_t MosAutoOrder(StitchSession* stitch, char16_t* paths, int32_t* columns, int32_t* rows,
                     int32_t chooseGrid, int32_t maximumColumns, int32_t maximumRows) {
    if (!stitch || !paths || !columns || !rows)
        return kStitchNoMemory;
    return Guarded([&] {
        ImageGrid& grid = stitch->grid;
        grid.TakeDroppedBack();
        const int count = grid.count;
        // The host waits for the end also where there is nothing to look for.
        const auto keepOrder = [] {
            ReportProgress(0);
            ReportProgress(100);
        };
        if (count == 0)
            return EndingProgress(keepOrder);
        std::vector<int> widths;
        // Collects the numbers of columns to try. A row, ring or column has just one, and so has a
        // grid whose given size fits the count. Otherwise 12 pictures with at most 6 columns and 4
        // rows give 3, 4 and 6, since 2 would need 6 rows.
        if (grid.mode != kLayoutTiles)
            widths = {grid.mode == kLayoutColumn ? 1 : count};
        else if (!chooseGrid && *columns > 0 && int64_t{*columns} * *rows == count)
            widths = {*columns};
        else
            for (int width = 2; width <= std::min(count / 2, maximumColumns); ++width)
                if (count % width == 0 && count / width <= maximumRows)
                    widths.push_back(width);
        EndingProgress([&] { widths.empty() ? keepOrder() : OrderPictures(*stitch, widths); });
        // Nothing was ordered, but the grid still needs a shape. Two pictures, for example, allow
        // no width in the loop above and become 2 by 1.
        if (widths.empty())
            grid.Reshape(2, count / 2);
        // Must follow the ordering, as it tells the host the new order of the paths.
        WritePaths(*stitch, paths);
        if (chooseGrid) {
            *columns = grid.columns;
            *rows = grid.rows;
        }
    });
}
