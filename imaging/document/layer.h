// Private: a layer: a raster placed in a picture, with its masks, its floating layer and its reduced copies.
//
// The fields can be written directly by code of the engine that wants no notice to be sent; SetProperty sends
// one.
#pragma once

#include "imaging/document/data_layer.h"

#include <array>
#include <optional>

// How the values of pixels are to be understood.
enum class PaletteKind { TrueColor, Grey, Indexed, Other };

// Notices that go from layers to their picture and on to its views. The ids of layer and view properties are
// codes too, sent before the new value is stored.
enum NoticeCode : int32_t {
    kNoticePixels = 1001,     // const RECT* in picture coordinates
    kNoticeVisibility = 1002, // the same
    kNoticeStack = 1003,      // the same
    kNoticeQuality = 1006,
};

// All 256 colours. Those that the block of a palette does not hold are black.
using PaletteCopy = std::shared_ptr<const LayerPalette>;
PaletteCopy ReadPalette(HANDLE block); // null for null
// A handle that a layer or picture takes. Raises kImagingMemory.
HeapBlock MakePaletteBlock(const LayerPalette& palette);

constexpr int32_t kLayerSideLimit = 60000;
constexpr uint32_t kLayerAreaLimit = 3600000000u;

class CLayer : public CObjectOf<ZelLayer> {
public:
    explicit CLayer(const RECT& rect, bool isBitmap = false);
    ~CLayer() override;

    // Null without an error for an inverted rectangle; raises kImagingArgument when it is too large.
    static Owned<CLayer> Make(const RECT& rect, bool isBitmap = false);

    // Format, size, place, palette, text and bag, and the pixels when asked for. No masks and no floating
    // layer.
    Owned<CLayer> Clone(bool withPixels) const;

    // ---- Pixels. Rectangles are in layer coordinates (layer_pixels.cpp)

    // Null until something needs it.
    CDataLayer* Data() const { return data_; }
    CDataLayer& EnsureData(); // raises kImagingMemory

    // Whether something was written everywhere. Nothing is drawn where it was not.
    bool IsWhole() const { return data_ && data_->IsWhole(); }

    // Shares the pixels of another layer, or has none with null.
    void UseData(CDataLayer* data);

    // The first block of a layer may set the size of all. Raises kImagingArgument when the block does not
    // fit. Gives back the block that was there.
    Owned<CBlock> InsertBlock(Owned<CBlock>&& block);

    // The same for a block that is locked once: unlocks it and tells the picture.
    void AddBlock(Owned<CBlock> block);

    // The buffer is for the top left pixel of the rectangle and stays as it is where nothing was written yet.
    void ReadPixels(void* buffer, const RECT& part, ptrdiff_t step);
    void ReadStoredPixels(void* buffer, const RECT& part, ptrdiff_t step) const; // even behind an outline
    // Both raise kImagingNotMade. The value is 0x00BBGGRR.
    void WritePixels(const void* buffer, const RECT& part, ptrdiff_t step);
    void FillPixels(const RECT& part, uint32_t value);

    // Blocks with pixel memory in a rectangle of the picture, for the masks too. `byte` as in CDataLayer.
    bool EnsureBlocks(const RECT& pictureRect, int32_t byte);

    LockedBlock LockAt(int32_t x, int32_t y) const;

    // ---- Place and notices

    // The layer side of a notice: reduced copies learn of it, then the picture.
    void Notify(int32_t code, const void* data);

    // Leaves the stack that it is in, if any, and belongs to a picture. Its mask and its floating layer
    // follow.
    void SetPicture(ZelPicture* newPicture);
    void ForgetPicture();

    // The masks move along. Changes the grid when the size changes.
    void SetRect(const RECT& newRect);

    RECT ToPicture(const RECT& part) const { return Moved(part, rect.left, rect.top); }
    RECT ToLayer(const RECT& pictureRect) const { return Moved(pictureRect, -rect.left, -rect.top); }
    // What may look different with the layer: its floating layer and its extra mask may reach beyond it.
    RECT ShownArea() const;
    RECT Bounds() const { return {0, 0, WidthOf(rect), HeightOf(rect)}; }

    CLayer* Mask() const { return Find<CLayer>(mask); }
    CLayer* ExtraMask() const { return Find<CLayer>(extraMask); }
    CLayer* Floating() const { return Find<CLayer>(floating); }
    PaletteCopy Palette() const;
    PaletteKind KindOfPalette() const;

    // Its own shape, or its mask's, is an outline.
    bool IsVectorMasked() const;

    // ---- Fields; the handles are 0 for none

    RECT rect; // in picture coordinates
    ZelPicture* picture = nullptr;
    ZelLayer* mask = nullptr;      // owned
    ZelLayer* extraMask = nullptr; // owned; the tag is kObjectExternLayer while there is one
    ZelLayer* floating = nullptr;  // owned
    HANDLE palette = nullptr;      // block of a LayerPalette, owned
    int32_t isVisible = 1;
    int32_t position = 0;
    int32_t callerWord = 0, mergeMark = 0, coverageLock = 0;
    uint8_t opacity = 255;
    int32_t bitsPerPixel = kPixel24;
    int32_t blockWidth = 256, blockHeight = 256;
    int32_t contentKind = kContentRaster;
    const bool isBitmap;

    // Level k at k - 1 (zoom_levels.h).
    std::array<ZelLayer*, 10> levels{};

    // What the effect made, and the zoom at which it is to be drawn (layer_drawing.h).
    const LayerEffect* effect = nullptr;
    ZelLayer* effectLayer = nullptr; // owned
    ZoomFactor effectZoom{1, 1};

    // The shape of a layer of kind kContentOutline and its runs (masks.h).
    std::optional<TransformMatrix> outline;
    ZelRunMask* runMask = nullptr; // owned

protected:
    int32_t SetField(int32_t id, const void* buffer, int32_t size) override;
    int32_t GetField(int32_t id, void* buffer, int32_t size) override;

private:
    GridShape Shape() const;
    void SetText(const TextLayerRecord* record);
    void RebuildGrid();
    template <class Write>
    void ChangePixels(const RECT& part, Write write);

    CDataLayer* data_ = nullptr;
    std::optional<TextLayerRecord> text_; // with a text block of its own
};

// A copy of a block of the default heap; null for null and when memory runs out.
HANDLE CopyHeapBlock(HANDLE block);
