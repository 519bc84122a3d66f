// PNG over libpng. Rows pass straight between libpng and the caller; only interlaced pictures are held whole.
#include "codec/bytes.h"
#include "codec/format_plug.h"
#include "codec/plugins/pack.h"
#include "outside/zelsys/zelsys.h"
#include "platform/background_work.h"

#include <png.h>

#include <optional>

namespace {

// Deflate cannot pack more than this into a byte, so a larger picture than that is a lie.
constexpr int64_t kMostOfDeflate = 1100;

// Chunks that are of no use here. Passed over unread, they cost no memory whatever length they claim.
constexpr png_byte kIgnoredChunks[] = "bKGD\0cHRM\0eXIf\0hIST\0iCCP\0iTXt\0oFFs\0pCAL\0sBIT\0sCAL\0sPLT\0"
                                      "tEXt\0tIME\0zTXt";

// ReadInfo or StartWriteImage creates the libpng state, and the destructor frees it by the mode.
// Rows go by in order, counted by row_. Interlaced pictures go through frame_: reading fills it at
// the first ReadRows, writing empties it at the last WriteRows.
class PngFormat : public Format {
public:
    static constexpr SaveListEntry kSaveList[] = {{kColorRgb, 24}, {kColorGrey, 8}, {kColorPalette, 8}};

    using Format::Format;
    ~PngFormat();

    void ReadInfo();
    void EnumImageInfo(InfoItemCallback callback, void* user) { resolution_.Report(callback, user); }
    void StartReadImage(RowFormat& rows);
    int ReadRows(int count, uint8_t* const* planes, int step);

    void CreateImage(const ImageCreateInfo& picture, WriteLayout& layout);
    bool AddImageInfo(int32_t id, const void* data, int32_t size) { return resolution_.Take(id, data, size); }
    void StartWriteImage();
    int WriteRows(int count, uint8_t* const* planes, int step);

private:
    // Errors of libpng jump back here: a step must not own anything.
    template <class Step>
    void Try(int32_t error, Step step) {
        // Comes back with 1 after an error, in a frame of C++, where throwing is allowed; an
        // exception must not pass through the C frames of libpng. The jump target is set anew for
        // each step because it dies with the Try that set it.
        if (setjmp(png_jmpbuf(png_)))
            throw CodedError(error);
        step();
    }
    void ChooseColors();
    void ReadPalette();
    void SetGamma();
    void HoldFrame(size_t rowBytes);

    png_structp png_ = nullptr;
    png_infop pngInfo_ = nullptr;
    // Libpng keeps the address of this reader, so it must stay in place as long as png_ is in use.
    std::optional<StreamReader> reader_;
    // What a written file says when the caller gives no resolution. ReadInfo replaces it.
    Resolution resolution_{200, 200};
    bool interlaced_ = false;
    int row_ = 0;
    // The whole picture when it is interlaced, else one row of two channels.
    std::optional<LargeMemory> memory_;
    std::vector<uint8_t> frame_;
    // These point into frame_, which must not be resized once they are set.
    std::vector<png_bytep> frameRows_;
};

png_voidp Allocate(png_structp, png_alloc_size_t size) {
    return zelHeapAlloc(nullptr, size, 0);
}

void Free(png_structp, png_voidp block) {
    zelHeapFree(nullptr, block);
}

// Libpng requires that its error function does not return. The jump lands in the setjmp of the Try
// that is running.
[[noreturn]] void JumpBack(png_structp png, png_const_charp) {
    png_longjmp(png, 1);
}

void Ignore(png_structp, png_const_charp) {}

void TakeBytes(png_structp png, png_bytep to, size_t count) {
    // An exception must stop here rather than run through libpng. It leaves done at 0, so it ends
    // as a short read does. The jump of png_error is made after the handler is left, not out of
    // it.
    size_t done = 0;
    try {
        done = static_cast<StreamReader*>(png_get_io_ptr(png))->Read(to, count);
    } catch (...) {
    }
    if (done != count)
        png_error(png, "Read Error");
}

void PutBytes(png_structp png, png_bytep from, size_t count) {
    auto* stream = static_cast<ZelIOStream*>(png_get_io_ptr(png));
    // Fewer bytes than asked for count as an error.
    if (stream->write(stream, from, static_cast<uint32_t>(count)) != count)
        png_error(png, "Write Error");
}

PngFormat::~PngFormat() {
    // Libpng has a separate function for each kind of state. This body runs before the members go,
    // so reader_ is still there.
    if (png_ && mode == kPlugRead)
        png_destroy_read_struct(&png_, &pngInfo_, nullptr);
    else if (png_)
        png_destroy_write_struct(&png_, &pngInfo_);
}

// Libpng takes a whole picture as an array of row pointers, so one block is cut into rows of
// rowBytes each.
void PngFormat::HoldFrame(size_t rowBytes) {
    memory_.emplace(rowBytes * info.height);
    frame_.resize(rowBytes * info.height);
    frameRows_.resize(info.height);
    for (int y = 0; y < info.height; y++)
        frameRows_[y] = frame_.data() + y * rowBytes;
}

// ---- Reading

void PngFormat::ReadInfo() {
    png_ =
        png_create_read_struct_2(PNG_LIBPNG_VER_STRING, nullptr, JumpBack, Ignore, nullptr, Allocate, Free);
    pngInfo_ = png_ ? png_create_info_struct(png_) : nullptr;
    // If only the second call failed, png_ is set all the same and the destructor frees it.
    if (!pngInfo_)
        throw CodedError(kErrorMemory);
    reader_.emplace(stream);
    png_set_read_fn(png_, &*reader_, TakeBytes);
    int64_t storedRowBytes = 0; // before samples of a few bits become bytes
    Try(kErrorUnsupported, [&] {
        // Each name takes five bytes, four letters and a zero, the last zero being that of the
        // string itself: 70 / 5 = 14 names. It must be set before png_read_info, which already
        // meets such chunks.
        png_set_keep_unknown_chunks(png_, PNG_HANDLE_CHUNK_NEVER, kIgnoredChunks, sizeof kIgnoredChunks / 5);
        png_read_info(png_, pngInfo_);
        // Taken before any transformation is asked for, because deflate packed the stored form:
        // 800 pixels of 1 bit are 100 bytes here and 800 later.
        storedRowBytes = static_cast<int64_t>(png_get_rowbytes(png_, pngInfo_));
        info.width = static_cast<int32_t>(png_get_image_width(png_, pngInfo_));
        info.height = static_cast<int32_t>(png_get_image_height(png_, pngInfo_));
        resolution_ = {Resolution::FromMetre(png_get_x_pixels_per_meter(png_, pngInfo_)),
                       Resolution::FromMetre(png_get_y_pixels_per_meter(png_, pngInfo_))};
        interlaced_ = png_get_interlace_type(png_, pngInfo_) != PNG_INTERLACE_NONE;
        // Transformations must be chosen after the head is read and before png_read_update_info,
        // which settles them and the new row length.
        ChooseColors();
        png_set_bgr(png_);
        SetGamma();
        png_set_interlace_handling(png_);
        png_read_update_info(png_, pngInfo_);
        if (info.colorModel == kColorPalette)
            ReadPalette();
    });
    // Stands before any ReadRows, and so before HoldFrame asks for memory by the size the head
    // claims.
    CheckSize(storedRowBytes * info.height, kMostOfDeflate);
    info.format = kFormatPng;
    info.layerOrder = 1;
    info.plugWord = 1;
    info.request = 0;
    info.compression = 5;
}

// Rows come with 8 bits a sample; palette pixels as one byte each.
void PngFormat::ChooseColors() {
    info.channelCount = 1;
    info.bits = 8;
    // 16 bit samples keep their high byte, and indices of 1, 2 or 4 bits are spread to a byte each
    // without changing their value.
    png_set_strip_16(png_);
    png_set_packing(png_);
    switch (png_get_color_type(png_, pngInfo_)) {
    case PNG_COLOR_TYPE_GRAY:
        // Grey needs scaling as well as spreading: white of a 1 bit picture must become 255, not
        // 1.
        png_set_expand_gray_1_2_4_to_8(png_);
        info.colorModel = kColorGrey;
        break;
    case PNG_COLOR_TYPE_GRAY_ALPHA:
        info.colorModel = kColorGrey;
        // Grey and alpha go to the caller as two planes of 8 bits, so bits stays 8.
        info.channelCount = 2;
        break;
    case PNG_COLOR_TYPE_PALETTE:
        info.colorModel = kColorPalette;
        break;
    case PNG_COLOR_TYPE_RGB:
        info.colorModel = kColorRgb;
        info.bits = 24;
        break;
    // What is left is colour with alpha, which stays in the pixel as its fourth byte.
    default:
        info.colorModel = kColorRgb;
        info.bits = 32;
    }
}

// Libpng has corrected its gamma once the transformations are settled.
void PngFormat::ReadPalette() {
    png_colorp colors = nullptr;
    int count = 0;
    png_get_PLTE(png_, pngInfo_, &colors, &count);
    info.hasPalette = 1;
    // Without a palette count is still 0, and colors is not touched.
    info.paletteCount = std::clamp(count, 0, 256);
    for (int i = 0; i < info.paletteCount; i++)
        info.palette[i] = {colors[i].blue, colors[i].green, colors[i].red, 0};
}

void PngFormat::SetGamma() {
    constexpr double kScreenGamma = 2.2, kUsualFileGamma = 0.45455;
    // The product with the screen's 2.2 is almost exactly 1, so a file that says nothing, or says
    // sRGB, is left unchanged. If there is no gAMA chunk, png_get_gAMA leaves this value alone.
    double gamma = kUsualFileGamma;
    if (!png_get_valid(png_, pngInfo_, PNG_INFO_sRGB))
        png_get_gAMA(png_, pngInfo_, &gamma);
    png_set_gamma(png_, kScreenGamma, gamma);
}

void PngFormat::StartReadImage(RowFormat& rows) {
    rows.planeCount = info.channelCount;
    rows.hasMask = info.bits == 32 || info.channelCount == 2;
    CopyPalette(rows);
    // Made in 64 bits, since width times bits can pass 32 bits before the division. 100 pixels of
    // 24 bits give 300.
    rows.rowStep = static_cast<int32_t>(int64_t{info.width} * info.bits / 8);
}

int PngFormat::ReadRows(int count, uint8_t* const* planes, int step) {
    // Asking past the last row gives fewer rows, and 0 at the end.
    count = std::min(count, info.height - row_);
    if (!reader_ || count <= 0)
        return 0;
    // The length after the transformations, as libpng delivers it.
    const size_t rowBytes = png_get_rowbytes(png_, pngInfo_);
    const bool twoPlanes = info.channelCount == 2;
    // The passes of an interlaced picture are spread over its whole height, so even the first row
    // needs everything decoded. It happens once; later calls find frame_ filled.
    if (interlaced_ && frame_.empty()) {
        HoldFrame(rowBytes);
        Try(kErrorUnsupported, [&] { png_read_image(png_, frameRows_.data()); });
    } else if (twoPlanes && frame_.empty()) {
        frame_.resize(rowBytes);
    }
    // The common case has no copy: libpng writes straight into the caller's rows.
    if (!interlaced_ && !twoPlanes) {
        Try(kErrorUnsupported, [&] {
            for (int i = 0; i < count; i++)
                png_read_row(png_, RowOf(planes, 0, i, step), nullptr);
        });
        // Moved on only after success, as a failed step throws before this.
        row_ += count;
        return count;
    }
    for (int i = 0; i < count; i++, row_++) {
        const uint8_t* from = interlaced_ ? frameRows_[row_] : frame_.data();
        if (!interlaced_)
            Try(kErrorUnsupported, [&] { png_read_row(png_, frame_.data(), nullptr); });
        uint8_t* to = RowOf(planes, 0, i, step);
        // The bytes come in pairs, grey then alpha, and are dealt out to planes 0 and 1.
        if (twoPlanes) {
            uint8_t* alpha = RowOf(planes, 1, i, step);
            for (int x = 0; x < info.width; x++, from += 2) {
                to[x] = from[0];
                alpha[x] = from[1];
            }
        } else {
            std::memcpy(to, from, rowBytes);
        }
    }
    return count;
}

// ---- Writing

void PngFormat::CreateImage(const ImageCreateInfo& picture, WriteLayout& layout) {
    if (picture.bits != 8 && picture.bits != 24)
        throw CodedError(kErrorUnsupported);
    interlaced_ = OptionWord(picture.options, 1, 0) != 0;
    TakePicture(picture);
    layout.rowStep = static_cast<int32_t>(int64_t{info.width} * (info.bits / 8) + 32);
}

void PngFormat::StartWriteImage() {
    // A width of 0 means that CreateImage has not run, and a png_ already set means a second
    // start, which would lose the first state.
    if (info.width == 0 || png_)
        throw CodedError(kErrorUnsupported);
    png_ =
        png_create_write_struct_2(PNG_LIBPNG_VER_STRING, nullptr, JumpBack, Ignore, nullptr, Allocate, Free);
    pngInfo_ = png_ ? png_create_info_struct(png_) : nullptr;
    if (!pngInfo_)
        throw CodedError(kErrorMemory);
    // The empty function matters: given null, libpng would flush in its default way and take the
    // stream for a C FILE.
    png_set_write_fn(png_, stream, PutBytes, [](png_structp) {});

    const bool palette = info.bits == 8 && info.hasPalette && info.paletteCount > 0;
    // Up to 2 colours take 1 bit, 3 to 16 take 4, and more take 8. Grey and true colour have 8 a
    // sample.
    const int depth = !palette || info.paletteCount > 16 ? 8 : info.paletteCount < 3 ? 1 : 4;
    png_color colors[256];
    for (int i = 0; i < info.paletteCount; i++)
        colors[i] = {info.palette[i].red, info.palette[i].green, info.palette[i].blue};
    // Outside the step below, since it allocates and may throw.
    if (interlaced_)
        HoldFrame(static_cast<size_t>(info.width) * (info.bits / 8));
    Try(kErrorWrite, [&] {
        // Libpng on its own refuses sides above a million.
        png_set_user_limits(png_, PNG_UINT_31_MAX, PNG_UINT_31_MAX);
        png_set_compression_buffer_size(png_, 64 * 1024);
        png_set_IHDR(png_, pngInfo_, info.width, info.height, depth,
                     info.bits == 24 ? PNG_COLOR_TYPE_RGB
                     : palette       ? PNG_COLOR_TYPE_PALETTE
                                     : PNG_COLOR_TYPE_GRAY,
                     interlaced_ ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                     PNG_FILTER_TYPE_DEFAULT);
        // Palette and resolution must be set before png_write_info, which writes them.
        if (palette)
            png_set_PLTE(png_, pngInfo_, colors, info.paletteCount);
        png_set_pHYs(png_, pngInfo_, Resolution::ToMetre(resolution_.x), Resolution::ToMetre(resolution_.y),
                     PNG_RESOLUTION_METER);
        png_write_info(png_, pngInfo_);
        // These concern the rows that follow, not the head: the caller gives one byte a pixel,
        // which libpng packs to the depth, and blue first.
        png_set_packing(png_);
        png_set_bgr(png_);
    });
}

int PngFormat::WriteRows(int count, uint8_t* const* planes, int step) {
    count = std::min(count, info.height - row_);
    if (!png_ || count <= 0)
        return 0;
    // Rows are just collected here; libpng gets them with the last one.
    if (interlaced_) {
        for (int i = 0; i < count; i++)
            std::memcpy(frameRows_[row_ + i], RowOf(planes, 0, i, step), frame_.size() / info.height);
    }
    Try(kErrorWrite, [&] {
        for (int i = 0; i < count && !interlaced_; i++)
            png_write_row(png_, RowOf(planes, 0, i, step));
        // The end of the file is written by the call that brings the last row, so a picture cut
        // short stays without one.
        if (row_ + count < info.height)
            return;
        if (interlaced_)
            png_write_image(png_, frameRows_.data());
        // Arrays rather than literals, because png_text wants pointers to writable text. They own
        // nothing, so an error may jump over them. Set after png_write_info, the text is written
        // behind the pixels by png_write_end.
        char keyword[] = "Company", text[] = "Velsora (Mirefield)";
        png_text company{};
        company.compression = PNG_TEXT_COMPRESSION_zTXt;
        company.key = keyword;
        company.text = text;
        png_set_text(png_, pngInfo_, &company, 1);
        png_write_end(png_, pngInfo_);
    });
    row_ += count;
    return count;
}

} // namespace

// Null if another format is wanted or, for reading, if the stream does not begin with the mark.
PlugInstance* GetPngPlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    if (format != kFormatAny && format != kFormatPng)
        return nullptr;
    if (mode == kPlugRead && !BeginsWith(stream, "\x89PNG", 4))
        return nullptr;
    return MakePlug<PngFormat>(stream, mode);
}
