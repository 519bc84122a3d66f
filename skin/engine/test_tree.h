// For tests: trees of elements without a window.
#pragma once

#include "skin/engine/base/node.h"
#include "skin/engine/containers/container.h"
#include "skin/engine/elements/element.h"

#include <gtest/gtest.h>

class EngineTest : public testing::Test {
protected:
    EngineTest() { Zel0InitEngine(); }
    ~EngineTest() override {
        // The slots are emptied while the engine is still up, so that no value set by one test
        // reaches the next.
        for (int slot = 0; slot < 7; slot++)
            Zel0SetGValue(slot, nullptr);
        Zel0UninitEngine();
    }
};

// Adds a new object to a container, which owns it, and answers it.
inline ZelObject Add(ZelObject parent, uint32_t type, const char* name = "") {
    // This reference ends with the function. The answered pointer is borrowed and stays valid only
    // while the parent holds the child.
    ObjectRef child = ObjectRef::New(type);
    Send(child, kNodeSetName, 0, name);
    Send(child, kElementMove, parent, kLastChild);
    return child;
}

struct Rule {
    uint8_t mode;
    int spec;
    int minimum = 0;
};

// Writes the sizing straight into the element's fields without sending a message, so call it
// before LayOut.
inline ZelObject AddElement(ZelObject parent, Rule width, Rule height, const char* name = "") {
    ZelObject child = Add(parent, kClassElement, name);
    Element* element = Element::Of(child);
    element->widthMode = width.mode;
    element->heightMode = height.mode;
    element->spec = {width.spec, height.spec};
    element->minimum = {width.minimum, height.minimum};
    return child;
}

// Gives a tree its size and lays it out as a window would.
inline void LayOut(ZelObject tree, int width, int height) {
    SIZE size = {width, height};
    // The size has to be there before the redraw, which lays out within it.
    Send(tree, kSetSize, 0, &size);
    Send(tree, kElementRedraw);
}

// Right and bottom are exclusive: a size of 30 by 40 at (10, 20) gives {10, 20, 40, 60}.
inline RECT PlaceOf(ZelObject element) {
    POINT at = {};
    Send(element, kGetPosition, 0, &at);
    SIZE size = SizeOf(element);
    return {at.x, at.y, at.x + size.cx, at.y + size.cy};
}

// Lets EXPECT_EQ compare rectangles; the operator below prints them when they differ.
inline bool operator==(const RECT& a, const RECT& b) {
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

inline std::ostream& operator<<(std::ostream& out, const RECT& r) {
    return out << "{" << r.left << ", " << r.top << ", " << r.right << ", " << r.bottom << "}";
}
