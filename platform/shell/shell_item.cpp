// An id holds its size, its kind in one byte, and a text in the host's own bytes: the first id of a list its
// whole path, as does that of something in the trash, every other one its name.
#include "platform/shell/shell_item.h"

#include "platform/errand.h"
#include "platform/kernel/file_replacement.h"
#include "platform/kernel/mounts.h"
#include "platform/kernel/paths.h"
#include "platform/shell/file_progress.h"
#include "platform/shell/shell_private.h"
#include "platform/shell/special_folders.h"
#include "platform/system/text.h"

#include <QCollator>
#include <QDir>

#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

using Kind = ShellItem::Kind;

// The size field doubles as the end mark: a list closes with a zero size, and the desktop's list
// is nothing but that. This is why ids are inserted and erased this many bytes before the end of
// the string.
constexpr size_t kSizeBytes = sizeof(uint16_t);
// The size counts these three bytes too, so the id of "docs" has a size of 7. The text has no
// terminator of its own.
constexpr size_t kHeadBytes = kSizeBytes + sizeof(Kind);

// Looking for a sub-folder stops here, so that opening a folder does not cost as much as all folders in it.
constexpr int kMostEntriesLookedThrough = 10'000;

// `text` points into the bytes of the list, so an Id must not outlive the list or a change to it.
struct Id {
    Kind kind;
    std::string_view text;
    size_t size;
};

// The end of the list reads as the desktop.
Id IdAt(const char* bytes) {
    // Copied out bytewise because ids follow each other without padding, so a size may begin at an
    // odd address.
    uint16_t size;
    std::memcpy(&size, bytes, sizeof size);
    // Catches the end mark and also a size too small to hold a kind, for which the subtraction
    // below would wrap around. The size 0 given back is what ends the walk in HostPath().
    if (size < kHeadBytes)
        return {Kind::kDesktop, {}, 0};
    return {static_cast<Kind>(bytes[kSizeBytes]), {bytes + kHeadBytes, size - kHeadBytes}, size};
}

Id LastIdOf(const ITEMIDLIST* list) {
    return IdAt(reinterpret_cast<const char*>(ILFindLastID(list)));
}

// Adds a separator only where one is missing: "/" and "usr" make "/usr", and an empty folder
// leaves the name as it is. An empty name gives the folder with a separator at its end, which the
// comparisons of prefixes rely on.
std::string Joined(std::string folder, std::string_view name) {
    if (!folder.empty() && folder.back() != '/')
        folder += '/';
    return folder += name;
}

// The place to name to an errand: what lies there may be on another disk than the name.
std::u16string Inside(const std::string& path) {
    return FromHostPath(Joined(path, "."));
}

// Without ".", ".." and a separator at the end.
std::filesystem::path Tidied(const std::filesystem::path& path) {
    // Works on the text alone, so no disk is touched and no link is followed. "/a/b/../c/" becomes
    // "/a/c/", which has no file name, and then "/a/c". The root is its own parent and stays "/".
    const std::filesystem::path tidy = path.lexically_normal();
    return tidy.has_filename() ? tidy : tidy.parent_path();
}

// Tidied like the other paths, because they are compared with it as text.
std::string HomePath() {
    return Tidied(QFile::encodeName(QDir::homePath()).toStdString());
}

// Empty when the user has set it to the home folder, which is how one does without it.
std::string UserFolder(int which) {
    // Zeroed, so that a call which fills in nothing leads to an empty folder.
    WCHAR path[MAX_PATH] = {};
    SHGetSpecialFolderPathW(nullptr, path, which, FALSE);
    const std::string folder = Tidied(ToHostPath(path));
    return folder == HomePath() ? std::string() : folder;
}

// Follows links, so a link to a folder is one and a dangling link isn't. The flag keeps a mere
// look from mounting what an automounter has at the end of the path.
bool IsFolder(const std::string& path) {
    struct stat status;
    return fstatat(AT_FDCWD, path.c_str(), &status, AT_NO_AUTOMOUNT) == 0 && S_ISDIR(status.st_mode);
}

// What isn't there is a folder; a dangling link is there by lstat and so is a file.
Kind KindAt(const std::string& path) {
    struct stat status;
    return IsFolder(path) || lstat(path.c_str(), &status) != 0 ? Kind::kFolder : Kind::kFile;
}

// A mount shows as a device number that differs from the parent's. The path itself is not followed
// if it is a link, since a link to another disk is no mount. The root is compared with itself and
// so answers false.
bool IsMountedOn(const std::filesystem::path& path) {
    struct stat own, above;
    return lstat(path.c_str(), &own) == 0 && S_ISDIR(own.st_mode) &&
           stat(path.parent_path().c_str(), &above) == 0 && own.st_dev != above.st_dev;
}

bool IsWanted(std::string_view name, bool isFolder, DWORD listed) {
    return listed & (isFolder ? SHCONTF_FOLDERS : SHCONTF_NONFOLDERS) &&
           (listed & SHCONTF_INCLUDEHIDDEN || !name.starts_with('.'));
}

// Some file systems don't tell the type while listing, so it is looked up then. Links are not
// followed, as ForEachEntry has to recognise them. If the lookup fails, the type stays DT_UNKNOWN,
// which counts as no folder.
unsigned char TypeOf(int folder, const dirent& entry) {
    struct stat status;
    if (entry.d_type != DT_UNKNOWN || fstatat(folder, entry.d_name, &status, AT_SYMLINK_NOFOLLOW) != 0)
        return entry.d_type;
    return static_cast<unsigned char>(IFTODT(status.st_mode));
}

// Calls `visit(name, isFolder)` until it answers false. Links come last. While the disk that one leads to is
// silent, it counts as a folder.
template <class Visitor>
void ForEachEntry(const std::string& path, Visitor visit) {
    // For a folder that can't be opened this is null: the loop is not entered, closedir isn't
    // called and there are no links to ask about.
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(path.c_str()), closedir);
    std::vector<std::string> links;
    while (const dirent* entry = folder ? readdir(folder.get()) : nullptr) {
        // Points into the entry, which the next readdir may overwrite; a visitor has to copy the
        // name if it keeps it.
        const std::string_view name = entry->d_name;
        if (name == "." || name == "..")
            continue;
        const unsigned char type = TypeOf(dirfd(folder.get()), *entry);
        // Put off, so that the targets are asked about together, and not at all when the visitor
        // stops at an earlier entry.
        if (type == DT_LNK)
            links.push_back(Joined(path, name));
        else if (!visit(name, type == DT_DIR))
            return;
    }
    const auto leadToFolders = AskAboutEach(links, {kGlance, [] { return true; }}, Inside,
                                            [](const std::string& link) { return IsFolder(link); });
    for (size_t i = 0; i < links.size(); i++)
        if (!visit(std::string_view(links[i]).substr(links[i].rfind('/') + 1),
                   leadToFolders[i].value_or(true)))
            return;
}

// Errs towards yes. The visitor stops the listing at the first folder, or at entry 10,001 if the
// 10,000 before it were no folders.
bool MayHaveSubFolder(const std::string& path) {
    bool may = WouldMount(path);
    if (may)
        return true;
    int seen = 0;
    ForEachEntry(path, [&](std::string_view, bool isFolder) {
        may = isFolder || ++seen > kMostEntriesLookedThrough;
        return !may;
    });
    return may;
}

// Each thread makes its own at its first use, since sorting also happens in errands and a collator
// is not made for sharing. The locale is read only then.
const QCollator& Collator() {
    static thread_local const QCollator collator = [] {
        const QLocale user;
        // The C locale would sort by character codes, with all capitals before the small letters.
        QCollator made(user.language() == QLocale::C ? QLocale(QLocale::English) : user);
        // Puts "file9" before "file10".
        made.setNumericMode(true);
        return made;
    }();
    return collator;
}

} // namespace

// The bytes are copied with their end mark, so the caller keeps its list. Null gives the desktop.
ShellItem::ShellItem(const ITEMIDLIST* list) {
    if (list)
        ids_.assign(reinterpret_cast<const char*>(list), ILGetSize(list));
}

std::optional<ShellItem> ShellItem::FromPath(std::u16string_view path, std::optional<Kind> known) {
    // The limit also keeps an id's size within its 16 bits: in UTF-8, 4,095 units take at most
    // 12,285 bytes.
    if (!path.starts_with(u'/') || path.size() >= PATH_MAX)
        return std::nullopt;
    const std::string whole = Tidied(ToHostPath(path)), home = HomePath();
    // Both get a separator at the end, or "/home/anna" would seem to lie in "/home/ann".
    const bool isAtHome = Joined(whole, "").starts_with(Joined(home, ""));
    const std::string top = isAtHome ? home : "/";
    ShellItem item = ShellItem().With(isAtHome ? Kind::kHome : Kind::kFileSystem, top);
    // With the home "/home/ann", the path "/home/ann/docs/a.txt" leaves "docs/a.txt". The item
    // then has three ids: the whole home path, "docs" and "a.txt". For the home folder itself
    // nothing is left.
    const std::filesystem::path rest = std::filesystem::path(whole.substr(top.size())).relative_path();
    // The disk is asked only if the caller doesn't know the kind, and only about the last name;
    // those before it have to be folders.
    if (!known && !rest.empty())
        known = RunErrand(Inside(whole), {kGlance}, KindAt, whole);
    for (auto name = rest.begin(); name != rest.end(); ++name)
        item = item.With(std::next(name) == rest.end() ? known.value_or(Kind::kFolder) : Kind::kFolder,
                         name->native());
    return item;
}

std::optional<ShellItem> ShellItem::Parse(std::u16string_view path) {
    auto item = FromPath(path);
    // Attributes() answers 0 for what is gone. On a silent disk it answers the flag, so the item
    // is accepted there.
    return item && item->Attributes(SFGAO_FILESYSTEM) ? item : std::nullopt;
}

// The text must leave room for the head in a 16-bit size. The new id goes before the end mark, and
// this item stays unchanged.
ShellItem ShellItem::With(Kind kind, std::string_view text) const {
    const auto size = static_cast<uint16_t>(kHeadBytes + text.size());
    std::string id(reinterpret_cast<const char*>(&size), sizeof size);
    id += static_cast<char>(kind);
    id += text;
    ShellItem longer = *this;
    longer.ids_.insert(ids_.size() - kSizeBytes, id);
    return longer;
}

// Below the desktop the new id is the first of its list and needs the whole path; elsewhere the
// name is enough.
ShellItem ShellItem::WithEntry(Kind kind, std::string_view name) const {
    return GetKind() == Kind::kDesktop ? With(kind, Joined(HostPath(), name)) : With(kind, name);
}

Kind ShellItem::GetKind() const {
    return LastIdOf(List()).kind;
}

std::string_view ShellItem::LastText() const {
    const std::string_view text = LastIdOf(List()).text;
    // Without a separator rfind gives npos, and adding 1 makes that 0: the whole text. For the
    // root's "/" the result is empty.
    return text.substr(text.rfind('/') + 1);
}

// The desktop's last id has size 0, so nothing is erased and the desktop is its own parent.
ShellItem ShellItem::Parent() const {
    const size_t size = LastIdOf(List()).size;
    ShellItem parent = *this;
    parent.ids_.erase(ids_.size() - kSizeBytes - size, size);
    return parent;
}

ShellItem ShellItem::Child(std::u16string_view name) const {
    const std::string text = ToHostPath(name), path = Joined(HostPath(), text);
    const auto kind = RunErrand(Inside(path), {kGlance}, KindAt, path);
    return WithEntry(kind.value_or(Kind::kFolder), text);
}

// Joins the texts from the first id on. The trash's own text is empty, so for something in it the
// whole path in its id comes out unchanged. Unlike Path(), this also answers for trashed items.
std::string ShellItem::HostPath() const {
    if (GetKind() == Kind::kDesktop)
        return UserFolder(CSIDL_DESKTOP);
    std::string path;
    for (const char* id = ids_.data(); IdAt(id).size; id += IdAt(id).size)
        path = Joined(std::move(path), IdAt(id).text);
    return path;
}

std::u16string ShellItem::Path() const {
    return IsTrashed() ? std::u16string() : FromHostPath(HostPath());
}

std::u16string ShellItem::Name() const {
    switch (GetKind()) {
    case Kind::kDesktop:
        return TextOf(ShellText::kDesktop);
    case Kind::kHome:
        return TextOf(ShellText::kHome);
    case Kind::kFileSystem:
        return TextOf(ShellText::kFileSystem);
    case Kind::kTrash:
        return TextOf(ShellText::kTrash);
    // The documents come here too and show the name of their folder.
    default:
        return FromHostPath(LastText());
    }
}

int ShellItem::Icon(bool open) const {
    return Icon(open, Attributes(SFGAO_LINK));
}

// The first match wins: a link to a file looks like a file, and a link to a folder looks the same
// whether open or not.
int ShellItem::Icon(bool open, bool isLink) const {
    const Kind kind = GetKind();
    return static_cast<int>(kind == Kind::kTrash                                ? TreeIcon::kTrash
                            : kind == Kind::kFile || kind == Kind::kTrashedFile ? TreeIcon::kFile
                            : isLink                                            ? TreeIcon::kFolderLink
                            : open                                              ? TreeIcon::kOpenFolder
                                                                                : TreeIcon::kFolder);
}

DWORD ShellItem::Attributes(DWORD mask) const {
    const Kind kind = GetKind();
    if (kind == Kind::kDesktop || kind == Kind::kTrash)
        return FindAttributes(mask); // which has no need to look
    const auto found = RunErrand(Inside(HostPath()), {kGlance}, &ShellItem::FindAttributes, *this, mask);
    // The disk is silent. Neither SFGAO_LINK nor any flag for changes is claimed, so nothing is
    // offered that was not found out.
    return found.value_or(
        mask & (SFGAO_FILESYSTEM |
                (kind == Kind::kFile ? 0 : SFGAO_FOLDER | SFGAO_FILESYSANCESTOR | SFGAO_HASSUBFOLDER)));
}

DWORD ShellItem::FindAttributes(DWORD mask) const {
    const Kind kind = GetKind();
    if (kind == Kind::kDesktop || kind == Kind::kTrash) // whether the trash is empty shows when it is opened
        return mask & (SFGAO_FOLDER | SFGAO_HASSUBFOLDER | SFGAO_FILESYSANCESTOR);
    const std::string path = HostPath();
    struct stat status;
    // Doesn't follow links, so a dangling link still counts as there.
    if (lstat(path.c_str(), &status) != 0)
        return 0;
    if (IsTrashed())
        return mask & (SFGAO_FILESYSTEM | (kind == Kind::kTrashedFolder ? SFGAO_FOLDER : 0));
    const bool isLink = S_ISLNK(status.st_mode);
    DWORD attributes = SFGAO_FILESYSTEM | (isLink ? SFGAO_LINK : 0);
    if (isLink ? IsFolder(path) : S_ISDIR(status.st_mode)) {
        attributes |= SFGAO_FOLDER | SFGAO_FILESYSANCESTOR;
        // Only on request, as this may read the whole folder.
        if (mask & SFGAO_HASSUBFOLDER && MayHaveSubFolder(path))
            attributes |= SFGAO_HASSUBFOLDER;
    }
    if (kind != Kind::kFileSystem)
        attributes |= SFGAO_CANCOPY;
    constexpr DWORD kChanges = SFGAO_CANMOVE | SFGAO_CANRENAME | SFGAO_CANDELETE;
    // Changing a name needs write permission in the folder that holds it, not on the item. The
    // places of the desktop and mount points are excluded, as are the home folder and those above
    // it: "/home/ann/" starts with "/home/", so "/home" can't be moved.
    if (mask & kChanges && kind >= Kind::kFolder && !IsMountedOn(path) &&
        !Joined(HomePath(), "").starts_with(Joined(path, "")) &&
        eaccess(std::filesystem::path(path).parent_path().c_str(), W_OK) == 0)
        attributes |= kChanges;
    return attributes & mask;
}

// Holds its own copies, so that ChildrenIn() needs nothing else when it runs as an errand.
struct ShellItem::Source {
    ShellItem parent;
    std::string folder;
    DWORD listed;
};

// The folders that are shown together may lie on several disks.
std::vector<ShellItem> ShellItem::Children(DWORD listed) const {
    std::vector<ShellItem> children;
    if (GetKind() == Kind::kDesktop && listed & SHCONTF_FOLDERS) {
        children = {With(Kind::kHome, HomePath()), With(Kind::kDocuments, UserFolder(CSIDL_PERSONAL)),
                    With(Kind::kFileSystem, "/"), Trash()};
        // Drops places that aren't there. A documents folder set to the home folder has an empty
        // path, gets no attributes and goes here.
        std::erase_if(children, [&](const ShellItem& place) { return !place.IsListed(listed); });
    }
    // The places keep the order above; only what follows them is sorted.
    const auto places = std::ssize(children);
    std::vector<Source> sources;
    if (GetKind() == Kind::kTrash)
        for (const std::filesystem::path& folder : FoldersOfTrash())
            sources.push_back({*this, folder, listed});
    else if (GetKind() == Kind::kDesktop)
        sources.push_back({*this, HostPath(), listed});
    else if (!IsTrashed())
        children = ChildrenIn({*this, HostPath(), listed});
    for (const auto& part : AskAboutEach(
             sources, {kShortPatience, [] { return true; }},
             [](const Source& source) { return Inside(source.folder); },
             [](const Source& source) { return ChildrenIn(source); }))
        if (part)
            children.insert(children.end(), part->begin(), part->end());
    std::sort(children.begin() + places, children.end(),
              [](const ShellItem& a, const ShellItem& b) { return a.StandsBefore(b); });
    return children;
}

std::vector<ShellItem> ShellItem::ChildrenIn(const Source& source) {
    const ShellItem& parent = source.parent;
    const bool isTrash = parent.GetKind() == Kind::kTrash;
    std::vector<ShellItem> children;
    ForEachEntry(source.folder, [&](std::string_view name, bool isFolder) {
        // Things in the trash come from several folders, so each id carries its whole path.
        if (IsWanted(name, isFolder, source.listed))
            children.push_back(isTrash ? parent.With(isFolder ? Kind::kTrashedFolder : Kind::kTrashedFile,
                                                     Joined(source.folder, name))
                                       : parent.WithEntry(isFolder ? Kind::kFolder : Kind::kFile, name));
        return true;
    });
    return children;
}

bool ShellItem::IsListed(DWORD listed) const {
    const DWORD attributes = Attributes(SFGAO_FOLDER | SFGAO_FILESYSTEM);
    // Places are listed whatever their names, even if one begins with a dot.
    if (GetKind() < Kind::kFolder)
        return attributes & SFGAO_FOLDER;
    return attributes && IsWanted(LastText(), attributes & SFGAO_FOLDER, listed);
}

// Listing needs read permission and reaching the entries needs execute permission. The desktop and
// the trash open regardless, since they are put together from several sources.
bool ShellItem::CanBeOpened() const {
    const Kind kind = GetKind();
    return kind == Kind::kDesktop || kind == Kind::kTrash || IsTrashed() ||
           eaccess(HostPath().c_str(), R_OK | X_OK) == 0;
}

bool ShellItem::IsDrive() const {
    // A disk that doesn't answer counts as a drive.
    return RunErrand(Inside(HostPath()), {kGlance}, IsMountedOn, HostPath()).value_or(true);
}

std::optional<ShellItem> ShellItem::Rename(HWND owner, std::u16string_view name) const {
    const std::filesystem::path from = HostPath();
    const auto rename = [](const std::filesystem::path& from, const std::filesystem::path& to) {
        // errno belongs to the thread that made the call, so it is handed back as the result.
        return RenameToNewName(from, to) ? 0 : errno;
    };
    // Checked in this order: places and trashed things can't be renamed, then a name with a
    // separator is refused, as it would move the item to another folder. Only then is the disk
    // touched; no answer becomes ETIMEDOUT.
    const int error =
        GetKind() < Kind::kFolder || IsTrashed() ? EPERM
        : !PathIsFileSpecW(std::u16string(name).c_str())
            ? EINVAL
            : RunErrand(Path(), {}, rename, from, from.parent_path() / ToHostPath(name)).value_or(ETIMEDOUT);
    // Built anew from the parent, with the kind looked up under the new name.
    if (!error)
        return Parent().Child(name);
    ShowShellError(owner, ShellText::kNotRenamed, from, error);
    return std::nullopt;
}

bool ShellItem::StandsBefore(const ShellItem& sibling) const {
    if (GetKind() != sibling.GetKind())
        return GetKind() < sibling.GetKind();
    const std::string_view own = LastText(), other = sibling.LastText();
    const int order = Collator().compare(QString::fromUtf8(own), QString::fromUtf8(other));
    // Names that the language sorts as equal are told apart by their bytes, which keeps the order
    // the same at every listing.
    return order ? order < 0 : own < other;
}

bool LookAtItem(HWND owner, const ShellItem& item, std::function<void()> look, bool* isCancelled) {
    return FileProgress::Look(owner, item.Path(), std::move(look), isCancelled);
}
