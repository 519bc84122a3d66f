// The folder tree: an element that shows the desktop's folders in a native tree view, follows what other
// programs do to them, and lets the user copy, move, rename and delete them. It is put to work like this:
//
//     ZelObject tree = Send(container, kTreeViewGetTree);
//     Send(tree, kTreeSetWatching, 1);
//     TVINSERTSTRUCTW top = {TVI_ROOT, TVI_LAST, {}};
//     TreeBinding desktop = {Send(tree, kTreeInsertItem, &top), nullptr};
//     Send(tree, kTreeBind, 0, &desktop);
//     Send(tree, kTreeSelectPath, desktop.item, u"/home/ada/Pictures");
#pragma once

#include "platform/controls/scrolling.h"
#include "platform/controls/tree_view.h"
#include "platform/shell/changes.h"
#include "platform/shell/file_operations.h"
#include "skin/controls/controls.h"

// ---- Start and stop, counted; Zel0Init and Zel0Uninit do the same.

EXPORTED_C int TreeControlInit();
EXPORTED_C int TreeControlUninit();

// While `accept` holds, files dropped on the window arrive as WM_DROPFILES. The list in wParam lives during
// the message, and the window does not free it.
EXPORTED_C void TreeCtrlDragAcceptFiles(HWND window, BOOL accept);

// ---- Classes

constexpr uint32_t kClassFolderTree = Tag("trec");
constexpr uint32_t kClassFolderTreeView = Tag("trev");

// ---- What messages carry

// Makes an item, or TVI_ROOT, stand for a folder, and fills it.
struct TreeBinding {
    HTREEITEM item;
    const ITEMIDLIST* list; // null: the desktop
};

struct TreeRectRequest {
    HTREEITEM item;
    BOOL textOnly;
};

using ItemOps = uint32_t;
constexpr ItemOps kItemDrag = 0x01;
constexpr ItemOps kItemDrop = 0x02;
constexpr ItemOps kItemRename = 0x04;
constexpr ItemOps kItemDelete = 0x08;
constexpr ItemOps kItemNewFolder = 0x10;
constexpr ItemOps kItemCut = 0x20;
constexpr ItemOps kItemCopy = 0x40;
constexpr ItemOps kItemPaste = 0x80;

// What the tree leaves out.
using ViewFlags = uint32_t;
constexpr ViewFlags kTreeFoldersOnly = 0x001;
constexpr ViewFlags kTreeNoHidden = 0x002;
constexpr ViewFlags kTreeNoNetwork = 0x004;
constexpr ViewFlags kTreeNoDiscs = 0x008;
constexpr ViewFlags kTreeNoRemovable = 0x010;
constexpr ViewFlags kTreeNoControlPanel = 0x020;
constexpr ViewFlags kTreeNoRecycleBin = 0x040;
constexpr ViewFlags kTreeNoSystemFolders = 0x080; // the host marks none
constexpr ViewFlags kTreeNoInternet = 0x100;
constexpr ViewFlags kTreeFileSystemOnly = 0x200;

// Takes the place of SHFileOperationW; 0 is success.
using FileOpHook = int (*)(SHFILEOPSTRUCTW* operation, intptr_t user);

// ---- 45: the container that keeps a tree ("TreeControl") in step with the bars "TreeView_HScrollBar" and
// "TreeView_VScrollBar", the latter's place "TreeView_VScrollCat", and "TreeView_ScrollCorner".

template <class Signature>
using ToTreeView = MessageTo<kClassFolderTreeView, Signature>;

constexpr uint32_t kGroupTreeView = 45;

constexpr ToTreeView<ZelObject()> kTreeViewGetTree{45, 0};
constexpr ToTreeView<bool()> kTreeViewShowsHorizontalBar{45, 1};
constexpr ToTreeView<bool()> kTreeViewShowsVerticalBar{45, 2};
// SB_HORZ, SB_VERT or SB_BOTH.
constexpr ToTreeView<void(int32_t bar, bool shows)> kTreeViewShowBar{45, 0x80000000};
constexpr ToTreeView<bool(int32_t bar, const ScrollInfo* info)> kTreeViewSetScrollInfo{45, 0x80000001};
constexpr ToTreeView<bool(int32_t bar, ScrollInfo* info)> kTreeViewGetScrollInfo{45, 0x80000002};
constexpr ToTreeView<ZelObject(Unused, ZelObject tree)> kTreeViewSetTree{45, 0x80000003}; // -> the one before

// ---- 46: the tree

template <class Signature>
using ToTree = MessageTo<kClassFolderTree, Signature>;

constexpr uint32_t kGroupFolderTree = 46;

// A TVS_... -> the one before. All starts afresh, items and settings.
constexpr ToTree<uint32_t(uint32_t style)> kTreeSetStyle{46, 0};
constexpr ToTree<uint32_t()> kTreeGetStyle{46, 1};
constexpr ToTree<bool(Unused, const TreeBinding* binding)> kTreeBind{46, 2};
// MAX_PATH units; the text of the item when it has no path.
constexpr ToTree<bool(HTREEITEM item, char16_t* path)> kTreeGetPath{46, 3};
// -> found; else the start is selected.
constexpr ToTree<bool(HTREEITEM start, const char16_t* path)> kTreeSelectPath{46, 4};

// One message to the tree view each, with its answer.
constexpr ToTree<HIMAGELIST(HTREEITEM item)> kTreeCreateDragImage{46, 5};
constexpr ToTree<bool(HTREEITEM item)> kTreeDeleteItem{46, 6}; // leaves the folder alone
constexpr ToTree<HWND(HTREEITEM item)> kTreeEditLabel{46, 7};
constexpr ToTree<bool(bool cancels)> kTreeEndEditLabel{46, 8};
constexpr ToTree<bool(HTREEITEM item)> kTreeEnsureVisible{46, 9};
constexpr ToTree<bool(HTREEITEM item, uint32_t action)> kTreeExpand{46, 10}; // a TVE_...
constexpr ToTree<COLORREF()> kTreeGetBackgroundColor{46, 11};
constexpr ToTree<int32_t()> kTreeCount{46, 12};
constexpr ToTree<HWND()> kTreeGetEditControl{46, 13};
constexpr ToTree<HIMAGELIST(uint32_t use)> kTreeGetImageList{46, 14}; // a TVSIL_...
constexpr ToTree<int32_t()> kTreeGetIndent{46, 15};
constexpr ToTree<COLORREF()> kTreeGetInsertMarkColor{46, 16};
constexpr ToTree<int32_t(char16_t* text)> kTreeGetSearchText{46, 17}; // MAX_PATH units -> length
constexpr ToTree<bool(TVITEMW* fields)> kTreeGetItem{46, 18};
constexpr ToTree<int32_t()> kTreeGetItemHeight{46, 19};
constexpr ToTree<bool(const TreeRectRequest* request, RECT* rect)> kTreeGetItemRect{46, 20};
constexpr ToTree<uint32_t(HTREEITEM item, uint32_t mask)> kTreeGetItemState{46, 21}; // TVIS_...
constexpr ToTree<COLORREF()> kTreeGetLineColor{46, 22};
constexpr ToTree<HTREEITEM(HTREEITEM item, uint32_t relation)> kTreeGetNextItem{46, 23}; // a TVGN_...
constexpr ToTree<int32_t()> kTreeGetScrollTime{46, 24};
constexpr ToTree<COLORREF()> kTreeGetTextColor{46, 25};
constexpr ToTree<HWND()> kTreeGetTooltips{46, 26};
constexpr ToTree<bool()> kTreeGetUnicodeFormat{46, 27};
constexpr ToTree<int32_t()> kTreeGetVisibleCount{46, 28};
constexpr ToTree<HTREEITEM(TVHITTESTINFO* hit)> kTreeHitTest{46, 29};
constexpr ToTree<HTREEITEM(const TVINSERTSTRUCTW* item)> kTreeInsertItem{46, 30};
constexpr ToTree<bool(HTREEITEM item)> kTreeSelectItem{46, 31};
constexpr ToTree<COLORREF(COLORREF color)> kTreeSetBackgroundColor{46, 32};
constexpr ToTree<HIMAGELIST(HIMAGELIST list, uint32_t use)> kTreeSetImageList{46, 33}; // a TVSIL_...
constexpr ToTree<void(int32_t indent)> kTreeSetIndent{46, 34};
constexpr ToTree<bool(HTREEITEM item, bool isBelow)> kTreeSetInsertMark{46, 35};
constexpr ToTree<COLORREF(COLORREF color)> kTreeSetInsertMarkColor{46, 36};
constexpr ToTree<bool(const TVITEMW* fields)> kTreeSetItem{46, 37};
constexpr ToTree<int32_t(int32_t height)> kTreeSetItemHeight{46, 38};
constexpr ToTree<COLORREF(COLORREF color)> kTreeSetLineColor{46, 39};
constexpr ToTree<int32_t(int32_t time)> kTreeSetScrollTime{46, 40};
constexpr ToTree<COLORREF(COLORREF color)> kTreeSetTextColor{46, 41};
constexpr ToTree<HWND(HWND tooltips)> kTreeSetTooltips{46, 42};
constexpr ToTree<bool(bool isUnicode)> kTreeSetUnicodeFormat{46, 43};
constexpr ToTree<bool(HTREEITEM item)> kTreeSortChildren{46, 44};
constexpr ToTree<bool(bool atAnyDepth, const TVSORTCB* order)> kTreeSortChildrenBy{46, 45};
constexpr ToTree<bool()> kTreeDeleteAllItems{46, 46};
constexpr ToTree<HTREEITEM()> kTreeGetRootItem{46, 47};

constexpr ToTree<ScrollPolicy(ScrollPolicy policy)> kTreeSetHorizontalBar{46, 48}; // -> the one before
constexpr ToTree<ScrollPolicy(ScrollPolicy policy)> kTreeSetVerticalBar{46, 49};   // the same
constexpr ToTree<ScrollPolicy()> kTreeGetHorizontalBar{46, 50};
constexpr ToTree<ScrollPolicy()> kTreeGetVerticalBar{46, 51};
constexpr ToTree<HWND()> kTreeGetWindow{46, 52};
constexpr ToTree<void(bool whenNeeded)> kTreeSetBarsWhenNeeded{46, 53}; // both; else both always
constexpr ToTree<void(HTREEITEM item)> kTreeReload{46, 54};
constexpr ToTree<void(bool watches)> kTreeSetWatching{46, 55}; // follows changes on the disk
constexpr ToTree<bool()> kTreeIsWatching{46, 56};
// -> parsed; the caller frees the list.
constexpr ToTree<bool(ITEMIDLIST** list, const char16_t* path)> kTreeParsePath{46, 57};
constexpr ToTree<HTREEITEM(HTREEITEM start, const char16_t* path)> kTreeFindPath{46, 58}; // item or null
// -> it has one, which stays the tree's.
constexpr ToTree<bool(HTREEITEM item, const ITEMIDLIST** list)> kTreeGetItemList{46, 59};
constexpr ToTree<HTREEITEM()> kTreeGetSelected{46, 60};
constexpr ToTree<intptr_t(HTREEITEM item)> kTreeGetItemData{46, 61};
constexpr ToTree<void(HTREEITEM item, intptr_t data)> kTreeSetItemData{46, 62};
constexpr ToTree<ItemOps()> kTreeGetOperations{46, 63};
constexpr ToTree<ItemOps(ItemOps allowed)> kTreeSetOperations{46, 64};    // -> the ones before
constexpr ToTree<ItemOps(HTREEITEM item)> kTreeGetItemOperations{46, 65}; // that it allows now

// These need their bit in the operations of both the tree and the item, and answer whether it was done.
// Without a name it gets a free one.
constexpr ToTree<bool(HTREEITEM item, const char16_t* name)> kTreeNewFolder{46, 66};
// Into the trash; with Shift held, for good.
constexpr ToTree<bool(HTREEITEM item)> kTreeDeleteFolder{46, 67};
constexpr ToTree<bool(HTREEITEM item, const char16_t* name)> kTreeRename{46, 68};
constexpr ToTree<bool(HTREEITEM item)> kTreeCut{46, 69};
constexpr ToTree<bool(HTREEITEM item)> kTreeCopy{46, 70};
constexpr ToTree<bool(HTREEITEM item)> kTreePaste{46, 71};

constexpr ToTree<ViewFlags(ViewFlags flags)> kTreeSetViewFlags{46, 72}; // -> the ones before
constexpr ToTree<ViewFlags()> kTreeGetViewFlags{46, 73};
// The desktop decides on hidden items -> as it was before.
constexpr ToTree<bool(bool follows)> kTreeSetFollowsShell{46, 74};
constexpr ToTree<void(FileOpHook hook, Word user)> kTreeSetFileOpHook{46, 75}; // null: none

// A trev or null -> whether it is one.
constexpr ToTree<bool(Unused, ZelObject container)> kTreeSetContainer{46, 0x80000000};
constexpr ToTree<bool(int32_t bar, ScrollInfo* info)> kTreeGetScrollInfo{46, 0x80000001};
// SB_BOTH too.
constexpr ToTree<bool(int32_t bar, const ScrollInfo* info)> kTreeSetScrollInfo{46, 0x80000002};

// ---- What the tree's handler hears. The records live during the call.

constexpr uint32_t kTreeNotifyControl = 10001;     // param: NMHDR of the tree view, which gets the answer
constexpr uint32_t kTreeNotifyHScroll = 10002;     // param: whether the bar shows
constexpr uint32_t kTreeNotifyVScroll = 10003;     // the same
constexpr uint32_t kTreeNotifyMessage = 10004;     // param: TreeMessageRecord, before the tree view gets it
constexpr uint32_t kTreeNotifyShellChange = 10005; // param: ShellChangeRecord, before the tree follows it

struct TreeMessageRecord {
    HWND window;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    DWORD time;      // 0
    POINT point;     // 0, 0
    int32_t handled; // the handler may set 1: then its answer is that of the message
};

// SHGetPathFromIDListW gives the paths. The files of the selected folder are always reported.
struct ShellChangeRecord {
    LONG event;               // a SHCNE_...
    const ITEMIDLIST* first;  // may be null
    const ITEMIDLIST* second; // the new name, or null
};
