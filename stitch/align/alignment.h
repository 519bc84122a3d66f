// Private: registration: from loaded pictures to a transform for every pair of neighbours, from the coarsest
// level to the finest.
#pragma once

#include "stitch/session/session.h"

// The first half of a stitch, with its own run of 0 to 100. Afterwards every link holds points, a transform
// and overlaps, the session a focal length, every picture its exposure tables.
void AlignPictures(StitchSession& session);

// Finds the focal length again from the points that the links hold, in pixels of the level, unless it is
// known.
void EstimateFocalLength(StitchSession& session, int level);

// Fits the transform of every link again to its points, in pixels of the level.
void FitLinkTransforms(StitchSession& session, int level);

// Moves a point of this picture to where the neighbour's point is found again within the radius, both in
// full-size pixels. The point stays when nothing matches.
void AutoMatchPoint(StitchSession& session, const GridPair& pair, int radius, const POINT& inNeighbour,
                    POINT& inPicture);
