// Private: the push button, and the thumb of a scroll bar, which derives from it.
#pragma once

#include "skin/controls/press.h"

struct Button : PressControl<Button, kClassButton> {
    static constexpr FaceKind kFaces[] = {
        {Tag("norm"), 0, 0}, {Tag("roll"), 1, 0},    {Tag("push"), 2, 1},
        {Tag("puot"), 3, 0}, {Tag("disa"), 4, 0},    {Tag("nmfc"), 0, 0},
        {Tag("rlfc"), 1, 1}, {Tag("phfc"), 2, 2, 6}, {Tag("ptfc"), 3, 3, 5},
    };
    static constexpr uint32_t kStateBits = kStateFocus | kStateHovered | kStatePressed;

    int ChooseFace(uint32_t state) const;
    Word Handle(const Call& call);

private:
    Word TakeKey(const Call& call);
};

struct Thumb : ZelClass<Thumb, kClassThumb, kClassButton> {
    // How far the pointer may stray from the scroll bar before the thumb snaps back.
    int32_t horizontalSnap = 32;
    int32_t verticalSnap = 32;
    int32_t direction = 0;

    Word Handle(const Call& call);

private:
    Word Drag();
};
