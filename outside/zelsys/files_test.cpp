/*
 * Checks the file calls, file references, folder listing and module folder against the real file
 * system. Tests of the fixture work in a TestFolder that gets a folder "sub" first, and Path turns
 * a name in it into the UTF-16 path that the calls take.
 */
#include "outside/zelsys/zelsys.h"
#include "platform/kernel/test_folder.h"
#include "platform/system/text.h"
#include "port/port.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace {

class Files : public testing::Test {
protected:
    Files() { fs::create_directories(folder / "sub"); }
    std::u16string Path(const char* name) const { return FromHostPath(folder / name); }

    // Must stay ahead of folder, which is initialised from it: members are built in the order of
    // their declaration.
    TestFolder temporary;
    fs::path folder = temporary.Path();
};

} // namespace

TEST_F(Files, OpenModesDecideWhatHappensToTheFile) {
    std::u16string path = Path("a.bin");
    EXPECT_EQ(zelFileOpen(path.c_str(), kOpenToRead), nullptr);
    EXPECT_EQ(zelFileOpen(path.c_str(), kOpenToChange), nullptr);
    // The first mode creates the file. The other two find the 8 bytes of the round before, so only
    // emptying the file puts its end at 0.
    for (int create : {kCreateToWrite, 39, 18}) {
        ZelFile file = zelFileOpen(path.c_str(), create);
        ASSERT_TRUE(file);
        EXPECT_EQ(zelFileSeek(file, 0, 2), 0) << "an old file is emptied";
        EXPECT_TRUE(zelFileWrite(file, "panorama", 8));
        EXPECT_EQ(zelFileWait(file), 8u);
        zelFileClose(file);
    }
    ZelFile file = zelFileOpen(path.c_str(), kOpenToChange);
    // Four before the end of 8 bytes is position 4, so the write replaces "rama" and leaves
    // "pano".
    EXPECT_EQ(zelFileSeek(file, -4, 2), 4);
    EXPECT_TRUE(zelFileWrite(file, "RAMA", 4));
    zelFileClose(file);

    file = zelFileOpen(path.c_str(), kOpenToRead);
    char bytes[20] = {};
    // Asks for more than the file has: reaching the end is a success, and the count tells that
    // only 8 came. The zeros of the initialiser end the string.
    EXPECT_TRUE(zelFileRead(file, bytes, 20));
    EXPECT_EQ(zelFileWait(file), 8u);
    EXPECT_STREQ(bytes, "panoRAMA");
    EXPECT_FALSE(zelFileWrite(file, "x", 1));
    // The failed write has reset the count; the 8 of the read is gone.
    EXPECT_EQ(zelFileWait(file), 0u);
    EXPECT_EQ(zelFileSeek(file, -1, 0), -1);
    EXPECT_EQ(zelFileSeekEx(file, 0xFFFFFFF0, 1, 0), 0x1FFFFFFF0);
    zelFileClose(file);
}

TEST_F(Files, FoldersAndPipesAreNoFiles) {
    // Nobody writes to this pipe, so an open for reading that blocks would hang the test here.
    ASSERT_EQ(mkfifo((folder / "pipe.jpg").c_str(), 0600), 0);
    for (const char* name : {"sub", "pipe.jpg"})
        EXPECT_EQ(zelFileOpen(Path(name).c_str(), kOpenToRead), nullptr) << name;
}

TEST_F(Files, ReferencesNameTheSameFiles) {
    std::ofstream(folder / "b.txt") << "b";
    ZelFSRef* reference;
    ASSERT_TRUE(ZelFileSpec2ZelFSRef(Path("b.txt").c_str(), &reference));
    ZelFileSpec path[260];
    EXPECT_TRUE(ZelFSRef2ZelFileSpec(reference, path));
    EXPECT_EQ(path, Path("b.txt"));
    ZelFile file = zelFileOpenRef(reference, kOpenToRead);
    EXPECT_TRUE(file);
    zelFileClose(file);
    EXPECT_TRUE(zelFileDeleteRef(reference));
    EXPECT_FALSE(zelFileDeleteRef(reference));
    Zel0FSRRelease(reference);
    EXPECT_FALSE(ZelFSRef2ZelFileSpec(nullptr, path));
}

TEST_F(Files, EntriesOfAFolderComeSorted) {
    for (const char* name : {"z", "a.x", "m"})
        std::ofstream(folder / name) << name;
    std::u16string names;
    // Leaves out names that begin with a dot, marks folders by attribute bit 0x10 and stops after
    // the first name that begins with s. So "z", which sorts behind "sub", must not turn up.
    auto collect = [](const char16_t* name, uint32_t attributes, intptr_t, void* user) {
        if (name[0] != u'.')
            *static_cast<std::u16string*>(user) += std::u16string(name) + (attributes & 0x10 ? u"/ " : u" ");
        return name[0] == u's' ? 0 : 1;
    };
    EXPECT_TRUE(zelFileEnum(Path("*.*").c_str(), collect, &names));
    EXPECT_EQ(names, u"a.x m sub/ ");
    EXPECT_FALSE(zelFileEnum(Path("none/*.*").c_str(), collect, &names));
}

TEST(Modules, AreLoadedFromTheFolderOfTheProgram) {
    char16_t folder[260];
    ASSERT_TRUE(zelGetWorkDirectory(0, folder));
    std::u16string text = folder;
    EXPECT_EQ(text.front(), u'/');
    EXPECT_EQ(text.back(), u'/');
    EXPECT_TRUE(fs::exists(ToHostPath(text)));
    EXPECT_EQ(zelUnitOpen((text + u"no such module.fll").c_str()), nullptr);
}
