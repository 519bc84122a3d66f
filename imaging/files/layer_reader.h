// Private: layers out of picture files.
#pragma once

#include "imaging/document/layer.h"
#include "imaging/files/picture_files.h"

#include <deque>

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

// Rows as the layer of a file would have them, for who needs only a few at a time. They are asked for in the
// order in which the file has them.
class PassingRows {
public:
    explicit PassingRows(const FileLayer& source);
    ~PassingRows();

    const uint8_t* Row(int32_t y) { return Find(y).pixels.data(); }
    const uint8_t* AlphaRow(int32_t y) { return Find(y).alpha.data(); }
    // From now on only rows beyond those that were asked for are needed, and the last two of these.
    void MoveOn();

private:
    struct StoredRow {
        std::vector<uint8_t> pixels, alpha;
    };

    const StoredRow& Find(int32_t y);
    void Read();

    const FileLayer& source_;
    const std::unique_ptr<class RowReader> reader_;
    std::vector<uint8_t> converted_;
    std::deque<StoredRow> rows_;
    int32_t first_, end_;                // of the rows that are there
    int32_t firstAsked_, lastAsked_ = 0; // since the last call of MoveOn
};

// These raise the import's codes.
Owned<CLayer> ReadLayer(const FileLayer& source);

// The same at another size.
Owned<CLayer> ResizeLayer(Owned<CLayer> whole, SIZE size, bool hasPalette);
Owned<CLayer> ReadSizedLayer(const FileLayer& source, SIZE size, bool keepsAspect);

// The largest size inside the box with the proportions of a picture, at least 1 x 1.
SIZE FitInto(SIZE box, int32_t width, int32_t height);
