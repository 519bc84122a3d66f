// Every message that crosses the libraries of the skin, by the name of who gets it. Behind some stands what
// their types and names don't say; after "->", of the answer.
//
// The controls have theirs in skin/controls/controls.h.
#pragma once

#include "platform/windows/window_classes.h"
#include "skin/engine/classes.h"
#include "skin/engine/records.h"

// A message that only controls of one class know. The program can't send it to others
// (app/shell/windows/control.h).
template <uint32_t kind, class Signature>
struct MessageTo : MessageOf<Signature> {};

// ---- 1: whatever has a place and a size (elements, image sets, canvases)

// Answers the height of its content; `content` gets {0, its width}.
constexpr MessageOf<int32_t(int32_t width, SIZE* content)> kMeasure{1, 2};
constexpr MessageOf<bool(Unused, SIZE* size)> kGetSize{1, 3};
constexpr MessageOf<bool(Unused, POINT* position)> kGetPosition{1, 4};
constexpr MessageOf<void(Unused, const SIZE* size)> kSetSize{1, 5};
constexpr MessageOf<void(Unused, const POINT* position)> kSetPosition{1, 6};
constexpr MessageOf<void()> kPrepareDrawing{1, 0x80000000};
constexpr MessageOf<void(bool measureAgain, SIZE* size)> kGetPreferredSize{1, 0x80000002};

// ---- 2: surface root (joins a surface with its tree of elements)

constexpr MessageOf<void(ZelObject surface, PaintRecord* record)> kRootPaintAll{2, 1};
constexpr MessageOf<ZelObject()> kRootGetElement{2, 2};
constexpr MessageOf<void(Unused, ZelObject element)> kRootSetElement{2, 3};
constexpr MessageOf<ZelObject()> kRootGetSurface{2, 4};
constexpr MessageOf<void(Unused, ZelObject surface)> kRootSetSurface{2, 5};
constexpr MessageOf<ZelObject(int32_t kind, const POINT* clientPoint)> kRootHitTest{2, 6}; // -> element
constexpr MessageOf<bool(Unused, ZelObject layoutFile)> kRootLoad{2, 7};
constexpr MessageOf<void()> kRootRepaintChanged{2, 8}; // the elements that asked for it
constexpr MessageOf<void(PointerEvent event, const PointerRecord* record)> kRootPointerEvent{2, 9};
constexpr MessageOf<void(Unused, const POINT* origin)> kRootSetOrigin{2, 10};
// On: notifications without a handler go to the parents.
constexpr MessageOf<void(int32_t isOn)> kRootSetBubbling{2, 11};
constexpr MessageOf<void(ZelObject surface, PaintRecord* record)> kRootPaint{2, 12}; // what its test accepts
constexpr MessageOf<void(uint32_t requests)> kRootRequest{2, 0x80000000};            // kRequest... bits
constexpr MessageOf<int32_t()> kRootGetBubbling{2, 0x80000001};                      // as it was set
constexpr MessageOf<void(ZelObject element)> kRootQueueRepaint{2, 0x80000002};
constexpr MessageOf<void(ZelObject element)> kRootUnqueueRepaint{2, 0x80000003};

constexpr int kRequestPaint = 1;
constexpr int kRequestParts = 2; // what there is to draw has changed

// ---- 3: element

// Where the name of an animation goes.
struct NameRequest {
    char* buffer;
    int32_t size;
};

struct StateChange {
    uint32_t mask;
    uint32_t on;
};

struct PropertyRequest {
    AnimatedProperty* property;
    ZelObject layoutFile;
};

// The record differs with the input: a WheelRecord for the wheel, a PointerRecord for what else the pointer
// does. Answers what the handler makes of a key.
constexpr MessageOf<intptr_t(Input input, Word record)> kElementInput{3, 1};
constexpr MessageOf<void()> kElementRedraw{3, 2};                          // measures, lays out and repaints
constexpr MessageOf<void(Unused, const RECT* clip)> kElementRepaint{3, 3}; // in surface coordinates, or null
constexpr MessageOf<void()> kElementLayoutChanged{3, 4};
constexpr MessageOf<bool(Unused, POINT* position)> kElementGetSurfacePosition{3, 5};
constexpr MessageOf<ZelObject()> kElementGetRoot{3, 6};      // -> surface root
constexpr MessageOf<bool()> kElementIsVisible{3, 7};         // with all its ancestors
constexpr MessageOf<bool(bool on)> kElementSetVisible{3, 8}; // -> whether it is visible then
constexpr MessageOf<bool()> kElementIsEnabled{3, 9};
constexpr MessageOf<bool(bool on)> kElementSetEnabled{3, 10};
// Without a new parent it is only taken out. Positions as in kNodeMove.
constexpr MessageOf<bool(ZelObject newParent, Word position)> kElementMove{3, 11};
constexpr MessageOf<ZelObject()> kElementGetParent{3, 12};
constexpr MessageOf<ZelObject(int32_t kind, const POINT* point)> kElementHitTest{3, 13}; // -> element
constexpr MessageOf<bool(int32_t kind, const POINT* point)> kElementIsInside{3, 14};
constexpr MessageOf<void(uint32_t before)> kElementStateChanged{3, 15};
// What the parameter is stands beside the code (kNotify...).
constexpr MessageOf<intptr_t(uint32_t code, Word param)> kElementNotify{3, 16}; // -> the last answer
constexpr MessageOf<uint32_t()> kElementGetState{3, 17};                        // -> kState... bits
constexpr MessageOf<void(ControlHandler handler, Word user)> kElementSetHandler{3, 18};
constexpr MessageOf<int32_t(int32_t size, char* buffer)> kElementGetName{3, 19}; // -> length
constexpr MessageOf<void(Unused, const char* name)> kElementSetName{3, 20};
constexpr MessageOf<void()> kElementRelayout{3, 21}; // everything below it
constexpr MessageOf<int32_t(bool withEmpty)> kElementPartCount{3, 22};
constexpr MessageOf<ZelObject(bool withEmpty, int32_t index)> kElementGetPart{3, 23}; // -> image set
constexpr MessageOf<void(int32_t index, ZelObject imageSet)> kElementSetPart{3, 24};
constexpr MessageOf<int32_t()> kElementGetWidthMode{3, 27}; // -> kSize...
constexpr MessageOf<void(int32_t mode)> kElementSetWidthMode{3, 28};
constexpr MessageOf<int32_t()> kElementGetHeightMode{3, 29};
constexpr MessageOf<void(int32_t mode)> kElementSetHeightMode{3, 30};
constexpr MessageOf<bool(Unused, SIZE* size)> kElementGetMinimumSize{3, 31};
constexpr MessageOf<void(Unused, const SIZE* size)> kElementSetMinimumSize{3, 32};
constexpr MessageOf<bool(Unused, SIZE* spec)> kElementGetSpec{3, 33}; // for kSizeFixed and kSizeWeighted
constexpr MessageOf<void(Unused, const SIZE* spec)> kElementSetSpec{3, 34};
constexpr MessageOf<ZelObject()> kElementGetTooltip{3, 35}; // -> string
constexpr MessageOf<void(Unused, const char* text)> kElementSetTooltipA{3, 36};
constexpr MessageOf<void(Unused, PaintRecord* record)> kElementPainted{3, 37};
constexpr MessageOf<int32_t()> kElementGetAlignment{3, 40}; // across its line: kPlaced...
constexpr MessageOf<void(int32_t alignment)> kElementSetAlignment{3, 41};
constexpr MessageOf<intptr_t(int32_t pass, KeyRecord* record)> kElementKey{3, 42}; // -> 0: not taken
// Answers what kElementRemoveListener takes.
constexpr MessageOf<intptr_t(ElementListener listener, Word user)> kElementAddListener{3, 44};
constexpr MessageOf<void(Unused, intptr_t handle)> kElementRemoveListener{3, 45};
constexpr MessageOf<void(Unused, char* buffer)> kElementGetFocusGroupName{3, 49}; // of 32 bytes
constexpr MessageOf<ZelObject()> kElementGetFocusGroup{3, 50};
constexpr MessageOf<void()> kElementSurfaceChanged{3, 51};
// The child that asks for itself, or null.
constexpr MessageOf<bool(int32_t inFocusGroup, ZelObject child)> kElementCanTakeFocus{3, 52};
constexpr MessageOf<void(int32_t key, int32_t modifiers)> kElementSetAccelerator{3, 53};
constexpr MessageOf<ZelObject()> kElementGetFocusTarget{3, 54}; // takes the focus in its place
// The buffer for the name has 32 bytes or is null.
constexpr MessageOf<void(int32_t* id, char* name)> kElementGetCursor{3, 55};
constexpr MessageOf<void()> kElementShowCursor{3, 56};
constexpr MessageOf<void()> kElementDropDrag{3, 57};
constexpr MessageOf<void(int32_t isOn)> kElementSetTakesFocus{3, 58};
constexpr MessageOf<ZelObject()> kElementGetFocusParent{3, 59}; // -> the parent that takes the focus, or null
constexpr MessageOf<void(bool on)> kElementSetFocusToParent{3, 60};
constexpr MessageOf<bool(Unused, const char* name)> kElementSetFocusGroupName{3, 61};
constexpr MessageOf<void(int32_t id, const char* name)> kElementSetCursor{3, 62};
constexpr MessageOf<HRGN()> kElementGetAttachedRegion{3, 63};
constexpr MessageOf<void(bool on)> kElementSetTakesDoubleClicks{3, 64};
constexpr MessageOf<bool()> kElementTakesDoubleClicks{3, 65};
constexpr MessageOf<ZelObject(Unused, PopupParamA* popup)> kElementOpenPopupA{3, 66}; // -> surface
constexpr MessageOf<HWND()> kElementGetWindow{3, 76};
constexpr MessageOf<HWND()> kElementFindWindow{3, 77}; // through the ancestors
constexpr MessageOf<ControlHandler(Unused, intptr_t* user)> kElementGetHandler{3, 78};
constexpr MessageOf<void(Unused, const char16_t* text)> kElementSetTooltip{3, 79};
constexpr MessageOf<void()> kElementDropTooltip{3, 80};
constexpr MessageOf<ZelObject(Unused, PopupParam* popup)> kElementOpenPopup{3, 82}; // -> surface
// A layout file, the caller's, of this source or of the element's own.
constexpr MessageOf<ZelObject(Unused, LayoutSource* source)> kElementGetLayoutFile{3, 83};
// What is drawn: the parts, or the fade that takes their place.
constexpr MessageOf<int32_t(bool withEmpty)> kElementDrawnPartCount{3, 84};
constexpr MessageOf<ZelObject(bool withEmpty, int32_t index)> kElementGetDrawnPart{3, 85};
// Animations that this element's notifications and states start and stop.
constexpr MessageOf<void(const char* name)> kElementAddStartedAnimation{3, 86};
constexpr MessageOf<int32_t()> kElementStartedAnimationCount{3, 87};
constexpr MessageOf<void(int32_t index)> kElementRemoveStartedAnimation{3, 88};
constexpr MessageOf<int32_t(int32_t index, const NameRequest* request)> kElementGetStartedAnimation{3, 89};
constexpr MessageOf<void(const char* name)> kElementAddStoppedAnimation{3, 90};
constexpr MessageOf<int32_t()> kElementStoppedAnimationCount{3, 91};
constexpr MessageOf<void(int32_t index)> kElementRemoveStoppedAnimation{3, 92};
constexpr MessageOf<int32_t(int32_t index, const NameRequest* request)> kElementGetStoppedAnimation{3, 93};
// The name of the element or state set that draws it, or null.
constexpr MessageOf<void(const char* name)> kElementSetFadeName{3, 94};
constexpr MessageOf<int32_t(int32_t size, char* buffer)> kElementGetFadeName{3, 95};
// Low ones get space first. Answers the one before.
constexpr MessageOf<int32_t(int32_t priority)> kElementSetPriority{3, 96};
constexpr MessageOf<int32_t()> kElementGetPriority{3, 97};
constexpr MessageOf<bool(Unused, SIZE* size)> kElementGetMaximumSize{3, 98};
constexpr MessageOf<void(Unused, const SIZE* size)> kElementSetMaximumSize{3, 99};

constexpr MessageOf<void()> kElementLayOut{3, 0x80000000};
constexpr MessageOf<void(Unused, const POINT* position)> kElementPlace{3, 0x80000001};
constexpr MessageOf<void(Unused, const SIZE* size)> kElementSetActualSize{3, 0x80000002};
constexpr MessageOf<void(Unused, ZelObject parent)> kElementPassParent{3, 0x80000003};
constexpr MessageOf<void(Unused, SIZE* size)> kElementGetRequestedSize{3, 0x80000004};
constexpr MessageOf<void(Unused, const SIZE* size)> kElementSetRequestedSize{3, 0x80000005};
constexpr MessageOf<void(Unused, POINT* position)> kElementGetLayoutPosition{3, 0x80000006};
// Answers whether it changed.
constexpr MessageOf<bool(bool leavesParts, const SIZE* content)> kElementFinishSize{3, 0x80000007};
constexpr MessageOf<bool(Unused, RECT* bounds)> kElementGetBounds{3, 0x80000008}; // in surface coordinates
// In surface coordinates.
constexpr MessageOf<bool(Unused, POINT* origin)> kElementGetPartsOrigin{3, 0x80000009};
constexpr MessageOf<bool(Unused, SIZE* size)> kElementGetPartsSize{3, 0x8000000a};
constexpr MessageOf<bool(Unused, RECT* bounds)> kElementGetVisibleBounds{3, 0x8000000b};
constexpr MessageOf<bool(Unused, LayoutSpec* spec)> kElementGetLayoutSpec{3, 0x8000000c};
constexpr MessageOf<int32_t()> kElementGetLayoutKind{3, 0x8000000d}; // -> kLayout...
constexpr MessageOf<void()> kElementHasTimer{3, 0x8000000e};
constexpr MessageOf<void()> kElementHasNoTimer{3, 0x8000000f};
// These four set without laying out or telling anybody.
constexpr MessageOf<void(Unused, const SIZE* size)> kElementStoreMinimumSize{3, 0x80000010};
constexpr MessageOf<void(Unused, const SIZE* spec)> kElementStoreSpec{3, 0x80000011};
constexpr MessageOf<void(bool on)> kElementStoreVisible{3, 0x80000012};
constexpr MessageOf<void(bool on)> kElementStoreEnabled{3, 0x80000013};
constexpr MessageOf<void(Unused, NotifyBubbleRecord* record)> kElementBubble{3, 0x80000014};
constexpr MessageOf<void(Unused, const StateChange* change)> kElementChangeState{3, 0x80000015};
constexpr MessageOf<void()> kElementLeaveFocus{3, 0x80000016};
constexpr MessageOf<void()> kElementUpdateChildrenBounds{3, 0x80000017};
constexpr MessageOf<void(int32_t before, int32_t now)> kElementTriggerState{3, 0x80000019};
constexpr MessageOf<bool()> kElementHidesChildren{3, 0x8000001a}; // walks don't enter them
// Answers the size of the property's value; with a request, whether the file had one.
constexpr MessageOf<int32_t(uint32_t tag, const PropertyRequest* request)> kElementGetAnimatedProperty{
    3, 0x8000001b};
constexpr MessageOf<void()> kElementTriggerPresentState{3, 0x8000001c};

// ---- 4: container

// The first child (from 1) of the centred and of the end group; 0 for none. {1, 0} centres all, {0, 1} moves
// all to the end.
struct AlignmentSplit {
    int32_t centre, end;
};

constexpr MessageOf<int32_t()> kContainerChildCount{4, 5};
constexpr MessageOf<ZelObject(int32_t index)> kContainerGetChild{4, 6};
constexpr MessageOf<void(int32_t count, const HandlerBinding* bindings)> kContainerBindHandlers{4, 9};
constexpr MessageOf<ZelObject(bool atAnyDepth, const char* name)> kContainerFind{4, 12}; // -> element
constexpr MessageOf<void(int32_t order, const NodeWalk* walk)> kContainerWalk{4, 13};    // kWalk...
constexpr MessageOf<int32_t()> kContainerGetBackgroundMode{4, 14};
constexpr MessageOf<void(int32_t mode)> kContainerSetBackgroundMode{4, 15}; // kBackground...
constexpr MessageOf<bool(Unused, SIZE* size)> kContainerGetChildrenSize{4, 16};
constexpr MessageOf<int32_t()> kContainerGetLayoutBoundary{4, 17};
constexpr MessageOf<void(int32_t boundary)> kContainerSetLayoutBoundary{4, 18};
constexpr MessageOf<void()> kContainerMakeBackground{4, 0x80000000};
// Positions as in kNodeInsertChild.
constexpr MessageOf<bool(ZelObject child, Word position)> kContainerInsert{4, 0x80000001};
constexpr MessageOf<bool(Unused, ZelObject child)> kContainerRemove{4, 0x80000002};
constexpr MessageOf<int32_t()> kContainerGetSpacing{4, 0x80000003};
constexpr MessageOf<void(int32_t spacing)> kContainerSetSpacing{4, 0x80000004};
constexpr MessageOf<int32_t()> kContainerGetLineSpacing{4, 0x80000005};
constexpr MessageOf<void(int32_t spacing)> kContainerSetLineSpacing{4, 0x80000006};
constexpr MessageOf<bool()> kContainerIsHorizontal{4, 0x80000007};
constexpr MessageOf<void(bool on)> kContainerSetHorizontal{4, 0x80000008};
constexpr MessageOf<bool()> kContainerWraps{4, 0x80000009};
constexpr MessageOf<void(bool on)> kContainerSetWraps{4, 0x8000000a};
constexpr MessageOf<bool(Unused, AlignmentSplit* split)> kContainerGetAlignmentSplit{4, 0x8000000b};
constexpr MessageOf<void(Unused, const AlignmentSplit* split)> kContainerSetAlignmentSplit{4, 0x8000000c};
constexpr MessageOf<void(Unused, ZelObject surfaceRoot)> kContainerSetRoot{4, 0x8000000e};
constexpr MessageOf<ZelObject()> kContainerGetRoot{4, 0x8000000f};     // -> surface root
constexpr MessageOf<void(bool on)> kContainerSetFrozen{4, 0x80000010}; // the children stay where they are

constexpr int kBackgroundWhole = 0;
constexpr int kBackgroundInsideInsets = 1;
constexpr int kBackgroundBehindChildren = 2;

// ---- 5: canvas (one layer of an image set). A plane is kPlaneColor or kPlaneAlpha.

constexpr MessageOf<ZelObject(int32_t plane)> kCanvasGetPicture{5, 1}; // -> image
constexpr MessageOf<bool(int32_t plane, ZelObject image)> kCanvasSetPicture{5, 2};
constexpr MessageOf<bool()> kCanvasIsActive{5, 3};
constexpr MessageOf<void(bool on)> kCanvasSetActive{5, 4};
constexpr MessageOf<void(Unused, RECT* visible)> kCanvasGetVisible{5, 5};
constexpr MessageOf<void(Unused, const RECT* visible)> kCanvasSetVisible{5, 6};
constexpr MessageOf<int32_t(Unused, int32_t* alpha)> kCanvasGetAlpha{5, 7}; // 1 on entry
constexpr MessageOf<bool(bool quietly, const CanvasSetting* setting)> kCanvasSet{5, 8};
constexpr MessageOf<void(Unused, ZelObject imageSet)> kCanvasSetOwner{5, 0x80000000};
// A canvas, the caller's. The share of the other one goes from 0 to 255.
constexpr MessageOf<ZelObject(int32_t share, ZelObject other)> kCanvasCrossFade{5, 0x80000001};

// ---- 6: layout file. All answer 0 on failure. Those that open a file hand it to the caller.

struct ZelFSExp;

constexpr MessageOf<bool(Unused, ZelObject stream)> kFileOpen{6, 1}; // a stream at its start
constexpr MessageOf<ZelObject(int32_t id)> kFileGetString{6, 2};
// Reading the record that is being loaded.
constexpr MessageOf<bool()> kFileSkip{6, 4};
constexpr MessageOf<bool()> kFileIsAtEnd{6, 6}; // and goes past it
constexpr MessageOf<bool(int32_t size, char* buffer)> kFileReadTag{6, 7};
constexpr MessageOf<bool(int32_t size, char* buffer)> kFileReadText{6, 9};
constexpr MessageOf<bool(Unused, int32_t* value)> kFileReadInteger{6, 10};
constexpr MessageOf<bool(Unused, RECT* value)> kFileReadRectangle{6, 11};
constexpr MessageOf<bool(Unused, POINT* value)> kFileReadPoint{6, 12};
constexpr MessageOf<bool(Unused, double* value)> kFileReadReal{6, 0x80000002};
constexpr MessageOf<bool(Unused, ZelObject object)> kFileLoadProperties{6, 13};
constexpr MessageOf<ZelObject(int32_t id)> kFileGetFont{6, 14};
constexpr MessageOf<ZelObject(int32_t id)> kFileGetImageSet{6, 15};
constexpr MessageOf<ZelObject()> kFileGetRoot{6, 16}; // the root element, the file's
constexpr MessageOf<ZelObject(Unused, const char* name)> kFileOpenBesideA{6, 17};
constexpr MessageOf<ZelObject()> kFileGetResourceSet{6, 18};
constexpr MessageOf<void(Unused, ZelObject set)> kFileSetResourceSet{6, 19};
constexpr MessageOf<ZelObject(Unused, const char16_t* name)> kFileOpenBeside{6, 20};
constexpr MessageOf<int32_t(int32_t id, const DataRequest* request)> kFileGetData{6, 21}; // -> bytes
constexpr MessageOf<bool(Unused, ZelFSRef* path)> kFileSetPath{6, 22};
constexpr MessageOf<bool()> kFileLoad{6, 23};
constexpr MessageOf<bool(int32_t id, const ZelFSExp** path)> kFileGetLinkedPath{6, 24};
constexpr MessageOf<ZelFSRef*()> kFileGetPath{6, 25};                 // the file's
constexpr MessageOf<LinkedLayout*(int32_t id)> kFileGetLinked{6, 26}; // counted for the caller
constexpr MessageOf<void()> kFileReloadLinked{6, 27};                 // first half
constexpr MessageOf<void()> kFileForgetReplaced{6, 28};               // second half
constexpr MessageOf<bool(Unused, ZelObject receiver)> kFileSendBlocks{6, 0x80000000};
constexpr MessageOf<HRGN(int32_t image)> kFileMakeRegion{6, 0x80000001}; // the caller's
constexpr MessageOf<int32_t()> kFileFontCount{6, 0x80000003};
constexpr MessageOf<bool(int32_t capacity, int32_t* ids)> kFileGetFontIds{6, 0x80000004};

// ---- 7: surface (a window that shows elements)

constexpr MessageOf<void(Unused, const BlitRecord* blit)> kSurfaceBlit{7, 1};
constexpr MessageOf<ZelObject()> kSurfaceGetRoot{7, 2};
constexpr MessageOf<void(Unused, ZelObject root)> kSurfaceSetRoot{7, 3};      // a surface root
constexpr MessageOf<bool(Unused, const RECT* area)> kSurfaceInvalidate{7, 4}; // null: everything
constexpr MessageOf<bool(SIZE* size, ZelObject text)> kSurfaceMeasureText{7, 6};
constexpr MessageOf<bool(const SIZE* room, ZelObject textBlock)> kSurfaceRenderText{7, 7};
constexpr MessageOf<bool(Unused, POINT* point)> kSurfaceGetCursorPoint{7, 9}; // in the client area
constexpr MessageOf<bool(int32_t interval, ZelObject element)> kSurfaceStartTimer{7, 10};
constexpr MessageOf<bool(Unused, ZelObject element)> kSurfaceStopTimer{7, 11};
constexpr MessageOf<HWND()> kSurfaceGetWindow{7, 12};
constexpr MessageOf<void(Unused, HDC context)> kSurfaceSetContext{7, 13};
constexpr MessageOf<void(Unused, const TextStyleRequest* style)> kSurfaceSetTextStyle{7, 14};
constexpr MessageOf<ZelObject(Unused, tagSurParam* parameters)> kSurfaceOpenA{7, 15}; // -> surface
constexpr MessageOf<bool()> kSurfaceClose{7, 16};
constexpr MessageOf<ZelObject()> kSurfaceGetAnchor{7, 17};
constexpr MessageOf<void(Unused, ZelObject element)> kSurfaceSetAnchor{7, 18};
constexpr MessageOf<bool(Unused, POINT* point)> kSurfaceToScreen{7, 19};
constexpr MessageOf<void(ZelObject element, const CursorRecord* cursor)> kSurfaceSetCursor{7, 20};
constexpr MessageOf<void()> kSurfaceDeactivated{7, 22};
constexpr MessageOf<void(Unused, const RECT* area)> kSurfaceInvert{7, 23};
constexpr MessageOf<void()> kSurfaceMinimize{7, 24};
constexpr MessageOf<void()> kSurfaceMaximize{7, 25};
constexpr MessageOf<void()> kSurfaceRestore{7, 26};
constexpr MessageOf<bool()> kSurfaceEndModal{7, 27};
constexpr MessageOf<void()> kSurfaceRootChanged{7, 28}; // gives the focus to the first group
constexpr MessageOf<ZelObject(Unused, tagSurParamW* parameters)> kSurfaceOpen{7, 29}; // -> surface
constexpr MessageOf<ZelObject()> kSurfaceGetFocus{7, 30};                             // -> element
constexpr MessageOf<void()> kSurfaceActivated{7, 0x80000000};
constexpr MessageOf<void(Unused, ZelObject element)> kSurfaceFocusMoved{7, 0x80000001};
constexpr MessageOf<void()> kSurfaceInvertAgain{7, 0x80000002};
constexpr MessageOf<HDC()> kSurfaceGetContext{7, 0x80000003};
constexpr MessageOf<bool(int32_t kind)> kSurfaceIsKind{7, 0x80000004}; // kSurface...

// ---- 8: file stream

constexpr MessageOf<uint32_t()> kStreamGetSize{8, 1};
constexpr MessageOf<uint32_t()> kStreamGetPosition{8, 2};
constexpr MessageOf<uint32_t(int32_t position)> kStreamSeek{8, 3};             // -> where it is then
constexpr MessageOf<uint32_t(int32_t distance)> kStreamSkip{8, 4};             // -> the same
constexpr MessageOf<intptr_t(intptr_t count, void* buffer)> kStreamRead{8, 5}; // -> bytes read
constexpr MessageOf<bool(Unused, HANDLE file)> kStreamAttach{8, 6};
constexpr MessageOf<bool(Unused, ZelFSRef* const* file)> kStreamOpen{8, 7};
constexpr MessageOf<void(int32_t mode)> kStreamTrackAll{8, 8}; // 1 on, else closes all that are tracked

// ---- 9: loading from a layout file

constexpr MessageOf<bool(uint32_t tag, ZelObject file)> kLoadProperty{9, 1}; // -> 0 stops the load
constexpr MessageOf<void(Unused, ZelObject file)> kLoaded{9, 2};

// ---- 10: font

constexpr MessageOf<const FontRecordA*()> kFontGetA{10, 1}; // until the next call
constexpr MessageOf<bool(Unused, const FontRecordA* font)> kFontSetA{10, 2};
constexpr MessageOf<const FontRecord*()> kFontGet{10, 3}; // the font's
constexpr MessageOf<bool(Unused, const FontRecord* font)> kFontSet{10, 4};

// ---- 13: image set (the look of an element in one state)

constexpr MessageOf<int32_t()> kLookCanvasCount{13, 1};
constexpr MessageOf<ZelObject(int32_t index)> kLookGetCanvas{13, 2};
constexpr MessageOf<void(bool isActive)> kLookSetActive{13, 3};
constexpr MessageOf<bool()> kLookIsActive{13, 4};
constexpr MessageOf<void(Unused, const RECT* area)> kLookShow{13, 6}; // what shows, in element coordinates
constexpr MessageOf<void(Unused, const RECT* area)> kLookShowOnSurface{13, 7}; // in surface coordinates
// Adds a copy of the canvas, whose index is the answer, before another one or at kFirstChild or kLastChild.
constexpr MessageOf<int32_t(ZelObject canvas, Word position)> kLookAddCanvas{13, 8};
constexpr MessageOf<bool(Unused, ZelObject canvas)> kLookRemoveCanvas{13, 9};
constexpr MessageOf<void(Unused, ZelObject element)> kLookSetOwner{13, 0x80000000};
constexpr MessageOf<ZelObject()> kLookGetOwner{13, 0x80000001};
constexpr MessageOf<bool()> kLookIsDrawable{13, 0x80000002};

// ---- 14: paint list

constexpr MessageOf<int32_t()> kPaintListCount{14, 0x80000000};
constexpr MessageOf<ZelObject(int32_t index)> kPaintListGet{14, 0x80000001};
constexpr MessageOf<bool(Unused, ZelObject imageSet)> kPaintListAdd{14, 0x80000002};
constexpr MessageOf<bool(Unused, ZelObject imageSet)> kPaintListRemove{14, 0x80000003};
// Takes over the reference, and hands out that of the one before.
constexpr MessageOf<ZelObject(int32_t index, ZelObject imageSet)> kPaintListExchange{14, 0x80000004};
constexpr MessageOf<void(ZelObject surface, PaintRecord* record)> kPaintListPaintAll{14, 0x80000005};
constexpr MessageOf<void(ZelObject surface, PaintRecord* record)> kPaintListPaint{14, 0x80000006};
// Makes the canvas when there is none. Without a record it takes all there is.
constexpr MessageOf<void(ZelObject* canvas, const PaintRecord* record)> kPaintListFlatten{14, 0x80000007};

// ---- 15: image

constexpr MessageOf<bool(Unused, const SIZE* size)> kImageSetSize{15, 1};
constexpr MessageOf<bool(Unused, SIZE* size)> kImageGetSize{15, 2};
constexpr MessageOf<void(bool isColor)> kImageSetColor{15, 3}; // else alpha
constexpr MessageOf<bool()> kImageIsColor{15, 4};
constexpr MessageOf<bool(Unused, const PixelAccess* access)> kImageLock{15, 5};
constexpr MessageOf<void(Unused, SpanExtra* extra)> kImageUnlock{15, 6};
constexpr MessageOf<void(uint32_t value)> kImageSetFill{15, 7}; // of all points outside
// The data are what the image's class wants. -> whether it changed
constexpr MessageOf<bool(Unused, Word data)> kImageTakeData{15, 8};
// The size in which to show itself. -> whether that changed
constexpr MessageOf<bool(Unused, const SIZE* size)> kImageFit{15, 9};
constexpr MessageOf<bool(Unused, const PixelAccess* access)> kImageLockVisible{15, 10};
constexpr MessageOf<bool(Unused, uint32_t* value)> kImageGetValue{15, 11};
constexpr MessageOf<bool(Unused, RECT* area)> kImageGetVisible{15, 14};
constexpr MessageOf<bool(Unused, const RECT* area)> kImageSetVisible{15, 15};
constexpr MessageOf<void(uint32_t value)> kImageSetValue{15, 16};
constexpr MessageOf<bool()> kImageTakesCanvasSize{15, 17};
constexpr MessageOf<RunKind(const POINT* point, int32_t* length)> kImageRun{15, 18};
constexpr MessageOf<bool(Unused, const RunQuery* query)> kImageRows{15, 19};
// The same within the visible rectangle.
constexpr MessageOf<RunKind(const POINT* point, int32_t* length)> kImageVisibleRun{15, 20};
constexpr MessageOf<bool(Unused, const RunQuery* query)> kImageVisibleRows{15, 21};
constexpr MessageOf<bool(Unused, const SIZE* size)> kImageResample{15, 0x80000000};
constexpr MessageOf<bool(intptr_t stride, const void* data)> kImageSetContent{15, 0x80000001};
// From nine images in rows of three.
constexpr MessageOf<void(const RECT* centre, const ZelObject* images)> kImageBuildNineGrid{15, 0x80000002};

// ---- 17: spacer

constexpr MessageOf<int32_t()> kSpacerGetLength{17, 1};
constexpr MessageOf<void(int32_t length)> kSpacerSetLength{17, 2};

// ---- 18: what has insets and an alignment (containers, image sets, canvases)

constexpr MessageOf<bool(Unused, RECT* insets)> kGetInsets{18, 1};
constexpr MessageOf<void(Unused, const RECT* insets)> kSetInsets{18, 2};
constexpr MessageOf<bool(Unused, RECT* insets)> kGetEffectiveInsets{18, 3}; // with those of what is drawn
constexpr MessageOf<int32_t(bool isHorizontal)> kGetAlignment{18, 4};
constexpr MessageOf<void(bool isHorizontal, int32_t alignment)> kSetAlignment{18, 5};

// ---- 21: whatever shows a text. Elements pass these to their parts, those to their text.
//
// For colours and fonts an element wants the index of a part. The parts themselves take a font object there
// instead of the record, so that this word is untyped where a font is set.

constexpr MessageOf<int32_t(int32_t size, char* buffer)> kTextGetA{21, 1}; // -> length, also without a buffer
constexpr MessageOf<bool(Unused, const char* text)> kTextSetA{21, 2};
constexpr MessageOf<bool(int32_t part, uint32_t* color)> kTextGetColor{21, 3};
constexpr MessageOf<bool(int32_t part, const uint32_t* color)> kTextSetColor{21, 4};
constexpr MessageOf<bool(int32_t part, FontRecordA* font)> kTextGetFontA{21, 5};
constexpr MessageOf<bool(Word partOrFont, const FontRecordA* font)> kTextSetFontA{21, 6};
constexpr MessageOf<bool()> kTextGetEllipsis{21, 7};
constexpr MessageOf<void(bool hasEllipsis)> kTextSetEllipsis{21, 8}; // long texts are cut with dots
constexpr MessageOf<int32_t()> kTextGetLineBreak{21, 9};
constexpr MessageOf<void(int32_t mode)> kTextSetLineBreak{21, 10}; // kLineSingle to kLastLineMode
constexpr MessageOf<bool()> kTextHasMnemonic{21, 11};              // "&" underlines the next letter
constexpr MessageOf<int32_t()> kTextGetLength{21, 13};             // -1 without a text
constexpr MessageOf<void(Unused, const EncodedText* text)> kTextSetEncoded{21, 14};
constexpr MessageOf<int32_t(Unused, const EncodedText* text)> kTextGetEncoded{21, 15}; // -> length
constexpr MessageOf<bool(Unused, ZelObject string)> kTextSetString{21, 16};
constexpr MessageOf<int32_t(Unused, ZelObject string)> kTextCompare{
    21, 17}; // -> -1, 0, 1, or -3 when one has no text
constexpr MessageOf<int32_t(int32_t start, ZelObject string)> kTextFind{21, 18}; // -> position or -1
constexpr MessageOf<ZelObject(int32_t start, int32_t count)> kTextPart{21, 19};  // -> string, the caller's
constexpr MessageOf<bool(int32_t position, ZelObject string)> kTextInsert{21, 20};
constexpr MessageOf<bool(Unused, ZelObject string)> kTextAppend{21, 21};
constexpr MessageOf<bool(const POINT* range, ZelObject string)> kTextReplace{21, 22}; // {position, count}
constexpr MessageOf<ZelObject(Unused, ZelObject string)> kTextJoin{21, 23}; // -> string, the caller's
constexpr MessageOf<int32_t()> kTextGetLengthA{21, 24};
constexpr MessageOf<ZelObject()> kTextGetString{21, 25};
constexpr MessageOf<int32_t(int32_t size, char16_t* buffer)> kTextGet{21, 26}; // in units, as kTextGetA
constexpr MessageOf<bool(Unused, const char16_t* text)> kTextSet{21, 27};
constexpr MessageOf<bool(Word partOrFont, const FontRecordA* font)> kTextSetPartFontA{21, 28};
constexpr MessageOf<bool(Word partOrFont, const FontRecord* font)> kTextSetFont{21, 29};
constexpr MessageOf<bool(int32_t part, FontRecordA* font)> kTextGetPartFontA{21, 30};
constexpr MessageOf<bool(int32_t part, FontRecord* font)> kTextGetFont{21, 31};
constexpr MessageOf<char*()> kTextCopyA{21, 0x80000001};          // which the caller frees
constexpr MessageOf<const char16_t*()> kTextPeek{21, 0x80000002}; // the text itself, while it stays

// ---- 26: layout resource set. What it opens is the caller's.

constexpr MessageOf<HANDLE(Unused, const char* name)> kResourcesOpenFileA{26, 1};
constexpr MessageOf<void(Unused, const char* folder)> kResourcesAddFolderA{26, 2};
constexpr MessageOf<void()> kResourcesDropFolder{26, 3}; // the last one
constexpr MessageOf<ZelObject(Unused, const char* name)> kResourcesOpenStreamA{26, 4};
constexpr MessageOf<ZelObject(Unused, const char* name)> kResourcesOpenLayoutA{26, 5};
constexpr MessageOf<HANDLE(Unused, const char16_t* name)> kResourcesOpenFile{26, 6};
constexpr MessageOf<void(Unused, const char16_t* folder)> kResourcesAddFolder{26, 7};
constexpr MessageOf<ZelObject(Unused, const char16_t* name)> kResourcesOpenStream{26, 9};
constexpr MessageOf<ZelObject(Unused, const char16_t* name)> kResourcesOpenLayout{26, 10};

// ---- 28: pixel buffer

constexpr MessageOf<uint8_t*(size_t bytes, int32_t access)> kPixelsLock{28, 1}; // as many as are needed
constexpr MessageOf<void(Unused, int32_t access)> kPixelsUnlock{28, 2};

// ---- 31: tooltips. Times are in 1/60 s; elements take them.

constexpr MessageOf<void(Unused, ZelObject element)> kTooltipShow{31, 1};
constexpr MessageOf<void(bool isEnabled)> kTooltipSetEnabled{31, 2}; // for the whole process
constexpr MessageOf<bool()> kTooltipIsEnabled{31, 3};
constexpr MessageOf<void(int32_t delay)> kTooltipSetDelay{31, 4};
constexpr MessageOf<void(int32_t duration)> kTooltipSetDuration{31, 5};
constexpr MessageOf<void()> kTooltipTextChanged{31, 0x80000000};

// ---- 35: focus group

// `from` is the focused element or an inner group.
constexpr MessageOf<bool(KeyRecord* key, ZelObject from)> kFocusNavigate{35, 1};
constexpr MessageOf<void(Unused, ZelObject element)> kFocusGained{35, 2};
constexpr MessageOf<int32_t()> kFocusGetKey{35, 3};
constexpr MessageOf<void(int32_t virtualKey)> kFocusSetKey{35, 4};
constexpr MessageOf<int32_t(int32_t size, char* buffer)> kFocusGetDefaultMember{35, 5}; // -1: no room
constexpr MessageOf<bool(Unused, const char* name)> kFocusSetDefaultMember{35, 6};

// ---- 39: timers. Intervals are in 1/60 s.

constexpr MessageOf<bool(int32_t interval, ZelObject element)> kTimerStart{39, 1}; // null: the element itself
constexpr MessageOf<bool(Unused, ZelObject element)> kTimerStop{39, 2};
constexpr MessageOf<void()> kTimerTickIdle{39, 3};
// Ticks also while input waits.
constexpr MessageOf<bool(int32_t interval, ZelObject element)> kTimerStartPrompt{39, 0x80000000};
constexpr MessageOf<void()> kTimerTickPrompt{39, 0x80000002};

// ---- 40: element with a native window

constexpr MessageOf<HRGN()> kNativeGetRegion{40, 1}; // of the surface, which the window covers

// ---- 43: menu bar

constexpr MessageTo<kClassMenuBar, ZelObject()> kMenuGetOwner{43, 1};
constexpr MessageTo<kClassMenuBar, bool()> kMenuIsBar{43, 8}; // else a popup menu

// ---- 56: node. A position is that of another child, kFirstChild or kLastChild.

constexpr MessageOf<int32_t()> kNodeChildCount{56, 0};
constexpr MessageOf<ZelObject(int32_t index)> kNodeGetChild{56, 1};
constexpr MessageOf<void(int32_t order, const NodeWalk* walk)> kNodeWalk{56, 2}; // kWalk...
constexpr MessageOf<ZelObject(bool atAnyDepth, const char* name)> kNodeFind{56, 3};
// The same; an alias answers what it stands for.
constexpr MessageOf<ZelObject(bool atAnyDepth, const char* name)> kNodeFindTarget{56, 4};
constexpr MessageOf<ZelObject()> kNodeGetParent{56, 5};
constexpr MessageOf<int32_t(int32_t size, char* buffer)> kNodeGetName{56, 6}; // -> length
constexpr MessageOf<void(Unused, const char* name)> kNodeSetName{56, 7};
constexpr MessageOf<bool(Unused, ZelObject listener)> kNodeAddListener{56, 8};
constexpr MessageOf<bool(Unused, ZelObject listener)> kNodeRemoveListener{56, 9};
constexpr MessageOf<bool(ZelObject parent, Word position)> kNodeMove{56, 10};
// -> 0 when equal but for case
constexpr MessageOf<int32_t(Unused, const char* name)> kNodeCompareName{56, 11};
constexpr MessageOf<bool(ZelObject child, Word position)> kNodeInsertChild{56, 0x80000001};
constexpr MessageOf<bool(Unused, ZelObject child)> kNodeRemoveChild{56, 0x80000002};
constexpr MessageOf<void(Unused, ZelObject parent)> kNodeSetParent{56, 0x80000003};
// A kRelation...
constexpr MessageOf<void(int32_t relation, ZelObject other)> kNodeRelationChanged{56, 0x80000004};
constexpr MessageOf<void(Unused, ZelObject node)> kNodeListenedDestroyed{56, 0x80000005};
constexpr MessageOf<void(int32_t relation, ZelObject child)> kNodeDescendantChanged{56, 0x80000006};
constexpr MessageOf<void()> kNodeTellChildrenState{56, 0x80000007};
constexpr MessageOf<ZelObject(int32_t id)> kNodeFindId{56, 0x80000008};
constexpr MessageOf<void()> kNodeScriptApplied{56, 0x80000009};

constexpr int kRelationGotParent = 0;
constexpr int kRelationGotChild = 1;
constexpr int kRelationLostParent = 2;
constexpr int kRelationLostChild = 3;

// ---- 57: alias

constexpr MessageOf<ZelObject()> kAliasResolve{57, 0}; // -> element

// ---- 58: event hook

// -> 0 ends its way
constexpr MessageOf<bool(Unused, const NotifyBubbleRecord* notification)> kHookNotify{58, 0};
constexpr MessageOf<void(Unused, const std::vector<PropertyBlock>* blocks)> kHookSetBlocks{58, 1};

// ---- 201: resources were loaded again

constexpr MessageOf<void()> kResourcesChanged{201, 1};
constexpr MessageOf<void()> kResourcesSettled{201, 2};

// ---- 202: text block

constexpr MessageOf<bool()> kTextBlockIs{202, 0};
constexpr MessageOf<void(int32_t id, LinkedLayout* layout)> kTextBlockSetStringSource{202, 1};
constexpr MessageOf<void(int32_t id, LinkedLayout* layout)> kTextBlockSetFontSource{202, 2};
constexpr MessageOf<void(bool isCut)> kTextBlockSetCut{202, 0x80000001}; // the text does not fit
constexpr MessageOf<bool()> kTextBlockIsCut{202, 0x80000002};
constexpr MessageOf<void(Unused, RECT* visible)> kTextBlockGetVisible{202, 0x80000003};
constexpr MessageOf<void(Unused, SIZE* widths)> kTextBlockGetWidths{202, 0x80000004}; // {least, greatest}

// ---- 203: settings of the process

constexpr MessageOf<int32_t(Unused, const SettingRecord* setting)> kSettingsGet{203, 0};
constexpr MessageOf<void(Unused, const SettingRecord* setting)> kSettingsSet{203, 1};

// ---- 205: timeline, the values that an animation runs through. Times are in seconds.

constexpr MessageOf<void(float* span)> kTimelineGetSpan{205, 0};
constexpr MessageOf<void(const float* span)> kTimelineSetSpan{205, 2};
constexpr MessageOf<void(float* time)> kTimelineEase{205, 3};
// The last keyframe up to the time, and the first one after it -> there is one.
constexpr MessageOf<bool(const float* time, KeyframeDescription* keyframe)> kTimelineGetBefore{205, 4};
constexpr MessageOf<bool(const float* time, KeyframeDescription* keyframe)> kTimelineGetAfter{205, 5};
constexpr MessageOf<void(EasingFunction easing, void* user)> kTimelineSetEasing{205, 6};
constexpr MessageOf<void(const KeyframeDescription* keyframe)> kTimelineInsert{205, 7}; // takes its data over
constexpr MessageOf<int32_t()> kTimelineCount{205, 8};                                  // keyframes
constexpr MessageOf<bool(int32_t index, KeyframeDescription* keyframe)> kTimelineGetKeyframe{205, 9};
constexpr MessageOf<int32_t(int32_t index)> kTimelineRemove{205, 10}; // -> how many are left
constexpr MessageOf<void(StepFunction step, void* user)> kTimelineSetStep{205, 11};
// -> what the step answers, or -1
constexpr MessageOf<int32_t(AnimationEvent event, const float* time)> kTimelineRun{205, 12};
constexpr MessageOf<void()> kTimelineRemoveAll{205, 13};
constexpr MessageOf<StepFunction()> kTimelineGetStep{205, 14};
constexpr MessageOf<void*()> kTimelineGetStepUser{205, 15};
constexpr MessageOf<EasingFunction()> kTimelineGetEasing{205, 16};
constexpr MessageOf<void*()> kTimelineGetEasingUser{205, 17};

// ---- 206: animation. Times are in seconds.

constexpr MessageOf<void()> kAnimationStart{206, 0};
constexpr MessageOf<void(bool isFinished)> kAnimationStop{206, 1};        // its values hear that it is
constexpr MessageOf<void(float* duration)> kAnimationGetDuration{206, 2}; // of one cycle
constexpr MessageOf<void(const float* duration)> kAnimationSetDuration{206, 3};
constexpr MessageOf<int32_t()> kAnimationGetRate{206, 4};
constexpr MessageOf<void(int32_t stepsInASecond)> kAnimationSetRate{206, 5};
constexpr MessageOf<bool()> kAnimationIsRunning{206, 6};
constexpr MessageOf<int32_t()> kAnimationValueCount{206, 7};
constexpr MessageOf<ZelObject(int32_t index)> kAnimationGetValue{206, 8}; // -> timeline
constexpr MessageOf<void(ZelObject timeline)> kAnimationAddValue{206, 9};
constexpr MessageOf<int32_t()> kAnimationGetMode{206, 10};
constexpr MessageOf<void(int32_t mode)> kAnimationSetMode{206, 11}; // 0 forward, 1 backward, 2 there and back
constexpr MessageOf<bool()> kAnimationGetState{206, 12};            // as kAnimationIsRunning
constexpr MessageOf<uint32_t()> kAnimationGetRepeat{206, 13};
constexpr MessageOf<void(uint32_t cycles)> kAnimationSetRepeat{206, 14}; // 0 for ever
constexpr MessageOf<void(float* time)> kAnimationGetTime{206, 15};
constexpr MessageOf<void(const float* time)> kAnimationSetTime{206, 16};
constexpr MessageOf<void()> kAnimationResume{206, 17};
constexpr MessageOf<int32_t()> kAnimationStartTriggerCount{206, 18};
constexpr MessageOf<const AnimationTrigger*(int32_t index)> kAnimationGetStartTrigger{206, 19};
constexpr MessageOf<void(const AnimationTrigger* trigger)> kAnimationAddStartTrigger{206, 20};
constexpr MessageOf<void(const AnimationTrigger* trigger, int32_t index)> kAnimationSetStartTrigger{206, 21};
constexpr MessageOf<void(int32_t index)> kAnimationRemoveStartTrigger{206, 22};
constexpr MessageOf<ZelObject(const char* name)> kAnimationFindTarget{206, 23}; // -> element
// The points that bend the easing, in percent.
constexpr MessageOf<void(const POINT* point)> kAnimationSetFirstPoint{206, 24};
constexpr MessageOf<void(const POINT* point)> kAnimationSetSecondPoint{206, 25};
constexpr MessageOf<void(POINT* point)> kAnimationGetFirstPoint{206, 26};
constexpr MessageOf<void(POINT* point)> kAnimationGetSecondPoint{206, 27};
constexpr MessageOf<int32_t()> kAnimationStopTriggerCount{206, 28};
constexpr MessageOf<const AnimationTrigger*(int32_t index)> kAnimationGetStopTrigger{206, 29};
constexpr MessageOf<void(const AnimationTrigger* trigger)> kAnimationAddStopTrigger{206, 30};
constexpr MessageOf<void(const AnimationTrigger* trigger, int32_t index)> kAnimationSetStopTrigger{206, 31};
constexpr MessageOf<void(int32_t index)> kAnimationRemoveStopTrigger{206, 32};
constexpr MessageOf<uint32_t()> kAnimationGetOptions{206, 33};
constexpr MessageOf<void(uint32_t options)> kAnimationSetOptions{206, 34}; // kAnimation... bits

constexpr uint32_t kAnimationRestarts = 1; // starting it again begins anew
constexpr uint32_t kAnimationFinishes = 2; // stopping it goes to the end

// ---- 207: keyframe animation

constexpr MessageOf<void(const Keyframe* keyframe)> kKeyframesAdd{207, 0};
constexpr MessageOf<void(int32_t index)> kKeyframesRemove{207, 1};
constexpr MessageOf<int32_t()> kKeyframesCount{207, 2};
constexpr MessageOf<void()> kKeyframesRemoveAll{207, 3};
constexpr MessageOf<bool(int32_t index, Keyframe* keyframe)> kKeyframesGet{207, 4};
constexpr MessageOf<int32_t(int32_t index)> kKeyframesGetCount{207, 5}; // -> properties in it

// ---- 208: element set (fades from one element to another)

constexpr MessageOf<void(const char* name)> kElementSetSetSource{208, 0};
constexpr MessageOf<void(const char* name)> kElementSetSetTarget{208, 1};
constexpr MessageOf<int32_t(int32_t size, char* name)> kElementSetGetSource{208, 2}; // -> length
constexpr MessageOf<int32_t(int32_t size, char* name)> kElementSetGetTarget{208, 3}; // -> length
constexpr MessageOf<ZelObject()> kElementSetFindSource{208, 4};
constexpr MessageOf<ZelObject()> kElementSetFindTarget{208, 5};
constexpr MessageOf<void(float* ratio)> kElementSetGetRatio{208, 6};       // 0 to 1
constexpr MessageOf<bool(const float* ratio)> kElementSetSetRatio{208, 7}; // -> whether it changed

// ---- 209: state set (fades from one look of an element to another)

constexpr MessageOf<void(int32_t part)> kStateSetSetFirst{209, 0};
constexpr MessageOf<int32_t()> kStateSetGetFirst{209, 1};
constexpr MessageOf<void(int32_t part)> kStateSetSetLast{209, 2};
constexpr MessageOf<int32_t()> kStateSetGetLast{209, 3};
constexpr MessageOf<void(const char* name)> kStateSetSetElement{209, 4};
constexpr MessageOf<int32_t(int32_t size, char* name)> kStateSetGetElement{209, 5}; // -> length
constexpr MessageOf<ZelObject()> kStateSetFindElement{209, 6};
constexpr MessageOf<void(float* ratio)> kStateSetGetRatio{209, 7};
constexpr MessageOf<bool(const float* ratio)> kStateSetSetRatio{209, 8}; // -> whether it changed

// ---- 210: both of them

constexpr MessageOf<ZelObject()> kFadeGetPicture{210, 0}; // -> image set
constexpr MessageOf<void()> kFadeEnd{210, 1};
constexpr MessageOf<void()> kFadeRender{210, 2};

// ---- 211: the window behind the timers

constexpr MessageOf<void(Unused, WNDPROC hook)> kTimerWindowSetHook{211, 0x80000000};
constexpr MessageOf<void()> kTimerWindowRemoveHook{211, 0x80000001};
constexpr MessageOf<void()> kTimerWindowTimersOn{211, 0x80000002};
constexpr MessageOf<void()> kTimerWindowTimersOff{211, 0x80000003};
constexpr MessageOf<void()> kTimerWindowPaintOn{211, 0x80000004};
constexpr MessageOf<void()> kTimerWindowPaintOff{211, 0x80000005};
