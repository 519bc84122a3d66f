// Two bytes of a small file carry the locks: every holder shares the first, the owner alone has the second.
// Changing the first from exclusive to shared is one step, so exactly one holder finds nobody before it.
#include "platform/kernel/named_lock.h"

#include "platform/system/text.h"

#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

bool Lock(int file, short kind, off_t byte, int command = F_OFD_SETLK) {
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

} // namespace

std::string PathSharedByUser(std::u16string_view name) {
    // Not where TMPDIR points: that may differ between two starts of the program.
    const char* runtime = std::getenv("XDG_RUNTIME_DIR");
    struct stat status;
    const bool usable = runtime && *runtime == '/' && stat(runtime, &status) == 0 &&
                        S_ISDIR(status.st_mode) && access(runtime, W_OK) == 0;
    std::string path = usable ? runtime : "/tmp";
    path += "/seamweave-" + std::to_string(geteuid()) + "-";
    for (const char byte : ToUtf8(name))
        path += std::isalnum(static_cast<unsigned char>(byte)) ? byte : '_';
    return path;
}

NamedLock::NamedLock(std::u16string_view name)
    : file_(
          open((PathSharedByUser(name) + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600)) {
    if (file_ < 0)
        return; // alone, then: better than not starting
    existed_ = !Lock(file_, F_WRLCK, 0) && (errno == EAGAIN || errno == EACCES);
    Lock(file_, F_RDLCK, 0, F_OFD_SETLKW);
}

NamedLock::~NamedLock() {
    if (file_ >= 0)
        close(file_);
}

bool NamedLock::TryOwn() {
    return file_ < 0 || Lock(file_, F_WRLCK, 1);
}

void NamedLock::Disown() {
    Lock(file_, F_UNLCK, 1);
}
