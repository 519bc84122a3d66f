// Something that the shell shows, by value. At the top is the desktop. It holds the home folder, the
// documents, the file system, the trash, and what lies in the desktop's own folder; so one folder may be
// shown by several items, which then have the same path. What lies in the trash is only shown: it has no
// path and no children, since moving it would leave the trash's note on it behind.
#pragma once

#include "platform/shell/file_info.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// What is listed. Names that begin with a dot are hidden.
constexpr DWORD SHCONTF_FOLDERS = 0x20;
constexpr DWORD SHCONTF_NONFOLDERS = 0x40;
constexpr DWORD SHCONTF_INCLUDEHIDDEN = 0x80;

class EXPORTED ShellItem {
public:
    // Siblings are sorted in this order.
    enum class Kind : uint8_t {
        kDesktop,
        kHome,
        kDocuments,
        kFileSystem,
        kTrash,
        kFolder,
        kFile,
        kTrashedFolder,
        kTrashedFile
    };

    ShellItem() = default; // the desktop
    explicit ShellItem(const ITEMIDLIST* list);
    static ShellItem Trash() { return ShellItem().With(Kind::kTrash, ""); }
    // The item of an absolute path, below the home folder if it lies there, else below the file system. What
    // is not there counts as a folder.
    static std::optional<ShellItem> FromPath(std::u16string_view path, std::optional<Kind> known = {});
    // The same, when something is there.
    static std::optional<ShellItem> Parse(std::u16string_view path);

    // Lives until the item is changed or moved.
    const ITEMIDLIST* List() const { return reinterpret_cast<const ITEMIDLIST*>(ids_.data()); }
    Kind GetKind() const;
    ShellItem Parent() const;
    ShellItem Child(std::u16string_view name) const;
    // Empty when it has none. Only the root's ends with a separator.
    std::u16string Path() const;
    std::u16string Name() const;
    // In the list of SHGetFileInfoW.
    int Icon(bool open) const;
    int Icon(bool open, bool isLink) const;
    // SFGAO_...; only those that are asked for are found out. 0 for an item that is gone. What lies on a
    // silent disk is taken for what it was, and for a folder with others in it.
    DWORD Attributes(DWORD mask) const;
    // Whether its parent would list it now.
    bool IsListed(DWORD listed) const;

    // ---- For errands: these wait for its disk.

    DWORD FindAttributes(DWORD mask) const;
    // Sorted. Empty for a folder that can't be read.
    std::vector<ShellItem> Children(DWORD listed) const;
    bool CanBeOpened() const;

    // ----

    // Whether a file system is mounted on it.
    bool IsDrive() const;

    // Never replaces anything. Tells the user why it fails.
    std::optional<ShellItem> Rename(HWND owner, std::u16string_view name) const;

    bool operator==(const ShellItem&) const = default;
    // Folders first, then by name as the user's language sorts, numbers by their value.
    bool StandsBefore(const ShellItem& sibling) const;

private:
    struct Source;

    static std::vector<ShellItem> ChildrenIn(const Source& source);
    ShellItem With(Kind kind, std::string_view text) const;
    ShellItem WithEntry(Kind kind, std::string_view name) const;
    bool IsTrashed() const { return GetKind() >= Kind::kTrashedFolder; }
    std::string HostPath() const;
    std::string_view LastText() const;

    std::string ids_ = std::string(sizeof(uint16_t), '\0');
};

// An errand for somebody who wants to see the item. When it isn't back in a moment, a dialog lets the user
// cancel it; messages are handled meanwhile. False when it was given up: `look` may still be at it, and has
// to own what it uses.
EXPORTED bool LookAtItem(HWND owner, const ShellItem& item, std::function<void()> look,
                         bool* isCancelled = nullptr);
// For whoever asked to see it in vain.
EXPORTED void ShowDiskIsSilent(HWND owner);

// "New folder" in the user's language.
EXPORTED std::u16string NewFolderName();
