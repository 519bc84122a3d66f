// Private: from Qt's keys to key messages, and what is held down.
#pragma once

#include "platform/windows/mouse.h"

#include <optional>
#include <string>

class QKeyEvent;

struct KeyRecord {
    // WM_KEYDOWN or WM_KEYUP, or their forms with Alt. Alt itself comes up as WM_SYSKEYUP only when nothing
    // was done with it.
    UINT message;
    WPARAM key;
    LPARAM details;
    std::u16string text;
    DWORD time;
    bool lacksShift = false, lacksCtrl = false; // known not to be held
};

// None for keys that no message tells of.
std::optional<KeyRecord> ToKeyRecord(const QKeyEvent& event);
// Qt's name of a key that is neither a letter nor a digit, or 0.
int ToQtKey(int key);
// To the window with the focus; without one to the active window, as if Alt were held.
std::optional<MSG> ResolveKey(const KeyRecord& record);

// The mouse did something, or the window moved: should Alt be held, then for that.
void UseAltWithMouse();

// GetKeyState follows the messages that were taken.
void FollowKey(const KeyRecord& record);
void FollowMouseButtons(const MouseRecord& record, bool isKeyWaiting);
WPARAM HeldButtonsAndKeys(); // MK_...
// Releases get lost while another program is active.
void ReleaseAllKeys();
// All but Shift, Ctrl, Alt and the mouse buttons.
void ReleaseTypedKeys();
