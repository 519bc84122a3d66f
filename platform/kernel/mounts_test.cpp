/*
 * Puts a disk that never replies below a temporary folder and checks that asking about paths on
 * it, also through a symbolic link, gives an answer instead of a wait. Listing the folder around
 * it has to work as well. At the end the mount gives up, and the same link is asked until the
 * answer changes.
 */
#include "platform/kernel/mounts.h"

#include "platform/kernel/folders.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_mount.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace {

TEST(Mounts, ADiskThatDoesNotAnswerHoldsNobodyUp) {
    TestFolder folder;
    const std::filesystem::path top = folder.Path();
    std::filesystem::create_directory(top / "far away");
    folder.Write("near.jpg", "");
    create_symlink(top / "far away/photos", top / "link");
    TestMount mount(top / "far away", TestMount::kSilent);
    if (!mount.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    EXPECT_EQ(AnswersAt(top / "near.jpg"), DiskAnswers::kAtOnce);
    const int ofTheHost = open("/", O_RDONLY); // for the programs that it starts
    for (const char* name : {"far away", "far away/photos/1.jpg", "link"})
        EXPECT_EQ(AnswersAt(top / name), DiskAnswers::kNotNow) << name;
    // 0 means that the descriptor is still open and has no FD_CLOEXEC.
    EXPECT_EQ(fcntl(ofTheHost, F_GETFD), 0);
    close(ofTheHost);

    // However many photographs lie there.
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 10; i++)
        EXPECT_EQ(AnswersAt(top / "far away", true), DiskAnswers::kNotNow);
    // Half a second for each of the ten, on average.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));

    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW((folder / "*").c_str(), &found);
    int files = 0, folders = 0;
    do
        ++(found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY ? folders : files);
    while (FindNextFileW(search, &found));
    FindClose(search);
    // near.jpg alone; "far away" and the link count as folders although their disk is silent.
    EXPECT_EQ(files, 1);
    EXPECT_EQ(folders, 4); // with "." and ".."

    mount.GiveUp();
    // The change may take a while: up to 100 pauses of 50 ms.
    for (int i = 0; i < 100 && AnswersAt(top / "link", true) == DiskAnswers::kNotNow; i++)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(AnswersAt(top / "link", true), DiskAnswers::kFromAfar);
}

} // namespace
