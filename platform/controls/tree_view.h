// The tree view, a window of the class "SysTreeView32". Behind each message stand wParam and lParam and,
// after "->", the answer. It scrolls by rows downwards and by pixels sideways (scrolling.h), and tells its
// parent what happens with WM_NOTIFY.
#pragma once

#include "platform/controls/notifications.h"
#include "platform/export.h"

constexpr WCHAR WC_TREEVIEWW[] = u"SysTreeView32";

// A handle is never used again, so a stale one is refused.
using HTREEITEM = struct PlatformTreeItem*;
using HIMAGELIST = struct PlatformImageList*;

// The invisible parent of the top items, and the places among siblings.
inline const HTREEITEM TVI_ROOT = reinterpret_cast<HTREEITEM>(intptr_t{-0x10000});
inline const HTREEITEM TVI_FIRST = reinterpret_cast<HTREEITEM>(intptr_t{-0xFFFF});
inline const HTREEITEM TVI_LAST = reinterpret_cast<HTREEITEM>(intptr_t{-0xFFFE});

constexpr DWORD TVS_HASBUTTONS = 0x0001;
constexpr DWORD TVS_HASLINES = 0x0002; // not together with TVS_FULLROWSELECT
constexpr DWORD TVS_EDITLABELS = 0x0008;
constexpr DWORD TVS_DISABLEDRAGDROP = 0x0010;
constexpr DWORD TVS_SHOWSELALWAYS = 0x0020; // also without the focus
constexpr DWORD TVS_CHECKBOXES = 0x0100;
constexpr DWORD TVS_TRACKSELECT = 0x0200;  // marks the item under the pointer
constexpr DWORD TVS_SINGLEEXPAND = 0x0400; // selecting opens an item and closes the one before
constexpr DWORD TVS_FULLROWSELECT = 0x1000;

// ---- Items

constexpr UINT TVIF_TEXT = 0x01;
constexpr UINT TVIF_IMAGE = 0x02;
constexpr UINT TVIF_PARAM = 0x04;
constexpr UINT TVIF_STATE = 0x08;
constexpr UINT TVIF_HANDLE = 0x10;
constexpr UINT TVIF_SELECTEDIMAGE = 0x20;
constexpr UINT TVIF_CHILDREN = 0x40;

constexpr UINT TVIS_SELECTED = 0x02;
constexpr UINT TVIS_CUT = 0x04;
constexpr UINT TVIS_DROPHILITED = 0x08;
constexpr UINT TVIS_EXPANDED = 0x20;
constexpr UINT TVIS_STATEIMAGEMASK = 0xF000; // with check boxes one of these two
constexpr UINT kTreeItemUnchecked = 0x1000;
constexpr UINT kTreeItemChecked = 0x2000;

struct TVITEMW {
    UINT mask; // which of the fields count
    HTREEITEM hItem;
    UINT state, stateMask;
    WCHAR* pszText;
    int cchTextMax;
    int iImage, iSelectedImage;
    int cChildren; // 1: it has a button, also before its children are there
    LPARAM lParam;
};

struct TVINSERTSTRUCTW {
    HTREEITEM hParent;
    HTREEITEM hInsertAfter;
    TVITEMW item;
};

constexpr UINT TVHT_NOWHERE = 0x01;
constexpr UINT TVHT_ONITEMICON = 0x02;
constexpr UINT TVHT_ONITEMLABEL = 0x04;
constexpr UINT TVHT_ONITEMINDENT = 0x08;
constexpr UINT TVHT_ONITEMBUTTON = 0x10;
constexpr UINT TVHT_ONITEMRIGHT = 0x20;
constexpr UINT TVHT_ONITEMSTATEICON = 0x40;

struct TVHITTESTINFO {
    POINT pt;
    UINT flags;
    HTREEITEM hItem;
};

struct TVSORTCB {
    HTREEITEM hParent;
    int (*lpfnCompare)(LPARAM first, LPARAM second, LPARAM user); // gets the lParam of two items
    LPARAM lParam;
};

// ---- Messages

constexpr UINT TVM_DELETEITEM = 0x1101;  // lParam item or TVI_ROOT
constexpr UINT TVM_EXPAND = 0x1102;      // wParam TVE_..., lParam item
constexpr UINT TVM_GETITEMRECT = 0x1104; // wParam: only the text; lParam RECT, which begins as the item
constexpr UINT TVM_GETCOUNT = 0x1105;
constexpr UINT TVM_GETINDENT = 0x1106;
constexpr UINT TVM_SETINDENT = 0x1107;    // wParam
constexpr UINT TVM_GETIMAGELIST = 0x1108; // wParam TVSIL_...
constexpr UINT TVM_SETIMAGELIST = 0x1109; // wParam TVSIL_..., lParam -> the one before
constexpr UINT TVM_GETNEXTITEM = 0x110A;  // wParam TVGN_..., lParam item
constexpr UINT TVM_SELECTITEM = 0x110B;   // wParam TVGN_CARET, _DROPHILITE or _FIRSTVISIBLE; lParam item
constexpr UINT TVM_GETEDITCONTROL = 0x110F;
constexpr UINT TVM_GETVISIBLECOUNT = 0x1110; // -> the rows that fit
constexpr UINT TVM_HITTEST = 0x1111;         // lParam TVHITTESTINFO -> item
constexpr UINT TVM_CREATEDRAGIMAGE = 0x1112; // lParam item -> HIMAGELIST of drag_pictures.h, or 0
constexpr UINT TVM_SORTCHILDREN = 0x1113;    // lParam item
constexpr UINT TVM_ENSUREVISIBLE = 0x1114;   // lParam item
constexpr UINT TVM_SORTCHILDRENCB = 0x1115;  // lParam TVSORTCB
constexpr UINT TVM_ENDEDITLABELNOW = 0x1116; // wParam: cancel
constexpr UINT TVM_SETTOOLTIPS = 0x1118;     // wParam window -> the one before
constexpr UINT TVM_GETTOOLTIPS = 0x1119;
constexpr UINT TVM_SETINSERTMARK = 0x111A; // wParam: below it; lParam item
constexpr UINT TVM_SETITEMHEIGHT = 0x111B; // wParam, -1 for the look's -> the one before
constexpr UINT TVM_GETITEMHEIGHT = 0x111C;
constexpr UINT TVM_SETBKCOLOR = 0x111D;   // lParam colour, -1 for the look's -> the one before
constexpr UINT TVM_SETTEXTCOLOR = 0x111E; // the same
constexpr UINT TVM_GETBKCOLOR = 0x111F;
constexpr UINT TVM_GETTEXTCOLOR = 0x1120;
constexpr UINT TVM_SETSCROLLTIME = 0x1121; // wParam -> the one before; scrolling never takes time
constexpr UINT TVM_GETSCROLLTIME = 0x1122;
constexpr UINT TVM_SETINSERTMARKCOLOR = 0x1125; // as TVM_SETBKCOLOR
constexpr UINT TVM_GETINSERTMARKCOLOR = 0x1126;
constexpr UINT TVM_SETLINECOLOR = 0x1128; // as TVM_SETBKCOLOR; of lines and buttons
constexpr UINT TVM_GETLINECOLOR = 0x1129;
constexpr UINT TVM_INSERTITEMW = 0x1132;       // lParam TVINSERTSTRUCTW -> item
constexpr UINT TVM_GETITEMW = 0x113E;          // lParam TVITEMW
constexpr UINT TVM_SETITEMW = 0x113F;          // lParam TVITEMW
constexpr UINT TVM_GETISEARCHSTRINGW = 0x1140; // lParam MAX_PATH units for what was just typed -> length
constexpr UINT TVM_EDITLABELW = 0x1141;        // lParam item -> the edit box

constexpr UINT TVE_COLLAPSE = 1;
constexpr UINT TVE_EXPAND = 2;
constexpr UINT TVE_TOGGLE = 3;

constexpr UINT TVSIL_NORMAL = 0;
constexpr UINT TVSIL_STATE = 2;

constexpr UINT TVGN_ROOT = 0;
constexpr UINT TVGN_NEXT = 1;
constexpr UINT TVGN_PREVIOUS = 2;
constexpr UINT TVGN_PARENT = 3;
constexpr UINT TVGN_CHILD = 4;
constexpr UINT TVGN_FIRSTVISIBLE = 5;
constexpr UINT TVGN_NEXTVISIBLE = 6;
constexpr UINT TVGN_PREVIOUSVISIBLE = 7;
constexpr UINT TVGN_DROPHILITE = 8;
constexpr UINT TVGN_CARET = 9; // the selected one

// ---- Notifications. Where the parent may refuse, it answers 1.

constexpr UINT TVN_KEYDOWN = static_cast<UINT>(-412);      // NMTVKEYDOWN
constexpr UINT TVN_SELCHANGINGW = static_cast<UINT>(-450); // NMTREEVIEWW with a TVC_...; may be refused
constexpr UINT TVN_SELCHANGEDW = static_cast<UINT>(-451);
constexpr UINT TVN_ITEMEXPANDINGW = static_cast<UINT>(-454); // NMTREEVIEWW with a TVE_...; may be refused
constexpr UINT TVN_ITEMEXPANDEDW = static_cast<UINT>(-455);
constexpr UINT TVN_BEGINDRAGW = static_cast<UINT>(-456);
constexpr UINT TVN_BEGINRDRAGW = static_cast<UINT>(-457);
constexpr UINT TVN_DELETEITEMW = static_cast<UINT>(-458);     // itemOld, still in the tree; children first
constexpr UINT TVN_BEGINLABELEDITW = static_cast<UINT>(-459); // NMTVDISPINFOW; may be refused
constexpr UINT TVN_ENDLABELEDITW = static_cast<UINT>(-460);   // no text when cancelled; 1 accepts the text

constexpr UINT TVC_UNKNOWN = 0;
constexpr UINT TVC_BYMOUSE = 1;
constexpr UINT TVC_BYKEYBOARD = 2;

struct NMTREEVIEWW {
    NMHDR hdr;
    UINT action;
    TVITEMW itemOld, itemNew;
    POINT ptDrag;
};

struct NMTVDISPINFOW {
    NMHDR hdr;
    TVITEMW item;
};

struct NMTVKEYDOWN {
    NMHDR hdr;
    WORD wVKey;
    UINT flags;
};
