/*
 * Runs the page on which pictures are ordered before stitching, and leaves their arrangement to a
 * table chosen by the slot. Buttons, keys and menu commands end in the same few methods, so going
 * back asks about changes whichever way it was started. Stitching takes the shape from the table,
 * hands it to the session and passes a result to ShowResult, which decides between the result,
 * another try here and the first page.
 */
#include "app/workflow/albums/album_page.h"

#include "app/shell/base/strings.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/frame/opening_pictures.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/skin_window.h"
#include "app/workflow/albums/album_table.h"
#include "app/workflow/albums/tile_album_table.h"
#include "app/workflow/bridge/showing_results.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"

CAlbumPage::CAlbumPage(Panorama& panorama, ZelObject parent, PageSlot slot)
    : CSubLayout(panorama, parent, kPageLayouts[slot]) {
    AttachRoot(Child());
    if (slot == kPageTileAlbum)
        table_ = std::make_unique<CTileAlbumTable>(panorama, Child());
    else
        table_ = std::make_unique<CAlbumTable>(panorama, Child(), slot == kPageAlbumVertical);
}

void CAlbumPage::BindDefaults() {
    BindClick("butn_stitch", [this] { OnStitch(); });
    BindClick("butn_back", [this] { OnBack(); });
}

void CAlbumPage::Show() {
    CSubLayout::Show();
    Send(MainView().Root(), kElementRedraw); // the cells are measured by the page
    table_->Show();
}

void CAlbumPage::Hide() {
    table_->Hide();
    CSubLayout::Hide();
}

// An empty list leaves the table as it is. The shape takes the columns first, the reverse of the
// parameters.
void CAlbumPage::TakePictures(std::vector<ChosenPicture> pictures, int32_t rows, int32_t columns) {
    if (!pictures.empty())
        table_->SetPictures(pictures, {columns, rows});
}

LRESULT CAlbumPage::OnMessage(UINT message, WPARAM key, LPARAM, bool* handled) {
    if (message == WM_SIZE)
        table_->OnResize();
    const auto isOnBack = [this] { return Zel0GetGValue(kSlotFocus) == FindControl("butn_back"); };
    // The click has left the focus on the back button, where Enter would go back.
    if (message == WM_LBUTTONUP && isOnBack()) // after a click, Enter stitches
        table_->TakeKeyboard();
    *handled = IsKeyDown(message) && (key == VK_RETURN || key == VK_DELETE);
    // Enter and Delete count as handled even while an element holds the pointer, but then do
    // nothing.
    if (!*handled || Zel0GetGValue(kSlotCapture))
        return 0;
    if (key == VK_DELETE)
        table_->RemoveCurrent();
    else if (isOnBack())
        OnBack();
    else if (Send(FindControl("butn_stitch"), kElementIsEnabled))
        OnStitch();
    return 0;
}

void CAlbumPage::OnCommand(Command command) {
    // Lives until the end of the function, and so also spans the question in MayBeLeft.
    const CPictureTable::Pause pause(*table_);
    if (command == kCommandFileProperties)
        table_->WarnIfCurrentIsGone();
    else if (command == kCommandNew)
        OnBack();
    else if (command == kCommandOpen && MayBeLeft())
        OpenPictureAsResult(panorama_);
}

void CAlbumPage::LimitMenu(MenuState& menu) const {
    menu.Hide({kCommandExportImages, kCommandOpenVideo, kCommandSave, kCommandExport, kCommandPrintSetup,
               kCommandPrint, kCommandZoomIn, kCommandZoomOut, kCommandFullScreen, kCommandFileProperties});
}

// The panorama has no changes yet about which the user could have been asked.
bool CAlbumPage::MayBeLeft() {
    return panorama_.isGivenUp || !table_->IsChanged() ||
           ShowMessageById(kStringDiscardCorrections, kButtonsYesNo | kIconQuestion) == kAnswerYes;
}

void CAlbumPage::OnBack() {
    if (MayBeLeft())
        MainView().ShowPage(kPageStep1);
}

void CAlbumPage::OnStitch() {
    std::optional<GridShape> shape = table_->ShapeToStitch();
    if (!shape)
        return;
    const CPictureTable::Pause pause(*table_);
    MainView().SetStatusText(GetSkinString(kStringStitching));
    ProgressShow(GetSkinString(kStringStitching), MainFrameWindow(), true);
    // The shape goes in by pointer, so ShowResult gets the columns and rows as the engine leaves
    // them. Without a result the page just stays.
    if (const HeapDib result = panorama_.StitchSession().AutoStitch(&shape->columns, &shape->rows))
        ShowResult(result, *shape);
    // ShowResult may have switched to another page, so the table is touched only while this one is
    // live.
    if (IsLive())
        table_->UpdateCountText();
    ProgressClose();
    SetFocus(MainFrameWindow());
}

void CAlbumPage::ShowResult(HeapDib result, GridShape shape) {
    // Another try makes sense if the result was too large or the user has changed something. This
    // is settled before the result is handed on.
    const bool maySucceedHere = IsDibTooLarge(result) || table_->IsChanged();
    if (ShowStitchResult(panorama_, result, shape.columns, shape.rows))
        return;
    // With fewer pictures it may do, or with room on the disk. The engine needs those back that it has
    // dropped as superfluous.
    const bool holdsAll = panorama_.StitchSession().PictureCount() == table_->GetCount();
    // Reload runs only if a try makes sense and pictures are lacking, say 4 in the session against
    // 6 in the table. If it fails, the first page is all that is left.
    if (!maySucceedHere || !(holdsAll || table_->Reload()))
        MainView().ShowPage(kPageStep1);
}
