// Private: a container in which everything keeps the size and the place that the layout file gives it.
#pragma once

#include "skin/controls/plus/window_parts.h"

struct FitContainer : ZelClass<FitContainer, kClassFitContainer, kClassContainer> {
    Word Handle(const Call& call);

private:
    void Freeze();
};
