// The controls: buttons, boxes, scroll bars, tabs, lists, the table and the album. A layout file makes them
// by the tags of their classes; the program talks to them with the messages below, and hears of them through
// the handler that it installs with kElementSetHandler, by the codes that stand with each control. What
// a comment says after "->" is the answer. Settings that answer a number for yes or no keep the one they got.
#pragma once

#include "skin/engine/engine.h"

// ---- Start and stop, counted

EXPORTED_C int Zel0InitCommon();
EXPORTED_C int Zel0UninitCommon();
EXPORTED_C int Zel0Init(intptr_t module);
EXPORTED_C int Zel0Uninit();

// ---- Classes

constexpr uint32_t kClassView = Tag("view");
constexpr uint32_t kClassButton = Tag("butn");
constexpr uint32_t kClassCheckBox = Tag("chck");
constexpr uint32_t kClassRadioButton = Tag("rado");
constexpr uint32_t kClassRadioGroup = Tag("radg");
constexpr uint32_t kClassThumb = Tag("thum");
constexpr uint32_t kClassScrollBar = Tag("scrl");
constexpr uint32_t kClassFocusStrip = Tag("swpl"); // takes the focus for its children; arrows go through them
constexpr uint32_t kClassCell = Tag("cell");
constexpr uint32_t kClassList = Tag("list");
constexpr uint32_t kClassTabItem = Tag("tabi");
constexpr uint32_t kClassTabGroup = Tag("tabg");
constexpr uint32_t kClassTable = Tag("tabl");
constexpr uint32_t kClassAlbum = Tag("albm");
constexpr uint32_t kClassScrollPane = Tag("scpn");
constexpr uint32_t kClassScrollLink = 125;
constexpr uint32_t kClassPathValue = 126;
constexpr uint32_t kClassObjectList = 127;
constexpr uint32_t kClassAlias = Tag("alis");

// Buttons, boxes, cells and tabs report kNotifyPress, kNotifyCaptureLost, kNotifyClick and kNotifyPressEnded.
// The param is the record of the mouse, or 0 when a key did it.

// ---- 19: check box

template <class Signature>
using ToCheckBox = MessageTo<kClassCheckBox, Signature>;

constexpr ToCheckBox<int32_t()> kCheckBoxGet{19, 1};
constexpr ToCheckBox<void(int32_t on)> kCheckBoxSet{19, 2}; // tells nobody

// ---- 20: radio button

template <class Signature>
using ToRadio = MessageTo<kClassRadioButton, Signature>;

constexpr ToRadio<int32_t()> kRadioGet{20, 1};
constexpr ToRadio<void(int32_t on)> kRadioSet{20, 2};

constexpr uint32_t kNotifyRadioSet = 1009; // param: 1 when a key did it

// ---- 22: radio group. The program listens to the group; it has the handlers of its buttons itself.

template <class Signature>
using ToRadioGroup = MessageTo<kClassRadioGroup, Signature>;

// The name of the chosen one, in a buffer of 32 bytes -> its length.
constexpr ToRadioGroup<int32_t(Unused, char* name)> kRadioGroupGet{22, 1};
constexpr ToRadioGroup<bool(Unused, const char* name)> kRadioGroupSet{22, 2}; // -> whether there is one

constexpr uint32_t kNotifyRadioChosen = 1002; // by the user; param: NameChange

// Two names, each with its final zero: the new one and the one before, which may be empty.
struct NameChange {
    char names[64];
};

// ---- 23: scroll bar. Its parts have the names "polarul", "polardr", "pageul", "pagedr" and "thumb".

template <class Signature>
using ToScrollBar = MessageTo<kClassScrollBar, Signature>;

constexpr uint32_t kScrollMinimum = 0x1;
constexpr uint32_t kScrollMaximum = 0x2;
constexpr uint32_t kScrollPosition = 0x4;
constexpr uint32_t kScrollPage = 0x8;
constexpr uint32_t kScrollPageStep = 0x10;
constexpr uint32_t kScrollLineStep = 0x20;
constexpr uint32_t kScrollAll = 0x3F;

struct ScrollInfo {
    uint32_t size = sizeof(ScrollInfo);
    uint32_t mask = kScrollAll; // which of the fields count
    int32_t minimum = 0, maximum = 0;
    int32_t position = 0, page = 0;
    int32_t lineStep = 0, pageStep = 0;
};

constexpr ToScrollBar<int32_t()> kScrollGetPosition{23, 1};
constexpr ToScrollBar<void(int32_t position)> kScrollSetPosition{23, 2};
constexpr ToScrollBar<bool(Unused, ScrollInfo* info)> kScrollGetInfo{23, 3};
constexpr ToScrollBar<bool(Unused, const ScrollInfo* info)> kScrollSetInfo{23, 4};
constexpr ToScrollBar<void(int32_t minimum)> kScrollSetMinimum{23, 5};
constexpr ToScrollBar<void(int32_t maximum)> kScrollSetMaximum{23, 6};
constexpr ToScrollBar<void(int32_t page)> kScrollSetPage{23, 7};
constexpr ToScrollBar<void(int32_t step)> kScrollSetPageStep{23, 8};
constexpr ToScrollBar<void(int32_t step)> kScrollSetLineStep{23, 9};
// Without steps, a click beside the thumb moves it there.
constexpr ToScrollBar<void(bool steps)> kScrollSetPageClickSteps{23, 11};
constexpr ToScrollBar<void(int32_t delay)> kScrollSetRepeatDelay{23, 12};       // in 1/60 s
constexpr ToScrollBar<void(int32_t interval)> kScrollSetRepeatInterval{23, 13}; // in 1/60 s
// 0 both arrows, 1 the second, 2 the first, 3 none.
constexpr ToScrollBar<void(int32_t which)> kScrollEnableArrows{23, 14};
constexpr ToScrollBar<int32_t(bool isHorizontal)> kScrollGetSnapDistance{23, 15};                // thumbs too
constexpr ToScrollBar<void(bool isHorizontal, int32_t distance)> kScrollSetSnapDistance{23, 16}; // thumbs too
constexpr ToScrollBar<int32_t()> kScrollGetThumbMinimum{23, 17};                                 // its length
constexpr ToScrollBar<void(int32_t length)> kScrollSetThumbMinimum{23, 18};
constexpr ToScrollBar<int32_t()> kScrollGetThumbMode{23, 19};          // -> kSize...
constexpr ToScrollBar<void(int32_t mode)> kScrollSetThumbMode{23, 20}; // kSize...

constexpr uint32_t kNotifyScrolled = 1005; // param: ScrollMoved with a step
// param: ScrollMoved with the part that was released, 4 the thumb
constexpr uint32_t kNotifyScrollEnded = 1006;
// While the thumb is dragged: kNotifyDragStart, kNotifyDrag with a ScrollMoved, kNotifyDragEnd.

enum class ScrollStep : int32_t {
    kLineBack = 0,
    kLineForward = 1,
    kPageBack = 2,
    kPageForward = 3,
    kDrag = 5,
    kToStart = 6,
    kToEnd = 7,
};

struct ScrollMoved {
    int32_t position; // after it
    int32_t how;
};

// When something that scrolls shows its bar.
enum class ScrollPolicy : int32_t { kNever = 0, kAlways = 1, kWhenNeeded = 2 };

// ---- 25: cell

template <class Signature>
using ToCell = MessageTo<kClassCell, Signature>;

constexpr ToCell<bool()> kCellIsSelected{25, 1};
constexpr ToCell<void(bool on)> kCellSelect{25, 2};
constexpr ToCell<int32_t()> kCellGetKind{25, 0x80000000};
constexpr ToCell<void(int32_t kind)> kCellSetKind{25, 0x80000001};

constexpr uint32_t kNotifyDraggedOutside = 1;
constexpr uint32_t kNotifyEntered = 7;
constexpr uint32_t kNotifyLeft = 8;
constexpr uint32_t kNotifyCellTooltip = 2002; // the handler answers a string or null

// ---- 27: list. Items are known by their index; each is of a kind, the number of the cell that shows it.

template <class Signature>
using ToList = MessageTo<kClassList, Signature>;

struct ListItem {
    std::u16string text;
    int32_t kind = 0;
    int32_t isSelected = 0;
    int32_t value = 0; // the program's
    OwnObject tooltip; // a string or null
};
// Whether the first stands before the second.
using ListOrder = int (*)(const ListItem* first, const ListItem* second);

struct ItemRequest {
    int32_t index;
    int32_t size; // of the buffer
};

struct ItemOfKind {
    int32_t index;
    int32_t kind;
};

struct WordPair {
    intptr_t x, y;
};

constexpr ToList<int32_t(Unused, const char* text)> kListAddA{27, 1};
constexpr ToList<int32_t(int32_t index, const char* text)> kListInsertA{27, 2};     // -1 appends -> count
constexpr ToList<int32_t(int32_t start, const char* text)> kListRemoveTextA{27, 3}; // -> count
constexpr ToList<int32_t(int32_t index)> kListRemove{27, 4};
constexpr ToList<int32_t(int32_t start, const char* text)> kListFindA{27, 5}; // -> index or -1
constexpr ToList<void()> kListClear{27, 6};
constexpr ToList<void(Unused, ListOrder order)> kListSetOrder{27, 7}; // or null
constexpr ToList<int32_t()> kListGetSelected{27, 8};
constexpr ToList<int32_t(int32_t index)> kListSelect{27, 9}; // -> the one before
constexpr ToList<int32_t()> kListGetTop{27, 10};
constexpr ToList<int32_t(int32_t index)> kListSetTop{27, 11}; // -> the one before
constexpr ToList<int32_t()> kListGetVisibleRows{27, 12};
// Only in drop-down mode -> the number before.
constexpr ToList<int32_t(int32_t rows)> kListSetVisibleRows{27, 13};
constexpr ToList<uint32_t()> kListGetStyle{27, 14};
constexpr ToList<uint32_t(uint32_t style)> kListSetStyle{27, 15}; // kList... bits -> the ones before
// The buffer may be null -> length of the text.
constexpr ToList<int32_t(const ItemRequest* request, char* buffer)> kListGetTextA{27, 16};
constexpr ToList<int32_t(int32_t index, const char* text)> kListSetTextA{27, 17}; // -> length
constexpr ToList<void()> kListSort{27, 18};
constexpr ToList<int32_t()> kListCount{27, 19};
constexpr ToList<int32_t()> kListKindCount{27, 22};
constexpr ToList<int32_t(int32_t index)> kListGetKind{27, 23};
constexpr ToList<int32_t(int32_t kind, const char* text)> kListAddKindA{27, 24};
constexpr ToList<int32_t(const ItemOfKind* where, const char* text)> kListInsertKindA{27, 25};
constexpr ToList<int32_t(const ItemOfKind* start, const char* text)> kListFindKindA{27, 26};
constexpr ToList<int32_t(const ItemOfKind* start, const char* text)> kListRemoveKindTextA{27, 27};
constexpr ToList<int32_t()> kListSelectedCount{27, 28};
constexpr ToList<int32_t(int32_t capacity, int32_t* indices)> kListGetAllSelected{27, 29}; // -> count
constexpr ToList<void(bool on)> kListShowTooltips{27, 30};
constexpr ToList<int32_t(bool on, int32_t index)> kListSelectItem{27, 31}; // -1 for all; toggled lists
// Text settings of a kind. A pair holds what the cell's message of that name carries.
constexpr ToList<bool(int32_t kind, const WordPair* pair)> kListGetKindFont{27, 32};
constexpr ToList<bool(int32_t kind, const WordPair* pair)> kListSetKindFont{27, 33};
constexpr ToList<bool(int32_t kind, const WordPair* pair)> kListGetKindColor{27, 34};
constexpr ToList<bool(int32_t kind, const WordPair* pair)> kListSetKindColor{27, 35};
constexpr ToList<int32_t(int32_t kind)> kListGetKindLineBreak{27, 36};
constexpr ToList<int32_t(int32_t kind, int32_t value)> kListSetKindLineBreak{27, 37};
constexpr ToList<int32_t(int32_t kind)> kListGetKindEllipsis{27, 38};
constexpr ToList<int32_t(int32_t kind, int32_t value)> kListSetKindEllipsis{27, 39};
constexpr ToList<int32_t()> kListGetRoom{27, 40}; // -> height for rows
constexpr ToList<int32_t(int32_t kind)> kListGetKindHeight{27, 41};
constexpr ToList<int32_t(int32_t index)> kListGetValue{27, 42};
constexpr ToList<int32_t(int32_t index, int32_t value)> kListSetValue{27, 43};
constexpr ToList<int32_t(bool alsoWithoutFocus)> kListGetCaret{27, 44};
constexpr ToList<int32_t(int32_t index, const char* text)> kListSetTooltipA{27, 45}; // or null
// From here as above, with UTF-16 texts.
constexpr ToList<int32_t(Unused, const char16_t* text)> kListAdd{27, 50};
constexpr ToList<int32_t(int32_t index, const char16_t* text)> kListInsert{27, 51};
constexpr ToList<int32_t(int32_t start, const char16_t* text)> kListRemoveText{27, 52};
constexpr ToList<int32_t(int32_t start, const char16_t* text)> kListFind{27, 53};
constexpr ToList<int32_t(const ItemRequest* request, char16_t* buffer)> kListGetText{27, 54};
constexpr ToList<int32_t(int32_t index, const char16_t* text)> kListSetText{27, 55};
constexpr ToList<int32_t(int32_t kind, const char16_t* text)> kListAddKind{27, 56};
constexpr ToList<int32_t(const ItemOfKind* where, const char16_t* text)> kListInsertKind{27, 57};
constexpr ToList<int32_t(const ItemOfKind* start, const char16_t* text)> kListFindKind{27, 58};
constexpr ToList<int32_t(const ItemOfKind* start, const char16_t* text)> kListRemoveKindText{27, 59};
constexpr ToList<int32_t(int32_t index, const char16_t* text)> kListSetTooltip{27, 60};
constexpr ToList<int32_t()> kListGetFirstSelected{27, 0x80000000};
constexpr ToList<int32_t(int32_t index)> kListSelectAgain{27, 0x80000001};              // as kListSelect
constexpr ToList<int32_t(int32_t greatestHeight)> kListPrepareDropDown{27, 0x80000002}; // -> height
constexpr ToList<uint32_t(bool on)> kListSetDropDown{27, 0x80000003};                   // -> the style before
constexpr ToList<ZelObject(int32_t kind)> kListGetKindCell{27, 0x80000004};
constexpr ToList<void(bool on)> kListKeepScrollBar{27, 0x80000005};

constexpr uint32_t kListSorted = 0x1;
constexpr uint32_t kListToggles = 0x2; // every click adds or removes one
constexpr uint32_t kListIgnoresCase = 0x4;
constexpr uint32_t kListDescending = 0x8;
constexpr uint32_t kListHasTooltips = 0x10;
constexpr uint32_t kListHasScrollBar = 0x20;
constexpr uint32_t kListExtends = 0x40; // Shift and Ctrl choose several
constexpr uint32_t kListDropDown = 0x10000000;

constexpr uint32_t kNotifyItemChosen = 2001; // param: drop-down: index; else 0 or, by key, the index
constexpr uint32_t kNotifyItemPassed = 2003; // param: the index that the pointer or a key came to

// ---- 32: table. It tells its owner everything, and asks it.

template <class Signature>
using ToTable = MessageTo<kClassTable, Signature>;

// Both from 0, as they are seen.
struct GridPlace {
    int32_t column, row;
};

struct IndexRange {
    int32_t first, last;
};

struct ItemState {
    int32_t index;
    int32_t on;
};

// As the index of kTableSelect. Where only one item can be selected, none is then.
constexpr int32_t kEveryItem = -1;

constexpr ToTable<int32_t()> kTableGetCellWidth{32, 0x80000001};
// 1 to 12,800 -> the width in force.
constexpr ToTable<int32_t(int32_t width)> kTableSetCellWidth{32, 0x80000002};
constexpr ToTable<int32_t()> kTableGetCellHeight{32, 0x80000003};
// 1 to 10,240 -> the height in force.
constexpr ToTable<int32_t(int32_t height)> kTableSetCellHeight{32, 0x80000004};
constexpr ToTable<int32_t()> kTableGetLeastPerLine{32, 0x80000005};
constexpr ToTable<int32_t(int32_t count)> kTableSetLeastPerLine{32, 0x80000006}; // -> the one in force
constexpr ToTable<int32_t()> kTableGetMostPerLine{32, 0x80000007};
// Up to 20,480 -> the one in force.
constexpr ToTable<int32_t(int32_t count)> kTableSetMostPerLine{32, 0x80000008};
constexpr ToTable<int32_t()> kTableGetSpreads{32, 0x80000009};
// Whether spare room goes between the cells of a line.
constexpr ToTable<int32_t(int32_t on)> kTableSetSpreads{32, 0x8000000a};
constexpr ToTable<bool(Unused, POINT* offset)> kTableGetOffset{32, 0x8000000b}; // 0 or negative
// Clamped, it is none while all fits -> whether it changed.
constexpr ToTable<bool(bool isClamped, const POINT* offset)> kTableSetOffset{32, 0x8000000c};
constexpr ToTable<void(Unused, SIZE* extent)> kTableGetScrollExtent{32, 0x8000000d};
constexpr ToTable<void(Unused, SIZE* viewport)> kTableGetViewport{32, 0x8000000e};
constexpr ToTable<int32_t()> kTableCount{32, 0x8000000f};
constexpr ToTable<bool()> kTableIsHorizontal{32, 0x80000011};
constexpr ToTable<void(bool on)> kTableSetHorizontal{32, 0x80000012};
// An element above the table.
constexpr ToTable<void(Unused, ZelObject owner)> kTableSetOwner{32, 0x80000013};
constexpr ToTable<ZelObject(int32_t index)> kTableGetElement{32, 0x80000014}; // or null
constexpr ToTable<void(Unused, ZelObject element)> kTableSetTemplate{32, 0x80000015};
// Tells the owner about a range; with null -> whether the item is selected.
constexpr ToTable<bool(int32_t index, const IndexRange* range)> kTableTellShown{32, 0x80000016};
constexpr ToTable<bool(int32_t index, const IndexRange* range)> kTableTellSelected{32, 0x80000017};
constexpr ToTable<int32_t()> kTableGetCurrent{32, 0x80000018};
constexpr ToTable<bool(int32_t index, int32_t value)> kTableInsert{32, 0x8000001a}; // -1 appends
constexpr ToTable<bool(int32_t index)> kTableRemove{32, 0x8000001d};
constexpr ToTable<ZelObject()> kTableGetTemplate{32, 0x8000001e};
constexpr ToTable<void(Unused, SIZE* size)> kTableGetClientSize{32, 0x8000001f};
constexpr ToTable<int32_t()> kTableGetPerLine{32, 0x80000020};
constexpr ToTable<int32_t()> kTableGetFitting{32, 0x80000022}; // how many fit in a line
constexpr ToTable<int32_t()> kTableGetVisibleLines{32, 0x80000023};
constexpr ToTable<int32_t()> kTableLineCount{32, 0x80000026};
constexpr ToTable<int32_t()> kTableGetVisibleLinesToo{32, 0x80000028}; // as kTableGetVisibleLines
constexpr ToTable<int32_t()> kTableIsSingle{32, 0x80000029};
constexpr ToTable<void(int32_t on)> kTableSetSingle{32, 0x8000002a}; // one item at a time
constexpr ToTable<void(Unused, const ItemState* wanted)> kTableSelect{32, 0x8000002b};
constexpr ToTable<void(Unused, const int32_t* index)> kTableSetCurrent{32, 0x8000002c};
constexpr ToTable<void(int32_t pixels)> kTableSetDragThreshold{32, 0x8000002d};
constexpr ToTable<void(Unused, SIZE* size)> kTableGetContentSize{32, 0x8000002e};
constexpr ToTable<bool(Unused, const POINT* offset)> kTableMoveOffset{32, 0x8000002f}; // asks for no layout
constexpr ToTable<int32_t(int32_t index)> kTableGetValue{32, 0x80000031};
// The answer is the value before.
constexpr ToTable<int32_t(int32_t index, int32_t value)> kTableSetValue{32, 0x80000032};
constexpr ToTable<void()> kTableClampOffset{32, 0x80000033};
// These two are at the upper left and the lower right corner.
constexpr ToTable<bool(Unused, GridPlace* place)> kTableGetFirstPlace{32, 0x80000034};
constexpr ToTable<bool(Unused, GridPlace* place)> kTableGetLastPlace{32, 0x80000035};
constexpr ToTable<bool(int32_t* index, const POINT* point)> kTableHitTest{32, 0x80000036}; // -> hit
constexpr ToTable<bool(int32_t index, GridPlace* place)> kTableGetPlace{32, 0x80000037};
constexpr ToTable<bool(int32_t* index, const GridPlace* place)> kTableGetIndex{32, 0x80000038};
// The place comes to the upper left.
constexpr ToTable<bool(Unused, const GridPlace* place)> kTableScrollTo{32, 0x80000039};
constexpr ToTable<void(int32_t on)> kTableSetMarquee{32, 0x8000003a};
constexpr ToTable<int32_t()> kTableHasMarquee{32, 0x8000003b};
constexpr ToTable<void(int32_t on)> kTableSetAutoScroll{32, 0x8000003c};
constexpr ToTable<int32_t()> kTableHasAutoScroll{32, 0x8000003d};
constexpr ToTable<void(int32_t index)> kTableMakeVisible{32, 0x80000040};
constexpr ToTable<int32_t()> kTableSelectedCount{32, 0x80000041};
// The answer is how many were written.
constexpr ToTable<int32_t(int32_t capacity, int32_t* indices)> kTableGetAllSelected{32, 0x80000042};
constexpr ToTable<int32_t()> kTableGetSelected{32, 0x80000043}; // when only one can be
constexpr ToTable<void()> kTableClear{32, 0x80000044};
constexpr ToTable<bool(int32_t index)> kTableIsCurrent{32, 0x80000045};
constexpr ToTable<bool()> kTableCancelDrag{32, 0x80000046};
constexpr ToTable<void(bool on)> kTableSuspendLayout{32, 0x80000047};
constexpr ToTable<bool(int32_t index)> kTableSetAnchor{32, 0x80000048};
constexpr ToTable<int32_t()> kTableGetAnchor{32, 0x80000049};
// Whether ranges follow the index, else the grid.
constexpr ToTable<void(int32_t on)> kTableSetLinearRanges{32, 0x8000004a};
constexpr ToTable<void(int32_t on)> kTableSetHasMargins{32, 0x8000004b};
constexpr ToTable<void(Unused, const RECT* margins)> kTableSetMargins{32, 0x8000004c};
// Acts as if these were held: kModifierCtrl, kModifierShift.
constexpr ToTable<void(uint32_t keys, bool on)> kTableHoldKeys{32, 0x8000004d};

// A press on an item. The owner may take `accept` back.
struct ItemPress {
    int32_t index;
    int32_t dx, dy; // from the cell's corner
    int32_t accept;
};

// What the owner of a table hears.
constexpr uint32_t kNotifyDragOffer = 1024;    // param: ItemPress; accepted: this press may start a drag
constexpr uint32_t kNotifyDragMotion = 1022;   // the first, param: POINT in the owner
constexpr uint32_t kNotifyDragFurther = 1023;  // the others
constexpr uint32_t kNotifyItemPressed = 2052;  // param: int32 index
constexpr uint32_t kNotifyItemShown = 2053;    // param: ItemState
constexpr uint32_t kNotifyItemSelected = 2054; // param: ItemState
constexpr uint32_t kNotifyCurrentItem = 2057;  // param: ItemState, first of the old one, then of the new
constexpr uint32_t kNotifyItemHit = 2058;      // param: ItemPress; refused: as if beside the item
constexpr uint32_t kNotifyHotArea = 2059;      // param: RECT of a cell, to shrink to what the marquee selects
constexpr uint32_t kNotifySelectionSettled = 2060; // all changes of one action were told

// ---- 33: tab. 34: the group of the tabs with one link name. The program listens to the group: a handler
// that it gives to a tab goes there.

template <class Signature>
using ToTabGroup = MessageTo<kClassTabGroup, Signature>;

template <class Signature>
using ToTab = MessageTo<kClassTabItem, Signature>;

struct PageAnimation {
    int32_t kind, time;
    ZelObject top;
};

struct PageSwitch {
    const char* before;
    const char* after;
    ZelObject top;
};

constexpr ToTab<bool()> kTabIsSelected{33, 1};
constexpr ToTab<void(bool on)> kTabSelect{33, 2};
constexpr ToTab<int32_t(int32_t size, char* names)> kTabGetPages{33, 3}; // of the elements that it shows
constexpr ToTab<void(Unused, const char* names)> kTabSetPages{33, 4};    // with commas between
constexpr ToTab<int32_t(int32_t size, char* name)> kTabGetLink{33, 5};
constexpr ToTab<void(Unused, const char* name)> kTabSetLink{33, 6};
constexpr ToTab<void(int32_t kind)> kTabSetAnimation{33, 7}; // 0 none, 1 cross-fade
constexpr ToTab<int32_t()> kTabGetAnimation{33, 8};
constexpr ToTab<void(int32_t milliseconds)> kTabSetAnimationTime{33, 9};
constexpr ToTab<int32_t()> kTabGetAnimationTime{33, 10};
constexpr ToTab<void(bool on)> kTabShowPages{33, 0x80000000};

constexpr ToTabGroup<void(Unused, ZelObject tab)> kTabGroupAdd{34, 1};
constexpr ToTabGroup<void(Unused, ZelObject tab)> kTabGroupRemove{34, 2};
constexpr ToTabGroup<void(Unused, ZelObject tab)> kTabGroupSetCurrent{34, 0x80000000}; // or null
constexpr ToTabGroup<ZelObject()> kTabGroupGetCurrent{34, 0x80000001};
constexpr ToTabGroup<void(const PageAnimation* animation)> kTabGroupSetAnimation{34, 0x80000002};
constexpr ToTabGroup<void(const PageSwitch* pages)> kTabGroupSwitchPages{34, 0x80000003};
constexpr ToTabGroup<int32_t()> kTabGroupGetAnimationTime{34, 0x80000004};
constexpr ToTabGroup<int32_t()> kTabGroupGetAnimation{34, 0x80000005};
// The tab goes to another group.
constexpr ToTabGroup<void(Unused, ZelObject tab)> kTabGroupForget{34, 0x80000006};

constexpr uint32_t kNotifyTabVote = 1012;     // param: TabVote
constexpr uint32_t kNotifyTabSelected = 1013; // param: NameChange; before its pages show
constexpr uint32_t kNotifyTabShown = 1014;    // param: NameChange; after

struct TabVote {
    ZelObject current, wanted;
    int32_t allow; // the handler may set 0
};

// ---- 36: album, a table with scroll bars. What it says nothing about is as with the table.

template <class Signature>
using ToAlbum = MessageTo<kClassAlbum, Signature>;

enum class ScrollMode : int32_t { kPixels = 0, kLines = 1, kPaddedPages = 2 };

constexpr ToAlbum<int32_t()> kAlbumGetItemWidth{36, 1};
constexpr ToAlbum<int32_t(int32_t width)> kAlbumSetItemWidth{36, 2}; // -> the width in force
constexpr ToAlbum<int32_t()> kAlbumGetItemHeight{36, 3};
constexpr ToAlbum<int32_t(int32_t height)> kAlbumSetItemHeight{36, 4};
constexpr ToAlbum<int32_t()> kAlbumGetLeastPerLine{36, 5};
constexpr ToAlbum<int32_t(int32_t count)> kAlbumSetLeastPerLine{36, 6};
constexpr ToAlbum<int32_t()> kAlbumGetMostPerLine{36, 7};
constexpr ToAlbum<int32_t(int32_t count)> kAlbumSetMostPerLine{36, 8};
constexpr ToAlbum<int32_t()> kAlbumGetSpreads{36, 9};
constexpr ToAlbum<int32_t(int32_t on)> kAlbumSetSpreads{36, 10}; // -> what was before
constexpr ToAlbum<bool(Unused, POINT* offset)> kAlbumGetOffset{36, 11};
constexpr ToAlbum<bool(bool isClamped, const POINT* offset)> kAlbumSetOffset{36, 12};
constexpr ToAlbum<void(Unused, SIZE* extent)> kAlbumGetScrollExtent{36, 13};
constexpr ToAlbum<void(Unused, SIZE* viewport)> kAlbumGetViewport{36, 14};
constexpr ToAlbum<int32_t()> kAlbumCount{36, 15};
constexpr ToAlbum<bool()> kAlbumIsHorizontal{36, 17};
constexpr ToAlbum<void(int32_t isOn)> kAlbumSetHorizontal{36, 18};
constexpr ToAlbum<ZelObject(int32_t index)> kAlbumGetElement{36, 19};
constexpr ToAlbum<void(Unused, ZelObject element)> kAlbumSetTemplate{36, 20};
constexpr ToAlbum<void(Unused, const RECT* insets)> kAlbumSetInsets{36, 21};
constexpr ToAlbum<void(Unused, RECT* insets)> kAlbumGetInsets{36, 22};
constexpr ToAlbum<bool(int32_t index, const IndexRange* range)> kAlbumTellShown{36, 23};
constexpr ToAlbum<bool(int32_t index, const IndexRange* range)> kAlbumTellSelected{36, 24};
constexpr ToAlbum<int32_t()> kAlbumGetCurrent{36, 25};
constexpr ToAlbum<bool(int32_t index, int32_t value)> kAlbumInsert{36, 27};
constexpr ToAlbum<void(int32_t index)> kAlbumRemove{36, 30};
constexpr ToAlbum<void(bool on)> kAlbumSetLineScrolling{36, 33};
constexpr ToAlbum<void(bool on)> kAlbumSetPageScrolling{36, 34};
constexpr ToAlbum<bool(Unused, const GridPlace* place)> kAlbumScrollTo{36, 35};
constexpr ToAlbum<bool(Unused, GridPlace* place)> kAlbumGetFirstPlace{36, 36};
constexpr ToAlbum<bool(int32_t* index, const POINT* point)> kAlbumHitTest{36, 37}; // in the album
constexpr ToAlbum<int32_t()> kAlbumIsSingle{36, 38};
constexpr ToAlbum<void(int32_t on)> kAlbumSetSingle{36, 39};
constexpr ToAlbum<bool()> kAlbumTakesKeys{36, 40};
constexpr ToAlbum<void(bool on)> kAlbumSetTakesKeys{36, 41};
constexpr ToAlbum<void(Unused, const ItemState* wanted)> kAlbumSelect{36, 42};
constexpr ToAlbum<void(Unused, const int32_t* index)> kAlbumSetCurrent{36, 43};
constexpr ToAlbum<void(ScrollPolicy policy)> kAlbumSetHorizontalBar{36, 44};
constexpr ToAlbum<void(ScrollPolicy policy)> kAlbumSetVerticalBar{36, 45};
constexpr ToAlbum<bool(int32_t index, GridPlace* place)> kAlbumGetPlace{36, 46};
constexpr ToAlbum<bool(Unused, GridPlace* place)> kAlbumGetLastPlace{36, 47};
constexpr ToAlbum<bool(int32_t* index, const GridPlace* place)> kAlbumGetIndex{36, 48};
constexpr ToAlbum<void(Unused, SIZE* size)> kAlbumGetGridSize{36, 50}; // in items
constexpr ToAlbum<void(int32_t pixels)> kAlbumSetDragThreshold{36, 52};
constexpr ToAlbum<void(ScrollMode mode)> kAlbumSetScrollMode{36, 53};
constexpr ToAlbum<ScrollMode()> kAlbumGetScrollMode{36, 54};
constexpr ToAlbum<void(int32_t on)> kAlbumSetMarquee{36, 55};
constexpr ToAlbum<int32_t(int32_t index)> kAlbumGetValue{36, 56};
constexpr ToAlbum<int32_t(int32_t index, int32_t value)> kAlbumSetValue{36, 57};
constexpr ToAlbum<int32_t()> kAlbumHasMarquee{36, 58};
constexpr ToAlbum<void(int32_t on)> kAlbumSetAutoScroll{36, 59};
constexpr ToAlbum<int32_t()> kAlbumHasAutoScroll{36, 60};
constexpr ToAlbum<void(bool on)> kAlbumSetDrags{36, 61};
constexpr ToAlbum<bool()> kAlbumDrags{36, 62};
// Whether a click moves only what is wholly visible already.
constexpr ToAlbum<void(intptr_t on)> kAlbumSetNudges{36, 63};
constexpr ToAlbum<intptr_t()> kAlbumNudges{36, 64};
constexpr ToAlbum<void(int32_t index)> kAlbumMakeVisible{36, 65};
constexpr ToAlbum<int32_t()> kAlbumSelectedCount{36, 66};
constexpr ToAlbum<int32_t(int32_t capacity, int32_t* indices)> kAlbumGetAllSelected{36, 67};
constexpr ToAlbum<int32_t()> kAlbumGetSelected{36, 68};
constexpr ToAlbum<void()> kAlbumClear{36, 69};
constexpr ToAlbum<bool(int32_t index)> kAlbumIsCurrent{36, 70};
constexpr ToAlbum<bool()> kAlbumCancelDrag{36, 71};
constexpr ToAlbum<bool(int32_t index)> kAlbumSetAnchor{36, 72};
constexpr ToAlbum<int32_t()> kAlbumGetAnchor{36, 73};
constexpr ToAlbum<int32_t()> kAlbumHasLinearRanges{36, 74};
constexpr ToAlbum<void(int32_t on)> kAlbumSetLinearRanges{36, 75};
constexpr ToAlbum<int32_t()> kAlbumHasMargins{36, 76};
constexpr ToAlbum<void(int32_t on)> kAlbumSetHasMargins{36, 77};
constexpr ToAlbum<bool(Unused, RECT* margins)> kAlbumGetMargins{36, 78};
constexpr ToAlbum<bool(Unused, const RECT* margins)> kAlbumSetMargins{36, 79};
constexpr ToAlbum<void(uint32_t keys, bool on)> kAlbumHoldKeys{36, 80};
constexpr ToAlbum<void(bool on)> kAlbumSuspendLayout{36, 0x80000001};
constexpr ToAlbum<void()> kAlbumOffsetChanged{36, 0x80000002}; // from the table
// The answer is whether there is a bar.
constexpr ToAlbum<bool(bool isHorizontal, ScrollInfo* info)> kAlbumGetScrollInfo{36, 0x80000003};
constexpr ToAlbum<void(bool on)> kAlbumIgnoreTree{36, 0x80000004};

// ---- 49: scroll pane. It moves its element "frame" behind the bars "horiscrl" and "vertscrl".

template <class Signature>
using ToPane = MessageTo<kClassScrollPane, Signature>;

// How large the frame is with these bars.
struct FrameSize {
    int32_t bars; // kPane... bits
    int32_t width, height;
};

constexpr int32_t kPaneVerticalBar = 1;
constexpr int32_t kPaneHorizontalBar = 2;

constexpr ToPane<void(bool isHorizontal, ScrollPolicy policy)> kPaneSetPolicy{49, 0};
constexpr ToPane<ScrollPolicy(bool isHorizontal)> kPaneGetPolicy{49, 1};
// An object that scrolls by itself, or null.
constexpr ToPane<void(Unused, ZelObject content)> kPaneSetContent{49, 2};
constexpr ToPane<ZelObject()> kPaneGetContent{49, 3};
constexpr ToPane<void(Unused, ZelObject link)> kPaneSetLink{49, 4}; // or null for its own
constexpr ToPane<ZelObject()> kPaneGetLink{49, 5};
constexpr ToPane<bool(int32_t count, FrameSize* sizes)> kPaneGetFrameSizes{49, 6};
constexpr ToPane<void(Unused, POINT* position)> kPaneScroll{49, 7}; // which is brought into the range
constexpr ToPane<void(Unused, POINT* position)> kPaneScrollWithBars{49, 8};
constexpr ToPane<bool(Unused, POINT* position)> kPaneGetPosition{49, 9};

constexpr uint32_t kNotifyPaneScrolled = 2071; // param: POINT

// ---- 50: scroll link, which joins a pane with its bars

constexpr MessageOf<void(Unused, ZelObject pane)> kLinkFound{50, 0}; // the frame gets it
constexpr MessageOf<void(Unused, const POINT* position)> kLinkSetPositions{50, 1};
constexpr MessageOf<bool(bool isHorizontal, const ScrollInfo* info)> kLinkSetInfo{50, 2};
constexpr MessageOf<void(Unused, ZelObject pane)> kLinkSetPane{50, 3};
constexpr MessageOf<ZelObject()> kLinkGetPane{50, 4};
constexpr MessageOf<void(bool isHorizontal, bool on)> kLinkShowBar{50, 5};
constexpr MessageOf<void(Unused, ZelObject bar)> kLinkSetHorizontalBar{50, 6};
constexpr MessageOf<void(Unused, ZelObject bar)> kLinkSetVerticalBar{50, 7};
constexpr MessageOf<void(Unused, ZelObject corner)> kLinkSetCorner{50, 8};
constexpr MessageOf<void(Unused, ZelObject container)> kLinkSetHorizontalPlace{50, 9}; // around the bar
constexpr MessageOf<void(Unused, ZelObject container)> kLinkSetVerticalPlace{50, 10};
// The answer is whether there is a bar.
constexpr MessageOf<bool(bool isHorizontal, int32_t* isShown)> kLinkIsBarShown{50, 11};

// ---- 51: what a pane asks an object that scrolls by itself

constexpr MessageOf<void(Unused, ZelObject pane)> kContentFound{51, 0};
constexpr MessageOf<bool(bool isHorizontal, ScrollInfo* info)> kContentGetInfo{51, 2};
constexpr MessageOf<void(Unused, POINT* position)> kContentScroll{51, 3};
constexpr MessageOf<void(Unused, ZelObject pane)> kContentSetPane{51, 4}; // or null

// ---- 54: path value. Its paths have room for 260 units, 8-bit or UTF-16.

constexpr MessageOf<bool(Unused, char* path)> kPathGetA{54, 0};
constexpr MessageOf<void(Unused, const char* path)> kPathSetA{54, 1}; // or null
constexpr MessageOf<bool(Unused, char16_t* path)> kPathGet{54, 2};
constexpr MessageOf<void(Unused, const char16_t* path)> kPathSet{54, 3};

// ---- 55: list of objects

constexpr MessageOf<int32_t(int32_t index, ZelObject object)> kObjectsInsert{55, 0}; // -1 appends
constexpr MessageOf<int32_t(Unused, ZelObject object)> kObjectsAppend{55, 1};
constexpr MessageOf<int32_t(Unused, ZelObject object)> kObjectsPrepend{55, 2};
constexpr MessageOf<void()> kObjectsDropLast{55, 3};
constexpr MessageOf<void()> kObjectsDropFirst{55, 4};
constexpr MessageOf<bool()> kObjectsIsEmpty{55, 5};
constexpr MessageOf<int32_t()> kObjectsCount{55, 6};
constexpr MessageOf<ZelObject()> kObjectsFirst{55, 7};
constexpr MessageOf<ZelObject()> kObjectsLast{55, 8};
constexpr MessageOf<void(Unused, ZelObject object)> kObjectsRemove{55, 9};
constexpr MessageOf<void()> kObjectsClear{55, 10};
constexpr MessageOf<ZelObject(int32_t index)> kObjectsGet{55, 11};

// ---- 57: alias, besides kAliasResolve

constexpr MessageOf<int32_t(int32_t size, char* name)> kAliasGetTarget{57, 0x80000001}; // -> length
constexpr MessageOf<void(Unused, const char* name)> kAliasSetTarget{57, 0x80000002};
