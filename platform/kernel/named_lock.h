// Private: what the processes of one user share under a name. It exists while one of them has it open, and
// ends with the process, however it dies: even when a silent disk still holds that up.
#pragma once

#include <string>
#include <string_view>

// The same path in all processes of the user, without an ending.
std::string PathSharedByUser(std::u16string_view name);

class NamedLock {
public:
    explicit NamedLock(std::u16string_view name);
    ~NamedLock();
    NamedLock(const NamedLock&) = delete;
    NamedLock& operator=(const NamedLock&) = delete;

    // Whether another holder had it open when this one came.
    bool Existed() const { return existed_; }
    bool TryOwn();
    void Disown();

private:
    int file_ = -1;
    bool existed_ = false;
};
