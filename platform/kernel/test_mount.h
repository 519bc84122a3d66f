// For tests: a file system that is mounted on a folder as long as this lives. Only the administrator may do
// that; for others a test has to be skipped.
#pragma once

#include "platform/locks.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <linux/fuse.h>
#include <poll.h>
#include <string>
#include <sys/mount.h>
#include <thread>
#include <unistd.h>
#include <vector>

class TestMount {
public:
    enum Kind { kEmpty, kSilent }; // one that never answers

    TestMount(const std::filesystem::path& folder, Kind kind) : folder_(folder) {
        if (kind == kSilent)
            server_ = open("/dev/fuse", O_RDWR | O_CLOEXEC);
        const std::string options = "fd=" + std::to_string(server_) + ",rootmode=40000,user_id=0,group_id=0";
        works_ = kind == kEmpty
                     ? mount("test", folder_.c_str(), "tmpfs", 0, nullptr) == 0
                     : server_ >= 0 && mount("test", folder_.c_str(), "fuse", 0, options.c_str()) == 0;
        if (works_ && kind == kSilent)
            thread_ = std::thread([this] { Serve(); });
    }
    TestMount(const TestMount&) = delete;
    ~TestMount() {
        GiveUp();
        if (works_)
            umount2(folder_.c_str(), MNT_DETACH);
        hasEnded_ = true;
        if (thread_.joinable())
            thread_.join();
        if (server_ >= 0)
            close(server_);
    }
    bool Works() const { return works_; }
    // Whoever waits for the silent one gets an error, and so does everybody after that. Closing its server
    // alone would now and then leave a thread waiting for ever, and its process with it.
    void GiveUp() {
        const Guard guard(lock_);
        hasGivenUp_ = true;
        for (const uint64_t request : waiting_)
            Answer(request, -ENOTCONN);
        waiting_.clear();
    }

private:
    void Serve() {
        std::vector<char> bytes(1 << 17);
        pollfd arrival = {server_, POLLIN, 0};
        while (!hasEnded_) {
            fuse_in_header request;
            if (poll(&arrival, 1, 10) <= 0 ||
                read(server_, bytes.data(), bytes.size()) < ssize_t{sizeof request})
                continue;
            std::copy_n(bytes.data(), sizeof request, reinterpret_cast<char*>(&request));
            const Guard guard(lock_);
            if (request.opcode == FUSE_INIT)
                Answer(request.unique, 0);
            else if (hasGivenUp_)
                Answer(request.unique, -ENOTCONN);
            else
                waiting_.push_back(request.unique);
        }
    }
    void Answer(uint64_t request, int error) REQUIRES(lock_) {
        struct {
            fuse_out_header head;
            fuse_init_out start;
        } answer = {};
        answer.head = {error ? uint32_t{sizeof answer.head} : uint32_t{sizeof answer}, error, request};
        answer.start.major = FUSE_KERNEL_VERSION;
        answer.start.minor = FUSE_KERNEL_MINOR_VERSION;
        answer.start.max_write = 4096;
        // What needs no answer refuses it.
        [[maybe_unused]] const ssize_t written = write(server_, &answer, answer.head.len);
    }

    const std::filesystem::path folder_;
    int server_ = -1;
    bool works_ = false;
    std::atomic<bool> hasEnded_ = false;
    Mutex lock_;
    bool hasGivenUp_ GUARDED_BY(lock_) = false;
    std::vector<uint64_t> waiting_ GUARDED_BY(lock_);
    std::thread thread_;
};
