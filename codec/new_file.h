// A file in the making. It is written beside its target and takes the target's place when it is finished, so
// that a full disk, a cancel or a crash leaves the old file as it was.
#pragma once

#include "codec/codec.h"

#include <string>

class NewFile {
public:
    explicit NewFile(const char16_t* target);
    // Removes what was not put in place.
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    // Null when no file can be made there.
    ZelIOStream* Stream() const { return stream_; }
    // Closes the stream. False when the target could not be replaced; it is untouched then.
    bool PutInPlace();

private:
    std::u16string target_, path_;
    ZelIOStream* stream_ = nullptr;
};
