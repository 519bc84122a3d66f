// Surfaces: windows that show trees of elements, and how their messages reach the elements. All of it belongs
// to the thread of the user interface.
//
// Every window procedure of a skinned window does this with its messages:
//
//     MSG record = {window, message, wParam, lParam};
//     SurfaceEvent* event = nullptr;
//     LRESULT answer = 0;
//     if (Zel0EventKind(&record, &event))
//         Zel0DispatchEvent(&event);
//     else
//         answer = DefWindowProcW(window, message, wParam, lParam);
//     Zel0EndUseEvent(&event);
//     return answer;
#pragma once

#include "platform/windows/messages.h"
#include "platform/windows/windows.h"
#include "skin/engine/engine.h"

#include <map>

// ---- Start and stop, counted. The second form leaves the text engine to the caller.

EXPORTED_C int Zel0InitInter();
EXPORTED_C int Zel0InitInter1();
EXPORTED_C int Zel0UninitInter();
EXPORTED_C int Zel0UninitInter1();
EXPORTED_C int Zel0Init(intptr_t module);
EXPORTED_C int Zel0Uninit();

// ---- Events

constexpr uint32_t kEventPointer = 0;
constexpr uint32_t kEventPaint = 1;
constexpr uint32_t kEventDeactivate = 3;
constexpr uint32_t kEventActivate = 4;
constexpr uint32_t kEventTimer = 5;

struct SurfaceEvent {
    uint32_t kind;
    intptr_t code;    // pointer: a PointerEvent; (de)activate: the other window or 0
    ZelObject target; // surface
    int32_t x, y;     // pointer, in the client area
    MSG* message;
};

// Answers 0 when the message is none of the engine's; keys are delivered right here. Fills in the message's
// time and point.
EXPORTED_C int Zel0EventKind(MSG* message, SurfaceEvent** event);
EXPORTED_C void Zel0DispatchEvent(SurfaceEvent** event);
// Frees the event, which may be null, and does what was put off until after it.
EXPORTED_C void Zel0EndUseEvent(SurfaceEvent** event);

// The program's own callback for the elements with a special place; its answer is the engine's.
EXPORTED_C GValueCallback Zel0SetGValueProc(GValueCallback callback);

// ---- For controls with windows of their own

struct LOGFONTW;

// The whole window procedure that stands at the top of this file.
EXPORTED LRESULT PumpSurfaceMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// Offers a key as an accelerator to all elements of the tree that holds this one. True when one took it.
EXPORTED bool OfferToAccelerators(ZelObject element, KeyRecord key);
// Focus groups know the keys that go forward, and a flag for the other way.
EXPORTED void FoldBackwardKey(KeyRecord& key);
EXPORTED LOGFONTW ToDesktopFont(const FontRecord& font);

// ---- Surfaces

// Makes surfaces and knows which window shows which. There is one for the process.
class EXPORTED CSurfaceManage {
public:
    static CSurfaceManage* GetSurfaceManage();

    // The surface that a window shows, or null; the manager's.
    ZelObject GetSurface(HWND window);
    // Its surface root.
    ZelObject GetEnvironment(HWND window);

    // A new surface, one reference the caller's, or null. The window is the one to use for kSurfaceAttached,
    // and the parent or owner of the new one for all other kinds.
    ZelObject CreateSurface(HWND window, tagSurParam* parameters);
    ZelObject CreateSurfaceA(HWND window, tagSurParam* parameters);
    ZelObject CreateSurfaceW(HWND window, tagSurParamW* parameters);

    // To be called when the window is destroyed.
    void DetachSurface(HWND window);
    void DestroyPopupSurface();
    // The popup, else the newest menu, else null.
    ZelObject GetPopupSurface();

    // Copies nothing.
    CSurfaceManage& operator=(const CSurfaceManage&);

private:
    friend struct SurfaceManagerInsides;
    CSurfaceManage() = default;
    CSurfaceManage(const CSurfaceManage&) = delete;
    template <class Character>
    ZelObject Create(HWND window, SurfaceRecord<Character>* record);

    std::map<HWND, ObjectRef> surfaces_;
    ObjectRef timer_;
    ObjectRef hook_;
    ZelObject popup_ = nullptr;
    ZelObject menu_ = nullptr;
};

EXPORTED_C CSurfaceManage* Zel0SMGetSurfaceManage();
EXPORTED_C ZelObject Zel0SMGetSurface(CSurfaceManage* manager, HWND window);
EXPORTED_C ZelObject Zel0SMGetEnvironment(CSurfaceManage* manager, HWND window);
EXPORTED_C ZelObject Zel0SMCreateSurfaceA(CSurfaceManage* manager, HWND window, tagSurParam* parameters);
EXPORTED_C ZelObject Zel0SMCreateSurfaceW(CSurfaceManage* manager, HWND window, tagSurParamW* parameters);
EXPORTED_C void Zel0SMDetachSurface(CSurfaceManage* manager, HWND window);
EXPORTED_C void Zel0SMDestroyPopupSurface(CSurfaceManage* manager);
EXPORTED_C ZelObject Zel0SMGetPopupSurface(CSurfaceManage* manager);
// All living surfaces, 0 the newest; null beyond the last.
EXPORTED_C ZelObject Zel0SMGetSurByTimeBack(CSurfaceManage* manager, int index);
EXPORTED_C int Zel0SMGetSurCount();
