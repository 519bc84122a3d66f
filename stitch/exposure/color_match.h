// Private: fits the colours of a new picture to the canvas that it joins.
#pragma once

#include "stitch/session/layer.h"

// Compares both over a region of the canvas and maps every covered pixel of the picture.
void MatchColours(const Layer& canvas, const RECT& overlap, Layer& picture);
