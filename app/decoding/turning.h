// Quarter turns and mirrorings of pixels, as the orientation tag of a photograph asks for them.
#pragma once

#include "imaging/imaging.h"

constexpr PictureProperty<uint16_t> kItemOrientation{kItemTagsPicture + 10};

// How the stored rows and columns become those of the turned picture.
struct PixelTurn {
    bool fromRight = false, fromBottom = false; // where the turned picture's top left corner is stored
    bool liesOnSide = false;                    // its rows are stored as columns

    // 1 to 8, as EXIF counts them; anything else turns nothing.
    static PixelTurn OfOrientation(uint32_t orientation);
    static PixelTurn OfDocument(ZelPicture* document);
    // Anticlockwise, in degrees; only multiples of 90 turn anything.
    static PixelTurn OfAngle(int32_t angle);

    bool operator==(const PixelTurn&) const = default;
    bool IsNothing() const { return *this == PixelTurn{}; }
    PixelTurn Then(const PixelTurn& next) const;
    JpegTransform AsJpegTransform() const;

    SIZE SizeAfter(SIZE stored) const { return liesOnSide ? SIZE{stored.cy, stored.cx} : stored; }
    // Where a part of a picture comes to lie.
    RECT RectAfter(RECT part, SIZE stored) const;
};

// Rows in memory, from the top; the stride may be negative.
struct PixelArea {
    uint8_t* top;
    ptrdiff_t stride;
};

// Pixels have 1, 2, 3, 4 or 6 bytes.
void CopyTurned(PixelArea stored, SIZE storedSize, int32_t pixelBytes, const PixelTurn& turn,
                PixelArea target);
