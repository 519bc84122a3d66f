// Private: the push button, and the thumb of a scroll bar, which derives from it.
#pragma once

#include "skin/controls/press.h"

struct Button : PressControl<Button, kClassButton> {
    enum Face {
        kNormal,
        kHovered,
        kPressed,
        kPressedOutside,
        kDisabled,
        kFocused,
        kFocusedHovered,
        kFocusedPressed,
        kFocusedPressedOutside,
    };
    // In the order of Face.
    static constexpr FaceKind kFaces[] = {
        {Tag("norm"), kNormal, kNormal},
        {Tag("roll"), kHovered, kNormal},
        {Tag("push"), kPressed, kHovered},
        {Tag("puot"), kPressedOutside, kNormal},
        {Tag("disa"), kDisabled, kNormal},
        {Tag("nmfc"), kNormal, kNormal},
        {Tag("rlfc"), kHovered, kHovered},
        {Tag("phfc"), kPressed, kPressed, kFocusedHovered},
        {Tag("ptfc"), kPressedOutside, kPressedOutside, kFocused},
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
    void GiveUpDrag(); // the thumb goes back

    bool isHeld = false;
};
