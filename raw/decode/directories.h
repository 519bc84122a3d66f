// Private to raw/. The directories of a DNG file and their fields, as views of the file's bytes.
//
// The whole reader raises a CodedError with kIspDamagedFile or kIspUnsupportedFile; the exports catch it.
#pragma once

#include "platform/bytes.h"
#include "raw/decode/tags.h"
#include "raw/records.h"

#include <string_view>
#include <vector>

namespace raw::dng {

using FileBytes = BoundedBytes<kIspDamagedFile>;

inline void RequireSound(bool condition) {
    if (!condition)
        throw CodedError(kIspDamagedFile);
}

inline void RequireSupported(bool condition) {
    if (!condition)
        throw CodedError(kIspUnsupportedFile);
}

// The values of one tag. An absent tag has none.
struct Field {
    FileBytes bytes{nullptr, 0};
    uint16_t type = 0;
    uint32_t count = 0;

    explicit operator bool() const { return count > 0; }
    // Always finite and within 2^32 either way; what is no number counts as 0.
    double Real(uint32_t index = 0, double absent = 0) const;
    // Rounded; a negative value counts as 0.
    uint32_t Whole(uint32_t index = 0, uint32_t absent = 0) const;
    // Without its zero and trailing blanks.
    std::string_view Text() const;
};

class Directory {
public:
    Directory(FileBytes file, uint32_t offset);

    Field operator[](Tag tag) const;
    uint32_t Whole(Tag tag, uint32_t absent = 0) const { return (*this)[tag].Whole(0, absent); }
    const FileBytes& File() const { return file_; }
    uint32_t NextOffset() const;
    void CheckValuesLieInFile() const;

private:
    Field FieldAt(size_t entry) const;

    FileBytes file_, entries_;
    uint64_t end_;
};

// The main chain and all sub-directories; the first is directory 0. Refuses what is not a DNG.
std::vector<Directory> ReadDirectories(std::span<const uint8_t> file);

const Directory& RawDirectory(const std::vector<Directory>& directories);

} // namespace raw::dng
