/*
 * Shows a popup album of colour cells and reports the chosen index. Open inserts the layout and
 * marks the present colour; cells get their image when the album says they are shown. A press
 * starts a timer, and its tick calls OnSelect, as the page can do too.
 */
#include "app/result/frame/color_panel.h"

#include "app/result/frame/framing.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/view/overlays/gdi_renderer.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

constexpr char16_t kPanelLayout[] = u"ColorPanel.vui";

void CColorPanel::Open(ZelObject anchor, bool toTheLeft, int32_t selected) {
    Close();
    const RECT place = GetElementRect(anchor);
    POINT corner = {place.left + WidthOf(place) / 2, place.top + HeightOf(place) / 2};
    ClientToScreen(GetControlWindow(anchor), &corner);
    // An anchor with its middle at 500 and a panel 180 wide give 320, so the panel ends at the
    // middle.
    if (toTheLeft)
        corner.x -= SpecOf(App().LoadLayoutObject(kPanelLayout)).cx;
    popup_ = InsertChildLayout(anchor, kPanelLayout, corner);
    if (!IsOpen())
        return;
    AttachRoot(popup_.root);
    InitAlbum();
    const ItemState selection = {selected, 1};
    Send(album_, kAlbumSelect, 0, &selection);
    Send(album_, kAlbumSetCurrent, 0, &selected);
    Zel0SetGValue(kSlotFocus, FindControl("table"));
    SetFocus(GetControlWindow(anchor)); // its page hears of Enter and Esc
}

void CColorPanel::InitAlbum() {
    album_ = FindControl<kClassAlbum>("albm_standard");
    BindControlHandler("albm_standard",
                       [this](ZelObject, uint32_t code, Word param) { return OnAlbumEvent(code, param); });
    const ObjectRef cell = App().LoadLayoutObject(u"colorcell.vui");
    Send(album_, kAlbumSetTemplate, 0, cell);
    Send(album_, kAlbumSetSingle, 1);
    Send(album_, kAlbumSetItemWidth, SpecOf(cell).cx);
    Send(album_, kAlbumSetItemHeight, SpecOf(cell).cy);
    // One cell for each colour, so that an index in the album is also one in kFrameColorTable.
    for (int32_t i = 0; i < kFrameColorCount; i++)
        Send(album_, kAlbumInsert, -1);
}

void CColorPanel::Close() {
    // Stops the timer and lets go of the handlers before the elements are removed.
    Send(std::exchange(album_, {}), kTimerStop);
    AttachRoot(nullptr);
    RemoveElement(&popup_);
}

void CColorPanel::OnSelect() {
    // Read before Close, which empties `album_`. The panel is closed before `chosen_` runs, so the
    // listener finds it shut.
    const auto index = static_cast<int32_t>(Send(album_, kAlbumGetSelected));
    if (!IsOpen() || index < 0)
        return;
    Close();
    chosen_(index);
}

ZelObject CColorPanel::PartOfCell(int32_t index, ControlName name) const {
    return FindIn(Send(album_, kAlbumGetElement, index), name);
}

intptr_t CColorPanel::OnAlbumEvent(uint32_t code, Word param) {
    const auto* cell = param.As<const ItemState*>();
    switch (code) {
    case kNotifyItemShown:
        // Nothing is filled for a cell that goes out of sight.
        if (cell->on) {
            FillElementImage(PartOfCell(cell->index, "Thumbnail"), kFrameColorTable[cell->index].frame);
            SetElementVisible(PartOfCell(cell->index, "Current"),
                              cell->index == Send(album_, kAlbumGetSelected));
        }
        break;
    case kNotifyItemSelected:
        SetElementVisible(PartOfCell(cell->index, "Current"), cell->on);
        break;
    case kNotifyItemHit:
        return 1;
    case kNotifyItemPressed: // the album must live until it has handled the click
        Send(album_, kTimerStart, 1);
        break;
    case kNotifyTimer:
        // While the mouse is captured the tick does nothing; the timer runs on until Close, so a
        // later tick can choose.
        if (!Zel0GetGValue(kSlotCapture))
            OnSelect();
        break;
    }
    return 0;
}
