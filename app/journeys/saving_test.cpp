// The dialog for saving, and the kinds of picture files.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/steps.h"
#include "app/result/export/export_settings.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <numeric>

namespace {

class Saving : public Journey {
protected:
    Saving() { DrawSphere(Pictures("sphere.jpg")); }

    static void TypeName(const std::string& name) {
        Click("cedt_text");
        Press("Ctrl+A");
        name.empty() ? Press("Del") : Type(name);
    }

    static std::string Contents(const std::string& path) {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::string SeenByMagick(const std::string& path) const {
        EXPECT_TRUE(RunCommand("convert '" + path + "' -auto-orient -depth 8 'rgb:" + Home("pixels") + "'"));
        return Contents(Home("pixels"));
    }
};

TEST_F(Saving, WritesEveryKindOfPictureAndReplacesNone) {
    const std::string folder = Home("Elsewhere"), base = folder + "/Rund #1";
    std::filesystem::create_directory(folder);
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        EXPECT_FALSE(IsEnabled("butn_back"));
        EXPECT_FALSE(IsEnabled("butn_finetune"));
        OpenSaveDialog();
        WillChooseFiles({folder});
        Click("butn_Mopen");
        WaitForText("cedt_text1", folder + "/");
        for (const auto& [name, message] : {std::pair{"", kStringNameMissing}, {"a/b", kStringBadName}}) {
            TypeName(name);
            Press("Return");
            AnswerMessage(message);
        }
        ChooseLine("comb_size11", 4);
        for (const ExportType type : {kExportJpeg, kExportTiff, kExportBmp, kExportTga}) {
            ChooseLine("comb_size1", type);
            EXPECT_EQ(IsShown("comb_size11"), type == kExportJpeg);
            TypeName("Rund #1");
            Click("butn_Ok");
            WaitForPage(kPageResult);
            OpenSaveDialog();
        }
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
    ASSERT_EQ(pixels.size(), source.size());
    // Decoders of JPEG differ a little.
    const auto distance = [](uint8_t a, uint8_t b) { return std::abs(a - b); };
    EXPECT_LT(
        std::transform_reduce(pixels.begin(), pixels.end(), source.begin(), size_t{0}, std::plus(), distance),
        5 * pixels.size());
    EXPECT_EQ(SeenByMagick(base + ".JPG").size(), pixels.size());
    EXPECT_TRUE(RunCommand("test $(identify -format %Q '" + base + ".JPG') = 70"));
    for (const char* ending : {".BMP", ".TGA"})
        EXPECT_TRUE(SeenByMagick(base + ending) == pixels) << ending;
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 4);

    Start({}, [&] {
        DismissSplash();
        OpenPicture(Pictures("sphere.jpg"));
        OpenSaveDialog();
        EXPECT_EQ(TextOf("cedt_text1"), folder + "/");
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
            const FullDisk full;
            Press("Return");
            AnswerMessage(kStringCacheNotWritten);
            WaitForPage(kPageStep1);
        }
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
        WillChooseFiles({Pictures("sphere.jpg")});
        Press("Ctrl+O");
        AnswerMessage(kStringSaveChanges, "butn_no");
        AnswerMessage(kStringCacheNotWritten);
        WaitForPage(kPageResult);
        EXPECT_TRUE(ShownPixels() == stitched);
        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_cancel");
    });
}

TEST_F(Saving, ClosingWhileStraighteningSavesTheTurnedPictureWithItsCrop) {
    const std::string picture = AddPictures(kRow).front();
    Start({}, [&] {
        Stitch(picture);
        const SIZE cropped = SizeToSave();
        Click("chck");
        Click("butn_right");
        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        WaitForText("cedt_text3", std::to_string(cropped.cy));
        EXPECT_FALSE(IsShown("view_angle"));
        Click("butn_Ok");
        WaitForEnd();
        EXPECT_EQ(ReadJpeg(Pictures("Panorama 1.JPG")).width, cropped.cx);
    });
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
        EXPECT_TRUE(IsShown("comb_size11"));
        Press("Return");
        WaitForPage(kPageResult);
    });
    EXPECT_EQ(ReadJpeg(Pictures("Panorama 1.JPG")).width, 1024);
}

} // namespace
