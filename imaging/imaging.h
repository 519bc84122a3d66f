// Layered pictures: what the program shows, edits, prints and saves. A picture is a stack of layers, a layer
// a grid of pixel blocks, a view shows a picture in a window, actions are its undoable steps.
//
// Each kind of object has a type of its own, and null is none. A call bears objects that are null, freed or
// of another kind: it then does nothing and answers 0 or the code named here. An error pointer may be null
// and is written only on failure. No exception leaves a call. One object is used by one thread at a time.
//
// Rectangles leave right and bottom out. Layers of a picture are counted from 1, the lowest. Picture
// coordinates start at the picture's corner, layer coordinates at the layer's, view coordinates at the
// view's.
#pragma once

#include "codec/codec.h"
#include "codec/text_layer_record.h"
#include "outside/zelsys/zelsys.h"
#include "platform/drawing/text_drawing.h"
#include "platform/export.h"
#include "platform/types.h"

#include <array>

// ---- Objects. These types only tell the kinds apart; what lies at the address is the engine's.

struct ZelEngineObject {
    ZelEngineObject() = delete;
};
struct ZelLayer : ZelEngineObject {}; // masks and selections are layers of 8 bits
struct ZelPicture : ZelEngineObject {};
struct ZelView : ZelEngineObject {};
struct ZelAction : ZelEngineObject {};
struct ZelRunMask : ZelEngineObject {};
struct ZelPixelStore : ZelEngineObject {}; // the pixels of a layer, which others may share
struct DbgTimer;

// ---- Words

enum ImagingError : int32_t {
    kImagingFailed = -1, // also: nothing to undo, a position out of range
    kImagingRefused = -2,
    kImagingMemory = -10,
    kImagingLock = -11, // no such object
    kImagingFloat = -13,
    kImagingNotMade = -14, // a layer, block or buffer that the work needs
    kImagingHistory = -20,
    kImagingFile = -21, // the file cannot be read or written as a picture
    kImagingArgument = -22,
    kImagingCancelled = -30,
    kImagingOpen = -40, // the file cannot be opened or created
    kImagingWrite = -71,
    kImagingNoFormat = -85,
    kImagingPlugRefused = -87,
};

enum ObjectTypeIndex : int32_t { kTypeLayer = 0, kTypePicture = 1, kTypeView = 2, kTypeBlock = 3 };

// Bits per pixel. 24 is blue, green, red; 48 the same in 16-bit samples.
enum PixelFormat : int32_t {
    kPixel8 = 8, // a palette index, or grey without a palette
    kPixel16 = 16,
    kPixel24 = 24,
    kPixel32 = 32,
    kPixel48 = 48,
};

enum LayerContentKind : int32_t { kContentRaster = 0, kContentText = 2, kContentOutline = 3 };

// ---- Records

enum BlockKind : int32_t { kBlockTopDown = 1, kBlockBottomUp = 2 };

// A rectangle of pixels. The data is there while the block is locked.
struct BlockRecord {
    int32_t kind; // BlockKind; kinds up to 7 can be made and keep words of their own behind the record
    uint8_t* data;
    RECT rect; // in layer coordinates once the block is in a layer
    int32_t bitsPerPixel;
    int32_t stride; // bytes from row to row
};

// Of a layer or picture, in a block of the default heap. Up to 256 colours follow each other.
struct LayerPalette {
    int32_t count;
    PaletteColor colors[256];
};

struct ZoomFactor {
    int32_t numerator, denominator; // 2/1 shows twice the size
};

// x' = m[0] x + m[3] y + m[6], y' = m[1] x + m[4] y + m[7].
struct TransformMatrix {
    double m[9];
};

// Shows the result of a function in place of the layer's pixels. The function makes a new layer, or 0.
struct LayerEffect {
    void* context;
    int32_t visiblePartOnly; // the function gets the visible part at the view's zoom
    ZelLayer* (*apply)(ZelLayer* layer, void* context);
};

// One undoable step.
enum ActionOperation : int32_t { kActionDropped = 0, kActionUndo = 1, kActionRedo = 2 };

// 0 means done. On kActionDropped the engine holds the action no longer, and the call may destroy it.
using ActionCallback = int32_t (*)(ZelAction* action, intptr_t id, int32_t operation, void* user);

struct ActionDesc {
    intptr_t id;
    int32_t kind; // kActionKeepsModified: the step is no change of the picture
    ActionCallback callback;
    intptr_t data;
};
constexpr int32_t kActionKeepsModified = 2;

using ProgressFunction = void (*)(int32_t percent, void* user);
using CancelFunction = int32_t (*)(void* user); // nonzero cancels

enum ImportMode : int32_t {
    kImportLayers = 0,
    kImportFlattened = 1,
    kImportSized = 2, // from the embedded thumbnail when that is large enough
    kImportInformation = 3,
    kImportSizedOnly = 4, // as kImportSized, without metadata
    kImportThumbThreeQuarters = 5,
    kImportShifted = 6,
    kImportThumb72 = 7,
    kImportThumbAsStored = 8,
    kImportThumbAtLeast = 9,
};

// Layer formats that the caller takes, for ImportOptions::flags. It has to name one at the least, such as
// kImport24: a file becomes the nearest of them, and without any it can't be read.
constexpr int32_t kImportKeepPalette = 0x8;
constexpr int32_t kImport8 = 0x80;
constexpr int32_t kImport16 = 0x100;
constexpr int32_t kImport24 = 0x200;
constexpr int32_t kImport48 = 0x800;

struct ImportOptions {
    int32_t size; // 0: the last two words count as 0. A shorter record ends where the size says
    int32_t format;
    int32_t flags; // kImport24 and its like; never 0
    int32_t reserved;
    int32_t refuse;
    int32_t mode; // ImportMode
    int32_t width, height;
    int32_t keepAspect;
    int32_t progressStart, progressEnd;
    ProgressFunction progress;
    CancelFunction cancel;
    void* user;
    int32_t shift;  // kImportShifted: halvings of the size
    int32_t bitmap; // one 24-bit layer of a single block when possible
};

struct ExportOptions {
    int32_t size;
    int32_t format; // ImageFormatId; 0: by the ending of the file's name. Gets the one that was chosen
    int32_t word1, word2;
    int32_t progressStart, progressEnd;
    ProgressFunction progress;
    CancelFunction cancel;
    const void*
        formatOptions; // the format's SaveOptions record of codec.h; 0: made from the picture's properties
    void* user;
};

struct ColorProgress {
    int32_t start, end;
    void* user;
    ProgressFunction progress;
    CancelFunction cancel;
};

// Coverage of neighbouring pixels in one row. Between the first two runs of a row everything is covered.
struct MaskRun {
    int32_t x;
    int32_t count;
    uint8_t* coverage;
};

struct MaskLine {
    intptr_t reserved;
    MaskRun* begin;
    MaskRun* end;
    MaskRun* roomEnd;
};

// A bitmap that zelDib2Layer copies. Rows are padded to 4 bytes.
struct BitmapLayerRecord {
    int32_t left, top, width, height;
    int32_t reserved1[132];
    int32_t visible;
    int32_t reserved2;
    int32_t opacity;
    int32_t contentKind;
    int32_t bitsPerPixel;
    const void* rows;
};

// 0 makes the final result -1; the walk goes on.
using EnumPropertyCallback = int32_t (*)(ZelEngineObject* object, int32_t id, void* value, int32_t size,
                                         intptr_t extra, void* user);

// 0 ends the walk.
using EnumBlockCallback = int32_t (*)(BlockRecord* block, void* user);

// ---- Properties. An id is a number whose type says what kind of object has it and what it holds, which
// PropertyOf and SetPropertyOf of imaging/layers.h check. Ids that are not listed, and those marked "bag",
// are kept with the object as they are given.

template <class Object, class Value>
struct PropertyId {
    int32_t number;
    constexpr operator int32_t() const { return number; }
};
template <class Value = int32_t>
using LayerProperty = PropertyId<ZelLayer, Value>;
template <class Value = int32_t>
using PictureProperty = PropertyId<ZelPicture, Value>;
template <class Value = int32_t>
using ViewProperty = PropertyId<ZelView, Value>;

constexpr LayerProperty<std::array<char16_t, 260>> kLayerName{-101}; // bag: up to 260 units
constexpr LayerProperty<ZelPicture*> kLayerPicture{-102};
constexpr LayerProperty<> kLayerBlockCount{-103}; // only read
constexpr LayerProperty<RECT> kLayerRect{-104};   // in picture coordinates
constexpr LayerProperty<> kLayerPosition{-105};
// The engine only keeps these two and kLayerCoverageLock.
constexpr LayerProperty<> kLayerCallerWord{-106};
constexpr LayerProperty<> kLayerMergeMark{-107};
constexpr LayerProperty<> kLayerOpacity{-108};       // 0 to 255, read and written with 1, 2 or 4 bytes
constexpr LayerProperty<HANDLE> kLayerPalette{-109}; // of a LayerPalette block, which the layer then owns
constexpr LayerProperty<> kLayerVisible{-110};
constexpr LayerProperty<> kLayerContentKind{-111}; // LayerContentKind
constexpr LayerProperty<> kLayerBitsPerPixel{-112};
constexpr LayerProperty<> kLayerBlockWidth{-113};
constexpr LayerProperty<> kLayerBlockHeight{-114};
constexpr LayerProperty<> kLayerCoverageLock{-115};
constexpr LayerProperty<const LayerEffect*> kLayerEffect{-116}; // stays the caller's
// Reading gives a copy whose text block the caller frees.
constexpr LayerProperty<TextLayerRecord> kLayerTextRecord{-117};
constexpr LayerProperty<> kLayerBackColor{-118};
constexpr LayerProperty<> kLayerOverlay{-119};
constexpr LayerProperty<TransformMatrix> kLayerOutline{-120}; // only written
constexpr LayerProperty<> kLayerIsBitmap{-121};
constexpr LayerProperty<struct ZelObjectBody*> kLayerElement{-1100}; // the host's; copies drop it

constexpr PictureProperty<std::array<char16_t, 260>> kPicturePath{-201}; // bag
constexpr PictureProperty<> kPictureFormat{-202};
constexpr PictureProperty<> kPictureWidth{-203};
constexpr PictureProperty<> kPictureHeight{-204};
constexpr PictureProperty<> kPictureModified{-205};
constexpr PictureProperty<> kPictureLayerCount{-206}; // only read
constexpr PictureProperty<ZelLayer*> kPictureAuxiliaryLayer{-207};
constexpr PictureProperty<> kPictureBitsPerPixel{-208};
constexpr PictureProperty<> kPictureUndoCapacity{-209};
constexpr PictureProperty<HANDLE> kPicturePalette{-212}; // of a LayerPalette block; the picture keeps a copy
constexpr PictureProperty<> kPictureCurrentLayer{-214};
constexpr PictureProperty<> kPictureViewCount{-215};    // only read
constexpr PictureProperty<> kPictureBitmapLayout{-216}; // bag
constexpr PictureProperty<> kPictureCallerValue{-217};
constexpr PictureProperty<> kPictureRecordsUndo{-218}; // bag
constexpr PictureProperty<> kPictureShowsLevels{-219}; // 0: no reduced copies of layers are used
constexpr PictureProperty<ZelColorTransform> kPictureColorTransform{-220};
constexpr PictureProperty<> kPictureSmoothEffects{-221}; // bag; 1: a LayerEffect shows as smoothly as pixels

// What hosts keep with a picture about the way it is to be saved.
constexpr PictureProperty<> kSaveQuality{101};
constexpr PictureProperty<> kSaveCompression{103}; // also: whether rows are run-length coded
constexpr PictureProperty<> kSaveBits{104};
constexpr PictureProperty<> kSaveInterlaced{105};
constexpr PictureProperty<> kSavePaletteMethod{107};
constexpr PictureProperty<> kSaveDitherMethod{108};
constexpr PictureProperty<> kSaveOptionWord{113}; // goes into ExportOptions::word2
constexpr PictureProperty<std::array<char16_t, 260>> kSaveSourceFile{114};

constexpr ViewProperty<RECT> kViewRect{-301}; // in window coordinates
constexpr ViewProperty<ZoomFactor> kViewZoom{-302};
constexpr ViewProperty<POINT> kViewScroll{-303}; // in zoomed picture pixels
constexpr ViewProperty<ZelPicture*> kViewPicture{-305};
constexpr ViewProperty<HWND> kViewWindow{-306};
constexpr ViewProperty<BlockRecord*> kViewBackground{-308}; // which the view then owns
constexpr ViewProperty<> kViewTransparent{-309};
constexpr ViewProperty<> kViewGammaRed{-312}; // times 1000, shared by all views
constexpr ViewProperty<> kViewGammaGreen{-313};
constexpr ViewProperty<> kViewGammaBlue{-314};
constexpr ViewProperty<> kViewGammaOn{-315}; // bag
constexpr ViewProperty<> kViewColorManaged{-316};

// ---- Objects and properties (objects/)

EXPORTED_C int32_t zelCheckBaseObjectType(ZelEngineObject* object, int32_t typeIndex);

// Any object will do for each family of calls; its own kind decides what an id means. Reading answers the
// stored size, also when the buffer is smaller or null, and 0 for an id that is not there. Writing answers
// the bytes stored; size 0 removes a value of the bag. `extra` is kept with it.
EXPORTED_C int32_t zelGetPictureProperty(ZelPicture* picture, int32_t id, void* buffer, int32_t size,
                                         int32_t* result);
EXPORTED_C int32_t zelSetPictureProperty(ZelPicture* picture, int32_t id, const void* buffer, int32_t size,
                                         intptr_t extra);
EXPORTED_C int32_t zelEnumPictureProperties(ZelPicture* picture, EnumPropertyCallback callback, void* user);
EXPORTED_C int32_t zelGetLayerProperty(ZelLayer* layer, int32_t id, void* buffer, int32_t size,
                                       int32_t* result);
EXPORTED_C int32_t zelSetLayerProperty(ZelLayer* layer, int32_t id, const void* buffer, int32_t size,
                                       intptr_t extra);
EXPORTED_C int32_t zelEnumLayerProperties(ZelLayer* layer, EnumPropertyCallback callback, void* user);
EXPORTED_C int32_t zelGetTextProperty(ZelLayer* layer, int32_t id, void* buffer, int32_t size,
                                      int32_t* result);
EXPORTED_C int32_t zelSetTextProperty(ZelLayer* layer, int32_t id, const void* buffer, int32_t size,
                                      intptr_t extra);
EXPORTED_C int32_t zelGetViewProperty(ZelView* view, int32_t id, void* buffer, int32_t size, int32_t* result);
EXPORTED_C int32_t zelSetViewProperty(ZelView* view, int32_t id, const void* buffer, int32_t size,
                                      intptr_t extra); // always 1
EXPORTED_C int32_t zelGetActionProperty(ZelAction* action, int32_t id, void* buffer, int32_t size,
                                        int32_t* result);
EXPORTED_C int32_t zelSetActionProperty(ZelAction* action, int32_t id, const void* buffer, int32_t size,
                                        intptr_t extra);

// ---- Actions and undo (document/action.cpp)

EXPORTED_C ZelAction* zelCreateAction(const ActionDesc* description, void* user, int32_t* error);
EXPORTED_C int32_t zelDestroyAction(ZelAction* action);

// The number of steps done before; -1 when the list takes none. The action stays its creator's, who learns by
// kActionDropped that the list let go of it.
EXPORTED_C int32_t zelInsertAction2Action(ZelAction* parent, ZelAction* child);
EXPORTED_C int32_t zelInsertAction2Picture(ZelPicture* picture, ZelAction* action);

// Offset 0 is the last step done, 1 the next to redo. The position from 1, or 0.
EXPORTED_C int32_t zelGetAction(ZelAction* action, int32_t offset, ActionDesc* description,
                                ZelAction** child);
EXPORTED_C int32_t zelGetPictureAction(ZelPicture* picture, int32_t offset, ActionDesc* description,
                                       ZelAction** child);

// 2 when all steps are done then, 1 when none is, 0 between; -1 when there was nothing to do.
EXPORTED_C int32_t zelUndoAction(ZelPicture* picture);
EXPORTED_C int32_t zelRedoAction(ZelPicture* picture);

// Moves without calling anybody. Takes a picture or an action.
EXPORTED_C int32_t zelSeekAction(ZelEngineObject* object, int32_t offset);
EXPORTED_C int32_t zelRemoveAction(ZelEngineObject* object);

// ---- Blocks (document/block.cpp)

// A free block, locked once. Any kind but 1 to 7 gives null.
EXPORTED_C BlockRecord* zelCreateBlock(int64_t size, int32_t kind, int32_t* error);
EXPORTED_C BlockRecord* zelCloneBlock(const BlockRecord* block, int32_t* error);
EXPORTED_C int32_t zelDestroyBlock(BlockRecord* block); // leaves blocks of layers alone

// The layer takes the block. The block that it replaces comes back locked and free, or null.
EXPORTED_C BlockRecord* zelInsertBlock(BlockRecord* block, ZelLayer* layer, int32_t* error);

// The block at a point in layer coordinates, or null where nothing was written yet.
EXPORTED_C BlockRecord* zelLockBlock(ZelLayer* layer, int32_t x, int32_t y, int32_t* error);
EXPORTED_C int32_t zelUnlockBlock(BlockRecord* block, int32_t modified);
EXPORTED_C int32_t zelEnumBlocks(ZelLayer* layer, EnumBlockCallback callback, void* user);

// The heap for pixels, set once. 1 when this call set it.
EXPORTED_C int32_t zelInitRunHeap(ZelHeap heap);
EXPORTED_C int32_t zelDiscardBlock(void* ignored1, void* ignored2);

// ---- Layers (document/layer_calls.cpp, layer_pixels.cpp)

EXPORTED_C ZelLayer* zelCreateLayer(int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t* error);

// A layer whose pixels form a single block.
EXPORTED_C ZelLayer* zelCreateDibLayer(int32_t left, int32_t top, int32_t right, int32_t bottom,
                                       int32_t* error);
EXPORTED_C ZelLayer* zelCloneLayer(ZelLayer* layer, int32_t withPixels, int32_t* error); // without its masks
EXPORTED_C int32_t zelDestroyLayer(ZelLayer* layer);
EXPORTED_C ZelLayer* zelDib2Layer(const BitmapLayerRecord* bitmap, void* ignored);

// Pixels of a rectangle in layer coordinates; the buffer is for its top left pixel. Reading leaves the buffer
// alone where nothing was written yet. Writing from null fills with `value`, 0x00BBGGRR.
EXPORTED_C int32_t zelGetLayerBits(void* buffer, ZelLayer* layer, int32_t left, int32_t top, int32_t right,
                                   int32_t bottom, int32_t stride);
EXPORTED_C int32_t zelSetLayerBits(const void* buffer, ZelLayer* layer, int32_t left, int32_t top,
                                   int32_t right, int32_t bottom, int32_t stride, int32_t value);

// The pixel store, which layers may share.
EXPORTED_C ZelPixelStore* zelGetDataLayer(ZelLayer* layer);
EXPORTED_C int32_t zelAttachDataLayer(ZelLayer* layer, ZelPixelStore* dataLayer, void* ignored);

EXPORTED_C int32_t zelCopyLayer(ZelLayer* destination, ZelLayer* source, const POINT* origin,
                                const RECT* sourceRect);

// Draws one layer over another. 0 when drawn.
EXPORTED_C int32_t zelMergeLayersEx(ZelLayer* destination, ZelLayer* source, const RECT* area);

// The rows of a bitmap layer.
EXPORTED_C void* zelLockDibLayer(ZelLayer* layer);
EXPORTED_C void zelUnlockDibLayer(ZelLayer* layer);

// ---- Masks and selection (document/masks.cpp, pixels/rect_masks.cpp)

// Replaced masks stay the caller's.
EXPORTED_C int32_t zelLayerAttachMask(ZelLayer* layer, ZelLayer* mask);
EXPORTED_C ZelLayer* zelLayerGetMask(ZelLayer* layer, int32_t* error);
EXPORTED_C int32_t zelIsExternLayer(ZelLayer* layer);
EXPORTED_C ZelLayer* zelInsertMaskEx(ZelLayer* layer, ZelLayer* mask);
EXPORTED_C ZelLayer* zelRemoveMaskEx(ZelLayer* layer);
EXPORTED_C int32_t zelMergeMasks(ZelLayer* mask1, ZelLayer* mask2); // does nothing
EXPORTED_C int32_t zelLayerRaster(ZelLayer* layer);
EXPORTED_C int32_t zelIsPtInSelection(ZelLayer* mask, const POINT* point);

EXPORTED_C ZelRunMask* zelCreateRectMask(const RECT* rect, int32_t value, int32_t* error);
EXPORTED_C int32_t zelDestroyRectMask(ZelRunMask* mask);
EXPORTED_C int32_t zelRasterRectMask(ZelRunMask* mask, const double* matrix);
EXPORTED_C int32_t zelQueryMaskLineInfo(ZelRunMask* mask, int32_t y, const MaskLine** line);
EXPORTED_C int32_t zelGetMaskBoundRect(ZelRunMask* mask, RECT* rect);

// ---- Floating layers (render/floating_layers.cpp)

EXPORTED_C int32_t zelCutLayer(ZelLayer* layer, ZelLayer* selection);
EXPORTED_C ZelLayer* zelCreateFloatLayer(ZelLayer* layer, ZelLayer* selection, int32_t keepSource,
                                         int32_t* error);
EXPORTED_C int32_t zelFindLayerWithFloat(ZelPicture* picture);
EXPORTED_C ZelLayer* zelDiscardFloatLayer(ZelLayer* layer, int32_t* error);
EXPORTED_C int32_t zelLayerAttachFloat(ZelLayer* layer, ZelLayer* floating);
EXPORTED_C ZelLayer* zelLayerGetFloat(ZelLayer* layer, int32_t* error);

// ---- Transforms (render/transforms.cpp, bitmap_scaling.cpp)

EXPORTED_C ZelLayer* zelTransform(ZelLayer* layer, const TransformMatrix* matrix, int32_t widen,
                                  intptr_t ignored);
EXPORTED_C ZelLayer* zelCropTransform(ZelLayer* layer, const RECT* crop, const TransformMatrix* matrix,
                                      int32_t widen, intptr_t ignored);
EXPORTED_C ZelLayer* zelCropTransformEx(ZelLayer* layer, const RECT* crop, const TransformMatrix* matrix,
                                        int32_t widen, intptr_t ignored, int32_t fill);
EXPORTED_C ZelLayer* zelDibLayerLinearResize(ZelLayer* layer, int32_t bitsPerPixel, int32_t width,
                                             int32_t height);

// ---- Pictures (document/picture_calls.cpp)

EXPORTED_C ZelPicture* zelCreatePicture(int32_t* error);
EXPORTED_C ZelPicture* zelClonePicture(ZelPicture* picture, int32_t withLayers, int32_t* error);
EXPORTED_C int32_t zelClonePictureProp(ZelPicture* destination, ZelPicture* source, int32_t* error);
EXPORTED_C int32_t zelDestroyPicture(ZelPicture* picture);
EXPORTED_C ZelLayer* zelGetLayer(ZelPicture* picture, int32_t position, int32_t* error);
EXPORTED_C int32_t zelInsertLayer(ZelPicture* picture, ZelLayer* layer,
                                  int32_t position); // the position it got
EXPORTED_C ZelLayer* zelRemoveLayer(ZelPicture* picture, int32_t position, int32_t* error);
EXPORTED_C int32_t zelSwapLayer(ZelPicture* picture, int32_t position1, int32_t position2);
EXPORTED_C int32_t zelPictureGetSize(ZelPicture* picture, const ZoomFactor* scale, int32_t* width,
                                     int32_t* height);
EXPORTED_C ZelLayer* zelGetSelection(ZelPicture* picture, int32_t* error);
EXPORTED_C ZelLayer* zelSetSelection(ZelPicture* picture, ZelLayer* mask, int32_t* error); // the previous one

// ---- Composition (render/stack_drawing.cpp)

EXPORTED_C ZelLayer* zelMergeLayers(ZelPicture* picture, int32_t numerator, int32_t denominator,
                                    const BlockRecord* background, const RECT* area, int32_t options,
                                    int32_t* error);
// The pixels of an area, for a block of zelCreateBlock whose depth and stride are set. With any other memory
// it does nothing and answers kImagingArgument. Where no layer lies, the block's pixels stay.
EXPORTED_C int32_t zelGetPictureBits(BlockRecord* block, ZelPicture* picture, int32_t left, int32_t top,
                                     int32_t right, int32_t bottom, int32_t ignored);

// The reduced copy of a layer for a width, or 0 (render/zoom_levels.cpp).
EXPORTED_C ZelLayer* zelGetlayerZCache(ZelLayer* layer, int32_t width);

// ---- Views (view/view.cpp, coordinates.cpp)

EXPORTED_C ZelView* zelCreateView(HWND window, int32_t* error);
EXPORTED_C ZelView* zelCloneView(ZelView* view, int32_t* error);
EXPORTED_C int32_t zelDestroyView(ZelView* view);
EXPORTED_C int32_t zelGetLayerVisibility(ZelView* view,
                                         int32_t position); // 0 hidden, 1 shown, 2 as the layer
EXPORTED_C int32_t zelSetLayerVisibility(ZelView* view, int32_t position, int32_t value);

// Points are converted in place.
EXPORTED_C void zelVPtoLP(ZelView* view, ZelLayer* layer, POINT* points, int32_t count);
EXPORTED_C void zelVPtoPP(ZelView* view, POINT* points, int32_t count);
EXPORTED_C void zelLPtoVP(ZelLayer* layer, ZelView* view, POINT* points, int32_t count);
EXPORTED_C void zelLPtoPP(ZelLayer* layer, POINT* points, int32_t count);
EXPORTED_C void zelPPtoLP(ZelLayer* layer, POINT* points, int32_t count);
EXPORTED_C void zelPPtoVP(ZelView* view, POINT* points, int32_t count);

// ---- Display (view/view_drawing.cpp, selection_outline.cpp, color/color_management.cpp)

EXPORTED_C int32_t zelDrawView(ZelView* view, HDC device, const RECT* update, int32_t useCache);
EXPORTED_C ZelLayer* zelGetViewCache(ZelView* view, int32_t level);
EXPORTED_C int32_t zelShowSelection(ZelView* view, HDC device, const RECT* update, int32_t mode);
EXPORTED_C int32_t zelViewGetDirty(ZelView* view, RECT* dirty);
EXPORTED_C int32_t zelViewSetShowQualityGrade(ZelView* view, int32_t grade);

// Pixels of an area in the colours of a target profile; null is the screen's.
EXPORTED_C int32_t zelGetBitsInTargetCS(ZelPicture* picture, const ZelProfileRecord* target, uint32_t intent,
                                        const RECT* area, void* output, uint32_t outputFormat,
                                        int32_t outputStride, const ColorProgress* progress);
EXPORTED_C int32_t zelGetBitsInPrintPreview(ZelPicture* picture, const ZelProfileRecord* target,
                                            uint32_t intent, const RECT* area, void* output,
                                            uint32_t outputFormat, int32_t outputStride,
                                            const ColorProgress* progress);

// ---- Files (files/import.cpp, export.cpp). The plug table may be null.

EXPORTED_C PlugTable* zelLoadFilePlugIns(const char16_t* folder);
EXPORTED_C void zelUnloadFilePlugIns(PlugTable* table);
EXPORTED_C int32_t zelImportToPictureRef(PlugTable* table, ZelPicture* picture, ZelFSRef* file,
                                         const ImportOptions* options);
EXPORTED_C int32_t zelImportToPicture(PlugTable* table, ZelPicture* picture, const ZelFileSpec* file,
                                      const ImportOptions* options);
EXPORTED_C ZelLayer* zelImportToLayerRef(PlugTable* table, ZelFSRef* file, const ImportOptions* options,
                                         int32_t* error);
EXPORTED_C ZelLayer* zelImportToLayer(PlugTable* table, const ZelFileSpec* file, const ImportOptions* options,
                                      int32_t* error);
EXPORTED_C int32_t zelGetImageInfoRef(PlugTable* table, ZelFSRef* file, ImageInfo* info);
EXPORTED_C int32_t zelGetImageInfo(PlugTable* table, const ZelFileSpec* file, ImageInfo* info);
EXPORTED_C int32_t zelExportImageRef(PlugTable* table, ZelFSRef* file, ZelPicture* picture,
                                     ExportOptions* options);
EXPORTED_C int32_t zelExportImage(PlugTable* table, const ZelFileSpec* file, ZelPicture* picture,
                                  ExportOptions* options);
EXPORTED_C int32_t zelExportLayerRef(PlugTable* table, ZelFSRef* file, ZelLayer* layer,
                                     ExportOptions* options);
EXPORTED_C int32_t zelExportLayer(PlugTable* table, const ZelFileSpec* file, ZelLayer* layer,
                                  ExportOptions* options);
EXPORTED_C int32_t zelCheckCanSave(PlugTable* table, ZelPicture* picture, int32_t format);

// ---- Resampling (render/crop_resize.cpp)

// Fills a block with a part of the layer as it is when scaled. Mode 1 samples, mode 2 averages. 1 when done.
EXPORTED_C int32_t zelCropResize(BlockRecord* destination, const RECT* rect, ZelLayer* layer,
                                 const ZoomFactor* scaleX, const ZoomFactor* scaleY, int32_t mode);

// ---- Metadata as text (files/metadata.cpp, metadata_text.cpp)

EXPORTED_C int32_t zelGetExifInfo(ZelPicture* picture, int32_t id, void* buffer, int32_t size);
EXPORTED_C int32_t zelSetExifInfo(ZelPicture* picture, int32_t id, const void* data, int32_t size);
EXPORTED_C int32_t zelLoadExpertLib(const ZelFileSpec* file);
EXPORTED_C int32_t zelReleaseExpertLib();

// The units of the text with its zero; as many as `length` allows are copied.
EXPORTED_C int32_t zelGetPicturePropDesc(char16_t* buffer, int32_t length, int32_t id);
EXPORTED_C int32_t zelGetPicturePropValueDesc(char16_t* buffer, int32_t length, int32_t id, const void* data,
                                              int32_t size);

// ---- Timers of a log (debug_timers.cpp)

EXPORTED_C DbgTimer* DbgTimerStart();
EXPORTED_C void DbgTimerPause(DbgTimer* timer);
EXPORTED_C void DbgTimerResume(DbgTimer* timer);
EXPORTED_C int32_t DbgTimerWriteLog(DbgTimer* timer, const char* path, const char* label);
EXPORTED_C int32_t DbgTimerClear(DbgTimer* timer);

// ---- Kept for callers; they do nothing and answer 0 (no_op_exports.cpp)

EXPORTED_C void zelDrawMoveBorder(intptr_t ignored1, intptr_t ignored2, intptr_t ignored3);
EXPORTED_C void zelEvaluteReport();
EXPORTED_C int32_t zelGetZoomLevel(intptr_t ignored1, intptr_t ignored2, intptr_t ignored3);
EXPORTED_C int32_t zelGetExifInfosByStyle();
EXPORTED_C int32_t zelLoadFilePlugInsByVector();
