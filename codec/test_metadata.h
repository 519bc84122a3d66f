// For tests: pictures with all that cameras and people write into them, and the way of information items from
// one file to the next.
#pragma once

#include "codec/test_pictures.h"
#include "outside/zelsys/zelsys.h"
#include "platform/formats/color_profiles.h"

#include <jpeglib.h>

// The items of a file as a document keeps them.
class Items {
public:
    ~Items() {
        if (const HANDLE block = Thumbnail())
            zelHeapFree(nullptr, block);
        if (!values[kItemFlashPixFile].empty())
            zelFileDelete(reinterpret_cast<const char16_t*>(values[kItemFlashPixFile].data()));
    }
    HANDLE Thumbnail() {
        HANDLE block = nullptr;
        if (values[kItemThumbnail].size() >= sizeof block)
            std::memcpy(&block, values[kItemThumbnail].data(), sizeof block);
        return block;
    }
    void Collect(ZelIOImage* image) {
        zelIOEnumImageInfo(
            image,
            [](int32_t id, int32_t size, const void* data, void* user) {
                const auto* bytes = static_cast<const uint8_t*>(data);
                static_cast<Items*>(user)->values[id].assign(bytes, bytes + size);
            },
            this);
    }
    void HandOver(ZelIOImage* image) const {
        for (const auto& [id, value] : values) {
            if (!value.empty())
                zelIOAddImageInfo(image, id, value.data(), static_cast<int32_t>(value.size()));
        }
    }
    int Number(int id) {
        int32_t number = 0;
        std::memcpy(&number, values[id].data(), std::min<size_t>(4, values[id].size()));
        return number;
    }

    std::map<int, std::vector<uint8_t>> values;
};

// libjpeg by itself, with the settings that the reader has.
inline std::vector<uint8_t> DecodedByLibrary(const std::vector<uint8_t>& file, int divisor = 1) {
    jpeg_decompress_struct jpeg{};
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, file.data(), file.size());
    jpeg_read_header(&jpeg, TRUE);
    jpeg.scale_num = 1;
    jpeg.scale_denom = divisor;
    jpeg.do_fancy_upsampling = FALSE;
    jpeg_start_decompress(&jpeg);
    std::vector<uint8_t> pixels(size_t{jpeg.output_width} * jpeg.output_height * 3);
    while (jpeg.output_scanline < jpeg.output_height) {
        JSAMPROW row = &pixels[size_t{jpeg.output_scanline} * jpeg.output_width * 3];
        jpeg_read_scanlines(&jpeg, &row, 1);
    }
    jpeg_destroy_decompress(&jpeg);
    return pixels;
}

// What opening a file gives, the picture's rows included when they are wanted.
inline ImageInfo OpenInfo(ZelIOStream& stream, Items* items, int request = 0) {
    ImageInfo info{};
    info.size = sizeof info;
    info.request = request;
    ZelIOImage* image = zelIOOpenImage(nullptr, &stream, &info, kFormatAny, nullptr);
    if (image && items)
        items->Collect(image);
    zelIOCloseImage(image);
    return info;
}

inline int WriteWithItems(ZelIOStream& stream, const Picture& picture, int format, const Items& items,
                          const void* options = nullptr) {
    const ImageCreateInfo create = CreateInfoOf(picture, format, options);
    WriteLayout layout{};
    layout.size = sizeof layout;
    int32_t error = 0;
    ZelIOImage* image = zelIOCreateImage(nullptr, &stream, &create, &layout, &error);
    if (!image)
        return error;
    items.HandOver(image);
    error = zelIOStartWriteImage(image);
    if (error == 0)
        error = WriteRowsOf(image, picture, layout.rowOrder);
    zelIOCloseImage(image);
    return error;
}

// A real profile that is too long for one segment.
inline std::vector<uint8_t> LongProfile() {
    char folder[1024];
    DWORD size = sizeof folder;
    GetColorDirectoryA(nullptr, folder, &size);
    std::vector<uint8_t> profile = ReadFileBytes(std::string(folder) + "/sRGB Color Space Profile.icm");
    profile.resize(70000, 7);
    const uint32_t declared = __builtin_bswap32(70000);
    std::memcpy(profile.data(), &declared, 4);
    return profile;
}

// Every kind of metadata, big-endian, with a thumbnail of 160 x 120. The lens is in a tag without an item.
// The file is "camera.jpg" in the folder, beside "profile.icc".
inline std::vector<uint8_t> CameraJpeg(const TestFolder& folder, int width = 640, int height = 480) {
    const std::string path = folder.File("camera.jpg");
    static std::map<std::pair<int, int>, std::vector<uint8_t>> made; // exiftool takes its time
    std::vector<uint8_t>& file = made[{width, height}];
    WriteFileBytes(folder.File("profile.icc"), LongProfile());
    if (!file.empty()) {
        WriteFileBytes(path, file);
        return file;
    }
    const std::string size = std::to_string(width) + "x" + std::to_string(height);
    RunCommand("convert -size " + size + " gradient:red-blue -sampling-factor 2x2 -density 300 " + path);
    RunCommand("convert " + path + " -strip -quality 95 -resize 160x120! " + folder.File("small.jpg"));
    RunCommand(
        "exiftool -q -overwrite_original -ExifByteOrder=MM -Make=Acme '-Model=Eye 5' -Orientation#=6 "
        "'-Artist=Zoë' '-Copyright=(c) Zoë' -ISO=200 -ExposureTime=1/250 -FocalLength=50 -LensModel=50mm "
        "-ExposureCompensation=-0.5 '-ImageDescription=" +
        std::string(1500, 'x') +
        "' '-DateTimeOriginal=2020:01:02 03:04:05' '-UserComment=Hello there' -InteropIndex=R98 "
        "-GPSLatitude=48.5 -GPSLatitudeRef=N -GPSLongitude=11.25 -GPSLongitudeRef=E -GPSAltitude=519 "
        "'-MakerNoteUnknownText=ACME private words' -XMP:Rating=4 -XMP:Title=Alps -IPTC:Keywords=snow "
        "'-ThumbnailImage<=" +
        folder.File("small.jpg") + "' '-icc_profile<=" + folder.File("profile.icc") +
        "' '-Comment=a comment' " + path);
    return file = ReadFileBytes(path);
}

// From the start of the EXIF data. What a maker note says of places is true only while it stays there.
inline size_t PlaceOfMakerNote(const std::vector<uint8_t>& file) {
    const std::string text(file.begin(), file.end());
    return text.find("ACME private words") - text.find("Exif");
}

// Tags and their values as exiftool reads them, each on a line of its own.
inline std::string SeenByExiftool(const TestFolder& folder, const std::vector<uint8_t>& file,
                                  const std::string& tags) {
    WriteFileBytes(folder.File("seen"), file);
    RunCommand("exiftool -s -s -a -n -m " + tags + " " + folder.File("seen") + " > " + folder.File("tags"));
    const std::vector<uint8_t> text = ReadFileBytes(folder.File("tags"));
    return {text.begin(), text.end()};
}
