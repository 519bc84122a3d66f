// Making surfaces, and which window shows which.
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "port/port.h"
#include "skin/surface/event_pump.h"
#include "skin/surface/popup_placement.h"
#include "skin/surface/surface_object.h"

#include <cstddef>

namespace {

// The two overloads let LoadRoot take either kind of path without a case of its own.
std::u16string Wide(const char16_t* text) {
    return text;
}

std::u16string Wide(const char* text) {
    return ToUtf16(text);
}

// An absolute path, or an expression that leads to one.
FileReference Resolve(const std::u16string& text) {
    if (text.starts_with(u'/'))
        return FileReference(Zel0FSRCreateAbs(text.c_str()));
    ZelFSExp* expression = Zel0FSExpCreateExp(text.c_str());
    FileReference path(Zel0FSExpCalculateFSRCreate(expression, nullptr));
    Zel0FSExpRelease(expression);
    return path;
}

// Opens the layout through the record's resource set when there is one, else straight from the
// path, and asks it for its root. The reference to the file ends with this function, so the root
// is kept with one of its own.
template <class Character>
ObjectRef LoadRoot(const SurfaceRecord<Character>& record) {
    ObjectRef file;
    if (record.resourceSet) {
        if constexpr (std::is_same_v<Character, char>)
            file = ObjectRef::Take(Send(record.resourceSet, kResourcesOpenLayoutA, 0, record.layoutPath));
        else
            file = ObjectRef::Take(Send(record.resourceSet, kResourcesOpenLayout, 0, record.layoutPath));
    } else if (const FileReference path = Resolve(Wide(record.layoutPath))) {
        file = ObjectRef::New(kClassLayoutFile);
        Send(file, kFileSetPath, 0, path.get());
        Send(file, kFileLoad);
    }
    return ObjectRef::Keep(Send(file, kFileGetRoot));
}

// Callers may fill only the first fields of a record.
template <class Record, class Field>
Field FieldOr(const Record& record, Field Record::*field, Field otherwise) {
    const auto* end = reinterpret_cast<const char*>(&(record.*field) + 1);
    return end - reinterpret_cast<const char*>(&record) <= static_cast<ptrdiff_t>(record.size) ? record.*field
                                                                                               : otherwise;
}

// The window that the record asks for, or null. Writes back its size.
template <class Character>
HWND OpenWindow(HWND parent, SurfaceRecord<Character>& record) {
    using Record = SurfaceRecord<Character>;
    // Only when both sides are zero does the root element decide; a single given side keeps it
    // from being asked.
    if (record.root && !record.width && !record.height) {
        SIZE size = {};
        Send(record.root, kElementGetSpec, 0, &size);
        record.width = size.cx;
        record.height = size.cy;
    }
    // One positive side is enough to go on: 200 by 0 passes, 0 by 0 does not.
    if (record.width <= 0 && record.height <= 0)
        return nullptr;
    WindowPlace place = {record.x, record.y, record.width, record.height};
    if (!record.screenCoordinates) {
        // The record counts from the parent's client area. With its corner at 100, 50 on the
        // screen, an x of 10 becomes 110.
        POINT origin = {};
        MapWindowPoints(parent, nullptr, &origin, 1);
        place.x += origin.x;
        place.y += origin.y;
        constexpr uint32_t kNotGiven = UINT32_MAX;
        const uint32_t placement = FieldOr(record, &Record::placement, kNotGiven);
        // A record too short to have a placement and one that holds the largest number are treated
        // alike: the popup stays at the given point. Otherwise the anchor decides, and the caller
        // finds the final place, now in screen coordinates, in the record.
        if (record.kind == kSurfacePopup && placement != kNotGiven) {
            const RECT anchor = OnScreen(parent, record.anchor);
            PlacePopup(anchor, WorkAreaAround(anchor), placement, &place);
            record.x = place.x;
            record.y = place.y;
            record.width = place.width;
            record.height = place.height;
        }
    }
    ZelObject tipText = nullptr;
    if (record.kind == kSurfaceTip)
        tipText = Send(record.anchor, record.tipSource == 1 ? kTextGetString : kElementGetTooltip);
    const HWND window = CreateSurfaceWindow(parent, place, record.kind, tipText,
                                            FieldOr(record, &Record::option, 1u) != 0, sizeof(Character) > 1);
    if (!window)
        return nullptr;

    // Tips are placed only after their window exists, because a plain one takes its size from the
    // window that was made; the other kind uses the size in the record. It is shown without being
    // activated, so the window in which the user types stays active.
    if (record.kind == kSurfaceTip || record.kind == kSurfaceOwnTip) {
        RECT made = {};
        GetWindowRect(window, &made);
        const bool isPlain = record.kind == kSurfaceTip;
        const SIZE size = isPlain ? SIZE{made.right - made.left, made.bottom - made.top}
                                  : SIZE{record.width, record.height};
        place = PlaceNearCursor(parent, record.anchor, isPlain ? MonitorBounds() : MonitorWorkArea(), size);
        MoveWindow(window, place.x, place.y, place.width, place.height, FALSE);
        ShowWindow(window, SW_SHOWNOACTIVATE);
    } else if (record.kind == kSurfacePopup) {
        // With the capture, the popup also hears of mouse clicks beside it in the program's other
        // windows.
        SetCapture(window);
        Zel0SetGValue(kSlotFocus, nullptr);
    }
    return window;
}

} // namespace

CSurfaceManage* CSurfaceManage::GetSurfaceManage() {
    // Made on first use and never deleted, so it is still there for destructors that run at the
    // end of the process.
    static CSurfaceManage& manager = *new CSurfaceManage;
    return &manager;
}

CSurfaceManage& CSurfaceManage::operator=(const CSurfaceManage&) {
    return *this;
}

ZelObject CSurfaceManage::GetSurface(HWND window) {
    // A lookup with find, since the index operator would add an empty entry for a window without a
    // surface.
    const auto found = surfaces_.find(window);
    return found == surfaces_.end() ? nullptr : found->second.Get();
}

ZelObject CSurfaceManage::GetEnvironment(HWND window) {
    return Send(GetSurface(window), kSurfaceGetRoot);
}

// Loads the root if need be, gets a window, ties window, surface and surface root together, and
// only then records the surface as popup or menu. Handlers may run on the way and close the
// window, which is why surface->window is looked at again between the steps. The caller gets one
// reference, the map holds another.
template <class Character>
ZelObject CSurfaceManage::Create(HWND given, SurfaceRecord<Character>* record) {
    // A second popup is refused as long as the first one is attached to its window.
    if (!record || (record->kind == kSurfacePopup && popup_))
        return nullptr;
    ObjectRef loaded;
    if (!record->root && record->layoutPath) {
        loaded = LoadRoot(*record);
        record->root = loaded;
    }
    const bool isAttached = record->kind == kSurfaceAttached;
    const HWND window = isAttached ? given : OpenWindow(given, *record);
    // Also catches a window that was destroyed while it was being made.
    ObjectRef made = IsWindow(window) ? ObjectRef::New(kClassSurface) : ObjectRef();
    Surface* surface = Surface::Of(made);
    if (!surface) {
        if (window && !isAttached)
            DestroyWindow(window);
        // The loaded root ends with this function, so the record must not go on pointing to it. A
        // root that the caller brought along stays.
        if (loaded)
            record->root = nullptr;
        return nullptr;
    }

    surface->kind = record->kind;
    surface->window = window;
    // If the window showed another surface, that one is fully untied first; overwriting the map
    // entry alone would leave its window, menu links and root as they were.
    DetachSurface(window);
    surfaces_[window] = made;
    if (record->root && (record->kind == kSurfaceModal || record->kind == kSurfaceOwned))
        BindCaptionActions(record->root, window);
    const ObjectRef surfaceRoot = ObjectRef::New(kClassSurfaceRoot);
    Zel0Retain(surfaceRoot); // for the surface, until it is detached
    Send(surfaceRoot, kRootSetSurface, 0, made.Get());
    if (record->root)
        Send(surfaceRoot, kRootSetElement, 0, record->root);
    if (!isAttached && surface->window) {
        // The window told its size before anybody could hear it.
        RECT client = {};
        GetClientRect(window, &client);
        const SIZE size = {client.right, client.bottom};
        Send(surface->RootElement(), kSetSize, 0, &size);
    }
    // Going on would disable the owner for a dialog that is gone, or record a popup that blocks
    // all later ones.
    if (!surface->window) // a handler has closed it already
        return made.Release();

    if (record->kind == kSurfaceModal && given) {
        surface->blocksOwner = true;
        EnableWindow(given, FALSE);
    } else if (record->kind == kSurfacePopup) {
        // popup_ and menu_ hold no reference. DetachSurface clears them before the map's reference
        // ends.
        popup_ = made;
    } else if (record->kind == kSurfaceMenu) {
        menu_ = made;
    }
    return made.Release();
}

ZelObject CSurfaceManage::CreateSurface(HWND window, tagSurParam* parameters) {
    return Create(window, parameters);
}

ZelObject CSurfaceManage::CreateSurfaceA(HWND window, tagSurParam* parameters) {
    return Create(window, parameters);
}

ZelObject CSurfaceManage::CreateSurfaceW(HWND window, tagSurParamW* parameters) {
    return Create(window, parameters);
}

// Unties a surface from its window; a second call for the same window finds no entry and does
// nothing. The entry is taken out first, so that code called from here no longer finds the
// surface, while the local reference keeps it alive to the end.
void CSurfaceManage::DetachSurface(HWND window) {
    const auto found = surfaces_.find(window);
    if (found == surfaces_.end())
        return;
    const ObjectRef kept = std::move(found->second);
    surfaces_.erase(found);
    Surface& surface = *Surface::Of(kept);
    if (popup_ == kept)
        popup_ = nullptr;
    // Has to happen before LeaveMenus, which clears both links. If the last of three menus closes,
    // it has no next one and the second becomes the newest.
    if (menu_ == kept) {
        const Surface* next = surface.nextMenu ? surface.nextMenu : surface.previousMenu;
        menu_ = next ? next->self : nullptr;
    }
    surface.LeaveMenus();
    surface.window = nullptr;
    // Takes over the reference that Create added for the surface, so the root is let go at the end
    // of this function.
    const ObjectRef root = ObjectRef::Take(surface.root);
    Send(root, kRootSetSurface, 0, nullptr);
}

void CSurfaceManage::DestroyPopupSurface() {
    // Closing takes the popup out of the manager, so a reference is needed for the second message.
    // The anchor is told first, while the popup can still name it.
    const ObjectRef popup = ObjectRef::Keep(popup_);
    if (!popup)
        return;
    Send(ObjectRef::Keep(Send(popup, kSurfaceGetAnchor)), kElementInput, Input::kPopupClosed);
    Send(popup, kSurfaceClose);
}

ZelObject CSurfaceManage::GetPopupSurface() {
    return popup_ ? popup_ : menu_;
}

// ---- For the event pump

std::vector<std::pair<HWND, ObjectRef>> SurfaceManagerInsides::Surfaces() {
    // A copy with references of its own, so callers may close and detach surfaces while they walk
    // through it.
    const auto& surfaces = CSurfaceManage::GetSurfaceManage()->surfaces_;
    return {surfaces.begin(), surfaces.end()};
}

ZelObject SurfaceManagerInsides::Timer() {
    // Made when first asked for, and made anew if asked for after Clear.
    ObjectRef& timer = CSurfaceManage::GetSurfaceManage()->timer_;
    if (!timer)
        timer = ObjectRef::New(kClassTimer);
    return timer;
}

ZelObject SurfaceManagerInsides::TimerWindow() {
    ObjectRef& hook = CSurfaceManage::GetSurfaceManage()->hook_;
    if (!hook)
        hook = ObjectRef::New(kClassTimerWindow);
    return hook;
}

// Windows that were made for their surfaces end with them.
void SurfaceManagerInsides::Clear() {
    CSurfaceManage* manager = CSurfaceManage::GetSurfaceManage();
    for (const auto& [window, surface] : Surfaces()) {
        if (!Send(surface, kSurfaceIsKind, kSurfaceAttached))
            DestroyWindow(window);
        // Needed for attached windows, which are left open; for the others it does nothing if
        // their destruction has already detached them.
        manager->DetachSurface(window);
    }
    manager->timer_.Reset();
    manager->hook_.Reset();
}

// ---- The same for C callers

CSurfaceManage* Zel0SMGetSurfaceManage() {
    return CSurfaceManage::GetSurfaceManage();
}

ZelObject Zel0SMGetSurface(CSurfaceManage* manager, HWND window) {
    return manager->GetSurface(window);
}

ZelObject Zel0SMGetEnvironment(CSurfaceManage* manager, HWND window) {
    return manager->GetEnvironment(window);
}

ZelObject Zel0SMCreateSurfaceA(CSurfaceManage* manager, HWND window, tagSurParam* parameters) {
    return manager->CreateSurfaceA(window, parameters);
}

ZelObject Zel0SMCreateSurfaceW(CSurfaceManage* manager, HWND window, tagSurParamW* parameters) {
    return manager->CreateSurfaceW(window, parameters);
}

void Zel0SMDetachSurface(CSurfaceManage* manager, HWND window) {
    manager->DetachSurface(window);
}

void Zel0SMDestroyPopupSurface(CSurfaceManage* manager) {
    manager->DestroyPopupSurface();
}

ZelObject Zel0SMGetPopupSurface(CSurfaceManage* manager) {
    return manager->GetPopupSurface();
}

ZelObject Zel0SMGetSurByTimeBack(CSurfaceManage*, int index) {
    // Surfaces stand in the order of their making. Of three, index 0 gives the element at 2 and
    // index 2 the one at 0; a negative index gives null. Detached surfaces count as long as they
    // live.
    const auto& surfaces = AllSurfaces();
    const int count = static_cast<int>(surfaces.size());
    return index >= 0 && index < count ? surfaces[count - 1 - index]->self : nullptr;
}

int Zel0SMGetSurCount() {
    return static_cast<int>(AllSurfaces().size());
}
