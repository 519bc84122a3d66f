// Each registration has an inotify instance of its own. Qt wakes us when it has something to read; the
// reading is done in a message, like all that reaches a window procedure.
#include "platform/shell/changes.h"

#include "platform/drawing/desktop.h"
#include "platform/errand.h"
#include "platform/kernel/file_private.h"
#include "platform/kernel/mounts.h"
#include "platform/shell/shell_item.h"
#include "platform/system/text.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/messages.h"

#include <QSocketNotifier>

#include <cstring>
#include <fcntl.h>
#include <map>
#include <set>
#include <sys/inotify.h>
#include <unistd.h>

namespace {

using Path = std::filesystem::path;

// IN_ONLYDIR makes the adding fail for whatever is not a folder, and IN_EXCL_UNLINK silences files
// that are unlinked but still open. The host sends IN_UNMOUNT, IN_IGNORED and IN_Q_OVERFLOW
// unasked.
constexpr uint32_t kWatched = IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE | IN_DELETE_SELF |
                              IN_MOVE_SELF | IN_ONLYDIR | IN_EXCL_UNLINK;
// The same value as a failed inotify_add_watch returns, so failure needs no translation. SetWatch
// keeps it out of pathsOfWatch_.
constexpr int kNoWatch = -1;
// The host hands out whole events only, so this must at least hold one with the longest name.
constexpr size_t kBytesReadAtOnce = 64 * 1024;

struct Change {
    LONG event;
    // Empty where the event has no such item; the window then gets a null list.
    std::optional<ShellItem> first, second;
};

// What the host says about one name.
struct HostEvent {
    int watch;
    uint32_t mask, cookie;
    std::string name;
};

// Without a look at it: its disk may have fallen silent.
std::optional<ShellItem> ItemOf(const Path& path, bool isFolder = true) {
    return ShellItem::FromPath(FromHostPath(path),
                               isFolder ? ShellItem::Kind::kFolder : ShellItem::Kind::kFile);
}

// A descriptor whose waking leads to one call of `ready` from the message queue.
class Wakening {
public:
    // A negative descriptor leaves the notifier without a socket: `ready` is then never called,
    // and Descriptor() still shows the failure.
    Wakening(int descriptor, QSocketNotifier::Type type, std::function<void()> ready)
        : file_(std::make_shared<FileObject>(descriptor)), notifier_(type) {
        if (descriptor < 0)
            return;
        notifier_.setSocket(descriptor);
        QObject::connect(&notifier_, &QSocketNotifier::activated, [this, ready] {
            // The descriptor stays readable until the queued call has read it, so an enabled
            // notifier would queue call after call. In return, `ready` has to lead to Resume(), or
            // this was the last waking.
            notifier_.setEnabled(false);
            QueueInput(ready);
        });
        Resume();
    }
    ~Wakening() { notifier_.setEnabled(false); }
    int Descriptor() const { return file_->descriptor; }
    const std::shared_ptr<FileObject>& File() const { return file_; }
    void Resume() { notifier_.setEnabled(true); }

private:
    const std::shared_ptr<FileObject> file_; // errands use it too
    QSocketNotifier notifier_;
};

// Keeps two maps in step: from each path to its watch, and from each watch back to its paths. Host
// events name only a watch and an entry in it, and are turned into one change for each path of
// that watch.
class Registration {
public:
    Registration(DWORD number, HWND window, LONG events, UINT message);
    bool Works() const { return changes_.Descriptor() >= 0; }
    // Those that can't be watched have 0.
    std::vector<BOOL> Watch(const std::vector<Path>& folders);
    bool Unwatch(const Path& folder);
    std::vector<Change> ReadChanges();
    std::vector<Change> FollowMounts();
    void Tell(const Change& change) const;

private:
    struct Folder {
        int watch = kNoWatch;
        // How often Watch accepted the path, less the calls of Unwatch. Above 0 the entry stays,
        // even while nothing can be watched there, so that AttachAgain can find it when a folder
        // comes back.
        int users = 0;
    };

    std::vector<HostEvent> ReadEvents();
    // A copy, because callers go on to AttachAgain, which changes pathsOfWatch_ while they still
    // walk through the set.
    std::set<Path> FoldersOf(int watch) const;
    std::vector<Path> Attach(const std::vector<Path>& paths);
    void SetWatch(const Path& path, Folder& folder, int watch);
    void AttachAgain(const Path& top, std::vector<Change>& changes);
    void FindLinksToFolders(const std::vector<HostEvent>& events);
    bool IsFolder(const HostEvent& event, const Path& path) const;
    void Translate(const HostEvent& event, std::vector<Change>& changes);
    void TranslateRename(const HostEvent& from, const HostEvent& to, std::vector<Change>& changes);

    const HWND window_;
    const LONG events_;
    const UINT message_;
    Wakening changes_, mounts_;
    // Paths are ordered element by element, so whatever lies below a folder follows it without a
    // gap. AttachAgain relies on that.
    std::map<Path, Folder> folders_;
    std::map<int, std::set<Path>> pathsOfWatch_; // links give a folder several
    std::set<Path> linksToFolders_;              // among what has just come
};

auto& Registrations() {
    static auto& all = *new std::map<DWORD, std::shared_ptr<Registration>>; // Qt may be gone at the exit
    return all;
}

// The caller shares ownership, so a registration that is ended during a call lives until that call
// returns.
std::shared_ptr<Registration> FindRegistration(DWORD number) {
    const auto found = Registrations().find(number);
    return found == Registrations().end() ? nullptr : found->second;
}

// The window may end its registration while it is told.
void TellAll(DWORD number, const std::vector<Change>& changes) {
    for (const Change& change : changes)
        if (const auto registration = FindRegistration(number))
            registration->Tell(change);
}

// Holds the number and not the registration: a call that is still queued when the registration
// ends finds nothing and does nothing.
std::function<void()> Telling(DWORD number, std::vector<Change> (Registration::*collect)()) {
    return [=] {
        if (const auto registration = FindRegistration(number))
            TellAll(number, (*registration.*collect)());
    };
}

// The mount table is never read. The host reports a change of it as an exceptional condition on
// the descriptor, hence the other type of notifier. Works() looks at the inotify descriptor only,
// so without the mount table a registration still works.
Registration::Registration(DWORD number, HWND window, LONG events, UINT message)
    : window_(window), events_(events), message_(message),
      changes_(inotify_init1(IN_NONBLOCK | IN_CLOEXEC), QSocketNotifier::Read,
               Telling(number, &Registration::ReadChanges)),
      mounts_(open("/proc/self/mounts", O_RDONLY | O_CLOEXEC), QSocketNotifier::Exception,
              Telling(number, &Registration::FollowMounts)) {}

void Registration::Tell(const Change& change) const {
    const ITEMIDLIST* lists[] = {change.first ? change.first->List() : nullptr,
                                 change.second ? change.second->List() : nullptr};
    // SendMessageW returns after the window has handled the message, so the array on the stack and
    // the lists of `change` live long enough.
    if (change.event & events_)
        SendMessageW(window_, message_, reinterpret_cast<WPARAM>(lists), change.event);
}

// Moves a path from its old watch to a new one; kNoWatch only takes it away. The host's watch is
// removed with its last path. If /a and /link lead to one folder, both have, say, watch 5: giving
// up /link leaves {/a}, and watch 5 stays.
void Registration::SetWatch(const Path& path, Folder& folder, int watch) {
    const int before = std::exchange(folder.watch, watch);
    if (watch != kNoWatch)
        pathsOfWatch_[watch].insert(path);
    if (before == kNoWatch || before == watch)
        return;
    pathsOfWatch_[before].erase(path);
    if (pathsOfWatch_[before].empty()) {
        pathsOfWatch_.erase(before);
        inotify_rm_watch(changes_.Descriptor(), before);
    }
}

// Watches what the paths lead to now, as far as their disks answer. Answers those where that is something
// else than before.
std::vector<Path> Registration::Attach(const std::vector<Path>& paths) {
    struct Place {
        // Shared, so that the descriptor's owner outlives an errand that ends after the
        // registration.
        std::shared_ptr<FileObject> changes;
        Path path;
    };
    std::vector<Place> places;
    for (const Path& path : paths)
        places.push_back({changes_.File(), path});
    // With "/." at its end, a path that is a link stands for the folder it leads to.
    const auto watches = AskAboutEach(
        std::move(places), {kGlance}, [](const Place& place) { return FromHostPath(place.path / "."); },
        [](const Place& place) {
            return WouldMount(place.path)
                       ? kNoWatch
                       : inotify_add_watch(place.changes->descriptor, place.path.c_str(), kWatched);
        });
    std::vector<Path> changed;
    for (size_t i = 0; i < paths.size(); i++) {
        Folder& folder = folders_[paths[i]];
        const int before = folder.watch;
        // A disk that gave no answer in time counts like a failed watch. A path that had a watch
        // loses it here and is among the changed ones.
        SetWatch(paths[i], folder, watches[i].value_or(kNoWatch));
        if (folder.watch != before)
            changed.push_back(paths[i]);
    }
    return changed;
}

// Counts every mention: Watch({"/a", "/a"}) leaves two users and needs two calls of Unwatch. Paths
// that already have users are not asked about again and answer TRUE, even if their folder is gone
// at the moment.
std::vector<BOOL> Registration::Watch(const std::vector<Path>& paths) {
    std::vector<Path> fresh;
    // The subscript also makes the missing entries, with 0 users. Those that get no watch are
    // erased again below; they are in no set of pathsOfWatch_, so erasing is enough.
    std::ranges::copy_if(paths, std::back_inserter(fresh),
                         [&](const Path& path) { return folders_[path].users == 0; });
    Attach(fresh);
    std::vector<BOOL> are;
    for (const Path& path : paths) {
        const auto folder = folders_.find(path);
        are.push_back(folder != folders_.end() &&
                      (folder->second.users > 0 || folder->second.watch != kNoWatch));
        if (are.back())
            folder->second.users++;
        else if (folder != folders_.end())
            folders_.erase(folder);
    }
    return are;
}

bool Registration::Unwatch(const Path& path) {
    const auto found = folders_.find(path);
    if (found == folders_.end())
        return false;
    if (--found->second.users == 0) {
        SetWatch(path, found->second, kNoWatch);
        folders_.erase(found);
    }
    return true;
}

// A watch follows its folder, not its path. So when another folder comes to a path, all there begins anew.
void Registration::AttachAgain(const Path& top, std::vector<Change>& changes) {
    std::vector<Path> paths;
    // The paths are collected first, since Attach writes to folders_.
    for (auto at = folders_.lower_bound(top); at != folders_.end() && IsInside(at->first, top); ++at)
        paths.push_back(at->first);
    for (const Path& path : Attach(paths))
        changes.push_back({SHCNE_UPDATEDIR, ItemOf(path), {}});
}

std::vector<Change> Registration::FollowMounts() {
    // Resumed before the work, so that a mount which comes during it wakes us once more.
    mounts_.Resume();
    std::vector<Change> changes;
    AttachAgain("/", changes);
    return changes;
}

std::vector<HostEvent> Registration::ReadEvents() {
    std::vector<char> bytes(kBytesReadAtOnce);
    // One read for each waking. What doesn't fit stays with the host, and the resumed notifier
    // fires again for it. A failed read gives -1, so the loop doesn't run and the answer is empty.
    const ssize_t length = read(changes_.Descriptor(), bytes.data(), bytes.size());
    changes_.Resume();
    std::vector<HostEvent> events;
    for (ssize_t at = 0; at < length;) {
        inotify_event head;
        // Copied out, as an event may begin at any byte of the buffer as far as the compiler
        // knows. `len` counts the zeros that pad the name: a head of 16 bytes with a `len` of 16
        // moves `at` on by 32, while the string ends at the first zero.
        std::memcpy(&head, bytes.data() + at, sizeof head);
        events.push_back({head.wd, head.mask, head.cookie, head.len ? bytes.data() + at + sizeof head : ""});
        at += static_cast<ssize_t>(sizeof head + head.len);
    }
    return events;
}

std::set<Path> Registration::FoldersOf(int watch) const {
    const auto found = pathsOfWatch_.find(watch);
    return found == pathsOfWatch_.end() ? std::set<Path>() : found->second;
}

// The host marks a link to a folder as no directory, so each newcomer without IN_ISDIR is looked
// up. All of a batch are asked about together, before any is translated. Without an answer in time
// a name counts as a file.
void Registration::FindLinksToFolders(const std::vector<HostEvent>& events) {
    std::vector<Path> paths;
    for (const HostEvent& event : events)
        if (event.mask & (IN_CREATE | IN_MOVED_TO) && !(event.mask & IN_ISDIR))
            for (const Path& folder : FoldersOf(event.watch))
                paths.push_back(folder / event.name);
    const auto areFolders = AskAboutEach(
        paths, {kGlance}, [](const Path& path) { return FromHostPath(path / "."); },
        [](const Path& path) {
            std::error_code error;
            return is_directory(path, error);
        });
    linksToFolders_.clear();
    for (size_t i = 0; i < paths.size(); i++)
        if (areFolders[i].value_or(false))
            linksToFolders_.insert(paths[i]);
}

bool Registration::IsFolder(const HostEvent& event, const Path& path) const {
    // The events about the watched folder itself may come without IN_ISDIR, though they always
    // concern a folder.
    return event.mask & (IN_ISDIR | IN_DELETE_SELF | IN_MOVE_SELF | IN_UNMOUNT) ||
           linksToFolders_.contains(path);
}

void Registration::Translate(const HostEvent& event, std::vector<Change>& changes) {
    for (const Path& folder : FoldersOf(event.watch)) {
        const Path path = folder / event.name;
        const bool isFolder = IsFolder(event, path);
        const auto item = ItemOf(path, isFolder);
        if (event.mask & (IN_CREATE | IN_MOVED_TO)) {
            changes.push_back({isFolder ? SHCNE_MKDIR : SHCNE_CREATE, item, {}});
            // The new name may be one that is watched, or lie above one. Watches there still
            // follow the old folder or are missing, so they are set anew.
            AttachAgain(path, changes);
        } else if (event.mask & (IN_DELETE | IN_MOVED_FROM)) {
            changes.push_back({event.mask & IN_ISDIR ? SHCNE_RMDIR : SHCNE_DELETE, item, {}});
        } else if (event.mask & IN_CLOSE_WRITE) {
            changes.push_back({SHCNE_UPDATEITEM, item, {}});
        } else if (event.mask & (IN_DELETE_SELF | IN_MOVE_SELF | IN_UNMOUNT)) {
            changes.push_back({SHCNE_UPDATEDIR, item, {}});
        }
    }
}

void Registration::TranslateRename(const HostEvent& from, const HostEvent& to, std::vector<Change>& changes) {
    const std::set<Path> sources = FoldersOf(from.watch), targets = FoldersOf(to.watch);
    // Within one watch both sets are equal and are walked in step: with {/a, /link}, renaming x to
    // y gives /a/x to /a/y and /link/x to /link/y. Between two watches only single paths can be
    // paired. Otherwise the rename is told as a removal and an arrival.
    if (from.watch != to.watch && (sources.size() != 1 || targets.size() != 1)) {
        Translate(from, changes);
        Translate(to, changes);
        return;
    }
    for (auto source = sources.begin(), target = targets.begin(); source != sources.end();
         ++source, ++target) {
        // Judged by the new name, because linksToFolders_ holds only names that have arrived.
        const bool isFolder = IsFolder(to, *target / to.name);
        changes.push_back({isFolder ? SHCNE_RENAMEFOLDER : SHCNE_RENAMEITEM,
                           ItemOf(*source / from.name, isFolder), ItemOf(*target / to.name, isFolder)});
        AttachAgain(*target / to.name, changes);
    }
}

std::vector<Change> Registration::ReadChanges() {
    const std::vector<HostEvent> events = ReadEvents();
    std::vector<Change> changes;
    FindLinksToFolders(events);
    for (size_t i = 0; i < events.size(); i++) {
        const HostEvent& event = events[i];
        // The host has dropped events. Any folder may have changed unnoticed, so all are attached
        // again and all are reported, not just those whose watch is another now.
        if (event.mask & IN_Q_OVERFLOW) {
            std::vector<Path> all;
            for (const auto& entry : folders_)
                all.push_back(entry.first);
            Attach(all);
            for (const Path& path : all)
                changes.push_back({SHCNE_UPDATEDIR, ItemOf(path), {}});
        } else if (event.mask & IN_MOVED_FROM && i + 1 < events.size() &&
                   events[i + 1].cookie == event.cookie) {
            // Both halves of a rename carry the same cookie, and the increment consumes the
            // second. A first half without its partner right behind it, as when a folder is moved
            // to where nobody watches, becomes a removal in Translate.
            TranslateRename(event, events[++i], changes);
        } else {
            Translate(event, changes);
        }
    }
    return changes;
}

} // namespace

DWORD SHChangeNotifyRegister(HWND window, LONG events, UINT message) {
    static DWORD last = 0;
    if (!window || !StartDesktop())
        return 0;
    // Numbers begin at 1, which leaves 0 for failure. A registration that doesn't work uses up its
    // number too.
    auto registration = std::make_shared<Registration>(++last, window, events, message);
    if (!registration->Works())
        return 0;
    Registrations()[last] = std::move(registration);
    return last;
}

BOOL SHChangeNotifyDeregister(DWORD registration) {
    return Registrations().erase(registration) != 0;
}

BOOL SHChangeNotifyWatch(DWORD number, const WCHAR* folder, BOOL on) {
    const auto registration = FindRegistration(number);
    if (!registration || !folder)
        return FALSE;
    return on ? registration->Watch({ToHostPath(folder)})[0] : registration->Unwatch(ToHostPath(folder));
}

std::vector<BOOL> WatchFolders(DWORD number, const std::vector<std::u16string>& folders) {
    const auto registration = FindRegistration(number);
    std::vector<Path> paths;
    for (const std::u16string& folder : folders)
        paths.push_back(ToHostPath(folder));
    // An unknown registration still answers one FALSE for each folder.
    return registration ? registration->Watch(paths) : std::vector<BOOL>(folders.size());
}

void SHChangeNotify(LONG event, UINT, const ITEMIDLIST* first, const ITEMIDLIST* second) {
    // The caller's lists may be gone when the queued call runs, so each is made into an item now.
    const auto copy = [](const ITEMIDLIST* list) {
        return list ? std::optional(ShellItem(list)) : std::nullopt;
    };
    const Change change = {event, copy(first), copy(second)};
    // Only registrations that exist now are told, each by its own message and by number, so one
    // that ends before its turn is skipped.
    for (const auto& entry : Registrations())
        QueueInput([number = entry.first, change] { TellAll(number, {change}); });
}
