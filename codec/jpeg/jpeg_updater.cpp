// Gives a JPEG file new EXIF data and leaves the picture alone. Data that fits takes the place of the old;
// otherwise a file on disk is written anew beside the old one and replaces it, and of any other stream the
// rest is moved back.
#include "codec/bytes.h"
#include "codec/format_plug.h"
#include "codec/io/streams.h"
#include "codec/jpeg/further_pictures.h"
#include "codec/jpeg/jpeg_format.h"
#include "codec/jpeg/jpeg_metadata.h"
#include "codec/metadata/exif_leftovers.h"
#include "platform/kernel/last_writing.h"

namespace {

constexpr size_t kPart = 1 << 20;

class JpegUpdater : public Format {
public:
    using Format::Format;

    void OpenForUpdate(bool isLastTry = false);
    bool AddImageInfo(int32_t id, const void* data, int32_t size) { return metadata_.Take(id, data, size); }
    void StartWriteImage();
    // A caller that doesn't ask for the result may just close the picture.
    void Finish() {
        if (!isStarted_ && AnyTag())
            StartWriteImage();
    }

private:
    bool AnyTag() const {
        return std::any_of(metadata_.exif.begin(), metadata_.exif.end(),
                           [](const auto& group) { return group && !group->empty(); });
    }
    bool IsStale() const { return opened_ && LastWriting(FileNameOf(stream)).IsAfter(*opened_); }
    // These two are false when another program has written to the file meanwhile, which would be lost.
    bool Write();
    bool ReplaceFile(const std::vector<uint8_t>& segment);
    void KeepOldParts();
    void MoveRest(size_t growth);

    JpegMetadata metadata_;
    // The old segment from its marker on; empty and behind the first marker of the file when there is none.
    int64_t segmentAt_ = 0, segmentEnd_ = 0;
    bool isStarted_ = false;
    std::optional<LastWriting> opened_; // a file on disk, for writing
    bool mayReplace_ = false;           // that file: not when somebody has protected it meanwhile
};

void JpegUpdater::OpenForUpdate(bool isLastTry) {
    if (IsFileStream(stream) && IsForWriting(stream)) {
        opened_.emplace(FileNameOf(stream), isLastTry);
        // Another program may have replaced the file since the caller opened it. If it's gone, it stays open.
        mayReplace_ = ReopenFileStream(stream);
        if (!mayReplace_) {
            const FileOfName there = FindFileOfName(stream);
            if (there == FileOfName::Another)
                throw CodedError(kErrorWrite);
            mayReplace_ = there == FileOfName::None;
        }
    }
    const FileRange segment = FindSegment(stream, kApp0 + 1, "Exif");
    segmentAt_ = segment.begin;
    segmentEnd_ = segment.end;
}

// The picture stays as it is, and so do its thumbnail and all that no item names.
void JpegUpdater::KeepOldParts() {
    constexpr int64_t kHead = 4; // marker and length
    if (!AnyTag() || segmentEnd_ - segmentAt_ <= kHead)
        return;
    const auto size = static_cast<size_t>(segmentEnd_ - segmentAt_ - kHead);
    const std::vector<uint8_t> segment = StreamReader(stream, segmentAt_ + kHead).ReadBytes(size);
    if (!IsExifSegment(segment))
        return;
    ExifGroups old, reported;
    std::optional<Thumbnail> thumbnail;
    ReadExif(ExifOf(segment), KeepKnownTags, reported, thumbnail);
    ReadExif(ExifOf(segment), KeepAllTags, old, thumbnail);
    AddLeftovers(FindLeftovers(old, reported), metadata_.exif);
    const bool sameThumbnail =
        thumbnail &&
        (!metadata_.thumbnail || (thumbnail->Decode() && metadata_.thumbnail->pixels == thumbnail->pixels));
    if (sameThumbnail)
        metadata_.thumbnail = std::move(thumbnail);
}

void JpegUpdater::StartWriteImage() {
    isStarted_ = true;
    constexpr int kTries = 5;
    const JpegMetadata given = metadata_;
    for (int i = 1; !Write(); i++) {
        if (i == kTries || !ReopenFileStream(stream))
            throw CodedError(kErrorWrite);
        metadata_ = given;
        OpenForUpdate(i + 1 == kTries);
    }
}

bool JpegUpdater::Write() {
    if (IsStale())
        return false;
    if (segmentAt_ == 0)
        throw CodedError(kErrorUnsupported);
    KeepOldParts();
    const std::vector<uint8_t> payload =
        BuildExif(metadata_.exif, metadata_.thumbnail ? &*metadata_.thumbnail : nullptr);
    if (payload.empty()) {
        if (AnyTag())
            throw CodedError(kErrorUnsupported); // larger than a segment
        return true;
    }
    ByteRecord segment;
    segment.U8(0xFF)
        .U8(kApp0 + 1)
        .U16(__builtin_bswap16(static_cast<uint16_t>(payload.size() + 2)))
        .Bytes(payload);
    const auto room = static_cast<size_t>(segmentEnd_ - segmentAt_);
    if (segment.Size() <= room) {
        // The old length stays, and nothing of the old data.
        const std::vector<uint8_t> padded = ByteRecord().Bytes(payload).Zeros(room - segment.Size()).Get();
        stream->seek(stream, segmentEnd_ - static_cast<int64_t>(padded.size()), 0);
        WriteToStream(stream, padded);
        return true;
    }
    if (IsFileStream(stream)) {
        if (!ReplaceFile(segment.Get()))
            return false;
    } else {
        MoveRest(segment.Size() - room);
        stream->seek(stream, segmentAt_, 0);
        WriteToStream(stream, segment.Get());
    }
    GrowSegment(stream, segmentAt_, static_cast<uint32_t>(segment.Size() - room));
    return true;
}

bool JpegUpdater::ReplaceFile(const std::vector<uint8_t>& segment) {
    if (!mayReplace_)
        throw CodedError(kErrorWrite);
    NewFile file(FileNameOf(stream).c_str());
    if (!file.Stream())
        throw CodedError(kErrorWrite);
    CopyBytes(stream, 0, segmentAt_, file.Stream());
    WriteToStream(file.Stream(), segment);
    CopyBytes(stream, segmentEnd_, stream->seek(stream, 0, 2), file.Stream());
    const bool isInPlace = file.PutInPlace(*opened_);
    if (!isInPlace && IsStale())
        return false;
    if (!isInPlace || !ReopenFileStream(stream))
        throw CodedError(kErrorWrite);
    return true;
}

// Makes room behind the old segment. The first write lengthens the file, so that a full disk shows while the
// picture is still whole.
void JpegUpdater::MoveRest(size_t growth) {
    int64_t end = stream->seek(stream, 0, 2);
    WriteToStream(stream, std::vector<uint8_t>(growth));
    std::vector<uint8_t> part(kPart);
    while (end > segmentEnd_) {
        const int64_t from = std::max<int64_t>(segmentEnd_, end - static_cast<int64_t>(kPart));
        const auto count = static_cast<size_t>(end - from);
        StreamReader(stream, from, 1).ReadAll(part.data(), count);
        stream->seek(stream, from + static_cast<int64_t>(growth), 0);
        WriteToStream(stream, part.data(), count);
        end = from;
    }
}

} // namespace

PlugInstance* MakeJpegUpdater(ZelIOStream* stream) {
    return MakePlug<JpegUpdater>(stream, kPlugUpdate);
}
