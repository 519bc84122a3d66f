/*
 * Loads a picture file into a bottom-up 24-bit bitmap, upright and in the colours of the screen.
 * LoadUprightDib first tries to read the rows of a colour JPEG directly, and otherwise imports the
 * whole picture. Both ways hand MakeUprightDib a function that fills one band of stored rows; the
 * band is converted, turned and copied to its place. Failures on the way are thrown as CodedError
 * and become a return code in LoadUprightDib.
 */
#include "app/decoding/upright_bitmap.h"

#include "app/decoding/turning.h"
#include "codec/rewriting.h"
#include "imaging/layers.h"
#include "platform/background_work.h"
#include "platform/drawing/bitmaps.h"
#include "platform/errors.h"
#include "platform/numbers.h"
#include "platform/rects.h"

#include <cstring>
#include <string>
#include <vector>

namespace {

constexpr int32_t kPixelBytes = 3;
constexpr int32_t kBandRows = 128;
constexpr int32_t kPixelsPerMetre = 72;
constexpr uint32_t kProfileInMemory = 2, kPerceptual = 0, kBestQuality = 3;

// The engine holds no picture of more than 4 GB. One that is larger is refused before minutes and gigabytes
// are spent on it.
void CheckSize(const ImageInfo& info) {
    // Computed in 64 bits, as the product would wrap in 32. A picture of 40000 x 36000 takes
    // 4,320,000,000 bytes and is refused; with 35000 rows it passes.
    if (RowStride(uint64_t(info.width)) * info.height > UINT32_MAX)
        throw CodedError(kImagingMemory);
}

// Band by band, each small enough to stay in the processor's cache on its way.
// `fill` puts the pixels of its rectangle into a block.
template <class Fill>
HeapBlock MakeUprightDib(ZelPicture* document, Fill fill) {
    // `document` supplies the size, orientation and profile, but its pixels are not touched here,
    // so it may hold tags only. `fill` is called for bands from the top down, without gaps; a
    // reader that can't go back relies on that.
    constexpr ZoomFactor kFullSize{1, 1};
    SIZE stored{};
    zelPictureGetSize(document, &kFullSize, &stored.cx, &stored.cy);
    const PixelTurn turn = PixelTurn::OfDocument(document);
    const ProfileConversion colors(document);
    const SIZE size = turn.SizeAfter(stored);
    const ptrdiff_t storedStride = RowStride(stored.cx), stride = RowStride(size.cx);

    HeapBlock dib = NewDib(size);
    // Readers may write a little beyond their last row.
    const OwnedBlock band(zelCreateBlock(storedStride * (kBandRows + 1), kBlockTopDown, nullptr));
    // An empty size also ends here, since NewDib makes no block for it.
    if (!dib || !band)
        throw CodedError(kImagingMemory);
    band->bitsPerPixel = kPixel24;
    band->stride = static_cast<int32_t>(storedStride);
    // The top row is the last in memory. From it, the negative stride given to CopyTurned leads
    // down the picture.
    uint8_t* top = dib.As<uint8_t>() + sizeof(BITMAPINFOHEADER) + stride * (size.cy - 1);
    for (int32_t y = 0; y < stored.cy; y += kBandRows) {
        // Asked once for each band, so that a cancelled load ends soon without a check for every
        // row.
        if (IsInterrupted())
            throw CodedError(kImagingCancelled);
        const RECT part{0, y, stored.cx, std::min(y + kBandRows, stored.cy)};
        const SIZE partSize{stored.cx, HeightOf(part)};
        // Tells `fill` which stored rows are wanted. The last band may be lower: 300 rows make
        // bands of 128, 128 and 44.
        band->rect = part;
        fill(*band);
        // Before the turn, while the rows still lie together as they were stored.
        colors.Convert(band->data, partSize, storedStride);
        // With orientation 6 and 300 x 200 stored pixels, the first band comes to lie at {72, 0,
        // 200, 300}, so its copy starts 72 pixels from the left in the top row.
        const RECT place = turn.RectAfter(part, stored);
        CopyTurned({band->data, storedStride}, partSize, kPixelBytes, turn,
                   {top - stride * place.top + kPixelBytes * place.left, -stride});
    }
    return dib;
}

// Many cameras embed no profile for Adobe RGB, but tell of it by these two tags.
bool IsInAdobeRgb(ZelPicture* document) {
    uint16_t space = 0;
    char16_t index[4] = {};
    zelGetExifInfo(document, kItemColorSpace, &space, sizeof space);
    zelGetExifInfo(document, kItemInteropIndex, index, sizeof index);
    // The array has room for an ending zero, which the view of three units leaves out of the
    // comparison.
    return space != kStandardColors && std::u16string_view(index, 3) == u"R03";
}

// Null when the picture doesn't say which colours it has.
ZelProfile OpenProfileOf(ZelPicture* document) {
    // The first call only asks for the size, the second fetches the bytes. The caller closes the
    // profile that it gets.
    const int32_t size = zelGetExifInfo(document, kItemColorProfile, nullptr, 0);
    if (size <= 0)
        return IsInAdobeRgb(document) ? zelMakeAdobeRgbProfile() : nullptr;
    std::vector<uint8_t> bytes(size);
    zelGetExifInfo(document, kItemColorProfile, bytes.data(), size);
    // The record only points to the bytes, so these must live until the profile is open.
    const ZelProfileRecord record{kProfileInMemory, bytes.data(), bytes.size()};
    return zelGetDefaultColorSystem()->openProfile(&record);
}

// The mode decides whether pixels come along or only what is told about them. The picture is owned
// from the start, so that it is freed when the import throws.
OwnedPicture Import(const std::u16string& path, int32_t mode) {
    OwnedPicture document(zelCreatePicture(nullptr));
    ImportOptions options{};
    options.size = sizeof options;
    options.flags = kImport24;
    options.mode = mode;
    if (const int32_t error = zelImportToPicture(nullptr, document, path.c_str(), &options))
        throw CodedError(error);
    return document;
}

HeapBlock LoadAnyPicture(const std::u16string& path) {
    ImageInfo info{};
    info.size = sizeof info;
    // When even the size can't be read, the import is still tried, and its error is the one
    // reported.
    if (zelGetImageInfo(nullptr, path.c_str(), &info) == 0)
        CheckSize(info);
    const OwnedPicture document = Import(path, kImportFlattened);
    return MakeUprightDib(document, [&](BlockRecord& band) {
        const RECT part = band.rect;
        // White goes in first, since the picture is drawn over it and its transparent parts let it
        // show.
        std::memset(band.data, 255, size_t(band.stride) * HeightOf(part));
        if (zelGetPictureBits(&band, document, part.left, part.top, part.right, part.bottom, 0) != 0)
            throw CodedError(kImagingMemory);
    });
}

// What cameras write needs no layer on its way, which would take as much memory again. Empty for other files.
HeapBlock LoadColorJpeg(const std::u16string& path) {
    const FileStream stream(zelIOCreateStdStream(path.c_str(), kStreamReadOnly));
    ImageInfo info{};
    info.size = sizeof info;
    RowFormat rows{};
    rows.size = sizeof rows;
    // Declared after the stream that it reads from, so that it is closed before it.
    const FileImage image(stream ? zelIOOpenImage(nullptr, stream.get(), &info, kFormatJpeg, nullptr)
                                 : nullptr);
    // Grey or CMYK pictures, other formats and files that don't open give an empty block, which
    // sends the caller the other way. From here on trouble is thrown instead, and there is no
    // second try.
    if (!image || info.colorModel != kColorRgb || info.bits != kPixel24 ||
        zelIOStartReadImage(image.get(), &rows) != 0)
        return {};
    CheckSize(info);
    // Brings the size, orientation and profile without decoding the pixels a second time.
    const OwnedPicture tags = Import(path, kImportInformation);
    return MakeUprightDib(tags, [&](BlockRecord& band) {
        // Rows of another width would not fit the stride of the band.
        if (WidthOf(band.rect) != info.width) // the file was replaced meanwhile
            throw CodedError(kImagingFile);
        // The reader may give fewer rows than asked for: with 16 at a time, a band of 128 takes
        // eight calls. Less than one must end the loop, or it would go on forever.
        for (int32_t done = 0; done < HeightOf(band.rect);) {
            uint8_t* first = band.data + ptrdiff_t{band.stride} * done;
            const int32_t read = zelIOReadRows(image.get(), HeightOf(band.rect) - done, &first, band.stride);
            if (read < 1)
                throw CodedError(kImagingFile);
            done += read;
        }
    });
}

} // namespace

HeapBlock NewDib(SIZE size) {
    if (size.cx <= 0 || size.cy <= 0)
        return {};
    // Widened before the multiplication, so that large sides don't overflow an int.
    const size_t bytes = RowStride(size_t(size.cx)) * size.cy;
    HeapBlock dib(sizeof(BITMAPINFOHEADER) + bytes);
    if (auto* header = dib.As<BITMAPINFOHEADER>()) {
        header->biSize = sizeof *header;
        header->biWidth = size.cx;
        header->biHeight = size.cy;
        header->biPlanes = 1;
        header->biBitCount = kPixel24;
        // The field has 32 bits. 0 is allowed for uncompressed bitmaps, whose size follows from
        // their sides.
        header->biSizeImage = bytes <= UINT32_MAX ? DWORD(bytes) : 0;
        header->biXPelsPerMeter = header->biYPelsPerMeter = kPixelsPerMetre;
    }
    return dib;
}

ProfileConversion::ProfileConversion(ZelPicture* document) {
    const ZelColorSystem* colors = zelGetDefaultColorSystem();
    const ZelProfile source = OpenProfileOf(document), target = colors->defaultProfile(colors);
    if (!source)
        return;
    // A profile for grey or CMYK doesn't fit 24-bit pixels, and equal profiles need no work. In
    // both cases the transform stays null and Convert does nothing.
    if (target && colors->isRgbProfile(source) && !colors->isSameProfile(source, target))
        transform_ = colors->createTransform(source, target, kPerceptual, kBestQuality);
    colors->closeProfile(colors, source);
}

ProfileConversion::~ProfileConversion() {
    if (transform_)
        zelGetDefaultColorSystem()->releaseTransform(transform_);
}

void ProfileConversion::Convert(uint8_t* rows, SIZE size, ptrdiff_t stride) const {
    // Source and target are the same rows with the same format and stride, so no second buffer is
    // needed.
    if (transform_)
        zelGetDefaultColorSystem()->translateBits(transform_, kColorBgr24, rows, size.cx, size.cy, stride,
                                                  kColorBgr24, rows, stride, nullptr, nullptr);
}

HeapBlock LoadUprightDib(std::u16string_view path, int32_t* error) {
    HeapBlock dib;
    const int32_t code = Answer({kImagingMemory, kImagingFailed}, [&]() -> int32_t {
        // A path of MAX_PATH units would leave no place for its ending zero.
        if (path.size() >= MAX_PATH)
            return kImagingFailed;
        if (zelIsCutOff(std::u16string(path).c_str())) // its grey part would go into the panorama
            return kImagingFile;
        // `dib` is only assigned when a loader returns, so it stays empty if one throws. An empty
        // result means that the file is not a colour JPEG, not that reading it failed.
        dib = LoadColorJpeg(std::u16string(path));
        if (!dib)
            dib = LoadAnyPicture(std::u16string(path));
        return 0;
    });
    if (error)
        *error = code;
    return dib;
}
