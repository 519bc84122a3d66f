// For tests: what journeys do and look at on the pages that put the pictures in order.
#pragma once

#include "app/journeys/harness/steps.h"

// From the splash or the first page: chooses the series of that picture and an arrangement ("rado_hori" and
// so on), and waits for its page.
void OpenAlbum(const std::string& picture, const char* arrangement);

// On the screen: the pictures in sight, or the free places of a grid, line by line.
std::vector<RECT> AlbumPlaces(const char* album = "albumtable");
// The names of their files as their tips tell them, without the ending; empty for a free place.
std::vector<std::string> AlbumNames(const char* album = "albumtable");
// Until the album shows those, and the stitch holds the same pictures in the same arrangement.
void WaitForOrder(const std::vector<std::string>& names);
// The name of the picture with the light frame.
std::string CurrentInAlbum(const char* album = "albumtable");

// From the result page, without saving.
void GoBackToAlbum();
