// For tests: the system gives no further thread while it lives, as under `ulimit -u` or in a container.
#pragma once

#include <cstddef>
#include <pthread.h>

class NoMoreThreads {
public:
    NoMoreThreads() {
        constexpr size_t kMoreThanThereIs = size_t{1} << 48;
        pthread_getattr_default_np(&before_);
        pthread_attr_t huge;
        pthread_attr_init(&huge);
        pthread_attr_setstacksize(&huge, kMoreThanThereIs);
        pthread_setattr_default_np(&huge);
        pthread_attr_destroy(&huge);
    }
    NoMoreThreads(const NoMoreThreads&) = delete;
    ~NoMoreThreads() {
        pthread_setattr_default_np(&before_);
        pthread_attr_destroy(&before_);
    }

private:
    pthread_attr_t before_;
};
