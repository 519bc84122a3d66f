/*
 * Runs the file functions on real folders and checks content, last errors and which names are
 * left. The library's renameat2, rename and lstat are replaced here, and static switches make them
 * refuse, delete early or report fewer links, as network shares do. A made-up mount table, named
 * through mountTable, tells the code under test which folders are such shares. DoOnShare works
 * differently: it has the kernel refuse certain calls on one thread. The switches, mountTable and
 * TMPDIR belong to the whole process, so a test has to put them back before the next one starts.
 */
#include "platform/kernel/files.h"

#include "platform/errors.h"
#include "platform/kernel/file_replacement.h"
#include "platform/kernel/test_folder.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <cstring>
#include <fcntl.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <thread>
#include <vector>

extern std::string mountTable; // the system's, in the test of unfinished files
// Shares that a file manager opened delete a file before another gets its name, which may fail then.
static bool deletesFirst = false;
// How many matching renames are still to be refused; renameat2 counts it down.
static int refusals = 0;
static bool isReadElsewhere = false; // so that "photo.jpg" gets no other name
static bool deletesLast = false;     // it goes when a program closes it, and has a link less until then
static bool isDeleted = false;       // so

// Both folder descriptors are ignored, so paths have to be absolute or relative to the current
// folder.
EXPORTED_C int renameat2(int, const char* from, int, const char* to, unsigned flags) noexcept {
    if (isReadElsewhere && std::string_view(from).ends_with("/photo.jpg"))
        return errno = EBUSY, -1;
    // With isReadElsewhere, the refused rename is the one that starts from the numbered name, else
    // the one from "new". The first refusal also marks the old file as deleted if deletesLast is
    // set.
    if (refusals > 0 && std::string_view(from).ends_with(isReadElsewhere ? "/photo (2).jpg" : "/new"))
        return isDeleted = deletesLast, refusals--, errno = EEXIST, -1;
    // The direct system call reaches the kernel; calling renameat2 by name would end up here
    // again.
    return static_cast<int>(syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, flags));
}

EXPORTED_C int rename(const char* from, const char* to) noexcept {
    // The target is gone before the rename is tried, so a refusal below leaves neither the old
    // file nor the new one under that name.
    if (deletesFirst)
        unlink(to);
    return renameat2(AT_FDCWD, from, AT_FDCWD, to, 0);
}

// Asks through fstatat, because lstat is this very function. Once isDeleted is set, a "photo.jpg"
// with two links is reported with one, like a file that waits for its last reader.
EXPORTED_C int lstat(const char* path, struct stat* status) noexcept {
    const int answer = fstatat(AT_FDCWD, path, status, AT_SYMLINK_NOFOLLOW);
    if (isDeleted && std::string_view(path).ends_with("/photo.jpg"))
        status->st_nlink--;
    return answer;
}

namespace {

HANDLE Open(const std::u16string& path, DWORD disposition, DWORD access = GENERIC_READ | GENERIC_WRITE) {
    return CreateFileW(path.c_str(), access, FILE_SHARE_READ, nullptr, disposition, FILE_ATTRIBUTE_NORMAL,
                       nullptr);
}

// Disks are for this work like the shares that a file manager opens.
void DoOnShare(const std::function<void()>& work) {
    // The filter loads the number of the system call once and then compares it with each call in
    // the list.
    std::vector<sock_filter> rules = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr))};
    for (const unsigned call :
         {SYS_chmod, SYS_fchmod, SYS_fchmodat, SYS_utimensat, SYS_setxattr, SYS_fsync, SYS_link}) {
        // On a match the jump is 0 and the next rule answers EOPNOTSUPP; otherwise that rule is
        // skipped and the next comparison follows.
        rules.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, call, 0, 1));
        rules.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EOPNOTSUPP));
    }
    // Reached when no comparison matched, so all other calls work as usual.
    rules.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW));
    std::thread([&] { // which alone the kernel refuses them
        const sock_fprog program = {static_cast<unsigned short>(rules.size()), rules.data()};
        // Without this, the kernel lets only a privileged process install a filter. A filter can't
        // be taken off again; it ends with the thread.
        ASSERT_EQ(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
        ASSERT_EQ(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program), 0);
        work();
    })
        .join();
}

} // namespace

// Each disposition meets a missing file and, where it matters, one that holds "abc". The size
// afterwards tells opening from emptying: OPEN_ALWAYS leaves 3 bytes, CREATE_ALWAYS 0.
TEST(Files, EveryDispositionTellsWhatWasThere) {
    const struct {
        DWORD disposition;
        bool exists;
        bool opens;
        DWORD error;
        size_t sizeAfter;
    } cases[] = {
        {CREATE_NEW, false, true, 0, 0},       {CREATE_NEW, true, false, ERROR_FILE_EXISTS, 3},
        {CREATE_ALWAYS, false, true, 0, 0},    {CREATE_ALWAYS, true, true, ERROR_ALREADY_EXISTS, 0},
        {OPEN_EXISTING, true, true, 0, 3},     {OPEN_EXISTING, false, false, ERROR_FILE_NOT_FOUND, 0},
        {OPEN_ALWAYS, false, true, 0, 0},      {OPEN_ALWAYS, true, true, ERROR_ALREADY_EXISTS, 3},
        {TRUNCATE_EXISTING, true, true, 0, 0}, {TRUNCATE_EXISTING, false, false, ERROR_FILE_NOT_FOUND, 0},
    };
    for (const auto& c : cases) {
        TestFolder folder;
        if (c.exists)
            folder.Write("a", "abc");
        const HANDLE file = Open(folder / "a", c.disposition);
        // Read right after opening, before another call can change it.
        EXPECT_EQ(GetLastError(), c.error) << c.disposition << c.exists;
        EXPECT_EQ(file != INVALID_HANDLE_VALUE, c.opens) << c.disposition << c.exists;
        // INVALID_HANDLE_VALUE can't be closed, so closing succeeds exactly where opening did.
        EXPECT_EQ(CloseHandle(file), c.opens);
        EXPECT_EQ(folder.Read("a").size(), c.sizeAfter) << c.disposition << c.exists;
    }
}

// Four threads race for one new name, fifty times over. All may open the file, but just one may be
// told that it made it.
TEST(Files, OnlyOneOpenerMakesTheFile) {
    TestFolder folder;
    for (int round = 0; round < 50; round++) {
        std::atomic<int> makers = 0;
        std::vector<std::thread> threads;
        for (int t = 0; t < 4; t++)
            threads.emplace_back([&] {
                const HANDLE file = Open(folder / std::to_string(round), OPEN_ALWAYS);
                // The last error has to be the thread's own for this, as the others set theirs at
                // the same time.
                makers += GetLastError() == ERROR_SUCCESS;
                CloseHandle(file);
            });
        for (std::thread& thread : threads)
            thread.join();
        ASSERT_EQ(makers, 1);
    }
}

TEST(Files, ReadsWritesAndSeeksBeyondFourGigabytes) {
    TestFolder folder;
    const HANDLE file = Open(folder / "a", CREATE_NEW);
    // Starts at 9 to show that reading an empty file sets the count to 0.
    DWORD moved = 9;
    EXPECT_TRUE(ReadFile(file, &moved, 4, &moved, nullptr));
    EXPECT_EQ(moved, 0u);

    // High 1 and low -1 make the position 0x1FFFFFFFF. Its low word equals the error value, so
    // only the last error shows that the call succeeded.
    LONG high = 1;
    EXPECT_EQ(SetFilePointer(file, -1, &high, FILE_BEGIN), 0xFFFFFFFFu);
    EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
    EXPECT_TRUE(WriteFile(file, "xyz", 3, &moved, nullptr));
    EXPECT_EQ(moved, 3u);
    DWORD sizeHigh = 0;
    // Three bytes from 0x1FFFFFFFF on end at 0x200000002, which gives 2 in both words.
    EXPECT_EQ(GetFileSize(file, &sizeHigh), 2u);
    EXPECT_EQ(sizeHigh, 2u);

    char back[8] = {};
    // Two back from the end is 0x200000000, whose low word is 0. From there "yz" is left, and
    // asking for 8 bytes still succeeds with 2.
    EXPECT_EQ(SetFilePointer(file, -2, nullptr, FILE_CURRENT), 0u);
    EXPECT_TRUE(ReadFile(file, back, 8, &moved, nullptr));
    EXPECT_EQ(std::string(back, moved), "yz");

    SetFilePointer(file, 2, nullptr, FILE_BEGIN);
    EXPECT_TRUE(SetEndOfFile(file));
    EXPECT_EQ(GetFileSize(file, nullptr), 2u);
    // From position 2 this would lead to -1, which is refused.
    EXPECT_EQ(SetFilePointer(file, -3, nullptr, FILE_CURRENT), INVALID_SET_FILE_POINTER);
    EXPECT_NE(GetLastError(), ERROR_SUCCESS);

    EXPECT_TRUE(CloseHandle(file));
    // The handle is stale after the first close and is refused from then on, for closing as for
    // writing.
    EXPECT_FALSE(CloseHandle(file));
    EXPECT_FALSE(WriteFile(file, "x", 1, &moved, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
}

TEST(Files, FailuresAreReported) {
    TestFolder folder;
    DWORD moved = 0;
    // This device opens like a file, since it is neither a folder nor a pipe, and answers each
    // write with a full disk.
    const HANDLE full = Open(u"/dev/full", OPEN_EXISTING, GENERIC_WRITE);
    EXPECT_FALSE(WriteFile(full, "x", 1, &moved, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    CloseHandle(full);

    ASSERT_EQ(mkfifo((folder.Path() / "pipe").c_str(), 0600), 0);
    // The empty name stands for the folder itself. Nobody writes to the pipe, so opening it must
    // fail and not wait.
    for (const std::u16string& path : {folder / "pipe", folder / ""})
        EXPECT_EQ(Open(path, OPEN_EXISTING, GENERIC_READ), INVALID_HANDLE_VALUE);
    EXPECT_FALSE(DeleteFileW((folder / "none").c_str()));
}

TEST(Files, MovingNeverReplacesAndCopyingReplacesWhole) {
    TestFolder folder;
    folder.Write("a", "new");
    folder.Write("b", "old");
    const std::u16string a = folder / "a", b = folder / "b", c = folder / "c";
    EXPECT_FALSE(MoveFileW(a.c_str(), b.c_str()));
    EXPECT_FALSE(CopyFileW(a.c_str(), b.c_str(), TRUE));
    EXPECT_EQ(folder.Read("b"), "old");

    std::filesystem::create_symlink("b", folder.Path() / "link");
    // The copy goes through the link: "b" gets the new content and the link stays a link.
    EXPECT_TRUE(CopyFileW(a.c_str(), (folder / "link").c_str(), FALSE));
    EXPECT_EQ(folder.Read("b"), "new");
    EXPECT_TRUE(std::filesystem::is_symlink(folder.Path() / "link"));
    // Source and target are one file here, which must come out of it unharmed.
    EXPECT_FALSE(CopyFileW(a.c_str(), a.c_str(), FALSE));
    EXPECT_EQ(folder.Read("a"), "new");
    // The first pair lacks the source, the second the target's folder; both give the same error.
    for (const auto& [from, to] : {std::pair(folder / "none", c), {a, folder / "none/c"}}) {
        EXPECT_FALSE(CopyFileW(from.c_str(), to.c_str(), TRUE));
        EXPECT_EQ(GetLastError(), DWORD{ERROR_FILE_NOT_FOUND});
    }

    EXPECT_TRUE(SetFileAttributesW(b.c_str(), FILE_ATTRIBUTE_READONLY));
    EXPECT_EQ(GetFileAttributesW(b.c_str()), FILE_ATTRIBUTE_READONLY);
    // A read-only target is refused even when replacing is allowed.
    EXPECT_FALSE(CopyFileW(a.c_str(), b.c_str(), FALSE));
    EXPECT_TRUE(SetFileAttributesW(b.c_str(), FILE_ATTRIBUTE_NORMAL));
    EXPECT_EQ(GetFileAttributesW(b.c_str()), FILE_ATTRIBUTE_NORMAL);

    EXPECT_TRUE(MoveFileW(a.c_str(), c.c_str()));
    EXPECT_EQ(folder.Read("c"), "new");
    EXPECT_EQ(GetFileAttributesW(a.c_str()), INVALID_FILE_ATTRIBUTES);
    // Nothing half written is left behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 3);
}

TEST(Files, AFinishedFileTakesThePlaceOfAnother) {
    constexpr DWORD kReplace = MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH;
    TestFolder folder;
    folder.Write("new", "new");
    folder.Write("real", "old");
    // An unusual mode and a tag mark the old file, so that it shows whether the new one takes them
    // over.
    chmod((folder.Path() / "real").c_str(), 0640);
    // Not every disk knows such attributes. Where setting fails, reading must fail below as well.
    const bool hasTags = setxattr(folder.File("real").c_str(), "user.xdg.tags", "snow", 4, 0) == 0;
    std::filesystem::create_symlink("real", folder.Path() / "link");
    // Without the flag, a link at the target counts as a taken name.
    EXPECT_FALSE(MoveFileExW((folder / "new").c_str(), (folder / "link").c_str(), 0));
    EXPECT_TRUE(MoveFileExW((folder / "new").c_str(), (folder / "link").c_str(), kReplace));
    EXPECT_EQ(folder.Read("real"), "new");
    struct stat status;
    stat((folder.Path() / "real").c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    EXPECT_TRUE(std::filesystem::is_symlink(folder.Path() / "link"));
    char tags[8] = {};
    EXPECT_EQ(getxattr(folder.File("real").c_str(), "user.xdg.tags", tags, sizeof tags), hasTags ? 4 : -1);

    folder.Write("newer", "newer");
    EXPECT_FALSE(MoveFileExW((folder / "newer").c_str(), (folder / "no/such").c_str(), kReplace));
    // Two links in a row lead to a file whose folder is missing. The move must fail there and not
    // put the file in place of one of the links.
    std::filesystem::create_symlink("unplugged/picture", folder.Path() / "far");
    std::filesystem::create_symlink("far", folder.Path() / "farther");
    EXPECT_FALSE(MoveFileExW((folder / "newer").c_str(), (folder / "farther").c_str(), kReplace));
    EXPECT_TRUE(std::filesystem::is_symlink(folder.Path() / "far"));
    EXPECT_TRUE(std::filesystem::is_symlink(folder.Path() / "farther"));
    SetFileAttributesW((folder / "real").c_str(), FILE_ATTRIBUTE_READONLY);
    EXPECT_FALSE(MoveFileExW((folder / "newer").c_str(), (folder / "real").c_str(), kReplace));
    EXPECT_EQ(folder.Read("real") + folder.Read("newer"), "newnewer");

    // Neither moving nor copying may put a file in place of a pipe.
    ASSERT_EQ(mkfifo(folder.File("pipe").c_str(), 0600), 0);
    EXPECT_FALSE(MoveFileExW((folder / "newer").c_str(), (folder / "pipe").c_str(), kReplace));
    EXPECT_FALSE(CopyFileW((folder / "newer").c_str(), (folder / "pipe").c_str(), FALSE));
    EXPECT_TRUE(std::filesystem::is_fifo(folder.Path() / "pipe"));
}

TEST(Files, SharesWithoutPermissionsTakeThemToo) {
    TestFolder folder;
    folder.Write("new", "new");
    folder.Write("old", "old");
    const std::u16string fresh = folder / "new", old = folder / "old", copy = folder / "copy";
    DoOnShare([&] {
        // Shows that the filter works; without it the rest would pass on a disk that knows
        // permissions.
        EXPECT_NE(chmod(folder.File("new").c_str(), 0600), 0);
        EXPECT_TRUE(CopyFileW(fresh.c_str(), copy.c_str(), TRUE));
        EXPECT_TRUE(
            MoveFileExW(fresh.c_str(), old.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH));
        // Replaces the copy made above, still on the filtered thread, so writing and committing
        // also have to manage without the refused calls.
        FileReplacement replacement(folder.File("copy"));
        EXPECT_TRUE(replacement.Write("newer") && replacement.Commit(false));
    });
    EXPECT_EQ(folder.Read("old") + folder.Read("copy"), "newnewer");
}

TEST(Files, OnAShareAFileStaysUntilTheNewOneHasItsName) {
    TestFolder folder;
    std::filesystem::create_directories(folder.Path() / "samba");
    folder.Write("samba/photo.jpg", "old");
    folder.Write("samba/new", "new");
    const std::u16string fresh = folder / "samba/new", photo = folder / "samba/photo.jpg";
    // The first line makes the test folder one that a file manager opened, with "samba" as a share
    // inside; the second makes "david" a share that the system mounts.
    folder.Write("mounts", "gvfsd-fuse " + folder.Path().native() + " fuse.gvfsd-fuse rw 0 0\n" +
                               "//server " + folder.File("david") + " cifs rw 0 0\n");
    mountTable = folder.File("mounts");
    deletesFirst = true;
    // One refusal is used up by the first attempt, which must fail with the old file still there.
    // The second attempt then goes through.
    refusals = 1;
    EXPECT_FALSE(MoveFileExW(fresh.c_str(), photo.c_str(), MOVEFILE_REPLACE_EXISTING));
    EXPECT_EQ(folder.Read("samba/photo.jpg"), "old");
    EXPECT_TRUE(MoveFileExW(fresh.c_str(), photo.c_str(), MOVEFILE_REPLACE_EXISTING));
    EXPECT_EQ(folder.Read("samba/photo.jpg"), "new");
    // Only the photo is left, so no helper name stays behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path() / "samba"), {}), 1);

    // One that the system mounts, on a folder of any name; and the longest name that a disk takes, alone.
    const std::string longest = "david/" + std::string(251, 'x') + ".jpg";
    std::filesystem::create_directories(folder.Path() / "david");
    folder.Write(longest, "old");
    folder.Write("david/new", "new");
    refusals = 1;
    const std::filesystem::path start = std::filesystem::current_path();
    std::filesystem::current_path(folder.Path() / "david");
    const auto replace = [&] {
        // The "./" makes the source end in "/new", which renameat2 looks for. substr(6) cuts
        // "david/" off, so the target is a bare name without a folder.
        return MoveFileExW(u"./new", FromHostPath(longest).substr(6).c_str(), MOVEFILE_REPLACE_EXISTING);
    };
    EXPECT_FALSE(replace());
    EXPECT_EQ(folder.Read(longest), "old");
    EXPECT_TRUE(replace());
    std::filesystem::current_path(start);
    deletesFirst = false;
    mountTable = "/proc/self/mounts";
}

// Which would delete it, whatever arrives.
TEST(Files, NoFileIsRenamedToAnotherShare) {
    TestFolder folder;
    for (const char* share : {"samba", "dav:host=cloud"})
        std::filesystem::create_directories(folder.Path() / share);
    folder.Write("mounts", "gvfsd-fuse " + folder.Path().native() + " fuse.gvfsd-fuse rw 0 0\n");
    mountTable = folder.File("mounts");
    const std::u16string from = folder / "samba/photo.jpg", to = folder / "dav:host=cloud/photo.jpg";
    // Without the flag the target is new; with it, the copy from the first round is replaced.
    for (const DWORD flags : {DWORD{0}, MOVEFILE_REPLACE_EXISTING}) {
        folder.Write("samba/photo.jpg", "photo");
        struct stat before, after;
        stat(folder.File("samba/photo.jpg").c_str(), &before);
        EXPECT_TRUE(MoveFileExW(from.c_str(), to.c_str(), flags));
        EXPECT_EQ(folder.Read("dav:host=cloud/photo.jpg"), "photo");
        stat(folder.File("dav:host=cloud/photo.jpg").c_str(), &after);
        // A rename would keep the inode number. A copy is made while the source still exists, so
        // its number can't be the same.
        EXPECT_NE(after.st_ino, before.st_ino) << flags;
    }
    mountTable = "/proc/self/mounts";
}

TEST(Files, WhereTheOldFileGoesFirstTheNewOneStays) {
    // After one refusal the move still succeeds. After two it reports a failure, but the new
    // content must survive under a numbered name, as the old file is gone by then.
    for (const int times : {1, 2}) {
        TestFolder folder;
        folder.Write("photo.jpg", "old");
        folder.Write("new", "new");
        deletesFirst = true;
        refusals = times;
        const bool isDone =
            MoveFileExW((folder / "new").c_str(), (folder / "photo.jpg").c_str(), MOVEFILE_REPLACE_EXISTING);
        deletesFirst = false;
        EXPECT_EQ(isDone, times == 1);
        EXPECT_EQ(folder.Read(isDone ? "photo.jpg" : "photo (2).jpg"), "new");
    }
}

TEST(Files, AFileThatAnotherComputerReadsIsReplacedOrOneStays) {
    enum Old { kStays, kGoesFirst, kGoesInTheEnd };
    // `old` says what becomes of the old file when a rename is refused: it stays, goes at once, or
    // goes when its reader closes it. The last two columns name the file that must be left and
    // what it holds.
    const struct {
        Old old;
        int refusals;
        const char *name, *content;
    } cases[] = {
        {kStays, 0, "photo.jpg", "new"},
        {kStays, 1, "photo.jpg", "old"},
        {kGoesFirst, 1, "photo.jpg", "new"},
        {kGoesFirst, 9, "photo (2).jpg", "new"},
        {kGoesInTheEnd, 1, "photo (2).jpg", "new"},
    };
    for (const auto& c : cases) {
        TestFolder folder;
        folder.Write("photo.jpg", "old");
        folder.Write("new", "new");
        folder.Write("mounts", "//server " + folder.Path().native() + " cifs rw 0 0\n");
        const TestFolder backup;
        // The second name gives the photo two links, so the count that lstat lowers is still 1. It
        // lies in another folder and doesn't count among the files at the end.
        std::filesystem::create_hard_link(folder.File("photo.jpg"), backup.File("photo"));
        mountTable = folder.File("mounts");
        isReadElsewhere = true;
        deletesFirst = c.old == kGoesFirst;
        deletesLast = c.old == kGoesInTheEnd;
        refusals = c.refusals;
        // Success may be reported only where the new content has the wanted name, which is so in
        // the first and third case.
        EXPECT_EQ(
            MoveFileExW((folder / "new").c_str(), (folder / "photo.jpg").c_str(), MOVEFILE_REPLACE_EXISTING),
            c.name + std::string(c.content) == "photo.jpgnew");
        // The other computer closes the file now, and the old photo goes for good.
        if (deletesLast)
            unlink(folder.File("photo.jpg").c_str());
        isReadElsewhere = deletesFirst = deletesLast = isDeleted = false;
        // Refusals that were not used up would otherwise hit the next case.
        refusals = 0;
        mountTable = "/proc/self/mounts";
        unlink(folder.File("new").c_str()); // as its owner does after a failure
        EXPECT_EQ(folder.Read(c.name), c.content);
        // The mount table and one photo, so neither a second version nor a helper file remains.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 2);
    }
}

TEST(Files, TemporaryFilesAreNewEmptyAndPrivate) {
    TestFolder folder;
    char a[MAX_PATH];
    char16_t b[MAX_PATH];
    // The number 0 asks for a name that is free and for the file itself.
    EXPECT_NE(GetTempFileNameA(folder.Path().c_str(), "~zl", 0, a), 0u);
    EXPECT_NE(GetTempFileNameW(FromHostPath(folder.Path()).c_str(), u"tmpfile", 0, b), 0u);
    struct stat status;
    ASSERT_EQ(stat(a, &status), 0);
    EXPECT_EQ(status.st_size, 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    EXPECT_TRUE(std::filesystem::path(a).filename().native().starts_with("~zl"));
    EXPECT_TRUE(std::filesystem::exists(ToHostPath(b)));
    EXPECT_EQ(GetTempFileNameA("/nowhere", "~zl", 0, a), 0u);

    char16_t where[MAX_PATH];
    const DWORD length = GetTempPathW(MAX_PATH, where);
    ASSERT_GT(length, 1u);
    EXPECT_EQ(where[length - 1], u'/');
    EXPECT_TRUE(std::filesystem::is_directory(ToHostPath(where)));
    // A buffer of `length` units has no room for the closing zero, so the answer is the size that
    // is needed, one more.
    EXPECT_EQ(GetTempPathW(length, where), length + 1);
}

TEST(Files, TemporaryFilesFitWhereverTheirNamesDo) {
    TestFolder folder;
    const std::u16string name(80, u'\u5C71'); // 240 bytes
    // Two such names take 160 units but 480 bytes. A limit counted in bytes would refuse a path
    // that fits the buffer.
    const std::u16string deep = folder / "" + name + u'/' + name;
    std::filesystem::create_directories(ToHostPath(deep));
    char16_t path[MAX_PATH];
    EXPECT_NE(GetTempFileNameW(deep.c_str(), u"tmp", 0, path), 0u);
    EXPECT_TRUE(std::filesystem::exists(ToHostPath(path)));
}

TEST(Files, TheTemporaryFolderIsNobodyElses) {
    TestFolder shared;
    const std::string own = "seamweave-" + std::to_string(geteuid());
    // Anyone may create files here, as in a system's temporary folder, so the expected name can
    // already be taken.
    chmod(shared.Path().c_str(), 01777);
    std::filesystem::create_directory_symlink("/etc", shared.Path() / own); // a neighbour's
    setenv("TMPDIR", shared.Path().c_str(), 1);
    char16_t path[MAX_PATH];
    GetTempPathW(MAX_PATH, path);
    unsetenv("TMPDIR");
    struct stat status;
    ASSERT_EQ(stat(ToHostPath(path).c_str(), &status), 0);
    // The folder that is answered must be closed to others, which the one behind the link is not.
    EXPECT_EQ(status.st_mode & 0777, 0700u);
    // The path ends in a separator, so the first parent_path only removes that and the second
    // leaves the folder.
    EXPECT_EQ(ToHostPath(path).parent_path().parent_path(), shared.Path());
}

TEST(Files, TemporaryFilesDoNotFillTheMemory) {
    // This folder lies in memory, so another place has to be chosen although TMPDIR names it.
    setenv("TMPDIR", "/dev/shm", 1);
    char path[MAX_PATH];
    GetTempPathA(MAX_PATH, path);
    unsetenv("TMPDIR");
    EXPECT_TRUE(std::string_view(path).starts_with("/var/tmp/seamweave-")) << path;
}

TEST(Files, MapsFilesAndPlainMemory) {
    TestFolder folder;
    folder.Write("a", "hello");
    folder.Write("empty", "");
    const HANDLE file = Open(folder / "a", OPEN_EXISTING, GENERIC_READ);
    const HANDLE mapping = CreateFileMappingA(file, nullptr, PAGE_READONLY, 0, 0, nullptr);
    // The mapping must outlast the file's handle, and the view below the mapping's.
    CloseHandle(file);
    void* view = MapViewOfFile(mapping, FILE_MAP_READ, 0, 0, 0);
    CloseHandle(mapping);
    ASSERT_NE(view, nullptr);
    EXPECT_EQ(std::memcmp(view, "hello", 5), 0);
    EXPECT_TRUE(UnmapViewOfFile(view));
    // The address is no longer a view, so a second unmapping is refused.
    EXPECT_FALSE(UnmapViewOfFile(view));

    const HANDLE empty = Open(folder / "empty", OPEN_EXISTING, GENERIC_READ);
    EXPECT_EQ(CreateFileMappingA(empty, nullptr, PAGE_READONLY, 0, 0, nullptr), nullptr);
    CloseHandle(empty);

    const HANDLE memory =
        CreateFileMappingW(INVALID_HANDLE_VALUE, nullptr, PAGE_READWRITE, 0, 1 << 20, nullptr);
    auto* a = static_cast<char*>(MapViewOfFile(memory, FILE_MAP_ALL_ACCESS, 0, 0, 0));
    // Offset 0x10000 is the smallest step that is allowed. b[1] is therefore the same byte as
    // a[0x10001], and a write through one view shows in the other.
    auto* b = static_cast<char*>(MapViewOfFile(memory, FILE_MAP_READ, 0, 0x10000, 16));
    ASSERT_TRUE(a && b);
    EXPECT_EQ(a[0x10001], 0);
    a[0x10001] = 7;
    EXPECT_EQ(b[1], 7);
    // One byte more than the mapping holds is refused.
    EXPECT_EQ(MapViewOfFile(memory, FILE_MAP_READ, 0, 0, (1 << 20) + 1), nullptr);
    UnmapViewOfFile(a);
    UnmapViewOfFile(b);
    CloseHandle(memory);
}
