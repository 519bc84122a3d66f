/*
 * Both functions have empty bodies, so calling them changes nothing.
 */
#include "imaging/zoom_levels.h"

void DropZoomLevels(CLayer&) {}

void MarkZoomLevelsPending(CLayer&, const RECT&) {}
