// The table of drawing objects, and pens, brushes, stock objects and system colours.
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/drawing_object_private.h"
#include "platform/locks.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <unordered_map>

// Handles are numbers: first the brushes of the system colours, then the stock objects, then the others.
static constexpr uintptr_t kFirstStock = 0x100;
// The last of the 0x21 slots that MakeStock fills. GetStockObject stops at DEFAULT_GUI_FONT, so
// this bitmap is handed out by PlaceholderBitmap instead.
static constexpr uintptr_t kPlaceholder = kFirstStock + 0x20;
// Handles below this are not in the table: they are resolved without its lock, and DeleteObject
// leaves them alone.
static constexpr uintptr_t kFirstOther = 0x1000;

// Desktop, captions, menus, windows, frames, texts, buttons: light, whatever the theme of the desktop is.
// Only the grey of disabled texts is made for the dark edit boxes, which show it.
static constexpr std::array<COLORREF, 31> kSystemColours = {
    0xC8C8C8, 0x000000, 0xD1B499, 0xDBCDBF, 0xF0F0F0, 0xFFFFFF, 0x646464, 0x000000,
    0x000000, 0x000000, 0xB4B4B4, 0xFCF7F4, 0xABABAB, 0xD77800, 0xFFFFFF, 0xF0F0F0,
    0xA0A0A0, 0x9A9A9A, 0x000000, 0x000000, 0xFFFFFF, 0x696969, 0xE3E3E3, 0x000000,
    0xE1FFFF, 0x000000, 0xCC6600, 0xEAD1B9, 0xF2E4D7, 0xD77800, 0xF0F0F0};

namespace {

// Holds one reference for each handle made by KeepDrawingObject. Numbers only count up, so a
// deleted handle does not come to name a newer object. Look-ups share the lock; adding and
// removing take it alone.
struct ObjectTable {
    SharedMutex lock;
    std::unordered_map<uintptr_t, std::shared_ptr<DrawingObject>> objects GUARDED_BY(lock);
    uintptr_t next GUARDED_BY(lock) = kFirstOther;
};

// Alive at exit: other threads may still draw.
ObjectTable& Table() {
    static ObjectTable& table = *new ObjectTable;
    return table;
}

std::shared_ptr<BrushObject> MakeBrush(COLORREF colour) {
    auto brush = std::make_shared<BrushObject>();
    brush->colour = colour;
    return brush;
}

std::shared_ptr<PenObject> MakePen(int style, int width, COLORREF colour) {
    auto pen = std::make_shared<PenObject>();
    pen->style = style;
    pen->width = width;
    pen->colour = colour;
    return pen;
}

// The record starts zeroed, which also ends the copied face name, so the name must be shorter than
// lfFaceName. A negative height asks for the height of the characters, not of the cell.
std::shared_ptr<FontObject> MakeStockFont(int height, const char16_t* face) {
    LOGFONTW record{};
    record.lfHeight = height;
    record.lfWeight = FW_NORMAL;
    record.lfCharSet = DEFAULT_CHARSET;
    std::copy_n(face, std::char_traits<char16_t>::length(face), record.lfFaceName);
    return MakeFont(record);
}

// Indices that are not assigned here stay null, and GetStockObject answers null for them.
std::array<std::shared_ptr<DrawingObject>, 0x21> MakeStock() {
    std::array<std::shared_ptr<DrawingObject>, 0x21> stock;
    stock[WHITE_BRUSH] = MakeBrush(RGB(255, 255, 255));
    stock[LTGRAY_BRUSH] = MakeBrush(RGB(192, 192, 192));
    stock[GRAY_BRUSH] = MakeBrush(RGB(128, 128, 128));
    stock[DKGRAY_BRUSH] = MakeBrush(RGB(64, 64, 64));
    stock[BLACK_BRUSH] = MakeBrush(RGB(0, 0, 0));
    auto none = MakeBrush(0);
    none->kind = BrushObject::None;
    stock[NULL_BRUSH] = none;
    stock[WHITE_PEN] = MakePen(PS_SOLID, 0, RGB(255, 255, 255));
    stock[BLACK_PEN] = MakePen(PS_SOLID, 0, RGB(0, 0, 0));
    stock[NULL_PEN] = MakePen(PS_NULL, 0, 0);
    for (const int index : {OEM_FIXED_FONT, ANSI_FIXED_FONT, SYSTEM_FIXED_FONT}) {
        stock[index] = MakeStockFont(-12, u"Monospace");
    }
    for (const int index : {ANSI_VAR_FONT, SYSTEM_FONT, DEVICE_DEFAULT_FONT}) {
        stock[index] = MakeStockFont(-13, u"MS Shell Dlg");
    }
    stock[DEFAULT_GUI_FONT] = MakeStockFont(-12, u"MS Shell Dlg");
    stock[DEFAULT_PALETTE] = std::make_shared<PaletteObject>();
    auto placeholder = std::make_shared<BitmapObject>();
    // Unshared needs no lock here, because nobody else can reach the surface before the array is
    // returned.
    placeholder->surface->Unshared() = QImage(1, 1, QImage::Format_RGB32);
    placeholder->surface->Unshared().fill(0xFF000000);
    stock[kPlaceholder - kFirstStock] = placeholder;
    return stock;
}

// The array is built once, on the first call, and not destroyed, so threads that still draw at
// exit can use it. Every caller gets the same shared object for an index.
std::shared_ptr<DrawingObject> FindStock(uintptr_t index) {
    static const auto& stock = *new auto(MakeStock());
    return index < stock.size() ? stock[index] : nullptr;
}

} // namespace

// The table takes over the reference and keeps the object until DeleteObject. The first handle is
// 0x1000, the next 0x1001.
HGDIOBJ KeepDrawingObject(std::shared_ptr<DrawingObject> object) {
    ObjectTable& table = Table();
    Guard guard(table.lock);
    const uintptr_t number = table.next++;
    table.objects.emplace(number, std::move(object));
    return reinterpret_cast<HGDIOBJ>(number);
}

// The reference is copied under the lock, so the caller's object survives a DeleteObject on
// another thread. Handles of system colour brushes give null here; FindBrush resolves those.
std::shared_ptr<DrawingObject> FindDrawingObject(HGDIOBJ handle) {
    const auto number = reinterpret_cast<uintptr_t>(handle);
    if (number < kFirstOther) {
        return number < kFirstStock ? nullptr : FindStock(number - kFirstStock);
    }
    ObjectTable& table = Table();
    SharedGuard guard(table.lock);
    const auto found = table.objects.find(number);
    return found == table.objects.end() ? nullptr : found->second;
}

std::shared_ptr<BrushObject> FindBrush(HBRUSH handle) {
    const auto number = reinterpret_cast<uintptr_t>(handle);
    // Colour index 5 arrives as 6 and gives brushes[5], which is white. 0 and 32 fall through to
    // Find, which answers null for them.
    if (number >= 1 && number <= kSystemColours.size()) {
        static const auto& brushes = *new auto([] {
            std::array<std::shared_ptr<BrushObject>, kSystemColours.size()> made;
            std::transform(kSystemColours.begin(), kSystemColours.end(), made.begin(), MakeBrush);
            return made;
        }());
        return brushes[number - 1];
    }
    return Find<BrushObject>(handle);
}

HBITMAP PlaceholderBitmap() {
    return reinterpret_cast<HBITMAP>(kPlaceholder);
}

HGDIOBJ GetStockObject(int index) {
    const auto number = static_cast<uintptr_t>(index);
    // FindStock is asked as well, because the range has gaps without an object.
    return index >= 0 && index <= DEFAULT_GUI_FONT && FindStock(number)
               ? reinterpret_cast<HGDIOBJ>(kFirstStock + number)
               : nullptr;
}

BOOL DeleteObject(HGDIOBJ object) {
    const auto number = reinterpret_cast<uintptr_t>(object);
    if (number < kFirstOther) {
        // Stock objects and system colour brushes are shared, so deleting one does nothing and
        // still succeeds; only the null handle fails.
        return number != 0;
    }
    std::shared_ptr<DrawingObject> last; // freed after the lock
    ObjectTable& table = Table();
    Guard guard(table.lock);
    const auto found = table.objects.find(number);
    if (found == table.objects.end()) {
        return FALSE;
    }
    // Moving the reference out keeps erase from running a destructor under the lock. The object
    // itself lives on while anybody else, such as a pattern brush or a drawing thread, holds it.
    last = std::move(found->second);
    table.objects.erase(found);
    guard.unlock();
    return TRUE;
}

// Without a buffer it answers the size needed. Otherwise it copies no more than the record has and
// answers the bytes copied: a size of 10 gives the first 10 bytes, a negative one gives none.
template <class Record>
static int GiveRecord(const Record& full, int size, void* record) {
    if (!record) {
        return sizeof full;
    }
    const int given = std::clamp<int>(size, 0, sizeof full);
    std::memcpy(record, &full, static_cast<size_t>(given));
    return given;
}

// Only fonts and bitmaps have a record here; other kinds, and handles that name nothing, answer 0.
int GetObjectW(HGDIOBJ object, int size, void* record) {
    const auto found = FindDrawingObject(object);
    if (const auto* font = dynamic_cast<FontObject*>(found.get())) {
        return GiveRecord(font->record, size, record);
    }
    if (const auto* bitmap = dynamic_cast<BitmapObject*>(found.get())) {
        DrawingSurface& surface = *bitmap->surface;
        // Keeps the size, row length and depth from one and the same picture, as the image may be
        // replaced by another thread.
        const Guard guard(surface.lock);
        BITMAP full{};
        full.bmWidth = surface.image.width();
        full.bmHeight = surface.image.height();
        full.bmWidthBytes = static_cast<LONG>(surface.image.bytesPerLine());
        full.bmPlanes = 1;
        full.bmBitsPixel = static_cast<WORD>(surface.image.depth());
        // The address is given only for sections, where the program already knows it; for other
        // bitmaps it is null.
        full.bmBits = bitmap->isSection ? bitmap->memory.get() : nullptr;
        return GiveRecord(full, size, record);
    }
    return 0;
}

int GetObjectA(HGDIOBJ object, int size, void* record) {
    return GetObjectW(object, size, record);
}

// Styles outside PS_SOLID to PS_INSIDEFRAME are refused, while a negative width is taken as 0.
HPEN CreatePen(int style, int width, COLORREF colour) {
    if (style < PS_SOLID || style > PS_INSIDEFRAME) {
        return nullptr;
    }
    return KeepDrawingObject(MakePen(style, std::max(width, 0), colour));
}

HBRUSH CreateSolidBrush(COLORREF colour) {
    return KeepDrawingObject(MakeBrush(colour));
}

HBRUSH CreatePatternBrush(HBITMAP pattern) {
    auto bitmap = Find<BitmapObject>(pattern);
    if (!bitmap) {
        return nullptr;
    }
    // A copy: the brush stays as it is when the bitmap is drawn into.
    auto tile = std::make_shared<BitmapObject>();
    {
        DrawingSurface& surface = *bitmap->surface;
        const Guard guard(surface.lock);
        // Both calls make new pixels, where a plain assignment would share them. A bottom-up image
        // is flipped, so the tile has its top row first and its own bottomUp can stay false.
        tile->surface->Unshared() = surface.bottomUp ? surface.image.mirrored() : surface.image.copy();
    }
    auto brush = MakeBrush(0);
    brush->kind = BrushObject::Pattern;
    brush->pattern = std::move(tile);
    return KeepDrawingObject(std::move(brush));
}

// An index out of range answers 0, which can't be told from a black system colour.
COLORREF GetSysColor(int index) {
    return index >= 0 && index < static_cast<int>(kSystemColours.size())
               ? kSystemColours[static_cast<size_t>(index)]
               : 0;
}

// The 1 is added because index 0 would otherwise be the null handle. No object is made: FindBrush
// takes the 1 off again.
HBRUSH GetSysColorBrush(int index) {
    return index >= 0 && index < static_cast<int>(kSystemColours.size())
               ? reinterpret_cast<HBRUSH>(index + intptr_t{1})
               : nullptr;
}
