// Private: the check box. Space and Enter turn it when they go down.
#pragma once

#include "skin/controls/press.h"

struct CheckBox : PressControl<CheckBox, kClassCheckBox> {
    enum Face {
        kOff,
        kOffHovered,
        kOffPressed,
        kOffDisabled,
        kOn,
        kOnHovered,
        kOnPressed,
        kOnDisabled,
        kOffFocused,
        kOffFocusedHovered,
        kOffFocusedPressed,
        kOnFocused,
        kOnFocusedHovered,
        kOnFocusedPressed,
    };
    // In the order of Face.
    static constexpr FaceKind kFaces[] = {
        {Tag("unor"), kOff, kOff},
        {Tag("urol"), kOffHovered, kOff},
        {Tag("upsh"), kOffPressed, kOffHovered},
        {Tag("ugrd"), kOffDisabled, kOff},
        {Tag("cnor"), kOn, kOff},
        {Tag("crol"), kOnHovered, kOn},
        {Tag("cpsh"), kOnPressed, kOnHovered},
        {Tag("cgrd"), kOnDisabled, kOn},
        {Tag("unrf"), kOff, kOff},
        {Tag("urlf"), kOffHovered, kOffHovered, kOffFocused},
        {Tag("uphf"), kOffPressed, kOffPressed, kOffFocusedHovered},
        {Tag("cnrf"), kOn, kOn},
        {Tag("crlf"), kOnHovered, kOnHovered, kOnFocused},
        {Tag("cphf"), kOnPressed, kOnPressed, kOnFocusedHovered},
    };
    static constexpr uint32_t kStateBits = kStateFocus | kStateHovered | kStatePressed | kStateOwnLayout;

    int32_t checked = 0;

    int ChooseFace(uint32_t state) const;
    Word Handle(const Call& call);

private:
    Word TakeKey(const Call& call);
};
