/*
 * Turns picture files on disk by writing a turned copy beside the original and moving it into its
 * place. A JPEG is transformed without decoding; other formats are loaded, turned, given new tags
 * and saved in their own format. RotatePictureFile repeats TryToRotate while another program keeps
 * writing to the file. The checks go from the folder to the file's attributes, its name and its
 * content, and each failure has its own fault. ShowRotateErrors then gathers the refusals by fault
 * into messages.
 */
#include "app/shell/pictures/file_rotation.h"

#include "app/decoding/turning.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/pictures/photo_info.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "codec/rewriting.h"
#include "platform/kernel/files.h"
#include "platform/kernel/last_writing.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/system/text.h"
#include "viewpane/viewpane.h"

#include <algorithm>
#include <fcntl.h>
#include <memory>
#include <span>
#include <sys/stat.h>
#include <utility>

namespace {

constexpr uint32_t kMainDirectory = 80011; // of the EXIF data, as the lossless transforms name it
constexpr uint32_t kOrientationTag = 0x112;
constexpr int32_t kItemPixelWidth = kItemTagsExif + 29, kItemPixelHeight = kItemTagsExif + 30;

// A new, empty file in a folder, which goes again with its owner.
class ScratchFile {
public:
    explicit ScratchFile(std::u16string_view folder) {
        // An empty path marks a failure, and the object is false then. Callers take that for a
        // file that can't be saved.
        if (!GetTempFileNameW(std::u16string(folder).c_str(), u"tmp", 0, path_))
            path_[0] = 0;
        else
            NoteUnfinishedFile(ToHostPath(path_));
    }
    // A copy would delete the same file a second time.
    ScratchFile(const ScratchFile&) = delete;
    ~ScratchFile() {
        if (*this)
            DeleteFileW(path_);
    }
    explicit operator bool() const { return path_[0] != 0; }
    const char16_t* Path() const { return path_; }
    // Nothing of it is left to delete then, so that a disk that falls silent now holds nobody up.
    bool TakePlaceOf(const std::u16string& target) {
        // When the move fails, the path stays, and the destructor deletes the file.
        const bool isDone =
            MoveFileExW(path_, target.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH);
        if (isDone)
            path_[0] = 0;
        return isDone;
    }

private:
    char16_t path_[MAX_PATH] = {};
};

bool TakesFiles(const std::u16string& folder) {
    // The temporary is made and deleted within this line; only whether that worked is left.
    return bool(ScratchFile(folder));
}

// Goes by the name alone, without opening the file. InfoForRotating looks at the content
// afterwards.
bool IsForRotating(std::u16string_view path) {
    const std::u16string extension = AsciiToLower(FindExtension(path));
    const int32_t format = GetFormatIdForPath(path);
    return extension == u".gif" || extension == u".lmd" || format == kFormatJpeg || format == kFormatTiff;
}

// What the file is, whatever its name says. Those with wide samples would lose half of their bits.
std::optional<ImageInfo> InfoForRotating(const std::u16string& path) {
    ImageInfo info{};
    info.size = sizeof info;
    if (!IsForRotating(path) || zelGetImageInfo(nullptr, path.c_str(), &info) != 0)
        return {};
    // Grey with 16 bits is refused, for example, while CMYK passes at any depth, since its bits
    // are counted for all channels together.
    const bool hasWideSamples =
        info.colorModel == kColorRgb ? info.bits > kPixel32 : info.bits > 8 && info.colorModel != kColorCmyk;
    constexpr int32_t kFormats[] = {kFormatJpeg, kFormatTiff, kFormatGif, kFormatLmd};
    return !hasWideSamples && std::ranges::count(kFormats, info.format) ? std::optional(info) : std::nullopt;
}

// Packed as it was, or else without a loss: pixels that were JPEG data would suffer with each turn.
TiffSaveOptions PackingOf(const ImageInfo& tiff) {
    constexpr int32_t kNotPacked = 0, kFax3 = 2, kFax4 = 3, kDeflate = 5, kLzw = 6;
    constexpr int32_t kPackings[] = {kDeflate, kNotPacked, kFax4, kFax3, kFax4, kLzw}; // by the file's number
    // A negative number becomes a very large one here and so falls outside the table. Number 5
    // gives LZW and 1 stays unpacked, while 7, which is JPEG in a TIFF, lies past the end and gets
    // Deflate.
    const auto number = static_cast<uint32_t>(tiff.compression);
    return {0, number < std::size(kPackings) ? kPackings[number] : kDeflate, 0};
}

RotateFault TurnJpeg(const std::u16string& path, const PixelTurn& turn, const ScratchFile& turned) {
    std::unique_ptr<LLJpegHandle, void (*)(LLJpegHandle*)> jpeg(LLImportJpeg(path.c_str()), LLCloseJpeg);
    // The turn asked for cancels the one that the tag described, so the pixels already lie right
    // and only the tag has to say so.
    if (turn.IsNothing()) { // it was only the tag that turned it
        constexpr uint16_t kUpright = 1;
        LLJpegSetExifInfo(jpeg.get(), kMainDirectory, kOrientationTag, kTagShort, &kUpright, 1);
    }
    // Without a scratch file the result is 0, which counts as not saved. Negative results mean
    // that the file can't be transformed, and 1 is success.
    const int32_t result = turned ? LLTransWholeJpeg(jpeg.get(), turn.AsJpegTransform(), turned.Path()) : 0;
    return result < 0 ? RotateFault::Unsupported : result == 1 ? RotateFault::None : RotateFault::NotSaved;
}

// Turning would make a plain picture of it.
bool HasTextLayer(ZelObject picture) {
    // Layers count from 1, and the first null one ends the loop.
    for (int32_t i = 1; const ZelObject layer = Send(picture, kPictureGetLayer, i); ++i)
        if (Send(layer, kLayerGetContentKind) == kContentText)
            return true;
    return false;
}

// The tags say how the new pixels lie, and so does all that the file's writer takes from them.
void DescribeTurned(ZelObject picture, const PixelTurn& turn) {
    // The pixels are upright now. With the old orientation left in, a viewer would turn them a
    // second time.
    constexpr uint16_t kUpright = 1;
    PicturePropertyRecord record{kItemOrientation, const_cast<uint16_t*>(&kUpright), sizeof kUpright};
    Send(picture, kPictureSetMetadata, 0, &record);
    // Read after the turn, so width and height have already changed places where they had to.
    SIZE size = PictureSize(picture);
    for (auto [id, length] : {std::pair{kItemPixelWidth, &size.cx}, {kItemPixelHeight, &size.cy}}) {
        record = {id, nullptr, 0};
        // Asked without a buffer, this tells whether the tag is there. A file that had none
        // doesn't get one.
        if (Send(picture, kPictureGetProperty, 0, &record) <= 0)
            continue;
        record = {id, length, sizeof *length};
        Send(picture, kPictureSetMetadata, 0, &record);
    }
    // Both are read before either is set, as they change places: 204 across and 98 down become 98
    // and 204 when the picture is laid on its side.
    const int32_t across = Send(picture, kPictureGetResolutionX),
                  down = Send(picture, kPictureGetResolutionY);
    if (turn.liesOnSide && across != down) { // as in faxes
        Send(picture, kPictureSetResolutionX, down);
        Send(picture, kPictureSetResolutionY, across);
    }
    record = {kItemXmp, nullptr, 0};
    // The first call only asks for the length, and a negative answer counts as no XMP. The second
    // fills the text.
    std::string xmp(std::max<intptr_t>(Send(picture, kPictureGetProperty, 0, &record), 0), '\0');
    if (xmp.empty())
        return;
    record = {kItemXmp, xmp.data(), static_cast<int32_t>(xmp.size())};
    Send(picture, kPictureGetProperty, 0, &record);
    xmp = TurnXmp(std::move(xmp), turn.AsJpegTransform());
    // Described anew, because the turned text may have another length and another place in memory.
    record = {kItemXmp, xmp.data(), static_cast<int32_t>(xmp.size())};
    Send(picture, kPictureSetProperty, 0, &record);
}

RotateFault TurnAndSave(const std::u16string& path, const PixelTurn& turn, const ImageInfo& info,
                        const ScratchFile& turned) {
    const ObjectRef picture = LoadStoredPicture(path, nullptr, info.format != kFormatLmd);
    // Asked before TurnPicture, which would already have lost the layer as such.
    if (picture && HasTextLayer(picture))
        return RotateFault::Unsupported;
    if (!picture || !TurnPicture(picture, turn))
        return RotateFault::Unreadable;
    DescribeTurned(picture, turn);
    const TiffSaveOptions packing = PackingOf(info);
    // Only TIFF gets options; the others are saved with null.
    const void* const options = info.format == kFormatTiff ? &packing : nullptr;
    return turned && SaveImageToPath(picture, turned.Path(), info.format, options) == 0
               ? RotateFault::None
               : RotateFault::NotSaved;
}

// A photo that doesn't tell when it was taken belongs to its series by the time of its file. That moves on by
// two seconds only, the least on a memory card, by which other programs notice that the file has changed.
void KeepDate(const PhotoInfo& photo, const ScratchFile& turned) {
    // The time of last access is left as it is. A file time of 1000 becomes 1002, and this is set
    // on the scratch file, so that the original takes it over with the move.
    const timespec times[] = {{0, UTIME_OMIT}, {photo.captureTime + 2, 0}};
    if (photo.captureDate.empty() && photo.captureTime != 0)
        utimensat(AT_FDCWD, ToHostPath(turned.Path()).c_str(), times, 0);
}

StringId ReasonOf(RotateFault fault) {
    switch (fault) {
    case RotateFault::Missing:
        return kStringRotateFileGone;
    case RotateFault::ReadOnly:
        return kStringRotateReadOnly;
    case RotateFault::Unsupported:
        return kStringRotateWrongKind;
    case RotateFault::Unreadable:
        return kStringUnreadablePicture;
    case RotateFault::DiskIsSilent:
        return kStringDiskIsSilent;
    // A folder that takes no files and a picture that couldn't be saved share this message.
    default:
        return kStringRotateFolderNotWritable;
    }
}

} // namespace

std::optional<bool> IsFolderWritable(std::u16string_view folder, const Patience& patience) {
    const std::u16string path(folder);
    // An empty path is answered with false without asking the disk.
    return path.empty() ? false : RunErrand(path, patience, TakesFiles, path);
}

// Nothing when another program has written to the file meanwhile, which would be lost.
static std::optional<RotateFault> TryToRotate(const std::u16string& path, int32_t angle, bool isLastTry) {
    // Taken before anything is read, so that a write at any moment after this shows in the
    // comparison at the end.
    const LastWriting before(path, isLastTry);
    if (!TakesFiles(FolderOfPath(path)))
        return RotateFault::FolderNotWritable;
    const DWORD attributes = GetFileAttributesW(path.c_str());
    if (attributes == INVALID_FILE_ATTRIBUTES)
        return RotateFault::Missing;
    // Hidden files are refused under the same fault as those that are read-only.
    if (attributes & (FILE_ATTRIBUTE_READONLY | FILE_ATTRIBUTE_HIDDEN))
        return RotateFault::ReadOnly;
    if (!IsForRotating(path))
        return RotateFault::Unsupported;
    const ObjectRef info = LoadPictureInfoFromPath(path);
    if (!info)
        return RotateFault::Unreadable;
    const std::optional<ImageInfo> file = InfoForRotating(path);
    if (!file)
        return RotateFault::Unsupported;

    // First the turn that the file's own orientation asks for, then the user's, since the angle
    // counts from how the picture is seen.
    const PixelTurn turn =
        PixelTurn::OfDocument(Send(info, kPictureGetHandle)).Then(PixelTurn::OfAngle(angle));
    // In the same folder, so that the last move stays on one disk and needs no copying.
    ScratchFile turned(FolderOfPath(path));
    // Formats other than JPEG start out as unsupported, which leads them into the branch below.
    RotateFault fault = file->format == kFormatJpeg ? TurnJpeg(path, turn, turned) : RotateFault::Unsupported;
    if (fault != RotateFault::None) {
        // A damaged file is refused, since saving it anew would hide the damage. A JPEG that
        // couldn't be transformed keeps its fault and is never decoded and packed again; the
        // others are saved anew unless that would lose content.
        const RewriteLoss loss = zelGetRewriteLoss(path.c_str());
        if (loss == kRewriteHidesDamage)
            return RotateFault::Unreadable;
        if (file->format != kFormatJpeg && loss != kRewriteLosesContent)
            fault = TurnAndSave(path, turn, *file, turned);
    }
    if (fault != RotateFault::None)
        return fault;
    KeepDate(ReadPhotoInfo(info, path), turned);
    // The last look before the original is replaced. Returning here deletes the scratch file and
    // leaves the other program's version alone.
    if (LastWriting(path).IsAfter(before))
        return std::nullopt;
    return turned.TakePlaceOf(path) ? RotateFault::None : RotateFault::NotSaved;
}

RotateFault RotatePictureFile(const std::u16string& path, int32_t angle) {
    constexpr int kTries = 5;
    std::optional<RotateFault> fault;
    // Only an empty result leads to another try; a fault ends the loop at once. Five interrupted
    // tries count as not saved.
    for (int i = 1; i <= kTries && !fault; i++)
        fault = TryToRotate(path, angle, i == kTries);
    return fault.value_or(RotateFault::NotSaved);
}

void ShowRotateErrors(std::vector<RotateRefusal> refusals) {
    while (!refusals.empty()) {
        // Copied, because the partition moves the elements about.
        const RotateFault fault = refusals.front().fault;
        // Those with the first one's fault come to the front in their old order, and others is the
        // rest. Faults of A, B, A give two messages, the first with two files. Each round removes
        // at least one refusal, so the loop ends.
        const auto others = std::ranges::stable_partition(
            refusals, [&](const RotateRefusal& refusal) { return refusal.fault == fault; });
        std::vector<std::u16string> paths;
        std::transform(refusals.begin(), others.begin(), std::back_inserter(paths),
                       std::mem_fn(&RotateRefusal::path));
        ShowMessageActivated(WFormat(GetSkinString(kStringRotateFailed), {NamesOfFiles(paths)}) + u"\n\n" +
                                 GetSkinString(ReasonOf(fault)),
                             kIconError);
        refusals.erase(refusals.begin(), others.begin());
    }
}
