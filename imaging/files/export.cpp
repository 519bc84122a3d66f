// Pictures and layers become picture files. Every file is written beside its target and replaces it when it
// is whole, so that nothing that goes wrong costs anybody a photograph.
#include "codec/grey_palettes.h"
#include "imaging/color/color_reduction.h"
#include "imaging/files/picture_writer.h"
#include "imaging/render/stack_drawing.h"
#include "platform/callers_patience.h"
#include "platform/kernel/files.h"
#include "platform/kernel/lasting_path.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>

namespace {

constexpr int32_t kFormatJpeg2000 = 10;

int32_t PropertyOr(CPicture& picture, int32_t id, int32_t usual) {
    // The buffer already holds the usual value, which stays when the picture has nothing to write
    // there.
    picture.GetProperty(id, &usual, sizeof(usual));
    return usual;
}

// ---- Formats

// The format whose plug writes files with this ending.
int32_t FormatByName(PlugTable* table, ZelFSRef* file) {
    struct Search {
        std::u16string ending, endings; // with room for all: a lack of memory is not told in the callback
        int32_t format = kFormatAny;
    } search;
    char16_t name[MAX_PATH] = {};
    if (!Zel0FSRGetLastPathComponent(file, name, MAX_PATH))
        return kFormatAny;
    // The endings are compared letter for letter, so case has to go first.
    zelStrUppercase(name);
    const char16_t* dot = zelStrRChar(name, u'.');
    if (!dot)
        return kFormatAny;
    // Star and semicolon bound the ending on both sides: *.TIF; is found in *.TIF;*.TIFF; but
    // *.TI; is not.
    search.ending = u"*" + std::u16string(dot) + u";";
    // The size of the array counts its closing zero, which leaves room for the added semicolon.
    search.endings.reserve(std::size(PlugInfo().extensions));
    zelIOEnumPlugsInfoEx(
        table,
        [](const PlugInfo* info, void* user) {
            auto& wanted = *static_cast<Search*>(user);
            wanted.endings = info->extensions;
            wanted.endings += u';';
            // The first plug that matches wins, as later ones find the format already set.
            if (info->canWrite && wanted.format == kFormatAny &&
                wanted.endings.find(wanted.ending) != wanted.endings.npos)
                wanted.format = info->format;
            return 1;
        },
        &search);
    return search.format;
}

bool Suits(const SaveListEntry& entry, int32_t bitsPerPixel, bool hasPalette) {
    switch (bitsPerPixel) {
    case kPixel8:
        // Pixels of 8 bits with a palette are indices and would mean nothing in a grey layout.
        // Without one they are grey values and can go into either.
        return entry.bits == 8 &&
               (entry.colorModel == kColorPalette || (entry.colorModel == kColorGrey && !hasPalette));
    case kPixel16:
        return entry.bits == 16 && entry.colorModel == kColorGrey;
    case kPixel24:
    case kPixel48:
        // Planar layouts count the bits of one channel: 24 becomes 8, and 48 becomes 16.
        return (entry.colorModel == kColorRgb && entry.bits == bitsPerPixel) ||
               (entry.colorModel == kColorPlanar && entry.bits == bitsPerPixel / 3);
    }
    return false;
}

// The first layout in which the format stores such a picture.
std::optional<SaveListEntry> ChooseLayout(PlugTable* table, int32_t format, const CPicture& picture) {
    // The first call only asks for the number of entries. A negative answer counts as none, so the
    // search below finds nothing.
    std::vector<SaveListEntry> entries(std::max(zelIOGetSaveList(table, format, 0, nullptr), 0));
    zelIOGetSaveList(table, format, static_cast<int32_t>(entries.size()), entries.data());
    const bool hasPalette = picture.palette != nullptr;
    // Grey layouts come first for a grey picture, so a palette is used only where the format has
    // no grey. The order within both groups stays that of the format.
    if (picture.bitsPerPixel == kPixel8 && !hasPalette)
        std::stable_partition(entries.begin(), entries.end(),
                              [](const SaveListEntry& entry) { return entry.colorModel == kColorGrey; });
    auto found = std::find_if(entries.begin(), entries.end(), [&](const SaveListEntry& entry) {
        return Suits(entry, picture.bitsPerPixel, hasPalette);
    });
    return found == entries.end() ? std::nullopt : std::optional(*found);
}

int32_t ChannelsOf(int32_t colorModel, int32_t bits) {
    // An RGB layout of 24 bits counts as one channel because its bits cover the whole pixel; with
    // 8 bits they cover one colour only.
    return colorModel == kColorPlanar || (colorModel == kColorRgb && bits == 8) ? 3 : 1;
}

// ---- The way of saving that a picture asks for

// The record of a format behind its first word, which stays 0.
using FormatOptions = std::array<int32_t, 5>;

// Words that are not named stay 0. A format that is not listed gets no record at all, and the
// export then passes on what the caller supplied.
std::optional<FormatOptions> OptionsFor(CPicture& picture, int32_t format, int32_t bitsPerPixel) {
    const int32_t quality = PropertyOr(picture, kSaveQuality, 90);
    const int32_t compression = PropertyOr(picture, kSaveCompression, 0);
    switch (format) {
    case kFormatJpeg:
    case kFormatJpeg2000:
        return FormatOptions{0, quality};
    case kFormatBmp:
        return FormatOptions{0, PropertyOr(picture, kSaveBits, bitsPerPixel), compression};
    case kFormatTiff:
        return FormatOptions{0, compression, quality};
    case kFormatGif:
        return FormatOptions{0, PropertyOr(picture, kSaveInterlaced, 0)};
    case kFormatTga:
        return FormatOptions{0, bitsPerPixel, compression};
    case kFormatLmd:
        // Quality counts only when compression was asked for; otherwise it is 100.
        return FormatOptions{0, compression ? quality : 100};
    }
    return {};
}

// How TIFF files name the compression of the file that the picture came from.
int32_t TiffCompressionOf(const ImageInfo& source) {
    constexpr int32_t kCodes[] = {0, 0, 1, 2, 3, 6, 4, 4, 5};
    // The source's number is the index, so 5 becomes 6. Numbers outside the table become 0.
    return source.compression >= 0 && source.compression < 9 ? kCodes[source.compression] : 0;
}

bool IsBlackAndWhite(const ImageInfo& info) {
    // Either colour may come first in the palette.
    return info.paletteCount == 2 && (IsGreyRamp(info.palette, 2) || IsGreyRamp(info.palette, 2, 255, 0));
}

// What is written, and how.
struct SaveSettings {
    int32_t format;
    // Null when the picture is written as it is. Owned here, so the settings must outlive the
    // writing.
    Owned<CPicture> reduced; // in place of the picture
    std::optional<FormatOptions> options;
};

// Like the file that the picture came from.
void FollowSource(SaveSettings& settings, PlugTable* table, CPicture& picture) {
    // One character longer than what is asked for, so the path ends with a zero even when it fills
    // the request.
    char16_t path[MAX_PATH + 1] = {};
    ImageInfo source{};
    source.size = sizeof(source);
    // Without a source file that can be read, the settings stay as the caller gave them.
    if (!picture.GetProperty(kSaveSourceFile, path, MAX_PATH * sizeof(char16_t)) || !path[0])
        return;
    const FileReference file(Zel0FSRCreateAbs(path));
    if (!file || zelGetImageInfoRef(table, file.get(), &source) != 0)
        return;
    // The format of the source goes before the one in the export options.
    if (source.format != kFormatAny)
        settings.format = source.format;
    // Only pictures of 24 bits are reduced; those that already have fewer bits keep their pixels.
    if (picture.bitsPerPixel == kPixel24 && source.colorModel == kColorPalette)
        settings.reduced = ReducePicture(picture, kDitherNone,
                                         IsBlackAndWhite(source) ? kPaletteBlackAndWhite : kPaletteOfPicture,
                                         source.paletteCount);
    else if (picture.bitsPerPixel == kPixel24 && source.colorModel == kColorGrey)
        settings.reduced = GreyPicture(picture, source.bits);
    // Set here, these options keep SettingsFor from building its own from the picture's
    // properties.
    if (settings.format == kFormatTiff)
        settings.options = FormatOptions{0, TiffCompressionOf(source), 90};
}

SaveSettings SettingsFor(PlugTable* table, ZelFSRef* file, CPicture& picture, const ExportOptions& options) {
    SaveSettings settings{options.format, nullptr, {}};
    // Each step fills in only what the earlier ones left open: the source, then the file's name,
    // then the wanted bits. The options come last because they depend on the final format and
    // depth.
    FollowSource(settings, table, picture);
    if (settings.format == kFormatAny)
        settings.format = FormatByName(table, file);
    const int32_t wantedBits = PropertyOr(picture, kSaveBits, picture.bitsPerPixel);
    // The usual value is the picture's own 24 bits, which fails this test, so nothing is reduced
    // unless it was asked for. A wish for 4 bits gives 1 << 4 = 16 colours.
    if (!settings.reduced && (settings.format == kFormatBmp || settings.format == kFormatGif) &&
        picture.bitsPerPixel == kPixel24 && wantedBits >= 1 && wantedBits <= 8)
        settings.reduced =
            ReducePicture(picture, PropertyOr(picture, kSaveDitherMethod, kDitherNone),
                          PropertyOr(picture, kSavePaletteMethod, kPaletteOfPicture), 1 << wantedBits);
    if (!settings.options && !options.formatOptions)
        settings.options =
            OptionsFor(picture, settings.format,
                       settings.reduced ? settings.reduced->bitsPerPixel : picture.bitsPerPixel);
    return settings;
}

// ---- Files

// A file may be replaced though it is only for reading. Answers its attributes then, else 0.
DWORD Unprotect(const std::u16string& path) {
    const DWORD attributes = GetFileAttributesW(path.c_str());
    // INVALID_FILE_ATTRIBUTES has every bit set, so without the first test a file that does not
    // exist would pass for a protected one.
    const bool isProtected = attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_READONLY);
    return isProtected && SetFileAttributesW(path.c_str(), FILE_ATTRIBUTE_NORMAL) ? attributes : 0;
}

bool Protect(const std::u16string& path, DWORD attributes) {
    return SetFileAttributesW(path.c_str(), attributes);
}

// One file from opening to replacement: Create, then the writing, then Finish. An error raised on
// the way skips Finish, and the target is not replaced.
class PictureFile {
public:
    explicit PictureFile(ZelFSRef* file) : path_(LastingPath(PathOf(file))), file_(PathOf(file).c_str()) {
        if (!file_.Stream())
            throw CodedError(kImagingOpen);
    }

    FileTarget Create(PlugTable* table, const ImageCreateInfo& info) {
        // The plug fills in the layout, which tells the writer whether it wants layers, the whole
        // picture or both, and in which order.
        WriteLayout layout{};
        layout.size = sizeof(layout);
        int32_t error = 0;
        image_.reset(zelIOCreateImage(table, file_.Stream(), &info, &layout, &error));
        if (!image_)
            throw CodedError(kImagingOpen);
        return {image_.get(), info, layout};
    }

    // Raises kImagingWrite and leaves the old file when the new one is not whole.
    void Finish() {
        // The image is closed first, while its stream is still open and before the file moves to
        // its target.
        image_ = nullptr;
        // The protection is lifted only now, so an export that fails earlier never touches the old
        // file.
        const DWORD protection = DoForCaller(path_, Unprotect, path_).value_or(0);
        if (file_.PutInPlace())
            return;
        // The old file is still there, so it gets back the attributes that Unprotect took away.
        if (protection)
            DoForCaller(path_, Protect, path_, protection);
        throw CodedError(kImagingWrite);
    }

private:
    static std::u16string PathOf(ZelFSRef* file) {
        char16_t path[MAX_PATH] = {};
        if (file)
            Zel0FSRToAbs(file, path, MAX_PATH);
        return path;
    }

    const std::u16string path_;
    NewFile file_;
    FileImage image_; // goes before its stream
};

// Profiles begin with their size. Those that a host set have a tail, which is no part of them.
int32_t SizeOfProfile(const void* profile, int32_t size) {
    // Stays 0 for data too short to hold a size, so nothing of it is passed on.
    uint32_t declared = 0;
    if (size >= static_cast<int32_t>(sizeof(declared)))
        std::memcpy(&declared, profile, sizeof(declared));
    // The size is stored with its highest byte first, so the bytes 00 00 0C 48 mean 3144. A
    // profile that claims more than there is gets cut to what there is.
    return static_cast<int32_t>(std::min<uint32_t>(__builtin_bswap32(declared), size));
}

int32_t HandOverItem(ZelEngineObject*, int32_t id, void* value, int32_t size, intptr_t, void* image) {
    if (id == kItemColorProfile)
        size = SizeOfProfile(value, size);
    zelIOAddImageInfo(static_cast<ZelIOImage*>(image), id, value, size);
    return 1;
}

// A grey picture that was loaded in colour still has its grey profile, and the reverse.
bool ProfileFits(std::string_view profile, const ImageCreateInfo& info) {
    constexpr size_t kColorSpaceAt = 16;
    // The four letters of the colour space stand at byte 16 of the profile's header. The minimum
    // keeps substr within a shorter profile, which then yields nothing and fits nowhere.
    const std::string_view space = profile.substr(std::min(kColorSpaceAt, profile.size()), 4);
    // What a grey picture gets where the format takes no other pixels of 8 bits.
    const bool isRamp = info.paletteCount == 256 && IsGreyRamp(info.palette, 256);
    // Such a palette holds grey pixels in a colour layout, so a profile of either kind is right
    // for it.
    if (info.colorModel == kColorPalette && isRamp)
        return space == "GRAY" || space == "RGB ";
    return space == (info.colorModel == kColorGrey   ? "GRAY"
                     : info.colorModel == kColorCmyk ? "CMYK"
                                                     : "RGB ");
}

int32_t HandOverFittingItem(ZelEngineObject* picture, int32_t id, void* value, int32_t size, intptr_t extra,
                            void* user) {
    const auto* target = static_cast<const FileTarget*>(user);
    // A profile of the wrong kind is passed over, and the remaining items still go into the file.
    if (id == kItemColorProfile &&
        !ProfileFits({static_cast<const char*>(value), static_cast<size_t>(size)}, target->info))
        return 1;
    return HandOverItem(picture, id, value, size, extra, target->image);
}

// A picture without layers only has its metadata written, into a file that is there.
int32_t RewriteMetadata(PlugTable* table, ZelFSRef* file, CPicture& picture, const ExportOptions& options) {
    // The file is changed in place here, without a new one beside it. The stream is declared
    // before the image and so outlives it.
    const FileStream stream = OpenStream(file, kStreamUpdate);
    if (options.format != kFormatJpeg)
        return kImagingArgument;
    int32_t error = 0;
    const FileImage image(zelIOOpenImageToUpdateInfo(table, stream.get(), kFormatJpeg, &error));
    if (!image)
        return kImagingOpen;
    if (picture.EnumerateProperties(HandOverItem, image.get()) != 0)
        return kImagingFailed;
    // The items were only handed over so far; this call writes them, and its answer is the result.
    return zelIOStartWriteImage(image.get());
}

ImageCreateInfo CreateInfoFor(CPicture& picture, const SaveListEntry& layout, int32_t format,
                              const void* options) {
    ImageCreateInfo info{};
    info.size = sizeof(info);
    info.format = format;
    info.layerCount = picture.LayerCount();
    info.colorModel = layout.colorModel;
    info.bits = layout.bits;
    info.width = picture.width;
    info.height = picture.height;
    info.channelCount = ChannelsOf(layout.colorModel, layout.bits);
    info.options = options;
    if (const PaletteCopy palette = picture.Palette(); palette && layout.colorModel == kColorPalette) {
        info.hasPalette = 1;
        info.paletteCount = palette->count;
        std::copy_n(palette->colors, info.paletteCount, info.palette);
    } else if (layout.colorModel == kColorPalette) {
        // A grey picture in a palette layout gets a ramp in which entry i is grey i, so its pixels
        // can be written unchanged.
        info.hasPalette = 1;
        info.paletteCount = 256;
        for (int32_t i = 0; i < 256; ++i)
            info.palette[i] = {static_cast<uint8_t>(i), static_cast<uint8_t>(i), static_cast<uint8_t>(i), 0};
    }
    return info;
}

void WriteLayers(const FileTarget& target, CPicture& picture, FileProgress& progress, int32_t start,
                 int32_t end, int32_t parts) {
    const int32_t count = picture.LayerCount();
    for (int32_t i = 1; i <= count; ++i) {
        // The image starts at its first layer, so it is moved on only between layers.
        if (i > 1 && zelIONextLayer(target.image) != 0)
            throw CodedError(kImagingFile);
        progress.start = progress.end;
        // Each part gets an equal share of the range. From 0 to 100 with three layers and the
        // whole picture there are 4 parts, and the layers end at 25, 50 and 75. The product is
        // made in 64 bits so that it cannot overflow.
        progress.end = static_cast<int32_t>(start + (int64_t{end} - start) * i / parts);
        // Order 2 takes the layers as their positions count; any other takes them from the last to
        // the first, so 3, 2, 1.
        CLayer* layer = picture.Layer(target.layout.layerOrder == 2 ? i : count + 1 - i);
        if (!layer)
            continue;
        Owned<CLayer> merged;
        // A layer with a floating one is written from a merged layer, which lives for this round
        // only.
        if (layer->Floating()) {
            merged = MergeFloating(*layer);
            if (!merged)
                throw CodedError(kImagingFile);
        }
        WriteLayer(target, merged ? *merged : *layer, progress);
    }
}

int32_t ExportPicture(PlugTable* table, ZelFSRef* file, CPicture& source, ExportOptions& options) {
    const SaveSettings settings = SettingsFor(table, file, source, options);
    // The caller learns from its own record which format was chosen.
    options.format = settings.format;
    options.word2 = PropertyOr(source, kSaveOptionWord, options.word2);
    CPicture& picture = settings.reduced ? *settings.reduced : source;
    // Settled before the file is made, so a format that cannot hold the picture costs nothing on
    // disk.
    const std::optional<SaveListEntry> layout = ChooseLayout(table, settings.format, picture);
    if (!layout)
        return kImagingFile;
    // The info holds only a pointer to the options, so the settings must live at least until
    // Create is done.
    const ImageCreateInfo info =
        CreateInfoFor(picture, *layout, settings.format,
                      settings.options ? settings.options->data() : options.formatOptions);

    PictureFile written(file);
    FileTarget target = written.Create(table, info);
    // The metadata comes from the source even when a reduced picture is written, and goes in ahead
    // of the pixels.
    source.EnumerateProperties(HandOverFittingItem, &target);
    const int32_t start = options.progressStart, end = options.progressEnd;
    // This may be 0 when the format wants neither, but then WriteLayers, which divides by it, is
    // not called.
    const int32_t parts =
        (target.layout.wantsLayers ? picture.LayerCount() : 0) + (target.layout.wantsPicture ? 1 : 0);
    // Starts as an empty span, because each part begins where the one before it ended.
    FileProgress progress{start, start, options.progress, options.cancel, options.user};
    if (target.layout.wantsLayers)
        WriteLayers(target, picture, progress, start, end, parts);
    if (target.layout.wantsPicture) {
        progress.start = progress.end;
        // The last part runs to the very end, so no remainder of the division is left over.
        progress.end = end;
        WriteSeenPicture(target, picture, progress);
    }
    written.Finish();
    // The end is reported only after the new file has taken its place.
    if (options.progress)
        options.progress(end, options.user);
    return 0;
}

int32_t ExportLayer(PlugTable* table, ZelFSRef* file, CLayer& source, const ExportOptions& options) {
    Owned<CLayer> merged;
    if (source.Floating()) {
        merged = MergeFloating(source);
        if (!merged)
            return kImagingFailed;
    }
    CLayer& layer = merged ? *merged : source;
    ImageCreateInfo info{};
    info.size = sizeof(info);
    info.format = options.format;
    // Every depth other than 24 bits is written as grey with the layer's own number of bits.
    info.colorModel = layer.bitsPerPixel == kPixel24 ? kColorRgb : kColorGrey;
    info.bits = layer.bitsPerPixel;
    info.width = WidthOf(layer.rect);
    info.height = HeightOf(layer.rect);
    info.channelCount = 1;
    // A lone layer has no picture to ask, so format and options are the caller's, unchanged.
    info.options = options.formatOptions;
    PictureFile written(file);
    WriteLonelyLayer(written.Create(table, info), layer);
    written.Finish();
    return 0;
}

} // namespace

// ---- Exports

int32_t zelExportImageRef(PlugTable* table, ZelFSRef* file, ZelPicture* picture, ExportOptions* options) {
    return CodeOr(kImagingFailed, [&]() -> int32_t {
        auto found = Find<CPicture>(picture);
        if (!found || !options)
            return kImagingArgument;
        // An empty stack means that there are no pixels to write, so only the metadata of an
        // existing file is renewed.
        return found->LayerCount() == 0 ? RewriteMetadata(table, file, *found, *options)
                                        : ExportPicture(table, file, *found, *options);
    });
}

int32_t zelExportImage(PlugTable* table, const ZelFileSpec* file, ZelPicture* picture,
                       ExportOptions* options) {
    const FileReference reference = ReferenceTo(file);
    return reference ? zelExportImageRef(table, reference.get(), picture, options) : kImagingFailed;
}

int32_t zelExportLayerRef(PlugTable* table, ZelFSRef* file, ZelLayer* layer, ExportOptions* options) {
    return CodeOr(kImagingFailed, [&]() -> int32_t {
        auto found = Find<CLayer>(layer);
        if (!found || !options)
            return kImagingArgument;
        return ExportLayer(table, file, *found, *options);
    });
}

int32_t zelExportLayer(PlugTable* table, const ZelFileSpec* file, ZelLayer* layer, ExportOptions* options) {
    const FileReference reference = ReferenceTo(file);
    return reference ? zelExportLayerRef(table, reference.get(), layer, options) : kImagingFailed;
}

int32_t zelCheckCanSave(PlugTable* table, ZelPicture* picture, int32_t format) {
    return AnswerOr(0, [&] {
        auto found = Find<CPicture>(picture);
        // Judges the picture at its present depth, by the same choice that an export makes;
        // reductions that SettingsFor might apply are not considered.
        return found && ChooseLayout(table, format, *found) ? 1 : 0;
    });
}
