#include "codec/bytes.h"
#include "codec/test_metadata.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::Each;
using testing::Le;

namespace {

std::u16string Wide(const std::string& text) {
    return {text.begin(), text.end()};
}

// Turns a file into another one; what LLTransJpeg says.
int Transform(const std::string& from, int transform, const std::string& to) {
    LLJpegHandle* jpeg = LLImportJpeg(Wide(from).c_str());
    const int result = LLTransJpeg(jpeg, transform, Wide(to).c_str());
    LLCloseJpeg(jpeg);
    return result;
}

std::vector<int> Differences(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    std::vector<int> result(std::max(a.size(), b.size()), 255);
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++)
        result[i] = std::abs(a[i] - b[i]);
    return result;
}

class Turning : public testing::TestWithParam<const char*> {};

TEST_P(Turning, MovesPixelsAndLosesNothing) {
    TestFolder folder;
    const Picture picture = MakePicture(160, 96);
    const std::vector<uint8_t> file = MadeByMagick(folder, picture, GetParam(), "jpg");
    const std::string path = folder.File("made.jpg"), turned = folder.File("turned.jpg"),
                      back = folder.File("back.jpg");
    const std::vector<uint8_t> original = DecodedByLibrary(file);
    const struct {
        int transform, inverse;
        const char* operation; // of ImageMagick
    } cases[] = {{kTransformNone, kTransformNone, ""},          {kMirrorLeftRight, kMirrorLeftRight, "-flop"},
                 {kMirrorTopBottom, kMirrorTopBottom, "-flip"}, {kTranspose, kTranspose, "-transpose"},
                 {kTransverse, kTransverse, "-transverse"},     {kRotate90, kRotate270, "-rotate 90"},
                 {kRotate180, kRotate180, "-rotate 180"},       {kRotate270, kRotate90, "-rotate 270"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.transform);
        ASSERT_EQ(Transform(path, c.transform, turned), 1);
        WriteFileBytes(folder.File("original.rgb"), original);
        RunCommand("convert -size 160x96 -depth 8 rgb:" + folder.File("original.rgb") + " " + c.operation +
                   " rgb:" + folder.File("expected.rgb"));
        EXPECT_THAT(
            Differences(DecodedByLibrary(ReadFileBytes(turned)), ReadFileBytes(folder.File("expected.rgb"))),
            Each(Le(3)));
        ASSERT_EQ(Transform(turned, c.inverse, back), 1);
        EXPECT_EQ(DecodedByLibrary(ReadFileBytes(back)), original);
    }
}

INSTANTIATE_TEST_SUITE_P(Samplings, Turning,
                         testing::Values("-sampling-factor 2x2", "-sampling-factor 2x1",
                                         "-sampling-factor 1x1", "-interlace JPEG -sampling-factor 2x2"));

TEST(LosslessJpeg, EdgesThatFitNoBlockAreTrimmed) {
    TestFolder folder;
    MadeByMagick(folder, MakePicture(1000, 750), "-sampling-factor 2x2", "jpg");
    const std::string path = folder.File("made.jpg"), turned = folder.File("turned.jpg");
    LLJpegHandle* jpeg = LLImportJpeg(Wide(path).c_str());
    const int expected[] = {1, 2, 2, 1, 2, 2, 2, 2, 0, 0};
    for (int transform = 0; transform < 10; transform++)
        EXPECT_EQ(LLJpegCanTrans(jpeg, transform), expected[transform]) << transform;
    EXPECT_EQ(LLTransJpeg(jpeg, kRotate90, Wide(turned).c_str()), 1);
    EXPECT_EQ(LLTransJpeg(jpeg, kRotate90, Wide(turned).c_str()), 0); // the handle is used up
    LLCloseJpeg(jpeg);
    BytesStream stream(ReadFileBytes(turned));
    const ImageInfo info = OpenInfo(stream, nullptr);
    EXPECT_EQ(info.width, 736);
    EXPECT_EQ(info.height, 1000);

    MadeByMagick(folder, MakePicture(8, 8), "-sampling-factor 2x2", "jpg");
    jpeg = LLImportJpeg(Wide(path).c_str());
    for (int transform = 0; transform < 8; transform++)
        EXPECT_EQ(LLJpegCanTrans(jpeg, transform), transform == kTransformNone || transform == kTranspose);
    LLCloseJpeg(jpeg);
}

TEST(LosslessJpeg, MetadataGoesAlongAndFits) {
    TestFolder folder;
    CameraJpeg(folder);
    const std::string path = folder.File("camera.jpg"), turned = folder.File("turned.jpg");
    constexpr char kTags[] =
        "-ImageDescription -Make -Model -Copyright -ISO -ExposureTime -DateTimeOriginal "
        "-UserComment -InteropIndex -GPS:all -MakerNoteUnknownText -XMP:all -IPTC:Keywords "
        "-ICC_Profile:all -Comment -JFIF:XResolution -LensModel";
    std::vector<uint8_t> withFilm = ReadFileBytes(path);
    withFilm.insert(withFilm.end(), 100000, 'f');
    WriteFileBytes(path, withFilm);
    LLJpegHandle* jpeg = LLImportJpeg(Wide(path).c_str());
    EXPECT_EQ(LLJpegSetExifString(jpeg, 0x013B, "Somebody"), 1);
    const uint16_t program = 2;
    EXPECT_EQ(LLJpegSetExifInfo(jpeg, 80012, 0x8822, kTagShort, &program, 1), 1);
    EXPECT_EQ(LLJpegSetExifInfo(jpeg, 80014, 1, kTagShort, &program, 1), 0);
    EXPECT_EQ(LLTransJpeg(jpeg, kRotate90, Wide(turned).c_str()), 1);
    LLCloseJpeg(jpeg);

    const std::vector<uint8_t> file = ReadFileBytes(turned);
    EXPECT_EQ(SeenByExiftool(folder, file, kTags), SeenByExiftool(folder, ReadFileBytes(path), kTags));
    EXPECT_EQ(
        SeenByExiftool(folder, file, "-Artist -Orientation -ExposureProgram -ExifVersion -ExifImageWidth"),
        "Artist: Somebody\nOrientation: 1\nExposureProgram: 2\nExifVersion: 0220\nExifImageWidth: 480\n");
    EXPECT_EQ(std::count(file.end() - 100000, file.end(), 'f'), 100000);
    EXPECT_EQ(PlaceOfMakerNote(file), PlaceOfMakerNote(withFilm));

    BytesStream stream(file);
    Items items;
    OpenInfo(stream, &items);
    const auto* thumbnail = static_cast<const ThumbnailBitmap*>(zelHeapLock(nullptr, items.Thumbnail(), 0));
    ASSERT_NE(thumbnail, nullptr);
    EXPECT_EQ(thumbnail->width, 120);
    EXPECT_EQ(thumbnail->height, 160);
    // Red was at the top and is at the right now.
    const auto* lastOfRow = reinterpret_cast<const uint8_t*>(thumbnail + 1) + 119 * 3;
    EXPECT_GT(lastOfRow[2], 230);
    EXPECT_LT(lastOfRow[0], 25);
}

TEST(LosslessJpeg, FurtherPicturesGoWithTheirIndex) {
    TestFolder folder;
    const std::vector<uint8_t> first = MadeByMagick(folder, MakePicture(64, 48), "", "jpg");
    const std::vector<uint8_t> gainMap =
        MadeByMagick(folder, MakePicture(16, 8), "-set comment gains", "jpg");
    constexpr uint32_t kSegment = 66, kOrigin = 10; // the index follows the first marker
    const uint32_t firstSize = static_cast<uint32_t>(first.size()) + kSegment;
    ByteRecord file;
    file.U16(0xD8FF).U16(0xE2FF).U8(0).U8(kSegment - 2).Text("MPF").U8(0).Text("II").U16(42).U32(8);
    file.U16(1).U16(0xB002).U16(kTagUndefined).U32(32).U32(26).U32(0);
    file.U32(0)
        .U32(firstSize)
        .Zeros(8)
        .U32(0)
        .U32(static_cast<uint32_t>(gainMap.size()))
        .U32(firstSize - kOrigin)
        .U32(0);
    file.Bytes(std::span(first).subspan(2)).Bytes(gainMap).Text("a film");
    WriteFileBytes(folder.File("phone.jpg"), file.Get());

    ASSERT_EQ(Transform(folder.File("phone.jpg"), kRotate90, folder.File("turned.jpg")), 1);
    EXPECT_THAT(folder.Read("turned.jpg"), testing::EndsWith("\xFF\xD9"
                                                             "a film"));
    EXPECT_EQ(folder.Read("turned.jpg").find("MPF"), std::string::npos);
    EXPECT_EQ(folder.Read("turned.jpg").find("gains"), std::string::npos);

    BytesStream source(file.Get()), saved;
    Items items;
    OpenInfo(source, &items);
    ASSERT_EQ(WriteWithItems(saved, ReadPicture(nullptr, source), kFormatJpeg, items), 0);
    EXPECT_EQ(SeenByExiftool(folder, saved.bytes, "-MPImageLength"), "");

    // New tags alone leave them, and the index true.
    items.values[kItemTagsPicture + 14] = {44, 1, 0, 0, 1, 0, 0, 0, 0, 0, 14, 0, 0, 0};
    const FileImage image(zelIOOpenImageToUpdateInfo(nullptr, &source, kFormatJpeg, nullptr));
    items.HandOver(image.get());
    ASSERT_EQ(zelIOStartWriteImage(image.get()), 0);
    const size_t growth = source.bytes.size() - file.Size();
    EXPECT_GT(growth, 0u);
    EXPECT_THAT(SeenByExiftool(folder, source.bytes, "-MPImageLength"),
                testing::StartsWith("MPImageLength: " + std::to_string(firstSize + growth)));
}

TEST(LosslessJpeg, FailuresLeaveFilesAlone) {
    TestFolder folder;
    const std::vector<uint8_t> file = MadeByMagick(folder, MakePicture(64, 64), "", "jpg");
    const std::string path = folder.File("made.jpg"), old = folder.File("old.jpg");
    WriteFileBytes(old, {1, 2, 3});
    WriteFileBytes(folder.File("cut.jpg"), {file.begin(), file.begin() + 200});
    EXPECT_EQ(Transform(path, 9, old), 0);
    EXPECT_EQ(Transform(path, kRotate90, path), 0);
    EXPECT_EQ(Transform(path, kRotate90, folder.File("no/such.jpg")), 0);
    EXPECT_EQ(Transform(folder.File("cut.jpg"), kRotate90, old), 0);
    WriteFileBytes(folder.File("half.jpg"), {file.begin(), file.end() - 100});
    EXPECT_EQ(Transform(folder.File("half.jpg"), kRotate90, old), 0);
    WriteFileBytes(folder.File("nearly.jpg"),
                   {file.begin(), file.end() - 2}); // only the last marker is missing
    EXPECT_EQ(Transform(folder.File("nearly.jpg"), kRotate90, folder.File("new.jpg")), 1);
    EXPECT_EQ(Transform(folder.File("none.jpg"), kRotate90, old), 0);
    EXPECT_EQ(ReadFileBytes(path), file);
    EXPECT_EQ(ReadFileBytes(old).size(), 3u);
    EXPECT_EQ(LLJpegSetExifString(nullptr, 1, "x"), 0);
    LLCloseJpeg(nullptr);
}

} // namespace
