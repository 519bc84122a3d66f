#include "platform/kernel/mounts.h"

#include "platform/locks.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <functional>
#include <memory>
#include <mntent.h>
#include <poll.h>
#include <sys/vfs.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using Path = std::filesystem::path;
using Clock = std::chrono::steady_clock;

constexpr char kTable[] = "/proc/self/mounts";
constexpr int kMostLinks = 40; // as the host follows them

constexpr std::chrono::milliseconds kPatience{500}, kPatienceWhenWanted{2000};
// So long an answer is taken to hold.
constexpr std::chrono::seconds kFresh{1};

bool IsInside(const Path& path, const Path& folder) {
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

bool IsFar(const std::string& type) {
    constexpr const char* kFar[] = {"9p",   "afs",    "autofs", "beegfs", "ceph", "cifs", "coda",
                                    "gpfs", "lustre", "ncpfs",  "nfs",    "nfs4", "smb3", "smbfs"};
    return type.starts_with("fuse") || std::ranges::count(kFar, type);
}

// Starts a program that has nothing open of ours but `output`. posix_spawn could only close the other files
// there, and to close one on the disk asks the disk while we wait. Until the program runs, it shares our
// memory: no handler of ours may run in it.
pid_t Start(char* const* words, int output) {
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    const pid_t process = vfork();
    if (process == 0) {
        dup2(output, STDOUT_FILENO);
        dup2(output, STDERR_FILENO);
        close_range(STDERR_FILENO + 1, ~0U, CLOSE_RANGE_CLOEXEC);
        for (int number = 1; number < NSIG; number++)
            signal(number, SIG_DFL);
        pthread_sigmask(SIG_SETMASK, &before, nullptr);
        execvp(words[0], words);
        _exit(EXIT_FAILURE);
    }
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    return process;
}

// Asked by another program: whoever waits for a silent disk may not even be killed, nor then be started
// again.
class Question {
public:
    explicit Question(const std::string& folder) {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0)
            return;
        answer_ = ends[0];
        // The state of a file system, unlike that of a folder, never comes from a cache.
        std::string words[] = {"stat", "--file-system", "--", folder};
        char* const arguments[] = {words[0].data(), words[1].data(), words[2].data(), words[3].data(),
                                   nullptr};
        process_ = Start(arguments, ends[1]);
        close(ends[1]);
    }
    Question(const Question&) = delete;
    ~Question() {
        if (answer_ >= 0)
            close(answer_);
        if (process_ > 0)
            waitpid(process_, nullptr, WNOHANG); // the disk may have been given up
    }
    // Of the time since it was asked: nobody waits twice for the same silence.
    bool IsAnsweredWithin(std::chrono::milliseconds time) const {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(asked_ + time - Clock::now());
        pollfd answer = {answer_, POLLIN, 0};
        int ready;
        do
            ready = answer_ < 0 ? 1 : poll(&answer, 1, std::max(static_cast<int>(left.count()), 0));
        while (ready < 0 && errno == EINTR);
        if (ready == 0)
            return false;
        if (process_ > 0)
            waitpid(process_, nullptr, 0);
        return true;
    }

private:
    const Clock::time_point asked_ = Clock::now();
    int answer_ = -1;
    pid_t process_ = -1;
};

class FarDisk {
public:
    explicit FarDisk(Mount mount) : mount_(std::move(mount)) {}

    bool IsOf(const Mount& mount) const { return mount_.folder == mount.folder && mount_.type == mount.type; }
    const std::string& Folder() const { return mount_.folder; }

    bool Answers(bool isWanted) {
        std::shared_ptr<Question> question;
        {
            const Guard guard(lock_);
            const bool wouldMount = mount_.type == "autofs";
            if (hasAnswered_ && (wouldMount || Clock::now() - lastAnswer_ < kFresh))
                return true;
            if (wouldMount && !isWanted)
                return false;
            if (!question_)
                question_ = std::make_shared<Question>(mount_.folder);
            question = question_;
        }
        if (!question->IsAnsweredWithin(isWanted ? kPatienceWhenWanted : kPatience))
            return false;
        const Guard guard(lock_);
        question_.reset();
        hasAnswered_ = true;
        lastAnswer_ = Clock::now();
        return true;
    }

private:
    const Mount mount_;
    Mutex lock_;
    std::shared_ptr<Question> question_ GUARDED_BY(lock_);
    bool hasAnswered_ GUARDED_BY(lock_) = false;
    Clock::time_point lastAnswer_ GUARDED_BY(lock_);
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
        Mutex lock;
        FarDisks disks GUARDED_BY(lock);
        int changes GUARDED_BY(lock) = -1; // the open table, which reports that it has changed
    };
    static Table& table = *new Table; // threads may still run while the process ends
    const Guard guard(table.lock);
    pollfd change = {table.changes, POLLPRI, 0};
    if (table.changes < 0)
        table.changes = open(kTable, O_RDONLY | O_CLOEXEC);
    else if (poll(&change, 1, 0) == 0)
        return table.disks;
    return table.disks = ReadFarDisks(table.disks);
}

// Goes the way to the path, link by link, until `mayEnter` refuses a disk. Answers whether it came to the
// end. Links on a far disk aren't followed: it may have fallen silent since it answered.
bool Follow(const Path& path, const FarDisks& disks, const std::function<bool(FarDisk&)>& mayEnter) {
    Path at = "/";
    std::vector<Path> rest;
    const auto add = [&](const Path& way) {
        const std::vector<Path> names(way.begin(), way.end());
        rest.insert(rest.end(), names.rbegin(), names.rend());
    };
    add(path);
    bool isFar = false;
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
        isFar |= disk != disks.end();
        char target[PATH_MAX];
        const ssize_t length = isFar ? -1 : readlink(at.c_str(), target, sizeof target);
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

bool WouldMount(const Path& folder) {
    constexpr decltype(statfs::f_type) kAutomount = 0x0187;
    const int place = open(folder.c_str(), O_PATH | O_CLOEXEC); // doesn't mount it
    struct statfs system = {};
    const bool wouldMount = fstatfs(place, &system) == 0 && system.f_type == kAutomount;
    if (place >= 0)
        close(place);
    return wouldMount;
}

DiskAnswers AnswersAt(const Path& path, bool isWanted) {
    const FarDisks disks = path.is_absolute() ? TheFarDisks() : FarDisks();
    if (disks.empty())
        return DiskAnswers::kAtOnce;
    bool isFar = false;
    const auto mayEnter = [&](FarDisk& disk) {
        isFar = true;
        return disk.Answers(isWanted);
    };
    return !Follow(path, disks, mayEnter) ? DiskAnswers::kNotNow
           : isFar                        ? DiskAnswers::kFromAfar
                                          : DiskAnswers::kAtOnce;
}
