// What the edit box and its host tell the element, and which keys the skin gets in place of the box. The
// program may put procedures of its own before both.
#include "skin/controls/plus/fields/edit_field.h"

#include "platform/controls/edit.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/windows/cursors.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/surface/surface.h"

#include <string_view>

namespace {

// Under this name both windows know their element.
constexpr const WCHAR* kElementProperty = u"_zelicfram_winprop_20041226_";

ObjectRef ElementOf(HWND window) {
    return ObjectRef::Keep(static_cast<ZelObject>(GetPropW(window, kElementProperty)));
}

WNDPROC OwnProcedureOfBoxes() {
    WNDCLASSW record = {};
    GetClassInfoW(nullptr, u"EDIT", &record);
    return record.lpfnWndProc;
}

bool IsHeld(int key) {
    return GetKeyState(key) < 0;
}

bool MayBeAccelerator(const KeyRecord& key) {
    constexpr std::u16string_view kEditingLetters = u"CHVXZ";
    if (key.modifiers == kModifierCtrl && kEditingLetters.find(key.key) != kEditingLetters.npos)
        return false;
    return key.modifiers || (key.key >= VK_F1 && key.key <= VK_F24);
}

} // namespace

void EditField::ConnectWindows() {
    SetPropW(host_.Get(), kElementProperty, self);
    SetPropW(box_, kElementProperty, self);
    SetWindowLongPtrW(host_.Get(), GWLP_WNDPROC, Word(HostProcedure));
    SetWindowLongPtrW(box_, GWLP_WNDPROC, Word(BoxProcedure));
}

void EditField::DisconnectWindows() {
    RemovePropW(host_.Get(), kElementProperty);
    RemovePropW(std::exchange(box_, nullptr), kElementProperty);
}

// ---- The host

LRESULT EditField::HostProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const ObjectRef element = ElementOf(window);
    EditField* field = Of(element);
    switch (field ? message : 0) {
    case WM_DESTROY: // with the window of the surface; the element may be shown in another one
        field->keptText_ = field->Text();
        field->DisconnectWindows();
        break;
    case WM_COMMAND:
        if (lParam == Word(field->box_))
            field->TakeNotice(HIWORD(wParam));
        break;
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORSTATIC:
        return Word(field->ChooseColors(Word(wParam).As<HDC>(), message == WM_CTLCOLOREDIT));
    }
    return DefWindowProcW(window, message, wParam, lParam);
}

void EditField::TakeNotice(WORD notice) {
    if (notice == EN_CHANGE)
        Notify(self, kNotifyEditChanged);
    else if (notice == EN_UPDATE)
        Notify(self, kNotifyEditUpdating);
    else if (notice == EN_VSCROLL)
        Notify(self, kNotifyEditScrolled);
}

HBRUSH EditField::ChooseColors(HDC context, bool isWritable) {
    constexpr COLORREF kWhite = 0xFFFFFF;
    const int32_t state = isWritable                      ? kEditStateNormal
                          : Send(self, kElementIsEnabled) ? kEditStateReadOnly
                                                          : kEditStateDisabled;
    uint32_t text = 0;
    Send(self, kTextGetColor, FaceOf(state), &text);
    SetTextColor(context, state == kEditStateDisabled ? GetSysColor(COLOR_GRAYTEXT) : SwapRedAndBlue(text));
    const COLORREF background = settings_.backgrounds[static_cast<size_t>(state)].value_or(
        isWritable ? kWhite : GetSysColor(COLOR_INACTIVEBORDER));
    SetBkColor(context, background);
    DeleteObject(std::exchange(brush_, CreateSolidBrush(background)));
    return brush_;
}

// ---- The box

LRESULT EditField::BoxProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const ObjectRef element = ElementOf(window);
    if (EditField* field = Of(element))
        if (const std::optional<LRESULT> answer = field->TakeBoxMessage(message, wParam, lParam))
            return *answer;
    return CallWindowProcW(OwnProcedureOfBoxes(), window, message, wParam, lParam);
}

// No answer leaves the message to the box.
std::optional<LRESULT> EditField::TakeBoxMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    const auto answerIf = [](bool isTaken, LRESULT answer) {
        return isTaken ? std::optional(answer) : std::nullopt;
    };
    const auto showsPassword = [&] { return SendMessageW(box_, EM_GETPASSWORDCHAR, 0, 0) != 0; };
    if (settings_.passesMouse && PassMouse(message, wParam))
        return 0;
    switch (message) {
    case WM_KILLFOCUS: { // lets the skin draw what is due
        MSG record = {box_, message, wParam, lParam, 0, {}};
        SurfaceEvent* event = nullptr;
        Zel0EventKind(&record, &event);
        Zel0EndUseEvent(&event);
        break;
    }
    case WM_GETDLGCODE: {
        const MSG* asked = Word(lParam).As<const MSG*>();
        return answerIf(asked && asked->message == WM_KEYDOWN, DLGC_WANTALLKEYS);
    }
    case WM_KEYDOWN:
        return answerIf(TakeKey(wParam, lParam), 1);
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
        if (ClosesListInstead(self, wParam))
            return 0;
        SendMessageW(SurfaceWindowOf(self), message, wParam, lParam);
        break;
    case WM_LBUTTONDOWN: {
        // The first click into a combo box only selects its text.
        const bool onlyFocuses = Send(self, kElementGetFocusParent) && Zel0GetGValue(kSlotFocus) != self;
        Zel0SetGValue(kSlotFocus, self);
        return answerIf(onlyFocuses, 0);
    }
    case WM_RBUTTONDOWN: // the box takes the keyboard
        Zel0SetGValue(kSlotFocus, self);
        break;
    case WM_CONTEXTMENU:
        return answerIf(settings_.hasNoMenu || showsPassword(), 1);
    case WM_MOUSEWHEEL:
        if (settings_.isInComboBox)
            TurnWheelOfComboBox(self, wParam, lParam);
        return answerIf(settings_.isInComboBox, 0);
    case WM_PASTE:
        return answerIf(showsPassword(), 0);
    }
    return std::nullopt;
}

// True for a message that the box must not see while the mouse goes through it.
bool EditField::PassMouse(UINT message, WPARAM wParam) {
    if (message >= WM_NCMOUSEMOVE && message <= WM_NCMBUTTONDBLCLK) {
        message += WM_MOUSEMOVE - WM_NCMOUSEMOVE;
        wParam = (IsHeld(VK_LBUTTON) ? MK_LBUTTON : 0) | (IsHeld(VK_RBUTTON) ? MK_RBUTTON : 0) |
                 (IsHeld(VK_MBUTTON) ? MK_MBUTTON : 0) | (IsHeld(VK_SHIFT) ? MK_SHIFT : 0) |
                 (IsHeld(VK_CONTROL) ? MK_CONTROL : 0);
    }
    if (message < WM_MOUSEFIRST || message > WM_MOUSELAST)
        return message == WM_SETCURSOR || message == WM_CHAR || message == WM_CUT || message == WM_PASTE;
    const HWND behind = GetParent(host_.Get());
    POINT point = {};
    GetCursorPos(&point);
    ScreenToClient(behind, &point);
    SendMessageW(behind, message, wParam, MAKELPARAM(point.x, point.y));
    return true;
}

// ---- Keys

// Accelerators come first, then whoever is around the field, then the groups that move the focus.
bool EditField::TakeKey(WPARAM pressed, LPARAM details) {
    constexpr LPARAM kWithAlt = 1 << 29;
    KeyRecord key = KeyRecordOf(pressed, details);
    key.modifiers = (IsHeld(VK_SHIFT) ? kModifierShift : 0) | (IsHeld(VK_CONTROL) ? kModifierCtrl : 0) |
                    (details & kWithAlt ? kModifierAlt : 0);
    key.backward = key.key == VK_TAB && key.modifiers & kModifierShift;
    if ((MayBeAccelerator(key) && OfferToAccelerators(self, key)) || TakeEditingKey(key))
        return true;
    if ((settings_.isInComboBox && key.key != VK_TAB) || !IsCaretAtEdge(key))
        return false;
    FoldBackwardKey(key);
    const ZelObject around = Send(self, kElementGetFocusParent);
    Send(ObjectRef::Keep(around ? around : self), kElementKey, kPassFocusGroups, &key);
    return true;
}

bool EditField::TakeEditingKey(KeyRecord& key) {
    const bool isMultiLine = settings_.Has(kEditMultiLine);
    switch (key.key) {
    case VK_ESCAPE:
        Notify(self, kNotifyEditEscape);
        break;
    case VK_RETURN:
        if (isMultiLine && settings_.Has(kEditTakesEnter))
            return false;
        if (!isMultiLine)
            Notify(self, kNotifyEditEnter);
        break;
    case VK_UP:
    case VK_DOWN:
    case VK_PRIOR:
    case VK_NEXT:
        if (isMultiLine)
            return false;
        break;
    default:
        return false;
    }
    if (Send(self, kElementKey, kPassFocusElement, &key))
        return true;
    if (!isMultiLine || key.key != VK_ESCAPE)
        return false;
    constexpr WPARAM kCancel = 2;
    SendMessageW(host_.Get(), WM_COMMAND, kCancel, 0);
    return true;
}

// Whether the key could move the caret no further.
bool EditField::IsCaretAtEdge(const KeyRecord& key) const {
    if (key.key == VK_TAB)
        return key.backward || !settings_.Has(kEditMultiLine);
    DWORD caret = 0, end = 0;
    SendMessageW(box_, EM_GETSEL, Word(&caret), Word(&end));
    if (caret != end)
        return false;
    const auto ask = [&](UINT message, intptr_t value) {
        return SendMessageW(box_, message, static_cast<WPARAM>(value), 0);
    };
    const LRESULT line = ask(EM_LINEFROMCHAR, caret), lineStart = ask(EM_LINEINDEX, -1);
    const bool isLastLine = line == ask(EM_GETLINECOUNT, 0) - 1;
    const bool endsLine = caret == lineStart + ask(EM_LINELENGTH, caret);
    const bool isFirst = caret == 0, isLast = isLastLine && endsLine;
    const bool isMirrored = GetWindowLongW(box_, GWL_EXSTYLE) & WS_EX_RTLREADING;
    // With Ctrl, Home and End lead out of the line.
    const bool leavesLine = key.modifiers & kModifierCtrl;
    switch (key.key) {
    case VK_UP:
        return line == 0;
    case VK_DOWN:
        return isLastLine;
    case VK_HOME:
        return leavesLine ? isFirst : caret == lineStart;
    case VK_END:
        return leavesLine ? isLast : endsLine;
    case VK_PRIOR:
        return isFirst;
    case VK_NEXT:
        return isLast;
    case VK_LEFT:
        return isMirrored ? isLast : isFirst;
    case VK_RIGHT:
        return isMirrored ? isFirst : isLast;
    }
    return false;
}
