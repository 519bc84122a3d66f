// Private: the tip of the element under the mouse, one for the whole process.
#pragma once

#include "skin/engine/engine.h"

// The mouse has moved over a tree to this point of the surface.
void CheckTooltip(ZelObject rootElement, const POINT& point);
// The mouse has left: the element lets go of its tip.
void DropTooltip();
// A press hides the tip until the mouse goes to another element.
void HideTooltip();

// Waits for the tip of an element and for its end. An element keeps one while its tip is handled.
struct TimerClient : ZelClass<TimerClient, kClassTimerClient> {
    void OnCreate();
    void OnDestroy();
    Word Handle(const Call& call);
};
