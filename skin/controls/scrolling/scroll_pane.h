// Private: lets a part of a layout scroll. The frame is moved by its insets; which bars it needs is found by
// laying it out with and without them.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

#include <vector>

struct ScrollPane : ZelClass<ScrollPane, kClassScrollPane, kClassContainer> {
    ScrollPolicy horizontalPolicy = ScrollPolicy::kWhenNeeded;
    ScrollPolicy verticalPolicy = ScrollPolicy::kWhenNeeded;
    ObjectRef content; // scrolls by itself; else the frame does
    ObjectRef ownLink; // of the program
    ObjectRef builtLink;
    ObjectRef frame;
    SIZE barThickness =
        {}; // what the vertical bar takes from the width, and the horizontal one from the height
    POINT position = {};
    bool isMeasuring = false;

    ScrollPane() = default;
    ScrollPane(const ScrollPane& other)
        : ZelClass(other), horizontalPolicy(other.horizontalPolicy), verticalPolicy(other.verticalPolicy) {}
    void OnCopy(ZelObject) { Build(); }
    void OnDestroy();

    Word Handle(const Call& call);

private:
    // The bars, and how large the frame and what lies in it are with them.
    struct Fit {
        int32_t bars;
        SIZE frame, content;
    };

    ScrollPolicy& PolicyOf(bool isHorizontal) { return isHorizontal ? horizontalPolicy : verticalPolicy; }
    ZelObject Link() const { return ownLink ? ownLink : builtLink; }
    void SetContent(ZelObject wanted);
    void SetLink(ZelObject wanted);
    void Build();
    void ConnectBars();
    void MeasureBars();
    int32_t ByPolicy(int32_t bars) const;
    bool GetFrameSizes(intptr_t count, FrameSize* sizes);
    Fit ChooseBars();
    void Apply(const Fit& fit, POINT* wanted);
    void ScrollTo(POINT* wanted);
    void UpdateBars();
};
