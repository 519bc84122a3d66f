#include "app/workflow/step1/stitch_start.h"

#include "app/shell/base/texts.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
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

void StitchUnordered(EngineList list) {
    CMainView& view = MainView();
    int32_t layout = kLayoutRow, columns = static_cast<int32_t>(list.paths.size()), rows = 1;
    BeginWork(kStringStitching);
    const HeapDib result =
        view.StitchSession().AutoStyleStitch(list.paths, list.sizes, &layout, &columns, &rows);
    view.SetSourcePath(list.paths[MiddleOfGrid(columns, rows)], false);
    if (result) {
        view.SetStitchMode(StitchModeOf(layout));
        TurnRowsOver(list.paths, columns);
        view.SetPictureList(list.paths);
        if (layout == kLayoutTiles) {
            view.tileRows = rows;
            view.tileColumns = columns;
        }
    }
    if (!result || !ShowStitchResult(result)) {
        view.StitchSession().Release();
        ShowCount(kStringPicturesInPanorama, list.sizes.size());
    }
    ProgressClose();
}

void LoadIntoAlbum(EngineList list, std::vector<ChosenPicture> pictures, StitchMode mode) {
    CMainView& view = MainView();
    const auto count = static_cast<int32_t>(pictures.size());
    int32_t rows = 0, columns = 0;
    BeginWork(kStringLoading);
    const bool isLoaded = view.StitchSession().LoadImages(list.paths, list.sizes, true, &rows, &columns);
    ProgressSetPercent(nullptr, 100);
    ProgressClose();
    if (!isLoaded) {
        view.StitchSession().Release();
        return ShowCount(kStringPicturesChosen, count);
    }
    if (mode != StitchMode::kTile || rows * columns != count) {
        columns = mode == StitchMode::kVertical ? 1 : mode == StitchMode::kTile ? UsualColumns(count) : count;
        rows = count / columns;
    }
    view.SetSourcePath(list.paths[MiddleOfGrid(columns, rows)], false);
    std::ranges::sort(pictures, {}, [&](const ChosenPicture& picture) {
        return std::ranges::find(list.paths, picture.entry.path);
    });
    TurnRowsOver(pictures, columns);

    const PageSlot slot = mode == StitchMode::kTile       ? kPageTileAlbum
                          : mode == StitchMode::kVertical ? kPageAlbumVertical
                                                          : kPageAlbum;
    view.ShowPage(slot);
    if (auto* album = view.GetPage<PictureReceiver>(slot))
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

void StartStitch(std::vector<ChosenPicture> pictures, StitchMode mode) {
    if (!CheckPictureCount(mode, static_cast<int32_t>(pictures.size())))
        return;
    CMainView& view = MainView();
    view.isAutomaticLayout = mode == StitchMode::kAutomatic;
    view.SetStitchMode(mode);
    view.alignmentLevel = 0;
    if (!view.StitchSession().Create(kModelOptionRotation, EngineLayoutOf(mode), view.alignmentLevel))
        return;

    SIZE resolution = view.OutputResolution();
    GetPictureFileResolution(pictures.front().entry.path, &resolution.cx, &resolution.cy);
    view.SetOutputResolution(resolution.cx, resolution.cy);
    if (mode == StitchMode::kVertical)
        std::ranges::reverse(pictures);
    EngineList list;
    for (const auto& [entry, thumbnail] : pictures) {
        list.paths.push_back(entry.path);
        list.sizes.push_back({entry.info.width, entry.info.height});
    }
    if (mode == StitchMode::kAutomatic)
        StitchUnordered(std::move(list));
    else
        LoadIntoAlbum(std::move(list), std::move(pictures), mode);
    SetFocus(MainFrameWindow());
}
