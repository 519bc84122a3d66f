// The picture view: pictures, their layers and their undo steps as objects, the control that shows a picture,
// and the tools and operations that work in it. The module only registers classes; behind each message stands
// what a and b are and, after "->", the answer. Where nothing is said, the answer is 1, or 0 when the object
// lacks what the message needs. Sizes, points and rectangles are passed by address.
//
// A host sets a control up like this:
//
//     Send(control, kImageControlSetDrawnBySkin, 1);
//     Send(control, kImageControlSetCallback, user, Word(&Callback));
//     ObjectRef tools = ObjectRef::New(kClassToolList);
//     Send(control, kImageControlSetToolList, tools);
//     Send(ObjectRef::New(kClassPanTool), kElementMove, tools, kLastChild);
//     Send(ObjectRef::New(kClassZoomOper), kElementMove, tools, kLastChild);
//     Send(control, kImageControlSelectTool, 0, kClassPanTool);
//     Send(control, kImageControlSetPicture, picture);
//     Send(control, kImageControlSetFitMode, FitMode::kFit);
//     Send(control, kImageControlRedraw, 1);
//
// Picture and layer elements may be made, loaded and released on any thread, each used by one at a time. All
// else belongs to the thread of the user interface.
#pragma once

#include "imaging/imaging.h"
#include "skin/engine/engine.h"

// ---- Start and stop, counted

EXPORTED_C int ImageCtrlInit();
EXPORTED_C int ImageCtrlUninit();
EXPORTED_C int Zel0Init(intptr_t module);
EXPORTED_C int Zel0Uninit();

// The formats for all loads and saves; the table stays the caller's. With null the module loads its own.
EXPORTED_C PlugTable* ImageCtrlSetFilter(PlugTable* table);

// ---- Classes

constexpr uint32_t kClassImageControl = Tag("imgc");
constexpr uint32_t kClassPicture = Tag("picc");
constexpr uint32_t kClassLayer = Tag("iclr");
constexpr uint32_t kClassAction = Tag("actn");
constexpr uint32_t kClassToolList = Tag("tlst");
constexpr uint32_t kClassTool = Tag("tool"); // the parent of all tools
constexpr uint32_t kClassOper = Tag("oper"); // the parent of all operations
constexpr uint32_t kClassPanTool = 513;
constexpr uint32_t kClassSelectionDragTool = 514;
constexpr uint32_t kClassZoomRectTool = 515;
constexpr uint32_t kClassZoomOutTool = 516;
constexpr uint32_t kClassViewImage = 638;
constexpr uint32_t kClassZoomOper = 769;

// ---- 100: image control. It draws into its child "Imgc_Preview", whose coordinates are those of the view.
// Scroll bars are the children "Imgc_Internal_HoriScroll" in "Imgc_cataHori" and "Imgc_Internal_VertScroll"
// in "Imgc_cataVert", with "Imgc_Internal_cataCorner" between them. What changes the view shows after the
// next kImageControlRedraw.

constexpr Message kImageControlSetZoom{100, 0};          // a pixels of the view for b of the picture
constexpr Message kImageControlGetZoom{100, 1};          // a int32, b int32
constexpr Message kImageControlSetFitMode{100, 2};       // a FitMode: holds now and after each change of size
constexpr Message kImageControlGetFitMode{100, 3};       // b int32
constexpr Message kImageControlSetDrawnBySkin{100, 4};   // a 1; with 0 a child window shows the picture
constexpr Message kImageControlGetDrawnBySkin{100, 5};   // b int32
constexpr Message kImageControlSetLayoutEnabled{100, 6}; // a
constexpr Message kImageControlGetLayoutEnabled{100, 7}; // b int32
constexpr Message kImageControlSetPicture{100, 8};       // a picture element, which is borrowed, or null
constexpr Message kImageControlGetPicture{100, 9};       // b ZelObject
constexpr Message kImageControlSetOrigin{100, 10}; // b POINT: the zoomed picture's pixel at the view's corner
constexpr Message kImageControlGetOrigin{100, 11}; // b POINT
constexpr Message kImageControlGetViewRect{100, 14}; // b RECT {0, 0, width, height}
constexpr Message kImageControlRedraw{100, 15};      // b RECT of the view or null; at once
constexpr Message kImageControlSetCallback{100, 16}; // a user, b ImageControlCallback or null
constexpr Message kImageControlGetCallback{100, 17}; // b intptr_t for the user word or null -> the callback
constexpr Message kImageControlSetToolList{100, 18}; // a tool list, which becomes a child
constexpr Message kImageControlGetToolList{100, 19}; // b ZelObject
constexpr Message kImageControlSelectTool{100, 20};  // b class of a child of the tool list
constexpr Message kImageControlGetTool{100, 21};     // b ZelObject
constexpr Message kImageControlApply{100,
                                     22}; // a class of an operation, b its parameters -> 0 when it failed
constexpr Message kImageControlStartPreview{100, 23}; // the same; again for other parameters
constexpr Message kImageControlEndPreview{100, 24};
constexpr Message kImageControlGetDisplayedSize{100, 25}; // b SIZE of the zoomed picture
constexpr Message kImageControlGetView{100, 26};          // -> the engine's view
constexpr Message kImageControlSetScrollBar{100, 27};     // a kBar..., b ScrollBarRecord; scrolls the view
constexpr Message kImageControlGetScrollBar{100, 28};     // a kBar..., b ScrollBarRecord -> 0 without bars
constexpr Message kImageControlShowScrollBar{100, 29};    // a kBar..., b 0 or 1
constexpr Message kImageControlUseScrollBars{100, 30};    // a 0 never, 1 when needed
constexpr Message kImageControlSetBackground{100, 31};    // b BlockRecord, which is copied
constexpr Message kImageControlSetGamma{100, 32};         // b DisplayGamma
constexpr Message kImageControlGetGamma{100, 33};         // b DisplayGamma
constexpr Message kImageControlGetContext{100, 34};     // -> the child window's HDC; null when the skin draws
constexpr Message kImageControlReleaseContext{100, 35}; // has no effect
constexpr Message kImageControlShowSelection{100,
                                             36}; // a mode of zelShowSelection, b RECT of the view or null
constexpr Message kImageControlSetPixelHeap{100, 37};  // a ZelHeap -> 1 for the first of the process
constexpr Message kImageControlViewToPicture{100, 38}; // a count, b POINT array, changed in place
constexpr Message kImageControlPictureToView{100, 39};
constexpr Message kImageControlSetQuality{100, 40};       // a grade 0 to 2
constexpr Message kImageControlSetColorManaged{100, 41};  // a
constexpr Message kImageControlInvalidate{100, 42};       // as kImageControlRedraw, with the next paint
constexpr Message kImageControlUpdate{100, 43};           // the child window paints what is invalid
constexpr Message kImageControlSetScrollBarMode{100, 44}; // a ScrollBarMode
constexpr Message kImageControlSetDirectPaint{100, 45};   // a 1: the child window paints without a buffer
constexpr Message kImageControlGetDirectPaint{100, 46};   // -> 0 or 1
constexpr Message kImageControlShowSelectionOn{100, 47};  // b SelectionOutlineRecord
// -> layer element, the caller's, for the view's cache. The layer stays the view's.
constexpr Message kImageControlGetCache{100, 48};
constexpr Message kImageControlScrollVertically{100, 8192};   // a new origin; the callback may refuse
constexpr Message kImageControlScrollHorizontally{100, 8193}; // a new origin
constexpr Message kImageControlPainted{100, 8195};            // from the child window: a HDC, b RECT

enum class FitMode : int32_t { kNone = 0, kFit = 1, kFill = 2, kFitWithoutEnlarging = 3 };
enum class ScrollBarMode : int32_t { kNever = 0, kWhenNeeded = 1, kAlways = 2 };

constexpr int kBarHorizontal = 0;
constexpr int kBarVertical = 1;

constexpr uint32_t kBarRange = 0x1;
constexpr uint32_t kBarPage = 0x2;
constexpr uint32_t kBarPosition = 0x4;
constexpr uint32_t kBarAll = 0x7;

struct ScrollBarRecord {
    uint32_t size = sizeof(ScrollBarRecord); // any other is refused
    uint32_t mask = kBarAll;                 // which of the fields count
    int32_t minimum = 0, maximum = 0;
    int32_t position = 0, page = 0;
};

struct DisplayGamma {
    int32_t on;
    int32_t red, green, blue; // times 1000
};

struct SelectionOutlineRecord {
    HDC context;
    int32_t mode;
    RECT rect; // with a right edge of 0: the selection's own
};

// What the host of a control hears. Besides the codes below, each input comes with the code of its tool
// message (kToolPointerDown.code and so on) after the tool had it: b the input record.
using ImageControlCallback = int (*)(ZelObject control, uint32_t code, intptr_t a, intptr_t b, intptr_t user);

constexpr uint32_t kNotifyVerticalScroll = 8192;   // a new origin; a negative answer refuses it
constexpr uint32_t kNotifyHorizontalScroll = 8193; // the same
constexpr uint32_t kNotifyViewPainted = 8195;      // by the child window: a HDC, b RECT
constexpr uint32_t kNotifyInputEvent = 8210; // before the tool has it: a the tool's code, b the input record
constexpr uint32_t kNotifyViewPlaced = 8272; // a negative answer: the control neither zooms anew nor redraws
constexpr uint32_t kNotifyViewRedrawn = 0x3000;
// From tools and operations, through NotifyHost below.
constexpr uint32_t kNotifyPictureChanged = 2002; // a: mostly the depth of a picture that a tool refuses
constexpr uint32_t kNotifyProgress = 2007;       // a percent
constexpr uint32_t kNotifyProgressPoll = 2008;   // an answer other than 0 cancels
constexpr uint32_t kNotifyDragPosition = 2009;   // a, b: the origin that a drag wants, without scroll bars
constexpr uint32_t kNotifySourceMissing = 2011;
constexpr uint32_t kNotifyColorPicked = 2013; // a COLORREF
constexpr uint32_t kNotifyNothingToRepair = 2014;
constexpr uint32_t kNotifyRectDone = 2015;

// What the callback of a control answers; 0 without one.
inline int NotifyHost(ZelObject control, uint32_t code, Word a = {}, Word b = {}) {
    intptr_t user = 0;
    const intptr_t callback = Send(control, kImageControlGetCallback, 0, &user);
    return callback ? reinterpret_cast<ImageControlCallback>(callback)(control, code, a, b, user) : 0;
}

// ---- 101: view image, through which the skin reads the view's cache

constexpr Message kViewImageBind{101, 0}; // a engine layer or null, b image control

// ---- 102: tool. With input, a is the image control (null from its child window) and b the input record,
// which begins with a POINT in view coordinates. Input that is not named here comes with its own code.

constexpr Message kToolAttach{102, 0};        // a image control, b its view; both null to detach
constexpr Message kToolQuery{102, 1};         // a ZelObject for the control, b HANDLE for the view, or null
constexpr Message kToolAppliesItself{102, 2}; // -> as kOperAppliesItself
constexpr Message kToolWorksOnSelection{102, 3};    // -> as kOperWorksOnSelection
constexpr Message kToolStartPreview{102, 4};        // a image control, b parameters
constexpr Message kToolApply{102, 5};               // a image control, b parameters
constexpr Message kToolSetParams{102, 6};           // b parameters
constexpr Message kToolCancel{102, 13};             // the window was deactivated: give up the gesture
constexpr Message kToolEndDrag{102, 2008};          // b POINT; panning and zooming end as with kToolPointerUp
constexpr Message kToolRefresh{102, 2010};          // renders what the gesture holds back
constexpr Message kToolForgetSource{102, 2012};     // b image control
constexpr Message kToolSetSourcePicture{102, 2016}; // b picture element
constexpr Message kToolPainted{102, 8195};          // a HDC, b RECT of the child window, to draw over
constexpr Message kToolPointerDown{102, 8197};
constexpr Message kToolPointerMove{102, 8198};
constexpr Message kToolPointerUp{102, 8199};
constexpr Message kToolRightDown{102, 8200};
constexpr Message kToolRightUp{102, 8201};
constexpr Message kToolDoubleClick{102, 8208};
constexpr Message kToolRightDoubleClick{102, 8209};
constexpr Message kToolStrokeInput{102, 8211}; // a pressure in thousandths, 0 ends the stroke; b POINT

// b of kToolSetParams for kClassSelectionDragTool. Its kToolApply moves by code: a `moves`, b POINT with the
// distance in pixels of the picture.
struct SelectionDragParams {
    int32_t picksLayer; // the topmost one under the pointer instead of the current one
    int32_t moves;      // 0: the selected pixels are copied
};

// ---- 103: operation. Its parent class answers 1 to all four.

constexpr Message kOperPreview{103,
                               0}; // a image control, b parameters: hangs a LayerEffect on the edit layer
// a image control, b parameters -> the new layer (of the engine, or a layer element) for the place of the
// edit layer, or null. The tool list takes it over.
constexpr Message kOperApply{103, 1};
constexpr Message kOperAppliesItself{103, 2};    // -> 1: the tool list exchanges no layer and records no step
constexpr Message kOperWorksOnSelection{103, 3}; // -> 1: the edit layer is a floating layer of the selection

// The parameters of kClassZoomOper.
struct ZoomParams {
    const POINT* centre; // of the view, where the picture stays in place; null: the view's middle
    ZoomFactor zoom;
};

// ---- 104 to a tool list: the container of a control's tools and operations

constexpr Message kToolListFind{104, 0};         // b class -> the child of exactly that class, or null
constexpr Message kToolListSetPicture{104, 2};   // a picture element, borrowed
constexpr Message kToolListGetEditLayer{104, 3}; // -> the engine layer that the operation is to work on
constexpr Message kToolListStartPreview{104, 4}; // a class, b parameters
constexpr Message kToolListEndPreview{104, 5};
constexpr Message kToolListApply{104, 6};          // a class, b parameters -> 0 when no layer came of it
constexpr Message kToolListGetEditElement{104, 7}; // -> layer element of the edit layer, borrowed

// ---- 104 to a picture element. Layers count from 1, the lowest. The element of a layer in the picture, of
// its mask, its floating layer or of the selection is borrowed: it stays with the layer. "-> code" is the
// engine's result, 0 or an ImagingError.

constexpr Message kPictureCreate{104, 0};  // b SIZE
constexpr Message kPictureLoad{104, 1};    // a PictureLoadRecord or null for all layers, b path -> code
constexpr Message kPictureSave{104, 2};    // a PictureSaveRecord, b path -> code
constexpr Message kPictureGetSize{104, 3}; // b SIZE
constexpr Message kPictureGetLayerCount{104, 5};
constexpr Message kPictureGetLayer{104, 6}; // a index -> layer element
// a position, -1 on top; b layer element. The picture takes over the caller's reference when it answers 1.
constexpr Message kPictureInsertLayer{104, 7};
constexpr Message kPictureRemoveLayer{104, 8};      // a index -> layer element, the caller's
constexpr Message kPictureSwapLayers{104, 9};       // a index, b index
constexpr Message kPictureGetCurrentLayer{104, 10}; // -> layer element
constexpr Message kPictureSetCurrentIndex{104, 11}; // a
constexpr Message kPictureIsModified{104, 12};
constexpr Message kPictureSetModified{104, 13}; // a
constexpr Message kPictureSetProperty{104, 14}; // b PicturePropertyRecord -> bytes stored
constexpr Message kPictureGetProperty{104, 15}; // b PicturePropertyRecord -> its size, 0 when it is not there
// a RECT or null for all, b BlockRecord of a background or null -> layer element, the caller's
constexpr Message kPictureFlatten{104, 16};
constexpr Message kPictureGetHandle{104, 17}; // -> the engine's picture
constexpr Message kPictureSetDepth{104, 18};  // a bits per pixel
constexpr Message kPictureGetDepth{104, 19};
constexpr Message kPictureSetUndoCapacity{104, 20}; // a steps; a new picture keeps none
constexpr Message kPictureGetUndoCapacity{104, 21};
constexpr Message kPictureSetPalette{104, 22}; // a heap block of a LayerPalette
constexpr Message kPictureGetPalette{104, 23};
// a layer element, whose reference the picture takes over, or null -> the one before, the caller's, or null
constexpr Message kPictureSetSelection{104, 24};
constexpr Message kPictureGetSelection{104, 25};   // -> layer element or null
constexpr Message kPictureSetRecordsUndo{104, 26}; // a; off in a new picture
constexpr Message kPictureGetRecordsUndo{104, 27};
constexpr Message kPictureSetResolutionX{104, 28}; // a dots per inch
constexpr Message kPictureGetResolutionX{104, 29};
constexpr Message kPictureSetResolutionY{104, 30};
constexpr Message kPictureGetResolutionY{104, 31};
constexpr Message kPictureClearHistory{104, 32};
constexpr Message kPictureUndo{104, 33};     // -> as zelUndoAction
constexpr Message kPictureRedo{104, 34};     // -> as zelRedoAction
constexpr Message kPictureReadBits{104, 35}; // b LayerBitsRecord, for all layers composed
constexpr Message kPictureGetCurrentIndex{104, 36};
constexpr Message kPictureSeekAction{104, 37};     // a steps -> as zelSeekAction
constexpr Message kPictureGetAction{104, 38};      // a offset, b ActionQuery -> as zelGetPictureAction
constexpr Message kPictureGetPath{104, 39};        // b buffer of 260 units -> bytes
constexpr Message kPictureGetFormat{104, 40};      // -> ImageFormatId of its file, or -1
constexpr Message kPictureSetSize{104, 41};        // b SIZE; the layers stay as they are
constexpr Message kPictureSetPath{104, 42};        // b path -> bytes
constexpr Message kPictureSetFormat{104, 43};      // a
constexpr Message kPictureCopyProperties{104, 44}; // b the picture element that has them -> code
// a ConvertMode, b FilterProgress or null -> picture element, the caller's
constexpr Message kPictureConvert{104, 45};
constexpr Message kPictureSetShowsLevels{104, 47};  // a
constexpr Message kPictureSetMetadata{104, 48};     // b PicturePropertyRecord -> as zelSetExifInfo
constexpr Message kPictureGetMetadata{104, 49};     // b PicturePropertyRecord -> as zelGetExifInfo
constexpr Message kPictureLoadRef{104, 50};         // as kPictureLoad, b ZelFSRef
constexpr Message kPictureSaveRef{104, 51};         // as kPictureSave, b ZelFSRef
constexpr Message kPictureReadTargetBits{104, 52};  // b TargetBitsRecord -> code
constexpr Message kPictureIsPointSelected{104, 53}; // b POINT
constexpr Message kPictureExportRef{104, 54};       // the same as kPictureSaveRef
constexpr Message kPictureReadPrintBits{104, 55};   // b TargetBitsRecord -> code
constexpr Message kPictureResizeBitmap{104, 56};    // a bits per pixel, b SIZE; only with a single layer
constexpr Message kPictureGetDocument{104, 57};     // the same as kPictureGetHandle

// Both want their `size` set to their sizeof.
using PictureLoadRecord = ImportOptions;
using PictureSaveRecord = ExportOptions;

// What kPictureLoad does without a record: to start one's own from.
constexpr PictureLoadRecord DefaultLoadRecord() {
    PictureLoadRecord record = {};
    record.size = sizeof record;
    record.flags = kImportKeepPalette | kImport8 | kImport16 | kImport24 | kImport48;
    record.reserved = 2;
    record.mode = kImportLayers;
    record.keepAspect = 1;
    record.progressEnd = 100;
    return record;
}

struct PicturePropertyRecord {
    int32_t id;
    void* data;
    int32_t size; // bytes
};

// Pixels in the caller's buffer. It begins as a BlockRecord does.
struct LayerBitsRecord {
    int32_t kind = kBlockTopDown;
    void* data = nullptr; // the rectangle's top left pixel
    RECT rect = {};       // in layer coordinates; in picture coordinates for kPictureReadBits
    int32_t bitsPerPixel = kPixel24;
    int32_t stride = 0; // bytes to the row below: negative in a bottom-up buffer
    int32_t value = 0;  // what kLayerWriteBits fills with when there are no data
};

// The arguments of zelGetBitsInTargetCS.
struct TargetBitsRecord {
    const ZelProfileRecord* target;
    uint32_t intent;
    const RECT* area;
    void* output;
    uint32_t outputFormat;
    int32_t outputStride;
    const ColorProgress* progress;
};

// ---- 105: layer element. It destroys its layer, with mask and floating layer, when it ends. "-> new" is a
// new layer element, the caller's, or null.

constexpr Message kLayerCreate{105, 0};    // b RECT in picture coordinates
constexpr Message kLayerSetName{105, 1};   // a bytes, b UTF-16 text
constexpr Message kLayerGetName{105, 2};   // a bytes, b buffer -> bytes
constexpr Message kLayerSetOwner{105, 3};  // a picture element
constexpr Message kLayerGetOwner{105, 4};  // -> picture element
constexpr Message kLayerSetRect{105, 5};   // b RECT; the mask goes along
constexpr Message kLayerGetRect{105, 6};   // b RECT
constexpr Message kLayerGetIndex{105, 7};  // in its picture
constexpr Message kLayerSetLinked{105, 8}; // a: it moves with any layer that is dragged
constexpr Message kLayerIsLinked{105, 9};
constexpr Message kLayerSetOpacity{105, 10}; // a 0 to 255
constexpr Message kLayerGetOpacity{105, 11};
constexpr Message kLayerSetPalette{105, 12}; // a heap block of a LayerPalette, which the layer then owns
constexpr Message kLayerGetPalette{105, 13};
constexpr Message kLayerSetVisible{105, 14}; // a
constexpr Message kLayerIsVisible{105, 15};
constexpr Message kLayerSetDepth{105, 16}; // a bits per pixel
constexpr Message kLayerGetDepth{105, 17};
constexpr Message kLayerSetCoverageLock{105, 18}; // a
constexpr Message kLayerGetCoverageLock{105, 19};
constexpr Message kLayerFill{105, 20};           // a COLORREF or grey; only at 8 and 24 bits
constexpr Message kLayerWriteBits{105, 21};      // b LayerBitsRecord
constexpr Message kLayerReadBits{105, 22};       // b LayerBitsRecord
constexpr Message kLayerEnumBlocks{105, 23};     // a EnumBlockCallback, b user
constexpr Message kLayerSetContentKind{105, 24}; // a LayerContentKind
constexpr Message kLayerGetContentKind{105, 25};
// To these two: a layer element, whose reference the layer takes over, or null. The one before is the
// caller's.
constexpr Message kLayerSetFloat{105, 26};
constexpr Message kLayerSetMask{105, 28};
constexpr Message kLayerGetFloat{105, 27};    // -> layer element, borrowed, or null
constexpr Message kLayerGetMask{105, 29};     // the same
constexpr Message kLayerCreateFloat{105, 30}; // a the selection's element, b 1 copies, 0 cuts -> new
constexpr Message kLayerMergeFloat{105, 31};  // -> new
constexpr Message kLayerBind{105, 32};        // a engine layer or null; the one before is the caller's
constexpr Message kLayerGetHandle{105, 33};   // -> the engine's layer
constexpr Message kLayerToPicture{105, 36};   // a count, b POINT array, changed in place
constexpr Message kLayerFromPicture{105, 37};
constexpr Message kLayerSetText{105, 39};    // b TextLayerRecord or null
constexpr Message kLayerGetText{105, 40};    // b TextLayerRecord, whose text block the caller frees -> bytes
constexpr Message kLayerFromBitmap{105, 42}; // a global memory handle of a packed bitmap -> new
constexpr Message kLayerClone{105, 48};      // a 0 with its pixels, else without; never with its mask -> new
constexpr Message kLayerGetExtra{105, 49};   // a bytes, b buffer -> bytes; data of the host's own
constexpr Message kLayerSetExtra{105, 50};   // a bytes, b data
constexpr Message kLayerGetReduced{105, 51}; // a width -> new, for a reduced copy that stays the layer's
// These leave the layer as it is -> new. The records are those of ops/ops.h; a is a FilterProgress or null,
// unless noted.
constexpr Message kLayerResize{105, 34};        // b ResizeParams
constexpr Message kLayerCrop{105, 35};          // a layer element of a mask, or null for a plain copy
constexpr Message kLayerCropResize{105, 38};    // b CropResizeParams
constexpr Message kLayerRotate{105, 41};        // b RotateParams
constexpr Message kLayerTransform{105, 43};     // b TransformRecord; a is not read
constexpr Message kLayerConvert{105, 44};       // b LayerConversion
constexpr Message kLayerCreateShadow{105, 45};  // b AddShadowParams
constexpr Message kLayerFlip{105, 46};          // b 1: left and right change places, 0: top and bottom
constexpr Message kLayerTransformInto{105, 47}; // a RECT to crop to, b TransformRecord

// 4 to 7 mean 8, 24, 24 and 16 bits again.
enum class LayerConversion : int32_t { kTo48 = 0, kTo8 = 1, kTo24 = 2, kTo16 = 3 };

// ---- 112: action element, one step of a picture's history. Its creator keeps the reference that it got and
// releases it when its callback hears kActionDropped.

constexpr Message kActionCreate{112, 0}; // a word for the callback, b ActionDescriptor
// -> whether it is in the list. A refused action hears kActionDropped before the answer comes.
constexpr Message kActionInsertInAction{112, 1};  // a action element
constexpr Message kActionInsertInPicture{112, 2}; // a picture element
constexpr Message kActionBind{112, 3};            // a engine action
constexpr Message kActionSeek{112, 5};            // a steps -> as zelSeekAction
constexpr Message kActionGetChild{112, 6};        // a offset, b ActionQuery -> as zelGetAction

// The engine's property in which an action knows its element.
constexpr int32_t kActionElementProperty = -1000;

// `operation` is an ActionOperation; the answer is 0 when it is done.
using UndoCallback = int32_t (*)(ZelObject action, HANDLE data, int32_t operation, intptr_t creatorWord);

struct ActionDescriptor {
    HANDLE data;  // the creator's: a heap block or any address
    int32_t kind; // 0, or kActionKeepsModified
    UndoCallback callback;
    intptr_t creatorClass;
};

struct ActionQuery {
    ActionDesc description; // id: the data; data: the creator's class
    ZelObject element;      // borrowed
};

// The head of the data of most steps. As constructed it is ready, but for `kind` and `layerIndex`.
struct ActionRecord {
    uint32_t tag = Tag("ITCA");
    int32_t reserved1[16] = {};
    int32_t flag = 1;
    int32_t kind = 0; // of the change, as the creator numbers them
    int32_t reserved2 = 0;
    int32_t layerIndex = 0;
    int32_t reserved3[7] = {};
};
static_assert(sizeof(ActionRecord) == 112);
