// Private: one copying or moving of files, with all that lies in their folders.
#pragma once

#include "platform/shell/shell_private.h"

#include <functional>
#include <optional>

class FileJob {
public:
    using Path = std::filesystem::path;
    enum class Reply { kYes, kNo, kCancel };
    // Gets kAskReplace or kAskMerge, and what is in the way.
    using Question = std::function<Reply(ShellText question, const Path& path)>;
    // Gets what is in hand, and the bytes that were copied since the last time. False ends the job.
    using Progress = std::function<bool(const Path& path, uint64_t bytes)>;

    struct Failure {
        Path path;
        int error; // as ShowShellError takes it; ECANCELED when the user ended the job
    };

    FileJob(bool moves, bool renames, Question ask, Progress progress)
        : moves_(moves), renames_(renames), ask_(std::move(ask)), progress_(std::move(progress)) {}

    // Both throw a Failure. A move within one disk copies nothing.
    uint64_t BytesToCopy(const Path& source, const Path& folder) const;
    void PutInto(const Path& source, const Path& folder);
    // Whether something stayed as it was: what the user wanted so, and what the other disk can't name.
    bool LeftSomethingOut() const { return leftOut_; }
    // The first of what that disk can't name.
    const std::optional<Failure>& Unnameable() const { return unnameable_; }

private:
    void Put(const Path& source, const Path& target);
    void PutFolder(const Path& source, const Path& target, bool merges);
    void PutFile(const Path& source, const Path& target, bool replaces);
    uint64_t CopyBytes(const Path& source, const Path& target, bool mustLast) const;
    uint64_t BytesIn(const Path& path) const;
    bool HasName(bool isNamed, const Path& source);
    bool IsAllowed(ShellText question, const Path& path);
    void Report(const Path& path, uint64_t bytes = 0) const;

    const bool moves_, renames_;
    const Question ask_;
    const Progress progress_;
    bool leftOut_ = false;
    std::optional<Failure> unnameable_;
};
