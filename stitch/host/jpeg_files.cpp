/*
 * Turns JPEG files into 24-bit bitmaps in global memory blocks, and a rectangle of such a bitmap
 * into a file. Each function that calls libjpeg sets its jump target before it creates the
 * library's object, so a fatal error lands where that object is destroyed and failure is returned.
 * Reading and writing find their rows through RowAt, which sets the layout for both. SaveJpeg
 * gives the file its final name only after closing it.
 */
#include "stitch/host/jpeg_files.h"

#include "platform/bitmaps.h"
#include "platform/memory.h"

#include <csetjmp>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <system_error>

#include <jpeglib.h>

namespace {

constexpr int kQuality = 95;

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

// libjpeg leaves through a jump: between the jump's target and a call of the library stands nothing that
// would have to be destroyed.
struct Errors : jpeg_error_mgr {
    std::jmp_buf target;

    // The defaults must be filled in first, or they would overwrite the two handlers below. The
    // default error_exit ends the whole process.
    Errors() {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr info) { std::longjmp(static_cast<Errors*>(info->err)->target, 1); };
        output_message = [](j_common_ptr) {};
    }
};

// Rows are padded to a multiple of four bytes, as bitmaps demand: 5 pixels take 15 bytes, and (15
// + 3) / 4 * 4 gives 16.
size_t RowBytes(int width) {
    return (size_t(width) * 3 + 3) / 4 * 4;
}

uint8_t* RowAt(uint8_t* block, int width, int y) {
    return block + sizeof(BITMAPINFOHEADER) + RowBytes(width) * y;
}

} // namespace

std::optional<PictureSize> ReadJpegSize(const std::string& path) {
    const File file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file)
        return std::nullopt;
    // Zeroed, so that destroying it after a jump does no harm even when creating it has failed.
    jpeg_decompress_struct reader{};
    Errors errors;
    reader.err = &errors;
    if (setjmp(errors.target)) {
        jpeg_destroy_decompress(&reader);
        return std::nullopt;
    }
    jpeg_create_decompress(&reader);
    jpeg_stdio_src(&reader, file.get());
    jpeg_read_header(&reader, TRUE);
    const PictureSize size{int(reader.image_width), int(reader.image_height)};
    jpeg_destroy_decompress(&reader);
    return size;
}

HANDLE LoadJpeg(const std::string& path) {
    const File file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file)
        return nullptr;
    jpeg_decompress_struct reader{};
    Errors errors;
    // Volatile, since it changes between setjmp and the jump; an ordinary local would have an
    // indeterminate value when the error branch reads it.
    HANDLE volatile picture = nullptr;
    reader.err = &errors;
    if (setjmp(errors.target)) {
        jpeg_destroy_decompress(&reader);
        if (picture)
            GlobalFree(picture);
        return nullptr;
    }
    jpeg_create_decompress(&reader);
    jpeg_stdio_src(&reader, file.get());
    jpeg_read_header(&reader, TRUE);
    // Reading the header sets a default here, so this must come after it, and before decompression
    // starts.
    reader.out_color_space = JCS_EXT_BGR;
    jpeg_start_decompress(&reader);
    const int width = int(reader.output_width), height = int(reader.output_height);
    picture = GlobalAlloc(GMEM_MOVEABLE, sizeof(BITMAPINFOHEADER) + RowBytes(width) * height);
    auto* block = static_cast<uint8_t*>(picture ? GlobalLock(picture) : nullptr);
    if (!block) {
        jpeg_destroy_decompress(&reader);
        return nullptr;
    }
    BITMAPINFOHEADER header{};
    header.biSize = sizeof header;
    header.biWidth = width;
    header.biHeight = height;
    header.biPlanes = 1;
    header.biBitCount = 24;
    header.biSizeImage = DWORD(RowBytes(width) * height);
    std::memcpy(block, &header, sizeof header);
    while (reader.output_scanline < reader.output_height) {
        // The library counts from the top, the bitmap from the bottom: of 4 rows, scanline 0 goes
        // to row 3.
        uint8_t* row = RowAt(block, width, height - 1 - int(reader.output_scanline));
        jpeg_read_scanlines(&reader, &row, 1);
    }
    jpeg_finish_decompress(&reader);
    jpeg_destroy_decompress(&reader);
    GlobalUnlock(picture);
    return picture;
}

static bool WriteJpeg(FILE* file, uint8_t* block, int width, const RECT& part) {
    jpeg_compress_struct writer{};
    Errors errors;
    writer.err = &errors;
    if (setjmp(errors.target)) {
        jpeg_destroy_compress(&writer);
        return false;
    }
    jpeg_create_compress(&writer);
    jpeg_stdio_dest(&writer, file);
    writer.image_width = JDIMENSION(part.right - part.left);
    writer.image_height = JDIMENSION(part.bottom - part.top);
    writer.input_components = 3;
    writer.in_color_space = JCS_EXT_BGR;
    jpeg_set_defaults(&writer);
    jpeg_set_quality(&writer, kQuality, TRUE);
    jpeg_start_compress(&writer, TRUE);
    while (writer.next_scanline < writer.image_height) {
        // For a part with top 2 and bottom 10, scanline 0 is row 9 and the last one, 7, is row 2.
        uint8_t* row = RowAt(block, width, part.bottom - 1 - int(writer.next_scanline)) + part.left * 3;
        jpeg_write_scanlines(&writer, &row, 1);
    }
    jpeg_finish_compress(&writer);
    jpeg_destroy_compress(&writer);
    return true;
}

bool SaveJpeg(const std::string& path, HANDLE picture, const RECT& part) {
    auto* block = static_cast<uint8_t*>(GlobalLock(picture));
    if (!block)
        return false;
    BITMAPINFOHEADER header;
    std::memcpy(&header, block, sizeof header);
    const std::string unfinished = path + ".part";
    File file(std::fopen(unfinished.c_str(), "wb"), std::fclose);
    bool saved = file && WriteJpeg(file.get(), block, header.biWidth, part);
    GlobalUnlock(picture);
    // Buffered bytes may fail to reach the disk only at closing, so its result counts too. The
    // release keeps the pointer from closing the file again.
    saved = file && std::fclose(file.release()) == 0 && saved;
    std::error_code error;
    if (saved)
        std::filesystem::rename(unfinished, path, error);
    if (saved && !error)
        return true;
    std::filesystem::remove(unfinished, error);
    return false;
}
