// Menus: the list (a bar in a window, or a popup) and its entries. A layout file makes them; the program
// finds entries with kMenuFind, installs its handler on each with kElementSetHandler and acts on
// kNotifyMenuCommand. It hides and disables them like any element. Behind each message stands what a and b
// are and, after "->", the answer.
#pragma once

#include "skin/engine/engine.h"

// Lists are kClassMenuBar and entries kClassMenuCell, which the engine knows too.
constexpr uint32_t kClassStateImages = Tag("cele");
constexpr uint32_t kClassCheckMenuItem = Tag("ckme");
constexpr uint32_t kClassMenuButton =
    Tag("mbtn"); // reports presses and the like by their Input, and does no more

// ---- Notifications

// Of an entry. All menus are closed by then.
constexpr uint32_t kNotifyMenuCommand = 0x4000;
constexpr uint32_t kNotifyMenuChecked =
    0x4001; // in its place for a check entry; param: whether it is checked now
// Of a list.
constexpr uint32_t kNotifyMenuOpened = 0x4003;
constexpr uint32_t kNotifyMenuClosed = 0x4004;
// Of the first open list; while an entry is dragged, of the list that it comes from.
constexpr uint32_t kNotifyMenuEntered = 0x4005;      // the pointer came into the popups; param: its POINT
constexpr uint32_t kNotifyMenuLeft = 0x4006;         // the same; may be answered with kMenuCloseSoon
constexpr uint32_t kNotifyMenuMovedOutside = 0x4007; // the same
constexpr uint32_t kNotifyMenuPressed = 0x4008;      // param: the entry; kMenuAccept allows dragging it
constexpr uint32_t kNotifyMenuDragged =
    0x4009; // param: MenuDragRecord; kMenuAccept shows where it would land
constexpr uint32_t kNotifyMenuDropped = 0x400A; // the same; kMenuAccept moves the entry

constexpr uint32_t kMenuAccept = 0x80000001;
constexpr uint32_t kMenuCloseSoon = 0x80000002;

enum class MenuDragState : int32_t {
    kNone,
    kEntry,   // a copy of an entry follows the pointer
    kForeign, // whoever opened the menu with a callback drags something
};

struct MenuDragRecord {
    POINT cursor;     // on the screen
    ZelObject target; // the entry under it, or null
    MenuDragState state;
    intptr_t data; // a list with the copy of the entry, or the user word of the callback
};

// ---- Pictures

// What a picture of a list or an entry shows. A list keeps them as templates for its entries.
enum MenuImageState : int32_t {
    kMenuNoImage = -1,
    kMenuNormal = 0,
    kMenuHighlighted = 1,
    kMenuDisabled = 2,
    kMenuDisabledHighlighted = 3,
    kMenuChecked = 4,
    kMenuCheckedHighlighted = 5,
    kMenuPushed = 6,
    kMenuSeparator = 7, // of lists
    kMenuHidden = 7,    // of entries
    kMenuArrow = 8,
    kMenuBackground = 9, // the list's own
    kMenuArrowHighlighted = 10,
    kMenuUp = 11,
    kMenuUpDisabled = 12,
    kMenuDown = 13,
    kMenuDownDisabled = 14,
};

// ---- 41: state images, the pictures of one list or entry

// Both tables are borrowed, and end with {-1, -1}.
struct StateFallback {
    int32_t state, fallback;
};
struct StateTag {
    uint32_t tag; // in the layout file
    int32_t state;
};

constexpr Message kStateImagesGetOwner{41, 1};
constexpr Message kStateImagesSetOwner{41, 2};     // b element
constexpr Message kStateImagesSetFallbacks{41, 3}; // b StateFallback table
constexpr Message kStateImagesSetTags{41, 4};      // b StateTag table
constexpr Message kStateImagesGetState{41, 5};
constexpr Message kStateImagesSetState{41, 6}; // a
constexpr Message kStateImagesGet{41, 7};      // a state -> its own image set
constexpr Message kStateImagesSet{41, 8};      // a state, b image set, which is copied, or null
constexpr Message kStateImagesGetShown{41, 9}; // a state -> its own image set or the one that stands in
constexpr Message kStateImagesStateCount{41, 10};
constexpr Message kStateImagesCount{41, 11};
constexpr Message kStateImagesRemoveAll{41, 12};

// ---- 42: entry. In a text, "&" marks the letter that chooses it, and what follows a tab stands at the
// right.

enum MenuEntryKind : int32_t {
    kEntryPlain = 0,
    kEntryOther = 1, // behaves as a plain one
    kEntryCheck = 2,
    kEntrySeparator = 3,
};

// Beside kModifierCtrl, kModifierAlt and kModifierShift.
constexpr uint16_t kModifierTab = 1;
constexpr uint16_t kModifierCommand = 16;

constexpr int kLongestAcceleratorText = 255; // bytes

constexpr Message kEntryGetTextA{42, 1};       // a size in bytes, b buffer -> length
constexpr Message kEntrySetTextA{42, 2};       // b 8-bit text
constexpr Message kEntryGetAccelerator{42, 3}; // a uint16 for the modifiers, b buffer for its text -> key
constexpr Message kEntryGetHelpA{42, 4};       // a size in bytes, b buffer -> length
constexpr Message kEntrySetHelpA{42, 5};       // b 8-bit text
constexpr Message kEntryGetKind{42, 6};
constexpr Message kEntryIsChecked{42, 7};
constexpr Message kEntrySetChecked{42, 8}; // a 0 or 1; check entries only; tells nobody
constexpr Message kEntryGetSubmenu{42, 9};
constexpr Message kEntrySetSubmenu{42, 10}; // b list or null
constexpr Message kEntryBuildPictures{42, 11};
constexpr Message kEntryOpenSubmenu{42, 12}; // a: its first entry is highlighted
constexpr Message kEntryCloseSubmenu{42, 13};
constexpr Message kEntryAddKind{42, 14};        // a MenuEntryKind
constexpr Message kEntryIconCount{42, 16};      // a: states without one count too
constexpr Message kEntryGetIcon{42, 17};        // a state, b: the one that stands in counts
constexpr Message kEntrySetIcon{42, 18};        // a state, b image set
constexpr Message kEntrySetAccelerator{42, 20}; // a key, b modifiers
constexpr Message kEntryGetText{42, 21};        // a size in units, b buffer or null -> length
constexpr Message kEntrySetText{42, 22};        // b UTF-16 text
constexpr Message kEntrySetHelp{42, 23};        // b UTF-16 text
constexpr Message kEntryWasOpenedByClick{42, 25};
constexpr Message kEntryShowHelp{42, 26}; // a 0 clears it

// Lists and entries: the pictures are made again.
constexpr Message kMenuRebuild{42, 19};

// ---- 42 and 43: list. kMenuGetOwner and kMenuIsBar stand with the engine's messages.

struct MenuPopupRequest {
    int32_t x, y;      // of a context menu, in the client area of the surface
    ZelObject surface; // owns the popup
    int32_t highlightsFirst;
};

// With a callback, that hears what else the first open list would. Its element is null.
struct MenuContextRecord {
    intptr_t reserved;
    ControlHandler callback;
    intptr_t user;
    HWND window; // is disabled; the caller enables it again
};

// Where a context menu stands; else to the right of its point and below it.
constexpr uint32_t kMenuCenteredAcross = 4;
constexpr uint32_t kMenuRightAligned = 8;
constexpr uint32_t kMenuCenteredDown = 16;
constexpr uint32_t kMenuAbove = 32;

constexpr Message kMenuShow{42, 12};  // b MenuPopupRequest -> surface root of the popup
constexpr Message kMenuClose{42, 13}; // and all that were opened after it
constexpr Message kMenuHide{42, 27};  // what closing does to one list

constexpr Message kMenuSetOwner{43, 2};    // b entry
constexpr Message kMenuGetRoot{43, 3};     // -> the bar or context menu that it hangs from
constexpr Message kMenuGetArrow{43, 4};    // a 1 its text, 0 its picture; b: highlighted -> canvas
constexpr Message kMenuGetTemplate{43, 5}; // a state -> image set, also of the lists that it hangs from
constexpr Message kMenuIsInMenuMode{43, 6};
constexpr Message kMenuSetMenuMode{43, 7}; // a: the bar shows one of its submenus
constexpr Message kMenuLayOut{43, 9};
constexpr Message kMenuGetTextSpacing{43, 10};
constexpr Message kMenuCloseOpenChild{43, 13};
constexpr Message kMenuSetOpenChild{43, 15}; // a 0: none, b entry
constexpr Message kMenuFind{43, 16};         // a: in the submenus too, b name -> element
constexpr Message kMenuGetStatusText{43, 17};
constexpr Message kMenuSetStatusText{43, 18}; // b element that shows the help of the entries
constexpr Message kMenuIsOpen{43, 20};
constexpr Message kMenuOpenContext{43, 21}; // b MenuPopupRequest -> 0 when it is open already
constexpr Message kMenuGetDeepestEntry{43, 22};
constexpr Message kMenuSetPlacement{43, 23};      // a kMenu... bits -> those before
constexpr Message kMenuDismiss{43, 24};           // a 0 all menus, 1 this list
constexpr Message kMenuOpenWithCallback{43, 25};  // a MenuContextRecord or null, b MenuPopupRequest
constexpr Message kMenuGetHotEntry{43, 27};       // the highlighted one
constexpr Message kMenuSetHotEntry{43, 28};       // b entry or null
constexpr Message kMenuGetOpenChild{43, 29};      // the entry whose submenu is open
constexpr Message kMenuSetMouseHighlight{43, 30}; // a: the highlight goes when the pointer leaves the entries
constexpr Message kMenuHasMouseHighlight{43, 31};
constexpr Message kMenuSetScrolling{43, 32}; // a
constexpr Message kMenuIsScrolling{43, 33};

// ---- 59: check box with a label

constexpr Message kCheckItemGetLabelA{59, 1}; // a size in bytes, b buffer -> length
constexpr Message kCheckItemSetLabelA{59, 2}; // b 8-bit text
