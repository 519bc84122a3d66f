/*
 * Lets libtiff work on a ZelIOStream through callbacks that receive the TiffFile's Client as their
 * handle. The constructor opens the file with options of its own, so messages are swallowed for
 * this file without touching libtiff's global handlers. Reads and writes pass through one loop
 * that cuts them into parts, and a short write leaves a mark in the Client that outlasts the call.
 */
#include "codec/tiff/tiff_library.h"

#include "codec/io/streams.h"
#include "platform/errors.h"

#include <algorithm>

namespace {

// Libtiff asks for this much at once only when a file lies.
constexpr tmsize_t kLargestBlock = tmsize_t{2} << 30;

// Fields that other programs write for titles, key words and ratings.
const TIFFFieldInfo kFields[] = {
    {40091, TIFF_VARIABLE2, TIFF_VARIABLE2, TIFF_BYTE, FIELD_CUSTOM, 1, 1, const_cast<char*>("XPTitle")},
    {40092, TIFF_VARIABLE2, TIFF_VARIABLE2, TIFF_BYTE, FIELD_CUSTOM, 1, 1, const_cast<char*>("XPComment")},
    {40093, TIFF_VARIABLE2, TIFF_VARIABLE2, TIFF_BYTE, FIELD_CUSTOM, 1, 1, const_cast<char*>("XPAuthor")},
    {40094, TIFF_VARIABLE2, TIFF_VARIABLE2, TIFF_BYTE, FIELD_CUSTOM, 1, 1, const_cast<char*>("XPKeywords")},
    {40095, TIFF_VARIABLE2, TIFF_VARIABLE2, TIFF_BYTE, FIELD_CUSTOM, 1, 1, const_cast<char*>("XPSubject")},
    {18246, 1, 1, TIFF_SHORT, FIELD_CUSTOM, 1, 0, const_cast<char*>("Rating")},
};

TiffFile::Client& ClientOf(thandle_t handle) {
    return *static_cast<TiffFile::Client*>(handle);
}

// Stream calls count in 32 bits, so a larger request goes in parts of at most 1 GiB: 2.5 GiB
// become 1, 1 and 0.5. The first short part ends the loop, and the sum so far is returned.
template <class Move>
tmsize_t MoveBytes(tmsize_t count, Move move) {
    tmsize_t done = 0;
    while (done < count) {
        const auto part = static_cast<uint32_t>(std::min<tmsize_t>(count - done, 1 << 30));
        const uint32_t moved = move(done, part);
        done += moved;
        if (moved != part)
            break;
    }
    return done;
}

tmsize_t Read(thandle_t handle, void* to, tmsize_t count) {
    ZelIOStream* stream = ClientOf(handle).stream;
    return MoveBytes(count, [&](tmsize_t done, uint32_t part) {
        return std::min(CodecStreamRead(stream, static_cast<uint8_t*>(to) + done, part), part);
    });
}

tmsize_t Write(thandle_t handle, void* from, tmsize_t count) {
    ZelIOStream* stream = ClientOf(handle).stream;
    const tmsize_t done = MoveBytes(count, [&](tmsize_t at, uint32_t part) {
        return std::min(CodecStreamWrite(stream, static_cast<uint8_t*>(from) + at, part), part);
    });
    // Once set, the mark stays, so a later good write cannot hide an earlier short one.
    ClientOf(handle).writeFailed |= done != count;
    return done;
}

toff_t Seek(thandle_t handle, toff_t offset, int origin) {
    return static_cast<toff_t>(
        CodecStreamSeek(ClientOf(handle).stream, static_cast<int64_t>(offset), origin));
}

// Measuring may move the stream, so the position is put back for libtiff's next read or write.
toff_t Size(thandle_t handle) {
    ZelIOStream* stream = ClientOf(handle).stream;
    const int64_t position = stream->seek(stream, 0, 1);
    const int64_t size = CodecStreamSize(stream);
    stream->seek(stream, position, 0);
    return static_cast<toff_t>(size);
}

// A result other than 0 tells libtiff that the message is dealt with and keeps it from the global
// handler.
int Ignore(TIFF*, void*, const char*, const char*, va_list) {
    return 1;
}

} // namespace

TiffFile::TiffFile(ZelIOStream* stream, const char* mode) : client_(new Client{stream, false}) {
    const std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> options(TIFFOpenOptionsAlloc(),
                                                                               TIFFOpenOptionsFree);
    if (!options)
        throw CodedError(kErrorMemory);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), Ignore, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), Ignore, nullptr);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), kLargestBlock);
    // libtiff reads the header from wherever the stream stands.
    CodecStreamRewind(stream);
    tiff_ = TIFFClientOpenExt(
        "", mode, client_.get(), Read, Write, Seek, [](thandle_t) { return 0; }, Size, nullptr, nullptr,
        options.get());
    if (!tiff_)
        throw CodedError(kErrorUnsupported);
    // libtiff refuses to set a tag it does not know, so a writer needs these before it sets the
    // first one.
    if (*mode == 'w')
        TIFFMergeFieldInfo(tiff_, kFields, static_cast<uint32_t>(std::size(kFields)));
}
