// Private: the messages of a tree view as calls. When the window is gone, they all answer 0.
#pragma once

#include "foldertree/foldertree.h"
#include "platform/windows/messages.h"

#include <string>
#include <vector>

namespace foldertree {

// Timers of the tree view.
constexpr uintptr_t kHoverTimer = 0x4001;
constexpr uintptr_t kRefreshTimer = 0x4002;
constexpr uintptr_t kChangeTimer = 0x4004;

constexpr UINT kShellChangeMessage = WM_USER + 301;
constexpr UINT kMovedAwayMessage = WM_USER + 302; // lParam: the path that a drop or a paste took away

class TreeViewWindow {
public:
    explicit TreeViewWindow(HWND window) : window_(window) {}
    HWND Window() const { return window_; }

    // What both are and what the answer is depends on the message.
    Word Send(UINT message, Word wParam = {}, Word lParam = {}) const {
        return SendMessageW(window_, message, static_cast<WPARAM>(wParam), lParam);
    }
    template <class Carried>
    Word Send(UINT message, Word wParam, Carried* lParam) const {
        return Send(message, wParam, Word(lParam));
    }

    HTREEITEM Related(HTREEITEM item, UINT relation) const {
        return HTREEITEM(Send(TVM_GETNEXTITEM, relation, item));
    }
    HTREEITEM Selected() const { return Related(nullptr, TVGN_CARET); }
    // TVI_ROOT for a top item, and null for that.
    HTREEITEM Parent(HTREEITEM item) const {
        const HTREEITEM parent = Related(item, TVGN_PARENT);
        return parent || item == TVI_ROOT ? parent : TVI_ROOT;
    }
    std::vector<HTREEITEM> Children(HTREEITEM item) const {
        std::vector<HTREEITEM> children;
        for (HTREEITEM child = Related(item, TVGN_CHILD); child; child = Related(child, TVGN_NEXT))
            children.push_back(child);
        return children;
    }
    HTREEITEM ItemAt(POINT point) const {
        TVHITTESTINFO hit = {point, 0, nullptr};
        return HTREEITEM(Send(TVM_HITTEST, 0, &hit));
    }

    void Select(HTREEITEM item) const { Send(TVM_SELECTITEM, TVGN_CARET, item); }
    void Expand(HTREEITEM item) const { Send(TVM_EXPAND, TVE_EXPAND, item); }
    void EnsureVisible(HTREEITEM item) const { Send(TVM_ENSUREVISIBLE, 0, item); }
    void Delete(HTREEITEM item) const { Send(TVM_DELETEITEM, 0, item); }

    static TVITEMW Fields(HTREEITEM item, UINT mask) {
        TVITEMW fields = {};
        fields.mask = mask | TVIF_HANDLE;
        fields.hItem = item;
        return fields;
    }
    TVITEMW Get(HTREEITEM item, UINT mask) const {
        TVITEMW fields = Fields(item, mask);
        fields.stateMask = ~UINT{0};
        Send(TVM_GETITEMW, 0, &fields);
        return fields;
    }
    UINT State(HTREEITEM item, UINT mask) const { return Get(item, TVIF_STATE).state & mask; }
    void SetState(HTREEITEM item, UINT bits, bool on) const {
        TVITEMW fields = Fields(item, TVIF_STATE);
        fields.state = on ? bits : 0;
        fields.stateMask = bits;
        Send(TVM_SETITEMW, 0, &fields);
    }
    // An item without a button is closed.
    void SetButton(HTREEITEM item, bool has) const {
        TVITEMW fields = Fields(item, has ? TVIF_CHILDREN : TVIF_CHILDREN | TVIF_STATE);
        fields.cChildren = has;
        fields.stateMask = TVIS_EXPANDED;
        Send(TVM_SETITEMW, 0, &fields);
    }
    void SetData(HTREEITEM item, LPARAM data) const {
        TVITEMW fields = Fields(item, TVIF_PARAM);
        fields.lParam = data;
        Send(TVM_SETITEMW, 0, &fields);
    }

private:
    HWND window_;
};

} // namespace foldertree
