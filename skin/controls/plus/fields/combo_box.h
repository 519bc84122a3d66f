// Private: a line of text with a list that opens below it. The list is no child: the combo box keeps it
// aside, and lends it to a popup while it is open.
#pragma once

#include "skin/controls/plus/fields/native_parts.h"

#include <optional>

struct ComboBox : ZelClass<ComboBox, kClassComboBox, kClassContainer> {
    ComboBox() = default;
    ComboBox(const ComboBox& other);
    void OnCreate();
    void OnCopy(ZelObject source);
    void OnDestroy();
    Word Handle(const Call& call);

private:
    ZelObject TextPart() const { return FindBelow(self, "cedt"); }
    void ConnectParts();
    void TakeList(ZelObject file);
    Word LoadProperty(const Call& call);

    Word HandleItems(const Call& call);
    std::optional<Word> HandleSettings(const Call& call);
    int32_t Select(intptr_t index);
    void ShowText(const char16_t* text);
    void ShowItem(intptr_t index);

    Word TakeInput(const Call& call);
    Word TakeKey(const Call& call);
    static intptr_t HandleButton(ZelObject button, uint32_t code, intptr_t param, intptr_t combo);
    static intptr_t HandleText(ZelObject text, uint32_t code, intptr_t param, intptr_t combo);
    static intptr_t HandleList(ZelObject list, uint32_t code, intptr_t param, intptr_t combo);

    void Open();
    RECT PlaceOfList();
    void Choose(int32_t index);
    void Cancel();
    // Closes the list, and then tells how that came about, unless `code` is 0.
    void Close(uint32_t code);

    int32_t placement_ = 0;
    int32_t listWidth_ = 0; // at least
    int32_t visibleRows_ = 0;
    int32_t corners_ = 0;
    std::u16string listLayout_; // has the list, where the combo box itself has none
    OwnObject list_;

    // While it is open.
    ObjectRef popup_;
    ElementLink focusBefore_;
    int32_t selectedBefore_ = -1;
    bool isClosing_ = false;
};
