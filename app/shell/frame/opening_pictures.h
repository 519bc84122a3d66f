// The menu's way to the result page, for every page that offers it.
#pragma once

class Panorama;

// Asks for a picture file and shows it as if it had been stitched.
void OpenPictureAsResult(Panorama& panorama);
