/*
 * Fetches the small picture that a folder's thumbnail cache holds for a file, and scales it to a
 * wanted box. The path is split into folder and name, the catalogue stream turns the name into a
 * number, and the digits of that number name the stream with the picture. Whatever is absent or
 * damaged on the way ends in a null layer, so the caller has one case to handle.
 */
#include "imaging/files/folder_thumbnails.h"

#include "platform/formats/compound_files.h"
#include "platform/formats/picture_loader.h"
#include "platform/kernel/files.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"

#include <cstring>
#include <string>
#include <string_view>

namespace {

struct HandleCloser {
    void operator()(void* handle) const { CloseHandle(handle); }
};
using OpenHandle = std::unique_ptr<void, HandleCloser>;

// The block returned by the reader is owned here and is freed after copying. A missing stream and
// a failed lock both give an empty vector.
std::vector<uint8_t> ReadStream(HANDLE file, const std::u16string& name) {
    const HANDLE block = ReadCompoundStream(file, name.c_str());
    if (!block)
        return {};
    auto bytes = static_cast<const uint8_t*>(GlobalLock(block));
    std::vector<uint8_t> content(bytes, bytes + (bytes ? GlobalSize(block) : 0));
    GlobalUnlock(block);
    GlobalFree(block);
    return content;
}

// Copies the bytes because an offset in the catalogue need not be aligned for the type. The caller
// has to check that the whole number lies within the bytes.
template <class Number>
Number NumberAt(const std::vector<uint8_t>& bytes, size_t at) {
    Number value;
    std::memcpy(&value, bytes.data() + at, sizeof(value));
    return value;
}

// Zero has no digits and so no stream name, which leaves it free to mean that nothing was found.
constexpr uint32_t kNoThumbnail = 0;

// The catalogue has a head of 16 bytes, then entries: their length, the number of the thumbnail, 8 bytes, the
// file's name with a zero. A damaged entry ends the search.
uint32_t FindNumber(const std::vector<uint8_t>& catalog, std::u16string_view file) {
    constexpr size_t kHeadSize = 16, kNameAt = 16, kLeastEntry = 18;
    if (catalog.size() < kHeadSize || NumberAt<uint16_t>(catalog, 0) != kHeadSize ||
        NumberAt<uint16_t>(catalog, 2) != 7)
        return kNoThumbnail;
    size_t at = kHeadSize;
    for (auto left = NumberAt<uint32_t>(catalog, 4); left > 0; --left) {
        // The offset never passes the end, since each accepted length fits in what remains, so the
        // subtraction cannot wrap. The least length of 18, the fixed part and a lone zero, also
        // makes sure that the loop moves on.
        const size_t length = catalog.size() - at >= kLeastEntry ? NumberAt<uint32_t>(catalog, at) : 0;
        if (length < kLeastEntry || length > catalog.size() - at)
            return kNoThumbnail;
        // An entry of 28 bytes has room for (28 - 16) / 2 = 6 units, enough for a.jpg and its
        // zero. An odd last byte is ignored.
        std::u16string name((length - kNameAt) / 2, 0);
        std::memcpy(name.data(), catalog.data() + at + kNameAt, name.size() * 2);
        const size_t end = name.find(u'\0');
        if (end == name.npos)
            return kNoThumbnail;
        name.resize(end);
        if (SameIgnoringCase(name, file))
            return NumberAt<uint32_t>(catalog, at + 4);
        at += length;
    }
    return kNoThumbnail;
}

// Streams are named by the digits of their number, the last one first.
std::u16string StreamName(uint32_t number) {
    // For example, 120 gives 021.
    std::u16string name;
    for (; number > 0; number /= 10)
        name += static_cast<char16_t>(u'0' + number % 10);
    return name;
}

// Listing the folder for any other spelling would cost more than the thumbnail saves.
OpenHandle OpenCache(const std::u16string& folder) {
    // The folder must end with its slash, as the name is simply appended. The first file that
    // opens is used.
    for (const char16_t* name : {u"Thumbs.db", u"thumbs.db", u"THUMBS.DB"})
        if (const HANDLE file = OpenCompoundFile((folder + name).c_str()))
            return OpenHandle(file);
    return nullptr;
}

} // namespace

Owned<CLayer> ReadFolderThumbnail(const char16_t* file, SIZE box) {
    const std::u16string_view path(file);
    // A bare name without a slash gives no folder to look in, so it yields null.
    const size_t slash = path.rfind(u'/');
    if (slash == path.npos)
        return nullptr;
    const OpenHandle cache = OpenCache(std::u16string(path.substr(0, slash + 1)));
    const uint32_t number =
        cache ? FindNumber(ReadStream(cache.get(), u"Catalog"), path.substr(slash + 1)) : kNoThumbnail;
    if (number == kNoThumbnail)
        return nullptr;
    const std::vector<uint8_t> stream = ReadStream(cache.get(), StreamName(number));
    constexpr size_t kHeadSize = 12;
    // The picture follows a head of 12 bytes; a stream with no more than that has nothing to
    // decode.
    if (stream.size() <= kHeadSize)
        return nullptr;
    const OpenHandle picture(LoadPictureFromMemory(stream.data() + kHeadSize, stream.size() - kHeadSize));
    SIZE size{};
    if (!picture || !GetPictureSize(picture.get(), &size) || size.cx <= 0 || size.cy <= 0)
        return nullptr;

    // The longer side fills the box and the other keeps the proportion: 96 by 64 in a box of 120
    // gives a height of 64 * 120 / 96 = 80. The product is formed in 64 bits so that it cannot
    // overflow, and a very thin picture keeps at least one pixel.
    if (size.cx > size.cy)
        size = {box.cx, std::max(static_cast<int32_t>(int64_t{size.cy} * box.cx / size.cx), 1)};
    else
        size = {std::max(static_cast<int32_t>(int64_t{size.cx} * box.cy / size.cy), 1), box.cy};
    // With a width divisible by 4, rows of three bytes per pixel need no padding: 90 becomes 92,
    // or 276 bytes.
    size.cx += 4 - size.cx % 4;
    auto layer = CLayer::Make({0, 0, size.cx, size.cy});
    std::vector<uint8_t> rows(size_t(size.cx) * 3 * size.cy);
    if (!DrawPictureInto(picture.get(), rows.data(), size.cx, size.cy))
        return nullptr;
    layer->WritePixels(rows.data(), layer->Bounds(), ptrdiff_t{size.cx} * 3);
    return layer;
}
