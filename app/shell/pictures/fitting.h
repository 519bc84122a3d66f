// Sizes and rectangles fitted into others.
#pragma once

#include "platform/types.h"

// Scales the size, up or down, until it just fits, and returns the factor. Sides are rounded. 0, and nothing
// changes, when a side is 0.
double FitSizeInto(SIZE& size, SIZE box);

// The same with sides that are rounded down, but at least 1. 0 x 0 when any side is not above 0.
SIZE FitSizeWithin(SIZE box, SIZE size);

// A rectangle of a picture, on the same picture at another size. What touched an edge still does. With
// `bySize` its size does not depend on where it lies. Empty when it was, or when the source has no width.
RECT ScaleRectToSize(SIZE source, const RECT& rect, SIZE target, bool bySize);

// Shifts the rectangle into the bounds and cuts off what still sticks out.
void ClampRectInto(RECT& rect, const RECT& bounds);
