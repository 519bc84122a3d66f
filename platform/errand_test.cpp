/*
 * The tests send errands that open a named pipe without a writer, so their threads hang until the
 * fixture opens the other end. What is known of silent disks is shared by the whole process: an
 * errand left behind shortens the wait of the next one for the same place until its thread comes
 * back. So each test ends by freeing the pipe and waiting for the threads, and several count
 * looks, which come at least 40 ms apart, to tell a full wait from a shortened one.
 */
#include "platform/errand.h"

#include "platform/background_threads.h"
#include "platform/background_work.h"
#include "platform/kernel/files.h"
#include "platform/kernel/test_folder.h"
#include "platform/kernel/test_no_threads.h"

#include <atomic>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <thread>

using namespace std::chrono_literals;

namespace {

// A pipe that nobody writes to holds up whoever opens it, as a silent disk does.
class ErrandTest : public testing::Test {
protected:
    ErrandTest() { mkfifo(silent_.c_str(), 0600); }
    ~ErrandTest() override { LetAnswer(); }
    // The end stays open until all threads are back: one that reaches its own open late would hang
    // again if it were closed sooner. O_RDWR keeps this open itself from waiting for a partner.
    void LetAnswer() {
        const int end = open(silent_.c_str(), O_RDWR | O_NONBLOCK);
        EXPECT_TRUE(WaitForBackgroundThreads(60s));
        close(end);
    }

    // It answers after so many looks at whether it does.
    Patience UntilItAnswers(std::chrono::milliseconds time, int looks) {
        // The count runs on below zero, so the pipe is freed once. Wait lets go of its lock around
        // this call; otherwise the errand couldn't report its end while LetAnswer waits for it.
        return {time, [this, looks]() mutable {
                    if (--looks == 0)
                        LetAnswer();
                    return true;
                }};
    }

    static bool Opens(const std::string& path) {
        const int file = open(path.c_str(), O_RDONLY);
        return file >= 0 && close(file) == 0;
    }

    const TestFolder folder_;
    const std::string silent_ = folder_.File("silent");
};

} // namespace

TEST_F(ErrandTest, TellsSilentFromNothingThere) {
    EXPECT_EQ(RunErrand(folder_ / "missing", {60s}, Opens, folder_.File("missing")), false);
    EXPECT_EQ(RunErrand(folder_ / "silent", {2s}, Opens, silent_), std::nullopt);
    int looks = 0; // on a busy machine there are fewer in the same time, never more
    EXPECT_EQ(RunErrand(folder_ / "silent", {2s, [&] { return ++looks > 0; }}, Opens, silent_), std::nullopt);
    // The disk has been silent for 2 s already, so a tenth is left: 200 ms, or about 5 looks. A
    // full wait could take up to 50.
    EXPECT_LT(looks, 30) << "nobody waits as long again for the same disk";
    LetAnswer();
    folder_.Write("there", "");
    EXPECT_EQ(RunErrand(folder_ / "there", {60s}, Opens, folder_.File("there")), true);
    EXPECT_THROW(RunErrand(folder_ / "there", {60s}, [] { throw std::runtime_error("as the work does"); }),
                 std::runtime_error);
}

TEST_F(ErrandTest, WaitsForWorkThatGetsOn) {
    int looks = 0;
    const Patience patience{1s, [&] { return ++looks > 0; }};
    const auto compute = [](std::chrono::milliseconds time) {
        for (const auto end = std::chrono::steady_clock::now() + time;
             std::chrono::steady_clock::now() < end;) {
        }
    };
    // Two seconds of computing outlast the patience of one, because the thread's processor time
    // moves on at each look.
    EXPECT_TRUE(RunErrand(u"/", patience, compute, std::chrono::milliseconds(2s)));
    EXPECT_GT(looks, 1);
    EXPECT_FALSE(RunErrand(folder_ / "silent", patience, Opens, silent_));
    EXPECT_FALSE(RunErrand(folder_ / "silent", {100s, [] { return false; }}, Opens, silent_)) << "cancelled";
}

TEST_F(ErrandTest, WaitsForADiskThatWakesUp) {
    EXPECT_EQ(RunErrand(folder_ / "silent", {1s}, Opens, silent_), std::nullopt);
    EXPECT_EQ(RunErrand(folder_ / "silent", UntilItAnswers(4s, 15), Opens, silent_), true)
        << "what others have waited counts, but not for more";
    // Were the first errand still counted, about 1.6 s of the 2 would be gone, and the 0.4 s left
    // wouldn't last for 20 looks, which take 0.8 s.
    EXPECT_EQ(RunErrand(folder_ / "silent", UntilItAnswers(2s, 20), Opens, silent_), true)
        << "it is no longer known as silent";
}

TEST_F(ErrandTest, WaitsForWhatIsBeingSent) {
    const auto send = [](const std::string& path) {
        // At 100 bytes a millisecond this allows 10 s more, so 30 looks, at least 1.2 s, fit in a
        // patience of 1 s.
        TellSending(1'000'000);
        return Opens(path);
    };
    EXPECT_EQ(RunErrand(folder_ / "silent", UntilItAnswers(1s, 30), send, silent_), true);
}

TEST_F(ErrandTest, DoesAtOnceWhatGetsNoThread) {
    const NoMoreThreads none;
    EXPECT_FALSE(StartBackgroundThread([] {}));
    EXPECT_EQ(RunErrand(folder_ / "missing", {}, Opens, folder_.File("missing")), false);
}

TEST_F(ErrandTest, WhatIsGivenUpIsToldSo) {
    struct Seen {
        // Each starts as the opposite of what is expected, so work that never ran fails the test.
        std::atomic<bool> before = true, after = false, isInterrupted = false;
    };
    const auto seen = std::make_shared<Seen>();
    const auto work = [](const std::shared_ptr<Seen>& seen, const std::string& path) {
        seen->before = IsGivenUp();
        Opens(path);
        seen->after = IsGivenUp();
        seen->isInterrupted = IsInterrupted();
    };
    EXPECT_FALSE(RunErrand(folder_ / "silent", {1s}, work, seen, silent_));
    // This also waits for the work's last writes to `seen`.
    LetAnswer();
    EXPECT_FALSE(seen->before);
    EXPECT_TRUE(seen->after);
    EXPECT_TRUE(seen->isInterrupted);
    EXPECT_FALSE(IsGivenUp());
}

TEST_F(ErrandTest, WhatIsGivenUpPutsNoFileInPlace) {
    const auto work = [](const std::string& silent, const std::u16string& folder) {
        Opens(silent);
        MoveFileExW((folder + u"new").c_str(), (folder + u"old").c_str(), MOVEFILE_REPLACE_EXISTING);
        MoveFileExW((folder + u"new").c_str(), (folder + u"none").c_str(), 0);
    };
    folder_.Write("new", "new");
    folder_.Write("old", "old");
    EXPECT_FALSE(RunErrand(folder_ / "silent", {100ms}, work, silent_, folder_ / ""));
    LetAnswer();
    EXPECT_EQ(folder_.Read("old"), "old");
    EXPECT_FALSE(std::filesystem::exists(folder_.Path() / "none"));
}

TEST_F(ErrandTest, OneSilentDiskHoldsUpNoQuestionAboutOthers) {
    folder_.Write("there", "");
    const std::vector<std::string> paths = {folder_.File("there"), silent_, folder_.File("missing"), silent_,
                                            folder_.File("there")};
    // The first thread answers 0 and hangs at 1, the second answers 2 and hangs at 3, the third
    // answers 4.
    const std::vector<std::optional<bool>> expected = {true, std::nullopt, false, std::nullopt, true};
    const auto opens = [](const std::string& path) { return Opens(path); };
    for (const Patience& patience : {Patience{4s}, Patience{1s, [] { return true; }}})
        EXPECT_EQ(AskAboutEach(paths, patience, FromHostPath, opens), expected);
    EXPECT_EQ(AskAboutEach(paths, {10s, [] { return false; }}, FromHostPath, opens)[4], std::nullopt)
        << "cancelled";
}
