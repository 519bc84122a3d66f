// Private: work on files that may take long. It runs on a thread of its own, since a slow disk holds up
// whoever touches it. When it is not over in a moment, the caller's thread shows a dialog with a bar and
// Cancel, and so keeps the windows alive.
#pragma once

#include "platform/errand.h"
#include "platform/locks.h"
#include "platform/shell/shell_private.h"

#include <condition_variable>
#include <functional>
#include <optional>
#include <thread>

class FileProgress : public std::enable_shared_from_this<FileProgress> {
public:
    // `doing` gets the name of the file in hand.
    FileProgress(HWND owner, ShellText doing) : owner_(owner), doing_(doing) {}

    // Returns when the work has ended, also after a cancel, and throws what it threw. False when the user has
    // cancelled and nothing is heard of it: it is an errand then that was given up, and has to own all that
    // it uses.
    bool Run(std::u16string where, std::function<void()> work);
    // For work that only looks. False when the user has cancelled, or nothing was heard of it for long.
    static bool Look(HWND owner, const std::u16string& path, std::function<void()> look,
                     bool* isCancelled = nullptr);

    // ---- For the work

    // Until it knows, the bar only shows that something goes on.
    void Expect(uint64_t bytes);
    // `bytes` more are done. False when the user has cancelled.
    bool GoOn(const std::filesystem::path& path, uint64_t bytes);
    // The answer of a message box with these flags; IDCANCEL when the user has cancelled already.
    int Ask(ShellText question, const std::filesystem::path& path, UINT flags);

private:
    class Dialog;

    struct Question {
        ShellText text;
        UINT flags;
    };
    struct State {
        std::filesystem::path path;
        uint64_t expected = 0, done = 0;
        std::optional<Question> question;
        int answer = 0;
        bool isCancelled = false, hasEnded = false;
        bool isLeft = false; // nobody waits for it any more

        bool NeedsCaller() const { return hasEnded || question || isLeft; }
    };

    State Now();
    void Change(const std::function<void(State&)>& change);
    void Start(std::u16string where, std::function<void()> work);
    State WaitUntilNeeded();
    bool IsToBeLeft(const State& state);
    int Show(const Question& question, const std::filesystem::path& path);

    const std::thread::id caller_ = std::this_thread::get_id();
    const HWND owner_;
    const ShellText doing_;
    bool onlyLooks_ = false;
    std::optional<ErrandThread> errand_; // as long as somebody waits for it
    Mutex lock_;
    std::condition_variable changed_;
    State state_ GUARDED_BY(lock_);
};
