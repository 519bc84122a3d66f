// Private: a text that the skin draws, with a window without size that holds the focus of the keyboard for
// it. It is the line of a combo box in which nothing can be typed.
#pragma once

#include "skin/controls/faces/faces.h"
#include "skin/controls/plus/fields/native_parts.h"

struct TextField : FaceControl<TextField, kClassTextField> {
    static constexpr FaceKind kFaces[] = {{Tag("norm"), 0, 0}, {Tag("nmfc"), 1, 0}, {Tag("disa"), 2, 0}};
    static constexpr uint32_t kStateBits = 0;
    static constexpr const WCHAR* kWindowClass = u"ComboTxtFocusWnd";

    void OnCopy(ZelObject source);
    void OnDestroy();
    int ChooseFace(uint32_t state) const;
    Word Handle(const Call& call);

private:
    void MakeWindow();
    void FollowSurface();
    Word TakePress(const Call& call);

    OwnWindow window_;
};
