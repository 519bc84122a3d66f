#include "skin/controls/plus/menus/entry_drag.h"

#include "platform/drawing/drawing_objects.h"
#include "platform/windows/focus.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/controls/plus/menus/menu_list.h"
#include "skin/controls/plus/menus/popup_windows.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int kShortestDrag = 4;
constexpr BYTE kGhostAlpha = 100;
constexpr int kLineHeight = 2;

HWND NewLineWindow() {
    WNDCLASSW record = {};
    record.lpfnWndProc = DefWindowProcW;
    record.hbrBackground = static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH));
    record.lpszClassName = EntryDrag::kLineClass;
    RegisterClassW(&record);
    return CreateWindowExW(WS_EX_TOPMOST | WS_EX_TOOLWINDOW, EntryDrag::kLineClass, u"",
                           WS_CHILD | WS_DISABLED | WS_CLIPSIBLINGS | WS_CLIPCHILDREN, 0, 0, 0, 0,
                           GetDesktopWindow(), nullptr, nullptr, nullptr);
}

bool IsInUpperHalf(const RECT& bounds, POINT point) {
    return point.y < bounds.top + HeightOf(bounds) / 2;
}

// Null after the last one.
ZelObject NextAfter(ZelObject entry) {
    const std::vector<ObjectRef> entries = ChildrenOf(ListOf(entry));
    const auto found = std::ranges::find(entries, entry, &ObjectRef::Get);
    return entries.end() - found > 1 ? found[1].Get() : nullptr;
}

// Whether it is the entry itself or lies in one of its submenus.
bool HangsFrom(ZelObject target, ZelObject entry) {
    while (target && target != entry)
        target = OwnerOf(ListOf(target));
    return target != nullptr;
}

// No separator stays at an end or beside another one.
void Tidy(ZelObject list) {
    ZelObject last = nullptr;
    for (const ObjectRef& entry : ChildrenOf(list)) {
        if (IsSeparator(entry) && (!last || IsSeparator(last)))
            Send(entry, kElementMove, nullptr);
        else
            last = entry;
    }
    if (IsSeparator(last))
        Send(last, kElementMove, nullptr);
    if (MenuList* part = MenuList::Of(list))
        part->FitPopup();
}

} // namespace

void EntryDrag::Prepare(ZelObject entry, POINT cursor) {
    End();
    entry_ = ObjectRef::Keep(entry);
    source_ = ObjectRef::Keep(ListOf(entry));
    copy_ = ObjectRef::Take(Zel0CopyObject(source_));
    Send(copy_, kMenuSetOwner, 0, OwnerOf(source_)); // for the templates of the lists above
    for (int i = 0; const ObjectRef& child : ChildrenOf(copy_))
        if (Send(source_, kContainerGetChild, i++) != entry)
            Send(child, kElementMove, nullptr);

    ghost_ = OpenHiddenPopup(SurfaceOf(source_), kSurfaceDesktop, copy_);
    EnableWindow(Send(ghost_, kSurfaceGetWindow), FALSE);
    const RECT bounds = ScreenBoundsOf(entry), insets = InsetsOf(copy_);
    PlacePopupWindow(ghost_, RectAt({bounds.left - insets.left, bounds.top - insets.top}, SpecOf(copy_)));
    lastCursor_ = cursor;
}

void EntryDrag::MoveGhost(POINT cursor) {
    const int32_t dx = cursor.x - lastCursor_.x, dy = cursor.y - lastCursor_.y;
    if (!ghost_ || (!isUnderWay_ && std::abs(dx) < kShortestDrag && std::abs(dy) < kShortestDrag))
        return;
    lastCursor_ = cursor;
    RECT bounds = Moved(PopupBounds(ghost_), dx, dy);
    if (!isUnderWay_ && !Contains(bounds, cursor))
        bounds = Moved(bounds, cursor.x - bounds.left - WidthOf(bounds) / 2,
                       cursor.y - bounds.top - HeightOf(bounds) / 2);
    PlacePopupWindow(ghost_, bounds);
    if (std::exchange(isUnderWay_, true))
        return;
    const HWND window = Send(ghost_, kSurfaceGetWindow);
    SetWindowLongW(window, GWL_EXSTYLE, GetWindowLongW(window, GWL_EXSTYLE) | WS_EX_LAYERED);
    SetLayeredWindowAttributes(window, 0, kGhostAlpha, LWA_ALPHA);
    ShowWindow(window, SW_SHOW);
    UpdateWindow(window);
}

void EntryDrag::ShowLine(ZelObject target, POINT cursor) {
    const ZelObject list = ListOf(target);
    const RECT bounds = ScreenBoundsOf(target);
    if (!list || IsBar(list) || IsSeparator(target) || !Contains(bounds, cursor)) {
        ShowWindow(line_, SW_HIDE);
        return;
    }
    // In the middle of the gap between two entries.
    int32_t y = 0;
    if (IsInUpperHalf(bounds, cursor)) {
        const bool isFirst = Send(list, kContainerGetChild, 0) == target;
        y = bounds.top - (isFirst ? kLineHeight : (SpacingOf(list) + kLineHeight) / 2);
    } else {
        y = bounds.bottom + (NextAfter(target) ? (SpacingOf(list) - kLineHeight) / 2 : -kLineHeight);
    }
    if (!line_)
        line_ = NewLineWindow();
    SetWindowPos(line_, HWND_TOP, bounds.left, y, WidthOf(bounds), kLineHeight,
                 SWP_SHOWWINDOW | SWP_NOACTIVATE);
    InvalidateRect(line_, nullptr, TRUE);
    UpdateWindow(line_);
}

// The entry itself moves: a copy would have lost the program's handlers.
void EntryDrag::Drop(ZelObject target, POINT cursor) {
    const ObjectRef entry = entry_, source = source_, list = ObjectRef::Keep(ListOf(target));
    if (!entry || ListOf(entry) != source || HangsFrom(target, entry))
        return;
    ZelObject next = IsInUpperHalf(ScreenBoundsOf(target), cursor) ? target : NextAfter(target);
    if (next == entry)
        next = NextAfter(entry);
    const ObjectRef keptNext = ObjectRef::Keep(next);

    Send(entry, kEntryCloseSubmenu);
    if (HotEntryOf(source) == entry)
        Send(source, kMenuSetHotEntry, 0, nullptr);
    Send(entry, kElementMove, nullptr);
    if (Send(list, kMenuIsOpen)) {
        Send(entry, kElementMove, list, next ? Word(next) : Word(kLastChild));
        Tidy(list);
    }
    Tidy(source);
}

void EntryDrag::End() {
    const EntryDrag ended = std::exchange(*this, {});
    ClosePopup(ended.ghost_);
    if (ended.line_)
        DestroyWindow(ended.line_);
}
