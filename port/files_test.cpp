// Files and folders by reference, on the disk.
#include "port/port.h"

#include "platform/kernel/test_folder.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

namespace {

// A folder of its own for each test.
class Files : public testing::Test {
protected:
    // Releases what Reference handed out, so the tests themselves never release a file or folder.
    ~Files() override {
        for (ZelFSRef* reference : references_)
            Zel0FSRRelease(reference);
    }

    // Every call adds one count, even for a name asked for before, and the list keeps one entry
    // for each.
    ZelFSRef* Reference(const std::string& name) {
        references_.push_back(Zel0FSRCreateAbs(ToUtf16((folder_ / name).string()).c_str()));
        return references_.back();
    }
    bool Exists(const std::string& name) { return std::filesystem::exists(folder_ / name); }

    void Write(ZelFSRef* file, const std::string& text) {
        HANDLE handle = ZelFileCreateExt(file, kZelFileWrite | kZelFileCreateAlways);
        int32_t done = 0;
        // An empty text writes no bytes, which ZelFileWriteExt answers with 0.
        EXPECT_EQ(ZelFileWriteExt(handle, text.data(), int32_t(text.size()), &done), !text.empty());
        EXPECT_EQ(done, int32_t(text.size()));
        EXPECT_EQ(ZelFileCloseExt(handle), 1);
    }

    // Declared before the path, which is initialised from it.
    TestFolder temporary_;
    std::filesystem::path folder_ = temporary_.Path();
    std::vector<ZelFSRef*> references_;
};

TEST_F(Files, AreReadAndWritten) {
    ZelFSRef* file = Reference("a.txt");
    EXPECT_EQ(Zel0FSRIsExist(file), 0);
    EXPECT_EQ(ZelFileOpenExt(file, kZelFileRead), INVALID_HANDLE_VALUE);
    // Emptying does not create: the file is still missing.
    EXPECT_EQ(ZelFileCreateExt(file, kZelFileWrite | kZelFileEmpty), INVALID_HANDLE_VALUE);
    Write(file, "0123456789");
    EXPECT_EQ(Zel0FSRIsExist(file), 1);
    // No flag at all means create-new, and create-new also wins when both are given, so the
    // existing file blocks all three.
    for (int32_t flags : {0, kZelFileCreateNew, kZelFileCreateNew | kZelFileCreateAlways})
        EXPECT_EQ(ZelFileCreateExt(file, kZelFileWrite | flags), INVALID_HANDLE_VALUE) << flags;

    HANDLE handle = ZelFileOpenExt(file, kZelFileRead | kZelFileWrite);
    int32_t words[2], done = -1;
    // The two words together are -4, counted from the end of 10 bytes: position 6.
    EXPECT_EQ(ZelFileSetPointerExt(handle, uint32_t(-4), -1, words, FILE_END), 1);
    EXPECT_EQ(words[0], 6);
    char text[8] = {};
    // Seven bytes are asked for and four are left, which still counts as success. The zeroed array
    // ends the text.
    EXPECT_EQ(ZelFileReadExt(handle, text, 7, &done), 1);
    EXPECT_STREQ(text, "6789");
    EXPECT_EQ(ZelFileReadExt(handle, text, 7, &done), 0);
    EXPECT_EQ(done, 0);
    // A position before the beginning is refused, and the file stays at 10 for the sizes below.
    EXPECT_EQ(ZelFileSetPointerExt(handle, uint32_t(-1), -1, nullptr, FILE_BEGIN), 0);

    // Growing keeps the position, shrinking below it moves it to the new end.
    const struct {
        uint32_t size;
        int32_t position;
    } sizes[] = {{30, 10}, {5, 5}};
    for (const auto& size : sizes) {
        EXPECT_EQ(ZelFileSetFileSizeExt(handle, size.size, 0), 1);
        EXPECT_EQ(ZelFileGetFileSizeExt(handle, words), 1);
        EXPECT_EQ(words[0], int32_t(size.size));
        EXPECT_EQ(ZelFileGetPointerExt(handle, words), 1);
        EXPECT_EQ(words[0], size.position);
    }
    // A size of 3 * 2^32 shows that the high word is carried through.
    EXPECT_EQ(ZelFileSetFileSizeExt(handle, 0, 3), 1);
    EXPECT_EQ(ZelFileGetFileSizeExt(handle, words), 1);
    EXPECT_EQ(words[1], 3);
    ZelFileCloseExt(handle);
    EXPECT_EQ(ZelFileGetPointerExt(handle, words), 0);
}

TEST_F(Files, MoveUnderAnyName) {
    ZelFSRef* folder = Reference("new/");
    EXPECT_EQ(ZelFolderCreateExt(folder), 1);
    // Fails because the folder is there by now.
    EXPECT_EQ(ZelFolderCreateExt(folder), 0);
    // A percent sign or a leading dot is nothing special in the name of a photograph.
    for (const char* name : {"plain.jpg", "%20.jpg", ".hidden", "a:b\\c"}) {
        ZelFSRef* file = Reference(name);
        Write(file, "x");
        EXPECT_EQ(ZelFileMoveFileExt(file, folder), 1) << name;
        EXPECT_FALSE(Exists(name));
        EXPECT_TRUE(Exists(std::string("new/") + name)) << name;
        const std::string renamed = std::string("%") + name;
        // The new name is taken within the file's own folder, so the result stays below "new".
        EXPECT_EQ(ZelFileRenameExt(Reference(std::string("new/") + name), ToUtf16(renamed).c_str()), 1);
        EXPECT_TRUE(Exists("new/" + renamed));
    }
    // Nothing is ever moved over another file.
    Write(Reference("one"), "1");
    Write(Reference("two"), "2");
    EXPECT_EQ(ZelFileRenameExt(Reference("one"), u"two"), 0);
    EXPECT_TRUE(Exists("one"));

    // The four renamed files are still inside, and only an empty folder can be removed.
    EXPECT_EQ(ZelFolderDeleteExt(folder), 0);
    EXPECT_EQ(ZelFileDeleteExt(Reference("one")), 1);
    EXPECT_FALSE(Exists("one"));
    // With the folder in front the path exceeds the limit, so the platform is not asked at all.
    const std::string tooLong(MAX_PATH, 'a');
    EXPECT_EQ(ZelFileOpenExt(Reference(tooLong), kZelFileRead), INVALID_HANDLE_VALUE);
}

TEST(Paths, BeginWithAnother) {
    // Expects a comparison by characters, not by whole segments as in PathBelow.
    EXPECT_EQ(ZelPathIsSubOnPath(u"/Program", u"/Prog"), 1);
    EXPECT_EQ(ZelPathIsSubOnPath(u"/Prog", u"/Program"), 0);
    char16_t root[MAX_PATH];
    EXPECT_EQ(ZelGetPathDriver(u"/a/b", root), 1);
    EXPECT_EQ(std::u16string(root), u"/");
}

} // namespace
