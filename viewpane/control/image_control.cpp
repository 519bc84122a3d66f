/*
 * Sets up, copies and tears down a control that shows a picture through an engine view, and routes
 * the messages it gets. Messages of the control's own group go from HandleSettings to HandleTools
 * and on to HandleDisplay; element messages are answered in Handle or by the base class. Input of
 * the skin is turned into tool codes, sent to the attached tool and reported to the host through
 * Tell. The host's callback may release the control, so the handlers that can reach it hold a
 * reference to self, and OnDestroy silences it before taking the view apart.
 */
#include "viewpane/control/image_control.h"

#include "viewpane/control/view_image.h"
#include "viewpane/documents/blocks.h"

#include <optional>

namespace viewpane {
namespace {

// Writes an answer to where the caller wants it; false when it names no place.
template <class Value>
bool Give(Value* place, const std::type_identity_t<Value>& value) {
    // Value is deduced from the place alone, as type_identity_t keeps the second parameter out of
    // deduction; the value converts to whatever the caller's pointer names.
    if (place)
        *place = value;
    return place != nullptr;
}

// Moves, buttons, entering and leaving.
bool IsPointerInput(Input input) {
    // Relies on the order of the enumerators: whatever is declared from kMove to kLeave counts as
    // pointer input.
    return input >= Input::kMove && input <= Input::kLeave;
}

// The code with which input of the skin reaches a tool; nothing for input that is passed on as it is.
std::optional<uint32_t> ToolCodeOf(Input input) {
    switch (input) {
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
        // Pointer input without a tool code keeps its own number but still counts as translated,
        // so the tool is given the control and the host hears of it beforehand. Other input, such
        // as the wheel, yields nothing.
        return IsPointerInput(input) ? std::optional(static_cast<uint32_t>(input)) : std::nullopt;
    }
}

// The copy is made before the old block is taken, so a missing source or a failed copy leaves the
// background alone. The view gets the new block through release(), and `before` holds the old one
// until return, after the replacement.
bool SetBackground(ZelView* view, const BlockRecord* source) {
    OwnedBlock block = source ? CopyIntoBlock(*source) : nullptr;
    if (!block)
        return false;
    const OwnedBlock before(PropertyOf(view, kViewBackground));
    return view && SetPropertyOf(view, kViewBackground, block.release());
}

// Switching gamma off leaves the three channel values in the view as they were.
bool SetGamma(ZelView* view, const DisplayGamma* gamma) {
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

bool GetGamma(ZelView* view, DisplayGamma* gamma) {
    if (!gamma)
        return false;
    // With gamma off only `on` is written; the channel values in the caller's record stay
    // untouched.
    gamma->on = PropertyOf(view, kViewGammaOn);
    if (gamma->on)
        *gamma = {gamma->on, PropertyOf(view, kViewGammaRed), PropertyOf(view, kViewGammaGreen),
                  PropertyOf(view, kViewGammaBlue)};
    return true;
}

// Layout files may say these of a control; they have no effect. Nothing for all other properties.
std::optional<Word> SkipProperty(uint32_t tag, ZelObject file) {
    // The value is read into a local and dropped. The result of the read becomes the answer to
    // kLoadProperty, while nullopt lets Handle go on to the base class.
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
    // A constructed control therefore has a view, and Handle can take a null view_ as the sign
    // that OnDestroy has run.
    if (!view_)
        throw std::bad_alloc();
}

// A copy has no picture, no tools and no host.
ImageControl::ImageControl(const ImageControl& other)
    : ZelClass(other), view_(zelCloneView(other.view_, nullptr)), barMode_(other.barMode_) {
    if (!view_)
        throw std::bad_alloc();
}

// The layout runs while the copy still has its default isLayoutEnabled_ of 1; the source's switch
// is taken over last. The fit mode is not carried over, so a copy starts with FitMode::kNone.
void ImageControl::OnCopy(ZelObject source) {
    LayOut(nullptr);
    SetDrawnBySkin(Of(source)->isDrawnBySkin_);
    isLayoutEnabled_ = Of(source)->isLayoutEnabled_;
}

void ImageControl::OnDestroy() {
    // From here on Tell answers 0, so nothing that the steps below set off reaches the host.
    callback_ = nullptr;
    // Without arguments this detaches the tool. It was given view_ when attached, so it has to let
    // go before the view is destroyed.
    Send(tool_, kToolAttach);
    // Somebody may keep a child for longer.
    for (ZelObject child : {ZelObject(preview_), ZelObject(bars_[0].bar), ZelObject(bars_[1].bar)})
        Send(child, kElementSetHandler);
    // The preview's images refer to the view's cache, which goes with the view, so they are
    // unbound first.
    BindViewImages(preview_, nullptr, nullptr);
    window_.reset();
    // view_ is emptied before the engine call, so a settings message arriving during or after it
    // gets an empty answer.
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
        ImageInputToTool(call.A(kElementInput), call.B(kElementInput));
        return call.Base();
    }
    case kElementRepaint: {
        const ObjectRef kept = ObjectRef::Keep(self);
        LayOut(call.B(kElementRepaint));
        return call.Base();
    }
    case kElementStateChanged: // showing and hiding end here too
    case kElementSurfaceChanged:
        FollowSurface();
        break;
    case kLoadProperty:
        if (const std::optional<Word> read = SkipProperty(call.A(kLoadProperty), call.B(kLoadProperty)))
            return *read;
        break;
    case kLoaded:
        // The base class finishes loading before the layout, and its own answer is replaced by 1.
        call.Base();
        LayOut(nullptr);
        return 1;
    case kNativeGetRegion:
        return 0;
    }
    return call.Base();
}

Word ImageControl::HandleSettings(const Call& call) {
    switch (call.message) {
    case kImageControlGetZoom: {
        const auto zoom = PropertyOf(view_, kViewZoom);
        // Either place may be null; the other is still written and the answer is 1 all the same.
        Give(call.A(kImageControlGetZoom), zoom.numerator);
        Give(call.B(kImageControlGetZoom), zoom.denominator);
        return 1;
    }
    case kImageControlGetFitMode:
        return Give(call.B(kImageControlGetFitMode), fitMode_);
    case kImageControlGetDrawnBySkin:
        return Give(call.B(kImageControlGetDrawnBySkin), isDrawnBySkin_);
    case kImageControlSetLayoutEnabled:
        isLayoutEnabled_ = call.A(kImageControlSetLayoutEnabled);
        return 1;
    case kImageControlGetLayoutEnabled:
        return Give(call.B(kImageControlGetLayoutEnabled), isLayoutEnabled_);
    case kImageControlGetPicture:
        return Give(call.B(kImageControlGetPicture), picture_);
    case kImageControlGetOrigin:
        return Give(call.B(kImageControlGetOrigin), PropertyOf(view_, kViewScroll));
    case kImageControlGetViewRect:
        return Give(call.B(kImageControlGetViewRect), viewRect_);
    case kImageControlGetView:
        return call.Answer(kImageControlGetView, view_);
    // A null callback ends the reports. The user value travels in the raw first word and comes
    // back as the last argument of each call.
    case kImageControlSetCallback:
        callback_ = call.B(kImageControlSetCallback);
        user_ = call.a;
        return 1;
    case kImageControlGetCallback:
        Give(call.B(kImageControlGetCallback), user_);
        return call.Answer(kImageControlGetCallback, callback_);
    case kImageControlSetBackground:
        Invalidate();
        return SetBackground(view_, call.B(kImageControlSetBackground));
    case kImageControlSetGamma:
        Invalidate();
        return SetGamma(view_, call.B(kImageControlSetGamma));
    case kImageControlGetGamma:
        return GetGamma(view_, call.B(kImageControlGetGamma));
    case kImageControlSetPixelHeap:
        return zelInitRunHeap(call.A(kImageControlSetPixelHeap));
    case kImageControlSetQuality:
        // The engine reports success as 0, which becomes 1 for the sender.
        return zelViewSetShowQualityGrade(view_, call.A(kImageControlSetQuality)) == 0;
    case kImageControlSetDirectPaint:
        paintsDirectly_ = call.A(kImageControlSetDirectPaint);
        return 1;
    case kImageControlGetDirectPaint:
        return paintsDirectly_;
    }
    return HandleTools(call);
}

Word ImageControl::HandleTools(const Call& call) {
    switch (call.message) {
    case kImageControlSetToolList:
        toolList_ = call.A(kImageControlSetToolList);
        Send(toolList_, kElementMove, self, kLastChild);
        return 1;
    case kImageControlGetToolList:
        return Give(call.B(kImageControlGetToolList), toolList_);
    case kImageControlSelectTool:
        if (toolList_)
            SelectTool(call.B(kImageControlSelectTool));
        // Tells whether there is a list, not whether it had the tool: an unknown class also
        // answers 1 and leaves no tool selected.
        return toolList_ != nullptr;
    case kImageControlGetTool:
        return Give(call.B(kImageControlGetTool), tool_);
    case kImageControlApply:
        return Apply(call.A(kImageControlApply), call.B(kImageControlApply));
    case kImageControlStartPreview:
        // A list may be shared, so it is told this control's picture before the preview starts.
        Send(toolList_, kToolListSetPicture, picture_);
        Send(toolList_, kToolListStartPreview, call.A(kImageControlStartPreview),
             call.B(kImageControlStartPreview));
        return toolList_ != nullptr;
    case kImageControlEndPreview:
        Send(toolList_, kToolListEndPreview);
        return toolList_ != nullptr;
    case kImageControlPainted:
        // The tool hears of the painting before the host does.
        Send(tool_, kToolPainted, call.A(kImageControlPainted), call.B(kImageControlPainted));
        Tell(kNotifyViewPainted, call.a, call.b);
        return call.Base();
    }
    return HandleDisplay(call);
}

int ImageControl::Tell(uint32_t code, Word a, Word b) {
    // Having no callback counts as a host that answered 0.
    return callback_ ? callback_(self, code, a, b, user_) : 0;
}

// ---- Tools

intptr_t ImageControl::PreviewHandler(ZelObject, uint32_t code, intptr_t record, intptr_t control) {
    // The notification code is kNotifyInput plus the input. The control comes as a bare pointer
    // that holds no reference, which is why OnDestroy clears the handler.
    const auto input = static_cast<Input>(code - kNotifyInput);
    if (!IsPointerInput(input))
        return 0;
    return Send(reinterpret_cast<ZelObject>(control), kElementInput, input, record);
}

void ImageControl::ImageInputToTool(Input input, Word record) {
    // Capture is given up only if this control holds it; another holder keeps it.
    if (input == Input::kDeactivated && Zel0GetGValue(kSlotCapture) == self)
        Zel0SetGValue(kSlotCapture, nullptr);
    const std::optional<uint32_t> translated = ToolCodeOf(input);
    const Message message = {kToolAttach.group, translated.value_or(static_cast<uint32_t>(input))};
    // For a left press the host hears kNotifyInputEvent with kToolPointerDown.code, then the tool
    // gets that code with the control, then the host hears kToolPointerDown.code itself with 0.
    // Untranslated input skips the first step.
    if (translated)
        Tell(kNotifyInputEvent, message.code, record);
    // The tool is kept for the length of the call, as handling the input may lead to another tool
    // being selected.
    Send(ObjectRef::Keep(tool_), message, translated ? self : nullptr, record);
    Tell(message.code, 0, record);
}

void ImageControl::SelectTool(uint32_t toolClass) {
    // Selecting the class already in use does nothing, so the tool is not attached a second time.
    if (tool_ && Zel0GetType(tool_) == toolClass)
        return;
    Send(tool_, kToolAttach);
    // The old tool is detached by now; if the list has none of this class, tool_ becomes null.
    tool_ = Send(toolList_, kToolListFind, 0, toolClass);
    Send(tool_, kToolAttach, self, view_);
}

// Several controls may share a list; operations take its parent for theirs.
bool ImageControl::Apply(uint32_t operation, const void* parameters) {
    const ObjectRef list = ObjectRef::Keep(toolList_);
    const ObjectRef parent = ObjectRef::Keep(Send(list, kElementGetParent));
    // The list is borrowed only if it lives elsewhere. It returns as the last child of its former
    // parent, so its place among the siblings may change.
    if (parent != self)
        Send(list, kElementMove, self, kLastChild);
    // Set before every operation, since the list may still have the picture of another control
    // that shares it.
    Send(list, kToolListSetPicture, picture_);
    const bool isDone = Send(list, kToolListApply, operation, parameters);
    if (parent != self)
        Send(list, kElementMove, parent, kLastChild);
    return isDone;
}

} // namespace viewpane
