// Private: the cell, a row of a list. It selects itself when it is pressed; its owner unselects it.
#pragma once

#include "skin/controls/faces.h"

struct Cell : FaceControl<Cell, kClassCell> {
    static constexpr FaceKind kFaces[] = {
        {Tag("norm"), 0, 0}, {Tag("roll"), 1, 0}, {Tag("push"), 2, 1}, {Tag("disa"), 3, 0},
        {Tag("nmfc"), 0, 0}, {Tag("rlfc"), 1, 1}, {Tag("phfc"), 2, 2},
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
