// Private: what both kinds of metafiles need to be played. The records become calls on a
// device context of the player's own, which draws where the caller's context draws.
#pragma once

#include "platform/drawing/bitmaps.h"
#include "platform/drawing/blits.h"
#include "platform/drawing/device_context_private.h"
#include "platform/drawing/drawing_budget.h"
#include "platform/metafiles/metafile_bytes.h"
#include "platform/metafiles/metafiles.h"

#include <QImage>

#include <optional>
#include <vector>

struct PlatformMetafile {
    std::vector<uint8_t> bytes; // all records
    bool enhanced = true;
    ENHMETAHEADER header{};
    QRectF source; // of Windows metafiles: the part of the recorded device that fills the target, in pixels
    DrawingWork work{int64_t{1} << 34, std::chrono::seconds(10)}; // for all its playings
};

// A bitmap found in a record, checked: all its rows are there.
class RecordedBitmap {
public:
    // `rows` when the record holds fewer than the whole bitmap. `palette` for colour tables of palette
    // numbers.
    static std::optional<RecordedBitmap> Read(const RecordBytes& head, const RecordBytes& bits, UINT usage,
                                              const PaletteObject& palette,
                                              std::optional<uint32_t> rows = {});

    // The older form without colours of its own: 1, 24 or 32 bits, top row first, rows padded to 2 bytes.
    // `zero` and `one` are the colours of single bits.
    static std::optional<RecordedBitmap> ReadDeviceBitmap(const RecordBytes& head, const RecordBytes& bits,
                                                          COLORREF zero, COLORREF one);

    const BITMAPINFO& Info() const { return *reinterpret_cast<const BITMAPINFO*>(&info_); }
    const void* Bits() const { return unpacked_.empty() ? bits_ : unpacked_.data(); }
    PixelRows Rows() const { return PixelRows(Info(), Bits(), rows_); }
    // A part, counted from the top, for pictures that are turned or have see-through pixels. Null when it is
    // not inside or too large for that. Alpha is opaque, or the fourth byte of 32 bits, already multiplied
    // in.
    QImage Picture(const DirectedRect& part, bool withAlpha) const;

private:
    bool Unpack(const RecordBytes& bits);

    struct {
        BITMAPINFOHEADER head;
        uint8_t colours[1024]; // or three masks
    } info_{};
    const void* bits_ = nullptr;
    std::vector<uint8_t> unpacked_;
    int rows_ = 0;
};

class MetafilePlayer {
public:
    // `source`: the part of the recorded device, in its pixels, that fills the target, which is in logical
    // units of the context.
    MetafilePlayer(const PlatformDeviceContext& context, const QRectF& source, const RECT& target);
    ~MetafilePlayer();
    MetafilePlayer(const MetafilePlayer&) = delete;
    MetafilePlayer& operator=(const MetafilePlayer&) = delete;

protected:
    COLORREF Colour(uint32_t value) const;
    // Objects by their number in the file.
    HGDIOBJ Object(size_t number) const { return number < objects_.size() ? objects_[number] : nullptr; }
    void SetObject(size_t number, HGDIOBJ object);
    size_t FreeNumber() const;
    void DeleteObjects();

    HBRUSH MakeBrush(uint32_t style, uint32_t colour, uint32_t hatch) const;
    // `twoColours`: a bitmap of 1 bit stands for the text and background colour of the moment.
    HBRUSH MakePatternBrush(const std::optional<RecordedBitmap>& bitmap, bool twoColours) const;
    void Save();
    void SetUnit(int mapMode);
    // As ExtTextOutW. `distances`: for each byte or wide letter as it is recorded, or none.
    void DrawLetters(const POINT& place, UINT options, const RECT* box, const RecordBytes& letters, bool wide,
                     const std::vector<int>& distances = {});
    static bool NeedsSource(DWORD operation) { return ((operation >> 18 ^ operation >> 16) & 0x33) != 0; }
    // The source rectangle counts from the top of the bitmap.
    void Blit(const DirectedRect& target, const std::optional<RecordedBitmap>& source,
              const DirectedRect& from, DWORD operation);

    PlatformDeviceContext context_;
    HDC dc_ = &context_;
    SIZE device_{}, millimetres_{}; // of the recorded device

private:
    std::vector<HGDIOBJ> objects_;
    struct {
        std::shared_ptr<FontObject> madeFor, font;
    } symbols_; // stands in for a font of symbols
};

// A record that is damaged draws nothing, and the others are played all the same. False for such a record.
template <class Record>
bool PassOverDamage(Record play) {
    try {
        play();
        return true;
    } catch (const CodedError&) {
        constexpr int64_t kWork = 2000;
        DrawingBudget::Spend(kWork);
        return false;
    }
}

bool PlayEnhancedRecords(const PlatformMetafile& metafile, const PlatformDeviceContext& context,
                         const RECT& target);
bool PlayWindowsRecords(const PlatformMetafile& metafile, const PlatformDeviceContext& context,
                        const RECT& target);

// Parts of the recorded device, in its pixels. They may be empty.
struct WindowsBounds {
    QRectF window;        // what the file calls its window, where the first drawing has it
    QRectF drawn, shapes; // what all records draw on, and all but texts
};
WindowsBounds MeasureWindowsRecords(const PlatformMetafile& metafile);
