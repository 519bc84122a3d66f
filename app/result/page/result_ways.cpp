// Where the result page leads.
#include "app/result/page/result_page.h"

#include "app/result/export/export_result.h"
#include "app/result/full_screen/full_screen_window.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/frame/opening_pictures.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/application.h"
#include "app/view/overlays/output_pictures.h"
#include "platform/rects.h"

bool CResultPage::ExportResult() {
    LeaveMode(true);
    const ObjectRef output = GetOutputPicture();
    return output && ::ExportResult(panorama_, output);
}

bool CResultPage::ExportCorrected(ZelObject picture, const RECT& crop) {
    const RECT whole = RectAt({}, PictureSize(picture));
    const RECT kept = cropWasOn_ ? Intersect(KeptCrop(crop), whole) : RECT{};
    const ObjectRef output = SharePicture(picture, IsEmpty(kept) ? whole : kept);
    if (!output)
        ShowMessageById(kStringNoMemory, kIconError);
    return ::ExportResult(panorama_, output);
}

void CResultPage::OnFullScreen() {
    if (const ObjectRef output = GetOutputPicture())
        view_.RestDuring([&] { ShowFullScreen(panorama_, output); });
}

void CResultPage::OnPrint() {
    if (const ObjectRef output = GetOutputPicture())
        PrintResult(output);
}

void CResultPage::OnFrame() {
    CMainView& main = MainView();
    auto* page = dynamic_cast<FramePageInterface*>(main.CreatePage(main.FramePage()));
    const ObjectRef output = GetOutputPicture();
    if (!page || !output)
        return;
    main.ShowPage(main.FramePage());
    page->SetPicture(output);
}

void CResultPage::OnFineTune() {
    CMainView& main = MainView();
    if (const auto exist = panorama_.AllPicturesExist(); exist != true) {
        ShowMessageById(exist ? kStringPictureMissing : kStringDiskIsSilent, kIconError);
        return;
    }
    auto* page = dynamic_cast<FineTunePageInterface*>(main.CreatePage(main.FineTunePage()));
    if (!page)
        return;
    ObjectRef stitched = isEdited_ ? LoadCacheFile(resultPath_) : picture_;
    if (!stitched || !PutPictureAside())
        return;
    cropWasOn_ = marquee_.IsAttached();
    CropModeOff();
    ShowPicture({});
    main.ShowPage(main.FineTunePage());
    page->BeginVisit(std::move(stitched), panorama_.IsModified(), isEdited_);
}

// The edited picture stays until the other one is there.
void CResultPage::OnRestore() {
    const RECT before = CurrentCrop();
    SetCropRect(resetCropRect_);
    if (!isEdited_) {
        CropModeOn();
        OnCropMoved(before);
        isCropMoved_ = false;
    } else if (LoadResult(true)) {
        PublishModified(backAllowed_);
    }
}

// ---- Ways on which the result is lost

bool CResultPage::MayDropResult() {
    return panorama_.MayBeDropped([this] { return ExportResult(); });
}

void CResultPage::OnStartOver() {
    if (!MayDropResult())
        return;
    LeaveMode(false);
    ReleaseAll();
    PublishModified(false);
    MainView().ShowPage(kPageStep1);
}

void CResultPage::OnBack() {
    if (!MayDropResult())
        return;
    CMainView& main = MainView();
    const StitchMode mode = panorama_.GetStitchMode();
    const PageSlot slot = mode == StitchMode::kVertical ? kPageAlbumVertical
                          : mode == StitchMode::kTile   ? kPageTileAlbum
                                                        : kPageAlbum;
    auto* album = main.GetPage<AlbumPageInterface>(slot);
    if (!album)
        return;
    main.SetStatusText(GetSkinString(kStringLoading), true);
    ProgressShow(GetSkinString(kStringLoading), MainFrameWindow(), true);
    const bool isReloaded = album->ReloadAlbum();
    ProgressClose();
    if (!isReloaded)
        return main.SetStatusText(GetSkinString(kStringReady));
    ReleaseAll();
    PublishModified(false);
    main.ShowPage(slot);
}

void CResultPage::OnOpenPicture() {
    if (MayDropResult())
        OpenPictureAsResult(panorama_);
}
