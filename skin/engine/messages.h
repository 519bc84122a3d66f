// Every message that crosses the libraries of the skin, by the name of who gets it. Behind each stands what a
// and b are and, after "->", the answer. Rectangles, points and sizes are passed by address. Where nothing is
// said, a and b are 0 and the answer says nothing.
//
// The controls have theirs in skin/controls/controls.h.
#pragma once

#include "skin/engine/classes.h"
#include "skin/engine/records.h"

// ---- 1: whatever has a place and a size (elements, image sets, canvases)

constexpr Message kMeasure{1, 2}; // a width to lay out for, b SIZE for {0, content width} -> content height
constexpr Message kGetSize{1, 3}; // b SIZE
constexpr Message kGetPosition{1, 4}; // b POINT
constexpr Message kSetSize{1, 5};     // b SIZE
constexpr Message kSetPosition{1, 6}; // b POINT
constexpr Message kPrepareDrawing{1, 0x80000000};
constexpr Message kGetPreferredSize{1, 0x80000002}; // a measure again, b SIZE

// ---- 2: surface root (joins a surface with its tree of elements)

constexpr Message kRootPaintAll{2, 1}; // a surface, b PaintRecord
constexpr Message kRootGetElement{2, 2};
constexpr Message kRootSetElement{2, 3}; // b element
constexpr Message kRootGetSurface{2, 4};
constexpr Message kRootSetSurface{2, 5};       // b surface
constexpr Message kRootHitTest{2, 6};          // a kind, b client point -> element
constexpr Message kRootLoad{2, 7};             // b layout file
constexpr Message kRootRepaintChanged{2, 8};   // the elements that asked for it
constexpr Message kRootPointerEvent{2, 9};     // a PointerEvent, b PointerRecord
constexpr Message kRootSetOrigin{2, 10};       // b POINT
constexpr Message kRootSetBubbling{2, 11};     // a: notifications without a handler go to the parents
constexpr Message kRootPaint{2, 12};           // a surface, b PaintRecord: what its test accepts
constexpr Message kRootRequest{2, 0x80000000}; // a kRequest... bits
constexpr Message kRootGetBubbling{2, 0x80000001};
constexpr Message kRootQueueRepaint{2, 0x80000002};   // a element
constexpr Message kRootUnqueueRepaint{2, 0x80000003}; // a element

constexpr int kRequestPaint = 1;
constexpr int kRequestParts = 2; // what there is to draw has changed

// ---- 3: element

constexpr Message kElementInput{3, 1};   // a Input, b its record
constexpr Message kElementRedraw{3, 2};  // measures, lays out and repaints
constexpr Message kElementRepaint{3, 3}; // b clip in surface coordinates or null
constexpr Message kElementLayoutChanged{3, 4};
constexpr Message kElementGetSurfacePosition{3, 5}; // b POINT
constexpr Message kElementGetRoot{3, 6};            // -> surface root
constexpr Message kElementIsVisible{3, 7};          // with all its ancestors
constexpr Message kElementSetVisible{3, 8};         // a 0 or 1 -> whether it is visible then
constexpr Message kElementIsEnabled{3, 9};
constexpr Message kElementSetEnabled{3, 10}; // a 0 or 1
constexpr Message kElementMove{3, 11};       // a new parent or null, b position among the children
constexpr Message kElementGetParent{3, 12};
constexpr Message kElementHitTest{3, 13};      // a kind, b POINT -> element
constexpr Message kElementIsInside{3, 14};     // a kind, b POINT
constexpr Message kElementStateChanged{3, 15}; // a the state before
constexpr Message kElementNotify{3, 16};       // a code, b param -> the last answer
constexpr Message kElementGetState{3, 17};     // -> kState... bits
constexpr Message kElementSetHandler{3, 18};   // a ControlHandler, b user
constexpr Message kElementGetName{3, 19};      // a size, b buffer
constexpr Message kElementSetName{3, 20};      // b name
constexpr Message kElementRelayout{3, 21};     // everything below it
constexpr Message kElementPartCount{3, 22};    // a: empty ones count too
constexpr Message kElementGetPart{3, 23};      // a as above, b index
constexpr Message kElementSetPart{3, 24};      // a which, b image set
constexpr Message kElementGetWidthMode{3, 27};
constexpr Message kElementSetWidthMode{3, 28}; // a
constexpr Message kElementGetHeightMode{3, 29};
constexpr Message kElementSetHeightMode{3, 30};     // a
constexpr Message kElementGetMinimumSize{3, 31};    // b SIZE
constexpr Message kElementSetMinimumSize{3, 32};    // b SIZE
constexpr Message kElementGetSpec{3, 33};           // b SIZE
constexpr Message kElementSetSpec{3, 34};           // b SIZE
constexpr Message kElementGetTooltip{3, 35};        // -> string
constexpr Message kElementSetTooltipA{3, 36};       // b 8-bit text or null
constexpr Message kElementPainted{3, 37};           // b PaintRecord
constexpr Message kElementGetAlignment{3, 40};      // across its line: 0 centre, 1 start, 2 end
constexpr Message kElementSetAlignment{3, 41};      // a
constexpr Message kElementKey{3, 42};               // a pass, b KeyRecord
constexpr Message kElementAddListener{3, 44};       // a ElementListener, b user -> handle
constexpr Message kElementRemoveListener{3, 45};    // b handle
constexpr Message kElementGetFocusGroupName{3, 49}; // b buffer of 32 bytes
constexpr Message kElementGetFocusGroup{3, 50};
constexpr Message kElementSurfaceChanged{3, 51};
constexpr Message kElementCanTakeFocus{3, 52};   // a asked by a focus group, b child that asks
constexpr Message kElementSetAccelerator{3, 53}; // a key, b modifiers
constexpr Message kElementGetFocusTarget{3, 54}; // -> the element that takes the focus in its place
constexpr Message kElementGetCursor{3, 55};      // a int32 for the id, b buffer for the name or null
constexpr Message kElementShowCursor{3, 56};
constexpr Message kElementDropDrag{3, 57};
constexpr Message kElementSetTakesFocus{3, 58};     // a 0 or 1
constexpr Message kElementGetFocusParent{3, 59};    // -> the parent that takes the focus, or null
constexpr Message kElementSetFocusToParent{3, 60};  // a 0 or 1
constexpr Message kElementSetFocusGroupName{3, 61}; // b name
constexpr Message kElementSetCursor{3, 62};         // a id, b name
constexpr Message kElementGetAttachedRegion{3, 63};
constexpr Message kElementSetTakesDoubleClicks{3, 64}; // a 0 or 1
constexpr Message kElementTakesDoubleClicks{3, 65};
constexpr Message kElementOpenPopupA{3, 66}; // b PopupParamA -> surface
constexpr Message kElementGetWindow{3, 76};
constexpr Message kElementFindWindow{3, 77}; // through the ancestors
constexpr Message kElementGetHandler{3, 78}; // b intptr_t for the user word -> ControlHandler
constexpr Message kElementSetTooltip{3, 79}; // b UTF-16 text or null
constexpr Message kElementDropTooltip{3, 80};
constexpr Message kElementOpenPopup{3, 82};     // b PopupParam -> surface
constexpr Message kElementGetLayoutFile{3, 83}; // b source or null -> layout file, the caller's
// What is drawn: the parts, or the fade that takes their place.
constexpr Message kElementDrawnPartCount{3, 84};
constexpr Message kElementGetDrawnPart{3, 85};
// Animations that this element's notifications and states start and stop.
constexpr Message kElementAddStartedAnimation{3, 86}; // a name
constexpr Message kElementStartedAnimationCount{3, 87};
constexpr Message kElementRemoveStartedAnimation{3, 88}; // a index
constexpr Message kElementGetStartedAnimation{3, 89};    // a index, b NameRequest
constexpr Message kElementAddStoppedAnimation{3, 90};
constexpr Message kElementStoppedAnimationCount{3, 91};
constexpr Message kElementRemoveStoppedAnimation{3, 92};
constexpr Message kElementGetStoppedAnimation{3, 93};
constexpr Message kElementSetFadeName{3, 94}; // a name of the element or state set that draws it, or null
constexpr Message kElementGetFadeName{3, 95}; // a size, b buffer
constexpr Message kElementSetPriority{3, 96}; // a -> the one before; low ones get space first
constexpr Message kElementGetPriority{3, 97};
constexpr Message kElementGetMaximumSize{3, 98}; // b SIZE
constexpr Message kElementSetMaximumSize{3, 99}; // b SIZE

constexpr Message kElementLayOut{3, 0x80000000};
constexpr Message kElementPlace{3, 0x80000001};         // b POINT
constexpr Message kElementSetActualSize{3, 0x80000002}; // b SIZE
constexpr Message kElementPassParent{3, 0x80000003};
constexpr Message kElementGetRequestedSize{3, 0x80000004};  // b SIZE
constexpr Message kElementSetRequestedSize{3, 0x80000005};  // b SIZE
constexpr Message kElementGetLayoutPosition{3, 0x80000006}; // b POINT
constexpr Message kElementFinishSize{3, 0x80000007}; // a: leave the parts, b SIZE of the content -> changed
constexpr Message kElementGetBounds{3, 0x80000008};  // b RECT in surface coordinates
constexpr Message kElementGetPartsOrigin{3, 0x80000009};   // b POINT in surface coordinates
constexpr Message kElementGetPartsSize{3, 0x8000000a};     // b SIZE
constexpr Message kElementGetVisibleBounds{3, 0x8000000b}; // b RECT
constexpr Message kElementGetLayoutSpec{3, 0x8000000c};    // b LayoutSpec
constexpr Message kElementGetLayoutKind{3, 0x8000000d};    // -> kLayout...
constexpr Message kElementHasTimer{3, 0x8000000e};
constexpr Message kElementHasNoTimer{3, 0x8000000f};
// These four set without laying out or telling anybody.
constexpr Message kElementStoreMinimumSize{3, 0x80000010}; // b SIZE
constexpr Message kElementStoreSpec{3, 0x80000011};        // b SIZE
constexpr Message kElementStoreVisible{3, 0x80000012};     // a 0 or 1
constexpr Message kElementStoreEnabled{3, 0x80000013};     // a 0 or 1
constexpr Message kElementBubble{3, 0x80000014};           // b NotifyBubbleRecord
constexpr Message kElementChangeState{3, 0x80000015};      // b StateChange
constexpr Message kElementLeaveFocus{3, 0x80000016};
constexpr Message kElementUpdateChildrenBounds{3, 0x80000017};
constexpr Message kElementTriggerState{3, 0x80000019};        // a old state, b new state
constexpr Message kElementHidesChildren{3, 0x8000001a};       // walks don't enter them
constexpr Message kElementGetAnimatedProperty{3, 0x8000001b}; // a tag, b PropertyRequest or null -> size
constexpr Message kElementTriggerPresentState{3, 0x8000001c};

// b of kElementGetStartedAnimation and kElementGetStoppedAnimation.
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

// ---- 4: container

constexpr Message kContainerChildCount{4, 5};
constexpr Message kContainerGetChild{4, 6};     // a index
constexpr Message kContainerBindHandlers{4, 9}; // a count, b HandlerBinding array
constexpr Message kContainerFind{4, 12};        // a: at any depth, b name -> element
constexpr Message kContainerWalk{4, 13};        // a kWalk..., b NodeWalk
constexpr Message kContainerGetBackgroundMode{4, 14};
constexpr Message kContainerSetBackgroundMode{4, 15}; // a kBackground...
constexpr Message kContainerGetChildrenSize{4, 16};   // b SIZE
constexpr Message kContainerGetLayoutBoundary{4, 17};
constexpr Message kContainerSetLayoutBoundary{4, 18}; // a
constexpr Message kContainerMakeBackground{4, 0x80000000};
constexpr Message kContainerInsert{4, 0x80000001}; // a child, b position
constexpr Message kContainerRemove{4, 0x80000002}; // b child
constexpr Message kContainerGetSpacing{4, 0x80000003};
constexpr Message kContainerSetSpacing{4, 0x80000004}; // a
constexpr Message kContainerGetLineSpacing{4, 0x80000005};
constexpr Message kContainerSetLineSpacing{4, 0x80000006}; // a
constexpr Message kContainerIsHorizontal{4, 0x80000007};
constexpr Message kContainerSetHorizontal{4, 0x80000008}; // a 0 or 1
constexpr Message kContainerWraps{4, 0x80000009};
constexpr Message kContainerSetWraps{4, 0x8000000a};          // a 0 or 1
constexpr Message kContainerGetAlignmentSplit{4, 0x8000000b}; // b AlignmentSplit
constexpr Message kContainerSetAlignmentSplit{4, 0x8000000c}; // b AlignmentSplit
constexpr Message kContainerSetRoot{4, 0x8000000e};           // b surface root
constexpr Message kContainerGetRoot{4, 0x8000000f};
constexpr Message kContainerSetFrozen{4, 0x80000010}; // a 1: the children stay where they are

constexpr int kBackgroundWhole = 0;
constexpr int kBackgroundInsideInsets = 1;
constexpr int kBackgroundBehindChildren = 2;

// The first child (from 1) of the centred and of the end group; 0 for none. {1, 0} centres all, {0, 1} moves
// all to the end.
struct AlignmentSplit {
    int32_t centre, end;
};

// ---- 5: canvas (one layer of an image set)

constexpr Message kCanvasGetPicture{5, 1}; // a plane
constexpr Message kCanvasSetPicture{5, 2}; // a plane, b image
constexpr Message kCanvasIsActive{5, 3};
constexpr Message kCanvasSetActive{5, 4};          // a 0 or 1
constexpr Message kCanvasGetVisible{5, 5};         // b RECT
constexpr Message kCanvasSetVisible{5, 6};         // b RECT
constexpr Message kCanvasGetAlpha{5, 7};           // b int32, 1 on entry
constexpr Message kCanvasSet{5, 8};                // a: tell nobody, b CanvasSetting
constexpr Message kCanvasSetOwner{5, 0x80000000};  // b image set
constexpr Message kCanvasCrossFade{5, 0x80000001}; // a 0 to 255, b other canvas -> canvas, the caller's

// ---- 6: layout file. All answer 0 on failure.

constexpr Message kFileOpen{6, 1};      // b stream at its start
constexpr Message kFileGetString{6, 2}; // a id
// Reading the record that is being loaded.
constexpr Message kFileSkip{6, 4};
constexpr Message kFileIsAtEnd{6, 6};      // and goes past it
constexpr Message kFileReadTag{6, 7};      // a size of the buffer, b buffer
constexpr Message kFileReadText{6, 9};     // a size, b buffer
constexpr Message kFileReadInteger{6, 10}; // b int32
constexpr Message kFileReadRectangle{6, 11};
constexpr Message kFileReadPoint{6, 12};
constexpr Message kFileReadReal{6, 0x80000002}; // b double
constexpr Message kFileLoadProperties{6, 13};   // b object
constexpr Message kFileGetFont{6, 14};          // a id
constexpr Message kFileGetImageSet{6, 15};      // a id
constexpr Message kFileGetRoot{6, 16};          // -> root element, the file's
constexpr Message kFileOpenBesideA{6, 17};      // b UTF-8 name -> layout file, the caller's
constexpr Message kFileGetResourceSet{6, 18};
constexpr Message kFileSetResourceSet{6, 19}; // b
constexpr Message kFileOpenBeside{6, 20};     // b UTF-16 name -> layout file, the caller's
constexpr Message kFileGetData{6, 21};        // a id, b DataRequest -> bytes
constexpr Message kFileSetPath{6, 22};        // b file reference
constexpr Message kFileLoad{6, 23};
constexpr Message kFileGetLinkedPath{6, 24};      // a id, b ZelFSExp* for it
constexpr Message kFileGetPath{6, 25};            // -> file reference, the file's
constexpr Message kFileGetLinked{6, 26};          // a id -> LinkedLayout, counted for the caller
constexpr Message kFileReloadLinked{6, 27};       // first half
constexpr Message kFileForgetReplaced{6, 28};     // second half
constexpr Message kFileSendBlocks{6, 0x80000000}; // b receiver
constexpr Message kFileMakeRegion{6, 0x80000001}; // a image id -> region, the caller's
constexpr Message kFileFontCount{6, 0x80000003};
constexpr Message kFileGetFontIds{6, 0x80000004}; // a capacity, b int32 array

// ---- 7: surface (a window that shows elements)

constexpr Message kSurfaceBlit{7, 1}; // b BlitRecord or null
constexpr Message kSurfaceGetRoot{7, 2};
constexpr Message kSurfaceSetRoot{7, 3};        // b surface root
constexpr Message kSurfaceInvalidate{7, 4};     // b RECT or null
constexpr Message kSurfaceMeasureText{7, 6};    // a SIZE, b text block
constexpr Message kSurfaceRenderText{7, 7};     // a SIZE, b text block
constexpr Message kSurfaceGetCursorPoint{7, 9}; // b POINT of the client area
constexpr Message kSurfaceStartTimer{7, 10};    // a interval, b element
constexpr Message kSurfaceStopTimer{7, 11};     // b element
constexpr Message kSurfaceGetWindow{7, 12};
constexpr Message kSurfaceSetContext{7, 13};   // b device context or null
constexpr Message kSurfaceSetTextStyle{7, 14}; // b TextStyleRequest
constexpr Message kSurfaceOpenA{7, 15};        // b tagSurParam -> surface
constexpr Message kSurfaceClose{7, 16};
constexpr Message kSurfaceGetAnchor{7, 17};
constexpr Message kSurfaceSetAnchor{7, 18}; // b element
constexpr Message kSurfaceToScreen{7, 19};  // b POINT
constexpr Message kSurfaceSetCursor{7, 20}; // a element, b CursorRecord
constexpr Message kSurfaceDeactivated{7, 22};
constexpr Message kSurfaceInvert{7, 23}; // b RECT
constexpr Message kSurfaceMinimize{7, 24};
constexpr Message kSurfaceMaximize{7, 25};
constexpr Message kSurfaceRestore{7, 26};
constexpr Message kSurfaceEndModal{7, 27};
constexpr Message kSurfaceRootChanged{7, 28}; // gives the focus to the first group
constexpr Message kSurfaceOpen{7, 29};        // b tagSurParamW -> surface
constexpr Message kSurfaceGetFocus{7, 30};    // -> element
constexpr Message kSurfaceActivated{7, 0x80000000};
constexpr Message kSurfaceFocusMoved{7, 0x80000001}; // b element
constexpr Message kSurfaceInvertAgain{7, 0x80000002};
constexpr Message kSurfaceGetContext{7, 0x80000003};
constexpr Message kSurfaceIsKind{7, 0x80000004}; // a kSurface...

// ---- 8: file stream

constexpr Message kStreamGetSize{8, 1};
constexpr Message kStreamGetPosition{8, 2};
constexpr Message kStreamSeek{8, 3};     // a position
constexpr Message kStreamSkip{8, 4};     // a distance
constexpr Message kStreamRead{8, 5};     // a count, b buffer -> bytes read
constexpr Message kStreamAttach{8, 6};   // b file handle
constexpr Message kStreamOpen{8, 7};     // b address of a file reference
constexpr Message kStreamTrackAll{8, 8}; // a 1 on, else closes all that are tracked

// ---- 9: loading from a layout file

constexpr Message kLoadProperty{9, 1}; // a tag, b layout file -> 0 stops the load
constexpr Message kLoaded{9, 2};       // b layout file

// ---- 10: font

constexpr Message kFontGetA{10, 1}; // -> FontRecordA, until the next call
constexpr Message kFontSetA{10, 2}; // b FontRecordA
constexpr Message kFontGet{10, 3};  // -> FontRecord, the font's
constexpr Message kFontSet{10, 4};  // b FontRecord

// ---- 13: image set (the look of an element in one state)

constexpr Message kLookCanvasCount{13, 1};
constexpr Message kLookGetCanvas{13, 2}; // a index
constexpr Message kLookSetActive{13, 3}; // a 0 or 1
constexpr Message kLookIsActive{13, 4};
constexpr Message kLookShow{13, 6};              // b RECT that shows, in element coordinates
constexpr Message kLookShowOnSurface{13, 7};     // b the same in surface coordinates
constexpr Message kLookAddCanvas{13, 8};         // a canvas, b index or -1 -> index of its copy
constexpr Message kLookRemoveCanvas{13, 9};      // b canvas
constexpr Message kLookSetOwner{13, 0x80000000}; // b element
constexpr Message kLookGetOwner{13, 0x80000001};
constexpr Message kLookIsDrawable{13, 0x80000002};

// ---- 14: paint list

constexpr Message kPaintListCount{14, 0x80000000};
constexpr Message kPaintListGet{14, 0x80000001};      // a index
constexpr Message kPaintListAdd{14, 0x80000002};      // b image set
constexpr Message kPaintListRemove{14, 0x80000003};   // b image set
constexpr Message kPaintListExchange{14, 0x80000004}; // a index, b image set -> the one before
constexpr Message kPaintListPaintAll{14, 0x80000005}; // a surface, b PaintRecord
constexpr Message kPaintListPaint{14, 0x80000006};    // a surface, b PaintRecord
constexpr Message kPaintListFlatten{14, 0x80000007};  // a address of a canvas, b area or null

// ---- 15: image

constexpr Message kImageSetSize{15, 1};  // b SIZE
constexpr Message kImageGetSize{15, 2};  // b SIZE
constexpr Message kImageSetColor{15, 3}; // a 1 colour, 0 alpha
constexpr Message kImageIsColor{15, 4};
constexpr Message kImageLock{15, 5};         // b PixelAccess
constexpr Message kImageUnlock{15, 6};       // b SpanExtra
constexpr Message kImageSetFill{15, 7};      // a value of all points outside
constexpr Message kImageTakeData{15, 8};     // b as the image's class wants it -> changed
constexpr Message kImageFit{15, 9};          // b SIZE to show itself in
constexpr Message kImageLockVisible{15, 10}; // b PixelAccess
constexpr Message kImageGetValue{15, 11};    // b int32
constexpr Message kImageGetVisible{15, 14};  // b RECT
constexpr Message kImageSetVisible{15, 15};  // b RECT
constexpr Message kImageSetValue{15, 16};    // a
constexpr Message kImageTakesCanvasSize{15, 17};
constexpr Message kImageRun{15, 18};        // a POINT, b int32 length -> RunKind
constexpr Message kImageRows{15, 19};       // b RunQuery
constexpr Message kImageVisibleRun{15, 20}; // the same within the visible rectangle
constexpr Message kImageVisibleRows{15, 21};
constexpr Message kImageResample{15, 0x80000000};      // b SIZE
constexpr Message kImageSetContent{15, 0x80000001};    // a stride, b data
constexpr Message kImageBuildNineGrid{15, 0x80000002}; // a centre RECT, b nine images

// ---- 17: spacer

constexpr Message kSpacerGetLength{17, 1};
constexpr Message kSpacerSetLength{17, 2}; // a

// ---- 18: what has insets and an alignment (containers, image sets, canvases)

constexpr Message kGetInsets{18, 1};          // b RECT
constexpr Message kSetInsets{18, 2};          // b RECT
constexpr Message kGetEffectiveInsets{18, 3}; // b RECT: with those of what is drawn
constexpr Message kGetAlignment{18, 4};       // a 1 horizontal, 0 vertical
constexpr Message kSetAlignment{18, 5};       // a as above, b value

// ---- 21: whatever shows a text. Elements pass these to their parts, those to their text.

constexpr Message kTextGetA{21, 1};     // a size in bytes, b buffer or null -> length
constexpr Message kTextSetA{21, 2};     // b 8-bit text
constexpr Message kTextGetColor{21, 3}; // b int32; elements: a index of the part
constexpr Message kTextSetColor{21, 4}; // b int32
constexpr Message kTextGetFontA{21, 5}; // b FontRecordA
constexpr Message kTextSetFontA{21, 6}; // a font or null, b FontRecordA
constexpr Message kTextGetEllipsis{21, 7};
constexpr Message kTextSetEllipsis{21, 8}; // a: long texts are cut with dots
constexpr Message kTextGetLineBreak{21, 9};
constexpr Message kTextSetLineBreak{21, 10}; // a 1 to 4
constexpr Message kTextHasMnemonic{21, 11};  // "&" underlines the next letter
constexpr Message kTextGetLength{21, 13};    // -1 without a text
constexpr Message kTextSetEncoded{21, 14};   // b EncodedText
constexpr Message kTextGetEncoded{21, 15};   // b EncodedText
constexpr Message kTextSetString{21, 16};    // b string
constexpr Message kTextCompare{21, 17};      // b string -> -1, 0, 1, or -3 when one has no text
constexpr Message kTextFind{21, 18};         // a start, b string -> position or -1
constexpr Message kTextPart{21, 19};         // a start, b count -> string, the caller's
constexpr Message kTextInsert{21, 20};       // a position, b string
constexpr Message kTextAppend{21, 21};       // b string
constexpr Message kTextReplace{21, 22};      // a {position, count}, b string
constexpr Message kTextJoin{21, 23};         // b string -> string, the caller's
constexpr Message kTextGetLengthA{21, 24};
constexpr Message kTextGetString{21, 25};     // -> string
constexpr Message kTextGet{21, 26};           // a size in units, b buffer or null -> length
constexpr Message kTextSet{21, 27};           // b UTF-16 text
constexpr Message kTextSetPartFontA{21, 28};  // a font or null, b FontRecordA
constexpr Message kTextSetFont{21, 29};       // a font or null, b FontRecord
constexpr Message kTextGetPartFontA{21, 30};  // b FontRecordA
constexpr Message kTextGetFont{21, 31};       // b FontRecord
constexpr Message kTextCopyA{21, 0x80000001}; // -> 8-bit copy that the caller frees
constexpr Message kTextPeek{21, 0x80000002};  // -> the text itself, while it stays

// ---- 26: layout resource set

constexpr Message kResourcesOpenFileA{26, 1};   // b name -> file handle, the caller's
constexpr Message kResourcesAddFolderA{26, 2};  // b folder
constexpr Message kResourcesDropFolder{26, 3};  // the last one
constexpr Message kResourcesOpenStreamA{26, 4}; // b name -> stream
constexpr Message kResourcesOpenLayoutA{26, 5}; // b name -> layout file
constexpr Message kResourcesOpenFile{26, 6};
constexpr Message kResourcesAddFolder{26, 7};
constexpr Message kResourcesOpenStream{26, 9};
constexpr Message kResourcesOpenLayout{26, 10};

// ---- 28: pixel buffer

constexpr Message kPixelsLock{28, 1};   // a bytes needed, b access -> address
constexpr Message kPixelsUnlock{28, 2}; // b access

// ---- 31: tooltips

constexpr Message kTooltipShow{31, 1};       // b element
constexpr Message kTooltipSetEnabled{31, 2}; // a 0 or 1, for the whole process
constexpr Message kTooltipIsEnabled{31, 3};
constexpr Message kTooltipSetDelay{31, 4};    // a in 1/60 s; elements
constexpr Message kTooltipSetDuration{31, 5}; // a in 1/60 s; elements
constexpr Message kTooltipTextChanged{31, 0x80000000};

// ---- 35: focus group

constexpr Message kFocusNavigate{35, 1}; // a KeyRecord, b the focused element or an inner group
constexpr Message kFocusGained{35, 2};   // b element
constexpr Message kFocusGetKey{35, 3};
constexpr Message kFocusSetKey{35, 4};           // a virtual key
constexpr Message kFocusGetDefaultMember{35, 5}; // a size, b buffer
constexpr Message kFocusSetDefaultMember{35, 6}; // b name

// ---- 39: timers. Intervals are in 1/60 s.

constexpr Message kTimerStart{39, 1}; // a interval, b element (null: the element itself)
constexpr Message kTimerStop{39, 2};  // b element
constexpr Message kTimerTickIdle{39, 3};
constexpr Message kTimerStartPrompt{39, 0x80000000}; // ticks also while input waits
constexpr Message kTimerTickPrompt{39, 0x80000002};

// ---- 40: element with a native window

constexpr Message kNativeGetRegion{40, 1}; // -> region of the surface that the window covers

// ---- 43: menu bar

constexpr Message kMenuGetOwner{43, 1};
constexpr Message kMenuIsBar{43, 8}; // 0: a popup menu

// ---- 56: node

constexpr Message kNodeChildCount{56, 0};
constexpr Message kNodeGetChild{56, 1};   // a index
constexpr Message kNodeWalk{56, 2};       // a kWalk..., b NodeWalk
constexpr Message kNodeFind{56, 3};       // a: at any depth, b name
constexpr Message kNodeFindTarget{56, 4}; // the same; an alias answers what it stands for
constexpr Message kNodeGetParent{56, 5};
constexpr Message kNodeGetName{56, 6};                    // a size, b buffer -> length
constexpr Message kNodeSetName{56, 7};                    // b name
constexpr Message kNodeAddListener{56, 8};                // b object
constexpr Message kNodeRemoveListener{56, 9};             // b object
constexpr Message kNodeMove{56, 10};                      // a new parent or null, b position
constexpr Message kNodeCompareName{56, 11};               // b name -> 0 when equal but for case
constexpr Message kNodeInsertChild{56, 0x80000001};       // a child, b position
constexpr Message kNodeRemoveChild{56, 0x80000002};       // b child
constexpr Message kNodeSetParent{56, 0x80000003};         // b parent or null
constexpr Message kNodeRelationChanged{56, 0x80000004};   // a kRelation..., b other node
constexpr Message kNodeListenedDestroyed{56, 0x80000005}; // b node
constexpr Message kNodeDescendantChanged{56, 0x80000006}; // a kRelation..., b child
constexpr Message kNodeTellChildrenState{56, 0x80000007};
constexpr Message kNodeFindId{56, 0x80000008}; // a id
constexpr Message kNodeScriptApplied{56, 0x80000009};

constexpr int kRelationGotParent = 0;
constexpr int kRelationGotChild = 1;
constexpr int kRelationLostParent = 2;
constexpr int kRelationLostChild = 3;

// ---- 57: alias

constexpr Message kAliasResolve{57, 0}; // -> element

// ---- 58: event hook

constexpr Message kHookNotify{58, 0};    // b NotifyBubbleRecord -> 0 ends its way
constexpr Message kHookSetBlocks{58, 1}; // b property blocks

// ---- 201: resources were loaded again

constexpr Message kResourcesChanged{201, 1};
constexpr Message kResourcesSettled{201, 2};

// ---- 202: text block

constexpr Message kTextBlockIs{202, 0};
constexpr Message kTextBlockSetStringSource{202, 1}; // a id, b LinkedLayout
constexpr Message kTextBlockSetFontSource{202, 2};   // a id, b LinkedLayout
constexpr Message kTextBlockSetCut{202, 0x80000001}; // a 1: the text does not fit
constexpr Message kTextBlockIsCut{202, 0x80000002};
constexpr Message kTextBlockGetVisible{202, 0x80000003}; // b RECT
constexpr Message kTextBlockGetWidths{202, 0x80000004};  // b {least, greatest}

// ---- 203: settings of the process

constexpr Message kSettingsGet{203, 0}; // b SettingRecord -> value
constexpr Message kSettingsSet{203, 1}; // b SettingRecord

// ---- 205: timeline, the values that an animation runs through. Times are floats, in seconds, by address.

constexpr Message kTimelineGetSpan{205, 0};     // a float
constexpr Message kTimelineSetSpan{205, 2};     // a float
constexpr Message kTimelineEase{205, 3};        // a float, which is changed
constexpr Message kTimelineGetBefore{205, 4};   // a float, b KeyframeDescription: the last one up to then
constexpr Message kTimelineGetAfter{205, 5};    // a float, b KeyframeDescription
constexpr Message kTimelineSetEasing{205, 6};   // a EasingFunction, b user
constexpr Message kTimelineInsert{205, 7};      // a KeyframeDescription, whose data it takes over
constexpr Message kTimelineCount{205, 8};       // keyframes
constexpr Message kTimelineGetKeyframe{205, 9}; // a index, b KeyframeDescription
constexpr Message kTimelineRemove{205, 10};     // a index -> how many are left
constexpr Message kTimelineSetStep{205, 11};    // a StepFunction, b user
constexpr Message kTimelineRun{205, 12};        // a AnimationEvent, b float -> what the step answers, or -1
constexpr Message kTimelineRemoveAll{205, 13};
constexpr Message kTimelineGetStep{205, 14};
constexpr Message kTimelineGetStepUser{205, 15};
constexpr Message kTimelineGetEasing{205, 16};
constexpr Message kTimelineGetEasingUser{205, 17};

// ---- 206: animation

constexpr Message kAnimationStart{206, 0};
constexpr Message kAnimationStop{206, 1};        // a: its values hear that it is finished
constexpr Message kAnimationGetDuration{206, 2}; // a float for the seconds of one cycle
constexpr Message kAnimationSetDuration{206, 3}; // a float
constexpr Message kAnimationGetRate{206, 4};
constexpr Message kAnimationSetRate{206, 5}; // a steps in a second
constexpr Message kAnimationIsRunning{206, 6};
constexpr Message kAnimationValueCount{206, 7};
constexpr Message kAnimationGetValue{206, 8}; // a index -> timeline
constexpr Message kAnimationAddValue{206, 9}; // a timeline
constexpr Message kAnimationGetMode{206, 10};
constexpr Message kAnimationSetMode{206, 11}; // a 0 forward, 1 backward, 2 there and back
constexpr Message kAnimationGetState{206, 12};
constexpr Message kAnimationGetRepeat{206, 13};
constexpr Message kAnimationSetRepeat{206, 14}; // a cycles, 0 for ever
constexpr Message kAnimationGetTime{206, 15};   // a float
constexpr Message kAnimationSetTime{206, 16};   // a float
constexpr Message kAnimationResume{206, 17};
constexpr Message kAnimationStartTriggerCount{206, 18};
constexpr Message kAnimationGetStartTrigger{206, 19};    // a index -> AnimationTrigger
constexpr Message kAnimationAddStartTrigger{206, 20};    // a AnimationTrigger
constexpr Message kAnimationSetStartTrigger{206, 21};    // a AnimationTrigger, b index
constexpr Message kAnimationRemoveStartTrigger{206, 22}; // a index
constexpr Message kAnimationFindTarget{206, 23};         // a name -> element
constexpr Message kAnimationSetFirstPoint{206, 24};      // a POINT that bends the easing, in percent
constexpr Message kAnimationSetSecondPoint{206, 25};
constexpr Message kAnimationGetFirstPoint{206, 26};
constexpr Message kAnimationGetSecondPoint{206, 27};
constexpr Message kAnimationStopTriggerCount{206, 28};
constexpr Message kAnimationGetStopTrigger{206, 29}; // a index -> AnimationTrigger
constexpr Message kAnimationAddStopTrigger{206, 30};
constexpr Message kAnimationSetStopTrigger{206, 31};
constexpr Message kAnimationRemoveStopTrigger{206, 32};
constexpr Message kAnimationGetOptions{206, 33};
constexpr Message kAnimationSetOptions{206, 34}; // a kAnimation... bits

constexpr uint32_t kAnimationRestarts = 1; // starting it again begins anew
constexpr uint32_t kAnimationFinishes = 2; // stopping it goes to the end

// ---- 207: keyframe animation

constexpr Message kKeyframesAdd{207, 0};    // a Keyframe
constexpr Message kKeyframesRemove{207, 1}; // a index
constexpr Message kKeyframesCount{207, 2};
constexpr Message kKeyframesRemoveAll{207, 3};
constexpr Message kKeyframesGet{207, 4};      // a index, b Keyframe with room for its properties, or none
constexpr Message kKeyframesGetCount{207, 5}; // a index -> properties in it

// ---- 208: element set (fades from one element to another)

constexpr Message kElementSetSetSource{208, 0};  // a name
constexpr Message kElementSetSetTarget{208, 1};  // a name
constexpr Message kElementSetGetSource{208, 2};  // a size, b buffer
constexpr Message kElementSetGetTarget{208, 3};  // a size, b buffer
constexpr Message kElementSetFindSource{208, 4}; // -> element
constexpr Message kElementSetFindTarget{208, 5};
constexpr Message kElementSetGetRatio{208, 6}; // a float, 0 to 1
constexpr Message kElementSetSetRatio{208, 7}; // a float -> whether it changed

// ---- 209: state set (fades from one look of an element to another)

constexpr Message kStateSetSetFirst{209, 0}; // a index of the part
constexpr Message kStateSetGetFirst{209, 1};
constexpr Message kStateSetSetLast{209, 2};
constexpr Message kStateSetGetLast{209, 3};
constexpr Message kStateSetSetElement{209, 4};  // a name
constexpr Message kStateSetGetElement{209, 5};  // a size, b buffer
constexpr Message kStateSetFindElement{209, 6}; // -> element
constexpr Message kStateSetGetRatio{209, 7};    // a float
constexpr Message kStateSetSetRatio{209, 8};    // a float -> whether it changed

// ---- 210: both of them

constexpr Message kFadeGetPicture{210, 0}; // -> image set
constexpr Message kFadeEnd{210, 1};
constexpr Message kFadeRender{210, 2};

// ---- 211: the window behind the timers

constexpr Message kTimerWindowSetHook{211, 0x80000000}; // b window procedure
constexpr Message kTimerWindowRemoveHook{211, 0x80000001};
constexpr Message kTimerWindowTimersOn{211, 0x80000002};
constexpr Message kTimerWindowTimersOff{211, 0x80000003};
constexpr Message kTimerWindowPaintOn{211, 0x80000004};
constexpr Message kTimerWindowPaintOff{211, 0x80000005};
