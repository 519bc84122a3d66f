// The picture view: pictures, their layers and their undo steps as objects, the control that shows a picture,
// and the tools and operations that work in it. The module only registers classes; behind a message stands
// what its types and names don't say, and after "->" the answer. Where nothing is said, a bool is whether the
// object had what the message needs. Those without an answer give 1 or 0 in the same way to callers that look
// at it.
//
// A host sets a control up like this:
//
//     Send(control, kImageControlSetDrawnBySkin, 1);
//     Send(control, kImageControlSetCallback, user, Callback);
//     ObjectRef tools = ObjectRef::New(kClassToolList);
//     Send(control, kImageControlSetToolList, tools);
//     Send(ObjectRef::New(kClassPanTool), kElementMove, tools, kLastChild);
//     Send(ObjectRef::New(kClassZoomOper), kElementMove, tools, kLastChild);
//     Send(control, kImageControlSelectTool, 0, kClassPanTool);
//     Send(control, kImageControlSetPicture, picture);
//     Send(control, kImageControlSetFitMode, FitMode::kFit);
//     Send(control, kImageControlRedraw);
//
// Picture and layer elements may be made, loaded and released on any thread, each used by one at a time. All
// else belongs to the thread of the user interface.
#pragma once

#include "imaging/imaging.h"
#include "skin/engine/engine.h"

// Of ops/ops.h.
struct AddShadowParams;
struct CropResizeParams;
struct FilterProgress;
struct ResizeParams;
struct RotateParams;
struct TransformRecord;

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

template <class Signature>
using ToImageControl = MessageTo<kClassImageControl, Signature>;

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

using ImageControlCallback = int (*)(ZelObject control, uint32_t code, intptr_t a, intptr_t b, intptr_t user);

// Pixels of the view for those of the picture.
constexpr ToImageControl<void(int32_t inView, int32_t inPicture)> kImageControlSetZoom{100, 0};
constexpr ToImageControl<void(int32_t* inView, int32_t* inPicture)> kImageControlGetZoom{100, 1};
// Holds now and after each change of size.
constexpr ToImageControl<void(FitMode mode)> kImageControlSetFitMode{100, 2};
constexpr ToImageControl<void(Unused, FitMode* mode)> kImageControlGetFitMode{100, 3};
// With 0 a child window shows the picture.
constexpr ToImageControl<void(int32_t isOn)> kImageControlSetDrawnBySkin{100, 4};
constexpr ToImageControl<void(Unused, int32_t* isOn)> kImageControlGetDrawnBySkin{100, 5};
constexpr ToImageControl<void(int32_t isOn)> kImageControlSetLayoutEnabled{100, 6};
constexpr ToImageControl<void(Unused, int32_t* isOn)> kImageControlGetLayoutEnabled{100, 7};
constexpr ToImageControl<void(ZelObject picture)> kImageControlSetPicture{100, 8}; // borrowed, or null
constexpr ToImageControl<void(Unused, ZelObject* picture)> kImageControlGetPicture{100, 9};
// The zoomed picture's pixel at the view's corner.
constexpr ToImageControl<void(Unused, const POINT* origin)> kImageControlSetOrigin{100, 10};
constexpr ToImageControl<void(Unused, POINT* origin)> kImageControlGetOrigin{100, 11};
constexpr ToImageControl<void(Unused, RECT* rect)> kImageControlGetViewRect{100, 14}; // {0, 0, width, height}
// At once. A part of the view, or null for all.
constexpr ToImageControl<void(Unused, const RECT* part)> kImageControlRedraw{100, 15};
constexpr ToImageControl<void(void* user, ImageControlCallback callback)> kImageControlSetCallback{100, 16};
constexpr ToImageControl<ImageControlCallback(Unused, intptr_t* user)> kImageControlGetCallback{100, 17};
constexpr ToImageControl<void(ZelObject toolList)> kImageControlSetToolList{100, 18}; // it becomes a child
constexpr ToImageControl<void(Unused, ZelObject* toolList)> kImageControlGetToolList{100, 19};
// The class of a child of the tool list.
constexpr ToImageControl<void(Unused, uint32_t toolClass)> kImageControlSelectTool{100, 20};
constexpr ToImageControl<void(Unused, ZelObject* tool)> kImageControlGetTool{100, 21};
// With the parameters of the class. -> false when it failed. Nothing happens, and the answer is true, when
// the tool list has none of that class.
constexpr ToImageControl<bool(uint32_t operation, const void* parameters)> kImageControlApply{100, 22};
// Again for other parameters.
constexpr ToImageControl<bool(uint32_t operation, const void* parameters)> kImageControlStartPreview{100, 23};
constexpr ToImageControl<bool()> kImageControlEndPreview{100, 24};
// Of the zoomed picture.
constexpr ToImageControl<void(Unused, SIZE* size)> kImageControlGetDisplayedSize{100, 25};
constexpr ToImageControl<ZelView*()> kImageControlGetView{100, 26}; // the engine's
// The bars are kBarHorizontal and kBarVertical. Setting one scrolls the view.
constexpr ToImageControl<bool(int32_t bar, const ScrollBarRecord* record)> kImageControlSetScrollBar{100, 27};
// -> false without bars
constexpr ToImageControl<bool(int32_t bar, ScrollBarRecord* record)> kImageControlGetScrollBar{100, 28};
constexpr ToImageControl<void(int32_t bar, bool isShown)> kImageControlShowScrollBar{100, 29};
constexpr ToImageControl<void(bool whenNeeded)> kImageControlUseScrollBars{100, 30}; // else never
constexpr ToImageControl<bool(Unused, const BlockRecord* tile)> kImageControlSetBackground{100, 31}; // copied
constexpr ToImageControl<void(Unused, const DisplayGamma* gamma)> kImageControlSetGamma{100, 32};
constexpr ToImageControl<void(Unused, DisplayGamma* gamma)> kImageControlGetGamma{100, 33};
// The child window's; null when the skin draws.
constexpr ToImageControl<HDC()> kImageControlGetContext{100, 34};
constexpr ToImageControl<void()> kImageControlReleaseContext{100, 35}; // has no effect
// A mode of zelShowSelection, and a part of the view or null.
constexpr ToImageControl<bool(int32_t mode, const RECT* part)> kImageControlShowSelection{100, 36};
// -> for the first of the process.
constexpr ToImageControl<bool(ZelHeap heap)> kImageControlSetPixelHeap{100, 37};
constexpr ToImageControl<void(int32_t count, POINT* points)> kImageControlViewToPicture{100, 38}; // in place
constexpr ToImageControl<void(int32_t count, POINT* points)> kImageControlPictureToView{100, 39};
constexpr ToImageControl<bool(int32_t grade)> kImageControlSetQuality{100, 40}; // 0 to 2
constexpr ToImageControl<void(int32_t isOn)> kImageControlSetColorManaged{100, 41};
// As kImageControlRedraw, with the next paint.
constexpr ToImageControl<void(Unused, const RECT* part)> kImageControlInvalidate{100, 42};
constexpr ToImageControl<void()> kImageControlUpdate{100, 43}; // the child window paints what is invalid
constexpr ToImageControl<void(ScrollBarMode mode)> kImageControlSetScrollBarMode{100, 44};
// The child window paints without a buffer.
constexpr ToImageControl<void(int32_t isOn)> kImageControlSetDirectPaint{100, 45};
constexpr ToImageControl<int32_t()> kImageControlGetDirectPaint{100, 46};
constexpr ToImageControl<bool(Unused, const SelectionOutlineRecord*)> kImageControlShowSelectionOn{100, 47};
// -> layer element, the caller's, for the view's cache. The layer stays the view's.
constexpr ToImageControl<ZelObject()> kImageControlGetCache{100, 48};
// The callback may refuse.
constexpr ToImageControl<void(int32_t origin)> kImageControlScrollVertically{100, 8192};
constexpr ToImageControl<void(int32_t origin)> kImageControlScrollHorizontally{100, 8193};
// From the child window.
constexpr ToImageControl<void(HDC context, const RECT* area)> kImageControlPainted{100, 8195};

// What the ImageControlCallback of a control hears. Besides the codes below, each input comes with the code
// of its tool message (kToolPointerDown.code and so on) after the tool had it: b the input record.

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

// ---- 101: view image, through which the skin reads the view's cache

constexpr MessageOf<void(ZelLayer* layer, ZelObject control)> kViewImageBind{101, 0}; // the engine's, or null

// ---- 102: tool. Input comes with the image control (null from its child window) and the address of its
// record, which begins with a point in view coordinates; the answer is whether the tool made something of it.
// Input that is not named here comes with its own code. Parameters are those of the class, which says so
// where it writes into them.

using ToolInput = MessageOf<bool(ZelObject control, const POINT* point)>;

constexpr MessageOf<bool(ZelObject control, ZelView* view)> kToolAttach{102, 0};  // both null to detach
constexpr MessageOf<void(ZelObject* control, ZelView** view)> kToolQuery{102, 1}; // each may be null
constexpr MessageOf<bool()> kToolAppliesItself{102, 2};                           // as kOperAppliesItself
constexpr MessageOf<bool()> kToolWorksOnSelection{102, 3};                        // as kOperWorksOnSelection
constexpr MessageOf<void(ZelObject control, const void* parameters)> kToolStartPreview{102, 4};
constexpr MessageOf<int32_t(ZelObject control, const void* parameters)> kToolApply{102, 5}; // -> by class
constexpr MessageOf<bool(ZelObject control, const void* parameters)> kToolSetParams{102, 6};
// The window was deactivated: give up the gesture.
constexpr ToolInput kToolCancel{102, 13};
// Panning and zooming end as with kToolPointerUp.
constexpr ToolInput kToolEndDrag{102, 2008};
// Renders what the gesture holds back.
constexpr ToolInput kToolRefresh{102, 2010};
constexpr MessageOf<void(Unused, ZelObject control)> kToolForgetSource{102, 2012};
constexpr MessageOf<void(Unused, ZelObject picture)> kToolSetSourcePicture{102, 2016};
// A part of the child window, to draw over.
constexpr MessageOf<void(HDC context, const RECT* area)> kToolPainted{102, 8195};
constexpr ToolInput kToolPointerDown{102, 8197};
constexpr ToolInput kToolPointerMove{102, 8198};
constexpr ToolInput kToolPointerUp{102, 8199};
constexpr ToolInput kToolRightDown{102, 8200};
constexpr ToolInput kToolRightUp{102, 8201};
constexpr ToolInput kToolDoubleClick{102, 8208};
constexpr ToolInput kToolRightDoubleClick{102, 8209};
// In thousandths; 0 ends the stroke.
constexpr MessageOf<bool(int32_t pressure, const POINT* point)> kToolStrokeInput{102, 8211};

// The parameters of kClassSelectionDragTool.
struct SelectionDragParams {
    int32_t picksLayer; // the topmost one under the pointer instead of the current one
    int32_t moves;      // 0: the selected pixels are copied
};

// What its kToolApply takes, to move by code: a distance in pixels of the picture.
constexpr MessageOf<void(bool moves, const POINT* distance)> kSelectionDragApply{kToolApply.group,
                                                                                 kToolApply.code};

// ---- 103: operation. Its parent class answers 1 to all four.

// Hangs a LayerEffect on the edit layer.
constexpr MessageOf<void(ZelObject control, const void* parameters)> kOperPreview{103, 0};
// -> the new layer for the place of the edit layer, or null. The tool list takes it over. It is a Word, since
// it may be a layer of the engine or a layer element.
constexpr MessageOf<Word(ZelObject control, const void* parameters)> kOperApply{103, 1};
// The tool list exchanges no layer and records no step.
constexpr MessageOf<bool()> kOperAppliesItself{103, 2};
// The edit layer is a floating one of the selection.
constexpr MessageOf<bool()> kOperWorksOnSelection{103, 3};

// The parameters of kClassZoomOper.
struct ZoomParams {
    const POINT* centre; // of the view, where the picture stays in place; null: the view's middle
    ZoomFactor zoom;
};

// ---- 104 to a tool list: the container of a control's tools and operations

constexpr MessageOf<ZelObject(Unused, uint32_t childClass)> kToolListFind{104, 0}; // of exactly that class
constexpr MessageOf<void(ZelObject picture)> kToolListSetPicture{104, 2};          // borrowed
// The engine's, that the operation is to work on.
constexpr MessageOf<ZelLayer*()> kToolListGetEditLayer{104, 3};
constexpr MessageOf<bool(uint32_t childClass, const void* parameters)> kToolListStartPreview{104, 4};
constexpr MessageOf<bool()> kToolListEndPreview{104, 5};
// -> false when no layer came of it
constexpr MessageOf<bool(uint32_t childClass, const void* parameters)> kToolListApply{104, 6};
constexpr MessageOf<ZelObject()> kToolListGetEditElement{104, 7}; // of the edit layer, borrowed

// ---- 104 to a picture element. Layers count from 1, the lowest. The element of a layer in the picture, of
// its mask, its floating layer or of the selection is borrowed: it stays with the layer. "-> code" is the
// engine's result, 0 or an ImagingError.

struct ActionQuery; // of actions, below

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

constexpr MessageOf<bool(Unused, const SIZE* size)> kPictureCreate{104, 0};
// All layers without a record. -> code
constexpr MessageOf<int32_t(const PictureLoadRecord* record, const char16_t* path)> kPictureLoad{104, 1};
constexpr MessageOf<int32_t(PictureSaveRecord* record, const char16_t* path)> kPictureSave{104, 2}; // -> code
constexpr MessageOf<bool(Unused, SIZE* size)> kPictureGetSize{104, 3};
constexpr MessageOf<int32_t()> kPictureGetLayerCount{104, 5};
constexpr MessageOf<ZelObject(int32_t index)> kPictureGetLayer{104, 6};
// -1 is on top. The picture takes over the caller's reference when it answers true.
constexpr MessageOf<bool(int32_t position, ZelObject layer)> kPictureInsertLayer{104, 7};
constexpr MessageOf<ZelObject(int32_t index)> kPictureRemoveLayer{104, 8}; // -> the layer, the caller's
constexpr MessageOf<bool(int32_t index, int32_t other)> kPictureSwapLayers{104, 9};
constexpr MessageOf<ZelObject()> kPictureGetCurrentLayer{104, 10};
constexpr MessageOf<bool(int32_t index)> kPictureSetCurrentIndex{104, 11};
constexpr MessageOf<bool()> kPictureIsModified{104, 12};
constexpr MessageOf<void(bool isModified)> kPictureSetModified{104, 13};
// -> bytes stored
constexpr MessageOf<int32_t(Unused, const PicturePropertyRecord* record)> kPictureSetProperty{104, 14};
// -> its size, 0 when it is not there
constexpr MessageOf<int32_t(Unused, const PicturePropertyRecord* record)> kPictureGetProperty{104, 15};
// All without an area, and over nothing without a background. -> layer element, the caller's
constexpr MessageOf<ZelObject(const RECT* area, const BlockRecord* background)> kPictureFlatten{104, 16};
constexpr MessageOf<ZelPicture*()> kPictureGetHandle{104, 17}; // the engine's picture
constexpr MessageOf<bool(int32_t bitsPerPixel)> kPictureSetDepth{104, 18};
constexpr MessageOf<int32_t()> kPictureGetDepth{104, 19};
constexpr MessageOf<bool(int32_t steps)> kPictureSetUndoCapacity{104, 20}; // a new picture keeps none
constexpr MessageOf<int32_t()> kPictureGetUndoCapacity{104, 21};
constexpr MessageOf<bool(HANDLE palette)> kPictureSetPalette{104, 22}; // a heap block of a LayerPalette
constexpr MessageOf<HANDLE()> kPictureGetPalette{104, 23};
// The picture takes over the reference to the layer element, or gets null. -> the one before, the caller's,
// or null
constexpr MessageOf<ZelObject(ZelObject selection)> kPictureSetSelection{104, 24};
constexpr MessageOf<ZelObject()> kPictureGetSelection{104, 25};
constexpr MessageOf<void(bool isOn)> kPictureSetRecordsUndo{104, 26}; // off in a new picture
constexpr MessageOf<bool()> kPictureGetRecordsUndo{104, 27};
constexpr MessageOf<void(int32_t dotsPerInch)> kPictureSetResolutionX{104, 28};
constexpr MessageOf<int32_t()> kPictureGetResolutionX{104, 29};
constexpr MessageOf<void(int32_t dotsPerInch)> kPictureSetResolutionY{104, 30};
constexpr MessageOf<int32_t()> kPictureGetResolutionY{104, 31};
constexpr MessageOf<bool()> kPictureClearHistory{104, 32};
constexpr MessageOf<int32_t()> kPictureUndo{104, 33}; // as zelUndoAction
constexpr MessageOf<int32_t()> kPictureRedo{104, 34}; // as zelRedoAction
// Of all layers composed.
constexpr MessageOf<bool(Unused, const LayerBitsRecord* bits)> kPictureReadBits{104, 35};
constexpr MessageOf<int32_t()> kPictureGetCurrentIndex{104, 36};
constexpr MessageOf<int32_t(int32_t steps)> kPictureSeekAction{104, 37}; // as zelSeekAction
// As zelGetPictureAction.
constexpr MessageOf<int32_t(int32_t offset, ActionQuery* query)> kPictureGetAction{104, 38};
constexpr MessageOf<int32_t(Unused, char16_t* path)> kPictureGetPath{104, 39}; // of 260 units -> bytes
constexpr MessageOf<int32_t()> kPictureGetFormat{104, 40}; // -> ImageFormatId of its file, or -1
constexpr MessageOf<bool(Unused, const SIZE* size)> kPictureSetSize{104, 41}; // the layers stay as they are
constexpr MessageOf<int32_t(Unused, const char16_t* path)> kPictureSetPath{104, 42};    // -> bytes
constexpr MessageOf<int32_t(int32_t format)> kPictureSetFormat{104, 43};                // -> bytes
constexpr MessageOf<int32_t(Unused, ZelObject source)> kPictureCopyProperties{104, 44}; // -> code
// A ConvertMode. -> picture element, the caller's
constexpr MessageOf<ZelObject(int32_t mode, const FilterProgress* progress)> kPictureConvert{104, 45};
constexpr MessageOf<void(bool isOn)> kPictureSetShowsLevels{104, 47};
// As zelSetExifInfo and zelGetExifInfo.
constexpr MessageOf<int32_t(Unused, const PicturePropertyRecord* record)> kPictureSetMetadata{104, 48};
constexpr MessageOf<int32_t(Unused, const PicturePropertyRecord* record)> kPictureGetMetadata{104, 49};
// As kPictureLoad and kPictureSave.
constexpr MessageOf<int32_t(const PictureLoadRecord* record, ZelFSRef* file)> kPictureLoadRef{104, 50};
constexpr MessageOf<int32_t(PictureSaveRecord* record, ZelFSRef* file)> kPictureSaveRef{104, 51};
constexpr MessageOf<int32_t(Unused, const TargetBitsRecord* bits)> kPictureReadTargetBits{104, 52}; // -> code
constexpr MessageOf<bool(Unused, const POINT* point)> kPictureIsPointSelected{104, 53};
constexpr MessageOf<int32_t(PictureSaveRecord* record, ZelFSRef* file)> kPictureExportRef{104, 54};
constexpr MessageOf<int32_t(Unused, const TargetBitsRecord* bits)> kPictureReadPrintBits{104, 55}; // -> code
// Only with a single layer.
constexpr MessageOf<bool(int32_t bitsPerPixel, const SIZE* size)> kPictureResizeBitmap{104, 56};
constexpr MessageOf<ZelPicture*()> kPictureGetDocument{104, 57}; // the same as kPictureGetHandle

// ---- 105: layer element. It destroys its layer, with mask and floating layer, when it ends. "-> new" is a
// new layer element, the caller's, or null.

// 4 to 7 mean 8, 24, 24 and 16 bits again.
enum class LayerConversion : int32_t { kTo48 = 0, kTo8 = 1, kTo24 = 2, kTo16 = 3 };

constexpr MessageOf<bool(Unused, const RECT* rect)> kLayerCreate{105, 0}; // in picture coordinates
constexpr MessageOf<void(int32_t bytes, const char16_t* name)> kLayerSetName{105, 1};
constexpr MessageOf<int32_t(int32_t bytes, char16_t* name)> kLayerGetName{105, 2}; // -> bytes
constexpr MessageOf<void(ZelObject picture)> kLayerSetOwner{105, 3};
constexpr MessageOf<ZelObject()> kLayerGetOwner{105, 4};                   // -> picture element
constexpr MessageOf<void(Unused, const RECT* rect)> kLayerSetRect{105, 5}; // the mask goes along
constexpr MessageOf<bool(Unused, RECT* rect)> kLayerGetRect{105, 6};
constexpr MessageOf<int32_t()> kLayerGetIndex{105, 7};            // in its picture
constexpr MessageOf<void(bool isLinked)> kLayerSetLinked{105, 8}; // it moves with any layer that is dragged
constexpr MessageOf<bool()> kLayerIsLinked{105, 9};
constexpr MessageOf<bool(int32_t opacity)> kLayerSetOpacity{105, 10}; // 0 to 255
constexpr MessageOf<int32_t()> kLayerGetOpacity{105, 11};
// A heap block of a LayerPalette, which the layer then owns.
constexpr MessageOf<void(HANDLE palette)> kLayerSetPalette{105, 12};
constexpr MessageOf<HANDLE()> kLayerGetPalette{105, 13};
constexpr MessageOf<void(bool isVisible)> kLayerSetVisible{105, 14};
constexpr MessageOf<bool()> kLayerIsVisible{105, 15};
constexpr MessageOf<bool(int32_t bitsPerPixel)> kLayerSetDepth{105, 16};
constexpr MessageOf<int32_t()> kLayerGetDepth{105, 17};
constexpr MessageOf<void(bool isOn)> kLayerSetCoverageLock{105, 18};
constexpr MessageOf<bool()> kLayerGetCoverageLock{105, 19};
constexpr MessageOf<bool(int32_t value)> kLayerFill{105, 20}; // a COLORREF or grey; only at 8 and 24 bits
constexpr MessageOf<bool(Unused, const LayerBitsRecord* bits)> kLayerWriteBits{105, 21};
constexpr MessageOf<bool(Unused, const LayerBitsRecord* bits)> kLayerReadBits{105, 22};
constexpr MessageOf<bool(EnumBlockCallback callback, void* user)> kLayerEnumBlocks{105, 23};
constexpr MessageOf<bool(int32_t kind)> kLayerSetContentKind{105, 24}; // a LayerContentKind
constexpr MessageOf<int32_t()> kLayerGetContentKind{105, 25};
// To these two: a layer element, whose reference the layer takes over, or null. The one before is the
// caller's.
constexpr MessageOf<bool(ZelObject floating)> kLayerSetFloat{105, 26};
constexpr MessageOf<bool(ZelObject mask)> kLayerSetMask{105, 28};
constexpr MessageOf<ZelObject()> kLayerGetFloat{105, 27}; // borrowed, or null
constexpr MessageOf<ZelObject()> kLayerGetMask{105, 29};  // the same
// The pixels are copied or cut. -> new
constexpr MessageOf<ZelObject(ZelObject selection, bool copies)> kLayerCreateFloat{105, 30};
constexpr MessageOf<ZelObject()> kLayerMergeFloat{105, 31}; // -> new
// The engine's or null; the one before is the caller's.
constexpr MessageOf<void(ZelLayer* layer)> kLayerBind{105, 32};
constexpr MessageOf<ZelLayer*()> kLayerGetHandle{105, 33};                        // the engine's layer
constexpr MessageOf<void(int32_t count, POINT* points)> kLayerToPicture{105, 36}; // in place
constexpr MessageOf<void(int32_t count, POINT* points)> kLayerFromPicture{105, 37};
constexpr MessageOf<int32_t(Unused, const TextLayerRecord* text)> kLayerSetText{105, 39};
// The caller frees the text block. -> bytes
constexpr MessageOf<int32_t(Unused, TextLayerRecord* text)> kLayerGetText{105, 40};
constexpr MessageOf<ZelObject(HANDLE bitmap)> kLayerFromBitmap{105, 42}; // packed, in global memory -> new
constexpr MessageOf<ZelObject(bool withoutPixels)> kLayerClone{105, 48}; // never with its mask -> new
// Data of the host's own. -> bytes
constexpr MessageOf<int32_t(int32_t bytes, void* data)> kLayerGetExtra{105, 49};
constexpr MessageOf<int32_t(int32_t bytes, const void* data)> kLayerSetExtra{105, 50};
// -> new, for a reduced copy that stays the layer's
constexpr MessageOf<ZelObject(int32_t width)> kLayerGetReduced{105, 51};
// These leave the layer as it is -> new. The records are those of ops/ops.h; the progress may be null.
constexpr MessageOf<ZelObject(FilterProgress*, const ResizeParams*)> kLayerResize{105, 34};
constexpr MessageOf<ZelObject(ZelObject mask)> kLayerCrop{105, 35}; // null for a plain copy
constexpr MessageOf<ZelObject(FilterProgress*, const CropResizeParams*)> kLayerCropResize{105, 38};
// The angle comes back as 0 to 359.
constexpr MessageOf<ZelObject(FilterProgress*, RotateParams*)> kLayerRotate{105, 41};
constexpr MessageOf<ZelObject(Unused, const TransformRecord*)> kLayerTransform{105, 43};
constexpr MessageOf<ZelObject(const FilterProgress*, LayerConversion)> kLayerConvert{105, 44};
constexpr MessageOf<ZelObject(const FilterProgress*, const AddShadowParams*)> kLayerCreateShadow{105, 45};
// Left and right change places, else top and bottom.
constexpr MessageOf<ZelObject(FilterProgress*, bool horizontally)> kLayerFlip{105, 46};
constexpr MessageOf<ZelObject(const RECT* crop, const TransformRecord*)> kLayerTransformInto{105, 47};

// ---- 112: action element, one step of a picture's history. Its creator keeps the reference that it got and
// releases it when its callback hears kActionDropped.

// The engine's property in which an action knows its element.
constexpr PropertyId<ZelAction, ZelObject> kActionElementProperty{-1000};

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

// The word is for the callback.
constexpr MessageOf<bool(intptr_t creatorWord, const ActionDescriptor* descriptor)> kActionCreate{112, 0};
// -> whether it is in the list. A refused action hears kActionDropped before the answer comes.
constexpr MessageOf<bool(ZelObject action)> kActionInsertInAction{112, 1};
constexpr MessageOf<bool(ZelObject picture)> kActionInsertInPicture{112, 2};
constexpr MessageOf<void(ZelAction* action)> kActionBind{112, 3};                         // the engine's
constexpr MessageOf<int32_t(int32_t steps)> kActionSeek{112, 5};                          // as zelSeekAction
constexpr MessageOf<int32_t(int32_t offset, ActionQuery* query)> kActionGetChild{112, 6}; // as zelGetAction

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
