/*
 * Runs searches, folder calls and drive questions on real files and compares records and last
 * errors with what is expected. List joins the names of one search into a line, which checks
 * choice and order at once; the tests that look into records step through them by hand. The last
 * test needs a mount that gives no answer and is skipped where none can be made.
 */
#include "platform/kernel/folders.h"

#include "platform/errors.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_mount.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/stat.h>

namespace {

// A space follows each name, so an expected list ends in one too. "none" means that the first call
// gave no handle.
std::string List(const std::u16string& pattern) {
    WIN32_FIND_DATAW found;
    std::string names;
    const HANDLE search = FindFirstFileW(pattern.c_str(), &found);
    if (search == INVALID_HANDLE_VALUE)
        return "none";
    do
        names += ToUtf8(found.cFileName) + " ";
    while (FindNextFileW(search, &found));
    // Read before another call can change it: the loop has to end because the entries ran out.
    EXPECT_EQ(GetLastError(), ERROR_NO_MORE_FILES);
    EXPECT_TRUE(FindClose(search));
    return names;
}

} // namespace

TEST(Folders, PatternsChooseNames) {
    TestFolder folder;
    for (const char* name : {"b.JPG", "a.jpg", "a b.tif", "noending", ".hidden", "Pano 1.bmp", "x.jpg.txt"})
        folder.Write(name, "");
    // Names sort by their bytes: "." before "P" before small letters, and "a b.tif" before
    // "a.jpg", since a space comes before a dot.
    const struct {
        const char* pattern;
        const char* names;
    } cases[] = {
        {"*.*", ". .. .hidden Pano 1.bmp a b.tif a.jpg b.JPG noending x.jpg.txt "},
        {"*.jpg", "a.jpg b.JPG "},
        {"Pano 1.*", "Pano 1.bmp "},
        {"noending.*", "noending "},
        {"?.jpg", "a.jpg b.JPG "},
        {"a.jpg", "a.jpg "},
        {"A.jpg", "none"},
        {"*.png", "none"},
        {"*b*t*", "a b.tif "},
    };
    for (const auto& c : cases)
        EXPECT_EQ(List(folder / c.pattern), c.names) << c.pattern;
    EXPECT_EQ(List(u"/nowhere/*.*"), "none");
}

TEST(Folders, EntriesCarrySizeTimeAndKind) {
    TestFolder folder;
    folder.Write("file", "12345");
    std::filesystem::create_directory(folder.Path() / "sub");
    std::filesystem::create_symlink("gone", folder.Path() / "dangling");
    // The access time comes first, then the time of the last writing.
    const timespec times[] = {{0, 0}, {1'000'000'000, 0}};
    ASSERT_EQ(utimensat(AT_FDCWD, (folder.Path() / "file").c_str(), times, 0), 0);

    WIN32_FIND_DATAA found;
    const HANDLE search = FindFirstFileA((folder.Path() / "*").c_str(), &found);
    // The order is ".", "..", "dangling", "file", "sub", so this one is passed over as "..".
    FindNextFileA(search, &found);
    ASSERT_TRUE(FindNextFileA(search, &found));
    EXPECT_STREQ(found.cFileName, "dangling");
    ASSERT_TRUE(FindNextFileA(search, &found));
    EXPECT_EQ(found.nFileSizeLow, 5u);
    EXPECT_EQ(found.dwFileAttributes, FILE_ATTRIBUTE_NORMAL);
    // The expected number is (1,000,000,000 + 11,644,473,600) seconds times 10,000,000 steps.
    const uint64_t written =
        uint64_t{found.ftLastWriteTime.dwHighDateTime} << 32 | found.ftLastWriteTime.dwLowDateTime;
    EXPECT_EQ(written, 126'444'736'000'000'000u); // 9 September 2001, 01:46:40
    ASSERT_TRUE(FindNextFileA(search, &found));
    EXPECT_EQ(found.dwFileAttributes, FILE_ATTRIBUTE_DIRECTORY);
    FindClose(search);
}

TEST(Folders, AreMadeAndRemovedOnlyWhenEmpty) {
    TestFolder folder;
    const std::u16string sub = folder / "sub/";
    EXPECT_TRUE(CreateDirectoryW(sub.c_str(), nullptr));
    EXPECT_FALSE(CreateDirectoryW(sub.c_str(), nullptr));
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    folder.Write("sub/file", "");
    EXPECT_FALSE(RemoveDirectoryW(sub.c_str()));
    EXPECT_EQ(GetLastError(), ERROR_DIR_NOT_EMPTY);
    DeleteFileW((folder / "sub/file").c_str());
    EXPECT_TRUE(RemoveDirectoryW(sub.c_str()));
}

TEST(Folders, TheRootIsTheOnlyDrive) {
    // Nines at the start show that the zeros after the slash are really written.
    char16_t drives[8] = {9, 9, 9, 9};
    EXPECT_EQ(GetLogicalDriveStringsW(8, drives), 2u);
    EXPECT_EQ(std::u16string(drives, 3), std::u16string(u"/\0\0", 3));
    EXPECT_EQ(GetDriveTypeW(u"/"), DRIVE_FIXED);
    EXPECT_EQ(GetDriveTypeW(u"/nowhere"), DRIVE_NO_ROOT_DIR);
}

TEST(Folders, ASilentDiskIsListedAsAFolder) {
    TestFolder folder;
    const std::filesystem::path top = folder.Path();
    std::filesystem::create_directory(top / "far away");
    folder.Write("near.jpg", "");
    // The target lies on the mount to come, so following the link stalls too, though the link
    // itself is on the near disk.
    create_symlink(top / "far away/photos", top / "link");
    const TestMount mount(top / "far away", TestMount::kSilent);
    if (!mount.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW((folder / "*").c_str(), &found);
    int files = 0, folders = 0;
    do
        ++(found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY ? folders : files);
    while (FindNextFileW(search, &found));
    FindClose(search);
    EXPECT_EQ(files, 1);
    // The other two are "far away" and "link", which give no answer and so pass for folders.
    EXPECT_EQ(folders, 4); // with "." and ".."
    EXPECT_EQ(GetDriveTypeW((folder / "far away").c_str()), DRIVE_REMOTE);
}
