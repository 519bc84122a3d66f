// Private: joins a scroll pane with its two bars, the containers around them and the corner between them.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

struct ScrollLink : ZelClass<ScrollLink, kClassScrollLink> {
    struct Bar {
        ObjectRef bar, place;
    } horizontal, vertical;
    ObjectRef corner;
    ZelObject pane = nullptr; // which keeps the link

    ScrollLink() = default;
    ScrollLink(const ScrollLink& other) : ZelClass(other) {}
    void OnDestroy();

    Word Handle(const Call& call);

private:
    Bar& BarOf(bool isHorizontal) { return isHorizontal ? horizontal : vertical; }
    void SetBar(Bar& place, ZelObject bar);
    void Show(Bar& bar, bool on);
    static intptr_t HandleBar(ZelObject bar, uint32_t code, intptr_t param, intptr_t link);
};
