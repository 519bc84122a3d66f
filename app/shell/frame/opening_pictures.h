// The menu's way to the result page, for every page that offers it.
#pragma once

#include <string>
#include <vector>

class Panorama;

// Asks for a picture file and shows it as if it had been stitched.
void OpenPictureAsResult(Panorama& panorama);

// Names those that are gone, or says that their disk doesn't answer.
bool CheckPicturesExist(const std::vector<std::u16string>& paths);

// For the menu's command about a file.
void WarnIfFileIsGone(const std::u16string& path);
