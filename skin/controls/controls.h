// The controls: buttons, boxes, scroll bars, tabs, lists, the table and the album. A layout file makes them
// by the tags of their classes; the program talks to them with the messages below, and hears of them through
// the handler that it installs with kElementSetHandler, by the codes that stand with each control. Behind
// each message stands what a and b are and, after "->", the answer.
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

constexpr Message kCheckBoxGet{19, 1};
constexpr Message kCheckBoxSet{19, 2}; // a; tells nobody

// ---- 20: radio button

constexpr Message kRadioGet{20, 1};
constexpr Message kRadioSet{20, 2}; // a

constexpr uint32_t kNotifyRadioSet = 1009; // param: 1 when a key did it

// ---- 22: radio group. The program listens to the group; it has the handlers of its buttons itself.

constexpr Message kRadioGroupGet{22, 1}; // b buffer of 32 bytes for the name of the chosen one -> length
constexpr Message kRadioGroupSet{22, 2}; // b name -> whether there is one

constexpr uint32_t kNotifyRadioChosen = 1002; // by the user; param: NameChange

// Two names, each with its final zero: the new one and the one before, which may be empty.
struct NameChange {
    char names[64];
};

// ---- 23: scroll bar. Its parts have the names "polarul", "polardr", "pageul", "pagedr" and "thumb".

constexpr Message kScrollGetPosition{23, 1};
constexpr Message kScrollSetPosition{23, 2};        // a
constexpr Message kScrollGetInfo{23, 3};            // b ScrollInfo -> 1
constexpr Message kScrollSetInfo{23, 4};            // b ScrollInfo -> 1
constexpr Message kScrollSetMinimum{23, 5};         // a
constexpr Message kScrollSetMaximum{23, 6};         // a
constexpr Message kScrollSetPage{23, 7};            // a
constexpr Message kScrollSetPageStep{23, 8};        // a
constexpr Message kScrollSetLineStep{23, 9};        // a
constexpr Message kScrollSetPageClickSteps{23, 11}; // a 0: a click beside the thumb moves it there
constexpr Message kScrollSetRepeatDelay{23, 12};    // a in 1/60 s
constexpr Message kScrollSetRepeatInterval{23, 13}; // a in 1/60 s
constexpr Message kScrollEnableArrows{23, 14};      // a 0 both, 1 the second, 2 the first, 3 none
constexpr Message kScrollGetSnapDistance{23, 15};   // a 1 horizontal; thumbs too
constexpr Message kScrollSetSnapDistance{23, 16};   // a 1 horizontal, b; thumbs too
constexpr Message kScrollGetThumbMinimum{23, 17};   // its length
constexpr Message kScrollSetThumbMinimum{23, 18};   // a
constexpr Message kScrollGetThumbMode{23, 19};      // -> a kSize...
constexpr Message kScrollSetThumbMode{23, 20};      // a kSize...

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

constexpr uint32_t kNotifyScrolled = 1005; // param: ScrollMoved with a step
constexpr uint32_t kNotifyScrollEnded =
    1006; // param: ScrollMoved with the part that was released, 4 the thumb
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

constexpr Message kCellIsSelected{25, 1};
constexpr Message kCellSelect{25, 2}; // a
constexpr Message kCellGetKind{25, 0x80000000};
constexpr Message kCellSetKind{25, 0x80000001}; // a

constexpr uint32_t kNotifyDraggedOutside = 1;
constexpr uint32_t kNotifyEntered = 7;
constexpr uint32_t kNotifyLeft = 8;
constexpr uint32_t kNotifyCellTooltip = 2002; // the handler answers a string or null

// ---- 27: list. Items are known by their index; each is of a kind, the number of the cell that shows it.

constexpr Message kListAddA{27, 1};        // b text
constexpr Message kListInsertA{27, 2};     // a index or -1, b text -> count
constexpr Message kListRemoveTextA{27, 3}; // a start, b text -> count
constexpr Message kListRemove{27, 4};      // a index
constexpr Message kListFindA{27, 5};       // a start, b text -> index or -1
constexpr Message kListClear{27, 6};
constexpr Message kListSetOrder{27, 7}; // b ListOrder or null
constexpr Message kListGetSelected{27, 8};
constexpr Message kListSelect{27, 9}; // a index -> the one before
constexpr Message kListGetTop{27, 10};
constexpr Message kListSetTop{27, 11}; // a -> the one before
constexpr Message kListGetVisibleRows{27, 12};
constexpr Message kListSetVisibleRows{27, 13}; // a, in drop-down mode
constexpr Message kListGetStyle{27, 14};
constexpr Message kListSetStyle{27, 15}; // a kList... bits -> the ones before
constexpr Message kListGetTextA{27, 16}; // a ItemRequest, b buffer or null -> length
constexpr Message kListSetTextA{27, 17}; // a index, b text -> length
constexpr Message kListSort{27, 18};
constexpr Message kListCount{27, 19};
constexpr Message kListKindCount{27, 22};
constexpr Message kListGetKind{27, 23};         // a index
constexpr Message kListAddKindA{27, 24};        // a kind, b text
constexpr Message kListInsertKindA{27, 25};     // a ItemOfKind, b text
constexpr Message kListFindKindA{27, 26};       // a ItemOfKind with the start, b text
constexpr Message kListRemoveKindTextA{27, 27}; // a ItemOfKind with the start, b text
constexpr Message kListSelectedCount{27, 28};
constexpr Message kListGetAllSelected{27, 29}; // a capacity, b int32 array -> count
constexpr Message kListShowTooltips{27, 30};   // a
constexpr Message kListSelectItem{27, 31};     // a 0 or 1, b index or -1 for all; toggled lists
// Text settings of a kind: a kind, b WordPair for the first four, else b value.
constexpr Message kListGetKindFont{27, 32};
constexpr Message kListSetKindFont{27, 33};
constexpr Message kListGetKindColor{27, 34};
constexpr Message kListSetKindColor{27, 35};
constexpr Message kListGetKindLineBreak{27, 36};
constexpr Message kListSetKindLineBreak{27, 37};
constexpr Message kListGetKindEllipsis{27, 38};
constexpr Message kListSetKindEllipsis{27, 39};
constexpr Message kListGetRoom{27, 40};       // -> height for rows
constexpr Message kListGetKindHeight{27, 41}; // a kind
constexpr Message kListGetValue{27, 42};      // a index
constexpr Message kListSetValue{27, 43};      // a index, b
constexpr Message kListGetCaret{27, 44};      // a: also without focus
constexpr Message kListSetTooltipA{27, 45};   // a index, b text or null
constexpr Message kListAdd{27, 50};           // from here as above, with UTF-16 texts
constexpr Message kListInsert{27, 51};
constexpr Message kListRemoveText{27, 52};
constexpr Message kListFind{27, 53};
constexpr Message kListGetText{27, 54};
constexpr Message kListSetText{27, 55};
constexpr Message kListAddKind{27, 56};
constexpr Message kListInsertKind{27, 57};
constexpr Message kListFindKind{27, 58};
constexpr Message kListRemoveKindText{27, 59};
constexpr Message kListSetTooltip{27, 60};
constexpr Message kListGetFirstSelected{27, 0x80000000};
constexpr Message kListSelectAgain{27, 0x80000001};     // as kListSelect
constexpr Message kListPrepareDropDown{27, 0x80000002}; // a greatest height -> height
constexpr Message kListSetDropDown{27, 0x80000003};     // a -> the style before
constexpr Message kListGetKindCell{27, 0x80000004};     // a kind -> cell
constexpr Message kListKeepScrollBar{27, 0x80000005};   // a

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

// ---- 32: table. It tells its owner everything, and asks it.

constexpr Message kTableGetCellWidth{32, 0x80000001};
constexpr Message kTableSetCellWidth{32, 0x80000002}; // a 1 to 12,800 -> the width in force
constexpr Message kTableGetCellHeight{32, 0x80000003};
constexpr Message kTableSetCellHeight{32, 0x80000004}; // a 1 to 10,240 -> the height in force
constexpr Message kTableGetLeastPerLine{32, 0x80000005};
constexpr Message kTableSetLeastPerLine{32, 0x80000006}; // a -> the one in force
constexpr Message kTableGetMostPerLine{32, 0x80000007};
constexpr Message kTableSetMostPerLine{32, 0x80000008}; // a up to 20,480 -> the one in force
constexpr Message kTableGetSpreads{32, 0x80000009};
constexpr Message kTableSetSpreads{32, 0x8000000a};      // a: spare room goes between the cells of a line
constexpr Message kTableGetOffset{32, 0x8000000b};       // b POINT, 0 or negative
constexpr Message kTableSetOffset{32, 0x8000000c};       // a: none while all fits, b POINT -> changed
constexpr Message kTableGetScrollExtent{32, 0x8000000d}; // b SIZE
constexpr Message kTableGetViewport{32, 0x8000000e};     // b SIZE
constexpr Message kTableCount{32, 0x8000000f};
constexpr Message kTableIsHorizontal{32, 0x80000011};
constexpr Message kTableSetHorizontal{32, 0x80000012}; // a
constexpr Message kTableSetOwner{32, 0x80000013};      // b element above the table
constexpr Message kTableGetElement{32, 0x80000014};    // a index -> element or null
constexpr Message kTableSetTemplate{32, 0x80000015};   // b element
constexpr Message kTableTellShown{32, 0x80000016};     // a index, b IndexRange or null -> selected
constexpr Message kTableTellSelected{32, 0x80000017};  // a index, b IndexRange or null -> selected
constexpr Message kTableGetCurrent{32, 0x80000018};
constexpr Message kTableInsert{32, 0x8000001a}; // a index or -1, b value -> 1
constexpr Message kTableRemove{32, 0x8000001d}; // a index -> 1
constexpr Message kTableGetTemplate{32, 0x8000001e};
constexpr Message kTableGetClientSize{32, 0x8000001f}; // b SIZE
constexpr Message kTableGetPerLine{32, 0x80000020};
constexpr Message kTableGetFitting{32, 0x80000022}; // how many fit in a line
constexpr Message kTableGetVisibleLines{32, 0x80000023};
constexpr Message kTableLineCount{32, 0x80000026};
constexpr Message kTableGetVisibleLinesToo{32, 0x80000028};
constexpr Message kTableIsSingle{32, 0x80000029};
constexpr Message kTableSetSingle{32, 0x8000002a};        // a 1: one item at a time
constexpr Message kTableSelect{32, 0x8000002b};           // b ItemState
constexpr Message kTableSetCurrent{32, 0x8000002c};       // b int32 index
constexpr Message kTableSetDragThreshold{32, 0x8000002d}; // a pixels
constexpr Message kTableGetContentSize{32, 0x8000002e};   // b SIZE
constexpr Message kTableMoveOffset{32, 0x8000002f};       // b POINT; asks for no layout
constexpr Message kTableGetValue{32, 0x80000031};         // a index
constexpr Message kTableSetValue{32, 0x80000032};         // a index, b -> the one before
constexpr Message kTableClampOffset{32, 0x80000033};
constexpr Message kTableGetFirstPlace{32, 0x80000034}; // b GridPlace at the upper left corner
constexpr Message kTableGetLastPlace{32, 0x80000035};  // b GridPlace at the lower right corner
constexpr Message kTableHitTest{32, 0x80000036};       // a int32 for the index, b POINT -> hit
constexpr Message kTableGetPlace{32, 0x80000037};      // a index, b GridPlace
constexpr Message kTableGetIndex{32, 0x80000038};      // a int32 for the index, b GridPlace
constexpr Message kTableScrollTo{32, 0x80000039};      // b GridPlace that comes to the upper left
constexpr Message kTableSetMarquee{32, 0x8000003a};    // a
constexpr Message kTableHasMarquee{32, 0x8000003b};
constexpr Message kTableSetAutoScroll{32, 0x8000003c}; // a
constexpr Message kTableHasAutoScroll{32, 0x8000003d};
constexpr Message kTableMakeVisible{32, 0x80000040}; // a index
constexpr Message kTableSelectedCount{32, 0x80000041};
constexpr Message kTableGetAllSelected{32, 0x80000042}; // a capacity, b int32 array -> count
constexpr Message kTableGetSelected{32, 0x80000043};    // when only one can be
constexpr Message kTableClear{32, 0x80000044};
constexpr Message kTableIsCurrent{32, 0x80000045}; // a index
constexpr Message kTableCancelDrag{32, 0x80000046};
constexpr Message kTableSuspendLayout{32, 0x80000047}; // a
constexpr Message kTableSetAnchor{32, 0x80000048};     // a index
constexpr Message kTableGetAnchor{32, 0x80000049};
constexpr Message kTableSetLinearRanges{32, 0x8000004a}; // a 1: ranges follow the index, else the grid
constexpr Message kTableSetHasMargins{32, 0x8000004b};   // a
constexpr Message kTableSetMargins{32, 0x8000004c};      // b RECT
constexpr Message kTableHoldKeys{32, 0x8000004d}; // a kModifierCtrl and kModifierShift, b 1: act as held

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

constexpr Message kTabIsSelected{33, 1};
constexpr Message kTabSelect{33, 2};       // a
constexpr Message kTabGetPages{33, 3};     // a size, b buffer: names of the elements that it shows
constexpr Message kTabSetPages{33, 4};     // b names with commas between
constexpr Message kTabGetLink{33, 5};      // a size, b buffer
constexpr Message kTabSetLink{33, 6};      // b name
constexpr Message kTabSetAnimation{33, 7}; // a 0 none, 1 cross-fade
constexpr Message kTabGetAnimation{33, 8};
constexpr Message kTabSetAnimationTime{33, 9}; // a milliseconds
constexpr Message kTabGetAnimationTime{33, 10};
constexpr Message kTabShowPages{33, 0x80000000}; // a

constexpr Message kTabGroupAdd{34, 1};                 // b tab
constexpr Message kTabGroupRemove{34, 2};              // b tab
constexpr Message kTabGroupSetCurrent{34, 0x80000000}; // b tab or null
constexpr Message kTabGroupGetCurrent{34, 0x80000001};
constexpr Message kTabGroupSetAnimation{34, 0x80000002}; // a PageAnimation
constexpr Message kTabGroupSwitchPages{34, 0x80000003};  // a PageSwitch
constexpr Message kTabGroupGetAnimationTime{34, 0x80000004};
constexpr Message kTabGroupGetAnimation{34, 0x80000005};
constexpr Message kTabGroupForget{34, 0x80000006}; // b tab, which goes to another group

constexpr uint32_t kNotifyTabVote = 1012;     // param: TabVote
constexpr uint32_t kNotifyTabSelected = 1013; // param: NameChange; before its pages show
constexpr uint32_t kNotifyTabShown = 1014;    // param: NameChange; after

struct TabVote {
    ZelObject current, wanted;
    int32_t allow; // the handler may set 0
};

struct PageAnimation {
    int32_t kind, time;
    ZelObject top;
};

struct PageSwitch {
    const char* before;
    const char* after;
    ZelObject top;
};

// ---- 36: album, a table with scroll bars. Of the table's messages it hands these on, with the same a and b.

constexpr Message kAlbumGetItemWidth{36, 1};
constexpr Message kAlbumSetItemWidth{36, 2}; // a -> the width in force
constexpr Message kAlbumGetItemHeight{36, 3};
constexpr Message kAlbumSetItemHeight{36, 4};
constexpr Message kAlbumGetLeastPerLine{36, 5};
constexpr Message kAlbumSetLeastPerLine{36, 6};
constexpr Message kAlbumGetMostPerLine{36, 7};
constexpr Message kAlbumSetMostPerLine{36, 8};
constexpr Message kAlbumGetSpreads{36, 9};
constexpr Message kAlbumSetSpreads{36, 10};
constexpr Message kAlbumGetOffset{36, 11};
constexpr Message kAlbumSetOffset{36, 12};
constexpr Message kAlbumGetScrollExtent{36, 13};
constexpr Message kAlbumGetViewport{36, 14};
constexpr Message kAlbumCount{36, 15};
constexpr Message kAlbumIsHorizontal{36, 17};
constexpr Message kAlbumSetHorizontal{36, 18};
constexpr Message kAlbumGetElement{36, 19};
constexpr Message kAlbumSetTemplate{36, 20};
constexpr Message kAlbumSetInsets{36, 21}; // b RECT
constexpr Message kAlbumGetInsets{36, 22};
constexpr Message kAlbumTellShown{36, 23};
constexpr Message kAlbumTellSelected{36, 24};
constexpr Message kAlbumGetCurrent{36, 25};
constexpr Message kAlbumInsert{36, 27};
constexpr Message kAlbumRemove{36, 30};           // a index
constexpr Message kAlbumSetLineScrolling{36, 33}; // a
constexpr Message kAlbumSetPageScrolling{36, 34}; // a
constexpr Message kAlbumScrollTo{36, 35};
constexpr Message kAlbumGetFirstPlace{36, 36};
constexpr Message kAlbumHitTest{36, 37}; // a int32 for the index, b POINT in the album
constexpr Message kAlbumIsSingle{36, 38};
constexpr Message kAlbumSetSingle{36, 39};
constexpr Message kAlbumTakesKeys{36, 40};
constexpr Message kAlbumSetTakesKeys{36, 41};
constexpr Message kAlbumSelect{36, 42};
constexpr Message kAlbumSetCurrent{36, 43};
constexpr Message kAlbumSetHorizontalBar{36, 44}; // a ScrollPolicy
constexpr Message kAlbumSetVerticalBar{36, 45};   // a ScrollPolicy
constexpr Message kAlbumGetPlace{36, 46};
constexpr Message kAlbumGetLastPlace{36, 47};
constexpr Message kAlbumGetIndex{36, 48};
constexpr Message kAlbumGetGridSize{36, 50}; // b SIZE in items
constexpr Message kAlbumSetDragThreshold{36, 52};
constexpr Message kAlbumSetScrollMode{36, 53}; // a ScrollMode
constexpr Message kAlbumGetScrollMode{36, 54};
constexpr Message kAlbumSetMarquee{36, 55};
constexpr Message kAlbumGetValue{36, 56};
constexpr Message kAlbumSetValue{36, 57};
constexpr Message kAlbumHasMarquee{36, 58};
constexpr Message kAlbumSetAutoScroll{36, 59};
constexpr Message kAlbumHasAutoScroll{36, 60};
constexpr Message kAlbumSetDrags{36, 61};
constexpr Message kAlbumDrags{36, 62};
constexpr Message kAlbumSetNudges{36, 63}; // a: a click moves only what is wholly visible already
constexpr Message kAlbumNudges{36, 64};
constexpr Message kAlbumMakeVisible{36, 65};
constexpr Message kAlbumSelectedCount{36, 66};
constexpr Message kAlbumGetAllSelected{36, 67};
constexpr Message kAlbumGetSelected{36, 68};
constexpr Message kAlbumClear{36, 69};
constexpr Message kAlbumIsCurrent{36, 70};
constexpr Message kAlbumCancelDrag{36, 71};
constexpr Message kAlbumSetAnchor{36, 72};
constexpr Message kAlbumGetAnchor{36, 73};
constexpr Message kAlbumHasLinearRanges{36, 74};
constexpr Message kAlbumSetLinearRanges{36, 75};
constexpr Message kAlbumHasMargins{36, 76};
constexpr Message kAlbumSetHasMargins{36, 77};
constexpr Message kAlbumGetMargins{36, 78}; // b RECT
constexpr Message kAlbumSetMargins{36, 79}; // b RECT
constexpr Message kAlbumHoldKeys{36, 80};
constexpr Message kAlbumSuspendLayout{36, 0x80000001}; // a
constexpr Message kAlbumOffsetChanged{36, 0x80000002}; // from the table
constexpr Message kAlbumGetScrollInfo{36,
                                      0x80000003};  // a 1 horizontal, b ScrollInfo -> whether there is a bar
constexpr Message kAlbumIgnoreTree{36, 0x80000004}; // a

enum class ScrollMode : int32_t { kPixels = 0, kLines = 1, kPaddedPages = 2 };

// ---- 49: scroll pane. It moves its element "frame" behind the bars "horiscrl" and "vertscrl"; a is 1 for
// the horizontal direction.

constexpr Message kPaneSetPolicy{49, 0};  // a, b ScrollPolicy
constexpr Message kPaneGetPolicy{49, 1};  // a
constexpr Message kPaneSetContent{49, 2}; // b object that scrolls by itself, or null
constexpr Message kPaneGetContent{49, 3};
constexpr Message kPaneSetLink{49, 4}; // b scroll link, or null for its own
constexpr Message kPaneGetLink{49, 5};
constexpr Message kPaneGetFrameSizes{49, 6}; // a count, b FrameSize array
constexpr Message kPaneScroll{49, 7};        // b POINT, which is brought into the range
constexpr Message kPaneScrollWithBars{49, 8};
constexpr Message kPaneGetPosition{49, 9}; // b POINT

constexpr uint32_t kNotifyPaneScrolled = 2071; // param: POINT

// How large the frame is with these bars.
struct FrameSize {
    int32_t bars; // kPane... bits
    int32_t width, height;
};

constexpr int32_t kPaneVerticalBar = 1;
constexpr int32_t kPaneHorizontalBar = 2;

// ---- 50: scroll link, which joins a pane with its bars

constexpr Message kLinkFound{50, 0};        // the frame gets it, b pane
constexpr Message kLinkSetPositions{50, 1}; // b POINT
constexpr Message kLinkSetInfo{50, 2};      // a horizontal, b ScrollInfo
constexpr Message kLinkSetPane{50, 3};      // b
constexpr Message kLinkGetPane{50, 4};
constexpr Message kLinkShowBar{50, 5}; // a horizontal, b 0 or 1
constexpr Message kLinkSetHorizontalBar{50, 6};
constexpr Message kLinkSetVerticalBar{50, 7};
constexpr Message kLinkSetCorner{50, 8};
constexpr Message kLinkSetHorizontalPlace{50, 9}; // b the container around the bar
constexpr Message kLinkSetVerticalPlace{50, 10};
constexpr Message kLinkIsBarShown{50, 11}; // a horizontal, b int32 or null -> whether there is one

// ---- 51: what a pane asks an object that scrolls by itself

constexpr Message kContentFound{51, 0};   // b pane
constexpr Message kContentGetInfo{51, 2}; // a horizontal, b ScrollInfo -> 1
constexpr Message kContentScroll{51, 3};  // b POINT
constexpr Message kContentSetPane{51, 4}; // b pane or null

// ---- 54: path value. b is a buffer of 260 units, 8-bit or UTF-16.

constexpr Message kPathGetA{54, 0};
constexpr Message kPathSetA{54, 1}; // b text or null
constexpr Message kPathGet{54, 2};
constexpr Message kPathSet{54, 3};

// ---- 55: list of objects

constexpr Message kObjectsInsert{55, 0}; // a index or -1, b object
constexpr Message kObjectsAppend{55, 1}; // b object
constexpr Message kObjectsPrepend{55, 2};
constexpr Message kObjectsDropLast{55, 3};
constexpr Message kObjectsDropFirst{55, 4};
constexpr Message kObjectsIsEmpty{55, 5};
constexpr Message kObjectsCount{55, 6};
constexpr Message kObjectsFirst{55, 7};
constexpr Message kObjectsLast{55, 8};
constexpr Message kObjectsRemove{55, 9}; // b object
constexpr Message kObjectsClear{55, 10};
constexpr Message kObjectsGet{55, 11}; // a index

// ---- 57: alias, besides kAliasResolve

constexpr Message kAliasGetTarget{57, 0x80000001}; // a size, b buffer -> length
constexpr Message kAliasSetTarget{57, 0x80000002}; // b name
