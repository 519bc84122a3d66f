// Private: the look of an element in one state: canvases on top of each other, and where they lie.
#pragma once

#include "skin/engine/messages.h"

#include <vector>

struct ImageSet : ZelClass<ImageSet, kClassImageSet> {
    std::vector<OwnObject> canvases; // bottom first
    RECT insets = {};
    POINT position = {};
    SIZE size = {};
    bool isActive = true;
    bool hasRoom = true;       // something of it shows
    ZelObject owner = nullptr; // the element

    Word Handle(const Call& call);
    void OnCopy(ZelObject source);

private:
    int32_t Measure(intptr_t width, SIZE* out) const;
    void SetSize(SIZE newSize);
    void Show(const RECT& clip);
    ptrdiff_t Add(ZelObject canvas, Word where); // kFirstChild, kLastChild, or before a canvas
    bool Remove(ZelObject canvas);
    bool GetEffectiveInsets(RECT* out) const;
    Word ForwardText(const Call& call) const;
};
