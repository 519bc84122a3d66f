// Each registration has an inotify instance of its own. Qt wakes us when it has something to read; the
// reading is done in a message, like all that reaches a window procedure.
#include "platform/shell/changes.h"

#include "platform/drawing/desktop.h"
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

constexpr uint32_t kWatched = IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE | IN_DELETE_SELF |
                              IN_MOVE_SELF | IN_ONLYDIR | IN_EXCL_UNLINK;
constexpr int kNoWatch = -1;
constexpr size_t kBytesReadAtOnce = 64 * 1024;

struct Change {
    LONG event;
    std::optional<ShellItem> first, second;
};

// What the host says about one name.
struct HostEvent {
    int watch;
    uint32_t mask, cookie;
    std::string name;
};

std::optional<ShellItem> ItemOf(const Path& path) {
    return ShellItem::FromPath(FromHostPath(path));
}

// A descriptor whose waking leads to one call of `ready` from the message queue.
class Wakening {
public:
    Wakening(int descriptor, QSocketNotifier::Type type, std::function<void()> ready)
        : descriptor_(descriptor), notifier_(type) {
        if (descriptor < 0)
            return;
        notifier_.setSocket(descriptor);
        QObject::connect(&notifier_, &QSocketNotifier::activated, [this, ready] {
            notifier_.setEnabled(false);
            QueueInput(ready);
        });
        Resume();
    }
    ~Wakening() {
        notifier_.setEnabled(false);
        if (descriptor_ >= 0)
            close(descriptor_);
    }
    int Descriptor() const { return descriptor_; }
    void Resume() { notifier_.setEnabled(true); }

private:
    const int descriptor_;
    QSocketNotifier notifier_;
};

class Registration {
public:
    Registration(DWORD number, HWND window, LONG events, UINT message);
    bool Works() const { return changes_.Descriptor() >= 0; }
    bool Watch(const Path& folder);
    bool Unwatch(const Path& folder);
    std::vector<Change> ReadChanges();
    std::vector<Change> FollowMounts();
    void Tell(const Change& change) const;

private:
    struct Folder {
        int watch = kNoWatch;
        int users = 0;
    };

    std::vector<HostEvent> ReadEvents();
    std::set<Path> FoldersOf(int watch) const;
    bool Attach(const Path& path, Folder& folder);
    void SetWatch(const Path& path, Folder& folder, int watch);
    void AttachAgain(const Path& top, std::vector<Change>& changes);
    void Translate(const HostEvent& event, std::vector<Change>& changes);
    void TranslateRename(const HostEvent& from, const HostEvent& to, std::vector<Change>& changes);

    const HWND window_;
    const LONG events_;
    const UINT message_;
    Wakening changes_, mounts_;
    std::map<Path, Folder> folders_;
    std::map<int, std::set<Path>> pathsOfWatch_; // links give a folder several
};

auto& Registrations() {
    static auto& all = *new std::map<DWORD, std::shared_ptr<Registration>>; // Qt may be gone at the exit
    return all;
}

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

std::function<void()> Telling(DWORD number, std::vector<Change> (Registration::*collect)()) {
    return [=] {
        if (const auto registration = FindRegistration(number))
            TellAll(number, (*registration.*collect)());
    };
}

Registration::Registration(DWORD number, HWND window, LONG events, UINT message)
    : window_(window), events_(events), message_(message),
      changes_(inotify_init1(IN_NONBLOCK | IN_CLOEXEC), QSocketNotifier::Read,
               Telling(number, &Registration::ReadChanges)),
      mounts_(open("/proc/self/mounts", O_RDONLY | O_CLOEXEC), QSocketNotifier::Exception,
              Telling(number, &Registration::FollowMounts)) {}

void Registration::Tell(const Change& change) const {
    const ITEMIDLIST* lists[] = {change.first ? change.first->List() : nullptr,
                                 change.second ? change.second->List() : nullptr};
    if (change.event & events_)
        SendMessageW(window_, message_, reinterpret_cast<WPARAM>(lists), change.event);
}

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

// Watches what the path leads to now, unless that would wait for a disk; answers whether it is something else
// than before.
bool Registration::Attach(const Path& path, Folder& folder) {
    const int before = folder.watch;
    SetWatch(path, folder,
             AnswersAt(path) == DiskAnswers::kNotNow
                 ? kNoWatch
                 : inotify_add_watch(changes_.Descriptor(), path.c_str(), kWatched));
    return folder.watch != before;
}

bool Registration::Watch(const Path& path) {
    Folder& folder = folders_[path];
    if (folder.users == 0 && !Attach(path, folder)) {
        folders_.erase(path);
        return false;
    }
    folder.users++;
    return true;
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
    const auto isBelow = [&](const Path& path) {
        return std::mismatch(top.begin(), top.end(), path.begin(), path.end()).first == top.end();
    };
    for (auto at = folders_.lower_bound(top); at != folders_.end() && isBelow(at->first); ++at)
        if (Attach(at->first, at->second))
            changes.push_back({SHCNE_UPDATEDIR, ItemOf(at->first), {}});
}

std::vector<Change> Registration::FollowMounts() {
    mounts_.Resume();
    std::vector<Change> changes;
    AttachAgain("/", changes);
    return changes;
}

std::vector<HostEvent> Registration::ReadEvents() {
    std::vector<char> bytes(kBytesReadAtOnce);
    const ssize_t length = read(changes_.Descriptor(), bytes.data(), bytes.size());
    changes_.Resume();
    std::vector<HostEvent> events;
    for (ssize_t at = 0; at < length;) {
        inotify_event head;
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

void Registration::Translate(const HostEvent& event, std::vector<Change>& changes) {
    for (const Path& folder : FoldersOf(event.watch)) {
        const Path path = folder / event.name;
        const auto item = ItemOf(path);
        if (event.mask & (IN_CREATE | IN_MOVED_TO)) {
            const bool isFolder = event.mask & IN_ISDIR || (item && item->Attributes(SFGAO_FOLDER));
            changes.push_back({isFolder ? SHCNE_MKDIR : SHCNE_CREATE, item, {}});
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
    if (from.watch != to.watch && (sources.size() != 1 || targets.size() != 1)) {
        Translate(from, changes);
        Translate(to, changes);
        return;
    }
    for (auto source = sources.begin(), target = targets.begin(); source != sources.end();
         ++source, ++target) {
        const auto item = ItemOf(*target / to.name);
        const bool isFolder = to.mask & IN_ISDIR || (item && item->Attributes(SFGAO_FOLDER));
        changes.push_back(
            {isFolder ? SHCNE_RENAMEFOLDER : SHCNE_RENAMEITEM, ItemOf(*source / from.name), item});
        AttachAgain(*target / to.name, changes);
    }
}

std::vector<Change> Registration::ReadChanges() {
    const std::vector<HostEvent> events = ReadEvents();
    std::vector<Change> changes;
    for (size_t i = 0; i < events.size(); i++) {
        const HostEvent& event = events[i];
        if (event.mask & IN_Q_OVERFLOW) {
            for (auto& [path, folder] : folders_) {
                Attach(path, folder);
                changes.push_back({SHCNE_UPDATEDIR, ItemOf(path), {}});
            }
        } else if (event.mask & IN_MOVED_FROM && i + 1 < events.size() &&
                   events[i + 1].cookie == event.cookie) {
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
    return on ? registration->Watch(ToHostPath(folder)) : registration->Unwatch(ToHostPath(folder));
}

void SHChangeNotify(LONG event, UINT, const ITEMIDLIST* first, const ITEMIDLIST* second) {
    const auto copy = [](const ITEMIDLIST* list) {
        return list ? std::optional(ShellItem(list)) : std::nullopt;
    };
    const Change change = {event, copy(first), copy(second)};
    for (const auto& entry : Registrations())
        QueueInput([number = entry.first, change] { TellAll(number, {change}); });
}
