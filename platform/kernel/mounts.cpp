#include "platform/kernel/mounts.h"

#include <algorithm>
#include <climits>
#include <condition_variable>
#include <cstdlib>
#include <fcntl.h>
#include <future>
#include <memory>
#include <mntent.h>
#include <mutex>
#include <poll.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <thread>
#include <unistd.h>

namespace {

using Path = std::filesystem::path;
using Clock = std::chrono::steady_clock;

constexpr char kTable[] = "/proc/self/mounts";
constexpr int kMostLinks = 40; // as the host follows them

constexpr std::chrono::milliseconds kPatience{300}, kPatienceWhenWanted{2000};
// So long an answer is taken to hold.
constexpr std::chrono::seconds kFresh{3};

bool IsInside(const Path& path, const Path& folder) {
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

bool IsFar(const std::string& type) {
    constexpr const char* kFar[] = {"9p",   "afs",    "autofs", "beegfs", "ceph", "cifs", "coda",
                                    "gpfs", "lustre", "ncpfs",  "nfs",    "nfs4", "smb3", "smbfs"};
    return type.starts_with("fuse") || std::ranges::count(kFar, type);
}

class FarDisk : public std::enable_shared_from_this<FarDisk> {
public:
    explicit FarDisk(Mount mount) : mount_(std::move(mount)) {}

    bool IsOf(const Mount& mount) const { return mount_.folder == mount.folder && mount_.type == mount.type; }
    const std::string& Folder() const { return mount_.folder; }

    bool Answers() {
        std::unique_lock guard(lock_);
        if (mount_.type == "autofs") // a question would mount what belongs there
            return hasAnswered_;
        if (hasAnswered_ && Clock::now() - lastAnswer_ < kFresh)
            return true;
        if (!isAsked_) {
            isAsked_ = true;
            std::thread([self = shared_from_this()] {
                struct statfs status;
                statfs(self->mount_.folder.c_str(), &status); // unlike others, never answered from a cache
                self->Heard();
            }).detach();
            answer_.wait_for(guard, kPatience, [this] { return !isAsked_; });
        }
        return !isAsked_;
    }
    void Heard() {
        const std::lock_guard guard(lock_);
        isAsked_ = false;
        hasAnswered_ = true;
        lastAnswer_ = Clock::now();
        answer_.notify_all();
    }

private:
    const Mount mount_;
    std::mutex lock_;
    std::condition_variable answer_;
    bool isAsked_ = false, hasAnswered_ = false;
    Clock::time_point lastAnswer_;
};

using FarDisks = std::vector<std::shared_ptr<FarDisk>>;

FarDisks ReadFarDisks(const FarDisks& known) {
    FarDisks disks;
    const char* home = std::getenv("HOME");
    for (const Mount& mount : Mounts()) {
        std::erase_if(disks, [&](const auto& disk) { return disk->Folder() == mount.folder; }); // now hidden
        if (!IsFar(mount.type) || (home && IsInside(home, mount.folder)))
            continue;
        const auto before = std::ranges::find_if(known, [&](const auto& disk) { return disk->IsOf(mount); });
        disks.push_back(before != known.end() ? *before : std::make_shared<FarDisk>(mount));
    }
    return disks;
}

FarDisks TheFarDisks() {
    struct Table {
        std::mutex lock;
        FarDisks disks;
        int changes = -1; // the open table, which reports that it has changed
    };
    static Table& table = *new Table; // threads may still run while the process ends
    const std::lock_guard guard(table.lock);
    pollfd change = {table.changes, POLLPRI, 0};
    if (table.changes < 0)
        table.changes = open(kTable, O_RDONLY | O_CLOEXEC);
    else if (poll(&change, 1, 0) == 0)
        return table.disks;
    return table.disks = ReadFarDisks(table.disks);
}

// Goes the way to the path, link by link, until `mayEnter` refuses a disk. Answers whether it came to the
// end.
bool Follow(const Path& path, const FarDisks& disks, const std::function<bool(FarDisk&)>& mayEnter) {
    Path at = "/";
    std::vector<Path> rest;
    const auto add = [&](const Path& way) {
        const std::vector<Path> names(way.begin(), way.end());
        rest.insert(rest.end(), names.rbegin(), names.rend());
    };
    add(path);
    for (int links = 0; !rest.empty() && links <= kMostLinks;) {
        const Path name = std::move(rest.back());
        rest.pop_back();
        if (name.empty() || name == ".")
            continue;
        if (name == "..") {
            at = at.parent_path();
            continue;
        }
        at /= name; // the root replaces all
        const auto disk =
            std::ranges::find_if(disks, [&](const auto& each) { return each->Folder() == at.native(); });
        if (disk != disks.end() && !mayEnter(**disk))
            return false;
        char target[PATH_MAX];
        const ssize_t length = readlink(at.c_str(), target, sizeof target);
        if (length > 0) {
            links++;
            at = at.parent_path();
            add(std::string(target, static_cast<size_t>(length)));
        }
    }
    return true;
}

} // namespace

std::vector<Mount> Mounts() {
    std::vector<Mount> mounts;
    const std::unique_ptr<FILE, int (*)(FILE*)> table(setmntent(kTable, "re"), endmntent);
    mntent mount;
    char texts[2 * PATH_MAX];
    while (table && getmntent_r(table.get(), &mount, texts, sizeof texts))
        mounts.push_back({mount.mnt_dir, mount.mnt_type});
    return mounts;
}

bool HoldsMount(const Path& path) {
    std::error_code error;
    const Path whole = std::filesystem::canonical(path.parent_path(), error) / path.filename();
    return std::ranges::any_of(Mounts(), [&](const Mount& mount) { return IsInside(mount.folder, whole); });
}

DiskAnswers AnswersAt(const Path& path) {
    const FarDisks disks = path.is_absolute() ? TheFarDisks() : FarDisks();
    bool isFar = false;
    const auto mayEnter = [&](FarDisk& disk) {
        isFar = true;
        return disk.Answers();
    };
    if (disks.empty())
        return DiskAnswers::kAtOnce;
    return !Follow(path, disks, mayEnter) ? DiskAnswers::kNotNow
           : isFar                        ? DiskAnswers::kFromAfar
                                          : DiskAnswers::kAtOnce;
}

void HeardFrom(const Path& path) {
    Follow(path, TheFarDisks(), [](FarDisk& disk) {
        disk.Heard();
        return true;
    });
}

bool IsInReach(const Path& path) {
    if (AnswersAt(path) != DiskAnswers::kNotNow)
        return true;
    std::packaged_task<void()> look([path] {
        struct stat status;
        stat(path.c_str(), &status);
        HeardFrom(path);
    });
    const std::future<void> answer = look.get_future();
    std::thread(std::move(look)).detach();
    return answer.wait_for(kPatienceWhenWanted) == std::future_status::ready;
}
