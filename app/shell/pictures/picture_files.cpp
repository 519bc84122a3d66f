/*
 * Loads pictures from files in several depths of detail and saves them with fresh metadata. All
 * loading goes through Load; the public functions differ in its mode and in what follows: turning
 * by the orientation tag, correcting that tag, and converting the colours. Saving goes through
 * SaveImageToPath, which first lets Stamp change the tags of the picture itself and then has it
 * written. The format can be found from the path's ending in kExportFormats. The remaining
 * functions copy or replace single tags, among them the EXIF thumbnail.
 */
#include "app/shell/pictures/picture_files.h"

#include "app/decoding/turning.h"
#include "app/decoding/upright_bitmap.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/settings.h"
#include "app/shell/pictures/fitting.h"
#include "app/shell/pictures/picture_layers.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "platform/system/clock.h"
#include "platform/system/text.h"
#include "viewpane/viewpane.h"

#include <cmath>
#include <cstdio>
#include <vector>

namespace {

constexpr int32_t kItemSoftware = kItemTagsPicture + 19, kItemDateTime = kItemTagsPicture + 20;
constexpr int32_t kItemXResolution = kItemTagsPicture + 14, kItemResolutionUnit = kItemTagsPicture + 17;
constexpr int32_t kFirstGpsItem = kItemTagsGps + 1, kLastGpsItem = kItemTagsGps + 31;
constexpr int32_t kUsualResolution = 300;
constexpr SIZE kLargestExifThumbnail{640, 640};
constexpr char16_t kSoftwareName[] = u"Seamweave";

struct ExportFormat {
    std::u16string_view extension;
    int32_t format;
};

// The position in the table has a meaning, as GetExportExtension takes a row number. That is why
// two endings stand here twice; searching by ending finds the first, which has the same format.
constexpr ExportFormat kExportFormats[] = {
    {u".JPG", kFormatJpeg},    {u".TIF", kFormatTiff},     {u".BMP", kFormatBmp},     {u".TGA", kFormatTga},
    {u".MOV", kNoImageFormat}, {u".HTM", kNoImageFormat},  {u".HTM", kNoImageFormat}, {u".JPEG", kFormatJpeg},
    {u".TIFF", kFormatTiff},   {u".HTML", kNoImageFormat}, {u".HTML", kNoImageFormat}};

ObjectRef Load(std::u16string_view path, ImportMode mode, SIZE box = {}, int32_t* error = nullptr,
               int32_t depths = kImport24) {
    PictureLoadRecord record{};
    record.size = sizeof record;
    record.flags = depths;
    record.mode = mode;
    record.width = box.cx;
    record.height = box.cy;
    record.keepAspect = 1;
    ObjectRef picture = ObjectRef::New(kClassPicture);
    // A path that is too long is refused before the picture is asked to load. The copy made for
    // the call gives the path its final zero.
    const int32_t code = path.size() >= MAX_PATH ? int32_t{kImagingFailed}
                         : !picture
                             ? int32_t{kImagingMemory}
                             : int32_t(Send(picture, kPictureLoad, &record, std::u16string(path).c_str()));
    // Set on success too, so the caller's variable then holds 0.
    if (error)
        *error = code;
    return code == 0 ? picture : ObjectRef();
}

ZelPicture* DocumentOf(ZelObject picture) {
    return Send(picture, kPictureGetHandle);
}

void SetMetadata(ZelObject picture, int32_t id, const void* data, size_t size) {
    PicturePropertyRecord record{id, const_cast<void*>(data), static_cast<int32_t>(size)};
    Send(picture, kPictureSetMetadata, 0, &record);
}

void SetMetadataText(ZelObject picture, int32_t id, const std::u16string& text) {
    // The size is in bytes and includes the final zero: "R98" takes 4 * 2 = 8.
    SetMetadata(picture, id, text.c_str(), (text.size() + 1) * sizeof(char16_t));
}

void DropExifThumbnail(ZelObject picture) {
    HANDLE block = nullptr;
    PicturePropertyRecord record{kItemThumbnail, &block, sizeof block};
    // Reading the property puts the handle of a heap block into `block`, which is freed at the end
    // of this function. Without a thumbnail there is nothing to clear or to free.
    if (Send(picture, kPictureGetProperty, 0, &record) <= 0)
        return;
    record = {kItemThumbnail, nullptr, 0};
    Send(picture, kPictureSetProperty, 0, &record);
    zelHeapFree(nullptr, block);
}

std::u16string NowForExif() {
    SYSTEMTIME now;
    GetLocalTime(&now);
    char text[64];
    // EXIF separates the parts of the date with colons too.
    std::snprintf(text, sizeof text, "%4d:%02d:%02d %02d:%02d:%02d", now.wYear, now.wMonth, now.wDay,
                  now.wHour, now.wMinute, now.wSecond);
    return ToUtf16(text);
}

// Changes the picture, not just the file: after saving, the element itself has the new tags and
// thumbnail. Whatever gets no new thumbnail loses its old one, which might no longer show what the
// picture looks like.
void Stamp(ZelObject picture, int32_t format) {
    if (format == kFormatGif) {
        int32_t bits = kPixel8;
        PicturePropertyRecord record{kSaveBits, &bits, sizeof bits};
        Send(picture, kPictureSetProperty, 0, &record);
    }
    if (format == kFormatJpeg || format == kFormatTiff)
        SetMetadataText(picture, kItemSoftware, kSoftwareName);
    if (format == kFormatJpeg)
        SetMetadataText(picture, kItemDateTime, NowForExif());
    if (format == kFormatJpeg && IsNikonSupported())
        SetExifThumbnail(picture, kLargestExifThumbnail);
    else
        DropExifThumbnail(picture);
}

// What a picture gives as its resolution is the bare number of its tags, where it has those. 0 when the
// number only tells the shape of the pixels.
double UnitsPerInch(ZelObject picture) {
    constexpr uint16_t kNoUnit = 1, kCentimetre = 3;
    uint16_t unit = 0;
    // The unit is only asked for when there is a resolution tag. Otherwise it stays 0, and the
    // factor is 1.
    if (zelGetExifInfo(DocumentOf(picture), kItemXResolution, nullptr, 0) > 0)
        zelGetExifInfo(DocumentOf(picture), kItemResolutionUnit, &unit, sizeof unit);
    // 118 per centimetre becomes 118 * 2.54 = 299.72, which the caller rounds to 300.
    return unit == kNoUnit ? 0 : unit == kCentimetre ? 2.54 : 1;
}

bool TurnUpright(ZelObject picture) {
    const PixelTurn turn = PixelTurn::OfDocument(DocumentOf(picture));
    // True also when there was nothing to turn, so false means that the turning failed.
    return turn.IsNothing() || TurnPicture(picture, turn);
}

// Works in bands so that the buffer stays small for large layers. 1200 rows are done as 0 to 512,
// 512 to 1024 and 1024 to 1200. When a band can't be read, the ones before it stay converted.
void ConvertLayer(ZelObject layer, const ProfileConversion& colors) {
    constexpr int32_t kBandRows = 512;
    RECT rect{};
    Send(layer, kLayerGetRect, 0, &rect);
    const int32_t width = WidthOf(rect), height = HeightOf(rect), stride = RowStride(width);
    std::vector<uint8_t> band(size_t(stride) * std::min(kBandRows, height));
    for (int32_t y = 0; y < height; y += kBandRows) {
        // The rectangle counts from the layer's corner, so only the size of the layer's own
        // rectangle is used, not its place.
        LayerBitsRecord rows{
            kBlockTopDown, band.data(), {0, y, width, std::min(y + kBandRows, height)}, kPixel24, stride};
        if (!Send(layer, kLayerReadBits, 0, &rows))
            return;
        colors.Convert(band.data(), {width, HeightOf(rows.rect)}, stride);
        Send(layer, kLayerWriteBits, 0, &rows);
    }
}

} // namespace

// ---- Loading

ObjectRef LoadStoredPicture(std::u16string_view path, int32_t* error, bool singleImage) {
    // These flags let grey and palette pictures keep their form, where the default asks for 24
    // bits alone.
    return Load(path, singleImage ? kImportFlattened : kImportLayers, {}, error,
                kImportKeepPalette | kImport8 | kImport24);
}

ObjectRef LoadPictureFromPath(std::u16string_view path, int32_t* error, bool singleImage) {
    ObjectRef picture = Load(path, singleImage ? kImportFlattened : kImportLayers, {}, error);
    if (!picture)
        return {};
    // Load has already set `error` to 0, so a failed turn has to overwrite it.
    if (!TurnUpright(picture)) {
        if (error)
            *error = kImagingMemory;
        return {};
    }
    // Has to follow the turning, which reads the same tag. Without it, whoever obeys the tag later
    // would turn the pixels once more.
    MarkUpright(picture);
    ApplyEmbeddedProfile(picture);
    return picture;
}

ObjectRef LoadPictureInfoFromPath(std::u16string_view path) {
    return Load(path, kImportInformation);
}

ObjectRef LoadThumbnailFromPath(std::u16string_view path, SIZE box) {
    ObjectRef picture = Load(path, kImportSized, box);
    // MarkUpright is not called here, so the orientation tag still asks for a turn that has been
    // done. Don't turn the result by its tag again.
    if (!picture || !TurnUpright(picture))
        return {};
    ApplyEmbeddedProfile(picture);
    return picture;
}

void MarkUpright(ZelObject picture) {
    constexpr uint16_t kUpright = 1;
    // Writes the tag only where it asks for a turn, so a picture without one doesn't get it.
    if (!PixelTurn::OfDocument(DocumentOf(picture)).IsNothing())
        SetMetadata(picture, kItemOrientation, &kUpright, sizeof kUpright);
}

void ApplyEmbeddedProfile(ZelObject picture) {
    // The conversion is built from the profile, so this comes before the profile is removed.
    // Layers are numbered from 1, and the loop ends at the first number that gives none. Layers of
    // other depths than 24 bits are left as they are.
    if (const ProfileConversion colors{DocumentOf(picture)}) {
        for (int32_t i = 1; ZelObject layer = Send(picture, kPictureGetLayer, i); ++i)
            if (Send(layer, kLayerGetDepth) == kPixel24)
                ConvertLayer(layer, colors);
        SetMetadata(picture, kItemColorSpace, &kStandardColors, sizeof kStandardColors);
    }
    // Without the profile, this tag could tell of Adobe RGB again.
    if (zelGetExifInfo(DocumentOf(picture), kItemInteropIndex, nullptr, 0) > 0)
        SetMetadataText(picture, kItemInteropIndex, u"R98");
    // Done even when nothing was converted. Once the profile is gone, a second call can't convert
    // the same pixels by it again.
    SetMetadata(picture, kItemColorProfile, nullptr, 0);
}

void GetPictureFileResolution(const std::u16string& path, int32_t* xDpi, int32_t* yDpi,
                              const Patience& patience) {
    // An errand that ends without a result is treated like a file that can't be read.
    const ObjectRef picture = RunErrand(path, patience, LoadPictureInfoFromPath, path).value_or(ObjectRef());
    if (!picture)
        return;
    const double units = UnitsPerInch(picture);
    *xDpi = ToInt(std::round(units * int32_t(Send(picture, kPictureGetResolutionX))));
    *yDpi = ToInt(std::round(units * int32_t(Send(picture, kPictureGetResolutionY))));
    // One missing value discards the other as well, so the two always come as a usable pair. A
    // factor of 0 from UnitsPerInch ends here too.
    if (*xDpi <= 0 || *yDpi <= 0)
        *xDpi = *yDpi = kUsualResolution;
}

// ---- Saving

int32_t SaveImageToPath(ZelObject picture, std::u16string_view path, int32_t format, const void* options,
                        const SaveProgress& progress) {
    if (!picture || path.empty() || path.size() >= MAX_PATH)
        return kImagingFailed;
    PictureSaveRecord record{};
    record.size = sizeof record;
    record.format = format;
    record.word1 = 1;
    record.word2 = format != kFormatGif;
    record.formatOptions = options;
    // With an empty range the record keeps its zeros, and the functions given are not passed on.
    if (progress.start < progress.end) {
        record.progressStart = progress.start;
        record.progressEnd = progress.end;
        record.progress = progress.progress;
        record.cancel = progress.cancel;
        record.user = progress.user;
    }
    // Must come before the save, or the new tags would miss the file.
    Stamp(picture, format);
    return Send(picture, kPictureSave, &record, std::u16string(path).c_str());
}

bool SavePictureByExtension(ZelObject picture, std::u16string_view path, const void* options,
                            const SaveProgress& progress) {
    // The ending decides the format, so `options` has to be the record that belongs to it.
    return SaveImageToPath(picture, path, GetFormatIdForPath(path), options, progress) == 0;
}

int32_t GetFormatIdForPath(std::u16string_view path) {
    const std::u16string extension = FindExtension(path);
    for (const ExportFormat& row : kExportFormats)
        if (SameIgnoringCase(row.extension, extension))
            return row.format;
    return kNoImageFormat;
}

std::u16string_view GetExportExtension(int32_t row) {
    // A row outside the table gives an empty text. The views point to constants, so they stay
    // valid.
    return row >= 0 && row < std::ssize(kExportFormats) ? kExportFormats[row].extension : u"";
}

bool CopyGpsTags(ZelObject source, ZelObject target) {
    bool hasAny = false;
    for (int32_t id = kFirstGpsItem; id <= kLastGpsItem; ++id) {
        PicturePropertyRecord record{id, nullptr, 0};
        // The first call has no buffer and only tells the size; the second one below fills a
        // buffer of that size. Tags that the source lacks are skipped, and the target keeps its
        // own.
        record.size = Send(source, kPictureGetProperty, 0, &record);
        if (record.size <= 0)
            continue;
        std::vector<uint8_t> value(record.size);
        record.data = value.data();
        Send(source, kPictureGetProperty, 0, &record);
        Send(target, kPictureSetProperty, 0, &record);
        hasAny = true;
    }
    return hasAny;
}

void SetExifThumbnail(ZelObject picture, SIZE largest) {
    // A picture of 6000 x 4000 in a box of 640 x 640 becomes 640 x 426, since 426.67 is rounded
    // down.
    const SIZE size = FitSizeWithin(largest, PictureSize(picture));
    const ObjectRef reduced = MakeReducedFlatCopy(picture, size.cx, size.cy, true);
    const int32_t stride = RowStride(size.cx);
    std::vector<uint8_t> pixels(size_t(stride) * size.cy);
    LayerBitsRecord rows{kBlockTopDown, pixels.data(), RectAt({}, size), kPixel24, stride};
    // If the pixels can't be read, the picture keeps the thumbnail it had.
    if (!Send(Send(reduced, kPictureGetLayer, 1), kLayerReadBits, 0, &rows))
        return;
    const ThumbnailBitmap bitmap{kColorRgb, kPixel24, size.cx, size.cy, stride, pixels.data()};
    const ThumbnailBitmap* address = &bitmap;
    // What is passed is the address of a pointer to the bitmap, not the bitmap itself, so the size
    // is that of a pointer.
    SetMetadata(picture, kItemThumbnail, &address, sizeof address);
}
