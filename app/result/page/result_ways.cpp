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

namespace {

// It shares the picture's pixels: it may be moved, and may get another size and more layers, but it is not
// drawn into. Null when it fails, after telling the user.
ObjectRef OutputOf(ZelObject picture, const RECT& part) {
    ObjectRef output = SharePicture(picture, part);
    if (!output)
        ShowMessageById(kStringNoMemory, kIconError);
    return output;
}

} // namespace

bool CResultPage::ExportResult() {
    // An open straightening or brightness is applied first, so that the picture and part read
    // below include it. Does nothing when no mode is open.
    LeaveMode(true);
    return ExportPart(panorama_.Picture(), panorama_.KeptPart());
}

bool CResultPage::ExportPart(ZelObject picture, const RECT& part) {
    // The leading colons pick the free function; without them the name would mean the member. A
    // null output is passed on as well, after OutputOf has told the user.
    return ::ExportResult(panorama_, OutputOf(picture, part));
}

ObjectRef CResultPage::GetOutputPicture() {
    return OutputOf(panorama_.Picture(), panorama_.KeptPart());
}

void CResultPage::OnFullScreen() {
    // `output` is held until the lambda has run, and the lambda uses it by reference.
    if (const ObjectRef output = GetOutputPicture())
        view_.RestDuring([&] { ShowFullScreen(panorama_, output); });
}

void CResultPage::OnPrint() {
    if (const ObjectRef output = GetOutputPicture())
        PrintResult(output);
}

void CResultPage::OnFrame() {
    if (const ObjectRef output = GetOutputPicture())
        MainView().Visit<FramePageInterface>(MainView().FramePage(), output);
}

void CResultPage::OnFineTune() {
    // Checked before BeginCorrections, so that a missing picture leaves the panorama as it is.
    if (!CheckPicturesExist(panorama_.GetPictureList()))
        return;
    if (ObjectRef stitched = panorama_.BeginCorrections())
        MainView().Visit<FineTunePageInterface>(MainView().FineTunePage(), std::move(stitched));
}

// ---- Ways on which the result is lost

bool CResultPage::MayDropResult() {
    // Saving is handed over as a callback. Where it is used, ExportResult also leaves an open mode
    // with its changes, and a later LeaveMode(false) finds nothing to do.
    return panorama_.MayBeDropped([this] { return ExportResult(); });
}

void CResultPage::OnStartOver() {
    if (!MayDropResult())
        return;
    // Only after the user has agreed, so that a refusal leaves the open mode as it was, and before
    // Drop, while the mode's picture is still there.
    LeaveMode(false);
    panorama_.Drop();
    MainView().ShowPage(kPageStep1);
}

void CResultPage::OnBack() {
    if (!MayDropResult())
        return;
    CMainView& main = MainView();
    const StitchMode mode = panorama_.GetStitchMode();
    // Vertical and tile stitches have album pages of their own; the other modes share kPageAlbum.
    const PageSlot slot = mode == StitchMode::kVertical ? kPageAlbumVertical
                          : mode == StitchMode::kTile   ? kPageTileAlbum
                                                        : kPageAlbum;
    auto* album = main.GetPage<AlbumPageInterface>(slot);
    if (!album)
        return;
    main.SetStatusText(GetSkinString(kStringLoading), true);
    ProgressShow(GetSkinString(kStringLoading), MainFrameWindow(), true);
    // The result is dropped only when the album is back. If the reload fails, the user stays here
    // with the result whole, and only the status text has to be reset.
    const bool isReloaded = album->ReloadAlbum();
    ProgressClose();
    if (!isReloaded)
        return main.SetStatusText(GetSkinString(kStringReady));
    panorama_.Drop();
    main.ShowPage(slot);
}

void CResultPage::OnOpenPicture() {
    if (MayDropResult())
        OpenPictureAsResult(panorama_);
}
