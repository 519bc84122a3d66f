// Private: libjpeg over streams. Its errors come back to the step that called it, which must not own
// anything: they jump over whatever is between.
#pragma once

#include "codec/codec.h"

#include <csetjmp>
#include <cstddef>
#include <cstdio>

#include <jpeglib.h>

struct JpegErrors : jpeg_error_mgr {
    JpegErrors();
    jmp_buf back;
    bool allowTwoStarts = false; // some files begin twice and are fine
};

template <class Step>
[[nodiscard]] bool TryJpeg(JpegErrors& errors, Step step) {
    if (setjmp(errors.back))
        return false;
    step();
    return true;
}

class JpegDecoder {
public:
    // Reads from where the stream stands, or from memory. Both must outlive the decoder.
    explicit JpegDecoder(ZelIOStream* stream);
    JpegDecoder(const void* bytes, size_t count);
    ~JpegDecoder();
    JpegDecoder(const JpegDecoder&) = delete;
    JpegDecoder& operator=(const JpegDecoder&) = delete;

    template <class Step>
    [[nodiscard]] bool Try(Step step) {
        return TryJpeg(errors_, step);
    }
    // False also when the picture is larger than `fileSize` bytes can hold.
    [[nodiscard]] bool ReadHeader(int64_t fileSize);
    // What must be in memory at once before the first row comes.
    int64_t HeldBytes();
    // Where the stream goes on behind what was decoded.
    int64_t Position() const;
    // Whether the stream ended within the picture. Some cameras' whole files draw warnings too, but earlier.
    bool IsCut() const { return source_.ended && errors_.num_warnings > source_.warningsBeforeEnd; }
    void AllowTwoStarts() { errors_.allowTwoStarts = true; }

    jpeg_decompress_struct info{};

private:
    struct Source : jpeg_source_mgr {
        ZelIOStream* stream = nullptr;
        bool ended = false;
        long warningsBeforeEnd = 0;
        JOCTET buffer[64 * 1024];
    };
    static boolean Fill(j_decompress_ptr info);
    static void Skip(j_decompress_ptr info, long count);
    void Create();
    int64_t CountBlocks() const;

    JpegErrors errors_;
    jpeg_progress_mgr progress_{};
    Source source_;
};

class JpegEncoder {
public:
    // Writes to where the stream stands.
    explicit JpegEncoder(ZelIOStream* stream);
    ~JpegEncoder() { jpeg_destroy_compress(&info); }
    JpegEncoder(const JpegEncoder&) = delete;
    JpegEncoder& operator=(const JpegEncoder&) = delete;

    template <class Step>
    [[nodiscard]] bool Try(Step step) {
        return TryJpeg(errors_, step);
    }

    jpeg_compress_struct info{};

private:
    struct Destination : jpeg_destination_mgr {
        ZelIOStream* stream = nullptr;
        JOCTET buffer[64 * 1024];
    };

    JpegErrors errors_;
    Destination destination_;
};
