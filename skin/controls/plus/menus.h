// Menus: the list (a bar in a window, or a popup) and its entries. A layout file makes them; the program
// finds entries with kMenuFind, installs its handler on each with kElementSetHandler and acts on
// kNotifyMenuCommand. It hides and disables them like any element.
#pragma once

#include "skin/engine/engine.h"

// Lists are kClassMenuBar and entries kClassMenuCell, which the engine knows too.
constexpr uint32_t kClassStateImages = Tag("cele");
constexpr uint32_t kClassCheckMenuItem = Tag("ckme");
// Reports presses and the like by their Input, and does no more.
constexpr uint32_t kClassMenuButton = Tag("mbtn");

// ---- Notifications

// Of an entry. All menus are closed by then.
constexpr uint32_t kNotifyMenuCommand = 0x4000;
// In its place for a check entry; param: whether it is checked now
constexpr uint32_t kNotifyMenuChecked = 0x4001;
// Of a list.
constexpr uint32_t kNotifyMenuOpened = 0x4003;
constexpr uint32_t kNotifyMenuClosed = 0x4004;
// Of the first open list; while an entry is dragged, of the list that it comes from.
constexpr uint32_t kNotifyMenuEntered = 0x4005;      // the pointer came into the popups; param: its POINT
constexpr uint32_t kNotifyMenuLeft = 0x4006;         // the same; may be answered with kMenuCloseSoon
constexpr uint32_t kNotifyMenuMovedOutside = 0x4007; // the same
constexpr uint32_t kNotifyMenuPressed = 0x4008;      // param: the entry; kMenuAccept allows dragging it
// param: MenuDragRecord; kMenuAccept shows where it would land
constexpr uint32_t kNotifyMenuDragged = 0x4009;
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

constexpr MessageOf<ZelObject()> kStateImagesGetOwner{41, 1};
constexpr MessageOf<void(Unused, ZelObject element)> kStateImagesSetOwner{41, 2};
constexpr MessageOf<void(Unused, const StateFallback* table)> kStateImagesSetFallbacks{41, 3};
constexpr MessageOf<void(Unused, const StateTag* table)> kStateImagesSetTags{41, 4};
constexpr MessageOf<int32_t()> kStateImagesGetState{41, 5};
constexpr MessageOf<void(int32_t state)> kStateImagesSetState{41, 6};
constexpr MessageOf<ZelObject(int32_t state)> kStateImagesGet{41, 7}; // its own image set
// Keeps a copy; null takes the old one away.
constexpr MessageOf<bool(int32_t state, ZelObject imageSet)> kStateImagesSet{41, 8};
// The image set of its own or the one that stands in.
constexpr MessageOf<ZelObject(int32_t state)> kStateImagesGetShown{41, 9};
constexpr MessageOf<int32_t()> kStateImagesStateCount{41, 10};
constexpr MessageOf<int32_t()> kStateImagesCount{41, 11};
constexpr MessageOf<void()> kStateImagesRemoveAll{41, 12};

// ---- 42: entry. In a text, "&" marks the letter that chooses it, and what follows a tab stands at the
// right.

template <class Signature>
using ToEntry = MessageTo<kClassMenuCell, Signature>;

enum MenuEntryKind : int32_t {
    kEntryPlain = 0,
    kEntryOther = 1, // behaves as a plain one
    kEntryCheck = 2,
    kEntrySeparator = 3,
};

// Beside kModifierCtrl, kModifierAlt and kModifierShift.
constexpr uint16_t kModifierTab = 1;
constexpr uint16_t kModifierCommand = 16;

constexpr int kLongestAcceleratorText = 255; // bytes, without the final zero

// Who gets a text answers its length; without a buffer that of the whole text.
constexpr ToEntry<int32_t(int32_t size, char* buffer)> kEntryGetTextA{42, 1};
constexpr ToEntry<void(Unused, const char* text)> kEntrySetTextA{42, 2};
constexpr ToEntry<uint16_t(uint16_t* modifiers, char* text)> kEntryGetAccelerator{42, 3}; // -> key
constexpr ToEntry<int32_t(int32_t size, char* buffer)> kEntryGetHelpA{42, 4};
constexpr ToEntry<void(Unused, const char* text)> kEntrySetHelpA{42, 5};
constexpr ToEntry<MenuEntryKind()> kEntryGetKind{42, 6};
constexpr ToEntry<bool()> kEntryIsChecked{42, 7};
constexpr ToEntry<bool(bool isChecked)> kEntrySetChecked{42, 8}; // check entries only; tells nobody
constexpr ToEntry<ZelObject()> kEntryGetSubmenu{42, 9};
constexpr ToEntry<void(Unused, ZelObject list)> kEntrySetSubmenu{42, 10}; // or null
constexpr ToEntry<void()> kEntryBuildPictures{42, 11};
constexpr ToEntry<void(bool highlightsFirst)> kEntryOpenSubmenu{42, 12};
constexpr ToEntry<void()> kEntryCloseSubmenu{42, 13};
constexpr ToEntry<void(MenuEntryKind kind)> kEntryAddKind{42, 14};
constexpr ToEntry<int32_t(bool countsEmptyStates)> kEntryIconCount{42, 16};
constexpr ToEntry<ZelObject(int32_t state, bool orStandIn)> kEntryGetIcon{42, 17};
constexpr ToEntry<void(int32_t state, ZelObject imageSet)> kEntrySetIcon{42, 18};
constexpr ToEntry<void(uint16_t key, uint16_t modifiers)> kEntrySetAccelerator{42, 20};
constexpr ToEntry<int32_t(int32_t size, char16_t* buffer)> kEntryGetText{42, 21};
constexpr ToEntry<void(Unused, const char16_t* text)> kEntrySetText{42, 22};
constexpr ToEntry<void(Unused, const char16_t* text)> kEntrySetHelp{42, 23};
constexpr ToEntry<bool()> kEntryWasOpenedByClick{42, 25};
constexpr ToEntry<void(bool shows)> kEntryShowHelp{42, 26}; // else clears it

// Lists and entries: the pictures are made again.
constexpr MessageOf<void()> kMenuRebuild{42, 19};

// ---- 42 and 43: list. kMenuGetOwner and kMenuIsBar stand with the engine's messages.

template <class Signature>
using ToMenu = MessageTo<kClassMenuBar, Signature>;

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

// Answers the surface root of the popup.
constexpr ToMenu<ZelObject(Unused, const MenuPopupRequest* request)> kMenuShow{42, 12};
constexpr ToMenu<void()> kMenuClose{42, 13}; // and all that were opened after it
constexpr ToMenu<void()> kMenuHide{42, 27};  // what closing does to one list

constexpr ToMenu<void(Unused, ZelObject entry)> kMenuSetOwner{43, 2};
constexpr ToMenu<ZelObject()> kMenuGetRoot{43, 3}; // the bar or context menu that it hangs from
// The canvas with its text or its picture.
constexpr ToMenu<ZelObject(bool wantsText, bool isHighlighted)> kMenuGetArrow{43, 4};
// An image set, also of the lists that it hangs from.
constexpr ToMenu<ZelObject(int32_t state)> kMenuGetTemplate{43, 5};
constexpr ToMenu<bool()> kMenuIsInMenuMode{43, 6};
constexpr ToMenu<void(bool isOn)> kMenuSetMenuMode{43, 7}; // the bar shows one of its submenus
constexpr ToMenu<void()> kMenuLayOut{43, 9};
constexpr ToMenu<int32_t()> kMenuGetTextSpacing{43, 10};
constexpr ToMenu<void()> kMenuCloseOpenChild{43, 13};
constexpr ToMenu<void(bool isOpen, ZelObject entry)> kMenuSetOpenChild{43, 15};
constexpr ToMenu<ZelObject(bool inSubmenusToo, const char* name)> kMenuFind{43, 16};
constexpr ToMenu<ZelObject()> kMenuGetStatusText{43, 17};
// The element shows the help of the entries.
constexpr ToMenu<void(Unused, ZelObject element)> kMenuSetStatusText{43, 18};
constexpr ToMenu<bool()> kMenuIsOpen{43, 20};
// As kMenuShow; null when it is open already.
constexpr ToMenu<ZelObject(Unused, const MenuPopupRequest* request)> kMenuOpenContext{43, 21};
constexpr ToMenu<ZelObject()> kMenuGetDeepestEntry{43, 22};
constexpr ToMenu<uint32_t(uint32_t bits)> kMenuSetPlacement{43, 23}; // kMenu... -> those before
constexpr ToMenu<void(bool onlyThisList)> kMenuDismiss{43, 24};      // else all menus
// As kMenuOpenContext; the context may be null.
constexpr ToMenu<ZelObject(const MenuContextRecord* context, const MenuPopupRequest* request)>
    kMenuOpenWithCallback{43, 25};
constexpr ToMenu<ZelObject()> kMenuGetHotEntry{43, 27};                   // the highlighted one
constexpr ToMenu<void(Unused, ZelObject entry)> kMenuSetHotEntry{43, 28}; // or null
constexpr ToMenu<ZelObject()> kMenuGetOpenChild{43, 29};                  // the entry whose submenu is open
// The highlight goes when the pointer leaves the entries.
constexpr ToMenu<void(bool isOn)> kMenuSetMouseHighlight{43, 30};
constexpr ToMenu<bool()> kMenuHasMouseHighlight{43, 31};
constexpr ToMenu<void(bool isOn)> kMenuSetScrolling{43, 32};
constexpr ToMenu<bool()> kMenuIsScrolling{43, 33};

// ---- 59: check box with a label

constexpr MessageTo<kClassCheckMenuItem, int32_t(int32_t size, char* buffer)> kCheckItemGetLabelA{59, 1};
constexpr MessageTo<kClassCheckMenuItem, void(Unused, const char* text)> kCheckItemSetLabelA{59, 2};
