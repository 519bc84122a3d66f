/*
 * Sorts a JPEG file's application segments and comments into EXIF tags, thumbnail, XMP text,
 * colour profile and FlashPix stream, and turns these parts back into segments. When reading,
 * segments come in file order, then FinishReading joins the profile's chunks, and only after that
 * can the parts be reported as information items. When writing, Take fills the fields from such
 * items and WriteSegments puts them out. Segments without a field of their own wait in others_ by
 * marker, next to EXIF tags outside the known ones.
 */
#include "codec/jpeg/jpeg_metadata.h"

#include "codec/io/streams.h"
#include "codec/jpeg/further_pictures.h"
#include "codec/metadata/extended_xmp.h"
#include "outside/zelsys/zelsys.h"
#include "platform/kernel/files.h"

#include <string_view>

using namespace std::string_view_literals;

namespace {

constexpr auto kMetaName = "Meta"sv;
constexpr auto kProfileName = "ICC_PROFILE\0"sv;
// Stream data of FlashPix: a name, two zeros, the kind of segment and of stream.
constexpr auto kFlashPixName = "FPXR\0\0\2\0\4"sv;

constexpr size_t kTiffAt = 6; // behind "Exif" or "Meta" and its zeros
// The name's 12 bytes, then one byte for the chunk's number and one for the count of chunks.
constexpr size_t kProfileChunkHead = 14;
// A segment's length field ends at 65535 and counts its own 2 bytes, which leaves 65535 - 2 - 14
// for the profile.
constexpr size_t kLongestProfileChunk = 65519;
constexpr size_t kFlashPixHead = 13, kFirstFlashPixHead = 41;
constexpr size_t kFlashPixPart = 60000;

std::span<const uint8_t> BytesOf(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Items that were stored elsewhere can have something behind the profile, whose head tells its size.
size_t ProfileSize(std::span<const uint8_t> profile) {
    constexpr size_t kProfileHead = 128;
    // An ICC profile starts with its whole size, big-endian. If that is more than the bytes at
    // hand the answer is 0, so callers drop a torn profile. With 3144 declared and 3200 held, the
    // last 56 are cut off.
    const size_t size = profile.size() < kProfileHead ? 0 : LoadBig32(profile.data());
    return size <= profile.size() ? size : 0;
}

bool IsUsableProfile(std::span<const uint8_t> profile) {
    // Opening the profile is the test. Without a colour system there is no way to test, and then a
    // profile that isn't empty counts as usable.
    const ZelColorSystem* colors = zelGetDefaultColorSystem();
    const ZelProfileRecord record{2, profile.data(), profile.size()};
    const ZelProfile opened = colors && !profile.empty() ? colors->openProfile(&record) : nullptr;
    if (opened)
        colors->closeProfile(colors, opened);
    return opened || (!colors && !profile.empty());
}

} // namespace

// ---- Reading

void JpegMetadata::ReadSegment(uint8_t marker, std::span<const uint8_t> payload) {
    switch (marker) {
    case kApp0 + 1:
        return ReadApp1(payload);
    case kApp0 + 2:
        return ReadApp2(payload);
    case kApp0 + 3:
        // An APP3 segment without this name, or with nothing behind it, is dropped and not kept.
        if (StartsWith(payload, kMetaName) && payload.size() > kTiffAt)
            ReadMeta(payload.subspan(kTiffAt), KeepKnownTags, exif);
        return;
    default:
        Keep(marker, payload);
    }
}

void JpegMetadata::ReadApp1(std::span<const uint8_t> payload) {
    if (IsExifSegment(payload)) {
        // The segment is read twice, with all its tags and with the known ones. What only the
        // first reading has goes to others_, from where ExifSegment merges it back when writing.
        ExifGroups all;
        ReadExif(ExifOf(payload), KeepAllTags, all, thumbnail);
        ReadExif(ExifOf(payload), KeepKnownTags, exif, thumbnail);
        const std::vector<uint8_t> leftovers = BuildLeftovers(all, exif);
        if (!leftovers.empty())
            Keep(kApp0 + 1, leftovers);
    } else if (StartsWith(payload, kXmpName)) {
        xmp_.assign(payload.begin() + kXmpName.size(), payload.end());
    } else {
        Keep(kApp0 + 1, payload);
    }
}

void JpegMetadata::ReadApp2(std::span<const uint8_t> payload) {
    if (StartsWith(payload, kProfileName) && payload.size() > kProfileChunkHead) {
        const auto bytes = payload.subspan(kProfileChunkHead);
        // Chunks may come in any order, so they wait with their number, the byte right behind the
        // name, until FinishReading.
        profileChunks_.push_back({payload[kProfileName.size()], {bytes.begin(), bytes.end()}});
    } else if (StartsWith(payload, kFlashPixName)) {
        // An empty flashPix_ marks the first segment, whose head is longer. The parts are joined
        // as they arrive.
        const size_t head = flashPix_.empty() ? kFirstFlashPixHead : kFlashPixHead;
        if (payload.size() > head)
            flashPix_.insert(flashPix_.end(), payload.begin() + head, payload.end());
    } else {
        Keep(kApp0 + 2, payload);
    }
}

void JpegMetadata::Keep(uint8_t marker, std::span<const uint8_t> payload) {
    // Comments share slot 0 with APP0, so each entry carries its marker. Other markers have to lie
    // from kApp0 to kApp0 + 15, or the index leaves the 16 slots.
    others_[marker == kComment ? 0 : marker - kApp0].push_back({marker, {payload.begin(), payload.end()}});
}

void JpegMetadata::FinishReading() {
    // Stable, so that chunks with the same number stay in file order.
    std::stable_sort(profileChunks_.begin(), profileChunks_.end(),
                     [](const ProfileChunk& a, const ProfileChunk& b) { return a.number < b.number; });
    for (const ProfileChunk& chunk : profileChunks_)
        colorProfile.insert(colorProfile.end(), chunk.bytes.begin(), chunk.bytes.end());
    colorProfile.resize(ProfileSize(colorProfile)); // none when a chunk is missing
    profileChunks_.clear();
}

void JpegMetadata::Report(InfoItemCallback callback, void* user) const {
    int32_t anyTag = 0;
    for (TagGroup group :
         {kGroupPicture, kGroupExif, kGroupGps, kGroupInterop, kGroupMaker, kGroupMeta, kGroupFace}) {
        if (exif[group])
            anyTag |= ReportTags(group, *exif[group], callback, user);
    }
    if (IsUsableProfile(colorProfile))
        callback(kItemColorProfile, static_cast<int32_t>(colorProfile.size()), colorProfile.data(), user);
    if (!xmp_.empty())
        callback(kItemXmp, static_cast<int32_t>(xmp_.size()), xmp_.data(), user);
    for (int i = 0; i < 16; i++)
        ReportSegments(i, others_[i], callback, user);
    if (!flashPix_.empty())
        ReportFlashPix(callback, user);
    // Comes last, when the answers for all groups are in. It points to a local, so the receiver
    // has to copy the value during the call.
    callback(kItemHasTags, sizeof anyTag, &anyTag, user);
}

// The file is the receiver's from here on.
void JpegMetadata::ReportFlashPix(InfoItemCallback callback, void* user) const {
    char16_t folder[MAX_PATH], path[MAX_PATH];
    // With 0 as its number GetTempFileNameW creates the file to reserve the name, which is why a
    // failed write has to delete it.
    if (!GetTempPathW(MAX_PATH, folder) || !GetTempFileNameW(folder, u"~zl", 0, path))
        return;
    FileStream stream(zelIOCreateStdStream(path, kStreamCreate));
    const auto size = static_cast<uint32_t>(flashPix_.size());
    const bool good = stream && stream->write(stream.get(), flashPix_.data(), size) == size;
    // Our hold on the file has to end before the path is deleted or handed over.
    stream.reset();
    if (!good) {
        DeleteFileW(path);
        return;
    }
    callback(kItemFlashPixFile, static_cast<int32_t>(zelStrSize(path)), path, user);
    const int32_t reported = 1;
    callback(kItemFlashPixReported, sizeof reported, &reported, user);
}

void JpegMetadata::ReportThumbnail(InfoItemCallback callback, void* user) {
    if (!thumbnail || !thumbnail->Decode())
        return;
    if (const HANDLE block = MakeThumbnailBlock(*thumbnail))
        callback(kItemThumbnail, sizeof block, &block, user);
}

// ---- Writing

bool JpegMetadata::Take(int32_t id, const void* data, int32_t size) {
    // Tag items are passed on before the test for null and negative sizes, which covers only the
    // items below.
    if (IsTagItem(id))
        return TakeTag(exif, id, data, size);
    if (!data || size < 0)
        return false;
    const std::span<const uint8_t> bytes(static_cast<const uint8_t*>(data), size);
    switch (id) {
    case kItemColorProfile:
        // A profile shorter than its head says leaves colorProfile empty, yet the item counts as
        // taken. An item without bytes thus removes the profile.
        colorProfile.assign(bytes.begin(), bytes.begin() + ProfileSize(bytes));
        return true;
    case kItemXmp:
        xmp_.assign(bytes.begin(), bytes.end());
        return true;
    case kItemFlashPixFile: {
        // The path comes as UTF-16 bytes and ends at its first zero or, without one, with the
        // data: 12 bytes with a zero at index 4 give 4 characters. An odd last byte falls away.
        flashPixFile_.resize(bytes.size() / 2);
        std::memcpy(flashPixFile_.data(), bytes.data(), flashPixFile_.size() * 2);
        flashPixFile_.resize(std::min(flashPixFile_.find(u'\0'), flashPixFile_.size()));
        return true;
    }
    case kItemThumbnail:
        // Copies of pictures carry a short 0 in its place.
        thumbnail = bytes.size() < sizeof(HANDLE) ? std::nullopt : CopyThumbnailBlock(LoadAs<HANDLE>(data));
        return true;
    default:
        if (id < kItemSegmentChain || id > kItemSegmentChainLast)
            return false;
        // Replaces the slot's whole list.
        others_[id - kItemSegmentChain] = SegmentsOfItem(bytes);
        return true;
    }
}

std::vector<uint8_t> JpegMetadata::ExifSegment() const {
    // A copy, so that neither the merged leftovers nor a dropped maker note change exif.
    ExifGroups all = exif;
    // Brings back the tags that ReadApp1 set aside. A thumbnail read along with them is thrown
    // away, as the member is the one to write.
    for (const Segment& segment : others_[1]) {
        ExifGroups leftovers;
        std::optional<Thumbnail> none;
        if (IsExifSegment(segment.payload))
            ReadExif(ExifOf(segment.payload), KeepAllTags, leftovers, none);
        AddLeftovers(leftovers, all);
    }
    const Thumbnail* small = thumbnail ? &*thumbnail : nullptr;
    std::vector<uint8_t> payload = BuildExif(all, small);
    // BuildExif was given a copy above, so the groups are still whole for a second try.
    if (payload.empty() && all[kGroupExif]) {
        // More than a segment holds: better without the maker's private part than without any.
        all[kGroupExif]->erase(kTagMakerNote);
        payload = BuildExif(std::move(all), small);
    }
    return payload;
}

void JpegMetadata::WriteSegments(SegmentWriter write, void* to) const {
    if (const std::vector<uint8_t> payload = ExifSegment(); !payload.empty())
        write(kApp0 + 1, payload, to);
    WriteXmp(write, to);
    for (const std::vector<Segment>& segments : others_) {
        for (const auto& [marker, payload] : segments) {
            // ExifSegment has merged the EXIF segments kept here, and writing them again would
            // give the file a second one.
            if ((marker != kApp0 + 1 || !IsExifSegment(payload)) && !SpeaksOfFurtherPictures(marker, payload))
                write(marker, payload, to);
        }
    }
    WriteFlashPix(write, to);

    // Rounds up: 100000 bytes make 2 chunks of 65519 and 34481, an empty profile none. Number and
    // count have one byte each, so a profile of more than 255 chunks isn't written at all.
    const size_t chunks = (colorProfile.size() + kLongestProfileChunk - 1) / kLongestProfileChunk;
    for (size_t i = 0; i < chunks && chunks <= 255; i++) {
        const size_t at = i * kLongestProfileChunk;
        ByteRecord chunk;
        chunk.Bytes(BytesOf(kProfileName)).U8(static_cast<uint32_t>(i + 1)).U8(static_cast<uint32_t>(chunks));
        chunk.Bytes(
            std::span(colorProfile).subspan(at, std::min(kLongestProfileChunk, colorProfile.size() - at)));
        write(kApp0 + 2, chunk.Get(), to);
    }
    if (const std::vector<uint8_t> meta = BuildMeta(exif); !meta.empty())
        write(kApp0 + 3, meta, to);
}

void JpegMetadata::WriteXmp(SegmentWriter write, void* to) const {
    constexpr size_t kLongestXmp = kLongestSegment - kXmpName.size();
    // Only a packet too long for one segment is split. When that fails, or there is no text, no
    // XMP is written.
    const auto split = xmp_.size() > kLongestXmp ? SplitLongXmp(xmp_, kLongestXmp) : SplitXmp{xmp_, {}};
    if (!split || split->first.empty())
        return;
    write(kApp0 + 1, ByteRecord().Bytes(BytesOf(kXmpName)).Bytes(split->first).Get(), to);
    for (const std::vector<uint8_t>& extension : split->extensions)
        write(kApp0 + 1, extension, to);
}

void JpegMetadata::WriteFlashPix(SegmentWriter write, void* to) const {
    const FileStream stream(
        flashPixFile_.empty() ? nullptr : zelIOCreateStdStream(flashPixFile_.c_str(), kStreamReadOnly));
    if (!stream)
        return;
    std::vector<uint8_t> part(kFlashPixPart);
    size_t head = kFirstFlashPixHead;
    // 130000 bytes give payloads of 60041, 60013 and 10013. The zeros fill each head to the length
    // that ReadApp2 skips.
    while (const uint32_t count = stream->read(stream.get(), part.data(), kFlashPixPart)) {
        ByteRecord segment;
        segment.Bytes(BytesOf(kFlashPixName)).Zeros(head - kFlashPixName.size());
        write(kApp0 + 2, segment.Bytes(std::span(part).first(count)).Get(), to);
        head = kFlashPixHead;
    }
}

// ---- Thumbnail blocks

HANDLE MakeThumbnailBlock(const Thumbnail& thumbnail) {
    // Head and pixels share one block, with no padding between rows.
    HeapBlock block(sizeof(ThumbnailBitmap) + thumbnail.pixels.size());
    auto* head = block ? block.As<ThumbnailBitmap>() : nullptr;
    if (!head)
        return nullptr;
    *head = {kColorRgb, 24, thumbnail.width, thumbnail.height, thumbnail.width * 3, head + 1};
    std::copy(thumbnail.pixels.begin(), thumbnail.pixels.end(), reinterpret_cast<uint8_t*>(head + 1));
    const HANDLE handle = block.Release();
    zelHeapUnlock(nullptr, handle, 1);
    return handle;
}

std::optional<Thumbnail> CopyThumbnailBlock(HANDLE handle) {
    const HeapLock lock(nullptr, handle);
    const size_t size = lock ? zelHeapSize(nullptr, handle) : 0;
    if (size < sizeof(ThumbnailBitmap))
        return std::nullopt;
    const auto* head = lock.As<ThumbnailBitmap>();
    // The product needs 64 bits, and dividing the room behind the head by 3 avoids another that
    // could overflow. 160 x 120 is 19200 pixels, so 57600 bytes have to follow the head.
    const int64_t pixels = int64_t{head->width} * head->height;
    if (head->width <= 0 || head->height <= 0 || pixels > static_cast<int64_t>(size - sizeof *head) / 3)
        return std::nullopt;
    const auto* from = reinterpret_cast<const uint8_t*>(head + 1);
    return Thumbnail{head->width, head->height, {from, from + pixels * 3}, {}};
}
