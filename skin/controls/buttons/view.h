// Private: the plainest control, a picture that is grey while it is disabled.
#pragma once

#include "skin/controls/controls.h"
#include "skin/controls/faces/faces.h"

struct View : FaceControl<View, kClassView> {
    static constexpr FaceKind kFaces[] = {{Tag("norm"), 0, 0}, {Tag("disa"), 1, 0}};
    static constexpr uint32_t kStateBits = 0;

    void OnCreate() { Send(self, kElementSetTakesFocus, 0); }
    int ChooseFace(uint32_t) const { return Send(self, kElementIsEnabled) ? 0 : 1; }
    Word Handle(const Call& call) { return AnswerOrBase(call); }
};
