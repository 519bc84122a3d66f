// Private: one copying or moving of files, with all that lies in their folders.
#pragma once

#include "platform/shell/shell_private.h"

#include <functional>

class FileJob {
public:
    using Path = std::filesystem::path;
    enum class Reply { kYes, kNo, kCancel };
    // Gets kAskReplace or kAskMerge, and what is in the way.
    using Question = std::function<Reply(ShellText question, const Path& path)>;

    struct Failure {
        Path path;
        int error; // as ShowShellError takes it; ECANCELED when the user ended the job
    };

    FileJob(bool moves, bool renames, Question ask)
        : moves_(moves), renames_(renames), ask_(std::move(ask)) {}

    // Throws a Failure.
    void PutInto(const Path& source, const Path& folder);
    // Whether the user wanted something to stay as it was.
    bool LeftSomethingOut() const { return leftOut_; }

private:
    void Put(const Path& source, const Path& target);
    void PutFolder(const Path& source, const Path& target, bool merges);
    void PutFile(const Path& source, const Path& target, bool replaces);
    bool IsAllowed(ShellText question, const Path& path);

    const bool moves_, renames_;
    const Question ask_;
    bool leftOut_ = false;
};
