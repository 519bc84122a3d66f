/*
 * Lets libjpeg read from and write to a ZelIOStream through 64 KiB buffers. An error in the
 * library jumps back to the Try that made the call, which then returns false, so library calls
 * that can fail belong inside a Try. The progress monitor takes the same way out to end a decoding
 * that was interrupted or has too many scans. ReadHeader has to succeed before HeldBytes means
 * anything, since the block counts come from the header.
 */
#include "codec/io/jpeg_library.h"

#include "codec/format_plug.h"
#include "platform/background_work.h"
#include "platform/errors.h"
#include "platform/system/memory.h"

#include <jerror.h>

namespace {

// A block takes at least a bit. In the way of coding that hardly anybody uses, a picture with anything on it
// has up to 18 blocks a byte, and one of a single colour thousands: that may only be small.
constexpr int64_t kMostBlocksPerFileByte = 8, kMostArithmeticBlocksPerFileByte = 100;
// With 64 samples each, that is a grey picture of 4096 x 4096: 512 * 512 = 262144 blocks.
constexpr int64_t kMostUniformBlocks = 1 << 18;
// Cameras write about ten scans; a hostile file can hold so many that decoding takes hours.
constexpr int kMostScans = 500;

// The cast holds because decoder and encoder both point info.err at a JpegErrors.
[[noreturn]] void JumpBack(j_common_ptr info) {
    longjmp(static_cast<JpegErrors*>(info->err)->back, 1);
}

void WatchProgress(j_common_ptr info) {
    // The cast to a decompressor is valid only after is_decompressor was tested. Scan 500 still
    // passes, and 501 ends the decoding.
    if (IsInterrupted() ||
        (info->is_decompressor && reinterpret_cast<j_decompress_ptr>(info)->input_scan_number > kMostScans))
        JumpBack(info);
}

} // namespace

JpegErrors::JpegErrors() {
    // Fills in all the handlers, so it must come before those replaced below.
    jpeg_std_error(this);
    error_exit = [](j_common_ptr info) {
        const auto* errors = static_cast<JpegErrors*>(info->err);
        // Returning lets libjpeg carry on after the error, which its other errors don't allow for.
        if (errors->allowTwoStarts && errors->msg_code == JERR_SOI_DUPLICATE)
            return;
        JumpBack(info);
    };
    // Negative levels are warnings and the rest are traces. IsCut depends on this count.
    emit_message = [](j_common_ptr info, int level) { info->err->num_warnings += level < 0; };
    output_message = [](j_common_ptr) {};
}

// ---- Decoder

void JpegDecoder::Create() {
    KeepPictures();
    // Must be set before the library is first called, as creation already reports through it.
    // Creation clears most of the struct but keeps this, so `progress` is set only afterwards.
    info.err = &errors_;
    if (!Try([&] { jpeg_create_decompress(&info); }))
        throw CodedError(kErrorMemory);
    progress_.progress_monitor = WatchProgress;
    info.progress = &progress_;
}

JpegDecoder::JpegDecoder(ZelIOStream* stream) {
    Create();
    source_.stream = stream;
    source_.next_input_byte = source_.buffer;
    // An empty buffer makes libjpeg call Fill before it reads anything.
    source_.bytes_in_buffer = 0;
    source_.init_source = [](j_decompress_ptr) {};
    source_.fill_input_buffer = Fill;
    source_.skip_input_data = Skip;
    source_.resync_to_restart = jpeg_resync_to_restart;
    source_.term_source = [](j_decompress_ptr) {};
    info.src = &source_;
}

JpegDecoder::JpegDecoder(const void* bytes, size_t count) {
    Create();
    if (count == 0 || !Try([&] { jpeg_mem_src(&info, static_cast<const JOCTET*>(bytes), count); })) {
        // The destructor doesn't run for an object whose constructor throws, so the library's
        // memory is released here.
        jpeg_destroy_decompress(&info);
        throw CodedError(kErrorUnknown);
    }
}

JpegDecoder::~JpegDecoder() {
    jpeg_destroy_decompress(&info);
}

boolean JpegDecoder::Fill(j_decompress_ptr info) {
    auto& source = *static_cast<Source*>(info->src);
    size_t count = source.stream->read(source.stream, source.buffer, sizeof source.buffer);
    // A count above the buffer's size, such as -1 taken as unsigned, is handled like the end of
    // the stream.
    if (count == 0 || count > sizeof source.buffer) {
        // The end is missing; the rows that are there can still be had.
        source.buffer[0] = 0xFF;
        source.buffer[1] = JPEG_EOI;
        count = 2;
        // Fill can be called again after the end. Only the first time counts, so that later
        // warnings stand out against this number.
        if (!source.ended)
            source.warningsBeforeEnd = info->err->num_warnings;
        source.ended = true;
    }
    source.next_input_byte = source.buffer;
    source.bytes_in_buffer = count;
    return TRUE;
}

void JpegDecoder::Skip(j_decompress_ptr info, long count) {
    auto& source = *static_cast<Source*>(info->src);
    if (count <= 0)
        return;
    const size_t skipped = static_cast<size_t>(count);
    if (skipped <= source.bytes_in_buffer) {
        source.next_input_byte += skipped;
        source.bytes_in_buffer -= skipped;
        return;
    }
    // With 100 bytes buffered and 300 to skip, the stream moves on by 200, and the empty buffer
    // brings the next Fill.
    source.stream->seek(source.stream, static_cast<int64_t>(skipped - source.bytes_in_buffer), 1);
    source.bytes_in_buffer = 0;
}

bool JpegDecoder::ReadHeader(int64_t fileSize) {
    if (!Try([&] { jpeg_read_header(&info, TRUE); }))
        return false;
    const int64_t blocks = CountBlocks();
    if (info.arith_code && blocks <= kMostUniformBlocks)
        return true;
    const int64_t most = info.arith_code ? kMostArithmeticBlocksPerFileByte : kMostBlocksPerFileByte;
    // The limits are in blocks and the division below is in samples: 8 blocks are 512 samples, 100
    // are 6400.
    const int64_t mostPixels = MostPerFileByte(info.image_width, info.image_height, most * DCTSIZE2);
    // The quotient is the smallest file that could hold the picture. At 512 samples a byte, a
    // million blocks need 64,000,000 / 512 = 125,000 bytes.
    return blocks * DCTSIZE2 / mostPixels <= fileSize;
}

int64_t JpegDecoder::CountBlocks() const {
    int64_t blocks = 0;
    // Components can have different sizes: 16 x 16 pixels with colour at half resolution both ways
    // make 4 + 1 + 1 = 6 blocks.
    for (int i = 0; i < info.num_components; i++)
        blocks += int64_t{info.comp_info[i].width_in_blocks} * info.comp_info[i].height_in_blocks;
    return blocks;
}

int64_t JpegDecoder::HeldBytes() {
    // With several scans libjpeg keeps the coefficients of the whole picture, 128 bytes a block.
    // With a single scan it needs no such store.
    return jpeg_has_multiple_scans(&info) ? CountBlocks() * int64_t{sizeof(JBLOCK)} : 0;
}

int64_t JpegDecoder::Position() const {
    // The stream is ahead of the decoder by what is still buffered: at 65536 with 1000 bytes left,
    // the answer is 64536. Needs a decoder made from a stream, since the one over memory has none.
    return source_.stream->seek(source_.stream, 0, 1) - static_cast<int64_t>(source_.bytes_in_buffer);
}

// ---- Encoder

JpegEncoder::JpegEncoder(ZelIOStream* stream) {
    info.err = &errors_;
    if (!Try([&] { jpeg_create_compress(&info); }))
        throw CodedError(kErrorMemory);
    destination_.stream = stream;
    destination_.init_destination = [](j_compress_ptr info) {
        auto& to = *static_cast<Destination*>(info->dest);
        to.next_output_byte = to.buffer;
        to.free_in_buffer = sizeof to.buffer;
    };
    destination_.empty_output_buffer = [](j_compress_ptr info) -> boolean {
        auto& to = *static_cast<Destination*>(info->dest);
        // The whole buffer goes out, whatever free_in_buffer says, because libjpeg calls this only
        // when it is full.
        if (to.stream->write(to.stream, to.buffer, sizeof to.buffer) != sizeof to.buffer)
            ERREXIT(info, JERR_FILE_WRITE);
        to.next_output_byte = to.buffer;
        to.free_in_buffer = sizeof to.buffer;
        return TRUE;
    };
    destination_.term_destination = [](j_compress_ptr info) {
        auto& to = *static_cast<Destination*>(info->dest);
        // What is left since the last full buffer: 60000 bytes free of 65536 leave 5536 to write.
        // This runs when compression is finished, so a picture given up earlier doesn't get its
        // last bytes.
        const auto rest = static_cast<uint32_t>(sizeof to.buffer - to.free_in_buffer);
        if (rest > 0 && to.stream->write(to.stream, to.buffer, rest) != rest)
            ERREXIT(info, JERR_FILE_WRITE);
    };
    info.dest = &destination_;
}
