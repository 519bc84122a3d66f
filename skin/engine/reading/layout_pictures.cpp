// Fonts, image sets and images of a layout file, made of its records. Sizes follow the scale of the display.
#include "skin/engine/base/configuration.h"
#include "skin/engine/reading/open_layout.h"
#include "skin/engine/reading/scaler.h"

#include "platform/numbers.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstring>

namespace {

// Limits how deeply nine grids can contain other nine grids, since each level has one image in the
// making.
constexpr size_t kMostImagesInside = 32;
constexpr int32_t kLargestSide = 1 << 20;
constexpr uint32_t kPackedRows = 1; // the last compression of channels that there is; 0 is none

// Our compiler adds red, green, blue and alpha at twice the size to a picture, for displays with a scale.
constexpr uint32_t kFirstDoubledChannel = 0x200;

// The four ids are 0x200 to 0x203.
bool IsDoubledChannel(uint32_t id) {
    return id >= kFirstDoubledChannel && id < kFirstDoubledChannel + 4;
}

// An entry of the table takes 6 bytes: two for the channel's id and four for the size of its data.
bool HasDoubledChannels(const Record& table) {
    for (size_t at = 0; at < table.Size(); at += 6)
        if (IsDoubledChannel(table.U16(at)))
            return true;
    return false;
}

RECT ScaledInsets(const Record& record, size_t at) {
    const RECT insets = record.Rectangle(at);
    return {Scaled(insets.left), Scaled(insets.top), Scaled(insets.right), Scaled(insets.bottom)};
}

bool SetPicture(ZelObject canvas, uint32_t imageClass, SIZE size, const void* data, int plane,
                ptrdiff_t stride) {
    // The record is a local, and so are the pixels that callers pass in, so the canvas may not
    // rely on either after Send returns.
    PictureRecord record = {sizeof(record), size.cx, size.cy, imageClass, data, plane, stride};
    CanvasSetting setting = {kCanvasPicture, Word(&record)};
    return Send(canvas, kCanvasSet, 0, &setting) != 0;
}

// Rows that were packed one by one: a count below 128 stands before that many and one more bytes, another one
// before a byte that repeats. Rows that yield too little are followed by the next ones.
void Unpack(const Record& data, size_t at, int32_t rows, std::vector<uint8_t>& plane) {
    size_t filled = 0;
    // The rows begin behind a table that gives the packed length of each in two bytes.
    size_t from = at + static_cast<size_t>(rows) * 2;
    for (int32_t row = 0; row < rows; row++) {
        // A length that reaches beyond the data is cut to its end.
        const size_t end = std::min(from + data.U16(at + static_cast<size_t>(row) * 2), data.Size());
        while (from < end && filled < plane.size()) {
            const uint8_t control = data.Data()[from++];
            const bool isRun = control >= 128;
            if (from == end)
                break;
            // A control of 3 copies the next 4 bytes, and one of 253 repeats the next byte 257 -
            // 253 = 4 times. Both stop at the end of the plane, and a copy also stops at the end
            // of its row.
            const size_t count = std::min<size_t>(
                isRun ? 257 - control : std::min<size_t>(control + 1, end - from), plane.size() - filled);
            if (isRun)
                std::memset(plane.data() + filled, data.Data()[from], count);
            else
                std::memcpy(plane.data() + filled, data.Data() + from, count);
            filled += count;
            from += isRun ? 1 : count;
        }
        // The next row starts at its place by the table even if this one filled the plane or broke
        // off early.
        from = end;
    }
}

// One channel of an image; empty when its data can't hold that many pixels.
std::vector<uint8_t> ReadPlane(const Record& channel, int32_t width, int32_t height) {
    // Multiplied in 64 bits, because two large sides would overflow 32.
    const uint64_t pixels = static_cast<uint64_t>(width) * static_cast<uint64_t>(height);
    constexpr size_t kHead = 2;
    // The best case is a control of 128, where two bytes yield 129 pixels. That is 64.5 for a
    // byte, rounded up.
    constexpr uint64_t kMostForAByte = 65;
    const uint32_t compression = channel.U16(0);
    const size_t size = channel.Size() - std::min(channel.Size(), kHead);
    const size_t rowTable = static_cast<size_t>(height) * 2;
    const bool isPacked = compression == kPackedRows;
    // Tested before the plane is allocated, so that a few bytes can't ask for a huge one. A packed
    // channel of 1000 by 1000 needs 2000 bytes of row table and at least 15385 more, as 15385 * 65
    // just exceeds a million.
    if (compression > kPackedRows ||
        (isPacked ? size < rowTable || (size - rowTable) * kMostForAByte < pixels : size < pixels))
        return {};
    std::vector<uint8_t> plane(static_cast<size_t>(pixels));
    if (isPacked)
        Unpack(channel, kHead, height, plane);
    else
        std::memcpy(plane.data(), channel.Data() + kHead, plane.size());
    return plane;
}

ptrdiff_t ColorStride(int32_t width) {
    return RowStride<ptrdiff_t>(width);
}

SIZE SizeOfCanvas(ZelObject canvas) {
    ZelObject picture = Send(canvas, kCanvasGetPicture, kPlaneColor);
    // A canvas may have an alpha plane alone, which then gives the size.
    if (!picture)
        picture = Send(canvas, kCanvasGetPicture, kPlaneAlpha);
    SIZE size = {};
    Send(picture, kImageGetSize, 0, &size);
    return size;
}

} // namespace

// ---- Fonts and image sets

ObjectRef OpenLayout::MakeFont(int32_t id) {
    const Index& index = IndexOf(Tag("font"));
    if (!index.items.contains(id))
        return {};
    const Record record = ReadItem(Tag("font"), id);
    constexpr size_t kFaceAt = 16;
    FontRecord font = {};
    // The size of the record tells how its face is written, in two-byte units or in single bytes.
    // With another size the font object is still made, with all its values left at zero.
    if (record.Size() == sizeof(FontRecord) || record.Size() == sizeof(FontRecordA)) {
        font.height = Scaled(record.I32(0));
        font.width = Scaled(record.I32(4));
        std::memcpy(font.attributes, record.Data() + 8, sizeof(font.attributes));
        if (record.Size() == sizeof(FontRecord)) {
            // Put together from single bytes, low one first, so the byte order of the machine
            // doesn't matter.
            for (size_t i = 0; i < std::size(font.face); i++)
                font.face[i] = static_cast<char16_t>(record.Data()[kFaceAt + 2 * i] |
                                                     record.Data()[kFaceAt + 2 * i + 1] << 8);
        } else {
            const char* face = reinterpret_cast<const char*>(record.Data() + kFaceAt);
            // A face may fill its field without a closing null, hence strnlen. One unit of the
            // target stays free, and as font began as zeros it ends the name.
            ToUtf16({face, strnlen(face, record.Size() - kFaceAt)}).copy(font.face, std::size(font.face) - 1);
        }
    }
    ObjectRef object = ObjectRef::New(kClassFont);
    Send(object, kFontSet, 0, &font);
    return object;
}

ObjectRef OpenLayout::MakeImageSet(int32_t id) {
    const Index& index = IndexOf(Tag("lset"));
    const auto item = index.items.find(id);
    constexpr uint32_t kHead = 36, kEntry = 32;
    // A position of 0 stands for an id that the file doesn't have.
    const uint64_t start = item == index.items.end() ? 0 : item->second.position;
    const Record head = start ? bytes_.Read(start, kHead) : Record();
    ObjectRef set = head ? ObjectRef::New(kClassImageSet) : ObjectRef();
    if (!set)
        return {};
    const RECT insets = ScaledInsets(head, 12);
    Send(set, kSetInsets, 0, &insets);
    const uint32_t count = head.U32(28), stride = head.U32(32);
    // Entries closer together than their 32 bytes would overlap, so then only the first is read.
    // The loop also ends at an entry that can't be read, whatever the count says.
    for (uint32_t i = 0; i < count && (stride >= kEntry || i == 0); i++) {
        const Record entry = bytes_.Read(start + head.U32(0) + uint64_t{i} * stride, kEntry);
        if (!entry)
            break;
        ZelObject image = GetImage(entry.I32(0));
        // A missing image is left out and the others still make a set.
        if (!image)
            continue;
        const RECT imageInsets = ScaledInsets(entry, 12);
        Send(image, kSetInsets, 0, &imageInsets);
        Send(image, kSetAlignment, 1, entry.I16(28));
        Send(image, kSetAlignment, 0, entry.I16(30));
        Send(set, kLookAddCanvas, image, -1);
    }
    // A set in which no image could be made counts as missing.
    return Send(set, kLookCanvasCount) ? set : ObjectRef();
}

// ---- Images

// An image that is being made answers none, so that none contains itself.
ZelObject OpenLayout::GetImage(int32_t id) {
    if (const auto known = images_.find(id); known != images_.end())
        return known->second;
    // The limit is tested first, so a refused id has not been inserted and needs no erasing.
    if (imagesInWork_.size() >= kMostImagesInside || !imagesInWork_.insert(id).second)
        return nullptr;
    ObjectRef image = MakeImage(id);
    imagesInWork_.erase(id);
    // Failures aren't remembered, so a later request tries again. The pointer is borrowed from
    // images_, which holds the reference.
    return image ? (images_[id] = image).Get() : nullptr;
}

ObjectRef OpenLayout::MakeImage(int32_t id) {
    const Index& index = IndexOf(Tag("lyr "));
    const auto item = index.items.find(id);
    const Record head = item == index.items.end() ? Record() : bytes_.Read(item->second.position, 32);
    if (!head)
        return {};
    // The head begins with the distance from its own start to the body, and the number at 24
    // chooses how that body is read.
    const uint64_t body = item->second.position + head.U32(0);
    switch (head.U32(24)) {
    case 0:
        return MakeFill(head, bytes_.Read(body, 16));
    case 2:
        return MakeTextBlock(body);
    case 3:
        return MakePicture(head, body);
    case 4:
        return MakeNineGrid(bytes_.Read(body, 56));
    }
    return {};
}

ObjectRef OpenLayout::MakeFill(const Record& head, const Record& body) {
    const int32_t width = head.I32(12), height = head.I32(16);
    // The colour in bytes 4 to 7 must be repeated in the next four, or no image is made.
    if (!body || body.U32(4) != body.U32(8) || std::max(width, height) > kLargestSide)
        return {};
    // The first byte goes lowest: 0x10, 0x20, 0x30 give 0x302010. The fourth byte is not used.
    const uint32_t color = body.Data()[4] | body.Data()[5] << 8 | body.Data()[6] << 16;
    const uint32_t alpha = head.U32(28);
    const SIZE size = {ScaledSize(width), ScaledSize(height)};
    ObjectRef canvas = ObjectRef::New(kClassCanvas);
    SetPicture(canvas, kClassSolidImage, size, &color, kPlaneColor, 0);
    SetPicture(canvas, kClassSolidImage, size, &alpha, kPlaneAlpha, 0);
    return canvas;
}

ObjectRef OpenLayout::MakeTextBlock(uint64_t start) {
    constexpr uint32_t kShort = 16, kLong = 24;
    // The body starts with its own size, held between 16 and 24. The short form ends before the
    // two links at 16 and 20, and reading those must then give 0, which means no link.
    const uint32_t size = std::clamp(bytes_.Read(start, 4).U32(0), kShort, kLong);
    const Record body = bytes_.Read(start, size);
    ObjectRef block = body ? ObjectRef::New(kClassTextBlock) : ObjectRef();
    if (!block)
        return {};

    // Text and font may come from other layouts, which the block then remembers for a reload.
    struct Source {
        LinkedLayout* link = nullptr;
        ObjectRef file;
        Source(OpenLayout& layout, int32_t path) {
            if (!path || !(link = layout.GetLinked(path)))
                return;
            ZelObject current = nullptr;
            link->GetPair(&current, nullptr);
            // Holds the linked file while its font or text is fetched. The destructor gives back
            // the reference to the link itself.
            file = ObjectRef::Keep(current);
        }
        ~Source() {
            if (link)
                link->Release();
        }
    };
    const int32_t textId = body.I32(4), fontId = body.I32(8);
    const Source fontSource(*this, body.I32(20));
    // This layout's own font is used without a link, but also when the link has no current file.
    // The link is handed to the block in that case too, so that a reload can still supply the
    // font.
    ZelObject font = fontSource.file ? Send(fontSource.file, kFileGetFont, fontId) : GetFont(fontId);
    if (const FontRecord* record = Send(font, kFontGet))
        Send(block, kTextSetFont, 0, record);
    uint32_t color;
    std::memcpy(&color, body.Data() + 12, sizeof(color));
    Send(block, kTextSetColor, 0, &color);
    if (fontSource.link)
        Send(block, kTextBlockSetFontSource, fontId, fontSource.link);

    const Source textSource(*this, body.I32(16));
    ZelObject text = textSource.file ? Send(textSource.file, kFileGetString, textId) : GetText(textId);
    Send(block, kTextSetString, 0, text);
    if (textSource.link)
        Send(block, kTextBlockSetStringSource, textId, textSource.link);
    return block;
}

ObjectRef OpenLayout::MakePicture(const Record& head, uint64_t start) const {
    int32_t width = head.I32(12), height = head.I32(16);
    const Record body = bytes_.Read(start, 10);
    if (!body || width < 1 || height < 1)
        return {};
    const uint32_t imageClass = body.U32(4);
    const uint32_t count = body.U16(8);
    const Record table = bytes_.Read(start + body.U32(0), uint64_t{count} * 6);
    // The data of the channels follows the table in the same order and without gaps.
    uint64_t at = start + body.U32(0) + uint64_t{count} * 6;
    const SIZE scaled = {ScaledSize(width), ScaledSize(height)};
    // With twice the size, 10 by 10 becomes 20 by 20 here and is later brought to 15 by 15 at a
    // scale of 1.5. The limit on the sides matters: beyond it the scaling below is skipped, and
    // the picture would stay at double size.
    const bool isDoubled = imageClass == kClassPixelImage && DisplayScale() > 1 &&
                           std::max(scaled.cx, scaled.cy) <= kLargestSide && HasDoubledChannels(table);
    if (isDoubled) {
        width *= 2;
        height *= 2;
    }
    std::vector<uint8_t> planes[4]; // red, green, blue, alpha
    for (uint32_t i = 0; i < count && table; i++) {
        const uint32_t id = table.U16(i * 6);
        const uint32_t size = table.U32(i * 6 + 2);
        if (isDoubled ? IsDoubledChannel(id) : id < 3 || id == 0xFFFF) {
            // Both kinds of ids end at planes 0 to 3: 0x200 to 0x203 by subtraction, 0 to 2 as
            // they are, and 0xFFFF as 3 through min.
            std::vector<uint8_t>& plane = planes[isDoubled ? id - kFirstDoubledChannel : std::min(id, 3u)];
            const Record channel = bytes_.Read(at, size);
            plane = ReadPlane(channel, width, height);
            // The picture does without a channel that is packed in an unknown way.
            if (plane.empty() && channel.U16(0) <= kPackedRows)
                return {};
        }
        // Counts for skipped channels too, or the next one would be read from the wrong place.
        at += size;
    }
    // All three colours are needed, while a missing alpha just leaves the canvas without that
    // plane.
    if (planes[0].empty() || planes[1].empty() || planes[2].empty())
        return {};

    // Some classes take a whole word from the first pixel.
    constexpr size_t kSpare = sizeof(uint32_t);
    SIZE size = {width, height};
    ptrdiff_t stride = ColorStride(width);
    std::vector<uint8_t> colors(static_cast<size_t>(stride) * static_cast<size_t>(height) + kSpare);
    for (int32_t y = 0; y < height; y++)
        for (int32_t x = 0; x < width; x++) {
            const size_t from = static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x);
            uint8_t* to = colors.data() + y * stride + 3 * x;
            // A pixel is stored as blue, green, red, the reverse of the order of the planes.
            to[0] = planes[2][from];
            to[1] = planes[1][from];
            to[2] = planes[0][from];
        }
    std::vector<uint8_t>& alpha = planes[3];
    // Other classes keep the size they have in the file. At a scale of 2 the doubled channels
    // already fit, so nothing is scaled.
    if ((imageClass == kClassPixelImage || imageClass == kClassPatternImage) &&
        (scaled.cx != width || scaled.cy != height) && std::max(scaled.cx, scaled.cy) <= kLargestSide) {
        auto scale = [&](std::vector<uint8_t>& samples, ptrdiff_t from, ptrdiff_t to, bool isColor) {
            std::vector<uint8_t> result(static_cast<size_t>(to) * static_cast<size_t>(scaled.cy) + kSpare);
            ScaleSamples({samples.data(), width, height, from}, {result.data(), scaled.cx, scaled.cy, to},
                         isColor);
            samples = std::move(result);
        };
        scale(colors, stride, ColorStride(scaled.cx), true);
        if (!alpha.empty())
            scale(alpha, width, scaled.cx, false);
        // Size and stride change only after the planes were scaled, since the colours are read
        // with the old stride.
        size = scaled;
        stride = ColorStride(scaled.cx);
    }
    ObjectRef canvas = ObjectRef::New(kClassCanvas);
    SetPicture(canvas, imageClass, size, colors.data(), kPlaneColor, stride);
    if (!alpha.empty()) {
        // A plane that wasn't scaled has no spare bytes yet. Resizing can move the samples, so
        // their address is taken afterwards.
        alpha.resize(alpha.size() + kSpare);
        SetPicture(canvas, imageClass, size, alpha.data(), kPlaneAlpha, size.cx);
    }
    CanvasSetting value = {kCanvasAlpha, head.U32(28)};
    Send(canvas, kCanvasSet, 0, &value);
    return canvas;
}

// Nine images in rows of three. The left column and the top row may be switched off.
ObjectRef OpenLayout::MakeNineGrid(const Record& body) {
    if (!body)
        return {};
    NineGridRecord grid = {};
    SIZE sizes[9];
    for (size_t i = 0; i < 9; i++) {
        // The nine ids stand at 20 to 55, which is why a body of 56 bytes is read. Index 4 is the
        // centre.
        grid.canvases[i] = GetImage(body.I32(20 + 4 * i));
        sizes[i] = SizeOfCanvas(grid.canvases[i]);
    }
    const int32_t left = body.I32(4), top = body.I32(8);
    // A positive number turns the column on, as wide as the wider of images 3 and 6. Otherwise the
    // number itself is the left edge of the centre. With widths of 5 and 6 and a centre 10 wide,
    // the centre runs from 6 to 16; with a left of -2 it runs from -2 to 8. The top works alike.
    grid.centre.left = left > 0 ? std::max(sizes[3].cx, sizes[6].cx) : std::max(left, -kLargestSide);
    grid.centre.top = top > 0 ? std::max(sizes[1].cy, sizes[2].cy) : std::max(top, -kLargestSide);
    grid.centre.right = sizes[4].cx + grid.centre.left;
    grid.centre.bottom = sizes[4].cy + grid.centre.top;
    grid.width = grid.centre.right + std::max({sizes[2].cx, sizes[5].cx, sizes[8].cx});
    grid.height = grid.centre.bottom + std::max({sizes[6].cy, sizes[7].cy, sizes[8].cy});
    ObjectRef canvas = ObjectRef::New(kClassCanvas);
    CanvasSetting setting = {kCanvasNineGrid, Word(&grid)};
    // The grid is a local and its canvases are borrowed from images_, so the new canvas must take
    // what it needs during this call.
    Send(canvas, kCanvasSet, 0, &setting);
    return canvas;
}
