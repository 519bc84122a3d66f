// Picture files become pictures and layers.
#include "imaging/document/picture.h"
#include "imaging/files/folder_thumbnails.h"
#include "imaging/files/layer_reader.h"
#include "imaging/files/metadata.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int32_t kRefusedCompression = 6;
constexpr int32_t kFolderThumbnailSide = 96;

// Properties by which a host asks for a Photo CD picture: the first is -1 then.
constexpr int32_t kAsksForPhotoCd = 109, kPhotoCdColorModel = 110, kPhotoCdWidth = 111;

// Copies no more than the caller's struct holds, so a shorter one is not read past its end and the
// fields it lacks stay 0. A size of 0 stands for a struct that ends just before shift; one larger
// than ours is cut to ours. The exports turn negative sizes away before they get here.
ImportOptions TakeOptions(const ImportOptions& given) {
    ImportOptions options{};
    const size_t size = given.size == 0 ? offsetof(ImportOptions, shift)
                                        : std::clamp<size_t>(std::max(given.size, 0), 0, sizeof(options));
    std::memcpy(&options, &given, size);
    return options;
}

ImageInfo Request(int32_t request, SIZE size = {}) {
    ImageInfo info{};
    info.size = sizeof(info);
    info.request = request;
    info.width = size.cx;
    info.height = size.cy;
    return info;
}

// Raises the plug's own code when the picture cannot be started, which ReadOneLayer catches to try
// merged layers instead. The palette can only be taken afterwards, since the start fills rows.
RowFormat StartReading(ZelIOImage* image, LayerFormat& format) {
    RowFormat rows{};
    rows.size = sizeof(rows);
    if (const int32_t error = zelIOStartReadImage(image, &rows))
        throw CodedError(error);
    format.TakePaletteOf(rows);
    return rows;
}

FileProgress ProgressOf(const ImportOptions& options) {
    return {options.progressStart, options.progressEnd, options.progress, options.cancel, options.user};
}

// One import into a picture.
class PictureImport {
public:
    // Keeps a reference to the options, so they must outlive the import, but copies the asked
    // size, which ReadSized may lower.
    PictureImport(PlugTable* table, CPicture& picture, ZelFSRef* file, const ImportOptions& options)
        : table_(table), picture_(picture), file_(file),
          options_(options), asked_{options.width, options.height} {}

    void Run();

private:
    void ReadFolderCache();
    void ReadWhole();
    void ReadSized();
    void ReadInformation();
    void ReadShifted();

    void Open(ImageInfo request);
    bool OpenThumbnail(SIZE asked);
    void StoreSize(int32_t width, int32_t height);
    void StoreItems();
    LayerFormat ChooseFormat(bool mayRefuse = true);
    void ReadOneLayer(LayerFormat& format, bool isSized);
    bool ReadMergedLayers(LayerFormat& format, bool isSized);
    void ReadLayers(LayerFormat& format);
    void Insert(Owned<CLayer> layer, int32_t position);

    PlugTable* table_;
    CPicture& picture_;
    ZelFSRef* file_;
    const ImportOptions& options_;
    SIZE asked_;

    FileStream stream_;
    FileImage image_; // goes before its stream
    // Goes to the plug as a request and comes back as its answer, so after an open it describes
    // the open image, be it the thumbnail or the whole.
    ImageInfo info_{};
    // Set to true by Insert alone. Run takes an import that ends without it for a failure, except
    // when only information was asked.
    bool hasLayers_ = false;
};

// Small requests try the folder's cache first, and a thumbnail found there ends the import without
// the final progress call. Otherwise the mode picks one Read method, which opens the image, stores
// what it tells and, save for information, inserts layers.
void PictureImport::Run() {
    const int32_t mode = options_.mode;
    const bool isSmall = asked_.cx <= kFolderThumbnailSide && asked_.cy <= kFolderThumbnailSide;
    if (isSmall && (mode == kImportSized || mode == kImportSizedOnly || mode == kImportThumbThreeQuarters)) {
        ReadFolderCache();
        if (hasLayers_)
            return;
    }
    stream_ = OpenStream(file_, kStreamReadOnly);
    char16_t path[MAX_PATH] = {};
    Zel0FSRToAbs(file_, path, MAX_PATH);
    picture_.SetProperty(kPicturePath, path, sizeof(path));
    switch (mode) {
    case kImportLayers:
    case kImportFlattened:
        ReadWhole();
        break;
    case kImportInformation:
        ReadInformation();
        return;
    case kImportShifted:
        ReadShifted();
        break;
    default:
        ReadSized();
    }
    // ReadLayers passes over layers it cannot read, so a file whose layers all fail raises nothing
    // until here.
    if (!hasLayers_)
        throw CodedError(kImagingFile);
    image_ = nullptr;
    if (options_.progress)
        options_.progress(options_.progressEnd, options_.user);
}

// ---- Steps

void PictureImport::Open(ImageInfo request) {
    // Closes a former image before the same stream is opened again, as ReadShifted does with its
    // second call.
    image_ = nullptr;
    info_ = request;
    int32_t error = 0;
    image_.reset(zelIOOpenImage(table_, stream_.get(), &info_, options_.format, &error));
    if (!image_)
        throw CodedError(kImagingFile);
    if (info_.colorModel == kColorPlanar && info_.channelCount == 1)
        info_.colorModel = kColorGrey; // the only plane of colours is none
}

bool PictureImport::OpenThumbnail(SIZE asked) {
    info_ = Request(kRequestFast, asked);
    int32_t error = 0;
    image_.reset(zelIOOpenThumb(table_, stream_.get(), &info_, options_.format, &error));
    return image_ != nullptr;
}

void PictureImport::StoreSize(int32_t width, int32_t height) {
    picture_.SetProperty(kItemFullWidth, &width, sizeof(width));
    picture_.SetProperty(kItemFullHeight, &height, sizeof(height));
}

void PictureImport::StoreItems() {
    zelIOEnumImageInfo(
        image_.get(),
        [](int32_t id, int32_t size, const void* data, void* user) {
            // Nothing raised may pass through the plug.
            AnswerOr(0, [&] { return StoreItem(*static_cast<CPicture*>(user), id, data, size); });
        },
        &picture_);
}

// Also fills the picture's format, size and depth from info_, so it must follow the open of the
// image that will be read.
LayerFormat PictureImport::ChooseFormat(bool mayRefuse) {
    std::optional<LayerFormat> format = ChooseLayerFormat(info_, options_.flags);
    if (!format || (mayRefuse && options_.refuse && info_.compression == kRefusedCompression))
        throw CodedError(kImagingFile);
    picture_.sourceFormat = info_.format;
    picture_.width = info_.width;
    picture_.height = info_.height;
    picture_.bitsPerPixel = format->bitsPerPixel;
    if (format->palette)
        picture_.SetPalette(MakePaletteBlock(*format->palette).Handle());
    return *format;
}

// After release() the picture holds the layer; ReadMergedLayers takes layers back into an owner
// when it removes them.
void PictureImport::Insert(Owned<CLayer> layer, int32_t position) {
    if (layer->isBitmap)
        picture_.SetProperty(kPictureBitmapLayout, &kLayoutBitmap, sizeof(kLayoutBitmap));
    picture_.InsertLayer(*layer.release(), position);
    hasLayers_ = true;
}

// Starts the flattened picture and reads it as one layer, scaled to asked_ when isSized. If it
// cannot be started, the file's layers are merged instead, and the first error is raised again
// when that fails too.
void PictureImport::ReadOneLayer(LayerFormat& format, bool isSized) {
    FileProgress beforeRows = ProgressOf(options_);
    // Preparation gets an empty range, 20 to 20 for an import from 20 to 60; in the shifted mode
    // it gets the full range.
    if (options_.mode != kImportShifted)
        beforeRows.end = beforeRows.start;
    const PlugProcCtrl control = beforeRows.ForPlug();
    zelIOAssignProcCtrl2Prepare(image_.get(), &control);
    RowFormat rows;
    try {
        rows = StartReading(image_.get(), format);
    } catch (const CodedError&) {
        if (!ReadMergedLayers(format, isSized))
            throw;
        return;
    }
    const FileLayer source{
        image_.get(), info_, rows, format, ProgressOf(options_), false, options_.bitmap != 0 && !isSized};
    auto layer = isSized ? ReadSizedLayer(source, asked_, options_.keepAspect != 0) : ReadLayer(source);
    // ChooseFormat stored the size of the opened image. The scaled layer's own size must replace
    // it, for instance 100 by 70 for 301 by 211 fitted into 100 by 100.
    if (isSized) {
        picture_.width = WidthOf(layer->rect);
        picture_.height = HeightOf(layer->rect);
    }
    Insert(std::move(layer), 1);
}

// Not every layered file has the flattened picture too. False without layers.
bool PictureImport::ReadMergedLayers(LayerFormat& format, bool isSized) {
    if (picture_.LayerCount() > 0) // they would be merged too
        return false;
    // The picture serves as the workplace: its layers go in, are merged into one and are taken out
    // again before the merged one is inserted alone.
    ReadLayers(format);
    Owned<CLayer> merged(
        hasLayers_ ? Find<CLayer>(zelMergeLayers(picture_.Handle(), 1, 1, nullptr, nullptr, 0, nullptr))
                   : nullptr);
    while (picture_.LayerCount() > 0)
        Owned<CLayer>(Find<CLayer>(picture_.RemoveLayer(1)));
    // ReadLayers set it through Insert, and a failed merge must not look like a success.
    hasLayers_ = false;
    if (!merged)
        return false;
    if (isSized) {
        const SIZE size = options_.keepAspect ? FitInto(asked_, info_.width, info_.height) : asked_;
        merged = ResizeLayer(std::move(merged), {std::max(size.cx, 1), std::max(size.cy, 1)}, false);
        picture_.width = WidthOf(merged->rect);
        picture_.height = HeightOf(merged->rect);
    }
    Insert(std::move(merged), 1);
    return true;
}

// ---- Modes

void PictureImport::ReadWhole() {
    ImageInfo request = Request(0);
    int32_t isPhotoCd = 0;
    picture_.GetProperty(kAsksForPhotoCd, &isPhotoCd, sizeof(isPhotoCd));
    if (isPhotoCd == -1) {
        request.format = kFormatPhotoCd;
        picture_.GetProperty(kPhotoCdColorModel, &request.colorModel, sizeof(request.colorModel));
        picture_.GetProperty(kPhotoCdWidth, &request.width, sizeof(request.width));
    }
    Open(request);
    StoreSize(info_.width, info_.height);
    StoreItems();
    LayerFormat format = ChooseFormat();
    // A file that reports no layers is read as one picture even when layers were asked for.
    if (options_.mode == kImportFlattened || info_.layerCount <= 0)
        ReadOneLayer(format, false);
    else
        ReadLayers(format);
}

// Keeps what can be read: a layer that fails is passed over, while a failed step to the next one
// ends the loop and leaves those already inserted.
void PictureImport::ReadLayers(LayerFormat& format) {
    FileProgress progress = ProgressOf(options_);
    progress.end = progress.start;
    const PlugProcCtrl control = progress.ForPlug();
    zelIOAssignProcCtrl2Prepare(image_.get(), &control);
    for (int32_t i = 0; i < info_.layerCount; ++i) {
        // The first layer is current after opening, so only later ones need a step.
        if (i > 0 && zelIONextLayer(image_.get()) != 0)
            break;
        RowFormat rows{};
        rows.size = sizeof(rows);
        if (zelIOStartReadLayer(image_.get(), &rows) != 0)
            continue;
        progress.start = progress.end;
        // Gives each layer its share of the range: 20 to 60 over 4 layers ends at 30, 40, 50 and
        // 60. If the second cannot be started, the third runs from 30 to 50. The product is taken
        // in 64 bits so that it cannot overflow.
        progress.end = static_cast<int32_t>(options_.progressStart +
                                            (int64_t{options_.progressEnd} - options_.progressStart) *
                                                (i + 1) / info_.layerCount);
        Owned<CLayer> layer;
        try {
            layer = ReadLayer({image_.get(), info_, rows, format, progress, true, options_.bitmap != 0});
        } catch (const CodedError& error) {
            // Passed over like a damaged layer, a cancellation would only start the next one.
            if (error.Code() == kImagingCancelled)
                throw;
            continue; // the other layers are still worth having
        }
        Insert(std::move(layer), info_.layerOrder == 1 ? 1 : 0);
    }
}

void PictureImport::ReadInformation() {
    Open(Request(kRequestSizeOnly));
    StoreSize(info_.width, info_.height);
    StoreItems();
    // Called for what it stores in the picture and for its refusals; the format itself is not
    // used.
    ChooseFormat();
}

// The size comes from the whole picture, which is then opened again for less of it.
void PictureImport::ReadShifted() {
    constexpr int32_t kMostHalvings = 30;
    // Shifting a 32-bit width by a negative count, or by 32 and more, is undefined, so the count
    // is checked before its use.
    if (options_.shift < 0 || options_.shift > kMostHalvings)
        throw CodedError(kImagingArgument);
    Open(Request(kRequestFast));
    // With 301 by 211 and a shift of 1 this asks for 150 by 105, and a JPEG answers with 151 by
    // 106.
    if (options_.shift > 0)
        // Rounded down: decoders give at least what is asked for, and twice as much for a pixel too many.
        Open(Request(kRequestFast, {std::max(info_.width >> options_.shift, 1),
                                    std::max(info_.height >> options_.shift, 1)}));
    StoreSize(info_.width, info_.height);
    StoreItems();
    LayerFormat format = ChooseFormat(false);
    ReadOneLayer(format, false);
}

// From the thumbnail inside the file when that will do.
void PictureImport::ReadSized() {
    // Tries the thumbnail, drops it if it is too small, and opens the whole picture when none is
    // left. Only the two sized modes scale the result; the thumbnail modes keep the size that the
    // plug delivers.
    const int32_t mode = options_.mode;
    const bool isResized = mode == kImportSized || mode == kImportSizedOnly;
    SIZE thumbnail = asked_;
    if (mode == kImportThumbThreeQuarters)
        thumbnail = {static_cast<int32_t>(int64_t{asked_.cx} * 3 / 4),
                     static_cast<int32_t>(int64_t{asked_.cy} * 3 / 4)};
    else if (mode == kImportThumb72)
        thumbnail = {72, 72};
    else if (mode == kImportThumbAsStored)
        thumbnail = {-1, -1};

    SIZE full{};
    if (OpenThumbnail(thumbnail)) {
        const SIZE box = options_.keepAspect ? FitInto(asked_, info_.width, info_.height) : asked_;
        bool isGood = true;
        // A thumbnail may be up to a quarter short of the box: for 200 by 140 one of 160 by 112
        // passes, as 640 >= 600 and 448 >= 420. Modes not named in these two branches take
        // whatever thumbnail there is.
        if (isResized || mode == kImportThumbThreeQuarters)
            isGood = 4 * int64_t{info_.height} >= 3 * int64_t{box.cy} &&
                     4 * int64_t{info_.width} >= 3 * int64_t{box.cx};
        else if (mode == kImportThumbAtLeast)
            isGood = info_.width >= asked_.cx && info_.height >= asked_.cy;
        if (!isGood)
            image_ = nullptr;
    }
    // This mode skips the items but stores the full size, which the thumbnail's info_ does not
    // give. A second stream is opened because the thumbnail's image still reads from stream_.
    if (image_ && mode == kImportSizedOnly) {
        ImageInfo whole = Request(kRequestFast);
        int32_t error = kImagingFile;
        const FileStream stream = OpenStream(file_, kStreamReadOnly);
        if (!FileImage(zelIOOpenImage(table_, stream.get(), &whole, options_.format, &error)))
            throw CodedError(error);
        full = {whole.width, whole.height};
    }
    if (!image_) {
        if (mode == kImportThumbAsStored)
            throw CodedError(kImagingFile);
        Open(Request(kRequestFast, asked_));
        full = {info_.width, info_.height};
        // A picture smaller both ways is not enlarged: 301 by 211 asked for at 900 by 900 stays as
        // it is. One side that reaches the asked size is enough to keep the request.
        if (info_.width < asked_.cx && info_.height < asked_.cy)
            asked_ = full;
    }
    if (full.cx > 0)
        StoreSize(full.cx, full.cy);
    if (mode != kImportSizedOnly)
        StoreItems();
    LayerFormat format = ChooseFormat();
    ReadOneLayer(format, isResized);
}

void PictureImport::ReadFolderCache() {
    char16_t path[MAX_PATH] = {};
    Zel0FSRToAbs(file_, path, MAX_PATH);
    const bool isFixed = options_.mode == kImportThumbThreeQuarters;
    auto layer =
        ReadFolderThumbnail(path, isFixed ? SIZE{kFolderThumbnailSide, kFolderThumbnailSide} : asked_);
    if (!layer)
        return;
    // The layer is already at hand; the file is opened only to store its items, which
    // kImportSizedOnly leaves out.
    if (options_.mode != kImportSizedOnly) {
        stream_ = OpenStream(file_, kStreamReadOnly);
        Open(Request(kRequestFast));
        StoreItems();
        image_ = nullptr;
        stream_ = nullptr;
    }
    picture_.width = WidthOf(layer->rect);
    picture_.height = HeightOf(layer->rect);
    Insert(std::move(layer), 1);
}

// Passes the layer to the caller with its handle. Only three modes give one; the others answer
// null without raising an error. Refusals have their own codes here, where a picture import raises
// kImagingFile.
ZelLayer* ImportLayer(PlugTable* table, ZelFSRef* file, const ImportOptions& options) {
    const FileStream stream = OpenStream(file, kStreamReadOnly);
    ImageInfo info = Request(0);
    int32_t error = kImagingFile;
    const FileImage image(zelIOOpenImage(table, stream.get(), &info, options.format, &error));
    if (!image)
        throw CodedError(error);
    if (options.refuse && info.compression == kRefusedCompression)
        throw CodedError(kImagingPlugRefused);
    std::optional<LayerFormat> format = ChooseLayerFormat(info, options.flags);
    if (!format)
        throw CodedError(kImagingNoFormat);
    const RowFormat rows = StartReading(image.get(), *format);
    const FileLayer source{image.get(), info, rows, *format, ProgressOf(options), false, options.bitmap != 0};
    switch (options.mode) {
    case kImportLayers:
    case kImportFlattened:
        return ReadLayer(source).release()->Handle();
    case kImportSized:
        return ReadSizedLayer(source, {options.width, options.height}, options.keepAspect != 0)
            .release()
            ->Handle();
    }
    return nullptr;
}

} // namespace

// ---- Exports

PlugTable* zelLoadFilePlugIns(const char16_t* folder) {
    return zelIOLoadPlugsEx(folder);
}

void zelUnloadFilePlugIns(PlugTable* table) {
    zelIOUnloadPlugs(table);
}

int32_t zelImportToPictureRef(PlugTable* table, ZelPicture* picture, ZelFSRef* file,
                              const ImportOptions* options) {
    return CodeOr(kImagingFailed, [&]() -> int32_t {
        auto found = Find<CPicture>(picture);
        if (!found || !options || options->size < 0)
            return kImagingArgument;
        // The mode is checked in the copy, because the caller's struct may be too short to hold
        // it.
        const ImportOptions taken = TakeOptions(*options);
        if (taken.mode < kImportLayers || taken.mode > kImportThumbAtLeast)
            return kImagingArgument;
        PictureImport(table, *found, file, taken).Run();
        return 0;
    });
}

int32_t zelImportToPicture(PlugTable* table, ZelPicture* picture, const ZelFileSpec* file,
                           const ImportOptions* options) {
    const FileReference reference = ReferenceTo(file);
    return reference ? zelImportToPictureRef(table, picture, reference.get(), options) : kImagingFailed;
}

ZelLayer* zelImportToLayerRef(PlugTable* table, ZelFSRef* file, const ImportOptions* options,
                              int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelLayer* {
        if (!options || options->size < 0)
            throw CodedError(kImagingArgument);
        return ImportLayer(table, file, TakeOptions(*options));
    });
}

ZelLayer* zelImportToLayer(PlugTable* table, const ZelFileSpec* file, const ImportOptions* options,
                           int32_t* error) {
    const FileReference reference = ReferenceTo(file);
    return reference ? zelImportToLayerRef(table, reference.get(), options, error) : nullptr;
}

// The caller's info is both request and answer: it goes to the plug as it stands, while the
// imports build their own.
int32_t zelGetImageInfoRef(PlugTable* table, ZelFSRef* file, ImageInfo* info) {
    return CodeOr(kImagingOpen, [&]() -> int32_t {
        const FileStream stream = OpenStream(file, kStreamReadOnly);
        int32_t error = 0;
        const FileImage image(zelIOOpenImage(table, stream.get(), info, kFormatAny, &error));
        return image ? 0 : error;
    });
}

int32_t zelGetImageInfo(PlugTable* table, const ZelFileSpec* file, ImageInfo* info) {
    const FileReference reference = ReferenceTo(file);
    return reference ? zelGetImageInfoRef(table, reference.get(), info) : kImagingFailed;
}
