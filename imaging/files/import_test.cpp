/*
 * Writes picture files into a test folder, reads them back through Load or the exported functions
 * and compares sizes, depths and pixels with known values. The fixture saves a soft scene of 301
 * by 211 as a JPEG; its tests load that file, save the scene in other formats or overwrite it. A
 * broken bitmap and a folder's cache are put together byte by byte. Where a load is expected to
 * fail, the tests look for a picture without layers.
 */
#include "codec/plugins/test_lmd1.h"
#include "imaging/test_files.h"
#include "platform/background_work.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>

namespace {

// Gives 0 by 0 for a picture without layers, so failed loads can be compared too, and checks on
// the way that the picture's width follows its first layer.
SIZE SizeOf(ZelPicture* picture) {
    auto found = Find<CPicture>(picture);
    const CLayer* layer = found->Layer(1);
    if (!layer)
        return {};
    EXPECT_EQ(WidthOf(layer->rect), found->width);
    return {WidthOf(layer->rect), HeightOf(layer->rect)};
}

// Vectors of different lengths count as 255, the largest difference of bytes, so they fail the
// bounds used here. Two empty ones give 0 / 0, which is not a number and passes no EXPECT_LT.
double MeanDifference(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    double sum = 0;
    for (size_t i = 0; i < a.size() && a.size() == b.size(); ++i)
        sum += std::abs(a[i] - b[i]);
    return a.size() == b.size() ? sum / static_cast<double>(a.size()) : 255;
}

class Import : public testing::Test {
protected:
    // Members are built in the order of their declaration, so folder and path are ready when the
    // body saves. EXPECT is used because ASSERT cannot return from a constructor.
    Import() : scene_(PictureOf(301, 211, SoftScene)) { EXPECT_EQ(Save(scene_, jpeg_, kFormatJpeg), 0); }

    const TestFolder folder_;
    const std::u16string jpeg_ = folder_ / "scene.jpg";
    HandleGuard<ZelPicture> scene_;
};

TEST(DeepTiff, KeepsItsAlphaAndItsBrightness) {
    const TestFolder folder;
    for (const std::string kind : {"-type TrueColorAlpha", "-type GrayscaleAlpha"}) {
        // Associated alpha stores colours already multiplied, here 200 * 0.25 = 50, so getting 200
        // back shows that they are divided again. The mask holds 0.25 * 255, about 64.
        for (const std::string alpha : {"associated", "unassociated"}) {
            SCOPED_TRACE(kind + " " + alpha);
            ASSERT_TRUE(RunCommand("convert -size 5x3 'xc:rgba(200,200,200,0.25)' -depth 16 " + kind +
                                   " -define tiff:alpha=" + alpha + " " + folder.File("a.tif")));
            const auto picture = Load(folder / "a.tif");
            CLayer* layer = Find<CPicture>(picture)->Layer(1);
            ASSERT_TRUE(layer && layer->mask);
            EXPECT_NEAR(LayerPixels(*layer).back(), 200, 1);
            EXPECT_NEAR(LayerPixels(*Find<CLayer>(layer->mask)).back(), 64, 1);
        }
    }
}

TEST(LayeredFile, OpensWithoutAFlattenedPicture) {
    const TestFolder folder;
    for (const int depth : {8, 24}) {
        SCOPED_TRACE(depth);
        const std::vector<uint8_t> file = MakeLmd1(depth);
        folder.Write("old.lmd", {reinterpret_cast<const char*>(file.data()), file.size()});
        const auto layers = Load(folder / "old.lmd", Importing(kImportLayers));
        CLayer* lower = Find<CPicture>(layers)->Layer(2);
        ASSERT_TRUE(lower && lower->mask);
        EXPECT_THAT(LayerPixels(*Find<CLayer>(lower->mask)), testing::ElementsAre(3, 4, 8, 9, 9, 1));
        const std::vector<uint8_t> pixels = LayerPixels(*lower);
        EXPECT_EQ(pixels[1], depth == 8 ? 6 : 14); // a grey, or the green beside it

        // The flattened picture is missing, so both loads below go through ReadMergedLayers, which
        // must leave one layer.
        const auto flat = Load(folder / "old.lmd", Importing(kImportFlattened));
        EXPECT_EQ(SizeOf(flat).cx, 10);
        EXPECT_EQ(Find<CPicture>(flat)->LayerCount(), 1);
        EXPECT_EQ(SizeOf(Load(folder / "old.lmd", Importing(kImportSized, {5, 4}))).cx, 5);
    }
}

TEST(DamagedFile, NothingIsLargerThanItsPictureCouldBe) {
    const TestFolder folder;
    std::vector<uint8_t> layered = MakeLmd1(24);
    layered[520] = layered[521] = 255; // the canvas is 65535 pixels wide
    ByteRecord bitmap;                 // a row of 16 MB in 16 KB
    constexpr int32_t kWidth = 16'000'000, kCodes = 16'000;
    // The row cannot come from these bytes: 16,000 of them hold 8,000 runs of at most 255 pixels,
    // or 2,040,000 of the 16,000,000 claimed. The stated file size is right, 54 + 1024 + 16,000.
    bitmap.U8('B').U8('M').U32(54 + 1024 + kCodes).U32(0).U32(54 + 1024);
    bitmap.U32(40).U32(kWidth).U32(1).U16(1).U16(8).U32(1).Zeros(20 + 1024 + kCodes);
    const std::pair<const char*, std::span<const uint8_t>> files[] = {{"canvas.lmd", layered},
                                                                      {"row.bmp", bitmap.Get()}};
    for (const auto& [name, bytes] : files) {
        folder.Write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        const auto picture = Load(folder / name, Importing(kImportSized, {160, 160}));
        EXPECT_EQ(Find<CPicture>(picture)->LayerCount(), 0) << name;
    }
}

// A request for 900 by 900 does not enlarge, and information brings no layer. The 151 by 106 come
// from a JPEG decoded at half size, with 301 / 2 and 211 / 2 rounded up.
TEST_F(Import, SizesOfEveryMode) {
    struct {
        ImportOptions options;
        SIZE expected;
    } cases[] = {
        {Importing(kImportLayers), {301, 211}},
        {Importing(kImportFlattened), {301, 211}},
        {Importing(kImportSized, {120, 110}), {120, 110}},
        {Importing(kImportSizedOnly, {900, 900}), {301, 211}},
        {Importing(kImportInformation), {0, 0}},
        {Importing(kImportThumbAtLeast, {150, 105}), {151, 106}},
        {Importing(kImportShifted), {151, 106}},
    };
    // These rows are changed by index, so they must keep their places in the table.
    cases[2].options.keepAspect = 0;
    cases[6].options.shift = 1;
    for (const auto& [options, expected] : cases) {
        auto picture = Load(jpeg_, options);
        EXPECT_EQ(SizeOf(picture).cx, expected.cx) << options.mode;
        EXPECT_EQ(SizeOf(picture).cy, expected.cy) << options.mode;
    }
    ImportOptions fitted = Importing(kImportSized, {100, 100});
    fitted.keepAspect = 1;
    EXPECT_EQ(SizeOf(Load(jpeg_, fitted)).cy, 70);

    auto information = Load(jpeg_, Importing(kImportInformation));
    EXPECT_EQ(Find<CPicture>(information)->width, 301);
    EXPECT_EQ(Find<CPicture>(information)->sourceFormat, kFormatJpeg);
}

TEST_F(Import, ThumbnailsInsideTheFile) {
    // One value of 90 everywhere lets the first pixel tell the thumbnail from the scene. A row
    // takes 160 * 3 = 480 bytes.
    std::vector<uint8_t> pixels(size_t{160} * 112 * 3, 90);
    const ThumbnailBitmap thumbnail{kColorRgb, 24, 160, 112, 480, pixels.data()};
    const ThumbnailBitmap* address = &thumbnail;
    zelSetExifInfo(scene_, kItemTagsPicture + 7, u"Acme", 10); // thumbnails are part of EXIF data
    zelSetExifInfo(scene_, kItemThumbnail, &address, sizeof(address));
    ASSERT_EQ(Save(scene_, jpeg_, kFormatJpeg), 0);
    // A width of 301 means the whole picture was read, 160 or 150 that the thumbnail served. Three
    // quarters of 200 by 140 are 150 by 105, which 160 by 112 covers; for a width of 250 they are
    // 187, which it does not. The at-least mode wants the full 200.
    struct {
        int32_t mode;
        SIZE asked;
        int32_t expected;
    } const cases[] = {
        {kImportThumbAsStored, {0, 0}, 160},
        {kImportThumb72, {300, 300}, 160},
        {kImportThumbAtLeast, {150, 100}, 160},
        {kImportThumbAtLeast, {200, 140}, 301},
        {kImportThumbThreeQuarters, {200, 140}, 160},
        {kImportThumbThreeQuarters, {250, 200}, 301},
        {kImportSized, {150, 140}, 150},
    };
    for (const auto& [mode, asked, expected] : cases) {
        auto picture = Load(jpeg_, Importing(mode, asked));
        EXPECT_EQ(SizeOf(picture).cx, expected) << mode << " for " << asked.cx;
        const bool isThumbnail = !LayerPixels(picture).empty() && std::abs(LayerPixels(picture)[0] - 90) < 5;
        EXPECT_EQ(isThumbnail, expected != 301) << mode << " for " << asked.cx;
    }
}

TEST_F(Import, BitmapLayersHoldTheSamePixels) {
    for (int32_t format : {kFormatJpeg, kFormatBmp, kFormatTiff}) { // rows up, down and converted
        const std::u16string path = folder_ / "bitmap";
        ASSERT_EQ(Save(scene_, path, format), 0);
        ImportOptions options = Importing(kImportFlattened);
        options.bitmap = 1;
        auto picture = Load(path, options), usual = Load(path);
        ASSERT_TRUE(Find<CPicture>(picture)->Layer(1)) << format;
        EXPECT_TRUE(Find<CPicture>(picture)->Layer(1)->isBitmap);
        EXPECT_EQ(LayerPixels(picture), LayerPixels(usual)) << format;
        EXPECT_LT(MeanDifference(LayerPixels(picture), LayerPixels(scene_)), 2) << format;
    }
}

TEST_F(Import, ResizedPicturesLookLikeTheWhole) {
    for (int32_t format : {kFormatBmp, kFormatTiff, kFormatPng}) {
        const std::u16string path = folder_ / "resized";
        ASSERT_EQ(Save(scene_, path, format), 0);
        for (SIZE size : {SIZE{250, 180}, {60, 40}, {1, 1}}) {
            auto small = Load(path, Importing(kImportSized, size));
            // Samples the scene from corner to corner: at a width of 250, x = 0 gives 0 and x =
            // 249 gives 300. A width of 1 would divide by 0 without the max; it takes the scene's
            // corner, which need not resemble the whole, hence the bound of 90.
            auto expected = PictureOf(size.cx, size.cy, [&](int32_t x, int32_t y) {
                return SoftScene(x * 300 / std::max(size.cx - 1, 1), y * 210 / std::max(size.cy - 1, 1));
            });
            EXPECT_LT(MeanDifference(LayerPixels(small), LayerPixels(expected)), size.cx > 1 ? 2.5 : 90)
                << format << ", " << size.cx;
        }
    }
}

TEST_F(Import, LargePicturesAreResizedOnTheirWay) {
    constexpr int32_t kTimes = 8;
    // Each scene pixel becomes a block of 8 by 8, so 2400 by 1680 reduced to 300 by 210 should
    // give the scene back almost exactly.
    const auto large = PictureOf(300 * kTimes, 210 * kTimes,
                                 [](int32_t x, int32_t y) { return SoftScene(x / kTimes, y / kTimes); });
    const auto expected = PictureOf(300, 210, SoftScene);
    for (int32_t format : {kFormatBmp, kFormatPng}) { // rows up and down
        const std::u16string path = folder_ / "large";
        ASSERT_EQ(Save(large, path, format), 0);
        const auto small = Load(path, Importing(kImportSized, {300, 210}));
        EXPECT_LT(MeanDifference(LayerPixels(small), LayerPixels(expected)), 1.5) << format;
    }
}

TEST_F(Import, PicturesAreNoLargerThanTheirFiles) {
    ASSERT_EQ(Save(scene_, folder_ / "a.bmp", kFormatBmp), 0);
    std::string file = folder_.Read("a.bmp");
    // A BMP keeps its height after 14 bytes of file header and 8 more. The saved rows stay 211, so
    // 2000 claims about 9 times as many and 60000 about 284 times.
    constexpr size_t kHeightAt = 22;
    for (const auto& [height, isThere] :
         {std::pair{2000, true}, {60000, false}}) { // a cut file shows its rows
        std::memcpy(&file[kHeightAt], &height, sizeof height);
        folder_.Write("a.bmp", file);
        EXPECT_EQ(SizeOf(Load(folder_ / "a.bmp", Importing(kImportSized, {100, 100}))).cx > 0, isThere);
    }
}

TEST_F(Import, EndsWhenItsThreadIsInterrupted) {
    const std::atomic<bool> stop = true;
    const BackgroundWork background(stop);
    EXPECT_EQ(SizeOf(Load(jpeg_)).cx, 0);
}

TEST_F(Import, TakesOnlyTheFormatsThatAreWanted) {
    // The layer gets the depth that the flag allows; with no flag there is no format to choose, so
    // the import ends with kImagingFile and no layer.
    struct {
        int32_t format, flags, expected;
    } const cases[] = {{kFormatJpeg, kImport48, 48}, {kFormatJpeg, kImport8, 8}, {kFormatJpeg, 0, 0}};
    for (const auto& [format, flags, expected] : cases) {
        ImportOptions options = Importing(kImportLayers);
        options.flags = flags;
        auto picture = NewPicture();
        EXPECT_EQ(zelImportToPicture(Plugs(), picture, jpeg_.c_str(), &options), expected ? 0 : kImagingFile);
        const CLayer* layer = Find<CPicture>(picture)->Layer(1);
        EXPECT_EQ(layer ? layer->bitsPerPixel : 0, expected);
    }
}

TEST_F(Import, StopsWhenItIsCancelled) {
    struct Calls {
        int32_t cancels = 0;
        std::vector<int32_t> percents;
    } calls;
    ImportOptions options = Importing(kImportLayers);
    options.user = &calls;
    options.progressStart = 20;
    options.progressEnd = 60;
    options.progress = [](int32_t percent, void* user) {
        static_cast<Calls*>(user)->percents.push_back(percent);
    };
    auto picture = Load(jpeg_, options);
    EXPECT_TRUE(std::is_sorted(calls.percents.begin(), calls.percents.end()));
    EXPECT_GT(calls.percents.size(), 5u);
    EXPECT_EQ(calls.percents.back(), 60);

    // Answers yes once, on the second call, so the import has to stop at the first yes rather than
    // ask again.
    options.cancel = [](void* user) { return int32_t{++static_cast<Calls*>(user)->cancels == 2}; };
    auto cancelled = NewPicture();
    EXPECT_EQ(zelImportToPicture(Plugs(), cancelled, jpeg_.c_str(), &options), kImagingCancelled);
    EXPECT_EQ(Find<CPicture>(cancelled)->LayerCount(), 0);
}

TEST_F(Import, ALayerByItself) {
    const ImportOptions options = Importing(kImportFlattened);
    int32_t error = 0;
    HandleGuard layer(zelImportToLayer(Plugs(), jpeg_.c_str(), &options, &error));
    ASSERT_TRUE(Find<CLayer>(layer));
    EXPECT_EQ(LayerPixels(*Find<CLayer>(layer)), LayerPixels(Load(jpeg_)));
    EXPECT_EQ(zelImportToLayer(Plugs(), (folder_ / "none").c_str(), &options, &error), nullptr);
    EXPECT_EQ(error, kImagingOpen);
    folder_.Write("text", "This is no picture.");
    EXPECT_EQ(zelImportToLayer(Plugs(), (folder_ / "text").c_str(), &options, &error), nullptr);
    // The plug's code comes through unchanged, where a picture import would give kImagingFile.
    EXPECT_EQ(error, kErrorUnknown);
}

// A folder's cache with one entry for "scene.jpg", whose thumbnail is number 123.
std::string ThumbnailCache(const std::string& jpeg) {
    // Three blocks of 512 bytes: header, table and entries. Sector n lies at (n + 1) * 512, as the
    // header is not counted, so the table is at 512 and the entries are at 1024.
    std::string bytes(512 * 3, 0);
    const auto put = [&](size_t at, uint64_t value, int size) {
        for (int i = 0; i < size; ++i)
            bytes[at + i] = static_cast<char>(value >> (8 * i));
    };
    const auto putText = [&](size_t at, std::u16string_view text) {
        for (size_t i = 0; i < text.size(); ++i)
            put(at + 2 * i, text[i], 2);
    };
    constexpr uint32_t kEnd = 0xFFFFFFFE, kFree = 0xFFFFFFFF, kTable = 0xFFFFFFFD;
    // The catalog has 16 bytes of header, 16 of entry and 20 of name: 9 letters and a terminator
    // in 2 bytes each. The 36 stored at 16 is the entry's own length, 16 + 20.
    std::string catalog(16 + 16 + 20, 0), stream = std::string(12, 0) + jpeg;
    catalog[0] = 16;
    catalog[2] = 7;
    catalog[4] = 1;
    catalog[16] = 36;
    catalog[20] = 123;
    // The case differs from scene.jpg, so the lookup has to ignore it.
    for (size_t i = 0; i < 9; ++i)
        catalog[32 + 2 * i] = "SCENE.jpg"[i];
    // Sectors: 0 the table, 1 the entries, then both streams, long enough to stand by themselves.
    catalog.resize(4096);
    stream.resize(std::max<size_t>(stream.size(), 4096));
    // Rounded up: 5000 bytes need 10 sectors. The one table sector describes 128, of which table,
    // entries and catalog take 10, so the stream may fill 118 at most, or 60,416 bytes.
    const size_t catalogSectors = 8, streamSectors = (stream.size() + 511) / 512;
    bytes.replace(0, 8, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
    put(30, 9, 2);
    put(32, 6, 2);
    put(48, 1, 4);
    put(44, 1, 4);
    put(56, 4096, 4);
    put(60, kEnd, 4);
    put(68, kEnd, 4);
    for (size_t i = 0; i < 109; ++i)
        put(76 + 4 * i, i ? kFree : 0, 4);
    // Each sector names the next of its chain: 2 to 9 are the catalog, the thumbnail's stream
    // follows from 10 on, and the last of each holds kEnd.
    for (uint32_t i = 0; i < 128; ++i) {
        const bool isLast = i == 1 || i == 1 + catalogSectors || i == 1 + catalogSectors + streamSectors;
        put(512 + 4 * i,
            i == 0                                    ? kTable
            : isLast                                  ? kEnd
            : i <= 1 + catalogSectors + streamSectors ? i + 1
                                                      : kFree,
            4);
    }
    const auto putEntry = [&](size_t index, std::u16string_view name, int kind, uint32_t start, size_t size) {
        const size_t at = 1024 + 128 * index;
        putText(at, name);
        // The length counts bytes and includes the terminator: 8 for "321".
        put(at + 64, 2 * name.size() + 2, 2);
        bytes[at + 66] = static_cast<char>(kind);
        put(at + 116, start, 4);
        put(at + 120, size, 4);
    };
    putEntry(0, u"Root Entry", 5, kEnd, 0);
    putEntry(1, u"Catalog", 2, 2, catalog.size());
    // The stream's name is the thumbnail's number with its digits reversed, and its first sector
    // is 2 + 8 = 10.
    putEntry(2, u"321", 2, 2 + catalogSectors, stream.size());
    // Padded only now, since the entry above records the length without this padding.
    stream.resize(streamSectors * 512);
    return bytes + catalog + stream;
}

TEST_F(Import, ThumbnailsOfTheFolder) {
    ASSERT_EQ(Save(PictureOf(160, 120,
                             [](int, int) {
                                 return std::array<uint8_t, 3>{0, 0, 255};
                             }),
                   folder_ / "thumb.jpg", kFormatJpeg),
              0);
    const std::string cache = ThumbnailCache(folder_.Read("thumb.jpg"));
    folder_.Write("Thumbs.db", cache);
    auto picture = Load(jpeg_, Importing(kImportSized, {96, 96}));
    // 100 rather than 96 shows that the cache answered: the file itself is scaled to the 96 asked
    // for, as with the damaged caches below.
    EXPECT_EQ(SizeOf(picture).cx, 100);
    EXPECT_EQ(SizeOf(picture).cy, 72);
    EXPECT_GT(LayerPixels(picture)[2], 250);

    // Damaged entries are passed over.
    const size_t entry = 512 * 3 + 16;
    // The true length is 36. A length of 0 would not advance, 17 is too short for the name, and
    // 127 in both bytes makes 32639, far past the catalog's 4096 bytes.
    for (char length : {0, 17, 127}) {
        std::string damaged = cache;
        damaged[entry] = length;
        damaged[entry + 1] = length == 127 ? 127 : 0;
        folder_.Write("Thumbs.db", damaged);
        EXPECT_EQ(SizeOf(Load(jpeg_, Importing(kImportSized, {96, 96}))).cx, 96);
    }
}

} // namespace
