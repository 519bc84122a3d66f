// Layered pictures: what the program shows, edits, prints and saves. A picture is a stack of layers, a layer
// a grid of pixel blocks, a view shows a picture in a window, actions are its undoable steps.
//
// Pictures, layers, views, actions and run masks are named by handles; 0 is none. A call bears handles that
// are null, freed or of another kind: it then does nothing and answers 0 or the code named here. An error
// pointer may be null and is written only on failure. No exception leaves a call. One object is used by one
// thread at a time.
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

// Ids that are not listed, and those marked "bag", are kept with the object as they are given. A number has 4
// bytes unless noted; a handle or address has the size of a pointer.
enum LayerPropertyId : int32_t {
    kLayerName = -101,       // bag: up to 260 units
    kLayerPicture = -102,    // handle
    kLayerBlockCount = -103, // only read
    kLayerRect = -104,       // RECT in picture coordinates
    kLayerPosition = -105,
    kLayerCallerWord = -106, // the engine only keeps this one, the next and kLayerCoverageLock
    kLayerMergeMark = -107,
    kLayerOpacity = -108, // 0 to 255, read and written with 1, 2 or 4 bytes
    kLayerPalette = -109, // handle of a LayerPalette block, which the layer then owns
    kLayerVisible = -110,
    kLayerContentKind = -111, // LayerContentKind
    kLayerBitsPerPixel = -112,
    kLayerBlockWidth = -113,
    kLayerBlockHeight = -114,
    kLayerCoverageLock = -115,
    kLayerEffect = -116,     // address of a LayerEffect, which stays the caller's
    kLayerTextRecord = -117, // TextLayerRecord; reading gives a copy whose text block the caller frees
    kLayerBackColor = -118,
    kLayerOverlay = -119,
    kLayerOutline = -120, // TransformMatrix, only written
    kLayerIsBitmap = -121,
    kLayerElement = -1100, // handle of the host; copies drop it
};

enum PicturePropertyId : int32_t {
    kPicturePath = -201, // bag: 260 units
    kPictureFormat = -202,
    kPictureWidth = -203,
    kPictureHeight = -204,
    kPictureModified = -205,
    kPictureLayerCount = -206,     // only read
    kPictureAuxiliaryLayer = -207, // handle
    kPictureBitsPerPixel = -208,
    kPictureUndoCapacity = -209,
    kPicturePalette = -212, // handle of a LayerPalette block; the picture keeps a copy of its own
    kPictureCurrentLayer = -214,
    kPictureViewCount = -215,    // only read
    kPictureBitmapLayout = -216, // bag
    kPictureCallerValue = -217,
    kPictureRecordsUndo = -218, // bag
    kPictureShowsLevels = -219, // 0: no reduced copies of layers are used
    kPictureColorTransform = -220,
};

// What hosts keep with a picture about the way it is to be saved.
enum SaveOptionId : int32_t {
    kSaveQuality = 101,
    kSaveCompression = 103, // also: whether rows are run-length coded
    kSaveBits = 104,
    kSaveInterlaced = 105,
    kSavePaletteMethod = 107,
    kSaveDitherMethod = 108,
    kSaveOptionWord = 113, // goes into ExportOptions::word2
    kSaveSourceFile = 114,
};

enum ViewPropertyId : int32_t {
    kViewRect = -301,    // RECT in window coordinates
    kViewZoom = -302,    // ZoomFactor
    kViewScroll = -303,  // POINT in zoomed picture pixels
    kViewPicture = -305, // handle
    kViewWindow = -306,
    kViewBackground = -308, // address of a BlockRecord, which the view then owns
    kViewTransparent = -309,
    kViewGammaRed = -312, // times 1000, shared by all views
    kViewGammaGreen = -313,
    kViewGammaBlue = -314,
    kViewGammaOn = -315, // bag
    kViewColorManaged = -316,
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
    HANDLE (*apply)(HANDLE layer, void* context);
};

// One undoable step.
enum ActionOperation : int32_t { kActionDropped = 0, kActionUndo = 1, kActionRedo = 2 };

// 0 means done. On kActionDropped the engine holds the action no longer, and the call may destroy it.
using ActionCallback = int32_t (*)(HANDLE action, intptr_t id, int32_t operation, void* user);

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

// Layer formats that the caller takes.
constexpr int32_t kImportKeepPalette = 0x8;
constexpr int32_t kImport8 = 0x80;
constexpr int32_t kImport16 = 0x100;
constexpr int32_t kImport24 = 0x200;
constexpr int32_t kImport48 = 0x800;

struct ImportOptions {
    int32_t size; // 0: the last two words count as 0. A shorter record ends where the size says
    int32_t format;
    int32_t flags;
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
using EnumPropertyCallback = int32_t (*)(HANDLE object, int32_t id, void* value, int32_t size, intptr_t extra,
                                         void* user);

// 0 ends the walk.
using EnumBlockCallback = int32_t (*)(BlockRecord* block, void* user);

// ---- Objects and properties (objects/)

EXPORTED_C int32_t zelCheckBaseObjectType(HANDLE object, int32_t typeIndex);

// Any object will do for each family of calls; its own kind decides what an id means. Reading answers the
// stored size, also when the buffer is smaller or null, and 0 for an id that is not there. Writing answers
// the bytes stored; size 0 removes a value of the bag. `extra` is kept with it.
EXPORTED_C int32_t zelGetPictureProperty(HANDLE picture, int32_t id, void* buffer, int32_t size,
                                         int32_t* result);
EXPORTED_C int32_t zelSetPictureProperty(HANDLE picture, int32_t id, const void* buffer, int32_t size,
                                         intptr_t extra);
EXPORTED_C int32_t zelEnumPictureProperties(HANDLE picture, EnumPropertyCallback callback, void* user);
EXPORTED_C int32_t zelGetLayerProperty(HANDLE layer, int32_t id, void* buffer, int32_t size, int32_t* result);
EXPORTED_C int32_t zelSetLayerProperty(HANDLE layer, int32_t id, const void* buffer, int32_t size,
                                       intptr_t extra);
EXPORTED_C int32_t zelEnumLayerProperties(HANDLE layer, EnumPropertyCallback callback, void* user);
EXPORTED_C int32_t zelGetTextProperty(HANDLE layer, int32_t id, void* buffer, int32_t size, int32_t* result);
EXPORTED_C int32_t zelSetTextProperty(HANDLE layer, int32_t id, const void* buffer, int32_t size,
                                      intptr_t extra);
EXPORTED_C int32_t zelGetViewProperty(HANDLE view, int32_t id, void* buffer, int32_t size, int32_t* result);
EXPORTED_C int32_t zelSetViewProperty(HANDLE view, int32_t id, const void* buffer, int32_t size,
                                      intptr_t extra); // always 1
EXPORTED_C int32_t zelGetActionProperty(HANDLE action, int32_t id, void* buffer, int32_t size,
                                        int32_t* result);
EXPORTED_C int32_t zelSetActionProperty(HANDLE action, int32_t id, const void* buffer, int32_t size,
                                        intptr_t extra);

// ---- Actions and undo (document/action.cpp)

EXPORTED_C HANDLE zelCreateAction(const ActionDesc* description, void* user, int32_t* error);
EXPORTED_C int32_t zelDestroyAction(HANDLE action);

// The number of steps done before; -1 when the list takes none. The action stays its creator's, who learns by
// kActionDropped that the list let go of it.
EXPORTED_C int32_t zelInsertAction2Action(HANDLE parent, HANDLE child);
EXPORTED_C int32_t zelInsertAction2Picture(HANDLE picture, HANDLE action);

// Offset 0 is the last step done, 1 the next to redo. The position from 1, or 0.
EXPORTED_C int32_t zelGetAction(HANDLE action, int32_t offset, ActionDesc* description, HANDLE* child);
EXPORTED_C int32_t zelGetPictureAction(HANDLE picture, int32_t offset, ActionDesc* description,
                                       HANDLE* child);

// 2 when all steps are done then, 1 when none is, 0 between; -1 when there was nothing to do.
EXPORTED_C int32_t zelUndoAction(HANDLE picture);
EXPORTED_C int32_t zelRedoAction(HANDLE picture);

// Moves without calling anybody. Takes a picture or an action.
EXPORTED_C int32_t zelSeekAction(HANDLE object, int32_t offset);
EXPORTED_C int32_t zelRemoveAction(HANDLE object);

// ---- Blocks (document/block.cpp)

// A free block, locked once. Any kind but 1 to 7 gives null.
EXPORTED_C BlockRecord* zelCreateBlock(int64_t size, int32_t kind, int32_t* error);
EXPORTED_C BlockRecord* zelCloneBlock(const BlockRecord* block, int32_t* error);
EXPORTED_C int32_t zelDestroyBlock(BlockRecord* block); // leaves blocks of layers alone

// The layer takes the block. The block that it replaces comes back locked and free, or null.
EXPORTED_C BlockRecord* zelInsertBlock(BlockRecord* block, HANDLE layer, int32_t* error);

// The block at a point in layer coordinates, or null where nothing was written yet.
EXPORTED_C BlockRecord* zelLockBlock(HANDLE layer, int32_t x, int32_t y, int32_t* error);
EXPORTED_C int32_t zelUnlockBlock(BlockRecord* block, int32_t modified);
EXPORTED_C int32_t zelEnumBlocks(HANDLE layer, EnumBlockCallback callback, void* user);

// The heap for pixels, set once. 1 when this call set it.
EXPORTED_C int32_t zelInitRunHeap(ZelHeap heap);
EXPORTED_C int32_t zelDiscardBlock(void* ignored1, void* ignored2);

// ---- Layers (document/layer_calls.cpp, layer_pixels.cpp)

EXPORTED_C HANDLE zelCreateLayer(int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t* error);

// A layer whose pixels form a single block.
EXPORTED_C HANDLE zelCreateDibLayer(int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t* error);
EXPORTED_C HANDLE zelCloneLayer(HANDLE layer, int32_t withPixels, int32_t* error); // without its masks
EXPORTED_C int32_t zelDestroyLayer(HANDLE layer);
EXPORTED_C HANDLE zelDib2Layer(const BitmapLayerRecord* bitmap, void* ignored);

// Pixels of a rectangle in layer coordinates; the buffer is for its top left pixel. Reading leaves the buffer
// alone where nothing was written yet. Writing from null fills with `value`, 0x00BBGGRR.
EXPORTED_C int32_t zelGetLayerBits(void* buffer, HANDLE layer, int32_t left, int32_t top, int32_t right,
                                   int32_t bottom, int32_t stride);
EXPORTED_C int32_t zelSetLayerBits(const void* buffer, HANDLE layer, int32_t left, int32_t top, int32_t right,
                                   int32_t bottom, int32_t stride, int32_t value);

// The pixel store, which layers may share.
EXPORTED_C HANDLE zelGetDataLayer(HANDLE layer);
EXPORTED_C int32_t zelAttachDataLayer(HANDLE layer, HANDLE dataLayer, void* ignored);

EXPORTED_C int32_t zelCopyLayer(HANDLE destination, HANDLE source, const POINT* origin,
                                const RECT* sourceRect);

// Draws one layer over another. 0 when drawn.
EXPORTED_C int32_t zelMergeLayersEx(HANDLE destination, HANDLE source, const RECT* area);

// The rows of a bitmap layer.
EXPORTED_C void* zelLockDibLayer(HANDLE layer);
EXPORTED_C void zelUnlockDibLayer(HANDLE layer);

// ---- Masks and selection (document/masks.cpp, pixels/rect_masks.cpp)

// Replaced masks stay the caller's.
EXPORTED_C int32_t zelLayerAttachMask(HANDLE layer, HANDLE mask);
EXPORTED_C HANDLE zelLayerGetMask(HANDLE layer, int32_t* error);
EXPORTED_C int32_t zelIsExternLayer(HANDLE layer);
EXPORTED_C HANDLE zelInsertMaskEx(HANDLE layer, HANDLE mask);
EXPORTED_C HANDLE zelRemoveMaskEx(HANDLE layer);
EXPORTED_C int32_t zelMergeMasks(HANDLE mask1, HANDLE mask2); // does nothing
EXPORTED_C int32_t zelLayerRaster(HANDLE layer);
EXPORTED_C int32_t zelIsPtInSelection(HANDLE mask, const POINT* point);

EXPORTED_C HANDLE zelCreateRectMask(const RECT* rect, int32_t value, int32_t* error);
EXPORTED_C int32_t zelDestroyRectMask(HANDLE mask);
EXPORTED_C int32_t zelRasterRectMask(HANDLE mask, const double* matrix);
EXPORTED_C int32_t zelQueryMaskLineInfo(HANDLE mask, int32_t y, const MaskLine** line);
EXPORTED_C int32_t zelGetMaskBoundRect(HANDLE mask, RECT* rect);

// ---- Floating layers (render/floating_layers.cpp)

EXPORTED_C int32_t zelCutLayer(HANDLE layer, HANDLE selection);
EXPORTED_C HANDLE zelCreateFloatLayer(HANDLE layer, HANDLE selection, int32_t keepSource, int32_t* error);
EXPORTED_C int32_t zelFindLayerWithFloat(HANDLE picture);
EXPORTED_C HANDLE zelDiscardFloatLayer(HANDLE layer, int32_t* error);
EXPORTED_C int32_t zelLayerAttachFloat(HANDLE layer, HANDLE floating);
EXPORTED_C HANDLE zelLayerGetFloat(HANDLE layer, int32_t* error);

// ---- Transforms (render/transforms.cpp, bitmap_scaling.cpp)

EXPORTED_C HANDLE zelTransform(HANDLE layer, const TransformMatrix* matrix, int32_t widen, intptr_t ignored);
EXPORTED_C HANDLE zelCropTransform(HANDLE layer, const RECT* crop, const TransformMatrix* matrix,
                                   int32_t widen, intptr_t ignored);
EXPORTED_C HANDLE zelCropTransformEx(HANDLE layer, const RECT* crop, const TransformMatrix* matrix,
                                     int32_t widen, intptr_t ignored, int32_t fill);
EXPORTED_C HANDLE zelDibLayerLinearResize(HANDLE layer, int32_t bitsPerPixel, int32_t width, int32_t height);

// ---- Pictures (document/picture_calls.cpp)

EXPORTED_C HANDLE zelCreatePicture(int32_t* error);
EXPORTED_C HANDLE zelClonePicture(HANDLE picture, int32_t withLayers, int32_t* error);
EXPORTED_C int32_t zelClonePictureProp(HANDLE destination, HANDLE source, int32_t* error);
EXPORTED_C int32_t zelDestroyPicture(HANDLE picture);
EXPORTED_C HANDLE zelGetLayer(HANDLE picture, int32_t position, int32_t* error);
EXPORTED_C int32_t zelInsertLayer(HANDLE picture, HANDLE layer, int32_t position); // the position it got
EXPORTED_C HANDLE zelRemoveLayer(HANDLE picture, int32_t position, int32_t* error);
EXPORTED_C int32_t zelSwapLayer(HANDLE picture, int32_t position1, int32_t position2);
EXPORTED_C int32_t zelPictureGetSize(HANDLE picture, const ZoomFactor* scale, int32_t* width,
                                     int32_t* height);
EXPORTED_C HANDLE zelGetSelection(HANDLE picture, int32_t* error);
EXPORTED_C HANDLE zelSetSelection(HANDLE picture, HANDLE mask, int32_t* error); // the previous one

// ---- Composition (render/stack_drawing.cpp)

EXPORTED_C HANDLE zelMergeLayers(HANDLE picture, int32_t numerator, int32_t denominator,
                                 const BlockRecord* background, const RECT* area, int32_t options,
                                 int32_t* error);
EXPORTED_C int32_t zelGetPictureBits(BlockRecord* block, HANDLE picture, int32_t left, int32_t top,
                                     int32_t right, int32_t bottom, int32_t ignored);

// The reduced copy of a layer for a width, or 0 (render/zoom_levels.cpp).
EXPORTED_C HANDLE zelGetlayerZCache(HANDLE layer, int32_t width);

// ---- Views (view/view.cpp, coordinates.cpp)

EXPORTED_C HANDLE zelCreateView(HWND window, int32_t* error);
EXPORTED_C HANDLE zelCloneView(HANDLE view, int32_t* error);
EXPORTED_C int32_t zelDestroyView(HANDLE view);
EXPORTED_C int32_t zelGetLayerVisibility(HANDLE view, int32_t position); // 0 hidden, 1 shown, 2 as the layer
EXPORTED_C int32_t zelSetLayerVisibility(HANDLE view, int32_t position, int32_t value);

// Points are converted in place.
EXPORTED_C void zelVPtoLP(HANDLE view, HANDLE layer, POINT* points, int32_t count);
EXPORTED_C void zelVPtoPP(HANDLE view, POINT* points, int32_t count);
EXPORTED_C void zelLPtoVP(HANDLE layer, HANDLE view, POINT* points, int32_t count);
EXPORTED_C void zelLPtoPP(HANDLE layer, POINT* points, int32_t count);
EXPORTED_C void zelPPtoLP(HANDLE layer, POINT* points, int32_t count);
EXPORTED_C void zelPPtoVP(HANDLE view, POINT* points, int32_t count);

// ---- Display (view/view_drawing.cpp, selection_outline.cpp, color/color_management.cpp)

EXPORTED_C int32_t zelDrawView(HANDLE view, HDC device, const RECT* update, int32_t useCache);
EXPORTED_C HANDLE zelGetViewCache(HANDLE view, int32_t level);
EXPORTED_C int32_t zelShowSelection(HANDLE view, HDC device, const RECT* update, int32_t mode);
EXPORTED_C int32_t zelViewGetDirty(HANDLE view, RECT* dirty);
EXPORTED_C int32_t zelViewSetShowQualityGrade(HANDLE view, int32_t grade);

// Pixels of an area in the colours of a target profile; null is the screen's.
EXPORTED_C int32_t zelGetBitsInTargetCS(HANDLE picture, const ZelProfileRecord* target, uint32_t intent,
                                        const RECT* area, void* output, uint32_t outputFormat,
                                        int32_t outputStride, const ColorProgress* progress);
EXPORTED_C int32_t zelGetBitsInPrintPreview(HANDLE picture, const ZelProfileRecord* target, uint32_t intent,
                                            const RECT* area, void* output, uint32_t outputFormat,
                                            int32_t outputStride, const ColorProgress* progress);

// ---- Files (files/import.cpp, export.cpp). The plug table may be null.

EXPORTED_C PlugTable* zelLoadFilePlugIns(const char16_t* folder);
EXPORTED_C void zelUnloadFilePlugIns(PlugTable* table);
EXPORTED_C int32_t zelImportToPictureRef(PlugTable* table, HANDLE picture, ZelFSRef* file,
                                         const ImportOptions* options);
EXPORTED_C int32_t zelImportToPicture(PlugTable* table, HANDLE picture, const ZelFileSpec* file,
                                      const ImportOptions* options);
EXPORTED_C HANDLE zelImportToLayerRef(PlugTable* table, ZelFSRef* file, const ImportOptions* options,
                                      int32_t* error);
EXPORTED_C HANDLE zelImportToLayer(PlugTable* table, const ZelFileSpec* file, const ImportOptions* options,
                                   int32_t* error);
EXPORTED_C int32_t zelGetImageInfoRef(PlugTable* table, ZelFSRef* file, ImageInfo* info);
EXPORTED_C int32_t zelGetImageInfo(PlugTable* table, const ZelFileSpec* file, ImageInfo* info);
EXPORTED_C int32_t zelExportImageRef(PlugTable* table, ZelFSRef* file, HANDLE picture,
                                     ExportOptions* options);
EXPORTED_C int32_t zelExportImage(PlugTable* table, const ZelFileSpec* file, HANDLE picture,
                                  ExportOptions* options);
EXPORTED_C int32_t zelExportLayerRef(PlugTable* table, ZelFSRef* file, HANDLE layer, ExportOptions* options);
EXPORTED_C int32_t zelExportLayer(PlugTable* table, const ZelFileSpec* file, HANDLE layer,
                                  ExportOptions* options);
EXPORTED_C int32_t zelCheckCanSave(PlugTable* table, HANDLE picture, int32_t format);

// ---- Resampling (render/crop_resize.cpp)

// Fills a block with a part of the layer as it is when scaled. Mode 1 samples, mode 2 averages. 1 when done.
EXPORTED_C int32_t zelCropResize(BlockRecord* destination, const RECT* rect, HANDLE layer,
                                 const ZoomFactor* scaleX, const ZoomFactor* scaleY, int32_t mode);

// ---- Metadata as text (files/metadata.cpp, metadata_text.cpp)

EXPORTED_C int32_t zelGetExifInfo(HANDLE picture, int32_t id, void* buffer, int32_t size);
EXPORTED_C int32_t zelSetExifInfo(HANDLE picture, int32_t id, const void* data, int32_t size);
EXPORTED_C int32_t zelLoadExpertLib(const ZelFileSpec* file);
EXPORTED_C int32_t zelReleaseExpertLib();

// The units of the text with its zero; as many as `length` allows are copied.
EXPORTED_C int32_t zelGetPicturePropDesc(char16_t* buffer, int32_t length, int32_t id);
EXPORTED_C int32_t zelGetPicturePropValueDesc(char16_t* buffer, int32_t length, int32_t id, const void* data,
                                              int32_t size);

// ---- Timers of a log (debug_timers.cpp)

EXPORTED_C HANDLE DbgTimerStart();
EXPORTED_C void DbgTimerPause(HANDLE timer);
EXPORTED_C void DbgTimerResume(HANDLE timer);
EXPORTED_C int32_t DbgTimerWriteLog(HANDLE timer, const char* path, const char* label);
EXPORTED_C int32_t DbgTimerClear(HANDLE timer);

// ---- Kept for callers; they do nothing and answer 0 (no_op_exports.cpp)

EXPORTED_C void zelDrawMoveBorder(intptr_t ignored1, intptr_t ignored2, intptr_t ignored3);
EXPORTED_C void zelEvaluteReport();
EXPORTED_C int32_t zelGetZoomLevel(intptr_t ignored1, intptr_t ignored2, intptr_t ignored3);
EXPORTED_C int32_t zelGetExifInfosByStyle();
EXPORTED_C int32_t zelLoadFilePlugInsByVector();
