// The services under the picture libraries: heaps, memory, rectangles, regions, text, files, modules, colour
// and the display of bitmaps. Every call may be made from several threads at once, each on its own objects.
//
// Texts are UTF-16 and end with a zero. A call that writes a text is given no size: the caller provides room
// (260 units for a path).
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <utility>

// ---- Errors

// Throws the CodedError of platform/errors.h with this code.
EXPORTED_C void zelThrow(int32_t code) __attribute__((noreturn));

// ---- Heaps

// Null stands for the default heap. There a block's handle is also its address, and the handle is as good for
// GlobalLock and its fellows. Blocks of a paging heap may rest in a file while they are not locked.
using ZelHeap = struct ZelPagingHeap*;

// On every heap new bytes read 0, addresses are aligned to 16, and a handle that was freed or never given out
// locks to null. Flags are 0.
EXPORTED_C HANDLE zelHeapAlloc(ZelHeap heap, size_t size, uint32_t flags);

// The handle to use from then on, with the contents kept; null when memory runs out (the old block stays).
EXPORTED_C HANDLE zelHeapReAlloc(ZelHeap heap, HANDLE block, size_t size, uint32_t flags);

// The address holds until the matching unlock. Locks nest. The default heap does not count them.
EXPORTED_C void* zelHeapLock(ZelHeap heap, HANDLE block, uint32_t flags);

// `changed` is 1 after the caller wrote into the block. What was written under locks that all ended with 0
// may be lost.
EXPORTED_C void zelHeapUnlock(ZelHeap heap, HANDLE block, int changed);
EXPORTED_C void zelHeapFree(ZelHeap heap, HANDLE block);
EXPORTED_C size_t zelHeapSize(ZelHeap heap, HANDLE block);

// Where paging heaps keep their files, to be called before the first of them is made. Without it, and for a
// null folder, it is the user's temporary folder.
EXPORTED_C int zelHeapVmmInit(const char16_t* folder, int mode);
EXPORTED_C void zelHeapVmmUninit();

// A paging heap that holds about `size` bytes in memory and the rest in a file. Nothing is reserved at once.
EXPORTED_C ZelHeap zelHeapCreate(uint64_t size);
EXPORTED_C void zelHeapDestroy(ZelHeap heap);

// A block of the default heap, freed with its owner.
class HeapBlock {
public:
    HeapBlock() = default;
    explicit HeapBlock(size_t size) : handle_(zelHeapAlloc(nullptr, size, 0)) {}
    HeapBlock(HeapBlock&& other) noexcept : handle_(other.Release()) {}
    HeapBlock& operator=(HeapBlock&& other) noexcept {
        std::swap(handle_, other.handle_);
        return *this;
    }
    ~HeapBlock() { zelHeapFree(nullptr, handle_); }

    HANDLE Handle() const { return handle_; }
    HANDLE Release() { return std::exchange(handle_, nullptr); }
    explicit operator bool() const { return handle_ != nullptr; }
    template <class Record>
    Record* As() const {
        return static_cast<Record*>(zelHeapLock(nullptr, handle_, 0));
    }

private:
    HANDLE handle_ = nullptr;
};

// Keeps a block of any heap locked for a scope.
class HeapLock {
public:
    HeapLock(ZelHeap heap, HANDLE block)
        : heap_(heap), block_(block), address_(zelHeapLock(heap, block, 0)) {}
    HeapLock(const HeapLock&) = delete;
    HeapLock& operator=(const HeapLock&) = delete;
    ~HeapLock() {
        if (address_)
            zelHeapUnlock(heap_, block_, changed_);
    }

    void SetChanged() { changed_ = 1; }
    explicit operator bool() const { return address_ != nullptr; }
    template <class Record>
    Record* As() const {
        return static_cast<Record*>(address_);
    }

private:
    ZelHeap heap_;
    HANDLE block_;
    void* address_;
    int changed_ = 0;
};

// ---- Memory. Each returns its destination; source and destination may overlap.

EXPORTED_C void* zelMemCopy(void* destination, const void* source, size_t count);
EXPORTED_C void* zelMemSet(void* destination, int value, size_t count);
EXPORTED_C void* zelMemZero(void* destination, size_t count);

// ---- Rectangles. Right and bottom lie outside. An empty result is all zero.

// Non-zero when the two share pixels. The destination may be one of them, or null to only ask.
EXPORTED_C int zelRectIntersect(RECT* destination, const RECT* a, const RECT* b);

// The smallest rectangle that holds both; an empty one adds nothing.
EXPORTED_C void zelRectUnion(RECT* destination, const RECT* a, const RECT* b);
EXPORTED_C void zelRectOffset(RECT* rectangle, int32_t dx, int32_t dy);
EXPORTED_C void zelRectInflate(RECT* rectangle, int32_t dx, int32_t dy);

// Sets it to all zero; the next one asks whether it holds no pixel.
EXPORTED_C void zelRectEmpty(RECT* rectangle);
EXPORTED_C int zelRectIsEmpty(const RECT* rectangle);
EXPORTED_C int zelRectIsEqual(const RECT* a, const RECT* b);
EXPORTED_C int zelRectIsPtIn(const RECT* rectangle, int32_t x, int32_t y);

// ---- Regions: sets of pixels made of rectangles

using ZelRegion = struct ZelRegionRectangles*;

EXPORTED_C ZelRegion zelRgnCreateRect(const RECT* rectangle);

// Takes b out of a; both are passed by address. Non-zero on success.
EXPORTED_C int zelRgnSubtract(ZelRegion* a, const ZelRegion* b);

// 0: empty. 1: the region is rectangle 1. More: rectangle 1 is the bounding box, 2 and up are the pieces.
EXPORTED_C int zelRgnGetRects(ZelRegion region);
EXPORTED_C int zelRgnGetRect(ZelRegion region, RECT* rectangle, int index);
EXPORTED_C int zelRgnIsEmpty(ZelRegion region);

// Frees the region and sets the handle to null.
EXPORTED_C void zelRgnDelete(ZelRegion* region);

// ---- Text

EXPORTED_C char16_t* zelStrCopy(char16_t* destination, const char16_t* source);
EXPORTED_C char16_t* zelStrCat(char16_t* destination, const char16_t* source);

// Units before the zero; bytes with the zero.
EXPORTED_C size_t zelStrLen(const char16_t* text);
EXPORTED_C size_t zelStrSize(const char16_t* text);

// 0 when equal, else the order of the first units that differ.
EXPORTED_C int zelStrCmp(const char16_t* a, const char16_t* b);

// The first and the last occurrence, or null.
EXPORTED_C char16_t* zelStrChar(const char16_t* text, char16_t character);
EXPORTED_C char16_t* zelStrRChar(const char16_t* text, char16_t character);
EXPORTED_C char16_t* zelStrUppercase(char16_t* text);

// Between UTF-16 and UTF-8. Bytes that are not UTF-8 are read as Latin-1. An 8-bit text needs up to three
// bytes for each unit.
EXPORTED_C char16_t* zelStrFromCStr(char16_t* destination, const char* source);
EXPORTED_C char* zelStrToCStr(char* destination, const char16_t* source);

// Decimal. A text that starts with no number gives 0.
EXPORTED_C char16_t* zelStrFromNum(char16_t* destination, int32_t value, int mode);
EXPORTED_C int32_t zelStrToNum(const char16_t* text);

// As printf; %s takes UTF-16 and %S 8-bit text, %c a UTF-16 unit. Returns the units written without the zero.
EXPORTED_C int zelStrPrintF(char16_t* destination, const char16_t* format, ...);

// ---- Files

using ZelFile = struct ZelOpenFile*;

// A path of at most 259 units.
using ZelFileSpec = char16_t;

// Bits of the open mode. Bit 4 changes nothing.
constexpr int kFileRead = 1;
constexpr int kFileWrite = 2;
constexpr int kFileCreate = 32; // makes the file, or empties it; 16 does the same
constexpr int kFileMustExist = 64;

// Modes in use.
constexpr int kOpenToRead = 69;
constexpr int kOpenToChange = 71;
constexpr int kCreateToWrite = 38;

EXPORTED_C ZelFile zelFileOpen(const char16_t* path, int mode);
EXPORTED_C ZelFile zelFileOpenRef(ZelFSRef* file, int mode);
EXPORTED_C void zelFileClose(ZelFile file);

// Read and write start a transfer and return non-zero; wait returns the bytes that the last one moved.
EXPORTED_C int zelFileRead(ZelFile file, void* buffer, size_t count);
EXPORTED_C int zelFileWrite(ZelFile file, const void* buffer, size_t count);
EXPORTED_C size_t zelFileWait(ZelFile file);

// From the start (0), the position (1) or the end (2). The new position, or -1.
EXPORTED_C int64_t zelFileSeek(ZelFile file, int64_t offset, int origin);
EXPORTED_C int64_t zelFileSeekEx(ZelFile file, uint32_t low, int32_t high, int origin);

EXPORTED_C int zelFileDelete(const char16_t* path);
EXPORTED_C int zelFileDeleteRef(ZelFSRef* file);

// Calls back for each entry of a folder, sorted by name, until the callback does not return 1. The pattern is
// the folder, a separator and "*.*". Attribute 0x10 marks a folder.
using ZelFileEnumCallback = int (*)(const char16_t* name, uint32_t attributes, intptr_t ignored, void* user);
EXPORTED_C int zelFileEnum(const char16_t* pattern, ZelFileEnumCallback callback, void* user);

// Stores a reference that the caller releases, or null; non-zero on success.
EXPORTED_C int ZelFileSpec2ZelFSRef(const ZelFileSpec* path, ZelFSRef** file);

// The buffer has 260 units; non-zero when the path fits.
EXPORTED_C int ZelFSRef2ZelFileSpec(ZelFSRef* file, ZelFileSpec* path);

// The program's folder with a separator at its end, into 260 units. The first word is 0.
EXPORTED_C int zelGetWorkDirectory(int kind, char16_t* folder);

// ---- Modules

using ZelUnit = struct ZelLoadedUnit*;

EXPORTED_C ZelUnit zelUnitOpen(const char16_t* path);
EXPORTED_C void* zelUnitProc(ZelUnit unit, const char* name);
EXPORTED_C void zelUnitClose(ZelUnit unit);

// ---- Colour

using ZelProfile = struct ZelColorProfile*;
using ZelColorTransform = struct ZelColorConversion*;

// An ICC profile in memory; `kind` is 2.
struct ZelProfileRecord {
    uint32_t kind;
    const void* data;
    size_t size;
};

// Pixel formats of a translation, each pixel in this order of memory.
constexpr uint32_t kColorBgr24 = 2;
constexpr uint32_t kColorBgr48 = 10;
constexpr uint32_t kColorCmyk32Inverted = 32; // 255 = no ink
constexpr uint32_t kColorCmyk32 = 773;        // 255 = full ink

// Called with the rows done and the rows in all; 0 stops the translation.
using ZelColorCallback = int (*)(uint32_t done, uint32_t all, void* user);

struct ZelColorSystem {
    // The bytes are copied; null when they are no profile.
    ZelProfile (*openProfile)(const ZelProfileRecord* record);
    // The screen's profile, and the default one for print. The table owns them. The second may be null.
    ZelProfile (*defaultProfile)(const ZelColorSystem* table);
    ZelProfile (*defaultCmykProfile)(const ZelColorSystem* table);
    void (*closeProfile)(const ZelColorSystem* table, ZelProfile profile);
    // Profiles may be closed before the transform. `quality` is 3.
    ZelColorTransform (*createTransform)(ZelProfile source, ZelProfile target, uint32_t intent,
                                         uint32_t quality);
    void (*releaseTransform)(ZelColorTransform transform);
    // Non-zero on success. The output may lie over the input. A stride of 0 means packed rows, a negative one
    // rows upwards from the given address. The callback may be null.
    int (*translateBits)(ZelColorTransform transform, uint32_t inputFormat, const void* input, uint32_t width,
                         uint32_t height, ptrdiff_t inputStride, uint32_t outputFormat, void* output,
                         ptrdiff_t outputStride, ZelColorCallback callback, void* user);
    int (*isSameProfile)(ZelProfile a, ZelProfile b);
    int (*isRgbProfile)(ZelProfile profile);
    int (*isDeviceManaged)(HDC device);
    void* unused[2];
    // Through all profiles in order; `count` and `intentCount` are 3, `quality` is 2.
    ZelColorTransform (*createMultiTransform)(const ZelProfile* profiles, uint32_t count,
                                              const uint32_t* intents, uint32_t intentCount,
                                              uint32_t quality);
    int (*isCmykProfile)(ZelProfile profile);
};

EXPORTED_C const ZelColorSystem* zelGetDefaultColorSystem();
// Adobe RGB (1998), which cameras may use without embedding its profile. Closed like one that was opened.
EXPORTED_C ZelProfile zelMakeAdobeRgbProfile();

// ---- Display of bitmaps

// Shows the part `source` of a bitmap in `destination`, scaled when the sizes differ. `bits` is the first row
// in memory and stands for the top of `bitmap`; rows are padded to 4 bytes. With `rows` 1 the first memory
// row of the source comes to the top, with 0 to the bottom. The palette has 256 entries of blue, green, red
// and 0; without one, 8 bits are grey. Non-zero on success.
EXPORTED_C int zelDisplayBitmap(HDC device, const RECT* destination, const void* bits, const RECT* bitmap,
                                const RECT* source, int bitsPerPixel, const void* palette, int rows);

// The same with a raster operation: 0xCC0020 copies, 0x8800C6 is AND and 0xEE0086 OR with what is there.
EXPORTED_C int zelDisplayBitmapEx(HDC device, const RECT* destination, const void* bits, const RECT* bitmap,
                                  const RECT* source, int bitsPerPixel, const void* palette,
                                  uint32_t rasterOperation, int rows);

// The last word changes nothing.
EXPORTED_C int zelDisplayBitmapEx2(HDC device, const RECT* destination, const void* bits, const RECT* bitmap,
                                   const RECT* source, int bitsPerPixel, const void* palette,
                                   uint32_t rasterOperation, int rows, int quality);
