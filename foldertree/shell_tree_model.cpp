/*
 * Ties the items of a native tree view to shell items. A record per bound item holds what it
 * shows, whether its children have been read and whether its folder is watched, and an index by
 * path leads back from a path to its items. SetRoot binds an item and fills it through
 * FillChildren and ShowChildren; later Refresh has LookForNews compare copies of the records with
 * the disk, and Show applies the result. Remember and Erase keep records, index and watch count in
 * step. Waiting for a disk may let messages through, so records are looked up again afterwards.
 */
#include "foldertree/shell_tree_model.h"

#include "platform/kernel/folders.h"
#include "platform/system/text.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <unordered_set>

namespace foldertree {

namespace {

using Kind = ShellItem::Kind;

// The host allows a user only so many watches. Folders that are neither opened nor selected need one just for
// their button, and do without beyond this number.
constexpr size_t kMostWatchesForButtons = 1024;

// What a refresh may set again. The button is left out because for a loaded item it depends on the
// children in the view, not on attributes.
constexpr UINT kLookFields = TVIF_TEXT | TVIF_IMAGE | TVIF_SELECTEDIMAGE;

// Other drive types give 0, which matches no flag, so IsFilteredOut lets them through.
ViewFlags FlagOfDrive(UINT type) {
    return type == DRIVE_REMOTE      ? kTreeNoNetwork
           : type == DRIVE_CDROM     ? kTreeNoDiscs
           : type == DRIVE_REMOVABLE ? kTreeNoRemovable
                                     : 0;
}

} // namespace

std::u16string FolderOf(std::u16string_view path) {
    const size_t end = path.rfind(u'/');
    // "/home/ada" gives "/home". For "/home" the slash is at 0, and the minimum of 1 keeps it,
    // giving "/". The root itself and a name without a slash have no folder and give an empty
    // string.
    return std::u16string(end == path.npos || path == u"/" ? u"" : path.substr(0, std::max<size_t>(end, 1)));
}

std::u16string_view NameOf(std::u16string_view path) {
    // Without a slash npos + 1 wraps to 0 and the whole text is the name. The result points into
    // the caller's text.
    return path.substr(path.rfind(u'/') + 1);
}

// The answer is a view into path, not into folder. An empty view means that both are the same; no
// value means that path lies elsewhere.
std::optional<std::u16string_view> PathBelow(std::u16string_view folder, std::u16string_view path) {
    if (folder.empty() || !path.starts_with(folder))
        return std::nullopt;
    const std::u16string_view rest = path.substr(folder.size());
    // A folder that ends in a slash, such as "/", has consumed the separator already: "/" and
    // "/home" give "home".
    if (rest.empty() || folder.ends_with(u'/'))
        return rest;
    // The slash keeps mere namesakes apart: below "/home/ada", "/home/ada/Pictures" gives
    // "Pictures", but "/home/adam" leaves "m" and is refused.
    return rest.starts_with(u'/') ? std::optional(rest.substr(1)) : std::nullopt;
}

// ---- Records

const ShellTreeModel::Record* ShellTreeModel::Find(HTREEITEM item) const {
    const auto found = records_.find(item);
    return found == records_.end() ? nullptr : &found->second;
}

// Empty both for an item without a record and for one whose shell item has no path.
std::u16string ShellTreeModel::PathOf(HTREEITEM item) const {
    return Find(item) ? Find(item)->path : std::u16string();
}

std::vector<HTREEITEM> ShellTreeModel::ItemsShowing(const std::u16string& path) const {
    std::vector<HTREEITEM> items;
    // Items without a path all share the empty key and have nothing else in common, so an empty
    // path finds none of them.
    for (auto [at, end] = itemsOfPath_.equal_range(path); at != end && !path.empty(); ++at)
        items.push_back(at->second);
    // Makes the result independent of the order in which the index holds equal keys.
    std::ranges::sort(items);
    return items;
}

std::vector<HTREEITEM> ShellTreeModel::ItemsShowing(const ShellItem& shown) const {
    const std::u16string path = shown.Path();
    std::vector<HTREEITEM> items = ItemsShowing(path);
    // What has no path can be told apart only by comparing the shell items. Find is used unchecked
    // because an index entry implies a record.
    for (auto [at, end] = itemsOfPath_.equal_range(u""); at != end; ++at)
        if (Find(at->second)->item == shown)
            items.push_back(at->second);
    return items;
}

ShellTreeModel::Record& ShellTreeModel::Remember(HTREEITEM item, ShellItem shown) {
    // An item that is bound again first loses its old index entry and watch, which could no longer
    // be found once the path is replaced.
    Erase(item);
    Record& record = records_[item];
    // Has to come before the move, which takes the contents of shown.
    record.path = shown.Path();
    record.item = std::move(shown);
    itemsOfPath_.emplace(record.path, item);
    return record;
}

void ShellTreeModel::Erase(HTREEITEM item) {
    const Record* record = Find(item);
    if (!record)
        return;
    // Keeps watched_ equal to the number of records marked as watched, on which the limit in
    // WatchForButtons rests.
    if (record->isWatched) {
        SHChangeNotifyWatch(registration_, record->path.c_str(), FALSE);
        watched_--;
    }
    const auto [first, end] = itemsOfPath_.equal_range(record->path);
    // The same path may stand for several items, so the entry is picked by its item. It is there
    // because Remember enters it under this same path, and the record must outlive this step since
    // it supplies the key.
    itemsOfPath_.erase(std::find_if(first, end, [&](const auto& entry) { return entry.second == item; }));
    records_.erase(item);
}

void ShellTreeModel::Forget(HTREEITEM item) {
    const HTREEITEM parent = view_.Parent(item);
    // The item must still be in the view here: if it is the first child and has no next one, it is
    // the last to go, and the parent's button goes with it.
    if (view_.Related(parent, TVGN_CHILD) == item && !view_.Related(item, TVGN_NEXT))
        view_.SetButton(parent, false);
    Erase(item);
}

void ShellTreeModel::Clear() {
    // Comes first because it ends the registration as a whole; after that the records can be
    // dropped without ending their watches singly.
    SetWatching(false);
    records_.clear();
    itemsOfPath_.clear();
}

// ---- Filters

ViewFlags ShellTreeModel::HiddenFlagOfShell() {
    SHELLFLAGSTATE settings = {};
    SHGetSettings(&settings, SSF_SHOWALLOBJECTS);
    // The shell's setting says what to show, the flag what to leave out, hence the reversal.
    return settings.fShowAllObjects ? 0 : kTreeNoHidden;
}

ViewFlags ShellTreeModel::SetFlags(ViewFlags flags) {
    // While the shell is followed, its choice replaces the caller's bit for hidden items: 0x003 is
    // stored as 0x001 when the shell shows everything. The old flags are returned, and nothing is
    // read again here.
    return std::exchange(flags_, followsShell_ && isWatching_ ? (flags & ~kTreeNoHidden) | HiddenFlagOfShell()
                                                              : flags);
}

// withHidden lifts the filter for items that were sought by name: with flags 0x003 the answer is
// SHCONTF_FOLDERS alone, and with withHidden also SHCONTF_INCLUDEHIDDEN.
DWORD ShellTreeModel::Listed(bool withHidden) const {
    return SHCONTF_FOLDERS | (flags_ & kTreeFoldersOnly ? 0 : SHCONTF_NONFOLDERS) |
           (flags_ & kTreeNoHidden && !withHidden ? 0 : SHCONTF_INCLUDEHIDDEN);
}

// The desktop has no items for the network, the control panel and the internet.
bool ShellTreeModel::IsFilteredOut(const ShellItem& shown) const {
    if (shown.GetKind() == Kind::kTrash)
        return flags_ & (kTreeNoRecycleBin | kTreeFileSystemOnly);
    // The drive type is asked for last, when a drive flag is set and the item is a drive at all.
    return flags_ & (kTreeNoNetwork | kTreeNoDiscs | kTreeNoRemovable) && shown.IsDrive() &&
           flags_ & FlagOfDrive(GetDriveTypeW(shown.Path().c_str()));
}

// What a tree shows of an item beside its name.
DWORD ShellTreeModel::LookMask() const {
    // With files in the tree a folder without subfolders can still have something to open, so a
    // different attribute is asked for.
    return SFGAO_LINK | (flags_ & kTreeFoldersOnly ? SFGAO_HASSUBFOLDER : SFGAO_FILESYSANCESTOR);
}

// When that takes long, as on a disk far away, each other folder counts as one with more in it.
std::vector<DWORD> ShellTreeModel::AttributesOf(const std::vector<ShellItem>& shown) const {
    // Each question carries its own item and mask, so the functions that ask need nothing from the
    // model.
    struct Asked {
        ShellItem item;
        DWORD mask;
    };
    std::vector<Asked> asked;
    for (const ShellItem& item : shown)
        asked.push_back({item, LookMask()});
    const auto answers = AskAboutEach(
        std::move(asked), {kGlance}, [](const Asked& each) { return each.item.Path() + u"/."; },
        [](const Asked& each) { return each.item.FindAttributes(each.mask); });
    std::vector<DWORD> attributes;
    // The result has one entry per item in the same order, as callers match them by position. The
    // link bit is left out of the substitute because nothing has confirmed it.
    for (size_t i = 0; i < shown.size(); i++)
        attributes.push_back(
            answers[i].value_or(shown[i].GetKind() == Kind::kFile ? 0 : LookMask() & ~SFGAO_LINK));
    return attributes;
}

bool ShellTreeModel::IsStillInParent(HTREEITEM item) const {
    const Record* record = Find(item);
    // A sought item counts as present even when it is hidden, otherwise the tree would drop what
    // the user asked for.
    return record && record->item.IsListed(Listed(record->isSought));
}

// ---- Watching

void ShellTreeModel::SetWatching(bool on) {
    // The wish is kept apart from the registration: if registering gives 0, the next call with
    // true tries again.
    isWatching_ = on;
    if (on == (registration_ != 0))
        return;
    if (on)
        registration_ = SHChangeNotifyRegister(view_.Window(), SHCNE_ALLEVENTS, kShellChangeMessage);
    else
        SHChangeNotifyDeregister(std::exchange(registration_, 0));
    watched_ = 0;
    std::vector<ShellItem> shown;
    // Both loops walk records_ in the same order and match answers by position, so nothing may be
    // added or removed between them.
    for (auto& [item, record] : records_) {
        record.isWatched = false;
        shown.push_back(record.item);
    }
    const std::vector<BOOL> areWatched = WatchForButtons(shown);
    size_t next = 0;
    for (auto& [item, record] : records_) {
        record.isWatched = areWatched[next++];
        // Loaded folders, and below the selected one, get their watch even if the limit for
        // buttons left them out.
        if (record.isLoaded)
            Watch(record);
    }
    Watch(view_.Selected());
}

// Always before anybody looks into them, so that nothing can happen in between. Answers which are watched.
std::vector<BOOL> ShellTreeModel::WatchForButtons(const std::vector<ShellItem>& shown) {
    std::vector<std::u16string> paths;
    // Beyond the limit an empty path holds the place, so that answers still line up with items.
    // With 1022 watched and four items, the first two get their paths and the last two an empty
    // one.
    for (const ShellItem& item : shown)
        paths.push_back(watched_ + paths.size() < kMostWatchesForButtons ? item.Path() : std::u16string());
    const std::vector<BOOL> areWatched = WatchFolders(registration_, paths);
    watched_ += static_cast<size_t>(std::ranges::count(areWatched, TRUE));
    return areWatched;
}

void ShellTreeModel::Watch(HTREEITEM item) {
    if (const auto found = records_.find(item); found != records_.end())
        Watch(found->second);
}

// Not bound by the limit for buttons. A failed attempt leaves isWatched false, so a later call
// tries again.
void ShellTreeModel::Watch(Record& record) {
    if (!registration_ || record.isWatched || record.path.empty())
        return;
    record.isWatched = SHChangeNotifyWatch(registration_, record.path.c_str(), TRUE);
    watched_ += record.isWatched;
}

// ---- Filling

void ShellTreeModel::Describe(HTREEITEM item, UINT mask, DWORD attributes) {
    // The item must have a record already.
    const ShellItem& shown = Find(item)->item;
    // The message wants a writable buffer; the view copies the text while handling it, so a local
    // one will do.
    std::u16string name = shown.Name();
    TVITEMW fields = TreeViewWindow::Fields(item, mask);
    fields.pszText = name.data();
    fields.iImage = shown.Icon(false, attributes & SFGAO_LINK);
    fields.iSelectedImage = shown.Icon(true, attributes & SFGAO_LINK);
    fields.cChildren = HasButton(attributes);
    // Points to the list of the record's own item, so it has to be set anew whenever Remember
    // replaces the record.
    fields.lParam = reinterpret_cast<LPARAM>(shown.List());
    view_.Send(TVM_SETITEMW, 0, &fields);
}

HTREEITEM ShellTreeModel::Insert(HTREEITEM parent, HTREEITEM after, const ShellItem& shown, DWORD attributes,
                                 bool isWatched) {
    // The item goes in blank, because Describe needs both its handle and its record.
    const TVINSERTSTRUCTW request = {parent, after, {}};
    const auto item = HTREEITEM(view_.Send(TVM_INSERTITEMW, 0, &request));
    if (item) {
        Remember(item, shown).isWatched = isWatched;
        Describe(item, kLookFields | TVIF_PARAM | TVIF_CHILDREN, attributes);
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
    // An empty mask asks for no field, just whether the handle is an item. TVI_ROOT is none, yet
    // may be bound, so it skips the test.
    TVITEMW probe = TreeViewWindow::Fields(item, 0);
    if (item != TVI_ROOT && !view_.Send(TVM_GETITEMW, 0, &probe))
        return;
    // Asked before the next line moves shown away.
    const DWORD attributes = AttributesOf({shown})[0];
    // Being bound on purpose, the item stays even if it is hidden.
    Remember(item, std::move(shown)).isSought = true;
    Describe(item, kLookFields | TVIF_PARAM, attributes);
    FillChildren(item);
}

void ShellTreeModel::Reload(HTREEITEM item) {
    // SetRoot takes the item by value, which matters here: it erases the very record that the item
    // comes from.
    if (const Record* record = Find(item))
        SetRoot(item, record->item);
}

// True means that the folder could not be read and nobody cancelled. Success, a cancelled wait, a
// missing record and an already loaded item all give false.
bool ShellTreeModel::LoadChildren(HTREEITEM item) {
    const Record* record = Find(item);
    return record && !record->isLoaded && FillChildren(item);
}

HTREEITEM ShellTreeModel::ChildShowing(HTREEITEM parent, const ShellItem& shown) const {
    // One folder can be shown in several places, so the parent decides which item is meant.
    for (HTREEITEM item : ItemsShowing(shown))
        if (view_.Parent(item) == parent)
            return item;
    return nullptr;
}

bool ShellTreeModel::LookAt(const ShellItem& shown, std::function<void()> look, bool* isCancelled) const {
    // The view's parent is the base window, and the parent of that is the window which holds the
    // tree.
    return LookAtItem(GetParent(GetParent(view_.Window())), shown, std::move(look), isCancelled);
}

// Without an answer from its disk the item stays closed, and is asked again the next time.
bool ShellTreeModel::FillChildren(HTREEITEM item) {
    // Set before the wait, so that messages handled meanwhile don't start a second reading through
    // LoadChildren.
    records_.at(item).isLoaded = true;
    // Before reading, so that a change made during the reading is reported.
    Watch(item);
    // Shared with the look, which also has its own copy of the folder, so it depends neither on
    // this call's variables nor on the record.
    const auto children = std::make_shared<std::vector<ShellItem>>();
    const auto look = [children, folder = Find(item)->item, listed = Listed()] {
        *children = folder.Children(listed);
    };
    bool isCancelled = false;
    const bool isRead = LookAt(Find(item)->item, look, &isCancelled);
    if (!Find(item)) // messages were handled
        return false;
    records_.at(item).isLoaded = isRead;
    if (!isRead)
        return !isCancelled;
    Watch(item); // which may have had to wait for the disk
    ShowChildren(item, *children);
    return false;
}

// Those that are there already stay.
void ShellTreeModel::ShowChildren(HTREEITEM item, const std::vector<ShellItem>& children) {
    std::vector<ShellItem> fresh;
    // Keeps the order of children, which the merging loop below relies on.
    std::ranges::copy_if(children, std::back_inserter(fresh), [&](const ShellItem& shown) {
        return !ChildShowing(item, shown) && !IsFilteredOut(shown);
    });
    const std::vector<BOOL> areWatched = WatchForButtons(fresh);
    const std::vector<DWORD> attributes = AttributesOf(fresh);
    HTREEITEM last = TVI_FIRST;
    size_t next = 0;
    // Walks all children while last marks the place. If A, B and C are listed and B is there, A
    // goes to the front, last moves on to B, and C goes in behind it. A filtered child matches
    // neither branch and leaves last alone.
    for (const ShellItem& shown : children) {
        if (next < fresh.size() && fresh[next] == shown) {
            last = Insert(item, last, shown, attributes[next], areWatched[next]);
            next++;
        } else if (const HTREEITEM there = ChildShowing(item, shown)) {
            last = there;
        }
    }
    UpdateButton(item);
}

void ShellTreeModel::UpdateButton(HTREEITEM item) {
    // Once loaded, the children in the view decide, so a folder whose contents are all filtered
    // out loses its button.
    if (const Record* record = Find(item))
        view_.SetButton(item, record->isLoaded ? view_.Related(item, TVGN_CHILD) != nullptr
                                               : HasButton(AttributesOf({record->item})[0]));
}

// If no answer comes in time, the item stays as it is.
void ShellTreeModel::Refresh(HTREEITEM item) {
    if (!Find(item))
        return;
    // The trash of one silent disk doesn't keep the others from being shown.
    if (const auto news = LookForNews(item).Wait({kShortPatience, [] { return true; }}))
        Show(item, *news);
}

Errand<ShellTreeModel::News> ShellTreeModel::LookForNews(HTREEITEM item) const {
    struct Shown {
        ShellItem item;
        DWORD listed;
    };
    // Everything the look needs is copied here, so it doesn't touch the model or the view. The
    // item must have a record.
    std::vector<Shown> children;
    const Record& record = *Find(item);
    for (HTREEITEM child : record.isLoaded ? view_.Children(item) : std::vector<HTREEITEM>())
        if (const Record* shown = Find(child))
            children.push_back({shown->item, Listed(shown->isSought)});
    const auto look = [](const Shown& own, const std::vector<Shown>& children, DWORD mask, DWORD listed,
                         bool isLoaded) {
        News news = {own.item, own.item.IsListed(own.listed), 0, {}, {}};
        if (!news.isListed)
            return news;
        news.attributes = own.item.FindAttributes(mask);
        if (isLoaded)
            news.children = own.item.Children(listed);
        const auto key = [](const ShellItem& item) {
            // The raw bytes of the list serve as the key. They are not copied, so news.children
            // must stay unchanged while found is in use.
            return std::string_view(reinterpret_cast<const char*>(item.List()), ILGetSize(item.List()));
        };
        std::unordered_set<std::string_view> found;
        for (const ShellItem& child : news.children)
            found.insert(key(child));
        for (const Shown& child : children)
            if (!found.contains(key(child.item)) && !child.item.IsListed(child.listed))
                news.gone.push_back(child.item);
        return news;
    };
    return Errand<News>(record.path + u"/.", look, Shown{record.item, Listed(record.isSought)},
                        std::move(children), LookMask(), Listed(), record.isLoaded);
}

void ShellTreeModel::Show(HTREEITEM item, const News& news) {
    // By the time news arrives the item may be gone or bound to something else; then the news is
    // not about it.
    if (!Find(item) || Find(item)->item != news.item)
        return;
    if (!news.isListed)
        return view_.Delete(item);
    Describe(item, kLookFields, news.attributes);
    if (!Find(item)->isLoaded)
        return view_.SetButton(item, HasButton(news.attributes));
    Watch(item);
    ShowChildren(item,
                 news.children); // first, so that the item stays open when all its children are replaced
    for (const ShellItem& gone : news.gone)
        if (const HTREEITEM child = ChildShowing(item, gone))
            view_.Delete(child);
}

HTREEITEM ShellTreeModel::AddChild(HTREEITEM parent, std::u16string_view name, bool isSought) {
    const Record* record = Find(parent);
    // An unread parent needs no child yet, as the next reading will bring it; its button may
    // change, though.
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
    // A search by halving, so the siblings must stand in the order of StandsBefore; one without a
    // record counts as standing before.
    const auto next = std::ranges::partition_point(siblings, [&](HTREEITEM sibling) {
        return !Find(sibling) || Find(sibling)->item.StandsBefore(shown);
    });
    const bool isWatched = WatchForButtons({shown})[0];
    // The view inserts behind an item: between A and C, next is C and B goes after A. With nothing
    // before it, it goes first.
    const HTREEITEM item = Insert(parent, next == siblings.begin() ? TVI_FIRST : *std::prev(next), shown,
                                  AttributesOf({shown})[0], isWatched);
    if (item)
        records_.at(item).isSought = isSought;
    UpdateButton(parent);
    return item;
}

// ---- Searching

// -1 when it is not there.
int ShellTreeModel::DepthBelow(HTREEITEM start, HTREEITEM item) const {
    // 0 for the start itself, 2 for a grandchild. Running out of parents means that the item lies
    // outside.
    int depth = 0;
    for (; item && item != start; item = view_.Parent(item))
        depth++;
    return item ? depth : -1;
}

// Of the items that show the path the one nearest to the start. When there is none yet, the way leads down
// from the start or that child of it which is closest to the path: the documents before the home folder, and
// that before the file system.
HTREEITEM ShellTreeModel::FindItem(HTREEITEM start, std::u16string_view text) {
    const auto place = ShellItem::FromPath(text, Kind::kFolder);
    const auto isThere = std::make_shared<bool>(false);
    const auto look = [isThere, place] { *isThere = place->FindAttributes(SFGAO_FILESYSTEM); };
    // The start is looked up a second time because the wait may have let messages through that
    // removed it.
    if (!place || !Find(start) || !LookAt(*place, look) || !*isThere || !Find(start))
        return nullptr;
    const std::u16string path = place->Path();
    std::vector<HTREEITEM> shown = ItemsShowing(path);
    std::erase_if(shown, [&](HTREEITEM item) { return DepthBelow(start, item) < 0; });
    if (!shown.empty())
        return std::ranges::min(shown, {}, [&](HTREEITEM item) { return DepthBelow(start, item); });

    LoadChildren(start);
    std::vector<HTREEITEM> ways = view_.Children(start);
    ways.push_back(start);
    // Drops also those without a path, as PathBelow has no value for an empty folder.
    std::erase_if(ways, [&](HTREEITEM item) { return !PathBelow(PathOf(item), path); });
    if (ways.empty())
        return nullptr;
    // The longest path is the closest: for "/home/ada/Pictures", "/home/ada" wins over "/".
    HTREEITEM at = std::ranges::max(ways, {}, [&](HTREEITEM item) { return PathOf(item).size(); });
    while (at && PathOf(at) != path) {
        // Has a value because each step stays on the way to path. The view points into path, so
        // the temporary from PathOf may go.
        const std::u16string_view rest = *PathBelow(PathOf(at), path);
        LoadChildren(at);
        // One name per round: "Pictures/2024" first leads to "Pictures". Being sought, hidden
        // folders are let in too; a null from AddChild ends the search.
        at = AddChild(at, rest.substr(0, rest.find(u'/')), true);
    }
    return at;
}

bool ShellTreeModel::SelectPath(HTREEITEM start, std::u16string_view path) {
    if (!Find(start))
        return false;
    // Folders read on the way stay loaded even when the search fails.
    const HTREEITEM found = FindItem(start, path);
    view_.Select(found ? found : start);
    view_.EnsureVisible(found ? found : start);
    return found;
}

} // namespace foldertree
