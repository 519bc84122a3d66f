// The file behind a paging heap.
#include "outside/zelsys/page_file.h"

#include "platform/kernel/temporary_files.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

int OpenUnnamed(const std::string& folder) {
    int file = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
    if (file >= 0)
        return file;
    // Not every file system has files without a name.
    std::string name = folder + "/paging-XXXXXX";
    // mkostemp puts the chosen name into the string, and unlink takes it from there. The open
    // descriptor keeps the file usable without a name.
    file = mkostemp(name.data(), O_CLOEXEC);
    if (file >= 0)
        unlink(name.c_str());
    return file;
}

// Unlike reading a picture file, moving 0 bytes is a failure here: a range counts only when it is
// whole. Interrupted calls are repeated.
template <class Transfer>
bool MoveAll(size_t bytes, Transfer transfer) {
    for (size_t done = 0; done < bytes;) {
        ssize_t moved = transfer(done, bytes - done);
        if (moved <= 0 && !(moved < 0 && errno == EINTR))
            return false;
        done += moved > 0 ? static_cast<size_t>(moved) : 0;
    }
    return true;
}

} // namespace

void PageFile::Close() {
    if (file_ >= 0)
        close(file_);
    file_ = -1;
    end_ = 0;
    spare_.clear();
}

bool PageFile::Open() {
    if (file_ < 0) // paging into memory would gain nothing
        file_ = OpenUnnamed(FolderOnDisk(folder_));
    return file_ >= 0;
}

// Takes the latest released range of exactly this size, or else extends the file. Ranges are
// neither split nor joined.
int64_t PageFile::Reserve(size_t bytes) {
    if (!Open())
        return kNoPlace;
    auto spare = spare_.find(bytes);
    if (spare != spare_.end() && !spare->second.empty()) {
        int64_t place = spare->second.back();
        spare->second.pop_back();
        return place;
    }
    int64_t place = end_;
    end_ += static_cast<int64_t>(bytes);
    return place;
}

// The hole keeps the file's length, so other ranges stay where they are and this place can be
// handed out again.
void PageFile::Release(int64_t place, size_t bytes) {
    fallocate(file_, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, place, static_cast<off_t>(bytes));
    spare_[bytes].push_back(place);
}

bool PageFile::Write(int64_t place, const void* from, size_t bytes) {
    return MoveAll(bytes, [&](size_t done, size_t left) {
        return pwrite(file_, static_cast<const char*>(from) + done, left, place + static_cast<off_t>(done));
    });
}

bool PageFile::Read(int64_t place, void* to, size_t bytes) {
    return MoveAll(bytes, [&](size_t done, size_t left) {
        return pread(file_, static_cast<char*>(to) + done, left, place + static_cast<off_t>(done));
    });
}

void* PageFile::Map(int64_t place, size_t bytes) {
    // Without its disk space a write into the mapping could end the process.
    if (fallocate(file_, 0, place, static_cast<off_t>(bytes)) != 0)
        return nullptr;
    // The offset of a mapping must be a multiple of the page size. Places are sums of reserved
    // sizes, so this relies on the heap reserving whole pages only. The caller takes the mapping
    // down with munmap.
    void* memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED, file_, place);
    return memory == MAP_FAILED ? nullptr : memory;
}
