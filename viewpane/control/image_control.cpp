#include "viewpane/control/image_control.h"

#include "viewpane/control/view_image.h"
#include "viewpane/documents/blocks.h"

#include <optional>

namespace viewpane {
namespace {

// Writes an answer to where the caller wants it; false when it names no place.
template <class Value>
bool Give(Word place, const Value& value) {
    if (Value* out = place)
        *out = value;
    return place != 0;
}

// Moves, buttons, entering and leaving.
bool IsPointerInput(uint32_t input) {
    return input >= static_cast<uint32_t>(Input::kMove) && input <= static_cast<uint32_t>(Input::kLeave);
}

// The code with which input of the skin reaches a tool; nothing for input that is passed on as it is.
std::optional<uint32_t> ToolCodeOf(uint32_t input) {
    switch (static_cast<Input>(input)) {
    case Input::kMove:
        return kToolPointerMove.code;
    case Input::kLeftDown:
        return kToolPointerDown.code;
    case Input::kLeftUp:
        return kToolPointerUp.code;
    case Input::kRightDown:
        return kToolRightDown.code;
    case Input::kRightUp:
        return kToolRightUp.code;
    case Input::kLeftDoubleClick:
        return kToolDoubleClick.code;
    case Input::kDeactivated:
        return kToolCancel.code;
    default:
        return IsPointerInput(input) ? std::optional(input) : std::nullopt;
    }
}

bool SetBackground(HANDLE view, const BlockRecord* source) {
    FreeBlock block = source ? CopyIntoBlock(*source) : nullptr;
    if (!block)
        return false;
    const FreeBlock before(PropertyOf<BlockRecord*>(view, kViewBackground));
    return SetPropertyOf(view, kViewBackground, block.release());
}

bool SetGamma(HANDLE view, const DisplayGamma* gamma) {
    if (!gamma)
        return false;
    SetPropertyOf(view, kViewGammaOn, gamma->on);
    if (gamma->on) {
        SetPropertyOf(view, kViewGammaRed, gamma->red);
        SetPropertyOf(view, kViewGammaGreen, gamma->green);
        SetPropertyOf(view, kViewGammaBlue, gamma->blue);
    }
    return true;
}

bool GetGamma(HANDLE view, DisplayGamma* gamma) {
    if (!gamma)
        return false;
    gamma->on = PropertyOf(view, kViewGammaOn);
    if (gamma->on)
        *gamma = {gamma->on, PropertyOf(view, kViewGammaRed), PropertyOf(view, kViewGammaGreen),
                  PropertyOf(view, kViewGammaBlue)};
    return true;
}

// Layout files may say these of a control; they have no effect. Nothing for all other properties.
std::optional<Word> SkipProperty(uint32_t tag, ZelObject file) {
    int32_t number = 0;
    POINT pair = {};
    char text[MAX_PATH];
    switch (tag) {
    case Tag("mode"):
    case Tag("tran"):
        return Send(file, kFileReadInteger, 0, &number);
    case Tag("zoom"):
        return Send(file, kFileReadPoint, 0, &pair);
    case Tag("path"):
        return Send(file, kFileReadText, sizeof text, text);
    }
    return std::nullopt;
}

} // namespace

// ---- Life

ImageControl::ImageControl() : view_(zelCreateView(nullptr, nullptr)) {
    if (!view_)
        throw std::bad_alloc();
}

// A copy has no picture, no tools and no host.
ImageControl::ImageControl(const ImageControl& other)
    : ZelClass(other), view_(zelCloneView(other.view_, nullptr)), barMode_(other.barMode_) {
    if (!view_)
        throw std::bad_alloc();
}

void ImageControl::OnCopy(ZelObject source) {
    LayOut(nullptr);
    SetDrawnBySkin(Of(source)->isDrawnBySkin_);
    isLayoutEnabled_ = Of(source)->isLayoutEnabled_;
}

void ImageControl::OnDestroy() {
    callback_ = nullptr;
    Send(tool_, kToolAttach);
    // Somebody may keep a child for longer.
    for (ZelObject child : {ZelObject(preview_), ZelObject(bars_[0].bar), ZelObject(bars_[1].bar)})
        Send(child, kElementSetHandler);
    BindViewImages(preview_, nullptr, nullptr);
    window_.reset();
    zelDestroyView(std::exchange(view_, nullptr));
}

// ---- Messages

Word ImageControl::Handle(const Call& call) {
    if (call.message.group == kImageControlRedraw.group) {
        const ObjectRef kept = ObjectRef::Keep(self); // the host hears of much, and may let go of it
        return view_ ? HandleSettings(call) : Word();
    }
    switch (call.message) {
    case kElementInput: {
        const ObjectRef kept = ObjectRef::Keep(self);
        ImageInputToTool(static_cast<uint32_t>(call.a), call.b);
        return call.Base();
    }
    case kElementRepaint: {
        const ObjectRef kept = ObjectRef::Keep(self);
        LayOut(call.b);
        return call.Base();
    }
    case kElementStateChanged: // showing and hiding end here too
    case kElementSurfaceChanged:
        FollowSurface();
        break;
    case kLoadProperty:
        if (const std::optional<Word> read = SkipProperty(static_cast<uint32_t>(call.a), call.b))
            return *read;
        break;
    case kLoaded:
        call.Base();
        LayOut(nullptr);
        return 1;
    case kNativeGetRegion:
        return 0;
    }
    return call.Base();
}

Word ImageControl::HandleSettings(const Call& call) {
    const auto number = static_cast<int32_t>(call.a);
    switch (call.message) {
    case kImageControlGetZoom: {
        const auto zoom = PropertyOf<ZoomFactor>(view_, kViewZoom);
        Give(call.a, zoom.numerator);
        Give(call.b, zoom.denominator);
        return 1;
    }
    case kImageControlGetFitMode:
        return Give(call.b, static_cast<int32_t>(fitMode_));
    case kImageControlGetDrawnBySkin:
        return Give(call.b, isDrawnBySkin_);
    case kImageControlSetLayoutEnabled:
        isLayoutEnabled_ = number;
        return 1;
    case kImageControlGetLayoutEnabled:
        return Give(call.b, isLayoutEnabled_);
    case kImageControlGetPicture:
        return Give<ZelObject>(call.b, picture_);
    case kImageControlGetOrigin:
        return Give(call.b, PropertyOf<POINT>(view_, kViewScroll));
    case kImageControlGetViewRect:
        return Give(call.b, viewRect_);
    case kImageControlGetView:
        return view_;
    case kImageControlSetCallback:
        callback_ = reinterpret_cast<ImageControlCallback>(intptr_t{call.b});
        user_ = call.a;
        return 1;
    case kImageControlGetCallback:
        Give(call.b, user_);
        return callback_;
    case kImageControlSetBackground:
        Invalidate();
        return SetBackground(view_, call.b);
    case kImageControlSetGamma:
        Invalidate();
        return SetGamma(view_, call.b);
    case kImageControlGetGamma:
        return GetGamma(view_, call.b);
    case kImageControlSetPixelHeap:
        return zelInitRunHeap(call.a);
    case kImageControlSetQuality:
        return zelViewSetShowQualityGrade(view_, number) == 0;
    case kImageControlSetDirectPaint:
        paintsDirectly_ = number;
        return 1;
    case kImageControlGetDirectPaint:
        return paintsDirectly_;
    }
    return HandleTools(call);
}

Word ImageControl::HandleTools(const Call& call) {
    switch (call.message) {
    case kImageControlSetToolList:
        toolList_ = call.a;
        Send(toolList_, kElementMove, self, kLastChild);
        return 1;
    case kImageControlGetToolList:
        return Give<ZelObject>(call.b, toolList_);
    case kImageControlSelectTool:
        if (toolList_)
            SelectTool(static_cast<uint32_t>(call.b));
        return toolList_ != nullptr;
    case kImageControlGetTool:
        return Give<ZelObject>(call.b, tool_);
    case kImageControlApply:
        return Apply(call.a, call.b);
    case kImageControlStartPreview:
        Send(toolList_, kToolListSetPicture, picture_);
        Send(toolList_, kToolListStartPreview, call.a, call.b);
        return toolList_ != nullptr;
    case kImageControlEndPreview:
        Send(toolList_, kToolListEndPreview);
        return toolList_ != nullptr;
    case kImageControlPainted:
        Send(tool_, kToolPainted, call.a, call.b);
        Tell(kNotifyViewPainted, call.a, call.b);
        return call.Base();
    }
    return HandleDisplay(call);
}

int ImageControl::Tell(uint32_t code, Word a, Word b) {
    return callback_ ? callback_(self, code, a, b, user_) : 0;
}

// ---- Tools

intptr_t ImageControl::PreviewHandler(ZelObject, uint32_t code, intptr_t record, intptr_t control) {
    const uint32_t input = code - kNotifyInput;
    return IsPointerInput(input) ? Send(Word(control), kElementInput, input, record) : Word();
}

void ImageControl::ImageInputToTool(uint32_t input, Word record) {
    if (static_cast<Input>(input) == Input::kDeactivated && Zel0GetGValue(kSlotCapture) == self)
        Zel0SetGValue(kSlotCapture, nullptr);
    const std::optional<uint32_t> translated = ToolCodeOf(input);
    const Message message = {kToolAttach.group, translated.value_or(input)};
    if (translated)
        Tell(kNotifyInputEvent, message.code, record);
    Send(ObjectRef::Keep(tool_), message, translated ? self : nullptr, record);
    Tell(message.code, 0, record);
}

void ImageControl::SelectTool(uint32_t toolClass) {
    if (tool_ && Zel0GetType(tool_) == toolClass)
        return;
    Send(tool_, kToolAttach);
    tool_ = Send(toolList_, kToolListFind, 0, toolClass);
    Send(tool_, kToolAttach, self, view_);
}

// Several controls may share a list; operations take its parent for theirs.
Word ImageControl::Apply(Word operationClass, Word parameters) {
    const ObjectRef list = ObjectRef::Keep(toolList_);
    const ObjectRef parent = ObjectRef::Keep(Send(list, kElementGetParent));
    if (parent != self)
        Send(list, kElementMove, self, kLastChild);
    Send(list, kToolListSetPicture, picture_);
    const Word answer = Send(list, kToolListApply, operationClass, parameters);
    if (parent != self)
        Send(list, kElementMove, parent, kLastChild);
    return answer;
}

} // namespace viewpane
