/*
 * Hangs a panel loaded from a layout into the popup layer of a page and takes it out again. Open
 * keeps the anchor, whose place then decides where PlaceChildren puts the panel. Close undoes the
 * steps of Open and returns at once when nothing is open, so Open and the destructor call it
 * without asking.
 */
#include "app/result/page/page_popup.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "platform/rects.h"

bool CPagePopup::Open(const char16_t* layout, ZelObject anchor) {
    Close();
    const ObjectRef root = App().LoadLayoutObject(layout);
    if (!root)
        return false;
    anchor_ = ObjectRef::Keep(anchor);
    anchorTip_ = GetElementText(Send(anchor, kElementGetTooltip));
    SetElementTooltip(anchor, {});
    AttachRoot(root);
    Send(root, kElementMove, panel_, kLastChild);
    SetElementVisible(panel_, true);
    return true;
}

void CPagePopup::Close() {
    // A reference of its own, because the root is still needed for the last line after
    // AttachRoot(nullptr).
    const ObjectRef root = ObjectRef::Keep(GetRootElement());
    if (!root)
        return;
    SetElementVisible(panel_, false);
    SetElementTooltip(anchor_, anchorTip_);
    anchor_.Reset();
    AttachRoot(nullptr);
    Send(root, kElementMove);
}

void CPagePopup::PlaceChildren() {
    constexpr int kGap = 4;
    if (!IsOpen())
        return;
    SIZE size = {};
    Send(GetRootElement(), kElementGetSpec, 0, &size);
    const RECT page = GetElementRect(panel_);
    const RECT anchor = GetElementRect(anchor_);
    // With an anchor from 900 to 950, a panel 200 wide and a page that ends at 1000, 1100 is too
    // far, so the panel starts at 750.
    const int32_t left = anchor.left + size.cx <= page.right ? anchor.left : anchor.right - size.cx;
    SetElementRect(GetRootElement(),
                   RectAt({left - page.left, anchor.bottom + Scaled(kGap) - page.top}, size), false);
}

// Beside the popup the pointer reaches the page.
std::optional<Word> CPagePopup::OnPanelMessage(const Call& call) {
    if (call.message != kElementHitTest)
        return {};
    const ZelObject hit = call.Base().As<ZelObject>();
    // The empty Word is an answer, unlike the empty optional above, which gives none.
    return hit == call.self ? Word() : Word(hit);
}
