#include "codec/io/streams.h"

#include "platform/kernel/files.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/system/text.h"

#include <atomic>
#include <random>
#include <utility>

namespace {

constexpr size_t kLongestPath = 259;

std::u16string FreshNameBeside(const std::u16string& target) {
    static const uint64_t process = std::random_device()() | uint64_t{std::random_device()()} << 32;
    static std::atomic<uint64_t> count;
    std::u16string name = target.substr(0, target.rfind(u'/') + 1) + u".~";
    for (uint64_t left = process + count++; left != 0; left >>= 4)
        name += u"0123456789abcdef"[left & 15];
    return name;
}

} // namespace

NewFile::NewFile(const char16_t* target) : target_(target ? target : u"") {
    if (target_.empty() || target_.size() > kLongestPath)
        return;
    path_ = FreshNameBeside(target_);
    NoteUnfinishedFile(ToHostPath(path_));
    stream_ = zelIOCreateStdStream(path_.c_str(), kStreamCreate);
    if (stream_)
        KeepPaceWithDisk(stream_);
}

NewFile::~NewFile() {
    if (!stream_)
        return;
    zelIODestroyStdStream(stream_);
    DeleteFileW(path_.c_str());
}

bool NewFile::PutInPlace() {
    if (!stream_)
        return false;
    const bool isComplete = IsCompleteFileStream(stream_);
    zelIODestroyStdStream(std::exchange(stream_, nullptr));
    if (isComplete &&
        MoveFileExW(path_.c_str(), target_.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH))
        return true;
    DeleteFileW(path_.c_str());
    return false;
}
