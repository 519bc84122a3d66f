// A file that is written beside its target and appears under its name whole, or never.
#pragma once

#include "platform/export.h"

#include <filesystem>
#include <string>
#include <string_view>

class EXPORTED FileReplacement {
public:
    // A link is followed, so that the file behind it is replaced.
    explicit FileReplacement(const std::filesystem::path& target);
    // Removes what was not committed.
    ~FileReplacement();
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    // The new file's name until then. Nothing is there yet.
    const std::filesystem::path& Path() const { return fresh_; }
    // These set the last error when they fail.
    bool Write(std::string_view bytes);
    // For a file that the caller wrote at Path(): it gets the target's permissions and extended attributes
    // and reaches the disk.
    bool Settle();
    bool Commit(bool failIfExists);

private:
    std::filesystem::path target_, fresh_;
    bool committed_ = false;
};

// The file that a link names in the end, also when its disk is gone; else the path itself.
std::filesystem::path BehindLinks(const std::filesystem::path& path);

// Gives a fresh file what programs noted on the one that it replaces or copies: tags, ratings, where it came
// from. What it has itself stays.
void TakeExtendedAttributes(const std::filesystem::path& fresh, const std::filesystem::path& old);
// The same with the permissions, as far as the disk knows any. False on an error.
bool TakePermissions(const std::filesystem::path& fresh, const std::filesystem::path& old);

// Whether all of a file that was just closed lies on its disk. Shares that a file manager opened send it only
// then, and tell nobody when the server couldn't take it. False sets errno.
EXPORTED bool HasArrived(const std::filesystem::path& path, uint64_t bytes);

// "name", "name (2)", "name (3)" and so on; a file's ending stays at the end, and what no longer fits a disk
// is cut before the number.
std::filesystem::path NumberedName(const std::filesystem::path& path, int number, bool isFolder);
// The first of them that nothing has, from that number on.
std::filesystem::path FreeName(const std::filesystem::path& wanted, bool isFolder, int number = 1);

// Whether these lie on two shares that a file manager opened. They look like one disk, but a file that is
// renamed from one to the other is copied, and goes whatever arrives.
bool LieOnTwoShares(const std::filesystem::path& a, const std::filesystem::path& b);

// Like rename, and the file that is there stays until the new one has its name, also on such shares. These
// delete it first by themselves.
bool RenameReplacing(const std::filesystem::path& from, const std::filesystem::path& to);

// Renames over a file that is there, but never over a device or a pipe: what other programs hold open there
// would be gone. True on success, else errno tells why. Like the next one, it does nothing on an errand that
// was given up.
bool RenameOver(const std::filesystem::path& from, const std::filesystem::path& to);

// Renames, refusing to replace anything; the same answer.
bool RenameToNewName(const std::filesystem::path& from, const std::filesystem::path& to);
