// Fields: the edit field, the text field, the combo box, and the element that keeps room for a native window.
// All of them give and take their text with kTextGet and kTextSet.
#pragma once

#include "skin/controls/controls.h"

// ---- Classes

constexpr uint32_t kClassRegionElement = Tag("cdfa"); // the surface paints around it
constexpr uint32_t kClassEditField = Tag("sedt");     // a region element with a native edit box
constexpr uint32_t kClassTextField = Tag("ctxt");     // a view that can hold the focus of the keyboard
constexpr uint32_t kClassComboBox = Tag("comb");

// ---- 40: region element, besides kNativeGetRegion

constexpr MessageOf<HDC()> kNativeGetContext{40, 2}; // of the surface's window, clipped to the region
constexpr MessageOf<void()> kNativeReleaseContext{40, 3};

// param: int32 1; a handler that sets 0 gets it filled in black
constexpr uint32_t kNotifyRegionPainted = 1011;

// ---- Text field

constexpr uint32_t kNotifyTextClicked = 32;

// ---- 24: edit field

template <class Signature>
using ToEdit = MessageTo<kClassEditField, Signature>;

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

// Of EditOption::kBackground the value is an EditColor, of the others an int32.
constexpr ToEdit<bool(EditOption option, void* value)> kEditGetOption{24, 1}; // whether there is one
constexpr ToEdit<void(EditOption option, const void* value)> kEditSetOption{24, 2};
// How much can be typed; 0 for the edit box's own limit.
constexpr ToEdit<void(int32_t units)> kEditSetLimit{24, 3};
// Once, and before the field has its windows.
constexpr ToEdit<bool(Unused, const EditOptions* options)> kEditSetOptions{24, 4};
constexpr ToEdit<HWND()> kEditGetWindow{24, 6}; // the edit box
constexpr ToEdit<bool()> kEditHasNoMenu{24, 7};
constexpr ToEdit<void(bool hasNoMenu)> kEditSetNoMenu{24, 8}; // the right button opens no menu
// Whether the focus selects all of the text; any number but 0 does.
constexpr ToEdit<int32_t()> kEditSelectsOnFocus{24, 9};
constexpr ToEdit<void(int32_t selects)> kEditSetSelectsOnFocus{24, 10};
// To the window behind; nothing can be typed.
constexpr ToEdit<void(bool isOn)> kEditSetPassesMouse{24, 0x80000000};
constexpr ToEdit<void(bool isInside)> kEditSetInComboBox{24, 0x80000001};

// ---- 29: combo box. Its parts are "cedt" (an edit field, a text field or a view), the button "popb" and the
// list "comb_popup_list". What nothing is said of does the same as the list's message of the same name.

template <class Signature>
using ToCombo = MessageTo<kClassComboBox, Signature>;

constexpr ToCombo<int32_t(Unused, const char* text)> kComboAddA{29, 1};
constexpr ToCombo<int32_t(int32_t index, const char* text)> kComboInsertA{29, 2};
constexpr ToCombo<int32_t(int32_t start, const char* text)> kComboRemoveTextA{29, 3};
constexpr ToCombo<int32_t(int32_t index)> kComboRemove{29, 4};
constexpr ToCombo<int32_t(int32_t start, const char* text)> kComboFindA{29, 5};
constexpr ToCombo<void()> kComboClear{29, 6};
constexpr ToCombo<void(Unused, ListOrder order)> kComboSetOrder{29, 7};
constexpr ToCombo<int32_t()> kComboGetSelected{29, 8};
constexpr ToCombo<int32_t(int32_t index)> kComboSelect{29, 9}; // shows its text and tells nobody
constexpr ToCombo<int32_t()> kComboGetTop{29, 10};
constexpr ToCombo<int32_t(int32_t index)> kComboSetTop{29, 11};
constexpr ToCombo<int32_t()> kComboGetVisibleRows{29, 12};
constexpr ToCombo<int32_t(int32_t rows)> kComboSetVisibleRows{29, 13};
constexpr ToCombo<uint32_t()> kComboGetStyle{29, 14};
constexpr ToCombo<uint32_t(uint32_t bits)> kComboSetStyle{29, 15};
constexpr ToCombo<int32_t(const ItemRequest* request, char* buffer)> kComboGetTextA{29, 16};
constexpr ToCombo<int32_t(int32_t index, const char* text)> kComboSetTextA{29, 17};
constexpr ToCombo<void()> kComboSort{29, 18};
constexpr ToCombo<int32_t()> kComboGetPlacement{29, 19};
// kComboListCovers, else the list opens below.
constexpr ToCombo<void(int32_t placement)> kComboSetPlacement{29, 20};
constexpr ToCombo<int32_t()> kComboCount{29, 21};
constexpr ToCombo<void(int32_t least)> kComboSetListWidth{29, 24};
constexpr ToCombo<void(int32_t units)> kComboSetLimit{29, 25}; // that can be typed
constexpr ToCombo<void(bool isOn)> kComboShowTooltips{29, 26};
// These four as the text messages of an element.
constexpr ToCombo<bool(int32_t face, FontRecordA* font)> kComboGetFont{29, 27};
constexpr ToCombo<bool(int32_t face, const FontRecordA* font)> kComboSetFont{29, 28};
constexpr ToCombo<bool(int32_t face, int32_t* color)> kComboGetColor{29, 29};
constexpr ToCombo<bool(int32_t face, const int32_t* color)> kComboSetColor{29, 30};
constexpr ToCombo<int32_t(int32_t kind)> kComboGetLineBreak{29, 31};
constexpr ToCombo<int32_t(int32_t kind, int32_t value)> kComboSetLineBreak{29, 32};
constexpr ToCombo<int32_t(int32_t kind)> kComboGetEllipsis{29, 33};
constexpr ToCombo<int32_t(int32_t kind, int32_t value)> kComboSetEllipsis{29, 34};
constexpr ToCombo<int32_t(int32_t index)> kComboGetValue{29, 35};
constexpr ToCombo<int32_t(int32_t index, int32_t value)> kComboSetValue{29, 36};
constexpr ToCombo<void(int32_t rounding)> kComboSetCorners{29, 37}; // of the list's window, 0 for none
constexpr ToCombo<int32_t(int32_t index, const char* text)> kComboSetTooltipA{29, 38};
// From here with UTF-16 texts.
constexpr ToCombo<int32_t(Unused, const char16_t* text)> kComboAdd{29, 50};
constexpr ToCombo<int32_t(int32_t index, const char16_t* text)> kComboInsert{29, 51};
constexpr ToCombo<int32_t(int32_t start, const char16_t* text)> kComboRemoveText{29, 52};
constexpr ToCombo<int32_t(int32_t start, const char16_t* text)> kComboFind{29, 53};
constexpr ToCombo<int32_t(int32_t index, const char16_t* text)> kComboSetTooltip{29, 54};
constexpr ToCombo<int32_t(const ItemRequest* request, char16_t* buffer)> kComboGetText{29, 55};
constexpr ToCombo<int32_t(int32_t index, const char16_t* text)> kComboSetText{29, 56};
constexpr ToCombo<bool()> kComboIsOpen{29, 57};
constexpr ToCombo<int32_t()> kComboGetListWidth{29, 0x80000000};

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
