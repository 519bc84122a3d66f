// Private: radio buttons, and the group that keeps one of them chosen. The group handles its buttons itself
// and takes the focus for them; the arrow keys go through them.
#pragma once

#include "skin/controls/press.h"

struct RadioButton : PressControl<RadioButton, kClassRadioButton> {
    static constexpr FaceKind kFaces[] = {
        {Tag("norm"), 0, 0},    {Tag("roll"), 1, 0},    {Tag("push"), 2, 1},    {Tag("nmon"), 3, 0},
        {Tag("phon"), 4, 3},    {Tag("gdof"), 5, 0},    {Tag("gdon"), 6, 5, 3}, {Tag("nmfc"), 0, 0},
        {Tag("rlfc"), 1, 1, 7}, {Tag("phfc"), 2, 2, 8}, {Tag("nofc"), 3, 3, 7}, {Tag("pofc"), 4, 4, 10},
    };
    static constexpr uint32_t kStateBits = kStateFocus | kStateHovered | kStatePressed;

    int32_t checked = 0;

    int ChooseFace(uint32_t state) const;
    Word Handle(const Call& call);

private:
    Word TakeKey(const Call& call);
    // Answers whether it was not checked until now.
    bool Check();
};

struct RadioGroup : ZelClass<RadioGroup, kClassRadioGroup, kClassContainer> {
    int32_t defaultIndex = 0;
    ZelObject chosen = nullptr; // one of the children

    RadioGroup() = default;
    RadioGroup(const RadioGroup& other) : ZelClass(other), defaultIndex(other.defaultIndex) {}
    void OnCopy(ZelObject source);

    Word Handle(const Call& call);

private:
    static intptr_t HandleButton(ZelObject button, uint32_t code, intptr_t param, intptr_t group);

    Word Report(ZelObject button);
    void UncheckOthers(ZelObject button);
    void CheckDefault();
    bool CheckByName(const char* name);
    bool MoveByKey(const KeyRecord& key);
};
