/*
 * Implements the surface object, which stands between a window and its tree of elements. Handle
 * receives the messages: drawing goes to the device context set beforehand or straight to the
 * window, text goes to the text member, and focus is kept per surface in savedFocus next to the
 * one global focus slot. Closing clears the window field before the window itself goes, so that
 * code called meanwhile sees a surface without a window. Menus opened from menus form a chain,
 * which a surface leaves when it is detached or destroyed.
 */
#include "skin/surface/surface_object.h"

#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/regions.h"
#include "platform/drawing/shapes.h"
#include "platform/windows/cursors.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/engine/element_calls.h"
#include "skin/surface/display_colors.h"
#include "skin/surface/surface.h"
#include "skin/surface/surface_windows.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr LRESULT kWantsAllKeys = 4; // DLGC_WANTALLKEYS

std::vector<Surface*>& Living() {
    // Never deleted, so surfaces that end late in the process can still take themselves out.
    static auto& surfaces = *new std::vector<Surface*>;
    return surfaces;
}

// Draws on a window between its paints.
class WindowContext {
public:
    explicit WindowContext(HWND window) : window_(window), context_(GetWindowDC(window)) {}
    // A copy would release the same context a second time.
    WindowContext(const WindowContext&) = delete;
    ~WindowContext() { ReleaseDC(window_, context_); }
    operator HDC() const { return context_; }

private:
    HWND window_;
    HDC context_;
};

} // namespace

const std::vector<Surface*>& AllSurfaces() {
    return Living();
}

void Surface::OnCreate() {
    // Appending keeps the list in the order of making, which Zel0SMGetSurByTimeBack counts from
    // the end.
    Living().push_back(this);
}

void Surface::OnDestroy() {
    std::erase(Living(), this);
    // The neighbours hold plain pointers to this surface and must not keep them after its end.
    LeaveMenus();
    window = nullptr;
}

// Joins the two neighbours: when the middle one of three menus leaves, the first and the third
// point to each other. The own links are cleared, so a second call, as on destruction after a
// detach, changes nothing.
void Surface::LeaveMenus() {
    if (previousMenu)
        previousMenu->nextMenu = nextMenu;
    if (nextMenu)
        nextMenu->previousMenu = previousMenu;
    previousMenu = nextMenu = nullptr;
}

Word Surface::Handle(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self); // a handler may close the window
    switch (call.message) {
    // ---- Drawing
    case kSurfaceBlit:
        if (const BlitRecord* blit = call.B(kSurfaceBlit))
            Blit(*blit);
        return 1;
    case kSurfaceInvalidate:
        // A null rectangle stands for the whole client area. The background is not erased, which
        // avoids flicker before the paint.
        return window ? InvalidateRect(window, call.B(kSurfaceInvalidate), FALSE) : 0;
    case kSurfaceSetContext:
        context = call.B(kSurfaceSetContext);
        return 1;
    case kSurfaceGetContext:
        return call.Answer(kSurfaceGetContext, context);
    case kSurfaceInvert:
        if (const RECT* rectangle = call.B(kSurfaceInvert); rectangle && window)
            Invert(*rectangle);
        return 0;
    case kSurfaceInvertAgain:
        InvertAgain();
        return 0;

    // ---- Text
    case kSurfaceSetTextStyle:
        if (const TextStyleRequest* request = call.B(kSurfaceSetTextStyle))
            text.SetStyle(*request);
        return 1;
    case kSurfaceMeasureText:
        return text.Measure(call.B(kSurfaceMeasureText), call.A(kSurfaceMeasureText));
    case kSurfaceRenderText:
        if (const SIZE* box = call.A(kSurfaceRenderText))
            return text.Render(call.B(kSurfaceRenderText), *box);
        return 0;

    // ---- The tree
    case kSurfaceGetRoot:
        return root;
    case kSurfaceSetRoot:
        root = call.B(kSurfaceSetRoot);
        // The remembered element belonged to the tree that is being replaced.
        savedFocus = nullptr;
        return 1;
    case kRootRepaintChanged:
        // Passed on unchanged, with both arguments, to the surface root.
        Send(root, call.message, call.a, call.b);
        return 1;
    case kSurfaceRootChanged:
        GiveFirstFocus();
        return 0;
    case kSurfaceGetFocus:
        return FocusElement();
    case kSurfaceActivated:
        // If the slot already holds the element, setting it again would not bring the keys back to
        // its window, so the window gets them directly.
        if (savedFocus && savedFocus == Zel0GetGValue(kSlotFocus))
            SetFocus(Send(savedFocus, kElementGetWindow)); // a field's own window has lost the keys meanwhile
        else if (savedFocus)
            Zel0SetGValue(kSlotFocus, savedFocus);
        return 1;
    case kSurfaceFocusMoved:
        savedFocus = call.B(kSurfaceFocusMoved);
        return 1;
    case kElementKey:
        // Keys sent with another first argument are answered with 0 and never end a dialog.
        if (const KeyRecord* key = call.B(kElementKey); key && call.A(kElementKey) == 1)
            return TakeKey(*key);
        return 0;
    case kSurfaceStartTimer: {
        const ZelObject element = call.B(kSurfaceStartTimer);
        return Send(element, kTimerStart, call.A(kSurfaceStartTimer), element);
    }
    case kSurfaceStopTimer: {
        const ZelObject element = call.B(kSurfaceStopTimer);
        return Send(element, kTimerStop, 0, element);
    }

    // ---- The window
    case kSurfaceGetWindow:
    case kElementGetWindow:
        return call.Answer(kSurfaceGetWindow, window);
    case kElementIsVisible:
        return IsWindowVisible(window);
    case kElementIsEnabled:
        return IsWindowEnabled(window);
    case kSurfaceGetCursorPoint:
        if (POINT* out = call.B(kSurfaceGetCursorPoint))
            return GetCursorPos(out) && ScreenToClient(window, out);
        return 0;
    case kSurfaceToScreen:
        if (POINT* point = call.B(kSurfaceToScreen))
            return ClientToScreen(window, point);
        return 0;
    case kSurfaceSetCursor:
        if (const CursorRecord* cursor = call.B(kSurfaceSetCursor))
            SetCursorOf(call.A(kSurfaceSetCursor), *cursor);
        return 1;
    case kSurfaceMinimize:
        ShowWindow(window, SW_MINIMIZE);
        return 0;
    case kSurfaceMaximize:
        ShowWindow(window, SW_MAXIMIZE);
        return 0;
    case kSurfaceRestore:
        ShowWindow(window, SW_RESTORE);
        return 0;
    case kSurfaceClose:
        return Close();
    case kSurfaceEndModal:
        return EndModal();
    case kSurfaceDeactivated:
        return 1;

    // ---- Popups and menus
    case kSurfaceOpenA:
        return Open(call.B(kSurfaceOpenA));
    case kSurfaceOpen:
        return Open(call.B(kSurfaceOpen));
    case kSurfaceGetAnchor:
        // Other kinds answer null, even if an anchor was set for them.
        return kind == kSurfacePopup || kind == kSurfaceMenu ? static_cast<ZelObject>(anchor) : nullptr;
    case kSurfaceSetAnchor:
        anchor = call.B(kSurfaceSetAnchor);
        return 1;
    case kSurfaceIsKind:
        return call.A(kSurfaceIsKind) == kind;
    }
    return call.Base();
}

// ---- Drawing

void Surface::Blit(const BlitRecord& blit) {
    const LayerSpan& span = *blit.span;
    const POINT at = *blit.origin;
    const SIZE size = *blit.size;
    if (!context || size.cx <= 0 || size.cy <= 0)
        return;
    // The context belongs to somebody else, so its colour mode is read here and put back on both
    // ways out.
    const int before = SetICMMode(context, ICM_QUERY);
    SetICMMode(context, ConvertsForMonitor() ? ICM_ON : ICM_OFF);
    if (!span.pixels) {
        // The value is 0xRRGGBB, while GDI wants red in the lowest byte. RGB cuts each part to a
        // byte: 0x112233 gives red 0x11, green 0x22 and blue 0x33.
        const HBRUSH brush =
            CreateSolidBrush(RGB(static_cast<int>(span.value >> 16), static_cast<int>(span.value >> 8),
                                 static_cast<int>(span.value)));
        const RECT area = {at.x, at.y, at.x + size.cx, at.y + size.cy};
        FillRect(context, &area, brush);
        DeleteObject(brush);
        SetICMMode(context, before);
        return;
    }
    constexpr int kPixelsPerMetre = 100;
    BITMAPV4HEADER header = {};
    header.bV4Size = sizeof(header);
    // The width comes from the stride, not from the size to draw, so that GDI steps from row to
    // row correctly. A stride of 304 gives 101 pixels, or 303 bytes, which GDI rounds up to 304
    // again.
    header.bV4Width = static_cast<LONG>(std::abs(span.stride) / 3);
    header.bV4Planes = 1;
    header.bV4BitCount = 24;
    header.bV4V4Compression = BI_RGB;
    header.bV4XPelsPerMeter = header.bV4YPelsPerMeter = kPixelsPerMetre;
    header.bV4CSType = LCS_sRGB;
    // Points at the header itself, so the height filled in below is seen by the calls.
    const auto* info = reinterpret_cast<const BITMAPINFO*>(&header);
    // With a negative stride, pixels is the top row and the later ones lie before it in memory.
    // GDI wants the lowest address, which is the bottom row: for 10 rows and a stride of -304 that
    // is 2736 bytes earlier. A positive height says that the rows run from the bottom up.
    if (span.stride < 0) {
        header.bV4Height = size.cy;
        SetDIBitsToDevice(context, at.x, at.y, size.cx, size.cy, 0, 0, 0, size.cy,
                          span.pixels + (size.cy - 1) * span.stride, info, DIB_RGB_COLORS);
    } else {
        // A negative height says that the first row in memory is the top one.
        header.bV4Height = -size.cy;
        StretchDIBits(context, at.x, at.y, size.cx, size.cy, 0, 0, size.cx, size.cy, span.pixels, info,
                      DIB_RGB_COLORS, SRCCOPY);
    }
    SetICMMode(context, before);
}

// Inverts on the screen and records what is inverted now. Inverting twice restores the pixels, so
// the record is combined with XOR: the same rectangle a second time leaves an empty region, which
// is dropped, and a partly overlapping one leaves only the parts covered once.
void Surface::Invert(const RECT& rectangle) {
    InvertRect(WindowContext(window), &rectangle);
    Region added(CreateRectRgnIndirect(&rectangle));
    if (!inverted)
        inverted = std::move(added);
    else if (CombineRgn(inverted.get(), inverted.get(), added.get(), RGN_XOR) == NULLREGION)
        inverted.reset();
}

// Inverts the recorded area in one go without changing the record. It belongs after a paint that
// has drawn over the area; without such a paint it would take the inversion off the screen.
void Surface::InvertAgain() {
    if (inverted && window)
        InvertRgn(WindowContext(window), inverted.get());
}

void Surface::SetCursorOf(ZelObject element, const CursorRecord& cursor) {
    constexpr int kShapes[] = {IDC_ARROW,  IDC_IBEAM,  IDC_CROSS,    IDC_CROSS,    IDC_WAIT,   IDC_ARROW,
                               IDC_SIZENS, IDC_SIZEWE, IDC_SIZENWSE, IDC_SIZENESW, IDC_SIZEALL};
    HCURSOR shape = nullptr;
    if (cursor.id == -1 && cursor.name && *cursor.name) {
        // An element may supply a cursor for a name. If it leaves the field null, the arrow is
        // used, since -1 is not in the table either.
        CursorQuery query = {sizeof(query), -1, cursor.name, nullptr};
        Notify(element, kNotifyCursor, &query);
        shape = query.cursor;
    }
    if (!shape) {
        // Ids 1 to 10 pick from the table; 0, other negative ones and 11 upwards give the arrow.
        const bool isKnown = cursor.id > 0 && cursor.id < static_cast<int>(std::size(kShapes));
        shape = LoadCursorW(nullptr, isKnown ? kShapes[cursor.id] : IDC_ARROW);
    }
    // Set on the window class, so it holds for all windows of that class until the next change.
    SetClassLongW(window, GCL_HCURSOR, reinterpret_cast<intptr_t>(shape));
}

// ---- Closing

bool Surface::Close() {
    if (!window)
        return false;
    ObjectRef kept = ObjectRef::Keep(self);
    // The field is cleared before the message goes out. A handler that closes the surface again
    // gets false instead of sending a second WM_CLOSE.
    SendMessageW(std::exchange(window, nullptr), WM_CLOSE, 0, 0);
    // Nothing is under the mouse any more, so an open tooltip closes too.
    Send(ObjectRef::New(kClassTimerClient), kTooltipShow);
    return true;
}

bool Surface::EndModal() {
    if (kind != kSurfaceModal || !window)
        return false;
    ObjectRef kept = ObjectRef::Keep(self);
    const HWND closed = std::exchange(window, nullptr);
    // Comes before DestroyWindow: if the owner were still disabled when the dialog goes, Windows
    // would activate some other window.
    ReleaseModalOwner(closed);
    DestroyWindow(closed);
    return true;
}

// Enter and Escape end a dialog when no element took them.
bool Surface::TakeKey(const KeyRecord& key) {
    // The window is asked last, and only for the two keys. A control that wants all keys for
    // itself keeps Enter and Escape.
    if (kind != kSurfaceModal || key.event != Input::kKeyDown ||
        (key.key != VK_RETURN && key.key != VK_ESCAPE) ||
        (SendMessageW(window, WM_GETDLGCODE, 0, 0) & kWantsAllKeys))
        return false;
    const uint32_t notice = key.key == VK_RETURN ? kNotifyAccepted : kNotifyCancelled;
    // Held because closing may take the tree apart, and the element is told only afterwards.
    // Without a root element the key is not taken and the dialog stays open.
    ObjectRef element = ObjectRef::Keep(RootElement());
    if (!element)
        return false;
    Close();
    Send(element, kElementNotify, notice);
    return true;
}

// ---- Focus

void Surface::GiveFirstFocus() {
    // Relies on the kinds from popup to own tip being numbered in a row; these leave the focus as
    // it is.
    if (kind >= kSurfacePopup && kind <= kSurfaceOwnTip)
        return;
    ObjectRef top = ObjectRef::Keep(RootElement());
    // Without a first element, nobody keeps the keys: what has them in another window would take this one's.
    const ZelObject group = Send(top, kContainerGetChild, 0);
    // Stays empty when the first child is no focus group, and then no element is looked for.
    char name[32] = {};
    if (IsA(group, kClassFocusGroup))
        Send(group, kFocusGetDefaultMember, sizeof(name), name);
    ObjectRef first = ObjectRef::Keep(*name ? Send(top, kContainerFind, 1, name) : nullptr);
    ObjectRef kept = ObjectRef::Keep(self);
    Zel0SetGValue(kSlotFocus, first);
    // Handlers may have moved the focus elsewhere while it was being set, so only an element that
    // really has it is remembered.
    savedFocus = Zel0GetGValue(kSlotFocus) == first ? first.Get() : nullptr;
}

ZelObject Surface::FocusElement() const {
    if (savedFocus)
        return savedFocus;
    // The slot is shared by all surfaces, so its element counts only if it lives in this one.
    const ZelObject focused = Zel0GetGValue(kSlotFocus);
    const bool isHere = SurfaceOf(focused) == self;
    return isHere ? focused : nullptr;
}

// ---- Popups and menus

template <class Character>
ZelObject Surface::Open(SurfaceRecord<Character>* parameters) {
    if (!parameters)
        return nullptr;
    CSurfaceManage* manager = CSurfaceManage::GetSurfaceManage();
    ZelObject opened;
    if constexpr (std::is_same_v<Character, char>)
        opened = manager->CreateSurface(window, parameters);
    else
        opened = manager->CreateSurfaceW(window, parameters);
    Surface* surface = Of(opened);
    if (!surface)
        return nullptr;
    // Create does not record the anchor; without this step kSurfaceGetAnchor would have none to
    // give, and DestroyPopupSurface nobody to tell.
    if (surface->kind == kSurfacePopup || parameters->kind == kSurfaceMenu)
        surface->anchor = parameters->anchor;
    // Only a menu opened from a menu joins the chain, which lets the manager fall back to the
    // earlier menu when the newer one closes.
    if (surface->kind == kSurfaceMenu && kind == kSurfaceMenu) {
        surface->previousMenu = this;
        nextMenu = surface;
    }
    return opened;
}
