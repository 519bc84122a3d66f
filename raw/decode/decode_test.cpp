/*
 * Tests the DNG reader end to end: a TestDng describes a small picture, Write turns it into file
 * bytes, and the exported calls open and decode them. The Dng fixture holds those bytes and the
 * open image, and OpenBytes replaces both. Samples are computed from their place, so a test can
 * work out the expected value at any position. Later tests damage tags, streams and single bytes
 * and check the status that comes back.
 */
#include "raw/test_dng.h"
#include "raw/test_picture.h"

namespace raw::dng {
namespace {

// Noise over the whole range, with flat runs and the widest jumps.
TestDng NoisyDng(int32_t bits = 12, int32_t planes = 1) {
    TestDng dng;
    dng.bits = bits;
    dng.planes = planes;
    dng.sample = [bits](int32_t x, int32_t y, int32_t plane) -> uint16_t {
        // Row 3 holds runs of four equal samples that jump between 0 and half the range, at 12
        // bits between 0 and 2048.
        if (y == 3)
            return (x / 4 % 2) << (bits - 1);
        const uint32_t seed = (x + 61 * y + 5003 * plane) * 2654435761u;
        // The shift by 32 - bits keeps the top bits of the hash, so a sample fits its depth. Rows
        // 1, 5, 9 and so on lose x % bits more, which spreads their sizes from the full range down
        // to a single bit.
        return (seed ^ seed >> 15) * 2246822519u >> (32 - bits) >> (y % 4 == 1 ? x % bits : 0);
    };
    return dng;
}

TestDng CompressedDng(Compression compression) {
    // The lossy kind gets a smooth ramp in three 8-bit planes, since noise would not survive its
    // losses within a small tolerance.
    TestDng dng = compression == kLossyJpeg ? NoisyDng(8, 3) : NoisyDng(10);
    dng.compression = compression;
    if (compression == kLossyJpeg)
        dng.sample = [](int32_t x, int32_t y, int32_t plane) -> uint16_t { return x + 2 * y + 60 * plane; };
    return dng;
}

class Dng : public PictureTest {
protected:
    int32_t OpenBytes(std::vector<uint8_t> bytes) {
        // The old image goes before its bytes are replaced, so no open image outlives the buffer
        // it was opened from.
        ispDisposeRawImage(&info);
        file = std::move(bytes);
        return IspQueryImageInfo(file.data(), file.size(), &info);
    }

    int32_t Decode(std::vector<uint8_t> bytes) {
        const int32_t status = OpenBytes(std::move(bytes));
        return status != kIspOk ? status : IspQueryImageData(&info);
    }

    // `expected` takes places in the active area, and planes from red.
    void ExpectSamples(const TestDng& dng, std::function<double(int32_t, int32_t, int32_t)> expected,
                       double tolerance = 0) {
        ASSERT_EQ(Decode(dng.Write()), kIspOk);
        // Samples are stored by row, then column, with the last plane first: three planes come as
        // 2, 1, 0 while `expected` counts them from red.
        const uint16_t* sample = Context().rawSamples.data();
        for (int32_t y = 0; y < Context().rawHeight; ++y)
            for (int32_t x = 0; x < Context().rawWidth; ++x)
                for (int32_t plane = dng.planes - 1; plane >= 0; --plane)
                    ASSERT_NEAR(*sample++, expected(x, y, plane), tolerance) << x << ", " << y;
    }

    // More than 14 bits are scaled down.
    void ExpectOwnSamples(const TestDng& dng) {
        const double scale = std::min(1.0, kMaxSample / ((1 << dng.bits) - 1.0));
        // Unscaled samples must match exactly; scaled ones may differ by the 0.5 of rounding and a
        // little slack.
        ExpectSamples(
            dng, [&](int x, int y, int plane) { return dng.sample(x, y, plane) * scale; },
            scale < 1 ? 0.51 : 0);
        EXPECT_EQ((Size{Context().rawWidth, Context().rawHeight}), dng.size);
    }

    std::vector<uint8_t> file;
};

TEST_F(Dng, UncompressedSamplesComeBackInEveryPacking) {
    for (int32_t bits = 8; bits <= 16; ++bits)
        for (const std::endian order : {std::endian::little, std::endian::big})
            for (const Size tile : {Size{}, Size{32, 16}})
                for (const int32_t planes : {1, 3}) {
                    SCOPED_TRACE(bits);
                    TestDng dng = NoisyDng(bits, planes);
                    dng.order = order;
                    dng.tile = tile;
                    ExpectOwnSamples(dng);
                }
}

TEST_F(Dng, LosslessSamplesComeBackWithEveryPredictor) {
    for (int32_t predictor = 1; predictor <= 7; ++predictor)
        for (int32_t components = 1; components <= 4; ++components)
            for (const int32_t bits : {8, 14, 16}) {
                SCOPED_TRACE(testing::Message() << predictor << " " << components << " " << bits);
                TestDng dng = NoisyDng(bits, components == 3 ? 3 : 1);
                dng.compression = kLosslessJpeg;
                dng.tile = components == 1 ? Size{} : Size{32, 32};
                // The last two settings follow from the loop variables instead of loops of their
                // own: predictor 4 with 2 components gives 1 and 0. That varies them while the
                // test stays at 84 files.
                dng.lossless = {predictor, components, 1 + predictor % 2, (predictor + components) % 3};
                ExpectOwnSamples(dng);
            }
}

TEST_F(Dng, LossySamplesComeBackClosely) {
    for (const Size tile : {Size{}, Size{32, 16}}) {
        TestDng dng = CompressedDng(kLossyJpeg);
        dng.tile = tile;
        // Lossy coding does not give back the exact samples, so each may be off by 3.
        ExpectSamples(dng, dng.sample, 3);
    }
}

TEST_F(Dng, PatternsAreasAndOrientationReachTheContext) {
    const std::tuple<std::vector<double>, uint32_t, int32_t, int32_t> cases[] = {
        {{0, 1, 1, 2}, 0x16161616, 2, 0},
        {{1, 0, 2, 1}, 0x49494949, 3, 180},
        {{1, 2, 0, 1}, 0x61616161, 6, 90},
        {{2, 1, 1, 0}, 0x94949494, 8, 270}};
    for (const auto& [cells, pattern, orientation, degrees] : cases) {
        TestDng dng = NoisyDng();
        dng.tile = {16, 16};
        dng.tags = {{Tag::kCfaPattern, {kByte, cells}},
                    {Tag::kOrientation, TestDng::Long(orientation)},
                    {Tag::kActiveArea, {kShort, {3, 17, 31, 49}}},
                    {Tag::kDefaultCropOrigin, {kShort, {2, 4}}},
                    {Tag::kDefaultCropSize, {kShort, {100, 20}}}};
        // The active area runs from row 3, column 17 to row 31, column 49, so place (0, 0) is
        // sample (17, 3) and 32 x 28 samples remain.
        ExpectSamples(dng, [&](int x, int y, int) { return dng.sample(x + 17, y + 3, 0); });
        // Read from the top in pairs of bits, 0x16 is 0, 1, 1, 2, the same cells as in the tag.
        EXPECT_EQ(Context().filterPattern, pattern);
        EXPECT_EQ(info.rotation, degrees);
        // The crop asks for 100 columns from column 2 on, but the area has 32, so 30 remain; a
        // quarter turn swaps the sides.
        EXPECT_EQ(SizeOf(info), (degrees % 180 ? Size{20, 30} : Size{30, 20}));
        EXPECT_EQ((Size{Context().leftMargin, Context().topMargin}), (Size{2, 4}));
        EXPECT_EQ(Context().sampleBits, 12);
    }
}

TEST_F(Dng, TableBlackAndWhiteApplyInThatOrder) {
    TestDng dng = NoisyDng(8);
    std::vector<double> table, columns(50), rows(38);
    for (int32_t k = 0; k < 200; ++k)
        table.push_back(k * k / 8);
    columns[7] = 5;
    rows[9] = 3;
    dng.tags = {{Tag::kLinearizationTable, {kShort, table}},
                {Tag::kBlackLevelRepeatDim, {kShort, {2, 2}}},
                {Tag::kBlackLevel, {kShort, {10, 20, 30, 40}}},
                {Tag::kBlackLevelDeltaH, {kSignedRational, columns}},
                {Tag::kBlackLevelDeltaV, {kSignedRational, rows}},
                {Tag::kWhiteLevel, TestDng::Long(4048)}};
    ExpectSamples(dng, [&](int x, int y, int) {
        const double black = 10 + x % 2 * 10 + y % 2 * 20 + columns[x] + rows[y];
        // Samples from 200 on take the last table entry, 199 * 199 / 8 = 4950. At (7, 9) that less
        // a black of 48 is 4902, which the white level cuts to 4000.
        return std::clamp(table[std::min<int>(dng.sample(x, y, 0), 199)] - black, 0.0, 4000.0);
    });
    // The white level falls by the largest black, 40 + 5 + 3: 4048 - 48 = 4000.
    EXPECT_EQ(Context().whiteLevel, 4000);
}

// An unknown opcode, then a square over the red of every second column from 3 on.
TestField SquareOpcode() {
    ByteRecord list(std::endian::big);
    // Each opcode is its number, eight bytes left zero here, the length of its data and the data.
    // The 60 bytes count nine words, two zero coefficients and the last one: 36 + 16 + 8.
    list.U32(2).U32(9).Zeros(8).U32(4).Zeros(4).U32(kMapPolynomialOpcode).Zeros(8).U32(60);
    for (const uint32_t word : {0, 3, 38, 50, 0, 1, 1, 2, 2})
        list.U32(word);
    list.Zeros(16).U64(std::bit_cast<uint64_t>(1.0));
    return {kUndefined, {list.Get().begin(), list.Get().end()}};
}

TEST_F(Dng, APolynomialMapsItsOwnSamples) {
    TestDng dng = NoisyDng(8, 3);
    dng.tile = {16, 16};
    dng.tags[Tag::kOpcodeList2] = SquareOpcode();
    ExpectSamples(
        dng,
        [&](int x, int y, int plane) {
            // A red sample of 51 is 0.2 of the range; at x = 5 it becomes 0.04 of kMaxSample, at x
            // = 4 it stays at 0.2.
            return std::pow(dng.sample(x, y, plane) / 255.0, plane == 0 && x >= 3 && x % 2 ? 2 : 1) *
                   kMaxSample;
        },
        1.5);
}

TEST_F(Dng, ColorShotAndPreviewAreRead) {
    TestDng dng = NoisyDng();
    dng.previewSize = {2, 1};
    dng.rgbPreview = {1, 2, 3, 4, 5, 6};
    dng.tags = {{Tag::kColorMatrix2, MatrixField(kIdentity)},
                {Tag::kAnalogBalance, {kShort, {2, 1, 1}}},
                {Tag::kCalibrationIlluminant1, TestDng::Long(21)},
                {Tag::kCalibrationIlluminant2, TestDng::Long(17)},
                {Tag::kAsShotNeutral, {kSignedRational, {0.5, 1, 0.8}}},
                {Tag::kBaselineExposure, {kSignedRational, {-9}}},
                {Tag::kMake, TextField(std::string(99, 'm'))},
                {Tag::kUniqueCameraModel, TextField("Model ")},
                {Tag::kIsoSpeed, TestDng::Long(102400)},
                {Tag::kFNumber, {kSignedRational, {2.5}}}};
    ExpectOwnSamples(dng);
    const Calibration& calibration = Context().decoder.calibration;
    EXPECT_EQ(calibration.mode, 2);
    // Light 21 is 6500 K and light 17 is 2850 K, so the reader swaps the pairs, and matrix1 is the
    // second matrix with the analog balance applied.
    EXPECT_EQ(calibration.kelvin1, 2850);
    EXPECT_EQ(calibration.matrix1, Matrix3Diagonal({2, 1, 1}));
    // The reciprocals of the neutral, 2, 1 and 1.25, over the largest of them.
    EXPECT_EQ(Context().cameraWbMultipliers, (Multipliers{1, 0.5f, 0.625f}));
    EXPECT_EQ(Context().contextExposure, -4);
    EXPECT_EQ(MakeOf(info), std::string(64, 'm'));
    EXPECT_EQ(ModelOf(info), "Model");
    EXPECT_EQ(info.iso, 65535);
    EXPECT_EQ(info.fNumber, 2.5);
    ASSERT_EQ(Context().embeddedRgbSize, dng.previewSize);
    EXPECT_EQ(Context().embeddedRgbImage[5], 6);

    // New tags drop the neutral, so the white now comes from its chromaticity and the camera
    // matrix.
    dng.tags = {{Tag::kAsShotWhiteXY, {kSignedRational, {kD50White.x, kD50White.y}}}};
    ASSERT_EQ(Decode(dng.Write()), kIspOk);
    for (const float multiplier : Context().cameraWbMultipliers)
        EXPECT_NEAR(multiplier, 1, 0.002);
    EXPECT_EQ(ispSetParamDefault(&info), kIspOk);
}

TEST_F(Dng, OtherKindsAndDamageAreToldApart) {
    const std::tuple<Tag, std::vector<double>, int32_t> cases[] = {
        {Tag::kDngVersion, {}, kIspUnsupportedFile},
        {Tag::kCompression, {8}, kIspUnsupportedFile},
        {Tag::kSampleFormat, {3}, kIspUnsupportedFile},
        {Tag::kPhotometric, {kLinearRaw}, kIspUnsupportedFile},
        {Tag::kCfaRepeatPatternDim, {6, 6}, kIspUnsupportedFile},
        {Tag::kCfaPattern, {0, 1, 2, 1}, kIspUnsupportedFile},
        {Tag::kDefaultScale, {2, 1}, kIspUnsupportedFile},
        {Tag::kImageLength, {60}, kIspDamagedFile},
        {Tag::kImageWidth, {15}, kIspDamagedFile},
        {Tag::kStripByteCounts, {9, 9, 9}, kIspDamagedFile},
        {Tag::kStripOffsets, {8, 8, 4e9}, kIspDamagedFile},
        {Tag::kBlackLevel, {4095}, kIspDamagedFile},
        {Tag::kAsShotNeutral, {1, 0, 1}, kIspDamagedFile},
        {Tag::kColorMatrix1, std::vector<double>(9, 1), kIspDamagedFile}};
    for (const auto& [tag, values, status] : cases) {
        TestDng dng = NoisyDng();
        dng.tags[tag] = {kLong, values};
        EXPECT_EQ(OpenBytes(dng.Write()), status) << static_cast<int>(tag);
        EXPECT_EQ(info.context, nullptr);
    }
    std::vector<uint8_t> looped = NoisyDng().Write();
    // Puts the header's offset of directory 0 over the last link, so the chain returns to its
    // start.
    std::copy_n(&looped[4], 4, looped.end() - 4);
    EXPECT_EQ(OpenBytes(looped), kIspDamagedFile);
    EXPECT_EQ(IspQueryIsRaw("not a picture", 13), kIspUnsupportedFile);
    EXPECT_EQ(IspQueryIsRaw(nullptr, 13), kIspBadArgument);
}

TEST_F(Dng, AStreamThatEndsEarlyLeavesNoSamples) {
    for (const Compression compression : {kLosslessJpeg, kLossyJpeg}) {
        TestDng dng = CompressedDng(compression);
        dng.encode = [&](const std::vector<uint16_t>& samples, Size size) {
            std::vector<uint8_t> bytes = dng.Pack(samples, size);
            // Takes three bytes before the last two, so the stream still closes with its end
            // marker but runs out of samples.
            bytes.erase(bytes.end() - 5, bytes.end() - 2);
            return bytes;
        };
        ASSERT_EQ(OpenBytes(dng.Write()), kIspOk);
        EXPECT_EQ(IspQueryImageData(&info), kIspDamagedFile);
        EXPECT_FALSE(Context().rawSamples);
    }
}

TEST_F(Dng, DecodingCanBeRepeatedAfterAnAbort) {
    ASSERT_EQ(OpenBytes(NoisyDng().Write()), kIspOk);
    int32_t stop = 1;
    ispSetAbortFunction(
        &info, [](void* user) { return *static_cast<int32_t*>(user); }, &stop);
    EXPECT_EQ(IspQueryImageData(&info), kIspAborted);
    EXPECT_FALSE(Context().rawSamples);
    stop = 0;
    EXPECT_EQ(IspQueryImageData(&info), kIspOk);
    stop = 1;
    // The samples are there by now, so a repeated call succeeds although the abort function asks
    // to stop.
    EXPECT_EQ(IspQueryImageData(&info), kIspOk);
}

TEST_F(Dng, CutOrChangedBytesDoNoHarm) {
    for (const Compression compression : {kUncompressed, kLosslessJpeg, kLossyJpeg}) {
        TestDng dng = CompressedDng(compression);
        // Two columns reach into a second tile, so even this small file has a tile border and
        // padding.
        dng.size = {18, 16};
        dng.tile = {16, 16};
        dng.lossless = {4, 2, 1, 4};
        dng.tags = {{Tag::kAsShotWhiteXY, {kSignedRational, {0.3, 0.3}}}};
        if (compression == kLossyJpeg)
            dng.tags[Tag::kOpcodeList2] = SquareOpcode();
        const std::vector<uint8_t> whole = dng.Write();
        ASSERT_EQ(Decode(whole), kIspOk);
        for (size_t at = 1; at < whole.size(); ++at) {
            // Every shorter file must fail, but a changed byte may pass unnoticed, for instance
            // inside a sample; the status must only be one of the three.
            EXPECT_NE(Decode({whole.begin(), whole.begin() + at}), kIspOk) << at;
            for (const uint8_t flip : {0x01, 0xFF}) {
                std::vector<uint8_t> changed = whole;
                changed[at] ^= flip;
                const int32_t status = Decode(changed);
                EXPECT_TRUE(status == kIspOk || status == kIspDamagedFile || status == kIspUnsupportedFile)
                    << at;
            }
        }
    }
}

} // namespace
} // namespace raw::dng
