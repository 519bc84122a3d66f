// Virtual keys are places on the keyboard with the name of what they type: the digit row counts by its place
// whatever the layout, letters do when the layout has no Latin ones.
#include "platform/windows/keyboard.h"
#include "platform/drawing/desktop.h"
#include "platform/system/clock.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

#include <QGuiApplication>
#include <QKeyEvent>

#include <array>

namespace {

// The state as of the message taken last, and the newest.
std::array<int16_t, 256> atMessage, atOnce;
// Alt was pressed, and nothing was done with it since.
bool altAlone = false;
// The last release, by the key's place.
quint32 releasedCode = 0;
quint64 releaseTime = 0;

// The top bit makes a held state negative, which is what callers test; bit 0 is left free for the
// turn that each press makes.
constexpr int16_t kHeld = static_cast<int16_t>(0xFF80);

// A press turns bit 0 only if the key was up. From 0: press gives 0xFF81, a repeat leaves it,
// release gives 1, the next press 0xFF80, release 0.
void SetHeld(std::array<int16_t, 256>& keys, int key, bool held) {
    int16_t& state = keys[static_cast<size_t>(key) & 0xFF];
    if (held && !(state & kHeld)) {
        state ^= 1;
    }
    state = static_cast<int16_t>(held ? (state & 1) | kHeld : state & 1);
}

struct KeyName {
    int qt, key;
};

// Read in both directions, and the first match counts. ToQtKey depends on the order: VK_TAB gives
// Key_Tab and not Key_Backtab, VK_OEM_PLUS gives Key_Plus, since they stand first.
constexpr KeyName kNamed[] = {{Qt::Key_Backspace, VK_BACK},
                              {Qt::Key_Tab, VK_TAB},
                              {Qt::Key_Backtab, VK_TAB},
                              {Qt::Key_Clear, VK_CLEAR},
                              {Qt::Key_Return, VK_RETURN},
                              {Qt::Key_Enter, VK_RETURN},
                              {Qt::Key_Shift, VK_SHIFT},
                              {Qt::Key_Control, VK_CONTROL},
                              {Qt::Key_Alt, VK_MENU},
                              {Qt::Key_Meta, VK_LWIN},
                              {Qt::Key_Super_L, VK_LWIN},
                              {Qt::Key_Super_R, VK_RWIN},
                              {Qt::Key_Menu, VK_APPS},
                              {Qt::Key_Pause, VK_PAUSE},
                              {Qt::Key_CapsLock, VK_CAPITAL},
                              {Qt::Key_NumLock, VK_NUMLOCK},
                              {Qt::Key_ScrollLock, VK_SCROLL},
                              {Qt::Key_Escape, VK_ESCAPE},
                              {Qt::Key_Space, VK_SPACE},
                              {Qt::Key_PageUp, VK_PRIOR},
                              {Qt::Key_PageDown, VK_NEXT},
                              {Qt::Key_End, VK_END},
                              {Qt::Key_Home, VK_HOME},
                              {Qt::Key_Left, VK_LEFT},
                              {Qt::Key_Up, VK_UP},
                              {Qt::Key_Right, VK_RIGHT},
                              {Qt::Key_Down, VK_DOWN},
                              {Qt::Key_Print, VK_SNAPSHOT},
                              {Qt::Key_Insert, VK_INSERT},
                              {Qt::Key_Delete, VK_DELETE},
                              {Qt::Key_Help, VK_HELP},
                              {Qt::Key_Semicolon, VK_OEM_1},
                              {Qt::Key_Colon, VK_OEM_1},
                              {Qt::Key_Plus, VK_OEM_PLUS},
                              {Qt::Key_Equal, VK_OEM_PLUS},
                              {Qt::Key_Comma, VK_OEM_COMMA},
                              {Qt::Key_Less, VK_OEM_COMMA},
                              {Qt::Key_Minus, VK_OEM_MINUS},
                              {Qt::Key_Underscore, VK_OEM_MINUS},
                              {Qt::Key_Period, VK_OEM_PERIOD},
                              {Qt::Key_Greater, VK_OEM_PERIOD},
                              {Qt::Key_Slash, VK_OEM_2},
                              {Qt::Key_Question, VK_OEM_2},
                              {Qt::Key_QuoteLeft, VK_OEM_3},
                              {Qt::Key_AsciiTilde, VK_OEM_3},
                              {Qt::Key_BracketLeft, VK_OEM_4},
                              {Qt::Key_BraceLeft, VK_OEM_4},
                              {Qt::Key_Backslash, VK_OEM_5},
                              {Qt::Key_Bar, VK_OEM_5},
                              {Qt::Key_BracketRight, VK_OEM_6},
                              {Qt::Key_BraceRight, VK_OEM_6},
                              {Qt::Key_Apostrophe, VK_OEM_7},
                              {Qt::Key_QuoteDbl, VK_OEM_7}};

// Asked before kNamed for keys of the number block, where the same sign is another key: plus is
// VK_ADD here and VK_OEM_PLUS elsewhere.
constexpr KeyName kNumberBlock[] = {{Qt::Key_Asterisk, VK_MULTIPLY}, {Qt::Key_Plus, VK_ADD},
                                    {Qt::Key_Comma, VK_SEPARATOR},   {Qt::Key_Minus, VK_SUBTRACT},
                                    {Qt::Key_Period, VK_DECIMAL},    {Qt::Key_Slash, VK_DIVIDE}};

template <size_t N>
int Named(const KeyName (&names)[N], int qt) {
    const auto* found = std::find_if(names, names + N, [&](const KeyName& name) { return name.qt == qt; });
    return found == names + N ? 0 : found->key;
}

// What an English keyboard has at this place, for the digit row and the letters.
int ByPlace(quint32 scanCode) {
    struct Row {
        quint32 first;
        std::string_view keys;
    };
    // Each row is a run of codes: 26 is the third of the row from 24 and gives E, 19 is the last
    // of the first row and gives 0. The comparison with `first` comes before the subtraction,
    // which is unsigned and would wrap.
    constexpr Row kRows[] = {{10, "1234567890"}, {24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};
    for (const Row& row : kRows) {
        if (scanCode >= row.first && scanCode - row.first < row.keys.size()) {
            return row.keys[scanCode - row.first];
        }
    }
    return 0;
}

int VirtualKey(const QKeyEvent& event) {
    const int key = event.key();
    // With Num Lock off these keys come as Home, arrows and so on; they match neither case here
    // and are found in kNamed below.
    if (event.modifiers() & Qt::KeypadModifier) {
        if (key >= Qt::Key_0 && key <= Qt::Key_9) {
            return VK_NUMPAD0 + key - Qt::Key_0;
        }
        if (const int known = Named(kNumberBlock, key)) {
            return known;
        }
    }
    const int place = ByPlace(event.nativeScanCode());
    const bool isLetter = key >= Qt::Key_A && key <= Qt::Key_Z;
    // Qt numbers its special keys from Key_Escape on; what lies between ASCII and those is a
    // letter or sign of another script or with an accent.
    const bool isForeign = key >= 0x80 && key < Qt::Key_Escape;
    // French and Swiss keyboards, among others, have one of the keys that zoom among the digits.
    const bool zooms = key == Qt::Key_Plus || key == Qt::Key_Minus;
    // The place wins for the digit row, recognised by an ASCII value of at most '9', and for
    // foreign characters: a Cyrillic letter at code 24 counts as Q. A Latin letter keeps its own
    // name, so A at that place on a French keyboard stays A.
    if (place && (place <= '9' || isForeign) && !isLetter && !zooms) {
        return place;
    }
    if (isLetter || (key >= Qt::Key_0 && key <= Qt::Key_9)) {
        return key;
    }
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24) {
        return VK_F1 + key - Qt::Key_F1;
    }
    return Named(kNamed, key);
}

// `isRepeat`: the key was down already. With Ctrl and Alt together it is an ordinary key: on some layouts
// they are AltGr, which types letters.
KeyRecord MakeRecord(int key, bool down, bool isRepeat, bool ctrl, bool alt, uint32_t code,
                     std::u16string text) {
    const bool isAlt = key == VK_MENU;
    // An Alt release is a system message only if nothing came between: Alt alone gives
    // WM_SYSKEYDOWN and WM_SYSKEYUP, Alt with a mouse click ends in WM_KEYUP. This reads
    // `altAlone` as the earlier events left it, so it must stand before the next line.
    const bool system = isAlt ? down || altAlone : alt && !ctrl;
    // Any other key, pressed or released, clears it. A repeat of Alt can't set it again after
    // something was done with it.
    altAlone = isAlt && down && (altAlone || !isRepeat);
    SetHeld(atOnce, key, down);

    // Built as Windows packs lParam: a repeat count of 1, the code from bit 16, then Alt, down
    // before and release in bits 29 to 31. Code 30 pressed without Alt gives 0x001E0001, released
    // 0xC01E0001.
    uint32_t details = 1 | code << 16;
    details |= (isAlt ? down : alt) ? 1u << 29 : 0;
    details |= !down || isRepeat ? 1u << 30 : 0;
    details |= down ? 0 : 1u << 31;
    // Down and up lie equally far apart in both pairs, so one difference serves WM_SYSKEYUP as
    // well.
    const UINT message = (system ? WM_SYSKEYDOWN : WM_KEYDOWN) + (down ? 0 : WM_KEYUP - WM_KEYDOWN);
    return {message, static_cast<WPARAM>(key), static_cast<int32_t>(details), std::move(text),
            GetTickCount()};
}

// A held key is released and pressed at the same moment, again and again. The toolkit sees that only if both
// events are there when it looks.
bool IsRepeat(const QKeyEvent& press) {
    const quint32 code = press.nativeScanCode(); // 0 for events of tests
    // The same place and time as the last release mean that the key is still held. Code 0 is left
    // out, as it would match the initial `releasedCode`.
    return press.isAutoRepeat() || (code && code == releasedCode && press.timestamp() == releaseTime);
}

} // namespace

std::optional<KeyRecord> ToKeyRecord(const QKeyEvent& event) {
    const bool down = event.type() == QEvent::KeyPress;
    // Noted before anything can return, so that the next press can be compared, even for a key
    // without a name here.
    if (!down) {
        releasedCode = event.nativeScanCode();
        releaseTime = event.timestamp();
    }
    const int key = VirtualKey(event);
    // A key without a virtual key still counts if it types something; its record carries the text
    // with key 0.
    if (!key && event.text().isEmpty()) {
        return std::nullopt;
    }
    const auto isHeld = [&](Qt::KeyboardModifier modifier) { return bool(event.modifiers() & modifier); };
    // X codes lie 8 above those of the hardware: 38 becomes 30. Codes below 8 give 0, since the
    // unsigned subtraction would wrap.
    const quint32 code = event.nativeScanCode() >= 8 ? (event.nativeScanCode() - 8) & 0xFF : 0;
    std::u16string text = down && key != VK_DELETE ? event.text().toStdU16String() : std::u16string();
    KeyRecord record = MakeRecord(key, down, down && IsRepeat(event), isHeld(Qt::ControlModifier),
                                  isHeld(Qt::AltModifier), code, std::move(text));
    // Tells FollowKey that the modifier is up even if its release was not seen. The key's own
    // events are left out, because they set its state themselves.
    record.lacksShift = key != VK_SHIFT && !isHeld(Qt::ShiftModifier);
    record.lacksCtrl = key != VK_CONTROL && !isHeld(Qt::ControlModifier);
    return record;
}

int ToQtKey(int key) {
    if (key >= VK_F1 && key <= VK_F24) {
        return Qt::Key_F1 + key - VK_F1;
    }
    const auto* found = std::ranges::find(kNamed, key, &KeyName::key);
    return found == std::end(kNamed) ? 0 : found->qt;
}

void QueueKeyForTests(int key, BOOL down, WCHAR letter) {
    const bool isRepeat = down && GetAsyncKeyState(key) < 0;
    QueueInput(MakeRecord(key, down, isRepeat, GetAsyncKeyState(VK_CONTROL) < 0,
                          GetAsyncKeyState(VK_MENU) < 0, 0,
                          letter ? std::u16string(1, letter) : std::u16string()));
}

void UseAltWithMouse() {
    altAlone = false;
}

std::optional<MSG> ResolveKey(const KeyRecord& record) {
    MSG message{GetFocus(), record.message, record.key, record.details, record.time, LastMousePoint()};
    // Without a focus the active window gets the keys, as system messages. The release of an Alt
    // that was used for something stays WM_KEYUP.
    if (!message.hwnd) {
        message.hwnd = GetActiveWindow();
        message.message = record.message == WM_KEYDOWN                          ? WM_SYSKEYDOWN
                          : record.message == WM_KEYUP && record.key != VK_MENU ? WM_SYSKEYUP
                                                                                : record.message;
    }
    const auto window = FindWindowRecord(message.hwnd);
    // A disabled window, or one inside a disabled top-level window, gets nothing; TakeInput then
    // drops the record.
    const bool takes = window && !window->Has(WS_DISABLED) && !TopLevelOf(*window).Has(WS_DISABLED);
    return takes ? std::optional(message) : std::nullopt;
}

void FollowKey(const KeyRecord& record) {
    const bool down = record.message == WM_KEYDOWN || record.message == WM_SYSKEYDOWN;
    SetHeld(atMessage, static_cast<int>(record.key), down);
    // Their release is lost when it comes while the keyboard passes from one window to another.
    if (record.lacksShift) {
        SetHeld(atMessage, VK_SHIFT, false);
    }
    if (record.lacksCtrl) {
        SetHeld(atMessage, VK_CONTROL, false);
    }
}

void FollowMouseButtons(const MouseRecord& record, bool isKeyWaiting) {
    const std::pair<int, bool> held[] = {
        {VK_LBUTTON, record.held & MK_LBUTTON}, {VK_RBUTTON, record.held & MK_RBUTTON},
        {VK_MBUTTON, record.held & MK_MBUTTON}, {VK_SHIFT, record.held & MK_SHIFT},
        {VK_CONTROL, record.held & MK_CONTROL}, {VK_MENU, record.alt}};
    for (const auto& [key, down] : held) {
        SetHeld(atMessage, key, down);
        // Take a click with Shift whose release is still waiting: taking the click sets Shift in
        // `atMessage`, while `atOnce` keeps it up.
        if (key <= VK_MBUTTON || !isKeyWaiting) { // else it may have been released since
            SetHeld(atOnce, key, down);
        }
    }
}

// Includes the mouse buttons from 1 on. SetHeld keeps bit 0, so the toggle of a lock key survives.
void ReleaseAllKeys() {
    for (int key = 0; key < 256; ++key) {
        SetHeld(atMessage, key, false);
        SetHeld(atOnce, key, false);
    }
    altAlone = false;
}

void ReleaseTypedKeys() {
    // Starting at VK_BACK passes over the mouse buttons, which are 1, 2 and 4.
    for (int key = VK_BACK; key < 256; ++key) {
        if (key != VK_SHIFT && key != VK_CONTROL && key != VK_MENU) {
            SetHeld(atMessage, key, false);
            SetHeld(atOnce, key, false);
        }
    }
}

WPARAM HeldButtonsAndKeys() {
    constexpr std::pair<int, WPARAM> kBits[] = {{VK_LBUTTON, MK_LBUTTON},
                                                {VK_RBUTTON, MK_RBUTTON},
                                                {VK_MBUTTON, MK_MBUTTON},
                                                {VK_SHIFT, MK_SHIFT},
                                                {VK_CONTROL, MK_CONTROL}};
    WPARAM held = 0;
    for (const auto& [key, bit] : kBits) {
        held |= atOnce[static_cast<size_t>(key)] < 0 ? bit : 0;
    }
    return held;
}

int16_t GetKeyState(int key) {
    return atMessage[static_cast<size_t>(key) & 0xFF];
}

int16_t GetAsyncKeyState(int key) {
    bool held = atOnce[static_cast<size_t>(key) & 0xFF] < 0;
    if (!held && OnDesktopThread()) { // pressed while another program was active
        // The record knows only keys whose events arrived, so for these three Qt is asked as well.
        // That is done on the desktop's thread; others get the record alone.
        const Qt::KeyboardModifiers modifiers = QGuiApplication::queryKeyboardModifiers();
        held = (key == VK_SHIFT && modifiers & Qt::ShiftModifier) ||
               (key == VK_CONTROL && modifiers & Qt::ControlModifier) ||
               (key == VK_MENU && modifiers & Qt::AltModifier);
    }
    return static_cast<int16_t>(held ? 0x8000 : 0);
}

void SetKeyStateForTests(int key, BOOL held) {
    SetHeld(atMessage, key, held);
    SetHeld(atOnce, key, held);
}
