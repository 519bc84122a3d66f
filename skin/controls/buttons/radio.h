// Private: radio buttons, and the group that keeps one of them chosen. The group handles its buttons itself
// and takes the focus for them; the arrow keys go through them.
#pragma once

#include "skin/controls/press.h"

struct RadioButton : PressControl<RadioButton, kClassRadioButton> {
    enum Face {
        kOff,
        kOffHovered,
        kOffPressed,
        kOn,
        kOnPressed,
        kOffDisabled,
        kOnDisabled,
        kOffFocused,
        kOffFocusedHovered,
        kOffFocusedPressed,
        kOnFocused,
        kOnFocusedPressed,
    };
    // In the order of Face.
    static constexpr FaceKind kFaces[] = {
        {Tag("norm"), kOff, kOff},
        {Tag("roll"), kOffHovered, kOff},
        {Tag("push"), kOffPressed, kOffHovered},
        {Tag("nmon"), kOn, kOff},
        {Tag("phon"), kOnPressed, kOn},
        {Tag("gdof"), kOffDisabled, kOff},
        {Tag("gdon"), kOnDisabled, kOffDisabled, kOn},
        {Tag("nmfc"), kOff, kOff},
        {Tag("rlfc"), kOffHovered, kOffHovered, kOffFocused},
        {Tag("phfc"), kOffPressed, kOffPressed, kOffFocusedHovered},
        {Tag("nofc"), kOn, kOn, kOffFocused},
        {Tag("pofc"), kOnPressed, kOnPressed, kOnFocused},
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
    void OnDestroy();

    Word Handle(const Call& call);

private:
    static intptr_t HandleButton(ZelObject button, uint32_t code, intptr_t param, intptr_t group);

    Word Report(ZelObject button);
    void UncheckOthers(ZelObject button);
    void CheckDefault();
    bool CheckByName(const char* name);
    bool MoveByKey(const KeyRecord& key);
};
