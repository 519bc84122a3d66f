// The tree view's procedure, its settings and its scrolling.
#include "platform/controls/built_in_classes.h"
#include "platform/controls/native_look.h"
#include "platform/controls/tree_control.h"
#include "platform/transfer/drag_pictures.h"
#include "platform/windows/windows.h"

#include <QScrollBar>

namespace {

// Posted to the control itself.
constexpr UINT kTellChanges = 0x11FF;

// Called while the control's members are initialised, so the look is in place before the tree
// widget is made.
TreeWidget* MakeTreeWidget() {
    WearNativeLook();
    return new TreeWidget;
}

} // namespace

LRESULT TreeViewProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return NativeControl::Procedure<TreeControl>(window, message, wParam, lParam);
}

// The question goes to the window as a message, so its own procedure answers. Without a record
// nothing is sent and the answer is 0.
BOOL GetScrollInfo(HWND window, int bar, SCROLLINFO* info) {
    return info && SendMessageW(window, SBM_GETSCROLLINFO, bar, reinterpret_cast<LPARAM>(info));
}

int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, BOOL) {
    return info ? static_cast<int>(
                      SendMessageW(window, SBM_SETSCROLLINFO, bar, reinterpret_cast<LPARAM>(info)))
                : 0;
}

// The bars' signals catch scrolling of any origin, be it a message, Qt or the keyboard, so that
// the edit box is placed again and the parent window is told.
TreeControl::TreeControl(HWND window) : NativeControl(window), tree_(MakeTreeWidget()) {
    tree_->look.style = Style();
    Show(tree_);
    for (const QScrollBar* bar : {tree_->horizontalScrollBar(), tree_->verticalScrollBar()})
        connect(bar, &QScrollBar::valueChanged, this, &TreeControl::Changed);
}

// The three groups are asked in turn and the first answer ends the search, so those messages do
// not reach the base class. The others go there first, and the steps below only add to them
// without changing the answer.
LRESULT TreeControl::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
    for (const auto part :
         {&TreeControl::HandleItems, &TreeControl::HandleInput, &TreeControl::HandleSetting})
        if (const auto answer = (this->*part)(message, wParam, lParam))
            return *answer;
    const LRESULT answer = NativeControl::Handle(message, wParam, lParam);
    switch (message) {
    case WM_SIZE:
    case WM_SETFONT:
        RowsChanged();
        break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        FollowFocus(message == WM_SETFOCUS);
        break;
    case WM_DESTROY:
        EndEditing(true);
        // The bars may still change while the window is torn down, and Changed would then post to
        // a window that is going away.
        for (QScrollBar* bar : {tree_->horizontalScrollBar(), tree_->verticalScrollBar()})
            bar->disconnect(this);
        break;
    }
    return answer;
}

// Stores the new value and answers the old one. Layout and painting are only stirred when the two
// differ, so setting the same value again costs nothing.
template <class Value>
LRESULT TreeControl::ChangeLook(Value& setting, Value value) {
    const Value before = std::exchange(setting, value);
    if (before != value) {
        tree_->LookChanged();
        Changed();
    }
    // The detour by a signed 32-bit value brings a colour of 0xFFFFFFFF back as -1, also where
    // LRESULT is wider.
    return static_cast<int32_t>(before);
}

std::optional<LRESULT> TreeControl::HandleSetting(UINT message, WPARAM wParam, LPARAM lParam) {
    TreeWidget::Look& look = tree_->look;
    const auto color = static_cast<COLORREF>(lParam);
    // The low 16 bits are read with their sign, so 0xFFFF is -1. A negative indent becomes 0, and
    // a height of 0 or less brings back the default height.
    const auto length = static_cast<int16_t>(wParam);
    switch (message) {
    case TVM_GETINDENT:
        return look.indent;
    case TVM_SETINDENT:
        return ChangeLook(look.indent, std::max<int>(length, 0));
    case TVM_GETITEMHEIGHT:
        return look.rowHeight;
    case TVM_SETITEMHEIGHT:
        return ChangeLook(look.rowHeight, length > 0 ? length : TreeWidget::DefaultRowHeight());
    case TVM_GETBKCOLOR:
        return static_cast<int32_t>(look.background);
    case TVM_SETBKCOLOR:
        return ChangeLook(look.background, color);
    case TVM_GETTEXTCOLOR:
        return static_cast<int32_t>(look.text);
    case TVM_SETTEXTCOLOR:
        return ChangeLook(look.text, color);
    case TVM_GETLINECOLOR:
        return static_cast<int32_t>(look.lines);
    case TVM_SETLINECOLOR:
        return ChangeLook(look.lines, color);
    case TVM_GETINSERTMARKCOLOR:
        return static_cast<int32_t>(look.mark);
    case TVM_SETINSERTMARKCOLOR:
        return ChangeLook(look.mark, color);
    case TVM_SETINSERTMARK:
        look.marked = reinterpret_cast<HTREEITEM>(lParam);
        look.marksBelow = wParam;
        Changed();
        return TRUE;
    case TVM_GETIMAGELIST:
        return imageLists_[wParam == TVSIL_STATE];
    case TVM_SETIMAGELIST:
        // Only the list of normal images decides whether rows have icons; the list of state images
        // is just stored. Any wParam other than TVSIL_STATE means the normal list.
        if (wParam != TVSIL_STATE)
            ChangeLook(look.hasIcons, lParam != 0);
        return std::exchange(imageLists_[wParam == TVSIL_STATE], lParam);
    case TVM_GETTOOLTIPS:
        return tooltips_;
    case TVM_SETTOOLTIPS:
        return std::exchange(tooltips_, wParam);
    case TVM_GETSCROLLTIME:
        return scrollTime_;
    case TVM_SETSCROLLTIME:
        return std::exchange(scrollTime_, wParam);
    case TVM_GETVISIBLECOUNT:
        return tree_->FittingRows();
    case TVM_CREATEDRAGIMAGE: {
        const TreeItem* item = Find(reinterpret_cast<HTREEITEM>(lParam));
        return item ? reinterpret_cast<LRESULT>(NewDragPicture(tree_->DragPictureOf(*item))) : 0;
    }
    case CCM_GETUNICODEFORMAT:
    case CCM_SETUNICODEFORMAT:
        return TRUE;
    case WM_HSCROLL:
    case WM_VSCROLL:
        Scroll(message == WM_HSCROLL ? SB_HORZ : SB_VERT, wParam);
        return 0;
    case SBM_GETSCROLLINFO:
        return GetScrollInfo(wParam, *reinterpret_cast<SCROLLINFO*>(lParam));
    case SBM_SETSCROLLINFO:
        // Only the position is taken over; range and page stay the tree's own. Qt keeps the value
        // within the range, so the answer may differ from the request: 50 with a maximum of 20
        // gives 20.
        if (const auto* info = reinterpret_cast<const SCROLLINFO*>(lParam); info->fMask & SIF_POS)
            BarOf(wParam).setValue(info->nPos);
        return BarOf(wParam).value();
    case kTellChanges: {
        // Cleared before the work, so a change made during it posts a new message and is not lost.
        // The rows are settled before the edit box is placed, as its position depends on them.
        hasChanged_ = false;
        tree_->Settle();
        PlaceEditBox();
        NMHDR record;
        return Notify(NM_CUSTOMDRAW, record);
    }
    }
    return std::nullopt;
}

// Pending changes of the rows are worked in first, or the range and value could be those of the
// old rows. Anything but SB_HORZ means the vertical bar.
QScrollBar& TreeControl::BarOf(WPARAM bar) {
    tree_->Settle();
    return *(bar == SB_HORZ ? tree_->horizontalScrollBar() : tree_->verticalScrollBar());
}

void TreeControl::Scroll(int which, WPARAM request) {
    QScrollBar& bar = BarOf(which);
    // The vertical bar counts rows and the horizontal one pixels, so a step is one row or one
    // indent. Qt stops at both ends, and requests without a case below do nothing.
    const int line = which == SB_HORZ ? tree_->look.indent : 1;
    switch (LOWORD(request)) {
    case SB_LINEUP:
        return bar.setValue(bar.value() - line);
    case SB_LINEDOWN:
        return bar.setValue(bar.value() + line);
    case SB_PAGEUP:
        return bar.setValue(bar.value() - bar.pageStep());
    case SB_PAGEDOWN:
        return bar.setValue(bar.value() + bar.pageStep());
    case SB_THUMBPOSITION:
        return bar.setValue(HIWORD(request));
    }
}

bool TreeControl::GetScrollInfo(WPARAM which, SCROLLINFO& info) {
    if (which != SB_HORZ && which != SB_VERT)
        return false;
    const QScrollBar& bar = BarOf(which);
    // A bar that cannot move reports a page and a range of 0, which tells the caller that
    // everything fits.
    const int page = bar.maximum() > 0 ? bar.pageStep() : 0;
    if (info.fMask & SIF_RANGE) {
        info.nMin = 0;
        // The range covers the content, not just the positions: a maximum of 90 with a page of 10
        // gives 99, and the last position is again 99 - 10 + 1 = 90.
        info.nMax = page ? bar.maximum() + page - 1 : 0;
    }
    if (info.fMask & SIF_PAGE)
        info.nPage = page;
    if (info.fMask & SIF_POS)
        info.nPos = info.nTrackPos = bar.value();
    return true;
}

void TreeControl::FollowFocus(bool hasFocus) {
    tree_->look.hasFocus = hasFocus;
    tree_->viewport()->update();
    NMHDR record;
    Notify(hasFocus ? NM_SETFOCUS : NM_KILLFOCUS, record);
}

// The header stands at the start of the larger records, so its address is also theirs and the
// parent window tells them apart by the code. The record belongs to the caller and is valid only
// during the call.
LRESULT TreeControl::Notify(UINT code, NMHDR& record) {
    record = {Self(), static_cast<uintptr_t>(GetWindowLongW(Self(), GWL_ID)), code};
    return TellParent(WM_NOTIFY, record.idFrom, reinterpret_cast<LPARAM>(&record));
}

// Both items are described before sending, so the parent window gets copies of state and
// parameter, but no text or images. A null or unknown handle leaves those fields 0. A result other
// than 0 is what the callers take as a refusal.
LRESULT TreeControl::NotifyOf(UINT code, UINT action, HTREEITEM before, HTREEITEM now, POINT point) {
    const auto describe = [this](HTREEITEM handle) {
        TVITEMW record = {};
        record.mask = TVIF_HANDLE | TVIF_STATE | TVIF_PARAM;
        record.hItem = handle;
        record.stateMask = ~UINT{0};
        GetItem(record);
        return record;
    };
    NMTREEVIEWW record = {{}, action, describe(before), describe(now), point};
    return Notify(code, record.hdr);
}

// Many changes in a row lead to one message: the first sets the flag and posts, and the rest only
// ask for a repaint until kTellChanges clears it. Inserting 100 items thus tells the parent window
// once.
void TreeControl::Changed() {
    tree_->viewport()->update();
    if (!std::exchange(hasChanged_, true))
        PostMessageW(Self(), kTellChanges, 0, 0);
}

// For changes that can move or resize rows; Changed alone is enough where only the painting
// differs.
void TreeControl::RowsChanged() {
    tree_->RowsChanged();
    Changed();
}
