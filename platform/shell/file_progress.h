// Private: work on files that may take long. It runs on a thread of its own, since a slow disk holds up
// whoever touches it. When it is not over in a moment, the caller's thread shows a dialog with a bar and
// Cancel, and so keeps the windows alive.
#pragma once

#include "platform/background_threads.h"
#include "platform/locks.h"
#include "platform/shell/shell_private.h"

#include <condition_variable>
#include <functional>
#include <optional>

class FileProgress : public std::enable_shared_from_this<FileProgress> {
public:
    // `doing` gets the name of the file in hand.
    FileProgress(HWND owner, ShellText doing) : owner_(owner), doing_(doing) {}

    // Returns when the work has ended, also after a cancel, and throws what it threw. False when the user has
    // cancelled and the disk of one of the paths is silent: the work then goes on alone, and has to own all
    // that it uses.
    bool Run(std::vector<std::u16string> paths, std::function<void()> work);
    // For work that only looks, at a disk that may never answer. False when the user has cancelled: it then
    // goes on alone, and has to own all that it uses.
    static bool Look(HWND owner, const std::filesystem::path& path, std::function<void()> look);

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
        bool isCancelled = false, hasEnded = false, mayBeLeft = false;

        bool NeedsCaller() const { return hasEnded || question || (isCancelled && mayBeLeft); }
    };

    State Now();
    void Change(const std::function<void(State&)>& change);
    State WaitUntilNeeded();

    const HWND owner_;
    const ShellText doing_;
    std::vector<std::u16string> paths_;
    Mutex lock_;
    std::condition_variable changed_;
    State state_ GUARDED_BY(lock_);
};
