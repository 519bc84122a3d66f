// Private: the warped pictures that a composition keeps, put to use again when a seam is led elsewhere.
#pragma once

#include "stitch/session/layer.h"
#include "stitch/session/session.h"

// The rows that lie in a part of the canvas, of a tile at its place.
Layer LoadTile(StitchSession& session, const ParkedPicture& parked, const RECT& place, const RECT& part);

// Where the two sides of a seam of a tile grid meet: a picture and its right neighbour, or all rows up to the
// one that it begins and the next one.
RECT OverlapInGrid(StitchSession& session, GridCell cell, bool toRight);

// The seam there.
KeptSeam& SeamInGrid(StitchSession& session, GridCell cell, bool toRight);

// Joins the pictures of a tile grid again where a seam was led elsewhere, and puts that into the finished
// picture. Only what lies around the moved piece changes. A failure leaves the picture as it was.
void RejoinTiles(StitchSession& session, GridCell cell, bool toRight, const SeamTrace& before,
                 CImage& picture);
