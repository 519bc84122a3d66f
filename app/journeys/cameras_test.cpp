// Pictures as today's cameras store them: on their side, in wide colours, with a position.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/steps.h"
#include "app/journeys/harness/the_panorama.h"
#include "platform/rects.h"

namespace fs = std::filesystem;

namespace {

// Pictures that lie on their side, in a wide colour space and partly with a position, are made
// from the drawn ring with ImageMagick and exiftool, and the untouched ring serves as the
// reference. One test stitches and opens them and compares the saved files with it in pixels,
// colours and tags. The other rotates files in place and checks that those which can't be written
// stay as they were. Shell both prepares the files and reads the results back.
const std::string kProfiles = "/usr/share/color/icc/ghostscript/";

class Cameras : public Journey {
protected:
    Cameras() {
        AddPictures(kRing);
        fs::create_directory(holidays);
        // With -path, the results go to the other folder and the ring stays as it is. The second
        // profile converts the colours from the first one.
        Shell("mogrify -path '" + holidays + "' -rotate -90 -profile " + kProfiles + "srgb.icc -profile " +
              kProfiles + "rommrgb.icc ring/ring-0[1-4].jpg");
        // Orientation 6 asks for a quarter turn clockwise, which undoes the rotation by -90 above.
        // After -execute comes a separate command, so only the second picture gets a latitude.
        Shell("exiftool -q -overwrite_original -Orientation#=6 -Model=Eye '" + holidays +
              "' -execute -q -overwrite_original -GPSLatitude=48.5 -GPSLatitudeRef=N '" + second + "'");
    }

    // Runs other programs in the folder of pictures, and answers what they print.
    std::string Shell(const std::string& command) const {
        // The output lies in a folder of its own, where no listing of the pictures can find it.
        const TestFolder folder;
        EXPECT_TRUE(RunCommand("cd " + Pictures() + " && (" + command + ") > " + folder.File("output")))
            << command;
        return folder.Read("output");
    }

    const std::string holidays = Pictures("Ferien 2026 – 東京");
    // Members are set in the order of their declaration, so this must stay below holidays.
    const std::string second = holidays + "/ring-02.jpg";
};

// The pictures of the ring are higher than wide, so the shape of the thumbnail shows whether the
// orientation was followed.
bool StandsUpright(const std::string& thumbnail) {
    const RECT place = PlaceOf(FindAllShown("PanelThumb", Thumbnail(thumbnail)).at(0));
    return HeightOf(place) > WidthOf(place);
}

void SaveAs(const std::string& name, const std::string& path) {
    OpenSaveDialog();
    Type(name);
    Press("Return");
    WaitFor("the file", [&] { return fs::exists(path); });
    WaitForPanorama();
}

// Between each pixel of a picture and the one at that place in another.
double MeanDifference(const DecodedPicture& a, const DecodedPicture& b) {
    if (a.width != b.width || a.height != b.height || a.rgb.empty())
        return 255;
    double sum = 0;
    for (size_t i = 0; i < a.rgb.size(); i++)
        sum += std::abs(a.rgb[i] - b.rgb[i]);
    return sum / a.rgb.size();
}

// How far red and blue lie apart, which wide colours that are not converted make too little.
double Colorfulness(const DecodedPicture& picture) {
    double sum = 0;
    for (size_t i = 0; i < picture.rgb.size(); i += 3)
        sum += std::abs(picture.rgb[i] - picture.rgb[i + 2]);
    // The sum has one term for each pixel, and a pixel has three values. Two pixels that differ by
    // 50 and 0 give 50 * 3 / 6 = 25.
    return sum * 3 / picture.rgb.size();
}

TEST_F(Cameras, PicturesAreStitchedAndOpenedUprightInTheirColors) {
    Start({}, [&] {
        Stitch(second);
        EXPECT_EQ(ThePanorama().GetStitchMode(), StitchMode::kHorizontal);
        SaveAs("Панорама", Pictures("Панорама.JPG"));
        Press("Ctrl+N");
        EXPECT_TRUE(StandsUpright("ring-01.jpg"));

        OpenPicture(second, kPageResultVertical);
        SaveAs("one", Pictures("one.JPG"));
    });
    const DecodedPicture original = ReadJpeg(Pictures("ring/ring-02.jpg"));
    const DecodedPicture panorama = ReadJpeg(Pictures("Панорама.JPG"));
    // Wider than two pictures, so more than two of them must have been joined.
    EXPECT_GT(panorama.width, 2 * kRing.size.cx);
    // A panorama can't be compared with one picture pixel by pixel, but its average colours can.
    EXPECT_NEAR(Colorfulness(panorama) / Colorfulness(original), 1, 0.2);
    EXPECT_LT(MeanDifference(ReadJpeg(Pictures("one.JPG")), original), 4);
    // Tags that are missing print nothing, so the single line means that the position was kept
    // while neither a profile nor an orientation was written.
    EXPECT_EQ(Shell("exiftool -q -s3 -n -GPSLatitude -ProfileDescription -Orientation Панорама.JPG"),
              "48.5\n");
    EXPECT_EQ(Shell("exiftool -q -s3 -n -ProfileDescription -Orientation one.JPG"), "");
}

TEST_F(Cameras, AFileIsRotatedOrLeftAlone) {
    // The pattern *ed.jpg takes the write permission from both locked.jpg and closed.jpg.
    Shell("cd Ferien* && cp ring-01.jpg locked.jpg && cp ring-01.jpg closed.jpg && chmod a-w *ed.jpg && "
          "convert ring-01.jpg plain.bmp && convert ring-01.jpg -depth 16 deep.tif");
    const std::string tags = "exiftool -s3 -Model -GPSLatitude -ProfileDescription Ferien*/ring-02.jpg";
    // The listing would also show hidden files that were left behind. ring-02.jpg has no checksum
    // here because it is meant to change; its tags are compared instead.
    const std::string others = "cd Ferien* && ls -A && md5sum locked.jpg plain.bmp deep.tif ring-01.jpg";
    const std::string before = Shell(tags) + Shell(others);
    // Has to be made before the program rotates the file. It lies outside the listed folder.
    Shell("convert Ferien*/ring-02.jpg -auto-orient -rotate 90 -quality 100 expected.jpg");
    Start({}, [&] {
        DismissSplash();
        ChooseFolder(holidays);
        Click("chck_CropMarquee");
        ClickThumbnail("ring-02.jpg");
        Click("butn_rotateright");
        WaitFor("the turned thumbnail", [] { return !StandsUpright("ring-02.jpg"); });
        Press("Return"); // is for Next, and turns nothing again
        ClickThumbnail("ring-02.jpg");
        for (const char* name : {"locked.jpg", "plain.bmp", "deep.tif"}) {
            ClickThumbnail(name);
            Click("butn_rotateleft");
            WaitFor("the refusal", [&] {
                // Each message begins with the name of its file, so one left from the file before
                // can't be taken for it.
                return IsShown("view_text") &&
                       TextOf("view_text").starts_with(std::string("“") + name + "” could not");
            });
            Click("butn_ok");
            ClickThumbnail(name);
        }
        ClickThumbnail("closed.jpg");
        ClickThumbnail("locked.jpg");
        Click("butn_rotateleft");
        Click("butn_ok"); // for both
        WaitForPage(kPageStep1);
    });
    EXPECT_LT(MeanDifference(ReadJpeg(second), ReadJpeg(Pictures("expected.jpg"))), 3);
    // One comparison covers it all: the tags of the rotated file, the names in the folder and the
    // contents of the files that were left alone.
    EXPECT_EQ(Shell(tags) + Shell(others), before);
}

} // namespace
