/*
 * Checks on real folders that the files named in left-over lists are deleted, and that a list is
 * kept while its disk or share is away. A test points the cache variable at a folder of its own,
 * writes lists by hand, starts the removal and waits for the background thread before it looks.
 * The mount table comes from a path that the tests share, so those that swap it put it back at
 * their end.
 */
#include "platform/kernel/unfinished_files.h"

#include "platform/background_threads.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_no_threads.h"

#include <cstdio>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <optional>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>

std::string mountTable = "/proc/self/mounts"; // other tests set it too

// Takes the place of the C library's function and ignores the path it is asked for, so that a test
// can hand in its own mount table.
extern "C" FILE* setmntent(const char*, const char* mode) {
    return std::fopen(mountTable.c_str(), mode);
}

namespace {

TEST(UnfinishedFiles, GoWhenTheirProcessIsGone) {
    for (const bool hasThreads : {true, false}) {
        TestFolder folder;
        setenv("XDG_CACHE_HOME", folder.Path().c_str(), 1);
        std::filesystem::create_directories(CacheFolder());
        folder.Write("photo.jpg", "kept");
        folder.Write(".left\nover", "half");
        const std::string leftover = folder.Path() / ".left\nover", gone = folder.Path() / "gone";
        folder.Write("seamweave/unfinished-1", leftover + '\0' + gone + '\0');
        // The zero is added as a string, since a literal plus a char would only move the pointer.
        folder.Write("seamweave/unfinished-2", "/no card//DCIM/.half" + std::string(1, '\0'));
        {
            std::optional<NoMoreThreads> none;
            if (!hasThreads)
                none.emplace();
            RemoveUnfinishedFiles();
        }
        EXPECT_TRUE(WaitForBackgroundThreads(std::chrono::seconds(60)));
        unsetenv("XDG_CACHE_HOME");
        EXPECT_EQ(exists(folder.Path() / ".left\nover"), !hasThreads); // their disk might be silent
        EXPECT_EQ(folder.Read("photo.jpg"), "kept");
        EXPECT_EQ(exists(folder.Path() / "seamweave/unfinished-1"), !hasThreads);
        EXPECT_TRUE(exists(folder.Path() / "seamweave/unfinished-2")); // the card may come back
    }
}

TEST(UnfinishedFiles, WaitForTheirShare) {
    const TestFolder folder;
    setenv("XDG_CACHE_HOME", folder.Path().c_str(), 1);
    std::filesystem::create_directories(folder.Path() / "seamweave");
    std::filesystem::create_directory(folder.Path() / "gvfs"); // where the file manager opens all shares
    folder.Write("mounts", "gvfsd-fuse " + folder.File("gvfs") + " fuse.gvfsd-fuse rw 0 0\n");
    mountTable = folder.File("mounts");
    folder.Write("seamweave/unfinished-1", folder.File("gvfs//share/photos/.1") + '\0');
    folder.Write("seamweave/unfinished-2", folder.File("gvfs/share//photos/.2") + '\0');
    const auto remove = [] {
        RemoveUnfinishedFiles();
        EXPECT_TRUE(WaitForBackgroundThreads(std::chrono::seconds(60)));
    };
    // The folder of the files doesn't exist yet, so both lists have to outlast this run for the
    // next one to find them.
    remove();
    std::filesystem::create_directories(folder.Path() / "gvfs/share/photos");
    folder.Write("gvfs/share/photos/.1", "half");
    folder.Write("gvfs/share/photos/.2", "half");
    remove();
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path() / "gvfs/share/photos"));
    mountTable = "/proc/self/mounts";
    unsetenv("XDG_CACHE_HOME");
}

// While a thread of the first one is at it, and goes on only there.
TEST(UnfinishedFiles, AreNotedByForkedProcesses) {
    const TestFolder folder;
    mountTable = folder.File("mounts");
    ASSERT_EQ(mkfifo(mountTable.c_str(), 0600), 0);
    std::thread other([&] { NoteUnfinishedFile(folder.File("a")); });
    int held = -1;
    while (held < 0) // until it reads
        held = open(mountTable.c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC);
    // The open pipe keeps the other thread in the middle of its reading, so the child is born
    // while the first note is unfinished.
    const pid_t child = fork();
    if (child == 0) {
        mountTable = "/proc/self/mounts";
        // A child that hangs is killed by the signal, which makes its status other than 0.
        alarm(20);
        NoteUnfinishedFile(folder.File("b"));
        _exit(0);
    }
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    // Only now does the reader see the end of the pipe: the child had a copy of this descriptor
    // until it exited.
    close(held);
    other.join();
    mountTable = "/proc/self/mounts";
}

// As for a service.
TEST(UnfinishedFiles, NeedNoHome) {
    const char* home = std::getenv("HOME");
    // Copied, because the pointer may not outlast the changes to the environment below.
    const std::string before = home ? home : "/";
    unsetenv("HOME");
    setenv("TMPDIR", "/no/such/folder", 1);
    EXPECT_EQ(CacheFolder().parent_path().parent_path(), "/tmp");
    unsetenv("TMPDIR");
    setenv("HOME", before.c_str(), 1);
}

} // namespace
