// Private: the check box. Space and Enter turn it when they go down.
#pragma once

#include "skin/controls/press.h"

struct CheckBox : PressControl<CheckBox, kClassCheckBox> {
    // The last numbers of an entry are positions in this table, counted from 0: "uphf", itself at
    // 10, names 2, "upsh", and 9, "urlf". An entry put in the middle shifts those behind it, so
    // their numbers must move too.
    static constexpr FaceKind kFaces[] = {
        {Tag("unor"), 0, 0},     {Tag("urol"), 1, 0},     {Tag("upsh"), 2, 1},    {Tag("ugrd"), 3, 0},
        {Tag("cnor"), 4, 0},     {Tag("crol"), 5, 4},     {Tag("cpsh"), 6, 5},    {Tag("cgrd"), 7, 4},
        {Tag("unrf"), 0, 0},     {Tag("urlf"), 1, 1, 8},  {Tag("uphf"), 2, 2, 9}, {Tag("cnrf"), 4, 4},
        {Tag("crlf"), 5, 5, 11}, {Tag("cphf"), 6, 6, 12},
    };
    static constexpr uint32_t kStateBits = kStateFocus | kStateHovered | kStatePressed | kStateOwnLayout;

    int32_t checked = 0;

    int ChooseFace(uint32_t state) const;
    Word Handle(const Call& call);

private:
    Word TakeKey(const Call& call);
};
