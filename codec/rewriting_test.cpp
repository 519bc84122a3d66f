/*
 * Checks the answers about lost content and missing pixels on small files that are written to a
 * test folder, since both functions take a path. The JPEG and GIF files come from ImageMagick, the
 * BMP and TGA files are put together byte by byte. Whole files are then cut, filled up with zeros
 * or joined to show where the answer changes.
 */
#include "codec/rewriting.h"

#include "codec/test_metadata.h"
#include "platform/byte_record.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>

namespace {

TEST(CutOffJpegs, AreOnlyThoseThatLackPixels) {
    TestFolder folder;
    // Progressive files spread the pixels over several scans, so a cut takes away detail and not
    // simply the lower rows.
    for (const char* options : {"", "-interlace JPEG"}) {
        const std::vector<uint8_t> made = MadeByMagick(folder, MakePicture(320, 200), options, "jpg");
        const std::string whole(made.begin(), made.end());
        // Stray bytes between two segments draw a warning and do no harm.
        const std::string odd = std::string(whole).insert(whole.find("\xFF\xDB"), 3, '\0');
        // The cut must fall within the coded pixels; nine tenths of the file lies well behind the
        // headers.
        const size_t most = whole.size() * 9 / 10;
        const struct {
            const char* what;
            std::string bytes;
            bool isCutOff;
        } cases[] = {{"whole", whole, false},
                     {"filled up", whole + std::string(100000, '\0'), false},
                     {"with a cut picture behind it", whole + whole.substr(0, most), false},
                     {"without its end marker", whole.substr(0, whole.size() - 2), false},
                     {"odd, without its end marker", odd.substr(0, odd.size() - 2), false},
                     {"cut", whole.substr(0, most), true},
                     {"odd and cut", odd.substr(0, most), true},
                     {"cut and filled up", whole.substr(0, most) + std::string(100000, '\0'), true}};
        for (const auto& [what, bytes, isCutOff] : cases) {
            folder.Write("a.jpg", bytes);
            EXPECT_EQ(zelIsCutOff(FromHostPath(folder.File("a.jpg")).c_str()), isCutOff)
                << what << " " << options;
        }
    }
}

TEST(CutOffBitmaps, LackRows) {
    TestFolder folder;
    ByteRecord bmp, tga; // 3 x 4 pixels
    // The height is negative for rows from the top down. A row has 9 bytes of colour and 3 of
    // padding, and 24 zeros complete the 54 bytes before the pixels.
    bmp.Text("BM").U32(0).U32(0).U32(54).U32(40).I32(3).I32(-4).U16(1).U16(24).Zeros(24 + 4 * 12);
    // TGA rows have no padding, so a row takes 9 bytes here.
    tga.U8(0).U8(0).U8(2).Zeros(9).U16(3).U16(4).U8(24).U8(0).Zeros(4 * 9);
    for (const ByteRecord& whole : {bmp, tga}) {
        std::string bytes(whole.Get().begin(), whole.Get().end());
        // Without 3 bytes the last row is merely incomplete, which is allowed. Without 12, the BMP
        // has 36 / 12 = 3 rows and the TGA 24 bytes, which round up to 3 rows of 9; both need 4.
        for (const auto& [missing, isCutOff] : {std::pair(0, false), {3, false}, {12, true}}) {
            folder.Write("a", std::string_view(bytes).substr(0, bytes.size() - missing));
            EXPECT_EQ(zelIsCutOff(FromHostPath(folder.File("a")).c_str()), isCutOff)
                << bytes[0] << " " << missing;
        }
    }
}

TEST(RewriteLoss, IsToldBeforeAnythingIsLost) {
    TestFolder folder;
    const auto made = [&](const char* options, const char* ending) {
        const std::vector<uint8_t> bytes = MadeByMagick(folder, MakePicture(64, 48), options, ending);
        return std::string(bytes.begin(), bytes.end());
    };
    // The cases below build on this one picture: zeros behind it are padding, while other bytes or
    // a second picture are content.
    const std::string jpeg = made("", "jpg");
    const struct {
        const char* what;
        std::string bytes;
        RewriteLoss loss;
    } cases[] = {{"plain", jpeg, kRewriteKeepsAll},
                 {"filled up", jpeg + std::string(1000, '\0'), kRewriteKeepsAll},
                 {"with a film", jpeg + "film", kRewriteLosesContent},
                 {"with a second photograph", jpeg + jpeg, kRewriteLosesContent},
                 {"GIF", made("-colors 16", "gif"), kRewriteKeepsAll},
                 {"GIF, moving", made("-colors 16 -duplicate 2", "gif"), kRewriteLosesContent},
                 {"GIF, see-through", made("-fuzz 30% -transparent black", "gif"), kRewriteLosesContent}};
    for (const auto& [what, bytes, loss] : cases) {
        folder.Write("a", bytes);
        EXPECT_EQ(zelGetRewriteLoss(FromHostPath(folder.File("a")).c_str()), loss) << what;
    }
}

TEST(TurnXmp, BearsValuesThatLookLikeProperties) {
    // Transposing exchanges x and y, and here two pairs trade places: 1 with the whole value that
    // contains a:x="q", and the q inside that value with the 2.
    const std::string start = "<r xmlns:a='http://ns.adobe.com/xmp/sType/Area#' ";
    EXPECT_EQ(TurnXmp(start + "a:x='1' a:y='n a:x=\"q\"' a:y='2'/>", kTranspose),
              start + "a:x='n a:x=\"2\"' a:y='1' a:y='q'/>");
}

} // namespace
