// Private: the file behind a paging heap. It has no name, so it vanishes with the process whatever happens.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

class PageFile {
public:
    explicit PageFile(std::string folder) : folder_(std::move(folder)) {}
    PageFile(const PageFile&) = delete;
    PageFile& operator=(const PageFile&) = delete;
    ~PageFile() { Close(); }

    // Gives up the file with all that is in it.
    void Close();

    static constexpr int64_t kNoPlace = -1;

    // A range of the file for this many bytes; it takes up disk only once it is written. None when there is
    // no file to be had.
    int64_t Reserve(size_t bytes);
    // Gives the range and its disk space back.
    void Release(int64_t place, size_t bytes);

    bool Write(int64_t place, const void* from, size_t bytes);
    bool Read(int64_t place, void* to, size_t bytes);

    // Shows a range as memory that the system pages by itself. Its disk space is claimed first. Null on
    // failure.
    void* Map(int64_t place, size_t bytes);

private:
    bool Open();

    std::string folder_;
    int file_ = -1;
    int64_t end_ = 0;
    // Released ranges by size. Blocks of a picture nearly all have the same size.
    std::map<size_t, std::vector<int64_t>> spare_;
};
