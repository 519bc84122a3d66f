/*
 * Takes the chosen pictures to a finished panorama or to an album page. StartStitch checks their
 * number, creates the stitch session, sets the output resolution and builds the lists for the
 * engine. In automatic mode StitchUnordered stitches and shows the result at once; in the other
 * modes LoadIntoAlbum only loads the pictures and gives them to the album with their rows and
 * columns. Both release the session when the engine fails.
 */
#include "app/workflow/step1/stitch_start.h"

#include "app/shell/base/texts.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/windows/application.h"
#include "app/workflow/bridge/grid_order.h"
#include "app/workflow/bridge/showing_results.h"
#include "app/workflow/bridge/stitch_bridge.h"
#include "platform/windows/focus.h"

#include <algorithm>

namespace {

constexpr int32_t kLeastPictures = 2, kLeastForCircle = 6;
constexpr int32_t kTileCounts[] = {4, 6, 8, 9, 12, 16};

// At first sizes[i] belongs to paths[i]. The engine may put the paths in another order, so the
// pairs must not be relied on after a call to it.
struct EngineList {
    PathList paths;
    std::vector<ImageSize> sizes;
};

// 0 when the number will do.
int ComplaintAbout(StitchMode mode, int32_t count) {
    switch (mode) {
    case StitchMode::kAutomatic:
        return count < kLeastPictures ? kStringNeedsTwo : 0;
    case StitchMode::kHorizontal:
        return count < kLeastPictures ? kStringRowNeedsTwo : 0;
    case StitchMode::kVertical:
        return count < kLeastPictures ? kStringColumnNeedsTwo : 0;
    case StitchMode::k360:
        return count < kLeastForCircle ? kStringCircleNeedsSix : 0;
    case StitchMode::kTile:
        // 3 and 17 lie outside the range and get the first message. 5 lies inside but makes no
        // grid, so it gets the second.
        if (count < std::ranges::min(kTileCounts) || count > std::ranges::max(kTileCounts))
            return kStringGridNeedsFourToSixteen;
        return IsValidTileCount(count) ? 0 : kStringGridWrongCount;
    }
    return 0;
}

void BeginWork(StringId text) {
    MainView().SetStatusText(GetSkinString(text));
    ProgressShow(GetSkinString(text), MainFrameWindow(), true);
}

void ShowCount(StringId format, size_t count) {
    MainView().SetStatusText(WFormat(GetSkinString(format), {count}));
}

void StitchUnordered(Panorama& panorama, EngineList list) {
    // Starts as a single row of all pictures, and the engine writes what it has found over it.
    int32_t layout = kLayoutRow, columns = static_cast<int32_t>(list.paths.size()), rows = 1;
    BeginWork(kStringStitching);
    const HeapDib result =
        panorama.StitchSession().AutoStyleStitch(list.paths, list.sizes, &layout, &columns, &rows);
    if (result) {
        panorama.SetStitchMode(StitchModeOf(layout));
        TurnRowsOver(list.paths, columns);
        panorama.SetPictureList(list.paths);
    }
    // A result that can't be shown is treated like none: the session goes, and the status line
    // tells the number of pictures again.
    if (!result || !ShowStitchResult(panorama, result, columns, rows)) {
        panorama.StitchSession().Release();
        ShowCount(kStringPicturesInPanorama, list.sizes.size());
    }
    ProgressClose();
}

void LoadIntoAlbum(Panorama& panorama, EngineList list, std::vector<ChosenPicture> pictures,
                   StitchMode mode) {
    const auto count = static_cast<int32_t>(pictures.size());
    int32_t rows = 0, columns = 0;
    BeginWork(kStringLoading);
    const bool isLoaded = panorama.StitchSession().LoadImages(list.paths, list.sizes, true, &rows, &columns);
    ProgressSetPercent(nullptr, 100);
    ProgressClose();
    if (!isLoaded) {
        panorama.StitchSession().Release();
        return ShowCount(kStringPicturesChosen, count);
    }
    // The engine's grid is kept only for tiles and only when it is full: 12 pictures in 3 rows of
    // 4 stay, while 2 rows of 5 give way to the usual columns. Five pictures otherwise make 1 row
    // of 5, or 5 rows of 1 when vertical.
    if (mode != StitchMode::kTile || rows * columns != count) {
        columns = mode == StitchMode::kVertical ? 1 : mode == StitchMode::kTile ? UsualColumns(count) : count;
        rows = count / columns;
    }
    // Brings the pictures into the order the paths have after loading, by sorting them by their
    // place in that list. Rows are turned over only afterwards, since this order is the engine's.
    std::ranges::sort(pictures, {}, [&](const ChosenPicture& picture) {
        return std::ranges::find(list.paths, picture.entry.path);
    });
    TurnRowsOver(pictures, columns);

    const PageSlot slot = mode == StitchMode::kTile       ? kPageTileAlbum
                          : mode == StitchMode::kVertical ? kPageAlbumVertical
                                                          : kPageAlbum;
    MainView().ShowPage(slot);
    if (auto* album = MainView().GetPage<PictureReceiver>(slot))
        album->TakePictures(std::move(pictures), rows, columns);
}

} // namespace

bool IsValidTileCount(int32_t count) {
    return std::ranges::count(kTileCounts, count) > 0;
}

bool CheckPictureCount(StitchMode mode, int32_t count) {
    const int complaint = ComplaintAbout(mode, count);
    if (complaint != 0)
        ShowMessageById(complaint, kIconWarning);
    return complaint == 0;
}

void StartStitch(Panorama& panorama, std::vector<ChosenPicture> pictures, StitchMode mode) {
    if (!CheckPictureCount(mode, static_cast<int32_t>(pictures.size())))
        return;
    panorama.isAutomaticLayout = mode == StitchMode::kAutomatic;
    panorama.SetStitchMode(mode);
    panorama.alignmentLevel = 0;
    if (!panorama.StitchSession().Create(kModelOptionRotation, EngineLayoutOf(mode), panorama.alignmentLevel))
        return;

    // The present resolution stays in force where the first picture's file gives none.
    SIZE resolution = panorama.OutputResolution();
    GetPictureFileResolution(pictures.front().entry.path, &resolution.cx, &resolution.cy,
                             LongWork(kStringLoading).ForErrand(kShortPatience));
    // The session exists by now, so giving up must release it.
    if (LongWork::WasCancelled())
        return panorama.StitchSession().Release();
    panorama.SetOutputResolution(resolution.cx, resolution.cy);
    // The engine gets a column from the bottom up: a, b, c goes in as c, b, a. TurnRowsOver, with
    // one column, turns it back for the album. The resolution above is read before this, from the
    // first picture chosen.
    if (mode == StitchMode::kVertical)
        std::ranges::reverse(pictures);
    EngineList list;
    for (const auto& [entry, thumbnail] : pictures) {
        list.paths.push_back(entry.path);
        list.sizes.push_back({entry.info.width, entry.info.height});
    }
    if (mode == StitchMode::kAutomatic)
        StitchUnordered(panorama, std::move(list));
    else
        LoadIntoAlbum(panorama, std::move(list), std::move(pictures), mode);
    SetFocus(MainFrameWindow());
}
