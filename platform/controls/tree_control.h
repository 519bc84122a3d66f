// Private: the tree view behind its window. The parent may do anything while it is notified, also delete
// items or the window; so items are held by their handles, and looked up again after every notification.
#pragma once

#include "platform/controls/native_control.h"
#include "platform/controls/scrolling.h"
#include "platform/controls/tree_widget.h"

#include <optional>
#include <unordered_map>

// How GetScrollInfo and SetScrollInfo reach a control: wParam the bar, lParam SCROLLINFO.
constexpr UINT SBM_SETSCROLLINFO = 0x00E9;
constexpr UINT SBM_GETSCROLLINFO = 0x00EA;

class TreeControl : public NativeControl {
public:
    explicit TreeControl(HWND window);

private:
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    // ---- tree_view.cpp: settings, scrolling, telling the parent
    std::optional<LRESULT> HandleSetting(UINT message, WPARAM wParam, LPARAM lParam);
    template <class Value>
    LRESULT ChangeLook(Value& setting, Value value);
    QScrollBar& BarOf(WPARAM bar);
    void Scroll(int bar, WPARAM request);
    bool GetScrollInfo(WPARAM bar, SCROLLINFO& info);
    void FollowFocus(bool hasFocus);
    LRESULT Notify(UINT code, NMHDR& record);
    LRESULT NotifyOf(UINT code, UINT action, HTREEITEM before, HTREEITEM now, POINT point = {});
    // The parent hears of all changes since the last time at once, later.
    void Changed();
    void RowsChanged();

    // ---- tree_items.cpp
    std::optional<LRESULT> HandleItems(UINT message, WPARAM wParam, LPARAM lParam);
    TreeItem* Find(HTREEITEM handle) const;
    QTreeWidgetItem* FindParent(HTREEITEM handle) const; // null and TVI_ROOT too
    HTREEITEM Insert(const TVINSERTSTRUCTW& request);
    bool Delete(HTREEITEM handle);
    void DeleteWithChildren(HTREEITEM handle);
    bool GetItem(TVITEMW& record) const;
    bool SetItem(const TVITEMW& record);
    HTREEITEM Related(HTREEITEM handle, WPARAM relation);
    bool Expand(HTREEITEM handle, UINT action);
    bool Select(HTREEITEM handle, UINT cause);
    void MoveState(UINT state, HTREEITEM& holder, HTREEITEM next);
    bool Reveal(HTREEITEM handle, TreeWidget::ScrollHint how);
    bool Sort(HTREEITEM parent, bool deep, const TVSORTCB* order);
    bool GetItemRect(RECT& rect, bool labelOnly);
    HTREEITEM HitTest(TVHITTESTINFO& hit);

    // ---- tree_input.cpp
    std::optional<LRESULT> HandleInput(UINT message, WPARAM wParam, LPARAM lParam);
    void Press(UINT message, POINT point);
    void Move(POINT point);
    void Release();
    void Hover(HTREEITEM handle);
    void ToggleCheck(HTREEITEM handle);
    void KeyDown(int key);
    HTREEITEM Stepped(HTREEITEM from, int rows);
    void Search(char16_t letter);
    const std::u16string& TypedLately();
    HWND BeginEditing(HTREEITEM handle);
    void PlaceEditBox();
    bool EndEditing(bool cancels);
    static LRESULT LabelBoxProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    TreeWidget* const tree_;
    std::unordered_map<HTREEITEM, TreeItem*> items_;
    HTREEITEM selected_ = nullptr, dropTarget_ = nullptr;
    LPARAM imageLists_[2] = {}; // normal and state
    WPARAM tooltips_ = 0, scrollTime_ = 0;
    bool hasChanged_ = false;

    struct {
        HTREEITEM item = nullptr;
        POINT point = {};
        bool isRight = false;
        bool mayEdit = false; // it is on the label of the item that was selected already
    } press_;

    std::u16string typed_;
    DWORD typedAt_ = 0;

    struct Editing {
        HWND window = nullptr;
        HTREEITEM item = nullptr;
        std::u16string textAtStart;
    } editing_;
};
