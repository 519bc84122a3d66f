// The folder tree: an element that shows the desktop's folders in a native tree view, follows what other
// programs do to them, and lets the user copy, move, rename and delete them. Behind each message stands what
// a and b are and, after "->", the answer. It is put to work like this:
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

// ---- 45: the container that keeps a tree ("TreeControl") in step with the bars "TreeView_HScrollBar" and
// "TreeView_VScrollBar", the latter's place "TreeView_VScrollCat", and "TreeView_ScrollCorner".

constexpr uint32_t kGroupTreeView = 45;

constexpr Message kTreeViewGetTree{45, 0};
constexpr Message kTreeViewShowsHorizontalBar{45, 1};
constexpr Message kTreeViewShowsVerticalBar{45, 2};
constexpr Message kTreeViewShowBar{45, 0x80000000};       // a SB_HORZ, SB_VERT or SB_BOTH, b 0 or 1
constexpr Message kTreeViewSetScrollInfo{45, 0x80000001}; // a SB_HORZ or SB_VERT, b ScrollInfo
constexpr Message kTreeViewGetScrollInfo{45, 0x80000002}; // the same
constexpr Message kTreeViewSetTree{45, 0x80000003};       // b element -> the one before

// ---- 46: the tree

constexpr uint32_t kGroupFolderTree = 46;

constexpr Message kTreeSetStyle{46, 0}; // a TVS_... -> the one before; all starts afresh, items and settings
constexpr Message kTreeGetStyle{46, 1};
constexpr Message kTreeBind{46, 2};       // b TreeBinding
constexpr Message kTreeGetPath{46, 3};    // a item, b MAX_PATH units; its text when it has no path
constexpr Message kTreeSelectPath{46, 4}; // a item to start at, b path -> found; else the start is selected

// One message to the tree view each, with its answer.
constexpr Message kTreeCreateDragImage{46, 5}; // a item
constexpr Message kTreeDeleteItem{46, 6};      // a item; leaves the folder alone
constexpr Message kTreeEditLabel{46, 7};       // a item
constexpr Message kTreeEndEditLabel{46, 8};    // a: cancel
constexpr Message kTreeEnsureVisible{46, 9};   // a item
constexpr Message kTreeExpand{46, 10};         // a item, b TVE_...
constexpr Message kTreeGetBackgroundColor{46, 11};
constexpr Message kTreeCount{46, 12};
constexpr Message kTreeGetEditControl{46, 13};
constexpr Message kTreeGetImageList{46, 14}; // a TVSIL_...
constexpr Message kTreeGetIndent{46, 15};
constexpr Message kTreeGetInsertMarkColor{46, 16};
constexpr Message kTreeGetSearchText{46, 17}; // a buffer
constexpr Message kTreeGetItem{46, 18};       // a TVITEMW
constexpr Message kTreeGetItemHeight{46, 19};
constexpr Message kTreeGetItemRect{46, 20};  // a TreeRectRequest, b RECT
constexpr Message kTreeGetItemState{46, 21}; // a item, b mask of TVIS_...
constexpr Message kTreeGetLineColor{46, 22};
constexpr Message kTreeGetNextItem{46, 23}; // a item, b TVGN_...
constexpr Message kTreeGetScrollTime{46, 24};
constexpr Message kTreeGetTextColor{46, 25};
constexpr Message kTreeGetTooltips{46, 26};
constexpr Message kTreeGetUnicodeFormat{46, 27};
constexpr Message kTreeGetVisibleCount{46, 28};
constexpr Message kTreeHitTest{46, 29};            // a TVHITTESTINFO
constexpr Message kTreeInsertItem{46, 30};         // a TVINSERTSTRUCTW -> item
constexpr Message kTreeSelectItem{46, 31};         // a item
constexpr Message kTreeSetBackgroundColor{46, 32}; // a COLORREF
constexpr Message kTreeSetImageList{46, 33};       // a list, b TVSIL_...
constexpr Message kTreeSetIndent{46, 34};          // a -> 1
constexpr Message kTreeSetInsertMark{46, 35};      // a item, b: below it
constexpr Message kTreeSetInsertMarkColor{46, 36}; // a COLORREF
constexpr Message kTreeSetItem{46, 37};            // a TVITEMW
constexpr Message kTreeSetItemHeight{46, 38};      // a
constexpr Message kTreeSetLineColor{46, 39};       // a COLORREF
constexpr Message kTreeSetScrollTime{46, 40};      // a
constexpr Message kTreeSetTextColor{46, 41};       // a COLORREF
constexpr Message kTreeSetTooltips{46, 42};        // a window
constexpr Message kTreeSetUnicodeFormat{46, 43};   // a
constexpr Message kTreeSortChildren{46, 44};       // a item
constexpr Message kTreeSortChildrenBy{46, 45};     // a: at any depth, b TVSORTCB
constexpr Message kTreeDeleteAllItems{46, 46};
constexpr Message kTreeGetRootItem{46, 47};

constexpr Message kTreeSetHorizontalBar{46, 48}; // a ScrollPolicy -> the one before
constexpr Message kTreeSetVerticalBar{46, 49};   // the same
constexpr Message kTreeGetHorizontalBar{46, 50};
constexpr Message kTreeGetVerticalBar{46, 51};
constexpr Message kTreeGetWindow{46, 52};
constexpr Message kTreeSetBarsWhenNeeded{46, 53}; // a 1: both when needed; 0: both always
constexpr Message kTreeReload{46, 54};            // a item
constexpr Message kTreeSetWatching{46, 55};       // a: follows changes on the disk
constexpr Message kTreeIsWatching{46, 56};
constexpr Message kTreeParsePath{46, 57}; // a ITEMIDLIST* for a list that the caller frees, b path -> parsed
constexpr Message kTreeFindPath{46, 58};  // a item to start at, b path -> item or null
constexpr Message kTreeGetItemList{46, 59}; // a item, b const ITEMIDLIST* for the tree's list -> it has one
constexpr Message kTreeGetSelected{46, 60};
constexpr Message kTreeGetItemData{46, 61}; // a item
constexpr Message kTreeSetItemData{46, 62}; // a item, b
constexpr Message kTreeGetOperations{46, 63};
constexpr Message kTreeSetOperations{46, 64};     // a ItemOps that the tree allows -> the ones before
constexpr Message kTreeGetItemOperations{46, 65}; // a item -> ItemOps that it allows now

// These need their bit in the operations of both the tree and the item, and answer whether it was done.
constexpr Message kTreeNewFolder{46, 66};    // a item, b name or null
constexpr Message kTreeDeleteFolder{46, 67}; // a item; into the trash, with Shift held for good
constexpr Message kTreeRename{46, 68};       // a item, b name
constexpr Message kTreeCut{46, 69};          // a item
constexpr Message kTreeCopy{46, 70};         // a item
constexpr Message kTreePaste{46, 71};        // a item

constexpr Message kTreeSetViewFlags{46, 72}; // a ViewFlags -> the ones before
constexpr Message kTreeGetViewFlags{46, 73};
constexpr Message kTreeSetFollowsShell{46, 74}; // a: the desktop decides on hidden items -> as it was before
constexpr Message kTreeSetFileOpHook{46, 75};   // a FileOpHook or null, b user

constexpr Message kTreeSetContainer{46, 0x80000000};  // b trev or null -> whether it is one
constexpr Message kTreeGetScrollInfo{46, 0x80000001}; // a SB_HORZ or SB_VERT, b ScrollInfo
constexpr Message kTreeSetScrollInfo{46, 0x80000002}; // a the same or SB_BOTH, b ScrollInfo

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
