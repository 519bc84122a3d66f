// How much larger than designed the interface is drawn. Layouts are scaled as they are read; the sizes that
// the code itself gives to elements, or tests the pointer with, go through Scaled, once.
#pragma once

#include "platform/types.h"

double DisplayScale();
int Scaled(int pixels);
inline SIZE Scaled(SIZE size) {
    return {Scaled(size.cx), Scaled(size.cy)};
}

// The desktop's scale, but at least 1, and lowered until `designed` fits into `room`.
double FittingScale(double desktopScale, SIZE designed, SIZE room);
// Before the first layout is read.
void SetDisplayScale(double scale);
