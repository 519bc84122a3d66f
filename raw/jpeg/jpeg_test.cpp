// The codec against libjpeg, in both directions, and against damaged streams.
#include "raw/jpeg/jpeg.h"

#include "platform/kernel/test_folder.h"
#include "raw/jpeg/decoder.h"
#include "raw/jpeg/encoder.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <gtest/gtest.h>
#include <jpeglib.h>
#include <random>

namespace raw {
namespace {

using namespace std::string_literals;

// The default for `pixels` uses the width and height, so these must stay declared before it.
struct Bitmap {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels = std::vector<uint8_t>(JpegRowStride(width) * height);

    int Stride() const { return static_cast<int>(JpegRowStride(width)); }
    // Counts y from the top although the bottom row is stored first: at 17 by 9 the stride is 52,
    // and Row(0) starts at byte 416.
    uint8_t* Row(int y) { return pixels.data() + (height - 1 - y) * Stride(); }
};

// A smooth wave, shifted from channel to channel, plus noise from 0 to noise - 1; the default of 1
// adds none. With 50 the values stay between 20 and 249, so no byte wraps. The generator starts
// from its default seed, so the same arguments give the same bitmap again.
Bitmap Waves(int width, int height, unsigned noise = 1) {
    Bitmap bitmap{width, height};
    std::minstd_rand random;
    for (int y = 0; y < height; ++y)
        for (int i = 0; i < width * 3; ++i)
            bitmap.Row(y)[i] =
                static_cast<uint8_t>(110 + 90 * std::sin(i / 3 * 0.05 + y * 0.08 + i % 3) + random() % noise);
    return bitmap;
}

// Compares only the area the two have in common, from the top left corner, so tests that care
// about the size check it themselves. The copies are needed because Row is not const.
int LargestDifference(Bitmap a, Bitmap b) {
    int largest = 0;
    for (int y = 0; y < std::min(a.height, b.height); ++y)
        for (int i = 0; i < std::min(a.width, b.width) * 3; ++i)
            largest = std::max(largest, std::abs(a.Row(y)[i] - b.Row(y)[i]));
    return largest;
}

// `adjust` runs after the defaults and before the start, so it can override quality, sampling or
// colour space. Left alone, libjpeg halves the chroma both ways. An error in libjpeg ends the
// process, as its standard handler does.
std::string TheirEncoding(Bitmap bitmap, const std::function<void(jpeg_compress_struct&)>& adjust) {
    jpeg_compress_struct codec;
    jpeg_error_mgr errors;
    codec.err = jpeg_std_error(&errors);
    jpeg_create_compress(&codec);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    // libjpeg allocates the buffer and sets `bytes` and `size` at the end. The buffer outlives the
    // codec and must be freed here.
    jpeg_mem_dest(&codec, &bytes, &size);
    codec.image_width = bitmap.width;
    codec.image_height = bitmap.height;
    codec.input_components = 3;
    codec.in_color_space = JCS_EXT_BGR;
    jpeg_set_defaults(&codec);
    adjust(codec);
    jpeg_start_compress(&codec, TRUE);
    for (int y = 0; y < bitmap.height; ++y) {
        uint8_t* row = bitmap.Row(y);
        jpeg_write_scanlines(&codec, &row, 1);
    }
    jpeg_finish_compress(&codec);
    jpeg_destroy_compress(&codec);
    std::string stream(bytes, bytes + size);
    std::free(bytes);
    return stream;
}

const uint8_t* BytesOf(const std::string& stream) {
    return reinterpret_cast<const uint8_t*>(stream.data());
}

Bitmap TheirDecoding(const std::string& stream, int shrink = 1) {
    jpeg_decompress_struct codec;
    jpeg_error_mgr errors;
    codec.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&codec);
    jpeg_mem_src(&codec, BytesOf(stream), stream.size());
    jpeg_read_header(&codec, TRUE);
    codec.out_color_space = JCS_EXT_BGR;
    // Chroma samples are repeated instead of interpolated; smoothing would add differences that
    // the tolerances below do not allow for.
    codec.do_fancy_upsampling = FALSE;
    codec.scale_denom = shrink;
    jpeg_start_decompress(&codec);
    Bitmap bitmap{static_cast<int>(codec.output_width), static_cast<int>(codec.output_height)};
    for (int y = 0; y < bitmap.height; ++y) {
        uint8_t* row = bitmap.Row(y);
        jpeg_read_scanlines(&codec, &row, 1);
    }
    jpeg_finish_decompress(&codec);
    // libjpeg reports damaged data as mere warnings, so this makes each decoding a check of the
    // stream's form too.
    EXPECT_EQ(errors.num_warnings, 0);
    jpeg_destroy_decompress(&codec);
    return bitmap;
}

// Zeros ask for the full size. The two parameters are also where the decoder leaves the real size,
// from which the bitmap is built.
std::optional<Bitmap> OurDecoding(const std::string& stream, int32_t width = 0, int32_t height = 0) {
    const std::vector<uint8_t> exact(stream.begin(), stream.end()); // nothing readable behind it
    Buffer<uint8_t> pixels;
    if (DecodeJpegToBgr(exact.data(), exact.size(), &pixels, &width, &height) != kJpegOk)
        return {};
    return Bitmap{width, height, {pixels.data(), pixels.data() + pixels.size()}};
}

// The lengths count the NUL: 5 + 1 and 13 + 1. The size of 1 by 1 merely passes the range check
// and need not match the saved bitmap. There is no thumbnail unless a test adds one.
JpegExifInfo Shot() {
    JpegExifInfo info{};
    info.width = info.height = 1;
    std::strcpy(info.make, "Maker");
    std::strcpy(info.model, "Model of 2020");
    info.makeLength = 6;
    info.modelLength = 14;
    info.exposureTime = 1.0 / 60;
    info.fNumber = 5.6;
    info.exposureBias = -0.5;
    info.focalLength = 17.96;
    std::strcpy(info.captureDate, "2020:01:02 03:04:05");
    return info;
}

JpegStatus Save(const Bitmap& bitmap, const JpegExifInfo& info, const std::string& path) {
    return WriteJpegFromTemplate(bitmap.pixels.data(), bitmap.width, bitmap.height, bitmap.Stride(), &info,
                                 path.c_str());
}

TEST(RawJpeg, DecodesAsLibjpegDoesInEverySamplingAndSize) {
    // The high digit is the horizontal factor of luma, the low digit the vertical one, as in a
    // frame header.
    for (const int sampling : {0x11, 0x21, 0x12, 0x22}) {
        for (const int shrink : {1, 2, 4, 8}) {
            if (sampling == 0x22 && shrink > 1)
                continue; // there libjpeg keeps more of the chroma
            SCOPED_TRACE(testing::Message() << std::hex << sampling << " by " << shrink);
            const std::string stream = TheirEncoding(Waves(77, 45, 50), [&](jpeg_compress_struct& codec) {
                codec.comp_info[0].h_samp_factor = sampling >> 4;
                codec.comp_info[0].v_samp_factor = sampling & 15;
                // The settings vary with the sampling, so that streams with and without restarts,
                // and with tables other than the standard ones, are all covered.
                codec.restart_interval = sampling == 0x11 ? 0 : 2;
                codec.optimize_coding = sampling == 0x21;
                jpeg_set_quality(&codec, 85, TRUE);
            });
            // Asks for the size rounded down, 38 by 22 at a shrink of 2, while libjpeg rounds up
            // to 39 by 23. The comparison covers the common part.
            const Bitmap ours = OurDecoding(stream, 77 / shrink, 45 / shrink).value();
            EXPECT_EQ(ours.width, 77 / shrink);
            EXPECT_EQ(ours.height, 45 / shrink);
            EXPECT_LE(LargestDifference(ours, TheirDecoding(stream, shrink)), 6);
        }
    }
}

TEST(RawJpeg, WhatIsDecodedExactlyIsNotDarker) {
    const std::string stream = TheirEncoding(
        Waves(77, 45, 50), [](jpeg_compress_struct& codec) { jpeg_set_quality(&codec, 85, TRUE); });
    Bitmap theirs = TheirDecoding(stream);
    Buffer<uint8_t> pixels;
    Bitmap ours{};
    ASSERT_EQ(DecodeJpegToBgr(reinterpret_cast<const uint8_t*>(stream.data()), stream.size(), &pixels,
                              &ours.width, &ours.height, nullptr, true),
              kJpegOk);
    ours.pixels.assign(pixels.data(), pixels.data() + pixels.size());
    // The differences keep their signs, so errors in both directions cancel and a steady shift
    // remains. Half a level of darkness would far exceed the 0.05 allowed.
    double sum = 0;
    for (int y = 0; y < ours.height; ++y)
        for (int i = 0; i < ours.width * 3; ++i)
            sum += ours.Row(y)[i] - theirs.Row(y)[i];
    EXPECT_NEAR(sum / (ours.width * ours.height * 3), 0, 0.05);
}

TEST(RawJpeg, RegionsInAnyOrderEqualTheirPartOfTheWhole) {
    for (const bool isGray : {false, true}) {
        const std::string stream = TheirEncoding(Waves(77, 45, 50), [&](jpeg_compress_struct& codec) {
            jpeg_set_colorspace(&codec, isGray ? JCS_GRAYSCALE : JCS_YCbCr);
            codec.restart_interval = 3;
        });
        jpeg::JpegDecoder decoder;
        ASSERT_TRUE(decoder.Open({BytesOf(stream), stream.size()}));
        EXPECT_FALSE(decoder.SetDecodeScale(3));
        // The area grows to whole MCUs and is clipped to the picture: 17 goes down to 16, 999 to
        // 77, -5 to 0, and 25 up to 32. The numbers suit both cases, MCUs of 8 pixels in grey and
        // of 16 in colour.
        EXPECT_EQ(decoder.OutputRect({17, 999, -5, 25}), (Rect{16, 77, 0, 32}));
        for (const int shrink : {2, 1}) {
            ASSERT_TRUE(decoder.SetDecodeScale(shrink));
            // DecodeJpegToBgr refuses grey streams, so there libjpeg supplies the whole and a
            // difference of 3 is allowed. In colour the codec is compared with itself and must
            // agree exactly.
            Bitmap whole =
                isGray ? TheirDecoding(stream, shrink) : OurDecoding(stream, 77 / shrink, 1).value();
            // The second area lies before the first, so the decoder has to go back; the third
            // reaches beyond the right and bottom edges.
            for (const Rect wanted : {Rect{20, 30, 17, 20}, Rect{0, 1, 0, 1}, Rect{35, 99, 9, 99}}) {
                const Rect area = decoder.OutputRect(wanted);
                Bitmap part{area.Width(), area.Height()};
                // The target starts at the top row and steps backwards, as the bitmap stores its
                // bottom row first.
                ASSERT_TRUE(decoder.DecodeJpegRegion(
                    wanted, {part.Row(0), {part.width, part.height}, -part.Stride()}));
                // A target one pixel too narrow must be refused.
                EXPECT_FALSE(decoder.DecodeJpegRegion(wanted, {nullptr, {part.width - 1, part.height}, 0}));
                // A grey region has one byte a pixel, while `whole` repeats each value three
                // times: byte i there matches byte i / 3 here.
                const int step = isGray ? 3 : 1;
                for (int y = 0; y < part.height; ++y)
                    for (int i = 0; i < part.width * 3; i += step)
                        ASSERT_NEAR(part.Row(y)[i / step], whole.Row(area.top + y)[area.left * 3 + i],
                                    isGray ? 3 : 0);
            }
        }
    }
}

TEST(RawJpeg, EncodesAsLibjpegDoesInEverySamplingAndInGray) {
    using enum jpeg::Chroma;
    // A sampling of 0 stands for grey, where the choice of chroma must not matter.
    const std::pair<jpeg::Chroma, int> kinds[] = {
        {kFull, 0x11}, {kHalfWidth, 0x21}, {kHalfHeight, 0x12}, {kHalfBoth, 0x22}, {kHalfBoth, 0}};
    for (const auto& kind : kinds)
        for (Bitmap bitmap : {Waves(1, 1), Waves(35, 17), Waves(48, 32)}) {
            const int sampling = kind.second;
            const bool isGray = sampling == 0;
            Bitmap input = bitmap;
            // For grey the first `width` bytes of each input row are the picture. libjpeg gets the
            // same values in all three channels, which leaves them unchanged as luma.
            for (int y = 0; isGray && y < bitmap.height; ++y)
                for (int x = 0; x < bitmap.width; ++x)
                    std::fill_n(bitmap.Row(y) + 3 * x, 3, input.Row(y)[x]);
            std::string ours;
            ASSERT_TRUE(
                jpeg::EncodeJpeg({input.pixels.data(), input.width, input.height, input.Stride(), isGray},
                                 kind.first, 95, {}, [&](std::span<const uint8_t> bytes) {
                                     ours.append(bytes.begin(), bytes.end());
                                     return true;
                                 }));
            const std::string theirs = TheirEncoding(bitmap, [&](jpeg_compress_struct& codec) {
                jpeg_set_quality(&codec, 95, TRUE);
                codec.comp_info[0].h_samp_factor = sampling >> 4;
                codec.comp_info[0].v_samp_factor = sampling & 15;
                // Must follow the two factors above, which are 0 for grey: setting the colour
                // space puts valid ones in their place.
                if (isGray)
                    jpeg_set_colorspace(&codec, JCS_GRAYSCALE);
            });
            // The scan header ends 14 bytes after the start of its marker: 2 for the marker, 2 for
            // the length, 1 for the count, 2 for each of three components and 3 more. With one
            // component it is 10.
            const size_t headers = theirs.find("\xFF\xDA") + (isGray ? 10 : 14);
            // Everything before the coded data must be equal byte for byte. The coefficients may
            // differ by rounding, so the data is compared only as decoded pixels.
            EXPECT_EQ(ours.substr(0, headers), theirs.substr(0, headers));
            EXPECT_LE(LargestDifference(TheirDecoding(ours), TheirDecoding(theirs)), isGray ? 12 : 8)
                << sampling;
        }
}

TEST(RawJpeg, RefusesOtherKindsAndSizesThatTheDataCannotHold) {
    const Bitmap bitmap = Waves(16, 16);
    // A progressive frame has a marker of its own, which the header reader refuses. The grey
    // stream below passes that reader and is refused because this decoding takes only YCbCr. The
    // factor of 3 after it exceeds the 2 blocks allowed for luma.
    EXPECT_FALSE(OurDecoding(TheirEncoding(bitmap, [](auto& codec) { jpeg_simple_progression(&codec); })));
    EXPECT_FALSE(
        OurDecoding(TheirEncoding(bitmap, [](auto& codec) { jpeg_set_colorspace(&codec, JCS_GRAYSCALE); })));
    EXPECT_FALSE(
        OurDecoding(TheirEncoding(bitmap, [](auto& codec) { codec.comp_info[0].h_samp_factor = 3; })));
    std::string stream = TheirEncoding(bitmap, [](auto&) {});
    // Height and width follow the marker, the length and the sample bits, hence the 5. Both become
    // 65,535, far more than the few bytes of the scan can fill.
    EXPECT_FALSE(OurDecoding(stream.replace(stream.find("\xFF\xC0") + 5, 4, 4, '\xFF')));
}

TEST(RawJpeg, SurvivesCutAndDamagedStreams) {
    const std::string stream =
        TheirEncoding(Waves(33, 40, 50), [](auto& codec) { codec.restart_interval = 2; });
    const size_t scan = stream.find("\xFF\xDA") + 14, sizeField = stream.find("\xFF\xC0") + 5;
    // A cut inside the headers must fail, but from the first byte behind the scan header on, even
    // with no coded data at all, there is a picture.
    for (size_t size = 0; size < stream.size(); ++size)
        EXPECT_EQ(OurDecoding(stream.substr(0, size)).has_value(), size >= scan) << size;
    // Twenty bytes of data do not reach the last row, which must therefore be mid-grey.
    EXPECT_EQ(OurDecoding(stream.substr(0, scan + 20)).value().Row(39)[0], 128);

    std::minstd_rand random;
    for (int round = 0; round < 3000; ++round) {
        std::string damaged = stream;
        for (int i = 0; i < 3; ++i)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        // Clears the high bytes of height and width, so neither side exceeds 255.
        damaged[sizeField] = damaged[sizeField + 2] = 0; // large pictures only cost time
        // The wanted width runs from 0 to 19, which brings in the full size as well as shrunken
        // ones. Any outcome is accepted as long as the buffer fits the size reported.
        if (const auto bitmap = OurDecoding(damaged, round % 20, 1)) {
            EXPECT_EQ(bitmap->pixels.size(), JpegRowStride(bitmap->width) * bitmap->height);
        }
    }
}

TEST(RawJpeg, LibjpegReadsWhatIsSaved) {
    const TestFolder folder;
    for (const Bitmap& bitmap : {Waves(1, 1), Waves(17, 9), Waves(70, 61, 12)}) {
        ASSERT_EQ(Save(bitmap, Shot(), folder.File("a.jpg")), kJpegOk);
        const Bitmap read = TheirDecoding(folder.Read("a.jpg"));
        EXPECT_EQ(read.width, bitmap.width);
        EXPECT_EQ(read.height, bitmap.height);
        // libjpeg is held to a closer match than our own decoder below.
        EXPECT_LE(LargestDifference(read, bitmap), 8);
        // Both fast transforms round their tables, most coarsely at this quality.
        EXPECT_LE(LargestDifference(OurDecoding(folder.Read("a.jpg")).value(), bitmap), 12);
    }
}

TEST(RawJpeg, TheExifBlockHoldsTheShotAndItsThumbnail) {
    const TestFolder folder;
    const Bitmap small = Waves(35, 21);
    JpegExifInfo info = Shot();
    info.thumbnail = small.pixels.data();
    info.thumbnailWidth = small.width;
    info.thumbnailHeight = small.height;
    info.thumbnailStride = small.Stride();
    ASSERT_EQ(Save(Waves(8, 8), info, folder.File("a.jpg")), kJpegOk);
    // The block starts behind the start of the image, the APP1 marker, the length and the 6-byte
    // signature: 2 + 2 + 2 + 6. Offsets into `block` are thus those stored in the file.
    const std::string file = folder.Read("a.jpg"), block = file.substr(12);
    const auto numberAt = [&](size_t offset) {
        const uint8_t* bytes = BytesOf(block) + offset;
        return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | bytes[3] << 24;
    };
    // Pairs of offset and expected number. The make and model point to 382 and 388, the link at 54
    // to the shot's directory, the one at 58 to the thumbnail's at 402. Then come the numerators
    // of exposure time, f-number, exposure bias and focal length, the thumbnail's offset 402 + 94,
    // and the first resolution.
    const std::pair<size_t, int> numbers[] = {{18, 382},  {30, 388},   {54, 112},  {58, 402},  {286, 16666},
                                              {294, 560}, {358, -500}, {374, 180}, {460, 496}, {480, 72}};
    for (const auto& [offset, number] : numbers)
        EXPECT_EQ(numberAt(offset), number) << offset;
    EXPECT_STREQ(&block[302], info.captureDate);
    EXPECT_EQ(block.substr(382, 20), "Maker\0Model of 2020\0"s);
    // The segment's length is big-endian, unlike the block. It is made up of its own 2 bytes, the
    // signature's 6, the 496 before the thumbnail and the thumbnail, whose length stands at 472.
    EXPECT_EQ(BytesOf(file)[4] << 8 | BytesOf(file)[5], 504 + numberAt(472));

    const std::string thumbnail = block.substr(496, numberAt(472));
    EXPECT_LE(LargestDifference(TheirDecoding(thumbnail), small), 20);
    const std::string theirs = TheirEncoding(small, [](auto& codec) {
        jpeg_set_quality(&codec, 50, TRUE);
        // The thumbnail halves its chroma in width only, so libjpeg's default of 2 rows must
        // become 1.
        codec.comp_info[0].v_samp_factor = 1;
    });
    const size_t headers = theirs.find("\xFF\xDA") + 14;
    EXPECT_EQ(thumbnail.substr(0, headers), theirs.substr(0, headers)) << "the standard tables";
}

TEST(RawJpeg, SavingReportsItsFailures) {
    const TestFolder folder;
    // One pixel more than a side may have. The folder must stay empty, as the argument is refused
    // before the file is opened.
    EXPECT_EQ(Save(Bitmap{65536, 1}, Shot(), folder.File("a.jpg")), kJpegBadArgument);
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
    const Bitmap bitmap = Waves(8, 8);
    // The link's target does not exist yet; saving must create it through the link.
    std::filesystem::create_symlink("target.jpg", folder.File("link.jpg"));
    EXPECT_EQ(Save(bitmap, Shot(), folder.File("link.jpg")), kJpegOk);
    EXPECT_EQ(Save(bitmap, Shot(), folder.File("missing/a.jpg")), kJpegCannotOpen);
    // This device opens but takes no data, so the failure shows up while writing or closing.
    EXPECT_EQ(Save(bitmap, Shot(), "/dev/full"), kJpegFailed);
    // An empty info has a width of 0 and is refused only after the file is open, hence kJpegFailed
    // instead of kJpegBadArgument.
    EXPECT_EQ(Save(bitmap, JpegExifInfo{}, folder.File("a.jpg")), kJpegFailed);
    JpegExifInfo info = Shot();
    // One more than the 64 characters the array holds.
    info.makeLength = 65;
    EXPECT_EQ(Save(bitmap, info, folder.File("a.jpg")), kJpegFailed);
}

} // namespace
} // namespace raw
