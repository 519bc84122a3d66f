// Private: reads a picture between its pixels.
#pragma once

#include "stitch/session/picture.h"

// A picture with its tone tables applied, ready to be read at any point.
class Sampler {
public:
    Sampler(const CImage& source, const uint8_t (&tables)[3][256]);

    // Writes the pixels whose points (x, y) the picture holds, and marks them in the mask's row. The others
    // stay as they are.
    void ReadRow(const double* x, const double* y, int count, uint8_t* pixels, uint8_t* bits) const;

private:
    CImage picture_; // of 32 bits a pixel
};
