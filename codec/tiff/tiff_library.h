// Private: libtiff over streams, silent.
#pragma once

#include "codec/codec.h"

#include <memory>

#include <tiffio.h>

// An open TIFF file. libtiff frees itself with it and leaves the stream alone.
class TiffFile {
public:
    // A mode of TIFFOpen. Raises when libtiff refuses the stream.
    TiffFile(ZelIOStream* stream, const char* mode);
    ~TiffFile() { TIFFClose(tiff_); }
    TiffFile(const TiffFile&) = delete;
    TiffFile& operator=(const TiffFile&) = delete;

    TIFF* Get() const { return tiff_; }
    ZelIOStream* Stream() const { return client_->stream; }
    // Whether a write fell short at any time.
    bool WriteFailed() const { return client_->writeFailed; }

    // A field of the directory, or what the standard says when it is missing.
    template <class Value>
    Value Field(uint32_t tag) const {
        Value value{};
        TIFFGetFieldDefaulted(tiff_, tag, &value);
        return value;
    }

    struct Client {
        ZelIOStream* stream;
        bool writeFailed;
    };

private:
    std::unique_ptr<Client> client_;
    TIFF* tiff_;
};
