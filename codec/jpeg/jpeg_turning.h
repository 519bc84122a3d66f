// Private: turning and mirroring of pictures: what each transform does, to sizes, to plain pixels, and to the
// coefficients of a JPEG file, which lose nothing by it.
#pragma once

#include "codec/io/jpeg_library.h"
#include "codec/metadata/exif_thumbnail.h"

// A transform is an exchange of rows and columns and then mirrors.
struct Turn {
    bool exchange, mirrorX, mirrorY;

    static Turn Of(int32_t transform) {
        constexpr Turn kTurns[] = {{false, false, false}, {false, true, false}, {false, false, true},
                                   {true, false, false},  {true, true, true},   {true, true, false},
                                   {false, true, true},   {true, false, true}};
        return kTurns[transform];
    }
    bool IsNothing() const { return !exchange && !mirrorX && !mirrorY; }
};

struct TurnedSize {
    uint32_t width, height; // 0 when no whole block is left
    bool trimmed;
};

// Only whole blocks can be mirrored: what is left over at the edge is cut off.
TurnedSize SizeAfter(const jpeg_decompress_struct& source, const Turn& turn);

// False when it has no pixels to turn.
bool TurnThumbnail(Thumbnail& thumbnail, const Turn& turn);

// The coefficients of the turned picture, and in `target` all that describes it. False when the source can't
// be decoded. The arrays live as long as the source.
bool TurnCoefficients(JpegDecoder& source, const Turn& turn, JpegEncoder& target, jvirt_barray_ptr*& arrays);

// The same with pixels, for pictures whose edges fill no block. They are in the file's own colours, packed,
// and will be encoded with its own tables, so that little is lost. The source is read to its end marker.
bool TurnPixels(JpegDecoder& source, const Turn& turn, JpegEncoder& target, std::vector<uint8_t>& pixels);
