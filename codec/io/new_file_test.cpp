/*
 * Runs NewFile against real folders: content goes in through its stream, and PutInPlace then has
 * to bring it under the wanted name or leave what stands there. The fsync and close defined here
 * take the place of the C library's for the whole program and let a test play a slow or a full
 * disk. Two atomics steer them, so a test that changes one has to set it back; at their first
 * values both functions hold nothing up and spoil nothing.
 */
#include "codec/codec.h"

#include "platform/background_threads.h"
#include "platform/callers_patience.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_mount.h"
#include "platform/kernel/test_no_threads.h"

#include <atomic>
#include <gtest/gtest.h>
#include <optional>
#include <sys/syscall.h>
#include <sys/wait.h>

using namespace std::chrono_literals;

namespace {

// As formats write: piece after piece, and then once more at the beginning.
std::string WriteAndPutInPlace(const TestFolder& folder, const std::string& content) {
    NewFile file((folder / "a").c_str());
    ZelIOStream* const stream = file.Stream();
    if (!stream)
        return {};
    // Divides neither size used here, so the last piece is a short one: 1 << 20 bytes go as three
    // full pieces and one of 148,576.
    constexpr size_t kAtOnce = 300'000;
    for (size_t at = 0; at < content.size(); at += kAtOnce) {
        const std::string part = content.substr(at, kAtOnce);
        EXPECT_EQ(stream->write(stream, part.data(), part.size()), part.size());
    }
    EXPECT_EQ(stream->seek(stream, 0, SEEK_END), std::ssize(content));
    stream->seek(stream, 1, SEEK_SET);
    stream->write(stream, "head", 4);
    // "head" covers bytes 1 to 4 and leaves the position at 5, so five back is the beginning. The
    // six bytes read there must show the new word between two old ones, which needs a content of
    // x's.
    char read[6] = {};
    stream->seek(stream, -5, SEEK_CUR);
    EXPECT_EQ(stream->read(stream, read, 6), 6u);
    EXPECT_EQ(std::string(read, 6), "xheadx");
    // Until PutInPlace the name still has its old content; callers have to write "old" there
    // first.
    EXPECT_EQ(folder.Read("a"), "old");
    EXPECT_TRUE(file.PutInPlace());
    return folder.Read("a");
}

// How a disk that sends a file only in the end holds up whoever flushes it.
std::atomic<bool> isSending = false;
// Which some disks say only when a file is closed, and some not even then, or not before it is opened again.
enum Room { kEnough, kTooLittle, kTooLittleForAll, kTooLittleOnceOpened };
// Looked at by close below: kTooLittle makes it fail for a written file, kTooLittleForAll cuts the
// file short but reports success, and kTooLittleOnceOpened cuts it when a descriptor for reading
// is closed.
std::atomic<Room> room = kEnough;

} // namespace

EXPORTED_C int fsync(int file) {
    EXPECT_NE(fcntl(file, F_GETFL) & O_ACCMODE, O_RDONLY) << "some disks can't open what they still send";
    // Blocks while the value is true and goes straight on otherwise. The system call is made
    // directly, as calling fsync by name would end up here again.
    isSending.wait(true);
    return static_cast<int>(syscall(SYS_fsync, file));
}

TEST(NewFile, IsWaitedForWhileItIsSent) {
    const TestFolder folder;
    folder.Write("a", "old");
    isSending = true;
    // The sixtieth call of this function ends the sending. Nothing else does, so an fsync that
    // nobody looks after in the meantime would never return.
    const CallersPatience patience({2s, [looks = 0]() mutable {
                                        if (++looks == 60) {
                                            isSending = false;
                                            isSending.notify_all();
                                        }
                                        return true;
                                    }});
    EXPECT_EQ(WriteAndPutInPlace(folder, std::string(1 << 20, 'x')).size(), 1u << 20);
}

EXPORTED_C int close(int file) {
    const bool isWritten = room != kEnough && (fcntl(file, F_GETFL) & O_ACCMODE) != O_RDONLY;
    // Goes through the path because ftruncate refuses a descriptor that is open only for reading,
    // and comes before the real close, after which the path is gone.
    if (room == (isWritten ? kTooLittleForAll : kTooLittleOnceOpened))
        std::ignore = truncate(("/proc/self/fd/" + std::to_string(file)).c_str(), 1);
    const auto result = static_cast<int>(syscall(SYS_close, file));
    return isWritten && room == kTooLittle ? -1 : result;
}

TEST(NewFile, ReplacesNothingWhenItsDiskIsFullInTheEnd) {
    const TestFolder folder;
    folder.Write("a", "old");
    for (const Room left : {kTooLittle, kTooLittleForAll, kTooLittleOnceOpened}) {
        NewFile file((folder / "a").c_str());
        EXPECT_EQ(file.Stream()->write(file.Stream(), "new", 3), 3u);
        // Set only after the write, so that just the closes inside PutInPlace meet the full disk,
        // and set back before the folder is read.
        room = left;
        EXPECT_FALSE(file.PutInPlace());
        room = kEnough;
        EXPECT_EQ(folder.Read("a"), "old");
    }
}

TEST(NewFile, LeavesAFileThatCameMeanwhile) {
    const TestFolder folder;
    NewFile file((folder / "a").c_str());
    EXPECT_EQ(file.Stream()->write(file.Stream(), "new", 3), 3u);
    // Nothing had the name when the NewFile was made, so what stands there now is not what it was
    // meant to replace.
    folder.Write("a", "another computer's");
    EXPECT_FALSE(file.PutInPlace());
    EXPECT_EQ(folder.Read("a"), "another computer's");
}

TEST(NewFile, StaysWhereItWasNamed) {
    const TestFolder folder, other;
    const CurrentFolder first(folder.Path());
    NewFile file(u"a");
    EXPECT_EQ(file.Stream()->write(file.Stream(), "new", 3), 3u);
    const CurrentFolder second(other.Path());
    EXPECT_TRUE(file.PutInPlace());
    EXPECT_EQ(folder.Read("a"), "new");
}

TEST(NewFile, IsNotSharedByForkedProcesses) {
    const TestFolder folder;
    NewFile((folder / "first").c_str());
    const pid_t child = fork();
    if (child == 0) {
        // Never destroyed, and _exit runs no destructors, so what the child made stays in the
        // folder. The parent's file must then get another name: two entries, with none left from
        // "first".
        new NewFile((folder / "a").c_str());
        _exit(0);
    }
    waitpid(child, nullptr, 0);
    const NewFile file((folder / "b").c_str());
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 2);
}

TEST(NewFile, ArrivesWholeWhoeverGoesToTheDisk) {
    const std::string content(5 << 20, 'x');
    std::string expected = content;
    expected.replace(1, 4, "head");
    enum Way { kAtOnce, kByErrand, kWithoutThreads };
    for (const Way way : {kWithoutThreads, kAtOnce, kByErrand}) {
        std::optional<NoMoreThreads> none;
        if (way == kWithoutThreads)
            none.emplace();
        const TestFolder folder;
        folder.Write("a", "old");
        std::optional<CallersPatience> patience;
        if (way != kAtOnce)
            patience.emplace(Patience{60s});
        // Compared outside of EXPECT_EQ, which would print megabytes on a failure.
        EXPECT_TRUE(WriteAndPutInPlace(folder, content) == expected);
        // Only "a" may remain, without any leftover of the writing.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
    }
}

TEST(NewFile, IsGivenUpWithItsSilentDisk) {
    const TestFolder folder;
    std::filesystem::create_directory(folder.Path() / "far");
    TestMount disk(folder.Path() / "far", TestMount::kSilent);
    if (!disk.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    {
        const CallersPatience patience({100ms, [] { return true; }});
        EXPECT_FALSE(NewFile((folder / "far/a").c_str()).Stream());
        EXPECT_TRUE(patience.HasEnded());
    }
    // The disk is given up before the wait, so that background threads still held by it can end.
    disk.GiveUp();
    EXPECT_TRUE(WaitForBackgroundThreads(60s));
}
