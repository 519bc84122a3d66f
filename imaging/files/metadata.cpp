/*
 * Keeps the information items of picture files as properties of a picture and tells how the values
 * of each item are stored. What a host sets through zelSetExifInfo is checked, given a tail with
 * the number of its class and passed to StoreItem; XMP data goes in without a tail. A thumbnail is
 * different: the host passes the address of a bitmap, a copy of it is made on the heap, and the
 * property holds the handle of that copy. StoreItem therefore frees the former copy when another
 * value takes its place.
 */
#include "imaging/files/metadata.h"

#include <algorithm>
#include <cstring>

namespace {

// Each has the number that goes into the tail, the bytes of one value and its type. The negative
// number of kNoClass is what callers test for.
constexpr ItemClass kBytesClass{0, 1, kTagUndefined}, kByteClass{6, 1, kTagByte},
    kShortClass{8, 2, kTagShort}, kLongClass{10, 4, kTagLong}, kTextClass{12, 2, kTagText},
    kRationalClass{14, 8, kTagRational}, kSignedRationalClass{15, 8, kTagSignedRational},
    kNoClass{-1, 1, kTagNone};

// Both ends belong to the range. Ids in the gaps, such as 11009, have no class.
struct ItemRange {
    int16_t first, last;
    const ItemClass& itemClass;
};

// Sorted by id.
constexpr ItemRange kItems[] = {
    {11001, 11002, kLongClass},     {11003, 11005, kShortClass},
    {11006, 11008, kTextClass},     {11010, 11011, kShortClass},
    {11014, 11015, kRationalClass}, {11016, 11018, kShortClass},
    {11019, 11021, kTextClass},     {11022, 11023, kRationalClass},
    {11026, 11026, kRationalClass}, {11027, 11028, kShortClass},
    {11029, 11029, kRationalClass}, {11030, 11030, kTextClass},
    {11034, 11052, kByteClass},     {11053, 11053, kShortClass},
    {11054, 11056, kByteClass},     {11501, 11502, kRationalClass},
    {11503, 11503, kShortClass},    {11504, 11504, kTextClass},
    {11505, 11505, kShortClass},    {11506, 11507, kBytesClass},
    {11508, 11509, kTextClass},     {11510, 11510, kBytesClass},
    {11511, 11511, kRationalClass}, {11512, 11512, kSignedRationalClass},
    {11513, 11513, kRationalClass}, {11514, 11515, kSignedRationalClass},
    {11516, 11517, kRationalClass}, {11518, 11520, kShortClass},
    {11521, 11521, kRationalClass}, {11522, 11523, kBytesClass},
    {11524, 11526, kTextClass},     {11527, 11527, kBytesClass},
    {11528, 11528, kShortClass},    {11529, 11530, kLongClass},
    {11531, 11531, kTextClass},     {11533, 11533, kRationalClass},
    {11534, 11534, kBytesClass},    {11535, 11536, kRationalClass},
    {11537, 11538, kShortClass},    {11539, 11539, kRationalClass},
    {11540, 11540, kShortClass},    {11541, 11543, kBytesClass},
    {11544, 11547, kShortClass},    {11548, 11548, kRationalClass},
    {11549, 11554, kShortClass},    {11555, 11555, kBytesClass},
    {11556, 11556, kShortClass},    {11557, 11557, kTextClass},
    {11559, 11559, kTextClass},     {11701, 11701, kByteClass},
    {11702, 11702, kTextClass},     {11703, 11703, kRationalClass},
    {11704, 11704, kTextClass},     {11705, 11705, kRationalClass},
    {11706, 11706, kByteClass},     {11707, 11708, kRationalClass},
    {11709, 11711, kTextClass},     {11712, 11712, kRationalClass},
    {11713, 11713, kTextClass},     {11714, 11714, kRationalClass},
    {11715, 11715, kTextClass},     {11716, 11716, kRationalClass},
    {11717, 11717, kTextClass},     {11718, 11718, kRationalClass},
    {11719, 11720, kTextClass},     {11721, 11721, kRationalClass},
    {11722, 11722, kTextClass},     {11723, 11723, kRationalClass},
    {11724, 11724, kTextClass},     {11725, 11725, kRationalClass},
    {11726, 11726, kTextClass},     {11727, 11731, kRationalClass},
    {11801, 11801, kTextClass},     {11802, 11802, kBytesClass},
    {11803, 11805, kLongClass},
};

// A block of the picture's own with the pixels behind the record. Null when there are none.
HeapBlock CopyThumbnail(const ThumbnailBitmap* source) {
    if (!source || !source->pixels || source->width <= 0 || source->height <= 0 ||
        source->width >= kLayerSideLimit || source->height >= kLayerSideLimit)
        return {};
    const size_t rowSize = size_t(source->width) * 3;
    // Record and pixels share one allocation, so freeing the one handle frees both.
    HeapBlock block(sizeof(ThumbnailBitmap) + rowSize * source->height);
    if (!block)
        return {};
    auto copy = block.As<ThumbnailBitmap>();
    *copy = {kColorRgb, 24, source->width, source->height, static_cast<int32_t>(rowSize), copy + 1};
    auto from = static_cast<const uint8_t*>(source->pixels);
    auto to = reinterpret_cast<uint8_t*>(copy + 1);
    // The copy has no padding between rows, whatever the source has: two pixels in rows of 8 bytes
    // become rows of 6. Hence the two addresses advance by different steps.
    for (int32_t y = 0; y < source->height; ++y, from += source->rowSize, to += rowSize)
        zelMemCopy(to, from, rowSize);
    return block;
}

// Lays out the value, two zero bytes and the class number. A value of 4 bytes for item 11001
// becomes 10 bytes, with the number 10 in the last four. The caller makes sure that size +
// kItemTailSize fits into 32 bits.
int32_t StoreWithTail(CPicture& picture, int32_t id, const void* data, int32_t size) {
    std::vector<uint8_t> value(size_t(size) + kItemTailSize);
    std::memcpy(value.data(), data, size);
    const int32_t number = ClassOfItem(id).number;
    // The two bytes skipped here are 0 because the vector starts out zeroed.
    std::memcpy(value.data() + size + 2, &number, sizeof(number));
    return StoreItem(picture, id, value.data(), static_cast<int32_t>(value.size()));
}

} // namespace

ItemClass ClassOfItem(int32_t id) {
    auto range = std::find_if(std::begin(kItems), std::end(kItems),
                              [id](const ItemRange& items) { return id >= items.first && id <= items.last; });
    return range == std::end(kItems) ? kNoClass : range->itemClass;
}

// For a thumbnail the value begins with a heap handle that the picture owns. The former handle is
// read before it is overwritten and freed only if the new one differs; otherwise storing the same
// handle again would free the block in use. A null value leaves `now` null, so removing the
// thumbnail frees it too. For other items both handles stay null and nothing is freed.
int32_t StoreItem(CPicture& picture, int32_t id, const void* value, int32_t size) {
    HANDLE before = nullptr, now = nullptr;
    if (id == kItemThumbnail) {
        picture.GetProperty(id, &before, sizeof(before));
        // Copied bytewise, since the value need not be aligned for a handle. What follows the
        // handle, such as the tail, is ignored.
        if (value && size >= static_cast<int32_t>(sizeof(now)))
            std::memcpy(&now, value, sizeof(now));
    }
    const int32_t stored = picture.SetProperty(id, value, size);
    if (before != now)
        zelHeapFree(nullptr, before);
    return stored;
}

// ---- Exports

int32_t zelGetExifInfo(ZelPicture* picture, int32_t id, void* buffer, int32_t size) {
    return zelGetPictureProperty(picture, id, buffer, size, nullptr);
}

int32_t zelSetExifInfo(ZelPicture* picture, int32_t id, const void* data, int32_t size) {
    return AnswerOr(int32_t{kImagingFailed}, [&]() -> int32_t {
        auto found = Find<CPicture>(picture);
        if (!found)
            return kImagingFailed;
        // Comes before the checks below, so XMP data may also be null or empty.
        if (id == kItemXmp)
            return StoreItem(*found, id, data, size);
        const bool isNothing = !data || size <= 0;
        // Of the items that get a tail, the color profile is the one that can be removed by
        // setting nothing; for the others that is a failure.
        if (id == kItemColorProfile && isNothing)
            return StoreItem(*found, id, nullptr, 0);
        // Leaves room for the tail: a larger size would overflow when the 6 bytes are added.
        if (isNothing || size > INT32_MAX - kItemTailSize)
            return kImagingFailed;
        if (id != kItemThumbnail)
            return StoreWithTail(*found, id, data, size);
        const ThumbnailBitmap* source = nullptr;
        // The data must be exactly one address, 8 bytes in a 64-bit process. The address itself is
        // copied out, as the host's buffer may be unaligned.
        if (size != static_cast<int32_t>(sizeof(source)))
            return kImagingFailed;
        std::memcpy(&source, data, sizeof(source));
        HeapBlock copy = CopyThumbnail(source);
        if (!copy)
            return kImagingFailed;
        HANDLE handle = copy.Handle();
        const int32_t stored = StoreWithTail(*found, id, &handle, sizeof(handle));
        // From here on the property owns the block. If storing failed, `copy` still owns it and
        // frees it on the way out.
        if (stored > 0)
            copy.Release();
        return stored;
    });
}
