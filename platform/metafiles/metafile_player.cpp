// The shared half of playing metafiles: numbered objects, colours, and bitmaps.
#include "platform/metafiles/metafile_player.h"
#include "platform/metafiles/recorded_text.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstring>

// Carries out records on a device context of its own that shares the caller's surface. The
// constructor lays the source over the target: a point is moved by minus the source's corner,
// scaled, moved to the target's corner and then put through the caller's mapping, so that 100 in a
// source from 0 to 200 lands at 60 in a target from 10 to 110. Handles given to SetObject belong
// to the table until they are replaced or the player ends. Colours and fonts are read from the
// context's current state, so the order of records matters.
MetafilePlayer::MetafilePlayer(const PlatformDeviceContext& context, const QRectF& source, const RECT& target)
    : context_(context.surface) {
    context_.origin = context.origin;
    context_.visible = context.Drawable();
    context_.hardEdges = true;
    QTransform place;
    place.translate(target.left, target.top);
    place.scale((double{1} * target.right - target.left) / source.width(),
                (double{1} * target.bottom - target.top) / source.height());
    place.translate(-source.x(), -source.y());
    context_.state.mapping.outer = place * context.state.mapping.ToDevice();
}

MetafilePlayer::~MetafilePlayer() {
    DeleteObjects();
}

void MetafilePlayer::DeleteObjects() {
    for (const HGDIOBJ object : objects_) {
        DeleteObject(object);
    }
    objects_.clear();
}

COLORREF MetafilePlayer::Colour(uint32_t value) const {
    constexpr uint32_t kPaletteNumber = 1;
    // A high byte of 1 makes the low 16 bits a number in the selected palette, and a number past
    // its end gives black. With another high byte that byte is dropped: 0x02FF0000 becomes
    // 0xFF0000.
    if (value >> 24 == kPaletteNumber) {
        const std::vector<COLORREF>& colours = context_.state.palette.object->colours;
        const size_t number = value & 0xFFFF;
        return number < colours.size() ? colours[number] : 0;
    }
    return value & 0xFFFFFF;
}

// Takes ownership even when it refuses the number: the object is then deleted, so callers must not
// use the handle afterwards. Gaps made by growing hold null and count as free.
void MetafilePlayer::SetObject(size_t number, HGDIOBJ object) {
    constexpr size_t kMostObjects = 65536;
    if (number >= kMostObjects) {
        DeleteObject(object);
        return;
    }
    if (number >= objects_.size()) {
        objects_.resize(number + 1);
    }
    DeleteObject(std::exchange(objects_[number], object));
}

// The lowest empty slot, or the table's size when none is empty, which SetObject then grows by
// one. With slots {a, null, b} the answer is 1.
size_t MetafilePlayer::FreeNumber() const {
    return static_cast<size_t>(std::find(objects_.begin(), objects_.end(), nullptr) - objects_.begin());
}

HBRUSH MetafilePlayer::MakeBrush(uint32_t style, uint32_t colour, uint32_t hatch) const {
    constexpr uint32_t kNone = 1, kHatched = 2;
    auto brush = std::make_shared<BrushObject>();
    // Unknown styles become solid, so a brush always results.
    brush->kind = style == kNone      ? BrushObject::None
                  : style == kHatched ? BrushObject::Hatched
                                      : BrushObject::Solid;
    brush->colour = Colour(colour);
    brush->hatch = static_cast<int>(std::min(hatch, 5u));
    return KeepDrawingObject(std::move(brush));
}

HBRUSH MetafilePlayer::MakePatternBrush(const std::optional<RecordedBitmap>& bitmap, bool twoColours) const {
    constexpr int64_t kMostPixels = 1 << 22;
    const int width = bitmap ? bitmap->Rows().Width() : 0, height = bitmap ? bitmap->Rows().Height() : 0;
    // A missing, empty or huge bitmap becomes plain grey. 2048 by 2048 is just allowed; the
    // product is taken in 64 bits because two int sides could overflow.
    if (width == 0 || height == 0 || int64_t{width} * height > kMostPixels) {
        return MakeBrush(0, RGB(128, 128, 128), 0);
    }
    auto brush = std::make_shared<BrushObject>();
    brush->kind = BrushObject::Pattern;
    brush->pattern = std::make_shared<BitmapObject>();
    QImage& tile = brush->pattern->surface->Unshared();
    if (twoColours && bitmap->Rows().Bits() == 1) {
        tile = QImage(width, height, QImage::Format_Mono);
        for (int y = 0; y < height; ++y) {
            // Rows are copied one by one, and only their used bytes, because the padding of the
            // two sides may differ. A width of 9 takes 2 bytes.
            std::memcpy(tile.scanLine(y), bitmap->Rows().Row(y), (static_cast<size_t>(width) + 7) / 8);
        }
    } else {
        tile = bitmap->Picture({0, 0, width, height}, false).convertToFormat(QImage::Format_RGB32);
    }
    return KeepDrawingObject(std::move(brush));
}

void MetafilePlayer::Save() {
    constexpr size_t kDeepest = 1024;
    // Bounds the stack of saved states, which a file could otherwise grow without end.
    // PassOverDamage catches this kind of error.
    if (context_.saved.size() >= kDeepest) {
        throw CodedError(static_cast<int32_t>(ERROR_INVALID_PARAMETER));
    }
    SaveDC(dc_);
}

// Units of a fixed size count on the recorded device.
void MetafilePlayer::SetUnit(int mapMode) {
    SetMapMode(dc_, mapMode);
    CoordinateMapping& mapping = context_.state.mapping;
    if (mapMode > MM_TEXT && mapMode < MM_ISOTROPIC) {
        constexpr int kUnitsPer254Millimetres[] = {0, 0, 2540, 25400, 1000, 10000, 14400};
        const int units = kUnitsPer254Millimetres[mapMode];
        // Set after SetMapMode, so that these extents are the ones that stay. For 1280 pixels on
        // 320 mm, MM_LOMETRIC gives 812800 units to 325120 pixels: 100 units, or 10 mm, are 40
        // pixels. The negative height makes y grow upwards.
        mapping.windowExtent = QSize(millimetres_.cx * units, millimetres_.cy * units);
        mapping.viewportExtent = QSize(device_.cx * 254, -device_.cy * 254);
    } else if (mapMode == MM_ISOTROPIC) { // the file names its window and fits it into this
        mapping.windowExtent = mapping.viewportExtent = QSize(device_.cx, device_.cy);
    }
}

void MetafilePlayer::DrawLetters(const POINT& place, UINT options, const RECT* box,
                                 const RecordBytes& letters, bool wide, const std::vector<int>& distances) {
    const std::shared_ptr<FontObject> font = context_.state.font.object;
    const RecordedText text = ReadText(letters, wide, distances, options & ETO_PDY ? 2 : 1, font->record);
    if (text.fromSymbols) {
        // The substitute is kept until another font needs one. Holding madeFor also keeps that
        // font alive, so its address cannot be reused by a different font and match by mistake.
        if (symbols_.madeFor != font) {
            LOGFONTW record = font->record;
            CopyText(record.lfFaceName, LF_FACESIZE, u"Times New Roman");
            symbols_ = {font, MakeFont(record)};
        }
        context_.state.font.object = symbols_.font;
    }
    ExtTextOutW(dc_, place.x, place.y, options, box, text.letters.data(),
                static_cast<UINT>(text.letters.size()),
                text.distances.empty() ? nullptr : text.distances.data());
    // The substitute serves this one call; later records must find the font they selected.
    context_.state.font.object = font;
}

void MetafilePlayer::Blit(const DirectedRect& target, const std::optional<RecordedBitmap>& source,
                          const DirectedRect& from, DWORD operation) {
    // Operations whose result does not depend on the source, such as PATCOPY, need no bitmap. The
    // others draw nothing when the bitmap could not be read.
    if (!NeedsSource(operation)) {
        PatBlt(dc_, static_cast<int>(target.x), static_cast<int>(target.y), static_cast<int>(target.width),
               static_cast<int>(target.height), operation);
    } else if (source) {
        const PixelRows rows = source->Rows();
        TellDrawn(context_, BlitPixels(context_, target, &rows, from, operation));
    }
}
