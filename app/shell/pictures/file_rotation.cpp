#include "app/shell/pictures/file_rotation.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/pictures/turning.h"
#include "codec/rewriting.h"
#include "platform/kernel/files.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/system/text.h"
#include "viewpane/viewpane.h"

#include <memory>
#include <optional>

namespace {

constexpr uint32_t kMainDirectory = 80011; // of the EXIF data, as the lossless transforms name it
constexpr uint32_t kOrientationTag = 0x112;
constexpr int32_t kFitsExactly = 1;

// A new, empty file in a folder, which goes again with its owner.
class ScratchFile {
public:
    explicit ScratchFile(std::u16string_view folder) {
        if (!GetTempFileNameW(std::u16string(folder).c_str(), u"tmp", 0, path_))
            path_[0] = 0;
        else
            NoteUnfinishedFile(ToHostPath(path_));
    }
    ScratchFile(const ScratchFile&) = delete;
    ~ScratchFile() {
        if (*this)
            DeleteFileW(path_);
    }
    explicit operator bool() const { return path_[0] != 0; }
    const char16_t* Path() const { return path_; }

private:
    char16_t path_[MAX_PATH] = {};
};

int32_t FormatForRotating(std::u16string_view path) {
    const std::u16string extension = AsciiToLower(FindExtension(path));
    if (extension == u".gif")
        return kFormatGif;
    if (extension == u".lmd")
        return kFormatLmd;
    const int32_t format = GetFormatIdForPath(path);
    return format == kFormatJpeg || format == kFormatTiff ? format : kNoImageFormat;
}

// Such a file would lose half of its bits.
bool HasWideSamples(const std::u16string& path) {
    ImageInfo info{};
    info.size = sizeof info;
    if (zelGetImageInfo(nullptr, path.c_str(), &info) != 0)
        return false;
    return info.colorModel == kColorRgb ? info.bits > kPixel32
                                        : info.bits > 8 && info.colorModel != kColorCmyk;
}

// None when the file is no JPEG, or one that would lose an edge.
std::optional<RotateFault> TurnWithoutLoss(const std::u16string& path, const PixelTurn& turn) {
    const std::unique_ptr<LLJpegHandle, void (*)(LLJpegHandle*)> jpeg(LLImportJpeg(path.c_str()),
                                                                      LLCloseJpeg);
    if (LLJpegCanTrans(jpeg.get(), turn.AsJpegTransform()) != kFitsExactly)
        return std::nullopt;
    if (turn.IsNothing()) { // it was only the tag that turned it
        constexpr uint16_t kUpright = 1;
        LLJpegSetExifInfo(jpeg.get(), kMainDirectory, kOrientationTag, kTagShort, &kUpright, 1);
    }
    const ScratchFile turned(FolderOfPath(path));
    const bool isDone =
        turned && LLTransJpeg(jpeg.get(), turn.AsJpegTransform(), turned.Path()) &&
        MoveFileExW(turned.Path(), path.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH);
    return isDone ? RotateFault::None : RotateFault::NotSaved;
}

RotateFault TurnAndSave(const std::u16string& path, const PixelTurn& turn, int32_t format) {
    const ObjectRef picture = LoadStoredPicture(path, nullptr, format != kFormatLmd);
    if (!picture || !TurnPicture(picture, turn))
        return RotateFault::Unreadable;
    MarkUpright(picture);
    return SaveImageToPath(picture, path, format) == 0 ? RotateFault::None : RotateFault::NotSaved;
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
    default:
        return kStringRotateFolderNotWritable;
    }
}

} // namespace

bool IsFolderWritable(std::u16string_view folder) {
    return !folder.empty() && ScratchFile(folder);
}

RotateFault RotatePictureFile(std::u16string_view file, int32_t angle) {
    const std::u16string path(file);
    if (!IsFolderWritable(FolderOfPath(path)))
        return RotateFault::FolderNotWritable;
    const DWORD attributes = GetFileAttributesW(path.c_str());
    if (attributes == INVALID_FILE_ATTRIBUTES)
        return RotateFault::Missing;
    if (attributes & (FILE_ATTRIBUTE_READONLY | FILE_ATTRIBUTE_HIDDEN))
        return RotateFault::ReadOnly;
    const int32_t format = FormatForRotating(path);
    if (format == kNoImageFormat || HasWideSamples(path))
        return RotateFault::Unsupported;
    const ObjectRef info = LoadPictureInfoFromPath(path);
    if (!info)
        return RotateFault::Unreadable;

    const PixelTurn turn =
        PixelTurn::OfDocument(Send(info, kPictureGetHandle)).Then(PixelTurn::OfAngle(angle));
    const auto lossless = format == kFormatJpeg ? TurnWithoutLoss(path, turn) : std::nullopt;
    if (lossless == RotateFault::None)
        return RotateFault::None;
    const RewriteLoss loss = zelGetRewriteLoss(path.c_str());
    if (loss == kRewriteHidesDamage)
        return RotateFault::Unreadable;
    if (lossless)
        return *lossless;
    return loss == kRewriteLosesContent ? RotateFault::Unsupported : TurnAndSave(path, turn, format);
}

void ShowRotateError(std::u16string_view path, RotateFault fault) {
    ShowMessageActivated(WFormat(GetSkinString(kStringRotateFailed), {FileNameOfPath(path)}) + u"\n\n" +
                             GetSkinString(ReasonOf(fault)),
                         kIconError);
}
