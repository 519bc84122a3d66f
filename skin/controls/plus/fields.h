// Fields: the edit field, the text field, the combo box, and the element that keeps room for a native window.
// Behind each message stands what a and b are and, after "->", the answer. All of them give and take their
// text with kTextGet and kTextSet.
#pragma once

#include "skin/controls/controls.h"

// ---- Classes

constexpr uint32_t kClassRegionElement = Tag("cdfa"); // the surface paints around it
constexpr uint32_t kClassEditField = Tag("sedt");     // a region element with a native edit box
constexpr uint32_t kClassTextField = Tag("ctxt");     // a view that can hold the focus of the keyboard
constexpr uint32_t kClassComboBox = Tag("comb");

// ---- 40: region element, besides kNativeGetRegion

constexpr Message kNativeGetContext{40,
                                    2}; // -> device context of the surface's window, clipped to the region
constexpr Message kNativeReleaseContext{40, 3};

constexpr uint32_t kNotifyRegionPainted =
    1011; // param: int32 1; a handler that sets 0 gets it filled in black

// ---- Text field

constexpr uint32_t kNotifyTextClicked = 32;

// ---- 24: edit field

constexpr Message kEditGetOption{24, 1};  // a EditOption, b int32 or EditColor -> whether there is one
constexpr Message kEditSetOption{24, 2};  // a EditOption, b int32 or EditColor
constexpr Message kEditSetLimit{24, 3};   // a units that can be typed, 0 for the edit box's own limit
constexpr Message kEditSetOptions{24, 4}; // b EditOptions; once, and before the field has its windows
constexpr Message kEditGetWindow{24, 6};  // -> the edit box
constexpr Message kEditHasNoMenu{24, 7};
constexpr Message kEditSetNoMenu{24, 8}; // a: the right button opens no menu
constexpr Message kEditSelectsOnFocus{24, 9};
constexpr Message kEditSetSelectsOnFocus{24, 10};      // a: all of the text
constexpr Message kEditSetPassesMouse{24, 0x80000000}; // a: to the window behind; nothing can be typed
constexpr Message kEditSetInComboBox{24, 0x80000001};  // a

constexpr uint32_t kNotifyFocusLost = 12;
constexpr uint32_t kNotifyEditChanged = 2091;
constexpr uint32_t kNotifyEditUpdating = 2092; // before the new text shows
constexpr uint32_t kNotifyEditScrolled = 2093;
constexpr uint32_t kNotifyEditEnter = 2094;
constexpr uint32_t kNotifyEditEscape = 2095;

enum class EditOption : int32_t {
    kBackground = 0, // EditColor
    kAlignment = 1,  // kEditCentred, kEditRight, else left
    kHorizontalBar = 2,
    kVerticalBar = 3,
    kScrollsHorizontally = 4, // with the caret
    kScrollsVertically = 5,
    kMultiLine = 6,
    kTakesEnter = 7,
    kPassword = 8,
    kReadOnly = 9,
    kDigitsOnly = 10,
    kOemText = 11,
    kCase = 12, // kEditLowerCase, kEditUpperCase, else as typed
    kLimit = 13,
};

constexpr int32_t kEditCentred = 2;
constexpr int32_t kEditRight = 3;
constexpr int32_t kEditLowerCase = 1;
constexpr int32_t kEditUpperCase = 2;

// The states of an edit field, which also number its faces.
constexpr int32_t kEditStateNormal = 0;
constexpr int32_t kEditStateReadOnly = 1;
constexpr int32_t kEditStateDisabled = 2;

struct EditColor {
    int32_t state;
    int32_t* color; // 0x00RRGGBB
};

// Which fields of EditOptions count.
constexpr uint32_t kEditAlignment = 0x1;
constexpr uint32_t kEditNormalBackground = 0x2;
constexpr uint32_t kEditReadOnlyBackground = 0x4;
constexpr uint32_t kEditDisabledBackground = 0x8;
constexpr uint32_t kEditScrollsHorizontally = 0x10;
constexpr uint32_t kEditScrollsVertically = 0x20;
constexpr uint32_t kEditHorizontalBar = 0x40;
constexpr uint32_t kEditVerticalBar = 0x80;
constexpr uint32_t kEditMultiLine = 0x100;
constexpr uint32_t kEditTakesEnter = 0x200;
constexpr uint32_t kEditPassword = 0x400;
constexpr uint32_t kEditReadOnly = 0x800;
constexpr uint32_t kEditDigitsOnly = 0x1000;
constexpr uint32_t kEditKeepsSelection = 0x2000; // shown without the focus too
constexpr uint32_t kEditOemText = 0x4000;
constexpr uint32_t kEditCase = 0x8000;

struct EditOptions {
    uint32_t size = sizeof(EditOptions);
    uint32_t mask = 0;
    int32_t alignment = 0;
    COLORREF backgrounds[3] = {}; // by state
    int32_t scrollsHorizontally = 0, scrollsVertically = 0;
    int32_t multiLine = 0, takesEnter = 0, password = 0, readOnly = 0;
    int32_t horizontalBar = 0, verticalBar = 0;
    int32_t digitsOnly = 0, keepsSelection = 0, oemText = 0;
    int32_t letterCase = 0;
};

// ---- 29: combo box. Its parts are "cedt" (an edit field, a text field or a view), the button "popb" and the
// list "comb_popup_list". Where nothing is said, a and b are those of the list's message of the same name.

constexpr Message kComboAddA{29, 1};
constexpr Message kComboInsertA{29, 2};
constexpr Message kComboRemoveTextA{29, 3};
constexpr Message kComboRemove{29, 4};
constexpr Message kComboFindA{29, 5};
constexpr Message kComboClear{29, 6};
constexpr Message kComboSetOrder{29, 7};
constexpr Message kComboGetSelected{29, 8};
constexpr Message kComboSelect{29, 9}; // a index; shows its text and tells nobody
constexpr Message kComboGetTop{29, 10};
constexpr Message kComboSetTop{29, 11};
constexpr Message kComboGetVisibleRows{29, 12};
constexpr Message kComboSetVisibleRows{29, 13};
constexpr Message kComboGetStyle{29, 14};
constexpr Message kComboSetStyle{29, 15};
constexpr Message kComboGetTextA{29, 16};
constexpr Message kComboSetTextA{29, 17};
constexpr Message kComboSort{29, 18};
constexpr Message kComboGetPlacement{29, 19};
constexpr Message kComboSetPlacement{29, 20}; // a kComboListCovers, else the list opens below
constexpr Message kComboCount{29, 21};
constexpr Message kComboSetListWidth{29, 24}; // a the least
constexpr Message kComboSetLimit{29, 25};     // a units that can be typed
constexpr Message kComboShowTooltips{29, 26};
constexpr Message kComboGetFont{29, 27}; // these four: a and b as for the text messages of an element
constexpr Message kComboSetFont{29, 28};
constexpr Message kComboGetColor{29, 29};
constexpr Message kComboSetColor{29, 30};
constexpr Message kComboGetLineBreak{29, 31};
constexpr Message kComboSetLineBreak{29, 32};
constexpr Message kComboGetEllipsis{29, 33};
constexpr Message kComboSetEllipsis{29, 34};
constexpr Message kComboGetValue{29, 35};
constexpr Message kComboSetValue{29, 36};
constexpr Message kComboSetCorners{29, 37}; // a rounding of the list's window, 0 for none
constexpr Message kComboSetTooltipA{29, 38};
constexpr Message kComboAdd{29, 50}; // from here with UTF-16 texts
constexpr Message kComboInsert{29, 51};
constexpr Message kComboRemoveText{29, 52};
constexpr Message kComboFind{29, 53};
constexpr Message kComboSetTooltip{29, 54};
constexpr Message kComboGetText{29, 55};
constexpr Message kComboSetText{29, 56};
constexpr Message kComboIsOpen{29, 57};
constexpr Message kComboGetListWidth{29, 0x80000000};

constexpr int32_t kComboListCovers = 1;

constexpr uint32_t kNotifyComboChanged = 2031;  // another item was chosen in the list
constexpr uint32_t kNotifyComboAccepted = 2032; // the list closed with a choice
constexpr uint32_t kNotifyComboCancelled = 2033;
constexpr uint32_t kNotifyComboOpened = 2034;
constexpr uint32_t kNotifyComboClosed = 2035;
constexpr uint32_t kNotifyComboTextChanged = 2036;
constexpr uint32_t kNotifyComboTextUpdating = 2037;
constexpr uint32_t kNotifyComboOpening = 2038;    // the last moment to fill the list
constexpr uint32_t kNotifyComboItemPassed = 2039; // param: the index that the pointer or a key came to
