// Private: all elements without a parent, so that a change of the resources reaches every tree.
#pragma once

#include "skin/engine/engine.h"

#include <functional>

// Any thread may call.
void EnterRegistry(ZelObject element);
void LeaveRegistry(ZelObject element);

// None of them can go while the walk runs.
void ForEachTopElement(const std::function<void(ZelObject)>& visit);
