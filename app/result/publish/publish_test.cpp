// The three writers without their dialogs. The journeys show the messages.
#include "app/result/publish/export_progress.h"
#include "app/result/publish/page_templates.h"
#include "app/result/publish/qtvr_export.h"
#include "app/result/publish/swf_export.h"
#include "app/result/publish/swf_records.h"
#include "app/result/publish/web_export.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/texts.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/application.h"
#include "app/view/overlays/output_pictures.h"
#include "platform/bytes.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_full_disk.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <gmock/gmock.h>

#include <bitset>

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

enum Kind { kMovie, kWeb, kSwf };

// Calls the writers on a small picture, with copies of the templates that a test may damage and an
// output folder that it can check for leftovers.
class Publishing : public testing::Test {
protected:
    static constexpr SIZE kSize = {300, 90};

    void SetUp() override {
        ASSERT_TRUE(app.InitInstance());
        const fs::path program = ToHostPath(GetProgramFolder());
        for (const char* file : {"UI/Template0.dat", "UI/Template1.dat", "UI/ptviewer.jar",
                                 "UI/BrimStitch.gif", "Language/ResDll/de/ptviewer.tmp"})
            fs::copy(program / file, templates.Path());

        // The colour tells the place, so that a test can trace a pixel of the output back to its
        // source. Values wrap at 256.
        picture = Draw([](int x, int y) { return std::array{uint8_t(x), uint8_t(y), uint8_t(x * y)}; });
    }

    static ObjectRef Draw(const std::function<std::array<uint8_t, 3>(int x, int y)>& colorAt) {
        std::vector<uint8_t> pixels;
        for (int y = 0; y < kSize.cy; y++) {
            for (int x = 0; x < kSize.cx; x++)
                std::ranges::copy(colorAt(x, y), std::back_inserter(pixels));
        }
        // A row has 300 * 3 = 900 bytes, with no padding between rows.
        LayerBitsRecord rows{kBlockTopDown, pixels.data(), RectAt({}, kSize), kPixel24, kSize.cx * 3};
        ObjectRef layer = ObjectRef::New(kClassLayer);
        Send(layer, kLayerCreate, 0, &rows.rect);
        Send(layer, kLayerSetDepth, kPixel24);
        EXPECT_TRUE(Send(layer, kLayerWriteBits, 0, &rows));
        return WrapImageInPicture(std::move(layer));
    }

    // 0, kExportCancelled or the message. The user cancels at that report of the progress.
    int32_t Write(Kind kind, const std::string& name, int cancelAt = -1) {
        // Counts down with each report: 0 cancels at the first, 2 at the third. The default of -1
        // only moves away from 0 and never cancels.
        ExportProgress progress([&](int) { return cancelAt-- == 0; });
        return Answer({-2, -2}, [&] {
            if (kind == kMovie)
                WriteQtvrMovie(picture, out / (name + ".MOV"), progress);
            else if (kind == kWeb)
                WriteWebSite(picture, out / (name + ".HTML"), fullTurn, templates / "", templates / "",
                             progress);
            else
                WriteSwfFiles(picture, out / (name + ".HTML"), templates / "", progress);
            return 0;
        });
    }

    // Declared first and so destroyed last, after the picture.
    CSkinAppBase app;
    TestFolder templates, out;
    ObjectRef picture;
    int32_t fullTurn = 0;
};

TEST(SavingText, TellsWhatHoldsItUp) {
    using namespace std::chrono_literals;
    const auto start = std::chrono::steady_clock::now();
    SavingText text;
    EXPECT_EQ(text.At(98, start), kStringSaving);
    EXPECT_EQ(text.At(98, start + 9s), kStringSaving);
    EXPECT_EQ(text.At(98, start + 11s), kStringWaitingForDisk);
    // The 12 seconds don't count, because the step to 99 has restarted the clock.
    EXPECT_EQ(text.At(99, start + 12s), kStringSaving);
}

TEST_F(Publishing, TheMoviesTilesAreTheCroppedPictureOnItsSide) {
    // The crop is 250 by 67, of which the movie takes 240 columns: x from 269 down to 30.
    picture = SharePicture(picture, {20, 10, 270, 77});
    ASSERT_EQ(Write(kMovie, "a"), 0);
    const std::string movie = out.Read("a.MOV");
    // The first chunk offset stands 12 bytes after the start of "stco", behind the type, the
    // version with its flags, and the number of entries. The frames run from there to the end of
    // the file.
    const size_t frames = LoadBig32(&movie[movie.rfind("stco", movie.find("mdat")) + 12]);
    ASSERT_EQ(movie.size() - frames, 240u * RowStride(67));
    for (int row = 0; row < 240; row++) {
        for (int column = 0; column < 67; column++) {
            // A row of the movie is a column of the picture, beginning at the right. Row 0, column
            // 0 is x = 269, y = 10, and its bytes are the drawn ones in reverse: 130, 10, 13, each
            // modulo 256.
            const int x = 269 - row, y = 10 + column;
            ASSERT_EQ(movie.substr(frames + row * RowStride(67) + column * 3, 3),
                      (std::string{char(x * y), char(y), char(x)}));
        }
    }
    // The size of an atom stands right before its type and includes the 20 bytes of its header, so
    // "vrsc" has 44.
    for (const auto& [type, size] :
         {std::pair{"vrsc", 24u}, {"impn", 56u}, {"nloc", 24u}, {"ndhd", 28u}, {"hsin", 68u}, {"pdat", 84u}})
        EXPECT_EQ(LoadBig32(&movie[movie.find(type) - 4]), 20 + size) << type;
    // The type is 4 bytes into the header of 20, so the contents begin 16 bytes after it.
    const char* panorama = &movie[movie.find("pdat") + 16];
    // Half the height seen from the middle of the cylinder: 33.5 over a radius of 240 / 2π = 38.2
    // is the tangent of 41.25 degrees.
    EXPECT_NEAR(std::bit_cast<float>(LoadBig32(panorama + 24)), 41.25, 0.01);
    EXPECT_EQ(LoadBig32(panorama + 52), 240u);
}

TEST_F(Publishing, AMovieThatItsFormatCannotHoldIsRefused) {
    // The first is 32768 high, one more than a signed 16-bit number holds. The second has 59000 *
    // 25000 * 3 = 4,425,000,000 bytes of pixels, beyond the reach of a 32-bit offset.
    for (SIZE size : {SIZE{40000, 32768}, {59000, 25000}}) {
        picture = ObjectRef::New(kClassPicture);
        Send(picture, kPictureCreate, 0, &size);
        EXPECT_EQ(Write(kMovie, "a"), kStringPanoramaTooLarge);
    }
}

TEST_F(Publishing, ThePageGoesAllRoundOnlyWhenTheEndsMeet) {
    const ObjectRef open = picture, frame = Draw([](int, int) { return std::array<uint8_t, 3>{9, 99, 9}; });
    // The red falls from 150 at the left edge to 0 and rises to 149 at the right one, so the ends
    // differ by a single step.
    const ObjectRef circle = Draw([](int x, int y) {
        return std::array{uint8_t(std::abs(x - kSize.cx / 2)), uint8_t(2 * y), uint8_t(0)};
    });
    // A full turn of 1000 is wider than the picture and goes to the page as it is. At 300, the
    // picture's own width, the open one gets 301, so that it doesn't close. With 0 the ends
    // decide, and a picture of one colour doesn't count as closed although its ends are equal.
    const struct {
        ZelObject picture;
        int32_t fullTurn, onPage;
    } cases[] = {{open, 1000, 1000},    {open, kSize.cx, kSize.cx + 1}, {open, 0, 10'000'000},
                 {circle, 1000, 1000},  {circle, kSize.cx, kSize.cx},   {circle, 0, kSize.cx},
                 {frame, 0, 10'000'000}};
    for (const auto& each : cases) {
        picture = ObjectRef::Keep(each.picture);
        fullTurn = each.fullTurn;
        ASSERT_EQ(Write(kWeb, "a"), 0);
        const std::u16string page = ReadPageTemplate(out / "a.HTML", 16384);
        // The semicolon keeps 300 from matching the beginning of a longer number.
        EXPECT_NE(page.find(u"turn = " + NumberText(each.onPage) + u";"), page.npos) << &each - cases;
    }
}

TEST_F(Publishing, ACancelAtAnyStepLeavesNothing) {
    for (const Kind kind : {kMovie, kWeb, kSwf}) {
        int step = 0, result;
        // Cancels one report later each time, until the writer finishes before its turn to be
        // cancelled comes. So every step that reports is tried.
        for (; (result = Write(kind, "a", step)) == kExportCancelled; step++)
            ASSERT_TRUE(fs::is_empty(out.Path())) << kind << " at " << step;
        EXPECT_EQ(result, 0);
        // At least three reports have to have been cancelled, or the loop has shown little.
        EXPECT_GT(step, 2);
        // The last pass has succeeded and left its files, which would fail the check for the next
        // kind.
        fs::remove_all(out.Path());
        fs::create_directory(out.Path());
    }
}

TEST_F(Publishing, AFullDiskOrALongPathLeavesNothing) {
    for (const Kind kind : {kMovie, kWeb, kSwf}) {
        // With its ending the name has 249 or 250 units, so it is the folder in front that takes
        // the path over the limit.
        EXPECT_EQ(Write(kind, std::string(245, 'a')), kStringPathTooLong);
        const FullDisk disk(2000);
        EXPECT_EQ(Write(kind, "a"), kStringSaveFailed) << kind;
    }
    // The picture has room, and what comes last has none.
    picture = SharePicture(picture, {0, 0, 72, 64});
    ASSERT_EQ(Write(kSwf, "a"), 0);
    // One byte less than the finished movie has, so that the failure comes at its very end.
    const FullDisk disk(fs::file_size(out.File("a.swf")) - 1);
    // The files of the successful run have to go, or the folder could not be empty at the end.
    fs::remove(out.File("a.swf"));
    fs::remove(out.File("a.HTML"));
    EXPECT_EQ(Write(kSwf, "a"), kStringSaveFailed);
    EXPECT_EQ(Write(kWeb, "a"), kStringSaveFailed);
    EXPECT_TRUE(fs::is_empty(out.Path()));
}

TEST_F(Publishing, AFailureLeavesTheFolderThatWasThere) {
    fs::create_directory(out.File("a_files"));
    // A failed export may neither remove a folder that it hasn't made nor touch the older picture
    // in it.
    out.Write("a_files/pano.jpg", "older");
    const FullDisk disk(2000);
    EXPECT_EQ(Write(kWeb, "a"), kStringSaveFailed);
    EXPECT_EQ(out.Read("a_files/pano.jpg"), "older");
}

TEST_F(Publishing, ADamagedTemplateLeavesNothing) {
    const std::string movie = templates.Read("Template1.dat"), page = templates.Read("ptviewer.tmp");
    const size_t bitmap = movie.find("\x7F\x05");
    // Some of these fail for their form alone. "<html>%s" is in single bytes, so its "%s" reads as
    // the one unit 0x7325 and there is no place for the name. 1001 bytes end in half a unit. A
    // leading "C" marks a compressed movie.
    const struct {
        Kind kind;
        const char* file;
        std::string damaged;
    } cases[] = {
        {kWeb, "ptviewer.tmp", ""},
        {kWeb, "ptviewer.tmp", "<html>%s"},
        {kWeb, "ptviewer.tmp", page.substr(0, 1001)},
        {kWeb, "ptviewer.tmp", page + std::string(16384 - page.size(), 'a')},
        {kSwf, "Template0.dat", ""},
        {kSwf, "Template0.dat", page},
        {kSwf, "Template1.dat", ""},
        {kSwf, "Template1.dat", "C" + movie.substr(1)},
        {kSwf, "Template1.dat", movie.substr(0, movie.size() - 1)},
        {kSwf, "Template1.dat", std::string(movie).replace(bitmap, 2, "\x7F\x06")},
        {kSwf, "Template1.dat", std::string(movie).replace(bitmap + 2, 4, "\xFF\xFF\xFF\xFF")},
    };
    for (const auto& [kind, file, damaged] : cases) {
        const std::string whole = templates.Read(file);
        templates.Write(file, damaged);
        EXPECT_EQ(Write(kind, "a"), kStringSaveFailed) << file << " of " << damaged.size();
        EXPECT_TRUE(fs::is_empty(out.Path()));
        // Each case damages one file only. A failed EXPECT doesn't leave the loop, so the whole
        // template comes back in any case.
        templates.Write(file, whole);
    }
}

TEST_F(Publishing, ThePageHasRoomForTheLongestName) {
    const std::u16string text = ReadPageTemplate(templates / "ptviewer.tmp", 16384);
    // Each "#" becomes "%23", so the name takes 750 units or 1500 bytes wherever it is put in.
    EXPECT_LT(FillPageTemplate(text, std::u16string(250, u'#'), DoubledPercent::kBecomesOne).size(), 16384u);
}

TEST(PageTemplates, ANameCannotLeaveItsLink) {
    // Only the blank at the front is escaped. The light bulb stays whole, although its second half
    // looks like a stray byte, and the lone 0xDCE4 becomes "%E4".
    EXPECT_EQ(NameInLink(u" a #1 %s<\"'&:?\n 東京💡\xDCE4"), u"%20a %231 %25s%3C%22%27%26%3A%3F%0A 東京💡%E4");
    // "%%s" gives a plain "%s", "%n" stays, the real "%s" gives the name, and the "%" at the end
    // has nothing after it.
    EXPECT_THAT(FillPageTemplate(u"%%s%n%s%", u"é", DoubledPercent::kBecomesOne),
                ElementsAre('%', 0, 's', 0, '%', 0, 'n', 0, 0xE9, 0, '%', 0));
    EXPECT_THAT(FillPageTemplate(u"%%", u"", DoubledPercent::kStays), ElementsAre('%', 0, '%', 0));
}

TEST(SwfRecords, ALongSideIsSplit) {
    const ByteRecord tag = SwfShapeTag(2, {2880, 320});
    // Edges don't begin at whole bytes, so the tag is compared as one string of bits.
    std::string bits;
    for (const uint8_t byte : tag.Get())
        bits += std::bitset<8>(byte).to_string();
    // 57,600 to the left, the nothing that remains, and 6,400 up.
    EXPECT_THAT(bits, testing::HasSubstr("11111100"
                                         "10001111100000000"
                                         "11000000"
                                         "00"
                                         "11110001"
                                         "10011100000000"));
    // The length follows the two bytes of the tag's code and counts neither them nor its own four.
    EXPECT_EQ(LoadAs<uint32_t>(&tag.Get()[2]), tag.Size() - 6);
}

} // namespace
