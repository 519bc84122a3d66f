// Private: what the shell's items and file operations share.
#pragma once

#include "platform/controls/tree_icons.h"
#include "platform/types.h"

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

enum class ShellText {
    kDesktop,
    kHome,
    kFileSystem,
    kTrash,
    kNewFolder,
    kChooseColor,
    kAskTrash,
    kAskTrashMany,
    kAskDelete,
    kAskDeleteMany,
    kAskReplace,
    kAskMerge,
    kCopying,
    kMoving,
    kDeleting,
    kOpening,
    kNotCopied,
    kNotMoved,
    kNotTrashed,
    kNotDeleted,
    kNotRenamed,
    // The printer dialogs.
    kPrinterSettings,
    kPrinter,
    kPaper,
    kCustomSize,
    kBorderless,
    kPaperWidth,
    kPaperLength,
    kOrientation,
    kPortrait,
    kLandscape,
    kPaperSource,
    kMediaType,
    kPrinterDefault,
    kQuality,
    kDraft,
    kNormal,
    kBest,
    kColorMode,
    kInColor,
    kInGray,
    kCopies,
    kCollate,
    // Reasons.
    kNameTaken,
    kBadName,
    kIntoItself,
    kNotAllowed,
    kDiskFull,
    kGone,
    kHoldsDisk,
    kStillWritten,
    kDiskIsSilent,
};

// In the user's language, with the name in its place.
std::u16string TextOf(ShellText text, std::u16string_view name = {});
// What the shell's dialogs are called: as their owner.
std::u16string TitleOf(HWND owner);
// A message box with that title.
int ShowShellMessage(HWND owner, const std::u16string& text, UINT flags);
// What failed, and why; `error` is an errno, with EINVAL for a bad name, EDEADLK for a folder that would end
// up inside itself, and EBUSY for one that another disk is mounted in.
void ShowShellError(HWND owner, ShellText what, const std::filesystem::path& path, int error);

// Answers 0 or an errno. Asks before each file and folder, and stops with ECANCELED.
int DeleteForGood(const std::filesystem::path& path,
                  const std::function<bool(const std::filesystem::path& path, uint64_t bytes)>& progress);
// Moves a file, a link or a folder to the trash of its own file system. Answers 0 or an errno.
int MoveToTrash(const std::filesystem::path& path);
// Where trashed files lie, on all file systems. The folders need not exist.
std::vector<std::filesystem::path> FoldersOfTrash();
