// The skin engine: trees of elements from layout files, their layout, input, timers and animation. Everything
// but the calls below goes through messages. All of it belongs to the thread of the user interface; other
// threads may make, copy and release elements.
#pragma once

#include "skin/engine/messages.h"

// ---- Start and stop, counted

EXPORTED_C int Zel0InitEngine();
EXPORTED_C int Zel0UninitEngine();
EXPORTED_C int Zel0Init(intptr_t module);
EXPORTED_C int Zel0Uninit();

// Takes the language of the interface from the desktop.
EXPORTED_C void Zel0SelectOSLang();

// ---- Elements with a special place. The slots hold borrowed objects.

constexpr int kSlotHover = 0;
constexpr int kSlotCapture = 1;
constexpr int kSlotFocus = 2;
constexpr int kSlotDrag = 6; // while it is set, elements ignore that the mouse enters and leaves

// Hidden and disabled elements are refused for the first three.
EXPORTED_C void Zel0SetGValue(int slot, ZelObject element);
EXPORTED_C ZelObject Zel0GetGValue(int slot);
EXPORTED_C int Zel0IsGValueFree(int slot);

// Phase 0: the element came into the slot; 2: it leaves; 1: asks, with a null element, whether the slot is
// held elsewhere.
using GValueCallback = int (*)(int slot, ZelObject element, int phase);
EXPORTED_C GValueCallback Zel0SetCallBack(GValueCallback callback);
EXPORTED_C GValueCallback Zel0GetCallBack();

// ---- Elements that others remember

// Stores the element and clears the place when it goes. Null only ends the watch.
EXPORTED_C void Zel0WatchElement(ZelObject* place, ZelObject element);

// A borrowed element: null once it is gone.
class ElementLink {
public:
    ElementLink() = default;
    ElementLink(const ElementLink&) = delete;
    ~ElementLink() { Zel0WatchElement(&element_, nullptr); }
    ElementLink& operator=(const ElementLink&) = delete;
    ElementLink& operator=(ZelObject element) {
        Zel0WatchElement(&element_, element);
        return *this;
    }
    operator ZelObject() const { return element_; }

private:
    ZelObject element_ = nullptr;
};

// ---- Linked layouts

// The file that stands behind a path id, kept by its holder.
inline ObjectRef LinkedFileOf(ZelObject file, int pathId) {
    LinkedLayout* link = Send(file, kFileGetLinked, pathId);
    ZelObject current = nullptr;
    if (!link)
        return {};
    link->GetPair(&current, nullptr);
    ObjectRef linked = ObjectRef::Keep(current);
    link->Release();
    return linked;
}

// ---- Configuration

constexpr int kConfigWideCalls = 0;
constexpr int kConfigLayoutVersion = 1; // -1 until a layout file was read
constexpr int kConfigScale = 2;         // a double, passed by address
constexpr int kConfigTipTextColor = 3;
constexpr int kConfigTipColor = 4;
constexpr int kConfigTipAlpha = 5;
constexpr int kConfigWheelUnderCursor = 6; // else the wheel goes to the focus element
constexpr int kConfigLocalLayout = 7;      // changes are settled in place instead of by the whole tree
constexpr int kConfigRightToLeft = 8;

EXPORTED_C void Zel0ConfigEngine(int slot, intptr_t value);
// Writes 8 bytes for the scale, 4 for the others; 0 for a bad slot.
EXPORTED_C int Zel0GetEngineConfig(int slot, void* value);
