#include "skin/controls/plus/fields/edit_field.h"

#include "platform/controls/edit.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/regions.h"
#include "platform/drawing/text_drawing.h"
#include "platform/rects.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/surface/surface.h"

EditField::EditField(const EditField& other)
    : ZelClass(other), faces_(other.faces_), settings_(other.settings_), takesOptions_(false) {}

void EditField::OnCopy(ZelObject source) {
    faces_.TellOwner(self);
    MakeWindows(Of(source)->Text());
}

void EditField::OnDestroy() {
    DisconnectWindows();
    host_.Destroy();
    DeleteObject(font_);
    DeleteObject(brush_);
    faces_.Detach();
}

Word EditField::Handle(const Call& call) {
    switch (call.message) {
    case kElementInput:
        return TakeInput(call);
    case kElementRepaint: {
        const SIZE size = SizeOf(self);
        SetWindowPos(box_, nullptr, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        break;
    }
    case kElementStateChanged:
        UpdateState();
        return 1;
    case kElementSetPart:
        faces_.Answer(call);
        ApplyFont();
        return 1;
    case kElementPainted:
        PlaceWindows();
        return 0;
    case kElementSurfaceChanged:
        host_.MoveInto(nullptr); // until it is painted
        return 0;
    case kElementGetWindow:
        return call.Answer(kElementGetWindow, box_);
    case kLoadProperty:
        return LoadProperty(call);
    case kLoaded:
        faces_.Answer(call);
        MakeWindows(Text());
        return call.Base();
    }
    if (call.message.group == kTextGet.group)
        return HandleText(call);
    if (call.message.group == kEditGetOption.group)
        return HandleOptions(call);
    const std::optional<Word> answer = faces_.Answer(call);
    return answer ? *answer : call.Base();
}

Word EditField::TakeInput(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    const Input input = call.A(kElementInput);
    if (input == Input::kFocusLost)
        Notify(self, kNotifyFocusLost);
    const Word answer = call.Base();
    if (input == Input::kFocusGained && settings_.selectsOnFocus)
        SendMessageW(box_, EM_SETSEL, 0, -1);
    return answer;
}

// ---- Text, colour and font

// Until there is a box, the faces hold the text.
std::u16string EditField::Text() const {
    if (!box_ && keptText_)
        return *keptText_;
    const int32_t length = box_ ? GetWindowTextLengthW(box_) : Inherited(kTextGet);
    std::u16string text(static_cast<size_t>(length), 0);
    if (box_)
        GetWindowTextW(box_, text.data(), length + 1);
    else
        Inherited(kTextGet, length + 1, text.data());
    return text;
}

Word EditField::HandleText(const Call& call) {
    switch (call.message) {
    case kTextGetA: {
        const intptr_t size = call.A(kTextGetA);
        char* buffer = call.B(kTextGetA);
        if (!buffer)
            return ToUtf8(Text()).size();
        return size > 0 ? CopyText(buffer, static_cast<size_t>(size), ToUtf8(Text())) : 0;
    }
    case kTextGet: {
        const intptr_t size = call.A(kTextGet);
        char16_t* buffer = call.B(kTextGet);
        if (!buffer)
            return Text().size();
        if (size > 0)
            CopyText(buffer, static_cast<size_t>(size), Text());
        return size > 0 ? lstrlenW(buffer) : 0;
    }
    case kTextSetA: {
        const char* text = call.B(kTextSetA);
        return Send(self, kTextSet, 0, ToUtf16(text ? text : "").c_str());
    }
    case kTextSet: {
        const char16_t* text = call.B(kTextSet);
        keptText_ = text ? text : u"";
        SetWindowTextW(box_, text);
        return 0;
    }
    case kTextGetString: {
        const ZelObject string = Inherited(kTextGetString);
        Send(string, kTextSet, 0, Text().c_str());
        return string;
    }
    case kTextSetColor:
    case kTextSetFontA:
    case kTextSetFont: {
        const Word answer = call.Base();
        ApplyFont();
        Send(self, kElementLayoutChanged);
        return answer;
    }
    }
    return call.Base();
}

int EditField::FaceOf(int32_t state) const {
    return state != kNoFace && Send(self, kElementGetPart, 1, state) ? state : kEditStateNormal;
}

void EditField::ApplyFont() {
    InvalidateRect(box_, nullptr, FALSE); // its colours may be others too
    FontRecord font = {};
    if (!box_ || !Send(self, kTextGetFont, FaceOf(state_), &font))
        return;
    const LOGFONTW record = ToDesktopFont(font);
    const HFONT before = std::exchange(font_, CreateFontIndirectW(&record));
    SendMessageW(box_, WM_SETFONT, Word(font_), FALSE);
    DeleteObject(before);
}

// ---- The windows

void EditField::UpdateState() {
    const int32_t state = !Send(self, kElementIsVisible)   ? kNoFace
                          : !Send(self, kElementIsEnabled) ? kEditStateDisabled
                          : settings_.Has(kEditReadOnly)   ? kEditStateReadOnly
                                                           : kEditStateNormal;
    if (std::exchange(state_, state) == state)
        return;
    ShowWindow(host_.Get(), state == kNoFace ? SW_HIDE : SW_SHOWNA);
    if (state == kNoFace)
        return;
    EnableWindow(box_, state != kEditStateDisabled);
    ApplyFont();
}

void EditField::MakeWindows(const std::u16string& text) {
    DisconnectWindows();
    host_.Create(u"STATIC", WS_CLIPSIBLINGS | WS_CLIPCHILDREN);
    int32_t isRightToLeft = 0;
    Zel0GetEngineConfig(kConfigRightToLeft, &isRightToLeft);
    DWORD extended = 0;
    if (isRightToLeft && (settings_.alignment == kEditCentred || settings_.alignment == kEditRight))
        extended = WS_EX_RTLREADING | (settings_.Has(kEditVerticalBar) ? WS_EX_LEFTSCROLLBAR : 0);
    SIZE size = {};
    Send(self, kElementGetSpec, 0, &size);
    box_ = CreateWindowExW(extended, u"EDIT", text.c_str(),
                           WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | settings_.Style(), 0, 0,
                           Send(self, kElementGetWidthMode) == kSizeFixed ? size.cx : 0,
                           Send(self, kElementGetHeightMode) == kSizeFixed ? size.cy : 0, host_.Get(),
                           nullptr, nullptr, nullptr);
    keptText_ = text;
    ConnectWindows();
    if (settings_.limit)
        SetLimit(settings_.limit);
    state_ = kNoFace;
    UpdateState();
}

void EditField::PlaceWindows() {
    if (!box_)
        MakeWindows(Text());
    const HWND surface = SurfaceWindowOf(self);
    host_.MoveInto(surface);
    UpdateState();

    RECT shown = {};
    GetRgnBox(Send(self, kNativeGetRegion), &shown);
    const POINT at = SurfacePositionOf(self);
    const SIZE size = SizeOf(self);
    MoveWindow(host_.Get(), shown.left, shown.top, WidthOf(shown), HeightOf(shown), TRUE);
    MoveWindow(box_, at.x - shown.left, at.y - shown.top, size.cx, size.cy, TRUE);

    // Painting must not bring a window to the front.
    const HWND active = GetActiveWindow();
    if (Zel0GetGValue(kSlotFocus) == self && GetFocus() != box_ && IsChild(active, box_))
        SetFocus(box_);
}
