// Three bytes of a small file carry the locks: every holder shares the first, the owner alone has the second,
// and whoever comes keeps the others out by the third until it knows whether somebody was there before.
#include "platform/kernel/named_lock.h"

#include "platform/system/text.h"

#include <cctype>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <sys/stat.h>
#include <unistd.h>

namespace {

enum Byte : off_t { kHolders, kOwner, kEntrance };

bool Lock(int file, short kind, Byte byte, int command = F_OFD_SETLK) {
    struct flock lock = {};
    lock.l_type = kind;
    lock.l_whence = SEEK_SET;
    lock.l_start = byte;
    lock.l_len = 1;
    int result;
    do {
        result = fcntl(file, command, &lock);
    } while (result != 0 && errno == EINTR);
    return result == 0;
}

// The file holds the number of the process that came first.
pid_t FirstHolder(int file) {
    char number[16] = {};
    return pread(file, number, sizeof number - 1, 0) > 0 ? std::atoi(number) : 0;
}

// A process that was killed does nothing any more, but has its locks until the disk answers that one of its
// threads waits for.
bool IsKilled(pid_t process) {
    std::error_code error;
    for (const auto& thread :
         std::filesystem::directory_iterator("/proc/" + std::to_string(process) + "/task", error)) {
        std::ifstream status(thread.path() / "status");
        for (std::string name, value; status >> name && std::getline(status, value);)
            if ((name == "SigPnd:" || name == "ShdPnd:") &&
                std::strtoull(value.c_str(), nullptr, 16) & (1ull << (SIGKILL - 1)))
                return true;
    }
    return false;
}

bool LeadsTo(const std::string& path, int file) {
    struct stat there, here;
    return stat(path.c_str(), &there) == 0 && fstat(file, &here) == 0 && there.st_ino == here.st_ino;
}

} // namespace

std::string PathSharedByUser(std::u16string_view name) {
    // Not where TMPDIR points: that may differ between two starts of the program.
    constexpr size_t kLongestFolder = 60; // letters: the path of a socket has 107 at most
    const char* runtime = std::getenv("XDG_RUNTIME_DIR");
    struct stat status;
    const bool usable =
        runtime && *runtime == '/' && std::strlen(runtime) <= kLongestFolder &&
        (mkdir(runtime, S_IRWXU) == 0 || // else some library makes it, and later calls look elsewhere
         (stat(runtime, &status) == 0 && S_ISDIR(status.st_mode) && access(runtime, W_OK) == 0));
    std::string path = usable ? runtime : "/tmp";
    path += "/seamweave-" + std::to_string(geteuid()) + "-";
    for (const char byte : ToUtf8(name))
        path += std::isalnum(static_cast<unsigned char>(byte)) ? byte : '_';
    return path;
}

NamedLock::NamedLock(std::u16string_view name) {
    const std::string path = PathSharedByUser(name) + ".lock";
    bool existed = false;
    for (;;) {
        file_ = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
        if (file_ < 0)
            return; // alone, then: better than not starting
        Lock(file_, F_WRLCK, kEntrance, F_OFD_SETLKW);
        existed = !Lock(file_, F_WRLCK, kHolders) && (errno == EAGAIN || errno == EACCES);
        const bool isLeftOver = existed && IsKilled(FirstHolder(file_));
        if (LeadsTo(path, file_) && !(isLeftOver && unlink(path.c_str()) == 0))
            break;
        close(file_);
    }
    existed_ = existed;
    if (const std::string number = std::to_string(getpid()) + ' '; !existed)
        (void)!pwrite(file_, number.data(), number.size(), 0); // unknown to others, if the disk is full
    Lock(file_, F_RDLCK, kHolders, F_OFD_SETLKW);
    Lock(file_, F_UNLCK, kEntrance);
}

NamedLock::~NamedLock() {
    if (file_ >= 0)
        close(file_);
}

bool NamedLock::TryOwn() {
    return file_ < 0 || Lock(file_, F_WRLCK, kOwner);
}

void NamedLock::Disown() {
    Lock(file_, F_UNLCK, kOwner);
}
