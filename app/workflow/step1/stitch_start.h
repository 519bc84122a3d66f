// From chosen pictures to the next page: the panorama at once, or the album in which they are put in order.
#pragma once

#include "app/shell/frame/panorama.h"
#include "app/workflow/thumbnails/picture_entry.h"

// What an album page is, besides a page.
class PictureReceiver {
public:
    // The panorama's stitch has loaded the pictures. They come as they are seen: from the left, and from the
    // top. Rows and columns count for a grid only.
    virtual void TakePictures(std::vector<ChosenPicture> pictures, int32_t rows, int32_t columns) = 0;

protected:
    ~PictureReceiver() = default;
};

// 4, 6, 8, 9, 12 or 16.
bool IsValidTileCount(int32_t count);

// Tells the user when there are too few pictures for the mode, or a wrong number.
bool CheckPictureCount(StitchMode mode, int32_t count);

// After a failure the user has been told, and the page is still the same.
void StartStitch(Panorama& panorama, std::vector<ChosenPicture> pictures, StitchMode mode);
