/*
 * Checks how pictures are fitted, loaded, saved, cropped and turned, mostly against what
 * ImageMagick and exiftool say of the same files. Shell commands make the samples from a seeded
 * plasma drawing, so its pixels don't depend on chance. Results are compared exactly where nothing
 * may be lost, and by their mean difference where encoding or color conversion rounds. The
 * program's own utimensat runs otherProgram first, which lets a test change a file in the middle
 * of its turning.
 */
#include "app/decoding/upright_bitmap.h"
#include "app/shell/pictures/cached_picture.h"
#include "app/shell/pictures/file_rotation.h"
#include "app/shell/pictures/fitting.h"
#include "app/shell/pictures/photo_info.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/pictures/test_pictures.h"
#include "platform/kernel/test_no_threads.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <functional>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>
#include <utility>

// Done once, when a turned file is ready.
static std::function<void()> otherProgram;

// Stands in for the function of the C library in this program, and so makes the system call
// directly: calling utimensat here would only come back to itself. The hook is emptied before it
// runs, so it can't run a second time.
extern "C" int utimensat(int folder, const char* path, const timespec* times, int flags) noexcept {
    if (const auto write = std::exchange(otherProgram, nullptr))
        write();
    return static_cast<int>(syscall(SYS_utimensat, folder, path, times, flags));
}

namespace {

// More rows than one band of the copies has.
const std::string kDrawing = "-size 48x160 -seed 1 plasma:orange-blue -depth 8 ";
const std::string kProfiles = "/usr/share/color/icc/ghostscript/";

bool Is(SIZE size, int width, int height) {
    return size.cx == width && size.cy == height;
}

TEST(Fitting, Sizes) {
    // The longer side decides: 640 / 1000 makes 500 into 320. A side never vanishes, so 1 x 5000
    // stays 1 wide though the scale would leave 0.128. In the third case 59000 x 50000 is more
    // than a signed 32-bit number holds. Bounds without a height give 0 x 0.
    EXPECT_TRUE(Is(FitSizeWithin({640, 640}, {1000, 500}), 640, 320));
    EXPECT_TRUE(Is(FitSizeWithin({640, 640}, {1, 5000}), 1, 640));
    EXPECT_TRUE(Is(FitSizeWithin({50000, 50000}, {59000, 29500}), 50000, 25000));
    EXPECT_TRUE(Is(FitSizeWithin({640, 0}, {10, 10}), 0, 0));
    SIZE size{1000, 505};
    // The size is changed in place and the factor is returned. 505 x 0.1 is 50.5, which is rounded
    // up to 51.
    EXPECT_DOUBLE_EQ(FitSizeInto(size, {100, 100}), 0.1);
    EXPECT_TRUE(Is(size, 100, 51));
}

TEST(Fitting, RectanglesKeepToTheEdges) {
    // The two factors differ a little, 0.1 across and 33 / 334 down, so that the whole source
    // fills the whole target.
    const SIZE source{1000, 334}, target{100, 33};
    EXPECT_TRUE(AreEqual(ScaleRectToSize(source, {0, 0, 1000, 334}, target, false), {0, 0, 100, 33}));
    EXPECT_TRUE(AreEqual(ScaleRectToSize(source, {996, 331, 1000, 334}, target, true), {99, 32, 100, 33}));
    // 14 to 28 becomes 1.4 to 2.8 across. The last argument decides whether that ends at 2 or at
    // 3; it starts at 1 either way.
    EXPECT_TRUE(AreEqual(ScaleRectToSize(source, {14, 14, 28, 28}, target, true), {1, 1, 2, 2}));
    EXPECT_TRUE(AreEqual(ScaleRectToSize(source, {14, 14, 28, 28}, target, false), {1, 1, 3, 3}));
    RECT rect{90, -5, 130, 100};
    // What fits is moved and keeps its size: 90 to 130 becomes 60 to 100. What is too high is cut:
    // -5 to 100 becomes 0 to 50.
    ClampRectInto(rect, {0, 0, 100, 50});
    EXPECT_TRUE(AreEqual(rect, {60, 0, 100, 50}));
}

TEST_F(PictureTest, EveryOrientationLoadsUpright) {
    Shell("convert " + kDrawing + "plain.tif");
    for (const char* orientation : {"TopLeft", "TopRight", "BottomRight", "BottomLeft", "LeftTop", "RightTop",
                                    "RightBottom", "LeftBottom"}) {
        SCOPED_TRACE(orientation);
        // The pixels stay the same and only the tag differs, so a loader that ignores the tag
        // fails in all cases but TopLeft.
        Shell(std::string("convert plain.tif -orient ") + orientation + " a.tif");
        const std::string upright = SeenByMagick("a.tif -auto-orient");
        const ObjectRef picture = LoadPictureFromPath(folder / "a.tif");
        EXPECT_TRUE(PixelsOf(picture) == upright);
        EXPECT_TRUE(PixelsOfDib(LoadUprightDib(folder / "a.tif", nullptr).Handle()) == upright);
        PhotoInfo info;
        ASSERT_TRUE(ReadPhotoInfoFromFile(folder / "a.tif", info));
        EXPECT_TRUE(Is(PictureSize(picture), info.width, info.height));
        // 48 x 160 fits into 40 x 40 at a quarter, as 12 x 40. The last four orientations exchange
        // the sides, which gives 40 x 12.
        EXPECT_TRUE(Is(PictureSize(LoadThumbnailFromPath(folder / "a.tif", {40, 40})), info.width / 4,
                       info.height / 4));
    }
}

TEST_F(PictureTest, RunLengthsThatAreCutOffAreRefused) {
    for (const std::string name : {"a.bmp", "a.tga", "a.pcx"}) {
        Shell("convert " + kDrawing + "-colors 20 -type palette -compress RLE " + name);
        const std::string whole = folder.Read(name);
        // The whole file has to load first, or the refusal below could have another reason than
        // the missing quarter.
        EXPECT_TRUE(LoadUprightDib(folder / name, nullptr)) << name;
        folder.Write(name, whole.substr(0, whole.size() * 3 / 4));
        EXPECT_FALSE(LoadUprightDib(folder / name, nullptr)) << name;
    }
}

TEST_F(PictureTest, OneIsKeptAndLoadedWithoutFurtherThreads) {
    // Declared first and so destroyed last: the guard is still there when the cached picture is
    // destroyed.
    const NoMoreThreads none;
    const HeapBlock dib = NewDib({20, 10});
    CachedPicture cached(dib.Handle());
    EXPECT_TRUE(cached.Load());
    EXPECT_TRUE(cached.Load()) << "from its file";
}

TEST_F(PictureTest, ColorsAreConvertedOnce) {
    Shell("convert " + kDrawing + "plain.tif");
    // The first profile says what the colors are, the second converts them. The file looks like
    // plain.tif but holds other numbers.
    Shell("convert plain.tif -profile " + kProfiles + "srgb.icc -profile " + kProfiles +
          "rommrgb.icc wide.tif");
    const std::string plain = SeenByMagick("plain.tif");
    // The raw numbers must be clearly apart, or the next check would also pass for a loader that
    // ignores the profile.
    ASSERT_GT(MeanDifference(SeenByMagick("wide.tif"), plain), 8);
    EXPECT_LT(MeanDifference(PixelsOfDib(LoadUprightDib(folder / "wide.tif", nullptr).Handle()), plain), 2);
    // Loading has converted the colors already. If the saved file still claimed the wide profile,
    // reading it again would shift them a second time. The capitals check that the extension is
    // matched in any case.
    ASSERT_TRUE(SavePictureByExtension(LoadPictureFromPath(folder / "wide.tif"), folder / "saved.TIFF"));
    EXPECT_LT(MeanDifference(PixelsOf(LoadPictureFromPath(folder / "saved.TIFF")), plain), 2);
}

TEST_F(PictureTest, CamerasMayTellOfAdobeRgbWithoutAProfile) {
    // wide.jpg holds Adobe RGB numbers but no profile. Only its tags tell of it: an uncalibrated
    // color space together with the index R03. edited.jpg has the same pixels and index but claims
    // sRGB, and so must be left as it is.
    Shell("convert " + kDrawing + "-quality 98 plain.jpg && convert plain.jpg -profile " + kProfiles +
          "srgb.icc -profile " + kProfiles +
          "a98.icc +profile icc -sampling-factor 1x1 wide.jpg && "
          "exiftool -q -n -ColorSpace=65535 -InteropIndex=R03 wide.jpg && "
          "exiftool -q -n -ColorSpace=1 -o edited.jpg wide.jpg");
    const std::string plain = SeenByMagick("plain.jpg"), wide = SeenByMagick("wide.jpg");
    ASSERT_GT(MeanDifference(wide, plain), 6);
    EXPECT_LT(MeanDifference(PixelsOfDib(LoadUprightDib(folder / "wide.jpg", nullptr).Handle()), plain), 2);
    EXPECT_LT(MeanDifference(PixelsOfDib(LoadUprightDib(folder / "edited.jpg", nullptr).Handle()), wide), 1);
    ASSERT_TRUE(SavePictureByExtension(LoadPictureFromPath(folder / "wide.jpg"), folder / "saved.tif"));
    EXPECT_LT(MeanDifference(PixelsOf(LoadPictureFromPath(folder / "saved.tif")), plain), 2) << "once";

    // Editors give photographs another profile and leave these tags.
    Shell("exiftool -q '-icc_profile<=" + kProfiles + "srgb.icc' -o srgb.jpg wide.jpg");
    // The profile in the file outweighs the tags: the numbers stay close to those of wide.jpg
    // although the index is still R03.
    ASSERT_TRUE(SavePictureByExtension(LoadPictureFromPath(folder / "srgb.jpg"), folder / "resaved.tif"));
    EXPECT_LT(MeanDifference(PixelsOf(LoadPictureFromPath(folder / "resaved.tif")), wide), 1);
    // Both saved files must say R98, the index of sRGB, or the next program to read them could
    // convert them again.
    EXPECT_EQ(Output("exiftool -q -s3 -n -InteropIndex saved.tif resaved.tif"), "R98\nR98\n");
}

TEST_F(PictureTest, OneThatIsTooLargeForTheEngineIsRefusedUnread) {
    // 40,000 x 40,000 pixels of one bit each; the file takes no room on the disk.
    constexpr char kHead[] = "BM\0\0\0\0\0\0\0\0\x3E\0\0\0\x28\0\0\0\x40\x9C\0\0\x40\x9C\0\0\1\0\1\0";
    // The length is given because the head contains zeros, at which a plain string would end. The
    // 1 is the zero that the compiler adds.
    folder.Write("a.bmp", {kHead, sizeof kHead - 1});
    // A row of 40,000 bits takes 5,000 bytes, which is a multiple of four and needs no padding.
    // The file thus has its full length, and only the size of the picture can be the reason to
    // refuse it.
    std::filesystem::resize_file(folder.Path() / "a.bmp", 0x3E + 5000 * 40000);
    int32_t error = 0;
    EXPECT_FALSE(LoadUprightDib(folder / "a.bmp", &error));
    EXPECT_EQ(error, kImagingMemory);
}

TEST_F(PictureTest, TheResolutionCountsInTheUnitOfTheFile) {
    Shell("convert " + kDrawing + "a.jpg && convert a.jpg a.tif");
    const struct {
        std::string name, unit;
        int32_t dpi;
    } cases[] = {{"a.jpg", "1", 300}, {"a.jpg", "2", 100}, {"a.jpg", "3", 254}, {"a.tif", "3", 254}};
    // Unit 2 is the inch, so 100 stays 100. Unit 3 is the centimeter, and 100 x 2.54 is 254. Unit
    // 1 names no length, so the 100 doesn't count and 300 is expected in its place.
    for (const auto& [name, unit, dpi] : cases) {
        Shell("exiftool -q -n -overwrite_original -EXIF:XResolution=100 -EXIF:YResolution=100 "
              "-EXIF:ResolutionUnit=" +
              unit + " " + name);
        SIZE found = {};
        GetPictureFileResolution(folder / name, &found.cx, &found.cy);
        EXPECT_TRUE(Is(found, dpi, dpi)) << name << ", unit " << unit << ": " << found.cx;
    }
}

TEST_F(PictureTest, BitmapsBecomeFilesAndPictures) {
    // 47 pixels of three bytes are 141 bytes, which a bitmap pads to 144. A width of 48 would hide
    // mistakes with that padding.
    Shell("convert " + kDrawing + "-crop 47x160+0+0 +repage a.tif");
    const HeapBlock dib = LoadUprightDib(folder / "a.tif", nullptr);
    ASSERT_TRUE(WriteDibToBmpFile(folder / "a.bmp", dib.Handle()));
    EXPECT_TRUE(SeenByMagick("a.bmp") == SeenByMagick("a.tif"));
    EXPECT_FALSE(WriteDibToBmpFile(folder / "missing/a.bmp", dib.Handle()));

    const ObjectRef picture = CreatePictureFromDibHandle(dib.Handle());
    // One column too few: the sizes have to match, and nothing is scaled to fit.
    EXPECT_FALSE(CopyPictureIntoDib(picture, NewDib({46, 160}).Handle()));
    const std::string part = SeenByMagick("a.tif -crop 20x30+5+100");
    EXPECT_TRUE(PixelsOf(CropPicture(picture, {5, 100, 25, 130})) == part);
    // The layers are only lent here. They go back by the left and top of the crop, and the checks
    // further down need them in their old place.
    ObjectRef borrowed = CropPictureMovingLayers(picture, {5, 100, 25, 130});
    EXPECT_TRUE(PixelsOf(borrowed) == part);
    MoveLayersInto(std::move(borrowed), picture, 5, 100);
    EXPECT_TRUE(Is(PictureSize(MakeReducedFlatCopy(picture, 10, 33, true)), 10, 33));
    ASSERT_TRUE(RotatePicture(picture, 90));
    // Angles count anticlockwise here and clockwise in ImageMagick, hence the minus. As the whole
    // picture is compared, this also shows that the lent layer came back complete.
    EXPECT_TRUE(PixelsOf(picture) == SeenByMagick("a.tif -rotate -90"));
    // 60000 is the first side that is too large.
    EXPECT_TRUE(IsDibTooLarge(NewDib({60000, 1}).Handle()));
}

TEST_F(PictureTest, SavedFilesAreStampedAndKeepThePosition) {
    Shell("convert " + kDrawing + "a.jpg && exiftool -q -GPSLatitude=48.5 -GPSLatitudeRef=N a.jpg");
    const ObjectRef picture = CreatePictureFromDibHandle(NewDib({16, 16}).Handle());
    // The picture itself is blank, so the latitude in the saved file can only come from the tags
    // copied here.
    EXPECT_TRUE(CopyGpsTags(LoadPictureInfoFromPath(folder / "a.jpg"), picture));
    ASSERT_TRUE(SavePictureByExtension(picture, folder / "b.jpeg"));
    EXPECT_EQ(Output("exiftool -s3 -n -Software -GPSLatitude b.jpeg"), "Seamweave\n48.5\n");

    const std::string before = folder.Read("a.jpg");
    // A callback that returns something other than 0 stops the saving. The file that was to be
    // replaced must then be the same to the byte.
    const SaveProgress cancelled{0, 100, nullptr, [](void*) { return 1; }};
    EXPECT_EQ(SaveImageToPath(picture, folder / "a.jpg", kFormatJpeg, nullptr, cancelled), kImagingCancelled);
    EXPECT_TRUE(folder.Read("a.jpg") == before);
}

TEST_F(PictureTest, PhotoInformation) {
    struct Case {
        int32_t id;
        uint32_t value[2];
        std::u16string text;
    };
    constexpr int32_t kTime = 11501, kNumber = 11502, kSpeedValue = 11512, kApertureValue = 11513;
    // The values are fractions: 10 / 2500 is 1/250, and 99 / 100 is shown as 1.0 rather than 1/1.
    // A zero below the line gives no text. The last two kinds are powers of two: a speed of 8 is
    // 1/256 of a second, and an aperture of 5 is the root of 2 to the 5th, about 5.7.
    for (Case item : {Case{kTime, {10, 2500}, u"1/250"},
                      {kTime, {4, 5}, u"0.8"},
                      {kTime, {333, 1000}, u"1/3"},
                      {kTime, {99, 100}, u"1.0"},
                      {kTime, {30, 1}, u"30"},
                      {kTime, {13, 10}, u"1.3"},
                      {kTime, {5, 2}, u"2.5"},
                      {kTime, {1, 0}, u""},
                      {kSpeedValue, {8, 1}, u"1/256"},
                      {kSpeedValue, {1, 1}, u"0.5"},
                      {kNumber, {8, 1}, u"F/8"},
                      {kNumber, {28, 10}, u"F/2.8"},
                      {kNumber, {56, 25}, u"F/2.24"},
                      {kApertureValue, {5, 1}, u"F/5.7"}}) {
        const ObjectRef picture = CreatePictureFromDibHandle(NewDib({1, 1}).Handle());
        PicturePropertyRecord record{item.id, item.value, sizeof item.value};
        Send(picture, kPictureSetMetadata, 0, &record);
        const PhotoInfo info = ReadPhotoInfo(picture);
        // Each record fills only one of the two texts, so their sum is that text.
        EXPECT_EQ(ToUtf8(info.exposure + info.aperture), ToUtf8(item.text));
    }

    Shell("convert " + kDrawing + "a.jpg && cp a.jpg b.jpg && touch -d @1000 b.jpg");
    Shell(
        "exiftool -q '-Model=Eye 5' -ISO=200 -FocalLength=50 '-DateTimeOriginal=2020:01:02 03:04:05' a.jpg");
    PhotoInfo info;
    ASSERT_TRUE(ReadPhotoInfoFromFile(folder / "a.jpg", info));
    // Three texts in a row without spaces: the model "Eye 5", the speed "200" and the date.
    EXPECT_EQ(ToUtf8(info.model + info.iso + DateText(info.captureTime)), "Eye 52002020-01-02 03:04:05");
    EXPECT_EQ(info.focalLength, 50);
    ASSERT_TRUE(ReadPhotoInfoFromFile(folder / "b.jpg", info));
    // Without a date in the file, the time of its last change is taken, which touch has set to
    // 1000.
    EXPECT_EQ(info.captureTime, 1000);
    // Cameras without a set clock write zeros or blanks. These must count as no date. The -P keeps
    // the time of the file at 1000 while exiftool writes the tag.
    for (const std::string unset : {"0000:00:00 00:00:00", "    :  :     :  :  "}) {
        Shell("exiftool -q -P -overwrite_original '-DateTimeOriginal#=" + unset + "' b.jpg");
        ASSERT_TRUE(ReadPhotoInfoFromFile(folder / "b.jpg", info));
        EXPECT_EQ(info.captureTime, 1000) << unset;
    }
}

TEST_F(PictureTest, FilesAreTurnedAsTheyAreSeen) {
    // At 2x2 sampling a JPEG is made of blocks of 16 x 16 pixels. 48 x 160 is a whole number of
    // them and can be turned without loss. 47 is not, so odd.jpg is encoded again and is allowed a
    // larger difference below. The GIF gets no tags.
    Shell("convert " + kDrawing +
          "-sampling-factor 2x2 even.jpg && convert even.jpg -crop 47x160+0+0 +repage " +
          "-quality 98 odd.jpg && convert even.jpg a.tif && convert even.jpg -colors 64 a.gif");
    Shell("exiftool -q -Orientation#=6 -Model=Eye -InteropIndex=R03 -ExifImageWidth=47 "
          "-XMP-tiff:Orientation#=6 "
          "-XMP-tiff:ImageWidth=47 '-RegionInfo={RegionList=[{Area={X=0.2,Y=0.3},Name=Ann}]}' "
          "'-icc_profile<=" +
          kProfiles + "a98.icc' even.jpg odd.jpg a.tif");
    const std::string tags = "exiftool -s3 -Model -InteropIndex -ProfileDescription ";
    for (const std::string name : {"even.jpg", "odd.jpg", "a.tif", "a.gif"}) {
        for (const int angle : {90, 270}) { // the first undoes the orientation tag
            SCOPED_TRACE(name + " " + std::to_string(angle));
            Shell("cp " + name + " turned-" + name);
            ASSERT_EQ(RotatePictureFile(folder / ("turned-" + name), angle), RotateFault::None);
            EXPECT_LT(MeanDifference(SeenByMagick("turned-" + name + " -auto-orient"),
                                     SeenByMagick(name + " -auto-orient -rotate -" + std::to_string(angle))),
                      name == "odd.jpg" ? 4 : 0.5);
            // Model, index and profile must come through the turn unchanged.
            EXPECT_EQ(Output(tags + "turned-" + name), Output(tags + name));
            if (name == "a.gif")
                continue;
            // Orientation 6 asks for a quarter turn clockwise. Turning by 90 anticlockwise cancels
            // it, and 270 adds up to half a turn, so the sides aren't exchanged in either case.
            const std::string width = Output("identify -format '%w\\n' " + name);
            // The pixels stay, or are turned upside down.
            const std::string face = angle == 90 ? "0.2\n0.3\n" : "0.8\n0.7\n";
            // The orientation is 1 afterwards, as the pixels are now upright. The width tags said
            // 47 even for even.jpg, so the 48 expected there has to come from the pixels. Half a
            // turn takes the middle of the face from 0.2, 0.3 to 0.8, 0.7.
            EXPECT_EQ(Output("exiftool -s3 -n -IFD0:Orientation -XMP-tiff:Orientation -ExifImageWidth "
                             "-XMP-tiff:ImageWidth -RegionAreaX -RegionAreaY turned-" +
                             name),
                      "1\n1\n" + width + width + face);
        }
    }
}

TEST_F(PictureTest, ResolutionsTurnWithTheFile) {
    Shell("convert " + kDrawing + "-units PixelsPerInch -density 204x98 a.tif");
    // The same file is turned twice: the first turn exchanges the two resolutions, the second
    // brings them back.
    for (const char* seen : {"98\n204\n", "204\n98\n"}) {
        ASSERT_EQ(RotatePictureFile(folder / "a.tif", 90), RotateFault::None);
        EXPECT_EQ(Output("exiftool -s3 -XResolution -YResolution a.tif"), seen);
    }
    Shell("convert " + kDrawing + "silent.tif");
    ASSERT_EQ(RotatePictureFile(folder / "silent.tif", 90), RotateFault::None);
    // A file that tells no resolution must not gain one by being turned.
    EXPECT_EQ(Output("exiftool -s3 -XResolution -YResolution silent.tif"), "");
}

TEST_F(PictureTest, ATurnedTiffStaysPacked) {
    const std::string page = "-monochrome -depth 1 ";
    // The first number is the compression of the TIFF standard: 1 for none, 3 and 4 for fax, 5 for
    // LZW, 8 for Deflate. JPEG and RLE come back as Deflate. A dash means that the tag is missing.
    const std::pair<std::string, const char*> cases[] = {
        {"-compress none", "1 -"},       {"-compress LZW", "5 2"},
        {"-compress JPEG", "8 2"},       {"-compress RLE", "8 2"},
        {page + "-compress Fax", "3 -"}, {page + "-compress Group4", "4 -"},
        {page + "-compress Zip", "8 -"}, {"-colors 99 -compress LZW", "5 -"}};
    std::string files, packings;
    for (const auto& [made, packing] : cases) { // the second number is the predictor, for photographs alone
        // Each packing adds four characters, so the names are 0.tif, 4.tif, 8.tif and so on,
        // without a repetition.
        const std::string name = std::to_string(packings.size()) + ".tif";
        Shell("convert " + kDrawing + made + " " + name);
        // Taken before the turn, which replaces the file.
        const std::string turned = SeenByMagick(name + " -rotate -90");
        ASSERT_EQ(RotatePictureFile(folder / name, 90), RotateFault::None);
        EXPECT_LE(MeanDifference(SeenByMagick(name), turned), 0.5) << made; // levels of palettes are rounded
        files += name + " ";
        packings += packing + std::string("\n");
    }
    EXPECT_EQ(Output("exiftool -q -f -n -p '$Compression $Predictor' " + files), packings);
}

TEST_F(PictureTest, ATurnedFileWithoutADateStaysInItsSeries) {
    constexpr int64_t kWritten = 1'000'000'000;
    Shell("convert " + kDrawing +
          "a.jpg && convert a.jpg a.tif && cp a.jpg dated.jpg && "
          "exiftool -q '-DateTimeOriginal=2020:01:02 03:04:05' dated.jpg && touch -d @" +
          std::to_string(kWritten) + " a.jpg a.tif dated.jpg");
    for (const std::string name : {"a.jpg", "a.tif", "dated.jpg"}) {
        ASSERT_EQ(RotatePictureFile(folder / name, 90), RotateFault::None);
        // An undated file is sorted by its time, so it may move by 2 to 4 seconds only. The dated
        // one has its place by the date inside and must show a later time.
        const int64_t moved = FileModificationTime(folder / name) - kWritten;
        EXPECT_GT(moved, 1) << name; // or other programs would still show it as it was, on a memory card
        EXPECT_EQ(moved < 5, name != "dated.jpg") << name;
    }
}

TEST_F(PictureTest, WhatIsWrittenToAFileWhileItIsTurnedStays) {
    Shell("convert " + kDrawing + "-set comment old a.jpg");
    // Set right before the turn, because the next call of utimensat in this program uses it up.
    // The comment changes when the turned copy is ready, so a copy made of the old content must
    // not simply replace the file.
    otherProgram = [&] { Shell("exiftool -q -P -overwrite_original -Comment=new a.jpg"); };
    ASSERT_EQ(RotatePictureFile(folder / "a.jpg", 90), RotateFault::None);
    // Both changes have to be there: the new comment and the exchanged sides.
    EXPECT_EQ(Output("exiftool -s3 -Comment -ImageSize a.jpg"), "new\n160x48\n");
}

// Or a disk that falls silent in that moment would have the user told that it wasn't turned.
TEST_F(PictureTest, ATurnedFileIsTheLastThatTheDiskHearsOf) {
    Shell("convert " + kDrawing + "a.jpg && convert a.jpg a.tif && convert a.jpg a.gif");
    for (const std::string name : {"a.jpg", "a.tif", "a.gif"}) {
        const int watch = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
        // The watch starts after the samples are made, so what it reports comes from the turning
        // alone.
        inotify_add_watch(watch, folder.File("").c_str(), IN_ALL_EVENTS);
        EXPECT_EQ(RotatePictureFile(folder / name, 90), RotateFault::None);
        alignas(inotify_event) char events[1 << 16];
        const ssize_t size = read(watch, events, sizeof events);
        close(watch);
        const inotify_event* last = nullptr;
        // The records differ in length: each is followed by len bytes for its name.
        for (ssize_t at = 0; at < size; at += sizeof *last + last->len)
            last = reinterpret_cast<const inotify_event*>(events + at);
        // Without events the read gives -1, the loop doesn't run, and the test ends here.
        ASSERT_TRUE(last);
        // The file must come into place by a rename, with no event after it, not even for its
        // times or for another file.
        EXPECT_EQ(last->name + std::to_string(last->mask), name + std::to_string(IN_MOVED_TO));
    }
}

TEST_F(PictureTest, FilesThatCannotBeTurnedStayAsTheyAre) {
    Shell("convert " + kDrawing + "a.bmp && convert a.bmp -depth 16 deep.tif && convert a.bmp locked.jpg");
    chmod(folder.File("locked.jpg").c_str(), 0444);
    Shell("convert a.bmp a.bmp pages.tif && convert a.bmp -alpha set clear.tif && "
          "convert a.bmp -colorspace CMYK inks.tif && convert inks.tif -crop 47x150+0+0 inks.jpg && "
          "convert a.bmp -crop 47x150+0+0 odd.jpg && convert a.bmp a.bmp moving.gif");
    folder.Write("bad.jpg", "text");
    const ObjectRef titled = CreatePictureFromDibHandle(NewDib({16, 16}).Handle());
    const HeapBlock words(8);
    TextLayerRecord text{};
    text.text = words.Handle();
    // A layer of text makes title.lmd a picture that can't be turned as mere pixels.
    Send(Send(titled, kPictureGetLayer, 1), kLayerSetText, 0, &text);
    Send(Send(titled, kPictureGetLayer, 1), kLayerSetContentKind, kContentText);
    ASSERT_EQ(SaveImageToPath(titled, folder / "title.lmd", kFormatLmd), 0);
    for (const std::string name : {"locked.jpg", "odd.jpg"}) { // turned without loss, and encoded again
        const std::string whole = folder.Read(name);
        // The copies are new files and not write-protected like locked.jpg, so the missing quarter
        // is what they must be refused for.
        folder.Write("cut-" + name, whole.substr(0, whole.size() * 3 / 4));
    }
    // The list has a line for each file, so it would also show a temporary file that was left
    // behind.
    const std::string before = Output("md5sum * | grep -v output");
    for (const char* name :
         {"a.bmp", "deep.tif", "pages.tif", "clear.tif", "inks.tif", "inks.jpg", "moving.gif", "title.lmd"})
        EXPECT_EQ(RotatePictureFile(folder / name, 90), RotateFault::Unsupported) << name;
    EXPECT_EQ(RotatePictureFile(folder / "locked.jpg", 90), RotateFault::ReadOnly);
    for (const char* name : {"bad.jpg", "cut-locked.jpg", "cut-odd.jpg"})
        EXPECT_EQ(RotatePictureFile(folder / name, 90), RotateFault::Unreadable) << name;
    EXPECT_EQ(RotatePictureFile(folder / "gone.jpg", 90), RotateFault::Missing);
    EXPECT_EQ(Output("md5sum * | grep -v output"), before);
}

} // namespace
