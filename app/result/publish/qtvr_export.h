// The panorama as a QuickTime VR movie. It is turned anticlockwise and cut into 24 tiles, one at a time on
// its way into the file; up to 23 columns at its left edge are left over.
#pragma once

#include "app/result/publish/export_progress.h"

// The picture has one layer of 24 bits. Tells the user of every failure but a cancel. True when the movie is
// written.
bool ExportQtvrMovie(ZelObject picture, const std::u16string& path);

// Its work.
void WriteQtvrMovie(ZelObject picture, const std::u16string& path, ExportProgress& progress);
