// For tests: pictures that are opened and developed through the exports, and their results in a plain form.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/scaling/resample.h"
#include "raw/raw.h"
#include "raw/test_dng.h"

#include <gtest/gtest.h>

namespace raw {

using Levels = std::array<int32_t, 3>; // blue, green, red

// A copy of an 8-bit picture.
struct Shot {
    Size size;
    std::vector<uint8_t> bytes; // as the library lays them out

    Shot() = default;
    Shot(const uint8_t* picture, Size size)
        : size(size), bytes(picture, picture + PaddedRowBytes(size.width) * size.height) {}
    template <std::invocable<int32_t, int32_t> Draw>
    Shot(Size size, Draw draw) : size(size), bytes(PaddedRowBytes(size.width) * size.height) {
        for (int32_t y = 0; y < size.height; ++y)
            for (int32_t x = 0; x < size.width; ++x)
                std::ranges::copy(Levels(draw(x, y)), &bytes[Offset(x, y)]);
    }

    // The bottom row is stored first: in a picture of three rows, row 0 begins after two padded
    // rows.
    size_t Offset(int32_t x, int32_t y) const {
        return (size.height - 1 - y) * PaddedRowBytes(size.width) + 3 * x;
    }
    Levels At(int32_t x, int32_t y) const {
        const uint8_t* pixel = &bytes[Offset(x, y)];
        return {pixel[0], pixel[1], pixel[2]};
    }
    // The rectangle must lie within the picture, as At doesn't check its coordinates.
    Shot Part(Rect rect) const {
        return {SizeOf(rect), [&](int32_t x, int32_t y) { return At(rect.left + x, rect.top + y); }};
    }
};

// The largest of any sample; 256 for pictures of different sizes.
inline int32_t Difference(const Shot& a, const Shot& b) {
    // Empty pictures count as different too. A failed conversion gives an empty Shot, and two
    // failures must not pass for a match. Padding at the row ends is compared like samples; drawn
    // shots have zeros there.
    int32_t largest = a.size == b.size && !a.bytes.empty() ? 0 : 256;
    // A start of 256 skips the loop, so b is not read beyond its end when the sizes differ.
    for (size_t i = 0; largest < 256 && i < a.bytes.size(); ++i)
        largest = std::max(largest, std::abs(a.bytes[i] - b.bytes[i]));
    return largest;
}

// Gradients, with edges and fine lines that show every slip of a pixel.
inline Levels BusyScene(int32_t x, int32_t y) {
    // The offset is 0, 25 or 50: at x = 7, y = 5 it is (1 + 1) % 3 * 25 = 50. The largest level is
    // 40 + 149 + 50 = 239, so nothing is clipped in 8 bits.
    const int32_t lines = (x / 7 + y / 5) % 3 * 25;
    return {40 + x % 150 + lines, 50 + y % 130 + lines, 60 + (x + y) % 110 + lines};
}

// A camera that sees sRGB under a light of its own. `scene` gives linear levels of 0..255 on the sensor.
template <typename Scene>
dng::TestDng MosaicOf(Size size, Scene scene, std::vector<double> pattern = {0, 1, 1, 2}) {
    // Static, because the sample function below uses it after this call has returned.
    static constexpr double kNeutral[] = {0.8, 1, 0.9};
    dng::TestDng file;
    file.size = size;
    file.tags[dng::Tag::kCfaPattern] = {dng::kByte, pattern};
    // The file names the same factors that the samples are multiplied by, so white balance can
    // undo them.
    file.tags[dng::Tag::kAsShotNeutral] = {dng::kSignedRational, {kNeutral, kNeutral + 3}};
    file.sample = [=](int32_t x, int32_t y, int32_t) {
        // The pattern counts planes from red but Levels starts with blue, hence 2 - plane. A red
        // level of 255 becomes 255 * 16 * 0.8 = 3264, which fits the 12 bits that TestDng has by
        // default.
        const auto plane = static_cast<int32_t>(pattern[y % 2 * 2 + x % 2]);
        return static_cast<uint16_t>(Levels(scene(x, y))[2 - plane] * 16 * kNeutral[plane] + 0.5);
    };
    return file;
}

// Opened, with its defaults.
class TestPhoto {
public:
    TestPhoto() { ispStartSDK(); }
    explicit TestPhoto(const Shot& pixels) : TestPhoto() {
        EXPECT_EQ(ispSetBGR24Image(&info, pixels.bytes.data(), pixels.size.width, pixels.size.height, 0),
                  kIspOk);
        EXPECT_EQ(ispSetParamDefault(&info), kIspOk);
    }
    explicit TestPhoto(std::vector<uint8_t> file) : TestPhoto() {
        // The bytes move into a member before the query, so that they live as long as info. The
        // second query is given info alone.
        file_ = std::move(file);
        EXPECT_EQ(IspQueryImageInfo(file_.data(), file_.size(), &info), kIspOk);
        EXPECT_EQ(IspQueryImageData(&info), kIspOk);
        EXPECT_EQ(ispSetParamDefault(&info), kIspOk);
    }
    // A copy would dispose of the same image a second time.
    TestPhoto(const TestPhoto&) = delete;
    // The images go first, while the SDK is still started.
    ~TestPhoto() {
        ispFreeTiffImage(&info);
        ispDisposeRawImage(&info);
        ispFinishSDK();
    }

    // The result is a copy of the export's picture, or an empty Shot after a failure.
    Shot Convert() {
        uint8_t* picture = nullptr;
        Size size;
        const int32_t status = ispConvertImageByParam(&info, 0, &picture, &size.width, &size.height, nullptr);
        EXPECT_EQ(status, kIspOk);
        return status == kIspOk ? Shot(picture, size) : Shot();
    }

    // The high bytes.
    Shot Convert16() {
        uint16_t* picture = nullptr;
        Size size;
        int32_t stride = 0;
        EXPECT_EQ(ispGetTiffImageByParam(&info, 0, &picture, &size.width, &size.height, &stride), kIspOk);
        // The stride is in bytes and the pointer steps in samples of two bytes, hence the halving.
        // Row 0 is the first in memory here, unlike in the 8-bit pictures.
        return {size, [&](int32_t x, int32_t y) {
                    const uint16_t* pixel = picture + y * stride / 2 + 3 * x;
                    return Levels{pixel[0] >> 8, pixel[1] >> 8, pixel[2] >> 8};
                }};
    }

    // Another export with the same signature can be given in place of the usual one. The shot
    // starts black, so pixels that the export doesn't write stay 0.
    Shot Rectangle(Rect rect, decltype(ispConvertRectImage)* convert = ispConvertRectImage) {
        Shot shot(SizeOf(rect), [](int32_t, int32_t) { return Levels{}; });
        EXPECT_EQ(convert(&info, shot.bytes.data(), static_cast<int32_t>(PaddedRowBytes(rect.Width())),
                          rect.left, rect.right, rect.top, rect.bottom),
                  kIspOk);
        return shot;
    }

    // The asked size goes in by pointer, and the shot takes it as the export leaves it.
    Shot Refresh(Size size) {
        uint8_t* picture = nullptr;
        const int32_t status = ispGetRefreshThumbImage(&info, nullptr, &picture, &size.width, &size.height);
        EXPECT_EQ(status, kIspOk);
        return status == kIspOk ? Shot(picture, size) : Shot();
    }

    void Show(Rect region, int32_t shift) {
        Size size = Reduced(SizeOf(region), shift);
        EXPECT_EQ(ispSetRectRegion(&info, region.left, region.right, region.top, region.bottom, &size.width,
                                   &size.height),
                  kIspOk);
    }

    Shot Thumbnail() const { return {info.thumbnail, {info.thumbnailWidth, info.thumbnailHeight}}; }
    ParamRecord& Record() { return info.context->Current(); }

    RawImageInfo info{};

private:
    std::vector<uint8_t> file_;
};

// Gives the switches of the process their defaults back.
class DevelopmentTest : public testing::Test {
protected:
    void TearDown() override { switches = {}; }
};

} // namespace raw
