// Private: pictures, masks and seam maps parked in numbered files of the temporary folder. Files are written
// in the background; whatever reads or deletes one waits for the writers first.
#pragma once

#include "stitch/session/picture.h"

#include <array>
#include <climits>
#include <functional>
#include <future>
#include <string>
#include <utility>

class TempFileCache;

// A numbered file, deleted with this. It ends before its cache does.
class TempFile {
public:
    TempFile() = default;
    TempFile(TempFileCache& cache, int number) : cache_(&cache), number_(number) {}
    TempFile(TempFile&& other) noexcept { *this = std::move(other); }
    TempFile& operator=(TempFile&& other) noexcept {
        std::swap(cache_, other.cache_);
        std::swap(number_, other.number_);
        return *this;
    }
    ~TempFile();
    operator int() const& { return number_; } // -1 when there is none
    operator int() && = delete;

private:
    TempFileCache* cache_ = nullptr;
    int number_ = -1;
};

struct ParkedPicture {
    TempFile image, mask;
};

class TempFileCache {
public:
    TempFileCache() = default;
    // The folder stays while other stitches use it.
    ~TempFileCache();

    // Makes the folder when it is missing; all stitches of the user share it. The first of them deletes
    // what a killed program has left there. Throws kStitchFailed.
    void MakeFolder();

    // These copy or take what they are given, and write it in the background.
    ParkedPicture Park(const CImage& tile, const CoverageMask& mask);
    TempFile ParkWords(std::vector<uint16_t> words, int width, int height);

    // The first two read a part. That of a mask begins at a multiple of 8, and a picture was as large as the
    // whole. A file that is lost is kStitchNoMemory.
    CImage LoadImage(int number, SIZE whole, const RECT& part);
    CoverageMask LoadMask(int number, const RECT& part);
    std::vector<uint16_t> LoadWords(int number, int& width, int& height);

    void WaitForWriters();

private:
    friend TempFile;
    using Path = std::array<char, PATH_MAX>;

    // Takes no memory: it is needed where that has run out, too.
    Path PathOf(int number) const;
    // A new empty file. Throws kStitchFailed.
    TempFile Reserve();
    // Gives the file up when it can't be written.
    TempFile Write(std::function<void(const char* path)> write);

    std::string folder_;  // ends in a separator
    int folderLock_ = -1; // the open folder: every living stitch has a shared lock on it
    std::vector<std::future<void>> writers_;
};
