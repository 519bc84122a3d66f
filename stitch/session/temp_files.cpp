#include "stitch/session/temp_files.h"

#include "platform/byte_record.h"
#include "platform/bytes.h"
#include "platform/kernel/files.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"
#include "stitch/session/file.h"
#include "stitch/session/layer.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstring>
#include <dirent.h>
#include <memory>
#include <sys/file.h>
#include <sys/stat.h>
#include <utility>

namespace {

// Shared by all stitches of the process, so that their files never meet.
std::atomic<int> nextNumber{0};

// Each writer holds a copy of a picture: more of them would fill the memory sooner than the disk empties it.
constexpr size_t kMaximumWriters = 4;

constexpr size_t kMaskHead = 28, kWordsHead = 8; // bytes

// A picture's file holds upright strips of it, one above the other: of wide rows each would have to be read
// by itself.
int StripWidth(int width) {
    constexpr int kMost = 256;
    return static_cast<int>(DivideUp(width, DivideUp(width, kMost)));
}

CImage CutIntoStrips(const CImage& picture) {
    const int width = StripWidth(picture.Width()), height = picture.Height();
    CImage strips;
    strips.Create(width, height * static_cast<int>(DivideUp(picture.Width(), width)));
    ForRows(0, height, [&](int y) {
        for (int left = 0, at = y; left < picture.Width(); left += width, at += height)
            std::copy_n(picture.Row(y) + kChannels * left,
                        kChannels * std::min(width, picture.Width() - left), strips.Row(at));
    });
    return strips;
}

void DeleteNumberedFiles(int folder) {
    const std::unique_ptr<DIR, int (*)(DIR*)> list(fdopendir(openat(folder, ".", O_RDONLY | O_CLOEXEC)),
                                                   closedir);
    while (const dirent* file = list ? readdir(list.get()) : nullptr)
        if (file->d_name[std::strspn(file->d_name, "0123456789")] == 0)
            unlinkat(folder, file->d_name, 0);
}

// Whether the path still leads to the open folder.
bool IsOpenAs(int folder, const std::string& path) {
    struct stat open {
    }, there{};
    return fstat(folder, &open) == 0 && stat(path.c_str(), &there) == 0 && open.st_ino == there.st_ino;
}

} // namespace

TempFile::~TempFile() {
    if (number_ < 0)
        return;
    cache_->WaitForWriters();
    unlink(cache_->PathOf(number_).data());
}

TempFileCache::~TempFileCache() {
    WaitForWriters();
    if (folderLock_ < 0)
        return;
    if (flock(folderLock_, LOCK_EX | LOCK_NB) == 0)
        rmdir(folder_.c_str());
    close(folderLock_);
}

void TempFileCache::MakeFolder() {
    // Once it is known the path stays as it is: writers at work read it.
    if (folder_.empty()) {
        char16_t temporary[MAX_PATH];
        if (GetTempPathW(MAX_PATH, temporary) >= MAX_PATH)
            throw CodedError(kStitchFailed);
        folder_ = ToHostPath(temporary).native() + "QNT_Tmp/";
    }
    const std::string path = folder_.substr(0, folder_.size() - 1); // or a link would be followed
    // Another stitch that ends takes the folder with it until this one has joined.
    while (mkdir(path.c_str(), 0700) == 0 || errno == EEXIST) {
        if (IsOpenAs(folderLock_, path))
            return;
        close(folderLock_);
        folderLock_ = OpenFile(path.c_str(), O_RDONLY | O_DIRECTORY);
        if (folderLock_ < 0 && errno != ENOENT)
            break;
        if (flock(folderLock_, LOCK_EX | LOCK_NB) == 0)
            DeleteNumberedFiles(folderLock_);
        flock(folderLock_, LOCK_SH);
    }
    throw CodedError(kStitchFailed);
}

TempFileCache::Path TempFileCache::PathOf(int number) const {
    Path path;
    std::snprintf(path.data(), path.size(), "%s%d", folder_.c_str(), number);
    return path;
}

TempFile TempFileCache::Reserve() {
    for (;;) {
        const int number = nextNumber++;
        if (const int file = OpenFile(PathOf(number).data(), O_WRONLY | O_CREAT | O_EXCL); file >= 0) {
            close(file);
            return {*this, number};
        }
        if (errno == ENOENT) // somebody tidied up
            MakeFolder();
        else if (errno != EEXIST)
            throw CodedError(kStitchFailed);
    }
}

TempFile TempFileCache::Write(std::function<void(const char* path)> write) {
    TempFile file = Reserve();
    if (writers_.size() >= kMaximumWriters) {
        writers_.front().wait();
        writers_.erase(writers_.begin());
    }
    const auto task = [path = PathOf(file),
                       write = std::make_shared<std::function<void(const char*)>>(std::move(write))] {
        try {
            (*write)(path.data());
        } catch (const std::exception&) {
            // A part of a file would serve nobody, and only keep a full disk full. Whoever reads it learns
            // that it is missing. The empty file stays: another program would be given its number, and lose
            // that file when this one is deleted.
            close(OpenFile(path.data(), O_WRONLY | O_TRUNC));
        }
        *write = nullptr; // with the copy: the writer is only asked about when somebody waits
    };
    // Without a further thread, whoever waits for it does it. std::async empties what it is given before it
    // notices, so that gets a copy.
    writers_.push_back(std::async(task));
    return file;
}

void TempFileCache::WaitForWriters() {
    for (std::future<void>& writer : writers_)
        writer.wait();
    writers_.clear();
}

ParkedPicture TempFileCache::Park(const CImage& tile, const CoverageMask& mask) {
    const auto strips = std::make_shared<CImage>(CutIntoStrips(tile));
    return {Write([strips](const char* path) { strips->Save(FromHostPath(path)); }),
            Write([mask](const char* path) {
                ByteRecord head;
                for (const int32_t value : {mask.Width(), mask.Height(), mask.Stride(), mask.place.left,
                                            mask.place.top, mask.place.right, mask.place.bottom})
                    head.I32(value);
                File file(path, File::kWriting);
                file.Write(head.Get());
                file.Write(mask.Bits());
            })};
}

TempFile TempFileCache::ParkWords(std::vector<uint16_t> words, int width, int height) {
    return Write([words = std::move(words), width, height](const char* path) {
        File file(path, File::kWriting);
        file.Write(ByteRecord().I32(width).I32(height).Get());
        file.Write(words.data(), size_t(width) * height * sizeof(uint16_t));
    });
}

CImage TempFileCache::LoadImage(int number, SIZE whole, const RECT& part) {
    WaitForWriters();
    const std::u16string path = FromHostPath(PathOf(number).data());
    const int width = StripWidth(whole.cx);
    CImage loaded;
    loaded.Create(WidthOf(part), HeightOf(part));
    for (int strip = part.left / width; strip * width < part.right; ++strip) {
        const int left = strip * width, first = std::max<int>(part.left, left);
        const int last = std::min<int>(part.right, left + width);
        CImage read;
        read.Load(path.c_str(), strip * whole.cy + part.top, strip * whole.cy + part.bottom);
        if (!read.IsRgb24() || read.Width() != width || read.Height() != HeightOf(part))
            throw CodedError(kStitchNoMemory);
        for (int y = 0; y < HeightOf(part); ++y)
            std::copy_n(read.Row(y) + kChannels * (first - left), kChannels * (last - first),
                        loaded.Row(y) + kChannels * (first - part.left));
    }
    return loaded;
}

CoverageMask TempFileCache::LoadMask(int number, const RECT& part) {
    WaitForWriters();
    File file(PathOf(number).data(), O_RDONLY);
    const std::vector<uint8_t> bytes = file.ReadHead(kMaskHead);
    const BoundedBytes<kStitchNoMemory> head(bytes);
    const int width = head.I32(0), height = head.I32(4), stride = head.I32(8);
    if (!AreEqual(Intersect(part, {0, 0, width, height}), part) || stride != RowStride(width, 1))
        throw CodedError(kStitchNoMemory);
    file.ExpectBytes(kMaskHead + uint64_t(stride) * height);
    CoverageMask mask(WidthOf(part), HeightOf(part));
    std::vector<uint8_t> rows(size_t(stride) * HeightOf(part));
    file.Read(kMaskHead + uint64_t(stride) * part.top, rows.data(), rows.size());
    for (int row = 0; row < HeightOf(part); ++row)
        std::copy_n(&rows[size_t(stride) * row + part.left / 8], DivideUp(WidthOf(part), 8), mask.Row(row));
    return mask;
}

std::vector<uint16_t> TempFileCache::LoadWords(int number, int& width, int& height) {
    WaitForWriters();
    File file(PathOf(number).data(), O_RDONLY);
    const std::vector<uint8_t> bytes = file.ReadHead(kWordsHead);
    const BoundedBytes<kStitchNoMemory> head(bytes);
    width = head.I32(0);
    height = head.I32(4);
    if (width < 1 || height < 1)
        throw CodedError(kStitchNoMemory);
    file.ExpectBytes(kWordsHead + uint64_t(width) * height * sizeof(uint16_t));
    std::vector<uint16_t> values;
    ReserveInLargePages(values, size_t(width) * height);
    values.resize(size_t(width) * height);
    file.Read(kWordsHead, values.data(), values.size() * sizeof(uint16_t));
    return values;
}
