// Private: layers out of picture files.
#pragma once

#include "imaging/document/layer.h"
#include "imaging/files/picture_files.h"

// The pixels that a layer gets.
struct LayerFormat {
    int32_t bitsPerPixel;
    std::optional<LayerPalette> palette; // kept from the file

    // A layer or picture may come with a palette of its own.
    void TakePaletteOf(const RowFormat& rows);
};

// Nothing when the caller takes no format that suits the file. `accepted` has the kImport flags.
std::optional<LayerFormat> ChooseLayerFormat(const ImageInfo& info, int32_t accepted);

struct FileLayer {
    ZelIOImage* image; // started
    const ImageInfo& info;
    const RowFormat& rows;
    const LayerFormat& format;
    FileProgress progress;
    bool hasLayerInfo = false; // items of this one layer
    bool wantsBitmap = false;  // a layer of a single block when possible
};

// These raise the import's codes.
Owned<CLayer> ReadLayer(const FileLayer& source);

// The same at another size.
Owned<CLayer> ReadSizedLayer(const FileLayer& source, SIZE size, bool keepsAspect);

// The largest size inside the box with the proportions of a picture, at least 1 x 1.
SIZE FitInto(SIZE box, int32_t width, int32_t height);
