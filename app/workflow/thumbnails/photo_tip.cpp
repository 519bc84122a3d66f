/*
 * Puts together the tip of a thumbnail line by line, with the name first, then the camera's data
 * or else a date, and the size at the end; Line leaves out what has no value.
 */
#include "app/workflow/thumbnails/photo_tip.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/strings.h"
#include "app/shell/base/texts.h"

namespace {

constexpr double kShortestFocalLength = 0.1;

// None for what the file doesn't tell.
std::u16string Line(StringId label, const std::u16string& value) {
    return value.empty() ? u"" : GetSkinString(label) + value + u'\n';
}

std::u16string CameraLines(const PhotoInfo& info) {
    // Rounded to tenths in whole numbers: 35.26 becomes 353 and is shown as 35.3. A negative
    // length means that none is known and gives no line.
    const auto tenths = static_cast<int64_t>(info.focalLength * 10 + 0.5);
    const std::u16string focalLength =
        info.focalLength < 0
            ? u""
            : WFormat(u" %d.%d %s", {tenths / 10, tenths % 10, GetSkinString(kStringMillimeters)});
    const std::u16string exposure =
        info.exposure.empty() ? u"" : info.exposure + u' ' + GetSkinString(kStringSeconds);
    const std::u16string whiteBalance =
        info.whiteBalance == WhiteBalance::Unknown
            ? u""
            : GetSkinString(info.whiteBalance == WhiteBalance::Automatic ? kStringAutomatic : kStringManual);
    return Line(kStringTipMaker, info.make) + Line(kStringTipCamera, info.model) +
           Line(kStringTipIso, info.iso) + Line(kStringTipExposure, exposure) +
           Line(kStringTipAperture, info.aperture) + Line(kStringTipFocalLength, focalLength) +
           Line(kStringTipWhiteBalance, whiteBalance) + Line(kStringTipTaken, info.captureDate);
}

} // namespace

std::u16string PhotoTip(const PictureEntry& entry) {
    const PhotoInfo& info = entry.info;
    // One of these is enough for the camera's lines. A capture time alone is not, but it still
    // goes before the file's own time in the date line.
    const bool knowsCamera = !(info.make + info.model + info.iso + info.exposure + info.aperture).empty() ||
                             info.whiteBalance != WhiteBalance::Unknown ||
                             info.focalLength >= kShortestFocalLength;
    const int64_t time = info.captureTime != 0 ? info.captureTime : entry.fileTime;
    return Line(kStringTipName, FileNameOfPath(entry.path)) +
           (knowsCamera ? CameraLines(info) : Line(kStringTipFileDate, DateText(time))) +
           WFormat(GetSkinString(kStringTipSize), {WFormat(u"%d X %d", {info.width, info.height})});
}
