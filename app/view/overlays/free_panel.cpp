/*
 * Lets a derived class place the children of a skin panel and answer its messages, and loads the
 * crop mask and its lines. Taking a panel registers this object as the user of its callback, and
 * releasing it clears that again. Layout and repaint lead to PlaceChildren; a message left
 * unanswered goes to the panel's base.
 */
#include "app/view/overlays/free_panel.h"

#include "app/shell/windows/application.h"
#include "app/shell/windows/callback_panel.h"
#include "app/shell/windows/elements.h"
#include "skin/engine/element_calls.h"

void CFreePanel::TakePanel(ObjectRef panel) {
    ReleasePanel();
    panel_ = std::move(panel);
    Send(panel_, kPanelSetCallback, &Route, this);
}

void CFreePanel::ReleasePanel() {
    Send(panel_, kPanelSetCallback);
    panel_.Reset();
}

Word CFreePanel::Route(const Call& call, void* user) {
    CFreePanel& self = *static_cast<CFreePanel*>(user);
    switch (call.message) {
    case kElementLayOut: {
        SIZE size = {};
        // The requested size is taken as it is and the base is not called, so its own layout
        // doesn't move the children.
        Send(call.self, kElementGetRequestedSize, 0, &size);
        Send(call.self, kElementSetActualSize, 0, &size);
        self.PlaceChildren();
        return 1;
    }
    case kElementRepaint:
        // Only now has an image control below fitted its picture into a new size.
        self.PlaceChildren();
        return call.Base();
    }
    const std::optional<Word> answer = self.OnPanelMessage(call);
    return answer ? *answer : call.Base();
}

bool CFreePanel::LoadMask(ZelObject target) {
    const ObjectRef root = App().LoadLayoutObject(u"cropMask.vui");
    TakePanel(ObjectRef::Keep(FindIn(root, "cata_mask")));
    for (ZelObject shade : MaskShades())
        SetElementEnabled(shade, false);
    Send(panel_, kElementMove, Send(target, kElementGetParent), kLastChild);
    return panel_.Get();
}

void CFreePanel::RemoveMask() {
    // Holds the mask while it is hidden and taken out, since ReleasePanel drops panel_. With the
    // callback gone first, neither step calls PlaceChildren.
    const ObjectRef mask = panel_;
    ReleasePanel();
    SetElementVisible(mask, false);
    Send(mask, kElementMove);
}

std::array<ZelObject, 4> CFreePanel::MaskShades() const {
    return {FindIn(panel_, "cata_mask_top"), FindIn(panel_, "cata_mask_left"),
            FindIn(panel_, "cata_mask_right"), FindIn(panel_, "cata_mask_bottom")};
}

ZelObject CFreePanel::AddLine(bool isHorizontal) {
    const ObjectRef line = App().LoadLayoutObject(isHorizontal ? u"border_h.vui" : u"border_v.vui");
    SetElementEnabled(line, false);
    Send(line, kElementMove, panel_, kLastChild);
    // The panel holds the line by now, so the pointer outlives the local reference.
    return line;
}
