/*
 * Writes tiny TIFF files and checks what loading makes of them, then tries the rules for side
 * lengths, free names and places to save to. LettersFile makes a picture whose grey values are
 * letters, and LettersOf reads a loaded bitmap back as text, so that a wrong turn shows as a wrong
 * word. Each test that touches the disk has a folder of its own.
 */
#include "app/command_line/picture_files.h"

#include "platform/drawing/bitmaps.h"
#include "platform/kernel/test_folder.h"
#include "platform/numbers.h"
#include "platform/system/memory.h"

#include <gtest/gtest.h>

#include <iterator>
#include <string>
#include <utility>

namespace {

// A grey TIFF file of two rows, "abc" and "def".
std::string LettersFile(int orientation) {
    constexpr int kShort = 3;
    // TIFF wants its tags in ascending order. The pixels start at byte 8, right after the header,
    // and the directory at byte 14 (0x0E), after the six letters.
    const std::pair<int, int> tags[] = {{256, 3}, {257, 2},           {258, 8}, {259, 1}, {262, 1},
                                        {273, 8}, {274, orientation}, {277, 1}, {278, 2}, {279, 6}};
    std::string bytes("II*\0\x0E\0\0\0abcdef", 14);
    // Lowest byte first, as the "II" at the start promises: 300 in two bytes becomes 0x2C, 0x01. A
    // short value in a field of four bytes thus stands in its first two, where readers look for
    // it.
    const auto append = [&](int value, int size) {
        for (int i = 0; i < size; ++i)
            bytes += char(value >> 8 * i);
    };
    append(std::size(tags), 2);
    for (const auto& [tag, value] : tags) {
        append(tag, 2);
        append(kShort, 2);
        append(1, 4);
        append(value, 4);
    }
    append(0, 4);
    return bytes;
}

// The rows from the top, each followed by a space.
std::string LettersOf(HANDLE picture) {
    const auto* header = static_cast<const BITMAPINFOHEADER*>(GlobalLock(picture));
    const auto* pixels = reinterpret_cast<const char*>(header + 1);
    const int rowBytes = RowStride(header->biWidth);
    std::string letters;
    // The bottom row comes first in memory, so the last stored row is the top one.
    for (int y = header->biHeight - 1; y >= 0; --y) {
        // The picture is grey, so one of the three bytes of a pixel tells its letter.
        for (int x = 0; x < header->biWidth; ++x)
            letters += pixels[y * rowBytes + x * 3];
        letters += ' ';
    }
    GlobalUnlock(picture);
    return letters;
}

TEST(PictureFiles, AreTurnedUpright) {
    const TestFolder folder;
    const std::string name = "H\xF6he.tif"; // as old disks have it, not in UTF-8
    const std::string path = folder.Path() / name;
    const std::string seen[] = {"abc def ",  "abc def ",  "cba fed ",  "fed cba ",  "def abc ",
                                "ad be cf ", "da eb fc ", "fc eb da ", "cf be ad ", "abc def "};
    // 0 and 9 are no orientations, and must leave the picture as it is stored.
    for (int orientation = 0; orientation < int(std::size(seen)); ++orientation) {
        SCOPED_TRACE(orientation);
        folder.Write(name, LettersFile(orientation));
        const HANDLE picture = LoadPicture(path);
        ASSERT_NE(picture, nullptr);
        EXPECT_EQ(LettersOf(picture), seen[orientation]);
        GlobalFree(picture);
        const auto size = ReadPictureSize(path);
        ASSERT_TRUE(size);
        // The first space follows the first row, so its place is the width: 3 for "abc def ", 2
        // for "ad be cf ".
        EXPECT_EQ(size->cx, int(seen[orientation].find(' ')));
    }
}

TEST(PictureFiles, HaveSidesAsLongAsTheirFormatTakes) {
    EXPECT_FALSE(IsTooLongFor("a.JPG", 65500));
    EXPECT_TRUE(IsTooLongFor("a.jpeg", 65501));
    EXPECT_TRUE(IsTooLongFor("a.tga", 60001));
    EXPECT_FALSE(IsTooLongFor("a.tif", 300000));
}

TEST(PictureFiles, GetNamesThatNobodyHasTaken) {
    const TestFolder folder;
    for (const char* name : {"panorama.jpg", "panorama-2.jpg", "panorama-3.jpg"})
        EXPECT_EQ(TakeFreeName(folder.Path()), folder.Path() / name);
}

TEST(PictureFiles, AreRefusedBeforeTheWork) {
    const TestFolder folder;
    const std::string path = folder.Path();
    EXPECT_EQ(WhyNotForSaving(path + "/a.jpg"), nullptr);
    EXPECT_STREQ(WhyNotForSaving(path), "a folder has this name");
    std::string longForTheDisk;
    for (int i = 0; i < 150; ++i)
        longForTheDisk += "ü";
    // The first name has 150 letters but 300 bytes in UTF-8, more than the 255 that common file
    // systems take. The second fits as a name, but not with the folder's path before it.
    for (const std::string& name : {longForTheDisk, std::string(250, 'a')})
        EXPECT_STREQ(WhyNotForSaving(path + "/" + name), "its name or the path to it is too long");
    EXPECT_STREQ(WhyNotForSaving(path + "/none/a.jpg"), "choose another folder with --output");
}

} // namespace
