// For tests: the steps that many journeys begin with.
#pragma once

#include "app/journeys/harness/user.h"

// Opens the folders above it in the tree, clicks it, and waits until the first page shows it.
void ChooseFolder(const std::string& path);
void ClickChosenFolder();

// The cell with that file name under it, on the first page or in an album; waits until its picture is there
// or known to be unreadable.
ZelObject Thumbnail(const std::string& name);
void ClickThumbnail(const std::string& name);
// The names under the cells in view, line by line.
std::vector<std::string> ThumbnailNames(ZelObject album = nullptr);

// From the splash or the first page: chooses the folder and clicks one of its pictures, and so its series.
void ChooseSeries(const std::string& picture);
// The same, then Enter, and waits for the panorama.
void Stitch(const std::string& picture);
// Until it is under way, and can be stopped. On a slow disk, other work that opens the progress comes before.
void WaitForStitch();
// Until one of the two result pages shows.
void WaitForPanorama();
