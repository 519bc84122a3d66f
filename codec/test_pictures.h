// For tests, benchmarks and fuzz targets: pictures in memory, streams over growing memory, and the way of a
// picture through the zelIO functions.
#pragma once

#include "codec/codec.h"
#include "platform/kernel/test_folder.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <vector>

struct BytesStream : ZelIOStream {
    explicit BytesStream(std::vector<uint8_t> content = {}, std::u16string name = {})
        : ZelIOStream{}, bytes(std::move(content)), name(std::move(name)) {
        // A lambda without captures becomes a plain function pointer and finds its data through
        // self, so a copied stream works on its own bytes and position. Reading and writing share
        // that one position; after writing it stays behind the last byte until someone seeks.
        read = [](ZelIOStream* self, void* to, uint32_t count) {
            auto& stream = *static_cast<BytesStream*>(self);
            const int64_t left = static_cast<int64_t>(stream.bytes.size()) - stream.position;
            // After a seek past the end, left is negative and the clamp makes it 0. With 10 bytes,
            // position 8 and count 5, part is 2.
            const uint32_t part = static_cast<uint32_t>(std::clamp<int64_t>(left, 0, count));
            // An empty vector may have a null data pointer, and a position past the end would
            // point outside, so nothing is copied for 0 bytes.
            if (part > 0)
                std::memcpy(to, stream.bytes.data() + stream.position, part);
            stream.position += part;
            return part;
        };
        write = [](ZelIOStream* self, const void* from, uint32_t count) {
            auto& stream = *static_cast<BytesStream*>(self);
            const int64_t room = stream.capacity - stream.position;
            // With capacity 100, position 90 and count 30, just 10 bytes are taken; the short
            // count is the sign of the full disk.
            const uint32_t part = static_cast<uint32_t>(std::clamp<int64_t>(room, 0, count));
            // The vector must grow before the copy. It never shrinks here, so overwriting in the
            // middle keeps what follows, and a gap left by a seek past the end is filled with
            // zeros.
            stream.bytes.resize(std::max<size_t>(stream.bytes.size(), stream.position + part));
            std::copy_n(static_cast<const uint8_t*>(from), part, stream.bytes.begin() + stream.position);
            stream.position += part;
            return part;
        };
        seek = [](ZelIOStream* self, int64_t offset, int32_t origin) {
            auto& stream = *static_cast<BytesStream*>(self);
            const int64_t size = static_cast<int64_t>(stream.bytes.size());
            // Origin 1 counts from the position, 2 from the end, and other values from the start:
            // offset -8 with origin 2 in 100 bytes leads to 92.
            const int64_t target = offset + (origin == 1 ? stream.position : origin == 2 ? size : 0);
            // A target before the start leaves the position as it was and returns -1. A target
            // past the end is accepted.
            if (target >= 0)
                stream.position = target;
            return target < 0 ? -1 : target;
        };
        getName = [](ZelIOStream* self, char16_t* to) {
            const auto& text = static_cast<BytesStream*>(self)->name;
            // The ending zero is copied too, so the buffer needs size() + 1 units. An empty name
            // still writes its zero, but the result is 0.
            std::copy_n(text.c_str(), text.size() + 1, to);
            return text.empty() ? 0 : 1;
        };
    }

    std::vector<uint8_t> bytes;
    std::u16string name;
    int64_t position = 0;
    int64_t capacity = INT64_MAX; // a disk that becomes full
};

// A file that can't be opened gives an empty vector.
inline std::vector<uint8_t> ReadFileBytes(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline void WriteFileBytes(const std::string& path, const std::vector<uint8_t>& bytes) {
    // The stream is a temporary, so the file is flushed and closed at the end of this statement,
    // before a command that follows opens it. An existing file is replaced.
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
}

// Rows packed, top row first, each plane behind the one before.
struct Picture {
    int width = 0, height = 0;
    int colorModel = kColorRgb;
    int bits = 24; // as in ImageInfo
    int planes = 1;
    std::vector<PaletteColor> palette;
    std::vector<uint8_t> pixels;
    int error = 0;
    // ReadPicture has both structures filled, and ReadRowsOf takes the layout of the pixels from
    // them. MakePicture leaves them zeroed.
    ImageInfo info{};
    RowFormat rows{};

    // The bits are those of a pixel within one plane: 131 pixels of 24 bits take 393 bytes, while
    // planes of 8 bits take 131 bytes each.
    size_t RowBytes() const { return static_cast<size_t>(width) * bits / 8; }

    // As red, green, blue bytes whatever the layout; alpha is left out.
    std::vector<uint8_t> Rgb() const {
        std::vector<uint8_t> out;
        const size_t count = static_cast<size_t>(width) * height;
        const size_t plane = RowBytes() * height;
        for (size_t i = 0; i < count; i++) {
            const uint8_t* at = &pixels[i * (bits / 8)];
            if (colorModel == kColorPalette) {
                // An index beyond the palette gives an empty color instead of a read outside the
                // vector.
                const PaletteColor color = at[0] < palette.size() ? palette[at[0]] : PaletteColor{};
                out.insert(out.end(), {color.red, color.green, color.blue});
            } else if (colorModel == kColorPlanar) {
                // The three samples of a pixel lie one whole plane apart.
                out.insert(out.end(), {at[0], at[plane], at[2 * plane]});
            } else if (colorModel == kColorGrey) {
                // Of a grey sample with 16 bits, low byte first, this takes the high byte at[1];
                // with 8 bits it is at[0].
                const uint8_t grey = at[bits / 8 - 1];
                out.insert(out.end(), {grey, grey, grey});
            } else {
                // Pixels are stored blue first. With 32 bits the fourth byte only widens the step
                // to the next pixel.
                out.insert(out.end(), {at[2], at[1], at[0]});
            }
        }
        return out;
    }
};

// A soft scene with an edge; smooth enough to survive JPEG.
inline Picture MakePicture(int width, int height, int colorModel = kColorRgb, int colors = 256) {
    Picture picture;
    picture.width = width;
    picture.height = height;
    picture.colorModel = colorModel;
    picture.bits = colorModel == kColorRgb ? 24 : 8;
    for (int y = 0; y < height; y++) {
        for (int x = 0; x < width; x++) {
            // Both ramps run from 0 to 255: with width 131, x = 130 gives 130 * 255 / 130 = 255.
            // The max keeps a picture of one column or row from dividing by zero.
            const int a = x * 255 / std::max(1, width - 1), b = y * 255 / std::max(1, height - 1);
            // This step right of the middle is the edge. The sum below reaches at most 510 / 4 +
            // 40 = 167, so it can't overflow the byte.
            const int shade = x > width / 2 ? 40 : 0;
            if (colorModel == kColorRgb) {
                picture.pixels.insert(picture.pixels.end(), {static_cast<uint8_t>(a), static_cast<uint8_t>(b),
                                                             static_cast<uint8_t>((a + b) / 4 + shade)});
            } else {
                // The scaling keeps indices below the number of colors: for 200 colors the largest
                // is 255 * 200 / 256 = 199.
                picture.pixels.push_back(static_cast<uint8_t>((a + b) / 2 * colors / 256));
            }
        }
    }
    if (colorModel == kColorPalette) {
        for (int i = 0; i < colors; i++) {
            const auto level = static_cast<uint8_t>(i * 255 / std::max(1, colors - 1));
            picture.palette.push_back(
                {static_cast<uint8_t>(255 - level), static_cast<uint8_t>(level / 2), level, 0});
        }
    }
    return picture;
}

// Reads the flattened picture, or the current layer, in uneven batches.
inline bool ReadRowsOf(ZelIOImage* image, Picture& picture, int batch = 7) {
    // The row format must have been filled by zelIOStartReadImage, since size, row order and plane
    // count come from it.
    const RowFormat& rows = picture.rows;
    picture.width = rows.rect.right - rows.rect.left;
    picture.height = rows.rect.bottom - rows.rect.top;
    picture.colorModel = picture.info.colorModel;
    picture.bits = picture.info.bits;
    picture.planes = rows.planeCount;
    if (picture.colorModel == kColorPalette) {
        // A palette that comes with the rows wins over the one in the image information.
        const PaletteColor* colors = rows.hasPalette ? rows.palette : picture.info.palette;
        const int count = rows.hasPalette ? rows.paletteCount : picture.info.paletteCount;
        picture.palette.assign(colors, colors + std::clamp(count, 0, 256));
    }
    // RowBytes depends on the width and bits set above, so this can't move up.
    const size_t rowBytes = picture.RowBytes();
    const size_t planeBytes = rowBytes * picture.height;
    // The buffer gets rowStep more bytes behind the last plane, so a last row written longer than
    // its packed bytes stays inside.
    const size_t slack = std::max<size_t>(0, rows.rowStep);
    picture.pixels.assign(planeBytes * picture.planes + slack, 0);
    for (int done = 0; done < picture.height;) {
        // For 67 rows this makes nine batches of 7 and one of 4, so the plug has to cope with a
        // batch that is cut short.
        const int count = std::min(batch, picture.height - done);
        uint8_t* planes[8] = {};
        const bool up = rows.rowOrder == kBottomRowFirst;
        // Bottom row first, each batch starts at its lowest row and steps upwards: with 67 rows
        // and 7 done, first is 59. Either way the pixels end up top row first.
        const int first = up ? picture.height - 1 - done : done;
        for (int i = 0; i < picture.planes; i++)
            planes[i] = picture.pixels.data() + i * planeBytes + first * rowBytes;
        const int32_t step = static_cast<int32_t>(rowBytes);
        const int moved = zelIOReadRows(image, count, planes, up ? -step : step);
        if (moved <= 0) {
            picture.error = moved;
            return false;
        }
        // Fewer rows than asked for may arrive; the next batch goes on behind those.
        done += moved;
    }
    // Cuts off the spare bytes, so that the size is exactly that of the planes.
    picture.pixels.resize(planeBytes * picture.planes);
    return true;
}

inline Picture ReadPicture(PlugTable* table, ZelIOStream& stream, int format = kFormatAny) {
    Picture picture;
    // Both structures carry their own size, which is set before the calls that fill them.
    picture.info.size = sizeof(ImageInfo);
    picture.rows.size = sizeof(RowFormat);
    ZelIOImage* image = zelIOOpenImage(table, &stream, &picture.info, format, &picture.error);
    if (!image)
        return picture;
    // Rows can be read only after this call has told their layout. The image is closed below even
    // when starting fails.
    picture.error = zelIOStartReadImage(image, &picture.rows);
    if (picture.error == 0)
        ReadRowsOf(image, picture);
    zelIOCloseImage(image);
    return picture;
}

inline ImageCreateInfo CreateInfoOf(const Picture& picture, int format, const void* options = nullptr) {
    ImageCreateInfo create{};
    create.size = sizeof create;
    create.format = format;
    create.colorModel = picture.colorModel;
    create.bits = picture.bits;
    create.hasPalette = !picture.palette.empty();
    create.paletteCount = static_cast<int32_t>(picture.palette.size());
    // The palette is copied into an array within the structure, so it must not be longer than that
    // array.
    std::copy(picture.palette.begin(), picture.palette.end(), create.palette);
    create.width = picture.width;
    create.height = picture.height;
    create.channelCount = picture.colorModel == kColorPlanar ? 3 : 1;
    // Only the pointer is kept; the options must outlive the use of the result.
    create.options = options;
    return create;
}

// Hands over all rows in the order that the plug asks for; 0 or the error.
inline int WriteRowsOf(ZelIOImage* image, const Picture& picture, int rowOrder, int batch = 7) {
    std::vector<uint8_t> copy = picture.pixels; // plugs may change what they are given
    const size_t rowBytes = picture.RowBytes();
    const size_t planeBytes = rowBytes * picture.height;
    // Spare bytes behind the last row leave room for a plug that touches more than the packed row.
    copy.resize(copy.size() + rowBytes + 64);
    for (int done = 0; done < picture.height;) {
        const int count = std::min(batch, picture.height - done);
        uint8_t* planes[8] = {};
        const bool up = rowOrder == kBottomRowFirst;
        // Same walk as in ReadRowsOf: bottom row first starts at the last row and goes on with a
        // negative step.
        const int first = up ? picture.height - 1 - done : done;
        for (int i = 0; i < picture.planes; i++)
            planes[i] = copy.data() + i * planeBytes + first * rowBytes;
        const int32_t step = static_cast<int32_t>(rowBytes);
        const int moved = zelIOWriteRows(image, count, planes, up ? -step : step);
        if (moved <= 0)
            return moved;
        done += moved;
    }
    return 0;
}

// Writes the flattened picture with its items; 0 or the error.
inline int WritePicture(PlugTable* table, ZelIOStream& stream, const Picture& picture, int format,
                        const void* options = nullptr, const std::map<int, int>& items = {}) {
    const ImageCreateInfo create = CreateInfoOf(picture, format, options);
    WriteLayout layout{};
    layout.size = sizeof layout;
    int32_t error = 0;
    // The call also fills layout, whose row order WriteRowsOf follows below.
    ZelIOImage* image = zelIOCreateImage(table, &stream, &create, &layout, &error);
    if (!image)
        return error;
    // Items are added after the image is created and before writing starts. Each one is passed as
    // the four bytes of an int.
    for (const auto& [id, value] : items)
        zelIOAddImageInfo(image, id, &value, sizeof value);
    error = zelIOStartWriteImage(image);
    if (error == 0)
        error = WriteRowsOf(image, picture, layout.rowOrder);
    zelIOCloseImage(image);
    return error;
}

// What ImageMagick sees in a file: red, green, blue bytes, top row first.
inline std::vector<uint8_t> RgbSeenByMagick(const TestFolder& folder, const std::vector<uint8_t>& file,
                                            const std::string& extension) {
    WriteFileBytes(folder.File("in." + extension), file);
    const std::string out = folder.File("out.rgb");
    // Several cases share one folder. Without this, a failed command would leave the result of the
    // case before to be read again.
    std::remove(out.c_str());
    RunCommand("convert '" + folder.File("in." + extension) +
               "' -auto-orient -alpha off -depth 8 rgb:" + out);
    return ReadFileBytes(out);
}

// The picture as ImageMagick writes it, with its own arguments for the output.
inline std::vector<uint8_t> MadeByMagick(const TestFolder& folder, const Picture& picture,
                                         const std::string& arguments, const std::string& extension) {
    // The raw file has no header, so the command below must be told its width, height and depth.
    WriteFileBytes(folder.File("source.rgb"), picture.Rgb());
    const std::string out = folder.File("made." + extension);
    std::remove(out.c_str());
    // The arguments stand behind the input, so they act on the loaded picture and on how it is
    // written.
    RunCommand("convert -size " + std::to_string(picture.width) + "x" + std::to_string(picture.height) +
               " -depth 8 rgb:'" + folder.File("source.rgb") + "' " + arguments + " '" + out + "'");
    return ReadFileBytes(out);
}
