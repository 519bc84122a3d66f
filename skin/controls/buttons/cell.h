// Private: the cell, a row of a list. It selects itself when it is pressed; its owner unselects it.
#pragma once

#include "skin/controls/controls.h"
#include "skin/controls/faces/faces.h"

struct Cell : FaceControl<Cell, kClassCell> {
    enum Face {
        kNormal,
        kHovered,
        kSelected,
        kDisabled,
        kFocused,
        kFocusedHovered,
        kFocusedSelected,
    };
    // In the order of Face.
    static constexpr FaceKind kFaces[] = {
        {Tag("norm"), kNormal, kNormal},     {Tag("roll"), kHovered, kNormal},
        {Tag("push"), kSelected, kHovered},  {Tag("disa"), kDisabled, kNormal},
        {Tag("nmfc"), kNormal, kNormal},     {Tag("rlfc"), kHovered, kHovered},
        {Tag("phfc"), kSelected, kSelected},
    };
    static constexpr uint32_t kStateBits = kStateFocus | kStateHovered | kStatePressed;

    uint8_t kind = 0; // which template of its owner it is a copy of
    bool isSelected = false;
    bool wasDoubleClicked = false;

    int ChooseFace(uint32_t state) const;
    Word Handle(const Call& call);

private:
    Word TakeInput(const Call& call);
    Word Press(const Call& call);
    Word Release(const Call& call);
};
