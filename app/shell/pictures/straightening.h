// Turns a picture by a small angle inside its own rectangle, and the lines by which the user judges that.
#pragma once

#include "imaging/imaging.h"
#include "outside/zelbase/zelbase.h"

#include <span>

constexpr int kLargestStraightenAngle = 100; // tenths of a degree, either way

// Scales, then turns anticlockwise on the screen, then moves. Quarter turns are exact.
TransformMatrix MakeTransform(double scaleX, double scaleY, double degrees, double dx, double dy);
// First `a`, then `b`.
TransformMatrix MatrixMultiply(const TransformMatrix& a, const TransformMatrix& b);

// The lowest layer, scaled and turned clockwise about its middle, in a picture of the scaled size. The
// corners that it no longer covers are see-through. `angle` is in tenths of a degree. Null when it fails.
ObjectRef StraightenPicture(ZelObject picture, double scale, int angle);
// One layer, black where the picture shows nothing. Null when it fails.
ObjectRef FlattenOnBlack(ZelObject picture);

// A crop frame of a picture that had no black edge inside `clean`, and was turned by some angles then, when
// it is turned by others in their place. It is pulled in about its middle, as little as keeps the black
// corners out. One that held a black edge before is meant to, and stays.
RECT CropAfterTurns(const RECT& crop, SIZE picture, const RECT& clean, std::span<const int> before,
                    std::span<const int> after);

// Covers the picture with a layer of copies of the tile, whose white is see-through. Bears a null tile.
void AddReferenceLines(ZelObject picture, ZelObject tile);
