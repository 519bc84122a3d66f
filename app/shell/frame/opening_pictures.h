// The menu's way to the result page, for every page that offers it.
#pragma once

#include <string>

class Panorama;

// Asks for a picture file and shows it as if it had been stitched.
void OpenPictureAsResult(Panorama& panorama);

// For the menu's command about a file.
void WarnIfFileIsGone(const std::u16string& path);
