// The dialog for saving, and the kinds of files.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/script.h"
#include "app/journeys/harness/steps.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/result/export/export_result.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/windows/application.h"
#include "app/view/image_controls.h"
#include "platform/bytes.h"
#include "platform/kernel/test_mount.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <numeric>

namespace {

// Saves pictures through the save dialog, or by calling the export directly, and checks the files
// on disk with exiftool, ImageMagick and a JPEG reader. The constructor puts a sphere picture into
// the Pictures folder before the program starts. SaveAs walks through the dialog and returns right
// after the click, so a script must next answer a message or wait for a page. Many file checks
// follow after Start has returned. Some tests call Start twice on the same home folder to see
// which choices were remembered.
class Saving : public Journey {
protected:
    Saving() { DrawSphere(Pictures("sphere.jpg")); }

    // Selecting the old text makes the typing replace it. An empty name needs Del, because typing
    // nothing would leave the old name there.
    static void TypeName(const std::string& name) {
        Click("cedt_text");
        Press("Ctrl+A");
        name.empty() ? Press("Del") : Type(name);
    }

    // The value of the type doubles as its line in the list, so both must keep the same order.
    static void SaveAs(ExportType type, const std::string& name) {
        OpenSaveDialog();
        ChooseLine("comb_size1", type);
        TypeName(name);
        Click("butn_Ok");
    }

    // All files below these folders, from the home folder on.
    std::vector<std::string> FilesWritten() const {
        std::vector<std::string> files;
        for (const char* folder : {"Pictures", "Documents", "tmp"}) {
            // With the error code, a folder that does not exist counts as empty instead of
            // throwing.
            std::error_code missing;
            for (const auto& entry : std::filesystem::recursive_directory_iterator(Home(folder), missing)) {
                // Leaves out the sphere of the fixture and the folders themselves. The order is
                // that of the disk, so tests compare without regard to order.
                if (entry.path().filename() != "sphere.jpg" && !entry.is_directory())
                    files.push_back(entry.path().lexically_relative(Home()));
            }
        }
        return files;
    }

    std::string Tags(const std::string& names, const std::string& path) const {
        // -s3 prints bare values, one to a line, and -a keeps repeated tags. The quotes let a path
        // hold blanks and #, but not a single quote.
        EXPECT_TRUE(RunCommand("exiftool -a -s3 " + names + " '" + path + "' > '" + Home("tags") + "'"));
        return Contents(Home("tags"));
    }

    static bool PageHolds(const std::string& path, std::u16string_view text) {
        // Compares the raw bytes of the UTF-16 text, two for each unit, so it finds text only in
        // pages stored as UTF-16 in the byte order of this machine.
        const std::string_view bytes(reinterpret_cast<const char*>(text.data()), 2 * text.size());
        return Contents(path).find(bytes) != std::string::npos;
    }

    // A missing file reads as an empty string, like an empty one.
    static std::string Contents(const std::string& path) {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::string SeenByMagick(const std::string& path) const {
        // Writes bare pixels, three bytes each, without a header. Two results can therefore be
        // compared byte by byte, whatever format the files had. Orientation tags are applied
        // first.
        EXPECT_TRUE(RunCommand("convert '" + path + "' -auto-orient -depth 8 'rgb:" + Home("pixels") + "'"));
        return Contents(Home("pixels"));
    }
};

TEST_F(Saving, ADoubleClickSelectsAWordOfTheName) {
    desktop.hasXServer = true;
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        OpenSaveDialog();
        const RECT field = PlaceOf(Control("cedt_text"));
        // Twenty pixels into the field lies the first word of the suggested name. The number after
        // it must survive the typing.
        DoubleClick({field.left + 20, MiddleOf(field).y});
        Type("Hill");
        WaitForText("cedt_text", "Hill 1");
        Press("Esc");
        WaitForPage(kPageResult);
    });
}

TEST_F(Saving, AnEndingThatWasTypedIsNotAddedAgain) {
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        // The third pair has an ending that belongs to another kind. It counts as part of the
        // name, so the file becomes c.tif.JPG.
        for (const auto& [type, name] : {std::pair{kExportJpeg, "a.jpg"},
                                         {kExportTiff, "b.tiff"},
                                         {kExportJpeg, "c.tif"},
                                         {kExportWebPage, "d.html"}}) {
            SaveAs(type, name);
            WaitForPage(kPageResult);
        }
        // The question comes because the name is taken as typed. With a second ending it would be
        // a new name and nothing would be asked.
        SaveAs(kExportJpeg, "sphere.jpg");
        AnswerMessage(kStringFileExists);
        Click("butn_Cancel");
        WaitForPage(kPageResult);
    });
    EXPECT_THAT(FilesWritten(),
                testing::IsSupersetOf({"Pictures/a.jpg", "Pictures/b.tiff", "Pictures/c.tif.JPG",
                                       "Pictures/d.html", "Pictures/d_files/pano.jpg"}));
}

TEST_F(Saving, NothingIsSaidAboutThePictureBeforeAnOpenedOne) {
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        SaveAs(kExportJpeg, "a");
        // The message has to be there before the next picture is opened. Otherwise the status bar
        // might read Ready simply because nothing had been said yet.
        WaitFor("the word of it", [] { return StatusText() != "Ready" && !ProgressIsOpen(); });
        OpenPicture(Pictures("sphere.jpg"));
        WaitForText("status_bar", "Ready");
    });
}

TEST_F(Saving, WritesEveryKindOfPictureAndReplacesNone) {
    // The blank and the # test that the name reaches the disk unchanged.
    const std::string folder = Home("Elsewhere"), base = folder + "/Rund #1";
    std::filesystem::create_directory(folder);
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        // An opened picture was not stitched here, so there are no earlier steps to go back to.
        EXPECT_FALSE(IsEnabled("butn_back"));
        EXPECT_FALSE(IsEnabled("butn_finetune"));
        OpenSaveDialog();
        WillChooseFiles({folder});
        Click("butn_Mopen");
        WaitForText("cedt_text1", folder + "/");
        Type("ab"); // without a click into the field
        WaitForText("cedt_text", "ab");
        std::string tooLong; // for the disk, which counts bytes
        // 125 letters, but 250 bytes in UTF-8.
        for (int i = 0; i < 125; i++)
            tooLong += "ü";
        for (const auto& [name, message] : {std::pair<std::string, StringId>{"", kStringNameMissing},
                                            {"  ", kStringNameMissing},
                                            {"a/b", kStringBadName},
                                            {tooLong, kStringPathTooLong}}) {
            // The dialog stays open after each message, which lets the next bad name be typed into
            // it.
            TypeName(name);
            Press("Return");
            AnswerMessage(message);
        }
        // Chosen once, before the JPEG is written. The check with identify further down expects
        // quality 70 from this line.
        ChooseLine("comb_size11", 4);
        for (const ExportType type : {kExportJpeg, kExportTiff, kExportBmp, kExportTga}) {
            ChooseLine("comb_size1", type);
            EXPECT_EQ(IsShown("comb_size11"), type == kExportJpeg);
            TypeName("Rund #1");
            Click("butn_Ok");
            WaitForPage(kPageResult);
            // Opens the dialog for the next round, and after the last one for the attempt to
            // replace the JPEG.
            OpenSaveDialog();
        }
        // Keeps the bytes of the first file, to show that a declined replacement has not touched
        // it.
        const std::string jpeg = Contents(base + ".JPG");
        ChooseLine("comb_size1", kExportJpeg);
        TypeName("Rund #1");
        Press("Return");
        AnswerMessage(kStringFileExists);
        EXPECT_TRUE(Contents(base + ".JPG") == jpeg);
        Click("butn_Cancel");
        WaitForPage(kPageResult);
    });

    const std::string pixels = SeenByMagick(base + ".TIF");
    const std::string source = SeenByMagick(Pictures("sphere.jpg"));
    // The sum below walks both strings by the length of the first, so unequal lengths must stop
    // the test here.
    ASSERT_EQ(pixels.size(), source.size());
    // Decoders of JPEG differ a little.
    const auto distance = [](uint8_t a, uint8_t b) { return std::abs(a - b); };
    // Allows a mean difference of less than 5 levels per byte. The lambda takes uint8_t because
    // bytes above 127 would be negative as char, and size_t{0} makes the sum wide enough.
    EXPECT_LT(
        std::transform_reduce(pixels.begin(), pixels.end(), source.begin(), size_t{0}, std::plus(), distance),
        5 * pixels.size());
    // JPEG loses detail, so just the number of pixels is compared. BMP and TGA must match the TIFF
    // exactly.
    EXPECT_EQ(SeenByMagick(base + ".JPG").size(), pixels.size());
    EXPECT_TRUE(RunCommand("test $(identify -format %Q '" + base + ".JPG') = 70"));
    for (const char* ending : {".BMP", ".TGA"})
        EXPECT_TRUE(SeenByMagick(base + ending) == pixels) << ending;
    // 250 / 0.0254 = 9842.5, rounded up to 9843 pixels a metre.
    EXPECT_EQ(Tags("-PixelsPerMeterX -PixelsPerMeterY", base + ".BMP"), "9843\n9843\n"); // 250 an inch
    // One file for each of the four kinds, with no temporary file and no second JPEG beside them.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 4);

    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        OpenSaveDialog();
        EXPECT_EQ(TextOf("cedt_text1"), folder + "/");
        // TGA was the last kind saved. JPEG was chosen after it, but in a dialog that was
        // cancelled, and so is not remembered.
        EXPECT_THAT(TextOf("comb_size1"), testing::HasSubstr("TGA"));
        Press("Esc");
        WaitForPage(kPageResult);
    });
}

TEST_F(Saving, AFullDiskIsToldAndCostsNothing) {
    const std::vector<std::string> row = AddPictures(kRow);
    Start({}, [&] {
        ChooseSeries(row[0]);
        {
            // The disk is full until the end of this block, so the second Return below finds room
            // again.
            const FullDisk full;
            Press("Return");
            WaitForMessage(kStringCacheNotWritten);
            EXPECT_THAT(TextOf("view_text"), testing::EndsWith(CacheFolder() + "/"));
            Press("Return");
            WaitForPage(kPageStep1);
        }
        // The failed stitch must not leave half-written files in the cache.
        EXPECT_TRUE(CacheFiles().empty());
        Press("Return");
        WaitForPage(kPageResult);
        const std::string stitched = ShownPixels();

        const FullDisk full;
        OpenSaveDialog();
        Press("Return");
        AnswerMessage(kStringSaveFailed);
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Pictures()), {}),
                  2); // the row and the sphere
        // Says which file the dialog will give, so it has to come before Ctrl+O.
        WillChooseFiles({Pictures("sphere.jpg")});
        Press("Ctrl+O");
        AnswerMessage(kStringSaveChanges, "butn_no");
        // The new picture cannot be cached, so the stitched one has to stay, although the user has
        // just agreed to lose it.
        AnswerMessage(kStringCacheNotWritten);
        WaitForPage(kPageResult);
        EXPECT_TRUE(ShownPixels() == stitched);
        // The question comes again, which shows that the kept picture still counts as unsaved.
        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_cancel");
    });
}

TEST_F(Saving, ClosingWhileStraighteningSavesTheTurnedPictureWithItsCrop) {
    const std::string picture = AddPictures(kRow).front();
    Start({}, [&] {
        Stitch(picture);
        // Taken before the turn, as the size to compare with.
        const SIZE cropped = SizeToSave();
        Click("chck");
        Click("butn_right");
        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        // The frame has moved in a little, away from the black corners.
        WaitFor("the size", [] { return IsShown("cedt_text3") && !TextOf("cedt_text3").empty(); });
        // Accepts 1 to 15 pixels less than before: with a height of 400, from 385 to 399. An
        // unchanged crop would fail.
        EXPECT_NEAR(std::stoi(TextOf("cedt_text3")), cropped.cy - 8, 7);
        EXPECT_FALSE(IsShown("view_angle"));
        Click("butn_Ok");
        WaitForEnd();
        EXPECT_NEAR(ReadJpeg(Pictures("Panorama 1.JPG")).width, cropped.cx - 8, 7);
    });
}

TEST_F(Saving, ClosingAsksAboutAPreviewThatIsNotAppliedYet) {
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        // Goes through two modes, each with a preview that has not been applied when the program
        // is asked to close.
        for (const char* mode : {"chck", "chck1"}) {
            Click(mode);
            mode == std::string("chck") ? Click("butn_right") : DragSlider("Srcl_Thumb1", 20);
            Press("Ctrl+Q");
            AnswerMessage(kStringSaveChanges, "butn_cancel");
            Press("Esc");
            WaitForPage(kPageResult);
        }
        // Both previews were dropped with Esc, so nothing is left to save and closing asks no
        // question.
        Press("Ctrl+Q");
        WaitForEnd();
    });
}

TEST_F(Saving, PublishesAMovieAWebPageAndAnSwfMovie) {
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        for (const auto& [type, name] :
             {std::pair{kExportQtvrMovie, "Rund #1"}, {kExportWebPage, "Rund #1"}, {kExportSwf, "Film"}}) {
            SaveAs(type, name);
            WaitForPage(kPageResult);
        }
    });
    // The list is exact, so a leftover temporary file fails here as well.
    EXPECT_THAT(FilesWritten(), testing::UnorderedElementsAre("Pictures/Rund #1.MOV", "Pictures/Rund #1.HTML",
                                                              "Pictures/Rund #1_files/pano.jpg",
                                                              "Pictures/Rund #1_files/ptviewer.jar",
                                                              "Pictures/Rund #1_files/BrimStitch.gif",
                                                              "Pictures/Film.swf", "Pictures/Film.HTML"));

    // Two seconds at twelve frames.
    EXPECT_EQ(Tags("-Duration -VideoFrameRate -SourceImageWidth -SourceImageHeight", Pictures("Rund #1.MOV")),
              "2.00 s\n12\n512\n42\n");

    EXPECT_EQ(Contents(Pictures("Rund #1.HTML")).size(), 16384u);
    // The # is written as %23, because a browser would take a bare # as the start of a fragment
    // and look for a file called Rund.
    EXPECT_TRUE(PageHolds(Pictures("Rund #1.HTML"), u"src=\"Rund %231_files/pano.jpg\""));
    const DecodedPicture shown = ReadJpeg(Pictures("Rund #1_files/pano.jpg"));
    EXPECT_EQ(shown.width, 1024);

    const std::string movie = Contents(Pictures("Film.swf"));
    ASSERT_TRUE(movie.starts_with("FWS"));
    // An uncompressed SWF file starts with FWS and a version byte, then holds its own total length
    // in four bytes.
    EXPECT_EQ(LoadAs<uint32_t>(&movie[4]), movie.size());
    // Finds the start marker of the JPEG data inside the movie.
    const size_t jpeg = movie.find("\xFF\xD8");
    // The four bytes of the tag's length lie before the two of the picture's id, hence 6 bytes
    // back from the JPEG. The length includes the id, hence 2 less: a tag of 1002 bytes holds 1000
    // of JPEG.
    std::ofstream(Home("held.jpg")) << movie.substr(jpeg, LoadAs<uint32_t>(&movie[jpeg - 6]) - 2);
    // Movie and web page must carry the same picture, pixel for pixel.
    EXPECT_TRUE(ReadJpeg(Home("held.jpg")).rgb == shown.rgb);
    EXPECT_TRUE(PageHolds(Pictures("Film.HTML"), u"href=\"Film.swf\""));

    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        OpenSaveDialog();
        EXPECT_THAT(TextOf("comb_size1"), testing::HasSubstr("SWF"));
        Press("Esc");
        WaitForPage(kPageResult);
    });
}

TEST_F(Saving, OnlyAPictureFileEndsTheQuestion) {
    const std::string picture = AddPictures(kRow).front();
    Start({}, [&] {
        Stitch(picture);
        // A web page does not count as saving the panorama, so Ctrl+Q below still asks.
        SaveAs(kExportWebPage, "Page");
        WaitForPage(kPageResult);
        WaitForText("status_bar", "Ready – “Page.HTML” was saved");
        Press("P");
        WaitForText("status_bar", "Ready");
        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        WaitFor("the dialog", [] { return IsShown("comb_size1"); });
        // JPEG is offered although a web page was saved last, because the question asks for a
        // picture file.
        EXPECT_THAT(TextOf("comb_size1"), testing::HasSubstr("JPEG"));
        ChooseLine("comb_size1", kExportSwf);
        TypeName("Film");
        Click("butn_Ok");
        // The movie does not settle it either, so the question comes a second time.
        AnswerMessage(kStringSaveChanges, "butn_yes");
        WaitFor("the dialog", [] { return IsShown("comb_size1"); });
        Press("Return");
        WaitForEnd();
    });
    EXPECT_GT(ReadJpeg(Pictures("Panorama 1.JPG")).width, 0);
}

TEST_F(Saving, ThePictureOfARenamedPageIsNotReplaced) {
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        for (const auto& [type, picture] :
             {std::pair{kExportWebPage, "Lake_files/pano.jpg"}, {kExportSwf, "Lake.swf"}}) {
            // Does nothing in the second round, when the folder already exists.
            std::filesystem::create_directory(Pictures("Lake_files"));
            // Puts a file where a part of the export would go. The stream closes at the end of the
            // statement, before the program looks.
            std::ofstream(Pictures(picture)) << "the first";
            SaveAs(type, "Lake");
            AnswerMessage(kStringFileExists);
            Click("butn_Cancel");
            WaitForPage(kPageResult);
            EXPECT_EQ(Contents(Pictures(picture)), "the first");
        }
    });
}

TEST_F(Saving, AFullDiskLeavesNoPartOfAPageOrMovie) {
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        const std::string pixels = ShownPixels();
        for (const ExportType type : {kExportQtvrMovie, kExportWebPage, kExportSwf}) {
            // Made anew in each round, so the disk has room again between the exports.
            const FullDisk full;
            SaveAs(type, "Full");
            AnswerMessage(kStringSaveFailed);
            WaitForPage(kPageResult);
        }
        EXPECT_TRUE(ShownPixels() == pixels);
    });
    EXPECT_THAT(FilesWritten(), testing::IsEmpty());
}

TEST_F(Saving, ADiskGetsAllOfAPageOrNothing) {
    const std::string folder = Home("card");
    std::filesystem::create_directory(folder);
    const TestMount card(folder, TestMount::kEmpty);
    if (!card.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        for (const bool isFull : {true, false}) {
            // Changes the size of the mounted disk in place. The page alone takes 16384 bytes,
            // which is all of the 16k, so the picture beside it cannot fit. With 16m there is room
            // for both.
            mount("test", folder.c_str(), "tmpfs", MS_REMOUNT, isFull ? "size=16k" : "size=16m");
            OpenSaveDialog();
            WillChooseFiles({folder});
            Click("butn_Mopen");
            WaitForText("cedt_text1", folder + "/");
            ChooseLine("comb_size1", kExportWebPage);
            TypeName("Page");
            Click("butn_Ok");
            if (isFull)
                AnswerMessage(kStringSaveFailed);
            WaitForPage(kPageResult);
            // Holds in both rounds: the full disk must be empty again, the roomy one must not be.
            EXPECT_EQ(std::filesystem::is_empty(folder), isFull);
        }
    });
    EXPECT_TRUE(std::filesystem::exists(folder + "/Page.HTML"));
    // FF D9 ends a JPEG, so the picture was written to its last byte.
    EXPECT_TRUE(Contents(folder + "/Page_files/pano.jpg").ends_with("\xFF\xD9"));
}

TEST_F(Saving, ACancelEndsWithoutAWordOrAFile) {
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        const std::string pixels = ShownPixels();
        for (const ExportType type : {kExportQtvrMovie, kExportWebPage, kExportSwf}) {
            const ZelObject picture = ShownPictureOf(Control<kClassImageControl>("imgc_imagcontrol"));
            // Empty until the export has returned, which tells "not finished" from "returned
            // false".
            std::optional<bool> isWritten;
            LetProgramCall([&] {
                // The key waits in the dialog that the export takes over, however quick that is.
                ProgressShow(u"", MainFrameWindow(), true);
                // The progress dialog must be open first, so that the key goes to its window. It
                // is posted, not sent, and so waits in the queue until the export handles
                // messages.
                PostMessageW(GetActiveWindow(), WM_KEYDOWN, VK_ESCAPE, 0);
                isWritten =
                    WriteExport(ThePanorama(), picture,
                                {.folder = ToUtf16(Pictures()), .fileName = u"Stopped.HTML", .type = type});
            });
            // The call writes to a variable of this round, so the round must not end before it has
            // returned.
            WaitFor("the export", [&] { return isWritten.has_value(); });
            EXPECT_EQ(isWritten, false);
            WaitForPage(kPageResult);
        }
        EXPECT_TRUE(ShownPixels() == pixels);
    });
    EXPECT_THAT(FilesWritten(), testing::IsEmpty());
}

TEST_F(Saving, EscInAnOpenListOnlyPutsItsChoiceBack) {
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        OpenSaveDialog();
        Click("comb_size1");
        Press("Down");
        Screenshot("kinds");
        Press("Esc");
        // The quality list belongs to JPEG alone, so seeing it shows that Down was undone. The
        // dialog itself is still open, and Return saves from it.
        EXPECT_TRUE(IsShown("comb_size11"));
        Press("Return");
        WaitForPage(kPageResult);
    });
    EXPECT_EQ(ReadJpeg(Pictures("Panorama 1.JPG")).width, 1024);
}

} // namespace
