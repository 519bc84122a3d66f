// Private: clears what remembers an element that goes.
#pragma once

#include "skin/engine/engine.h"

void ForgetDestroyed(ZelObject element);
