// Records that cross the libraries of the skin, and the numbers in them.
#pragma once

#include "platform/rects.h"
#include "skin/engine/image_records.h"

#include <string>
#include <vector>

struct MSG;
class LayoutSource;

// ---- Input

// What happens to an element: a of kElementInput.
enum class Input : uint32_t {
    kMove = 1,
    kLeftDown = 2,
    kLeftUp = 3,
    kRightDown = 5,
    kRightUp = 6,
    kEnter = 7,
    kLeave = 8,
    kCaptureLost = 9,
    kKeyDown = 10,
    kKeyUp = 11,
    kFocusLost = 12,
    kDeactivated = 13,
    kCaptureGained = 14,
    kFocusGained = 15,
    kKeyRepeated = 18,
    kLeftDoubleClick = 30,
    kRightDoubleClick = 31,
    kWheel = 33,
    kPopupClosed = 2131, // its anchor hears it
};

// What the event pump tells a surface root: a of kRootPointerEvent.
enum class PointerEvent : uint32_t {
    kMove = 101,
    kLeftDown = 102,
    kLeftUp = 103,
    kLeftWindow = 108,
    kRightDown = 110,
    kRightUp = 111,
    kWheel = 114,
};

// What a point is looked up for: a of kElementHitTest. Any other kind wants visible and enabled elements too.
constexpr int kHitMove = 1;
constexpr int kHitPress = 2;
constexpr int kHitRelease = 3;
constexpr int kHitVisible = 34; // disabled ones count

// A pointer event. In kRootPointerEvent the point lies in the client area, in kElementInput in the element.
struct PointerRecord {
    int32_t x, y;
    uint32_t reserved[2];
    uint32_t kind; // 8
    const MSG* message;
};

struct WheelRecord {
    int32_t handled; // set by the element that scrolls
    int32_t delta;   // 120 a notch, away from the user
    int32_t keys;
    int32_t x, y; // as they came with the message
};

constexpr uint16_t kModifierCtrl = 2;
constexpr uint16_t kModifierAlt = 4;
constexpr uint16_t kModifierShift = 8;

// b of kElementKey.
struct KeyRecord {
    ZelObject root; // element
    Input event;    // kKeyDown, kKeyRepeated or kKeyUp
    uint16_t key;
    uint16_t modifiers;
    uint32_t backward; // a modifier is held, or the key stands for its opposite
    uint32_t pass;     // 0 accelerators, 1 the focus element, 2 focus groups
    intptr_t result;
};

// ---- Notifications

// What an element reports with kElementNotify.
constexpr uint32_t kNotifyPress = 2;
constexpr uint32_t kNotifyDoubleClick = 4;
constexpr uint32_t kNotifyCaptureLost = 9;
constexpr uint32_t kNotifyKeyDown = 10;
constexpr uint32_t kNotifyKeyUp = 11;
constexpr uint32_t kNotifyTimer = 16;
constexpr uint32_t kNotifyRepaint = 17; // param: the rectangle in element coordinates
constexpr uint32_t kNotifyKeyRepeated = 18;
constexpr uint32_t kNotifyCancelled = 19; // the root of a dialog that Escape closed
constexpr uint32_t kNotifyAccepted = 20;  // by Enter
constexpr uint32_t kNotifyTooltip = 35;   // param: TooltipQuery
constexpr uint32_t kNotifyClick = 1000;
constexpr uint32_t kNotifyPressEnded = 1008; // without a click
constexpr uint32_t kNotifyCursor = 1010;     // param: CursorQuery
constexpr uint32_t kNotifyDragStart = 1020;
constexpr uint32_t kNotifyDrag = 1021;
constexpr uint32_t kNotifyDragEnd = 1030;
// Of keyframe animations.
constexpr uint32_t kNotifyAnimationStarted = 2362;
constexpr uint32_t kNotifyAnimationStep = 2363;
constexpr uint32_t kNotifyAnimationStopped = 2364;
constexpr uint32_t kNotifyAnimationAfterStep = 2365;
constexpr uint32_t kNotifyAnimationFinished = 2366;
// Every other input arrives as this plus its code; param: the input record.
constexpr uint32_t kNotifyInput = 0x40000000;

// The function that the program installs on a control. With a copy of the element it does not go along.
using ControlHandler = intptr_t (*)(ZelObject element, uint32_t code, intptr_t param, intptr_t user);
// The same form, but there may be many.
using ElementListener = ControlHandler;

// A notification on its way up, when the element itself has no handler.
struct NotifyBubbleRecord {
    uint32_t size;
    ZelObject element;
    uint32_t code;
    intptr_t param;
    intptr_t user;
};

// b of kContainerBindHandlers.
struct HandlerBinding {
    const char* name;
    ControlHandler handler;
    intptr_t user;
};

// What kNotifyTooltip asks for in `mode`.
constexpr uint32_t kTooltipHasOwn = 1;     // non-zero answer: the handler supplies the tip
constexpr uint32_t kTooltipContent = 2;    // width, height, and a root element that is handed over
constexpr uint32_t kTooltipContentCut = 3; // the same, for an element whose text was cut

struct TooltipQuery {
    uint32_t size;
    uint32_t mode;
    int32_t width, height;
    ZelObject root;
};

// ---- Elements

constexpr uint32_t kStateCapture = 0x1;
constexpr uint32_t kStateFocus = 0x2;
constexpr uint32_t kStateHovered = 0x4;
constexpr uint32_t kStatePressed = 0x8;
constexpr uint32_t kStateVisible = 0x10;
constexpr uint32_t kStateEnabled = 0x20;
constexpr uint32_t kStateChildLayout = 0x40; // a descendant changed its layout
constexpr uint32_t kStateOwnLayout = 0x80;
constexpr uint32_t kStateTreeLayout = 0x100; // everything below must be laid out
constexpr uint32_t kStateKeyPressed = 0x200;
constexpr uint32_t kStateDoubleClicks = 0x400;
constexpr uint32_t kStateRegistered = 0x800; // has no parent
constexpr uint32_t kStateRedrawing = 0x10000000;
constexpr uint32_t kStateAnyLayout = kStateChildLayout | kStateOwnLayout | kStateTreeLayout;

// How an element takes part in the layout of its container.
constexpr int kLayoutNone = 0;
constexpr int kLayoutElement = 1;
constexpr int kLayoutSpacer = 2;
constexpr int kLayoutOverlayCell = 3;

// Where the width or the height of an element comes from.
constexpr uint8_t kSizeFit = 1;      // its content
constexpr uint8_t kSizeFixed = 2;    // its spec
constexpr uint8_t kSizeWeighted = 3; // its share of what is left, by the weight in its spec
constexpr uint8_t kSizeResolved = 4; // settled by the layout that runs

struct LayoutSpec {
    uint8_t widthMode, heightMode;
    SIZE spec;
    SIZE minimum;
};

// In which order a walk visits the nodes: a of kNodeWalk.
constexpr int kWalkParentsFirst = 0;
constexpr int kWalkChildrenFirst = 1; // and the last child first
constexpr int kWalkChildren = 2;      // direct ones only
constexpr int kWalkChildrenBackward = 3;

struct NodeWalk {
    int (*callback)(ZelObject node, void* user); // 0 ends the walk
    void* user;
};

// Positions among the children.
constexpr intptr_t kFirstChild = 0;
constexpr intptr_t kLastChild = -1;

// What kElementOpenPopup and its 8-bit twin take. Root, width and height are written back.
template <class Character>
struct PopupRecord {
    size_t size; // `option` counts only when it lies within
    ZelObject root;
    const Character* layoutPath;
    ZelObject resourceSet;
    int32_t x, y;
    uint32_t placement; // bit 0: x and y are coordinates of the screen
    int32_t width, height;
    uint32_t option; // 0 leaves the popup hidden
};
using PopupParam = PopupRecord<char16_t>;
using PopupParamA = PopupRecord<char>;

// b of kSurfaceOpen and of the calls that make a surface.
template <class Character>
struct SurfaceRecord {
    size_t size; // placement and option count only when they lie within
    uint32_t kind;
    ZelObject anchor; // the element that a popup or a tip belongs to
    ZelObject root;   // written back
    const Character* layoutPath;
    ZelObject resourceSet;
    int32_t x, y;
    int32_t width, height;      // written back
    uint32_t screenCoordinates; // 0: x and y count from the client area of the given window
    uint32_t tipSource;         // tips: 1 the anchor's own text, else its tooltip text
    uint32_t reserved;
    uint32_t placement; // popups
    uint32_t option;    // 0 leaves the window hidden
};
using tagSurParamW = SurfaceRecord<char16_t>;
using tagSurParam = SurfaceRecord<char>;

constexpr uint32_t kSurfaceAttached = 0; // shows itself in a window that is there
constexpr uint32_t kSurfaceModal = 1;
constexpr uint32_t kSurfaceOwned = 2;
constexpr uint32_t kSurfacePopup = 3;
constexpr uint32_t kSurfaceTip = 4;
constexpr uint32_t kSurfaceMenu = 5;
constexpr uint32_t kSurfaceOwnTip = 7; // a tip with its own layout
constexpr uint32_t kSurfaceDesktop = 8;

// b of kSurfaceSetCursor. Id -1 takes the cursor from the element's handler, by the name.
struct CursorRecord {
    int32_t id;
    const char* name;
};

// What kNotifyCursor asks for.
struct CursorQuery {
    size_t size;
    int32_t id; // -1
    const char* name;
    HCURSOR cursor; // written by the handler
};

// b of kSurfaceSetTextStyle. A text is wrapped at words, or not at all.
struct TextStyleRequest {
    SIZE* widths; // null, or gets the least and the greatest width that change how the text is laid out
    ZelObject text;
    int32_t lineMode;
    int32_t ellipsis; // 1: what does not fit is cut with dots
};

constexpr int32_t kLineSingle = 1;
constexpr int32_t kLinesUnwrapped = 2;
constexpr int32_t kLinesWrapped = 3;
constexpr int32_t kLastLineMode = 4; // as kLinesUnwrapped

// What a window paints: b of kRootPaint and of notifications while it does.
struct PaintRecord {
    int32_t xOffset, yOffset; // added to the position of every canvas
    RECT area;
    HRGN clip;
    // Whether a rectangle shows; what shows of it goes to `visible`, when that is given.
    int (*test)(PaintRecord* record, const RECT* rectangle, RECT* visible);
    HRGN scratch;
};

// ---- Pictures and texts

constexpr int kPlaneColor = 0;
constexpr int kPlaneAlpha = 1;

// Sets one plane of a canvas.
struct PictureRecord {
    size_t size;
    int32_t width, height; // 0: as large as the canvas
    uint32_t imageClass;
    const void* data; // pixels, or the address of a value for solid images
    int32_t plane;
    ptrdiff_t stride; // 0: rows padded to 4 bytes
};

// Sets both planes from nine canvases in rows of three. The centre rectangle says where the middle one lies.
struct NineGridRecord {
    int32_t width, height;
    RECT centre;
    ZelObject canvases[9];
};

constexpr uint32_t kCanvasPicture = 0;  // PictureRecord
constexpr uint32_t kCanvasAlpha = 1;    // a value
constexpr uint32_t kCanvasData = 2;     // what both pictures get as kImageTakeData
constexpr uint32_t kCanvasNineGrid = 3; // NineGridRecord
constexpr uint32_t kCanvasDrawAlpha = 4;

// b of kCanvasSet.
struct CanvasSetting {
    uint32_t operation;
    Word value;
};

// A font: height, width, attributes and face. Negative heights count the em, in pixels.
struct FontRecord {
    int32_t height, width;
    uint8_t attributes[8];
    char16_t face[32];
};
static_assert(sizeof(FontRecord) == 80);

struct FontRecordA {
    int32_t height, width;
    uint8_t attributes[8];
    char face[32];
};
static_assert(sizeof(FontRecordA) == 48);

constexpr int32_t kTextAnsi = 0; // the 8-bit code page, which is UTF-8
constexpr int32_t kTextUtf8 = 1;
constexpr int32_t kTextUtf16BigEndian = 2;
constexpr int32_t kTextUtf16LittleEndian = 3;

// b of kTextSetEncoded and kTextGetEncoded.
struct EncodedText {
    void* bytes;
    int32_t size; // in bytes; for getting, the room there is
    int32_t encoding;
};

// ---- Settings and animation

// b of kSettingsGet (value: what to answer when the key was never set) and kSettingsSet.
struct SettingRecord {
    int32_t key, value;
};

// The language of the interface: two letters, the first one in the high byte.
constexpr int32_t kSettingLanguage = 2;
constexpr int32_t kEnglish = 'e' << 8 | 'n';

enum class ValueKind : uint32_t {
    kInteger = 1,
    kRectangle = 2,
    kByte = 3,
    kPoint = 4,
    kFloat = 5,
    kSize = 6,
    kMode = 7,
    kSwitch = 8, // jumps at the later keyframe
};

// Where an element lies in the room that it is given.
constexpr int32_t kPlacedInCenter = 0;
constexpr int32_t kPlacedAtStart = 1;
constexpr int32_t kPlacedAtEnd = 2;

// How a message hands out the value of an animated property, and how it takes one.
enum PropertyGetMode : uint32_t { kGetAsAnswer = 1, kGetThroughA = 2, kGetThroughB = 3 };
enum PropertySetMode : uint32_t { kSetInA = 1, kSetInB = 2 };
constexpr uint8_t kHoldsValue = 1; // no values in between

// How an animation reads and sets one property of its target.
struct AnimatedProperty {
    char target[64]; // name of an element; for the window group the window's handle lies in its first bytes
    uint32_t group;
    uint32_t getCode, setCode;
    uint32_t getMode; // PropertyGetMode
    uint32_t setMode; // PropertySetMode
    ValueKind kind;
    uint8_t hold; // kHoldsValue or 0
    void* value;
};

// Which event of an element starts or stops an animation.
struct AnimationTrigger {
    char element[64];
    int32_t kind;
    int32_t first, second;
    uint32_t flags; // bit 0: plays backwards on the way back
};

constexpr int32_t kTriggerState = 1;      // entered: the first or the second
constexpr int32_t kTriggerTransition = 2; // from the first to the second, -1 for any
constexpr int32_t kTriggerNotification = 3;
constexpr int32_t kTriggerAnimation = 4; // first: 1 at its start, 2 at its stop

// A keyframe of an animated layout: what its properties are at a time. b of kKeyframesGet has room for them.
struct Keyframe {
    AnimatedProperty* properties;
    int32_t count;
    float time; // seconds
};

// A point on a timeline, with data that belong to it.
struct KeyframeDescription {
    void* data;
    float time;
    void (*free)(void* data);
    void* (*copy)(void* data);
};

// What a timeline tells its step function: the time, and the keyframes around it.
struct StepRecord {
    float time;
    void* before; // null when there is none
    float timeBefore;
    void* after;
    float timeAfter;
};

enum class AnimationEvent : int32_t {
    kStarted = 0,
    kStep = 1,
    kStopped = 2, // these have no record
    kAfterStep = 3,
    kFinished = 4,
};

using EasingFunction = float (*)(float time, float span, void* user);
using StepFunction = int (*)(AnimationEvent event, const StepRecord* record, void* user);

// Another layout file that one refers to by number, counted. After a reload `previous` is the file that
// `current` has replaced, until everybody has moved over.
class LinkedLayout {
public:
    virtual int AddRef() = 0;
    virtual int Release() = 0;
    virtual int GetKey() = 0;
    virtual int GetPair(ZelObject* current, ZelObject* previous) = 0;

protected:
    ~LinkedLayout() = default;
};

// Properties that a layout file holds for an event hook: a vector of these is b of kHookSetBlocks.
struct PropertyBlock {
    int32_t number = 0;
    std::string name;
    std::vector<std::pair<std::u16string, std::u16string>> pairs;
};

// b of kFileGetData.
struct DataRequest {
    uint32_t reserved;
    int32_t capacity;
    void* buffer;
};
