#include "stitch/session/temp_files.h"

#include "platform/kernel/files.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"
#include "stitch/session/file.h"
#include "stitch/session/host_callbacks.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <memory>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

using namespace stitch_files;

namespace {

// Shared by all stitches of the process, so that their files never meet.
std::atomic<int> nextNumber{0};

// Each writer holds a copy of a picture: more of them would fill the memory sooner than the disk empties it.
constexpr size_t kMaximumWriters = 3;

void DeleteNumberedFiles(int folder) {
    const std::unique_ptr<DIR, int (*)(DIR*)> list(fdopendir(openat(folder, ".", O_RDONLY | O_CLOEXEC)),
                                                   closedir);
    while (const dirent* file = list ? readdir(list.get()) : nullptr)
        if (file->d_name[std::strspn(file->d_name, "0123456789")] == 0)
            unlinkat(folder, file->d_name, 0);
}

} // namespace

TempFileCache::~TempFileCache() {
    WaitForWriters();
    LeaveFolder();
}

void TempFileCache::MakeFolder() {
    // Once it is known the path stays as it is: writers at work read it.
    if (folder_.empty()) {
        char16_t temporary[MAX_PATH];
        if (GetTempPathW(MAX_PATH, temporary) >= MAX_PATH)
            throw CodedError(kStitchFailed);
        folder_ = ToHostPath(temporary).native() + "QNT_Tmp/";
    }
    if (mkdir(folder_.c_str(), 0700) == 0)
        LeaveFolder(); // it is no longer the one that was joined
    else if (errno != EEXIST)
        throw CodedError(kStitchFailed);
    if (folderLock_ < 0)
        JoinFolder();
}

void TempFileCache::JoinFolder() {
    const std::string path = folder_.substr(0, folder_.size() - 1); // or a link would be followed
    folderLock_ = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (folderLock_ < 0)
        return;
    if (flock(folderLock_, LOCK_EX | LOCK_NB) == 0)
        DeleteNumberedFiles(folderLock_);
    flock(folderLock_, LOCK_SH);
}

void TempFileCache::LeaveFolder() {
    if (folderLock_ >= 0)
        close(std::exchange(folderLock_, -1));
}

void TempFileCache::RemoveFolder() {
    if (folderLock_ >= 0 && flock(folderLock_, LOCK_EX | LOCK_NB) == 0)
        rmdir(folder_.c_str());
    LeaveFolder();
}

std::array<char, PATH_MAX> TempFileCache::PathOf(int number) const {
    std::array<char, PATH_MAX> path;
    std::snprintf(path.data(), path.size(), "%s%d", folder_.c_str(), number);
    return path;
}

int TempFileCache::ReserveNumber() {
    for (;;) {
        const int number = nextNumber++;
        if (const int file = Open(PathOf(number).data(), O_WRONLY | O_CREAT | O_EXCL); file >= 0) {
            close(file);
            return number;
        }
        // Another stitch that ends may have taken the folder with it before this one had joined.
        if (errno == ENOENT)
            MakeFolder();
        else if (errno != EEXIST)
            throw CodedError(kStitchFailed);
    }
}

void TempFileCache::DeleteNumber(int& number) {
    if (number < 0)
        return;
    WaitForWriters();
    unlink(PathOf(std::exchange(number, -1)).data());
}

void TempFileCache::Delete(ParkedPicture& parked) {
    DeleteNumber(parked.image);
    DeleteNumber(parked.mask);
}

void TempFileCache::SaveImage(int number, const CImage& picture) const {
    picture.Save(FromHostPath(PathOf(number).data()));
}

CImage TempFileCache::LoadImage(int number, const RECT& part) {
    WaitForWriters();
    CImage loaded;
    loaded.Load(FromHostPath(PathOf(number).data()).c_str(), part);
    if (!loaded.IsRgb24())
        throw CodedError(kStitchNoMemory);
    return loaded;
}

void TempFileCache::SaveMask(int number, const CoverageMask& mask) const {
    uint8_t head[28];
    const RECT& place = mask.place;
    const int32_t words[7] = {mask.Width(), mask.Height(), mask.Stride(), place.left,
                              place.top,    place.right,   place.bottom};
    for (int i = 0; i < 7; ++i)
        Put(head + 4 * i, words[i]);
    File file(PathOf(number).data(), kWriting);
    file.Write(head, sizeof head);
    file.Write(mask.Bits(), mask.Bytes());
}

CoverageMask TempFileCache::LoadMask(int number, const RECT& part) {
    WaitForWriters();
    File file(PathOf(number).data(), O_RDONLY);
    uint8_t head[28];
    file.Read(head, sizeof head);
    const int width = Get(head), height = Get(head + 4);
    const int stride = Get(head + 8);
    if (width < 1 || IsEmpty(part) || !AreEqual(Intersect(part, {0, 0, width, height}), part) ||
        stride != RowStride(width, 1) || file.Size() < sizeof head + uint64_t(stride) * height)
        throw CodedError(kStitchNoMemory);
    CoverageMask mask(WidthOf(part), HeightOf(part));
    const int left = Get(head + 12), top = Get(head + 16);
    mask.place = Moved(part, left, top);
    std::vector<uint8_t> rows(size_t(stride) * HeightOf(part));
    file.ReadAt(sizeof head + uint64_t(stride) * part.top, rows.data(), rows.size());
    for (int row = 0; row < HeightOf(part); ++row)
        std::copy_n(&rows[size_t(stride) * row + part.left / 8], DivideUp(WidthOf(part), 8), mask.Row(row));
    return mask;
}

void TempFileCache::SaveWords(int number, const std::vector<uint16_t>& values, int width, int height) const {
    uint8_t head[8];
    Put(head, width);
    Put(head + 4, height);
    File file(PathOf(number).data(), kWriting);
    file.Write(head, sizeof head);
    file.Write(values.data(), size_t(width) * height * sizeof(uint16_t));
}

std::vector<uint16_t> TempFileCache::LoadWords(int number, int& width, int& height) {
    WaitForWriters();
    File file(PathOf(number).data(), O_RDONLY);
    uint8_t head[8];
    file.Read(head, sizeof head);
    width = Get(head);
    height = Get(head + 4);
    if (width < 1 || height < 1 || file.Size() < sizeof head + uint64_t(width) * height * sizeof(uint16_t))
        throw CodedError(kStitchNoMemory);
    std::vector<uint16_t> values;
    ReserveInLargePages(values, size_t(width) * height);
    values.resize(size_t(width) * height);
    file.Read(values.data(), values.size() * sizeof(uint16_t));
    return values;
}

void TempFileCache::Park(ParkedPicture& parked, const CImage& tile, CoverageMask mask) {
    auto picture = std::make_shared<CImage>();
    picture->Copy(tile);
    parked.image = ReserveNumber();
    parked.mask = ReserveNumber();
    StartWriter({parked.image, parked.mask}, [this, parked, picture, mask = std::move(mask)] {
        SaveImage(parked.image, *picture);
        SaveMask(parked.mask, mask);
    });
}

void TempFileCache::ParkWords(int& number, std::vector<uint16_t> words, int width, int height) {
    number = ReserveNumber();
    StartWriter({number}, [this, number = number, values = std::move(words), width, height] {
        SaveWords(number, values, width, height);
    });
}

void TempFileCache::StartWriter(std::vector<int> numbers, std::function<void()> write) {
    if (writers_.size() >= kMaximumWriters) {
        writers_.front().wait();
        writers_.erase(writers_.begin());
    }
    // Without a further thread, whoever waits for it does it.
    writers_.push_back(std::async([this, numbers = std::move(numbers), write = std::move(write)] {
        try {
            write();
        } catch (const std::exception&) {
            // A part of a file would serve nobody, and only keep a full disk full. Whoever reads it learns
            // that it is missing. The empty file stays: another program would be given its number, and lose
            // that file when this one is deleted.
            for (const int number : numbers)
                close(Open(PathOf(number).data(), O_WRONLY | O_TRUNC));
        }
    }));
}

void TempFileCache::WaitForWriters() {
    for (std::future<void>& writer : writers_)
        writer.wait();
    writers_.clear();
}
