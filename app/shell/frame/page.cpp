#include "app/shell/frame/page.h"

#include "app/shell/windows/application.h"

void CSubLayoutBase::Show() {
    Send(child_, kElementSetVisible, true);
    isLive_ = true;
}

void CSubLayoutBase::Hide() {
    Send(child_, kElementSetVisible, false);
    isLive_ = false;
}

LRESULT CSubLayoutBase::OnMessage(UINT, WPARAM, LPARAM, bool*) {
    return 0;
}

CSubLayout::CSubLayout(Panorama& panorama, ZelObject parent, const char16_t* layout) : panorama_(panorama) {
    parent_ = ObjectRef::Keep(parent);
    child_ = App().LoadLayoutObject(layout);
    Send(child_, kElementMove, parent, kLastChild);
    Send(child_, kElementSetWidthMode, kSizeWeighted);
    Send(child_, kElementSetHeightMode, kSizeWeighted);
}

void CSubLayout::Destroy() {
    Send(child_, kElementMove, nullptr, kLastChild);
    child_.Reset();
    parent_.Reset();
}
