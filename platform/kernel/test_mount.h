// For tests: a file system that is mounted on a folder as long as this lives. Only the administrator may do
// that, and not in a chroot; else a test has to be skipped.
#pragma once

#include <climits>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sched.h>
#include <string>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

class TestMount {
public:
    enum Kind { kEmpty, kSilent }; // one that never answers

    TestMount(const std::filesystem::path& folder, Kind kind) : folder_(folder) {
        if (!ownsMounts_)
            return;
        if (kind == kSilent)
            server_ = open("/dev/fuse", O_RDWR | O_CLOEXEC);
        const std::string options = "fd=" + std::to_string(server_) + ",rootmode=40000,user_id=0,group_id=0";
        works_ = kind == kEmpty
                     ? mount("test", folder_.c_str(), "tmpfs", 0, nullptr) == 0
                     : server_ >= 0 && mount("test", folder_.c_str(), "fuse", 0, options.c_str()) == 0;
    }
    TestMount(const TestMount&) = delete;
    ~TestMount() {
        GiveUp();
        if (works_)
            umount2(folder_.c_str(), MNT_DETACH);
    }
    bool Works() const { return works_; }
    // Whoever waits for the silent one gets an error.
    void GiveUp() {
        if (server_ >= 0)
            close(server_);
        server_ = -1;
    }

private:
    static bool TakeOwnMounts() {
        return unshare(CLONE_NEWNS) == 0 && mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
    }
    // In a chroot the program would then no longer find its own file. There is no way back, so a child tries.
    static bool KeepsItsFile() {
        const pid_t child = fork();
        if (child == 0) {
            char before[PATH_MAX] = {}, after[PATH_MAX] = {};
            const bool isRead = readlink("/proc/self/exe", before, PATH_MAX - 1) > 0;
            const bool isTaken = TakeOwnMounts() && readlink("/proc/self/exe", after, PATH_MAX - 1) > 0;
            _exit(isRead && isTaken && strcmp(before, after) == 0 ? 0 : 1);
        }
        int status = 1;
        return child > 0 && waitpid(child, &status, 0) == child && status == 0;
    }

    // Before its main, the program takes mounts of its own: another one that looked for disks meanwhile would
    // wait for the silent one, and neither of them could end.
    static inline const bool ownsMounts_ = KeepsItsFile() && TakeOwnMounts();

    const std::filesystem::path folder_;
    int server_ = -1;
    bool works_ = false;
};
