// What makes a movie a QuickTime VR 2 panorama: a scene of one node, a cylinder whose picture lies on its
// side in the frames of a video track.
#pragma once

#include "platform/formats/movies.h"

constexpr uint32_t kQtvrTileCount = 24;

// A tile is as wide as the panorama is high.
Movie BuildQtvrMovie(MovieTrack tiles);
