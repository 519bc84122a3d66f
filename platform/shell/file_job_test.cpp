/*
 * Runs copies, moves, trashing and deleting on real files in a temporary folder, then compares
 * error codes and what lies on either side. The fixture builds a small tree with links, and its
 * Put takes one job through its two steps: count the bytes, then put. Moves between disks use
 * /dev/shm as the second file system and are skipped when no folder can be made there. Two C
 * library functions are replaced for the whole test program, steered by global variables that a
 * test sets around its job.
 */
#include "platform/shell/file_job.h"

#include "platform/kernel/files.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_mount.h"
#include "platform/shell/file_operations.h"

#include <gtest/gtest.h>

#include <climits>
#include <csignal>
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

static int flushedByWriter = 0; // files
static bool keepsPart = false;  // as servers do that have no room for the rest

// Takes the place of the C library's function, so that flushes can be counted. O_ACCMODE masks the
// other flags away: a file opened O_WRONLY | O_APPEND counts, one opened O_RDWR doesn't.
extern "C" int fsync(int file) {
    flushedByWriter += (fcntl(file, F_GETFL) & O_ACCMODE) == O_WRONLY;
    return static_cast<int>(syscall(SYS_fsync, file));
}

// With keepsPart on, a file that was open for writing is cut to one byte as it closes, whatever
// its writes reported: "one" becomes "o". The real call goes by syscall, since calling close here
// would come back to this function.
extern "C" int close(int file) {
    if (keepsPart && (fcntl(file, F_GETFL) & O_ACCMODE) == O_WRONLY)
        std::ignore = ftruncate(file, 1);
    return static_cast<int>(syscall(SYS_close, file));
}

namespace {

namespace fs = std::filesystem;
using Reply = FileJob::Reply;

class FileJobs : public testing::Test {
protected:
    // The two regular files in from/a hold 3 bytes each. Of the links, one leads to a folder
    // outside the tree, where keep.jpg shows whether a job followed it, and one to nothing.
    FileJobs() {
        fs::create_directories(top / "from/a/sub");
        fs::create_directories(top / "to");
        fs::create_directories(top / "outside");
        folder.Write("from/a/1.jpg", "one");
        folder.Write("from/a/sub/2.jpg", "two");
        folder.Write("outside/keep.jpg", "kept");
        fs::create_symlink(top / "outside", top / "from/a/out");
        fs::create_symlink("nowhere", top / "from/a/dangling");
    }
    // Answers the error.
    int Put(bool moves, const fs::path& source, const fs::path& target, Reply reply = Reply::kYes) {
        try {
            // Merging folders is always agreed to, so `reply` decides only about the other
            // question.
            const auto ask = [&](ShellText question, const fs::path&) {
                return question == ShellText::kAskMerge ? Reply::kYes : reply;
            };
            // Adds up over all jobs of a test and ends the job once the sum reaches cancelAt. With
            // 4, the first file makes it 3 and the job goes on; the second makes it 6 and the job
            // stops.
            FileJob job(moves, false, ask,
                        [&](const fs::path&, uint64_t bytes) { return (copied += bytes) < cancelAt; });
            // Joining with an absolute path gives that path alone, so tests can also name sources
            // and targets outside the folder.
            expected = job.BytesToCopy(top / source, top / target);
            job.PutInto(top / source, top / target);
            return job.Unnameable() ? job.Unnameable()->error : 0;
        } catch (const FileJob::Failure& failure) {
            return failure.error;
        }
    }

    TestFolder folder;
    const fs::path top = folder.Path();
    uint64_t expected = 0, copied = 0, cancelAt = UINT64_MAX; // bytes
};

TEST_F(FileJobs, CopiesKeepLinksTimesAndTags) {
    const std::string tagged = top / "from/a/1.jpg", copy = top / "to/a/1.jpg";
    // Not every file system takes such tags. Where setting one fails, the copy has none either and
    // getxattr gives -1.
    const bool hasTags = setxattr(tagged.c_str(), "user.xdg.tags", "snow", 4, 0) == 0;
    const auto time = fs::last_write_time(top / "from/a/1.jpg") - std::chrono::hours(1000);
    fs::last_write_time(top / "from/a/1.jpg", time);
    EXPECT_EQ(Put(false, "from/a", "to"), 0);
    EXPECT_EQ(folder.Read("to/a/sub/2.jpg"), "two");
    EXPECT_EQ(fs::last_write_time(top / "to/a/1.jpg"), time);
    EXPECT_EQ(getxattr(copy.c_str(), "user.xdg.tags", nullptr, 0), hasTags ? 4 : -1);
    EXPECT_TRUE(is_symlink(top / "to/a/out") && is_symlink(top / "to/a/dangling"));
    EXPECT_EQ(expected, 6u);
    EXPECT_EQ(copied, 6u);
}

TEST_F(FileJobs, CopiesNeedNoHelpOfTheFileSystem) {
    EXPECT_EQ(Put(false, "/proc/self/cmdline", "to"), 0); // `sendfile` refuses it, as on some encrypted disks
    EXPECT_FALSE(folder.Read("to/cmdline").empty());
}

TEST_F(FileJobs, AFileThatEndsBeforeItsSizeIsNoWholeCopy) {
    // sysfs gives a whole page as the size of such a file, but reading it ends after a few bytes.
    const char* const file = "/sys/devices/system/cpu/online"; // like one on a share whose connection breaks
    if (!fs::exists(file))
        GTEST_SKIP() << "No such file here";
    EXPECT_EQ(Put(false, file, "to"), EIO);
    EXPECT_FALSE(CopyFileW(FromHostPath(file).c_str(), (folder / "to/online").c_str(), TRUE));
    EXPECT_TRUE(fs::is_empty(top / "to"));
}

TEST_F(FileJobs, WhatCannotBeNamedThereHoldsUpNothingElse) {
    // PATH_MAX is 4096 and each step adds 91 bytes, so the path ends up 3846 to 3936 bytes long.
    // "/a/sub/2.jpg" adds 12 and still fits; "/a/" with the name of 250 zeros goes past the limit.
    // That name alone is legal, so the source can hold it.
    fs::path deep = top / "to";
    while (deep.native().size() < PATH_MAX - 250)
        deep /= std::string(90, 'd');
    fs::create_directories(deep);
    folder.Write("from/a/" + std::string(250, '0'), "long");
    EXPECT_EQ(Put(false, "from/a", deep), ENAMETOOLONG);
    EXPECT_EQ(fs::file_size(deep / "a/sub/2.jpg"), 3u);
}

TEST_F(FileJobs, ADiskThatIsMountedInAFolderKeepsItsFiles) {
    const TestMount disk(top / "from/a/sub", TestMount::kEmpty);
    if (!disk.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    folder.Write("from/a/sub/3.jpg", "three");
    // pFrom needs two zeros at its end: this one and the string's own.
    const std::u16string source = folder / "from/a" + u'\0', target = u"/dev/shm";
    const std::pair<UINT, WORD> operations[] = {{FO_DELETE, 0}, {FO_DELETE, FOF_ALLOWUNDO}, {FO_MOVE, 0}};
    for (const auto& [function, flags] : operations) {
        const WORD quietly = flags | FOF_NOCONFIRMATION | FOF_NOERRORUI;
        SHFILEOPSTRUCTW operation = {nullptr, function, source.c_str(), target.c_str(),
                                     quietly, FALSE,    nullptr,        nullptr};
        EXPECT_NE(SHFileOperationW(&operation), 0);
        // 1.jpg is checked too, because the refusal has to come before anything is touched, not
        // when the job reaches the mounted folder.
        EXPECT_EQ(folder.Read("from/a/sub/3.jpg") + folder.Read("from/a/1.jpg"), "threeone");
    }
    fs::create_directories(top / "to/a/sub"); // merged
    EXPECT_EQ(Put(true, "from/a", "to"), EBUSY);
    EXPECT_EQ(folder.Read("from/a/sub/3.jpg") + folder.Read("from/a/1.jpg"), "threeone");
}

TEST_F(FileJobs, ACancelInsideAFileLeavesEveryFileWholeOnOneSide) {
    char name[] = "/dev/shm/file-job-XXXXXX";
    if (!mkdtemp(name))
        GTEST_SKIP() << "There is no second file system";
    const fs::path there = name;
    cancelAt = 4; // in the second file
    EXPECT_EQ(Put(true, "from/a", there), ECANCELED);
    EXPECT_EQ(fs::file_size(there / "a/1.jpg"), 3u);
    EXPECT_TRUE(fs::is_empty(there / "a/sub"));
    EXPECT_EQ(folder.Read("from/a/sub/2.jpg"), "two");
    fs::remove_all(there);
}

TEST_F(FileJobs, MovesToAnotherDiskLeaveWhatLinksLeadTo) {
    char name[] = "/dev/shm/file-job-XXXXXX";
    if (!mkdtemp(name))
        GTEST_SKIP() << "There is no second file system";
    flushedByWriter = 0;
    EXPECT_EQ(Put(true, "from/a", name), 0);
    EXPECT_EQ(flushedByWriter, 2); // some disks can't open again what they still send
    EXPECT_TRUE(fs::is_empty(top / "from"));
    EXPECT_EQ(Put(true, fs::path(name) / "a", "to"), 0);
    EXPECT_EQ(folder.Read("to/a/sub/2.jpg") + folder.Read("outside/keep.jpg"), "twokept");
    fs::remove_all(name);
}

TEST_F(FileJobs, AMoveToAnotherDiskKeepsAFileOfWhichOnlyAPartArrives) {
    char name[] = "/dev/shm/file-job-XXXXXX";
    if (!mkdtemp(name))
        GTEST_SKIP() << "There is no second file system";
    keepsPart = true;
    // All 3 bytes are written but only 1 is left after the closing. A move that relied on its
    // writes alone would now delete the only whole file.
    EXPECT_EQ(Put(true, "from/a/1.jpg", name), ENOSPC);
    keepsPart = false;
    EXPECT_EQ(folder.Read("from/a/1.jpg"), "one");
    EXPECT_TRUE(fs::is_empty(name));
    fs::remove_all(name);
}

TEST_F(FileJobs, AMoveToAnotherDiskKeepsAFileThatIsStillWrittenOrLiesThereAlready) {
    char name[] = "/dev/shm/file-job-XXXXXX";
    if (!mkdtemp(name))
        GTEST_SKIP() << "There is no second file system";
    // The file grows at the moment when its copy is begun.
    static int growing;
    growing = open((top / "from/a/1.jpg").c_str(), O_WRONLY | O_APPEND);
    // The lambda has to become a plain function pointer and so can't capture; that is why
    // `growing` is static.
    const auto handler = signal(SIGIO, [](int) { std::ignore = write(growing, "+", 1); });
    const int watched = open(name, O_RDONLY);
    // Asks for one SIGIO when something is created in the target folder, which is when the copy
    // begins. Where the system refuses this, the check is left out.
    if (fcntl(watched, F_NOTIFY, DN_CREATE) == 0) {
        EXPECT_EQ(Put(true, "from/a/1.jpg", name), ETXTBSY);
        EXPECT_EQ(folder.Read("from/a/1.jpg"), "one+");
    }
    // The watch ends before the old handler comes back, since a SIGIO that nobody handles would
    // end the process.
    close(watched);
    close(growing);
    signal(SIGIO, handler);

    // As if both were one folder, mounted twice: the unfinished copy shows beside the file.
    folder.Write("from/a/sub/.copy-" + std::to_string(getpid()), "two");
    EXPECT_EQ(Put(true, "from/a/sub/2.jpg", name), EEXIST);
    EXPECT_EQ(folder.Read("from/a/sub/2.jpg"), "two");
    EXPECT_TRUE(fs::is_empty(name));
    fs::remove_all(name);
}

TEST_F(FileJobs, WhatIsNotToBeReplacedStaysOnBothSides) {
    fs::create_directory(top / "to/a");
    folder.Write("to/a/1.jpg", "old");
    EXPECT_EQ(Put(true, "from/a", "to", Reply::kCancel), ECANCELED);
    // A refusal is no error: the job goes on with the rest, so 2.jpg arrives while both versions
    // of 1.jpg stay.
    EXPECT_EQ(Put(true, "from/a", "to", Reply::kNo), 0);
    EXPECT_EQ(folder.Read("to/a/1.jpg") + folder.Read("from/a/1.jpg") + folder.Read("to/a/sub/2.jpg"),
              "oldonetwo");
}

TEST_F(FileJobs, NothingGoesThroughALinkOrOntoItself) {
    fs::create_symlink("../outside", top / "to/sub");
    fs::create_symlink("../outside/keep.jpg", top / "to/1.jpg");
    fs::create_symlink("from/a/sub", top / "inner");
    fs::create_symlink("../outside/keep.jpg", top / "from/keep.jpg");
    fs::create_directory(top / "from/a/a");
    EXPECT_EQ(Put(false, "from/a/sub", "to"), EEXIST);
    EXPECT_EQ(Put(false, "from/a/1.jpg", "to"), 0); // replaces the link
    // The moved link would replace the very file that it leads to.
    EXPECT_EQ(Put(true, "from/keep.jpg", "outside"), EEXIST);
    EXPECT_EQ(Put(false, "from/a/1.jpg", "from/a"), EEXIST);
    EXPECT_EQ(Put(true, "from/a/a", "from"), EEXIST);
    // `inner` leads to from/a/sub, so the folder would be copied into itself.
    EXPECT_EQ(Put(false, "from/a", "inner"), EDEADLK);
    EXPECT_EQ(folder.Read("outside/keep.jpg") + folder.Read("from/a/1.jpg"), "keptone");
}

TEST_F(FileJobs, AFailedCopyLeavesTheOldFileAndNoPart) {
    folder.Write("to/1.jpg", "old");
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit drops, so it can be raised again. Writing past 1 byte then fails with
    // EFBIG, provided SIGXFSZ is ignored; by default that signal ends the process.
    const rlimit tiny = {1, before.rlim_max};
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &tiny);
    // Checked only after the limit is lifted, as it holds for the whole process, including a test
    // report that goes to a file.
    const int error = Put(false, "from/a/1.jpg", "to");
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);
    EXPECT_EQ(error, EFBIG);
    EXPECT_EQ(folder.Read("to/1.jpg"), "old");
    EXPECT_EQ(std::distance(fs::directory_iterator(top / "to"), {}), 1);
}

TEST_F(FileJobs, TheTrashKeepsBothOfOneNameWithTheirOrigin) {
    setenv("XDG_DATA_HOME", (top / "data").c_str(), 1);
    for (const char* bytes : {"first", "second"}) {
        folder.Write("a\nb.jpg", bytes);
        EXPECT_EQ(MoveToTrash(top / "a\nb.jpg"), 0);
    }
    EXPECT_EQ(MoveToTrash(top / "from/a/out"), 0);
    EXPECT_EQ(MoveToTrash(top / "missing"), ENOENT);
    unsetenv("XDG_DATA_HOME");
    EXPECT_EQ(folder.Read("data/Trash/files/a\nb.jpg") + folder.Read("data/Trash/files/a\nb (2).jpg"),
              "firstsecond");
    EXPECT_NE(folder.Read("data/Trash/info/a\nb (2).jpg.trashinfo").find("/a%0Ab.jpg\nDeletionDate="),
              std::string::npos);
    EXPECT_FALSE(exists(top / "data/Trash/info/missing.trashinfo"));
    EXPECT_EQ(folder.Read("outside/keep.jpg"), "kept");
}

TEST_F(FileJobs, DeletingStopsWhenItIsCancelled) {
    fs::create_directory(top / "from/many");
    for (int i = 0; i < 100; i++)
        folder.Write("from/many/" + std::to_string(i), "");
    int left = 10;
    const auto count = [&](const fs::path&, uint64_t) { return left-- > 0; };
    EXPECT_EQ(DeleteForGood(top / "from/many", count), ECANCELED);
    // `count` agrees 10 times, so most of the 100 files must still be there.
    EXPECT_GT(std::distance(fs::directory_iterator(top / "from/many"), {}), 80);
    left = 1000;
    EXPECT_EQ(DeleteForGood(top / "from", count), 0);
    EXPECT_FALSE(exists(top / "from"));
    EXPECT_EQ(folder.Read("outside/keep.jpg"), "kept") << "links are deleted, not followed";
}

} // namespace
