#include "foldertree/shell_tree_model.h"

#include "platform/kernel/folders.h"
#include "platform/kernel/mounts.h"
#include "platform/system/text.h"
#include "platform/windows/windows.h"

#include <algorithm>

namespace foldertree {

namespace {

using Kind = ShellItem::Kind;

// The host allows a user only so many watches. Folders that are neither opened nor selected need one just for
// their button, and do without beyond this number.
constexpr size_t kMostWatchesForButtons = 1024;

constexpr UINT kLookFields = TVIF_TEXT | TVIF_IMAGE | TVIF_SELECTEDIMAGE;

ViewFlags FlagOfDrive(UINT type) {
    return type == DRIVE_REMOTE      ? kTreeNoNetwork
           : type == DRIVE_CDROM     ? kTreeNoDiscs
           : type == DRIVE_REMOVABLE ? kTreeNoRemovable
                                     : 0;
}

} // namespace

std::u16string FolderOf(std::u16string_view path) {
    const size_t end = path.rfind(u'/');
    return std::u16string(end == path.npos || path == u"/" ? u"" : path.substr(0, std::max<size_t>(end, 1)));
}

std::u16string_view NameOf(std::u16string_view path) {
    return path.substr(path.rfind(u'/') + 1);
}

std::optional<std::u16string_view> PathBelow(std::u16string_view folder, std::u16string_view path) {
    if (folder.empty() || !path.starts_with(folder))
        return std::nullopt;
    const std::u16string_view rest = path.substr(folder.size());
    if (rest.empty() || folder.ends_with(u'/'))
        return rest;
    return rest.starts_with(u'/') ? std::optional(rest.substr(1)) : std::nullopt;
}

// ---- Records

const ShellTreeModel::Record* ShellTreeModel::Find(HTREEITEM item) const {
    const auto found = records_.find(item);
    return found == records_.end() ? nullptr : &found->second;
}

std::u16string ShellTreeModel::PathOf(HTREEITEM item) const {
    return Find(item) ? Find(item)->path : std::u16string();
}

std::vector<HTREEITEM> ShellTreeModel::ItemsShowing(const std::u16string& path) const {
    std::vector<HTREEITEM> items;
    for (auto [at, end] = itemsOfPath_.equal_range(path); at != end && !path.empty(); ++at)
        items.push_back(at->second);
    std::ranges::sort(items);
    return items;
}

std::vector<HTREEITEM> ShellTreeModel::ItemsShowing(const ShellItem& shown) const {
    const std::u16string path = shown.Path();
    std::vector<HTREEITEM> items = ItemsShowing(path);
    for (auto [at, end] = itemsOfPath_.equal_range(u""); at != end; ++at)
        if (Find(at->second)->item == shown)
            items.push_back(at->second);
    return items;
}

ShellTreeModel::Record& ShellTreeModel::Remember(HTREEITEM item, ShellItem shown) {
    Erase(item);
    Record& record = records_[item];
    record.path = shown.Path();
    record.item = std::move(shown);
    itemsOfPath_.emplace(record.path, item);
    if (DeservesWatch(record))
        Watch(record);
    return record;
}

void ShellTreeModel::Erase(HTREEITEM item) {
    const Record* record = Find(item);
    if (!record)
        return;
    if (record->isWatched) {
        SHChangeNotifyWatch(registration_, record->path.c_str(), FALSE);
        watched_--;
    }
    const auto [first, end] = itemsOfPath_.equal_range(record->path);
    itemsOfPath_.erase(std::find_if(first, end, [&](const auto& entry) { return entry.second == item; }));
    records_.erase(item);
}

void ShellTreeModel::Forget(HTREEITEM item) {
    const HTREEITEM parent = view_.Parent(item);
    if (view_.Related(parent, TVGN_CHILD) == item && !view_.Related(item, TVGN_NEXT))
        view_.SetButton(parent, false);
    Erase(item);
}

void ShellTreeModel::Clear() {
    SetWatching(false);
    records_.clear();
    itemsOfPath_.clear();
}

// ---- Filters

ViewFlags ShellTreeModel::HiddenFlagOfShell() {
    SHELLFLAGSTATE settings = {};
    SHGetSettings(&settings, SSF_SHOWALLOBJECTS);
    return settings.fShowAllObjects ? 0 : kTreeNoHidden;
}

ViewFlags ShellTreeModel::SetFlags(ViewFlags flags) {
    return std::exchange(flags_, followsShell_ && isWatching_ ? (flags & ~kTreeNoHidden) | HiddenFlagOfShell()
                                                              : flags);
}

DWORD ShellTreeModel::Listed(bool withHidden) const {
    return SHCONTF_FOLDERS | (flags_ & kTreeFoldersOnly ? 0 : SHCONTF_NONFOLDERS) |
           (flags_ & kTreeNoHidden && !withHidden ? 0 : SHCONTF_INCLUDEHIDDEN);
}

// The desktop has no items for the network, the control panel and the internet.
bool ShellTreeModel::IsFilteredOut(const ShellItem& shown) const {
    if (shown.GetKind() == Kind::kTrash)
        return flags_ & (kTreeNoRecycleBin | kTreeFileSystemOnly);
    return flags_ & (kTreeNoNetwork | kTreeNoDiscs | kTreeNoRemovable) && shown.IsDrive() &&
           flags_ & FlagOfDrive(GetDriveTypeW(shown.Path().c_str()));
}

bool ShellTreeModel::MayHaveChildren(const ShellItem& shown) const {
    return shown.Attributes(flags_ & kTreeFoldersOnly ? SFGAO_HASSUBFOLDER : SFGAO_FILESYSANCESTOR);
}

bool ShellTreeModel::IsStillInParent(HTREEITEM item) const {
    const Record* record = Find(item);
    return record && record->item.IsListed(Listed(record->isSought));
}

// ---- Watching

void ShellTreeModel::SetWatching(bool on) {
    isWatching_ = on;
    if (on == (registration_ != 0))
        return;
    if (on)
        registration_ = SHChangeNotifyRegister(view_.Window(), SHCNE_ALLEVENTS, kShellChangeMessage);
    else
        SHChangeNotifyDeregister(std::exchange(registration_, 0));
    watched_ = 0;
    for (auto& [item, record] : records_) {
        record.isWatched = false;
        if (record.isLoaded || DeservesWatch(record))
            Watch(record);
    }
    Watch(view_.Selected());
}

// For its button: a folder far away always has one.
bool ShellTreeModel::DeservesWatch(const Record& record) const {
    return watched_ < kMostWatchesForButtons && AnswersAt(ToHostPath(record.path)) == DiskAnswers::kAtOnce;
}

void ShellTreeModel::Watch(HTREEITEM item) {
    if (const auto found = records_.find(item); found != records_.end())
        Watch(found->second);
}

// Always before a folder is read, so that nothing can happen in between.
void ShellTreeModel::Watch(Record& record) {
    if (!registration_ || record.isWatched || record.path.empty())
        return;
    record.isWatched = SHChangeNotifyWatch(registration_, record.path.c_str(), TRUE);
    watched_ += record.isWatched;
}

// ---- Filling

void ShellTreeModel::Describe(HTREEITEM item, UINT mask) {
    const ShellItem& shown = Find(item)->item;
    std::u16string name = shown.Name();
    TVITEMW fields = TreeViewWindow::Fields(item, mask);
    fields.pszText = name.data();
    fields.iImage = shown.Icon(false);
    fields.iSelectedImage = shown.Icon(true);
    fields.cChildren = mask & TVIF_CHILDREN && MayHaveChildren(shown);
    fields.lParam = reinterpret_cast<LPARAM>(shown.List());
    view_.Send(TVM_SETITEMW, 0, &fields);
}

HTREEITEM ShellTreeModel::Insert(HTREEITEM parent, HTREEITEM after, ShellItem shown) {
    const TVINSERTSTRUCTW request = {parent, after, {}};
    const auto item = HTREEITEM(view_.Send(TVM_INSERTITEMW, 0, &request));
    if (item) {
        Remember(item, std::move(shown));
        Describe(item, kLookFields | TVIF_PARAM | TVIF_CHILDREN);
    }
    return item;
}

void ShellTreeModel::SetRoot(HTREEITEM item, ShellItem shown) {
    SHFILEINFOW info;
    view_.Send(TVM_SETIMAGELIST, TVSIL_NORMAL,
               SHGetFileInfoW(ShellItem().List(), 0, &info, sizeof info,
                              SHGFI_PIDL | SHGFI_SYSICONINDEX | SHGFI_SMALLICON));
    for (HTREEITEM child : view_.Children(item))
        view_.Delete(child);
    TVITEMW probe = TreeViewWindow::Fields(item, 0);
    if (item != TVI_ROOT && !view_.Send(TVM_GETITEMW, 0, &probe))
        return;
    Remember(item, std::move(shown)).isSought = true;
    Describe(item, kLookFields | TVIF_PARAM);
    FillChildren(item);
}

void ShellTreeModel::Reload(HTREEITEM item) {
    if (const Record* record = Find(item))
        SetRoot(item, record->item);
}

void ShellTreeModel::LoadChildren(HTREEITEM item) {
    if (const Record* record = Find(item); record && !record->isLoaded)
        FillChildren(item);
}

HTREEITEM ShellTreeModel::ChildShowing(HTREEITEM parent, const ShellItem& shown) const {
    for (HTREEITEM item : ItemsShowing(shown))
        if (view_.Parent(item) == parent)
            return item;
    return nullptr;
}

// Without an answer from its disk the item stays closed, and is asked again the next time.
void ShellTreeModel::FillChildren(HTREEITEM item) {
    records_.at(item).isLoaded = true;
    Watch(item);
    const auto children = std::make_shared<std::vector<ShellItem>>();
    const auto read = [children, folder = Find(item)->item, listed = Listed()] {
        *children = folder.Children(listed);
    };
    const HWND surface = GetParent(GetParent(view_.Window()));
    const bool isRead = LookAtItem(surface, Find(item)->item, read);
    if (!Find(item)) // messages were handled
        return;
    records_.at(item).isLoaded = isRead;
    if (!isRead)
        return;
    Watch(item); // which may have had to wait for the disk
    const bool hadChildren = view_.Related(item, TVGN_CHILD);
    HTREEITEM last = TVI_FIRST;
    for (ShellItem& shown : *children) {
        if (const HTREEITEM there = hadChildren ? ChildShowing(item, shown) : nullptr)
            last = there;
        else if (!IsFilteredOut(shown))
            last = Insert(item, last, std::move(shown));
    }
    UpdateButton(item);
}

void ShellTreeModel::UpdateButton(HTREEITEM item) {
    if (const Record* record = Find(item))
        view_.SetButton(item, record->isLoaded ? view_.Related(item, TVGN_CHILD) != nullptr
                                               : MayHaveChildren(record->item));
}

void ShellTreeModel::Refresh(HTREEITEM item) {
    if (!Find(item))
        return;
    if (!IsStillInParent(item))
        return view_.Delete(item);
    Describe(item, kLookFields);
    if (!Find(item)->isLoaded)
        return UpdateButton(item);
    if (AnswersAt(ToHostPath(PathOf(item))) == DiskAnswers::kNotNow) // nobody is waiting to see it
        return;
    FillChildren(item); // first, so that the item stays open when all its children are replaced
    for (HTREEITEM child : view_.Children(item))
        if (Find(child) && !IsStillInParent(child))
            view_.Delete(child);
}

HTREEITEM ShellTreeModel::AddChild(HTREEITEM parent, std::u16string_view name, bool isSought) {
    const Record* record = Find(parent);
    if (!record || !record->isLoaded) {
        UpdateButton(parent);
        return nullptr;
    }
    const ShellItem shown = record->item.Child(name);
    if (!shown.IsListed(Listed(isSought)) || IsFilteredOut(shown))
        return nullptr;
    if (const HTREEITEM there = ChildShowing(parent, shown))
        return there;
    const std::vector<HTREEITEM> siblings = view_.Children(parent);
    const auto next = std::ranges::partition_point(siblings, [&](HTREEITEM sibling) {
        return !Find(sibling) || Find(sibling)->item.StandsBefore(shown);
    });
    const HTREEITEM item = Insert(parent, next == siblings.begin() ? TVI_FIRST : *std::prev(next), shown);
    if (item)
        records_.at(item).isSought = isSought;
    UpdateButton(parent);
    return item;
}

// ---- Searching

// -1 when it is not there.
int ShellTreeModel::DepthBelow(HTREEITEM start, HTREEITEM item) const {
    int depth = 0;
    for (; item && item != start; item = view_.Parent(item))
        depth++;
    return item ? depth : -1;
}

// Of the items that show the path the one nearest to the start. When there is none yet, the way leads down
// from the start or that child of it which is closest to the path: the documents before the home folder, and
// that before the file system.
HTREEITEM ShellTreeModel::FindItem(HTREEITEM start, std::u16string_view text) {
    if (AnswersAt(ToHostPath(text), true) == DiskAnswers::kNotNow)
        return nullptr;
    const auto wanted = ShellItem::Parse(text);
    if (!wanted || !Find(start))
        return nullptr;
    const std::u16string path = wanted->Path();
    std::vector<HTREEITEM> shown = ItemsShowing(path);
    std::erase_if(shown, [&](HTREEITEM item) { return DepthBelow(start, item) < 0; });
    if (!shown.empty())
        return std::ranges::min(shown, {}, [&](HTREEITEM item) { return DepthBelow(start, item); });

    LoadChildren(start);
    std::vector<HTREEITEM> ways = view_.Children(start);
    ways.push_back(start);
    std::erase_if(ways, [&](HTREEITEM item) { return !PathBelow(PathOf(item), path); });
    if (ways.empty())
        return nullptr;
    HTREEITEM at = std::ranges::max(ways, {}, [&](HTREEITEM item) { return PathOf(item).size(); });
    while (at && PathOf(at) != path) {
        const std::u16string_view rest = *PathBelow(PathOf(at), path);
        LoadChildren(at);
        at = AddChild(at, rest.substr(0, rest.find(u'/')), true);
    }
    return at;
}

bool ShellTreeModel::SelectPath(HTREEITEM start, std::u16string_view path) {
    if (!Find(start))
        return false;
    const HTREEITEM found = FindItem(start, path);
    view_.Select(found ? found : start);
    view_.EnsureVisible(found ? found : start);
    return found;
}

} // namespace foldertree
