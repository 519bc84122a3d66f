#include "skin/controls/plus/fields/text_field.h"

#include "platform/controls/edit.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/surface/surface.h"

namespace {

enum Face { kNormal, kFocused, kDisabled };

LRESULT WantedKeys(ZelObject field, const MSG* key) {
    const ZelObject combo = ComboBoxAround(field);
    const bool wantsIt =
        combo && key && key->message == WM_KEYDOWN && (Send(combo, kComboIsOpen) || key->wParam == VK_DOWN);
    return wantsIt ? DLGC_WANTALLKEYS : 0;
}

LRESULT FocusWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const ObjectRef field = ObjectRef::Keep(Word(GetWindowLongW(window, GWL_USERDATA)).As<ZelObject>());
    if (!field)
        return DefWindowProcW(window, message, wParam, lParam);
    const auto passToSurface = [&] { return SendMessageW(SurfaceWindowOf(field), message, wParam, lParam); };
    switch (message) {
    case WM_GETDLGCODE:
        return WantedKeys(field, Word(lParam).As<const MSG*>());
    case WM_KEYDOWN: {
        KeyRecord key = KeyRecordOf(wParam, lParam);
        return Send(field, kElementKey, kPassFocusElement, &key) ? 1 : passToSurface();
    }
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
        if (!ClosesListInstead(field, wParam))
            passToSurface();
        return 0;
    case WM_CHAR:
    case WM_SYSCHAR:
        passToSurface();
        return 0;
    case WM_MOUSEWHEEL:
        if (Send(field, kElementGetFocusParent))
            TurnWheelOfComboBox(field, wParam, lParam);
        return 0;
    }
    return PumpSurfaceMessage(window, message, wParam, lParam);
}

} // namespace

void TextField::OnCopy(ZelObject source) {
    FaceControl::OnCopy(source);
    MakeWindow();
}

void TextField::OnDestroy() {
    SetWindowLongW(window_.Get(), GWL_USERDATA, 0);
    window_.Destroy();
    FaceControl::OnDestroy();
}

int TextField::ChooseFace(uint32_t state) const {
    return !Send(self, kElementIsEnabled) ? kDisabled : state & kStateFocus ? kFocused : kNormal;
}

Word TextField::Handle(const Call& call) {
    switch (call.message) {
    case kElementInput:
        if (call.A(kElementInput) == Input::kLeftDown)
            return TakePress(call);
        break;
    case kElementStateChanged:
        if (const HWND surface = SurfaceWindowOf(self);
            GetFocus() == window_.Get() && IsWindowVisible(surface) && !Send(self, kElementIsVisible) &&
            !Zel0GetGValue(kSlotFocus))
            SetFocus(surface);
        break;
    case kElementSurfaceChanged:
        FollowSurface();
        return 0;
    case kElementGetWindow:
        FollowSurface(); // a root may get its surface without a word to the elements
        return call.Answer(kElementGetWindow, window_.Get());
    case kLoaded:
        MakeWindow();
        break;
    }
    return AnswerOrBase(call);
}

Word TextField::TakePress(const Call& call) {
    if (!IsUsable(self))
        return 0;
    const ObjectRef kept = ObjectRef::Keep(self);
    call.Base();
    return Notify(self, kNotifyTextClicked);
}

void TextField::MakeWindow() {
    WNDCLASSW record = {};
    record.lpfnWndProc = FocusWindowProcedure;
    record.lpszClassName = kWindowClass;
    RegisterClassW(&record); // fails from the second time on
    window_.Create(kWindowClass, 0);
    SetWindowLongW(window_.Get(), GWL_USERDATA, Word(self));
}

void TextField::FollowSurface() {
    const HWND surface = SurfaceWindowOf(self);
    if (surface && !window_.Get())
        MakeWindow();
    window_.MoveInto(surface);
}
