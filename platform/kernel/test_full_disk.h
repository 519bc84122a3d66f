// For tests: writing that fails.
#pragma once

#include <csignal>
#include <sys/resource.h>

// Files get no longer than this while it lives, as on a full disk.
class FullDisk {
public:
    explicit FullDisk(rlim_t size = 8192) {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit limit{size, before_.rlim_max};
        std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before_); }

private:
    rlimit before_;
};
