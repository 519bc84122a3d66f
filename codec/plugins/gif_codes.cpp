/*
 * Turns the coded data of a GIF picture into pixels and pixels into coded data, using a table of
 * pixel runs that both sides build from the codes as they go. The decoder draws bytes from
 * length-prefixed blocks, codes from bytes and pixels from codes; the encoder goes the opposite
 * way and appends to the caller's vector. Both must widen their codes and restart the table at the
 * same points, or what follows is misread. Finish has to come after the last Write, since it sends
 * the run still held back.
 */
#include "codec/plugins/gif_codes.h"

#include <utility>

namespace {

constexpr int kWidestCode = 12;

}

// ---- Decoding

GifDecoder::GifDecoder(StreamReader reader) : reader_(std::move(reader)), codeSize_(reader_.Next()) {
    if (codeSize_ < 1 || codeSize_ > 8)
        throw CodedError(kErrorDecode);
    for (int i = 0; i < 1 << codeSize_; i++) {
        first_[i] = last_[i] = static_cast<uint8_t>(i);
        length_[i] = 1;
    }
    Clear();
}

// Old entries may stay in the tables, since Read refuses codes beyond next_. For a code size of 8,
// clear is 256, the end code 257, and new codes start at 258 with 9 bits.
void GifDecoder::Clear() {
    width_ = codeSize_ + 1;
    next_ = (1 << codeSize_) + 2;
    previous_ = -1;
}

int GifDecoder::NextByte() {
    if (blockLeft_ == 0) {
        blockLeft_ = reader_.Next();
        // Some writers leave empty blocks inside the data.
        if (blockLeft_ == 0)
            blockLeft_ = 254;
    }
    blockLeft_--;
    const int byte = reader_.Next();
    if (byte < 0)
        throw CodedError(kErrorDecode);
    return byte;
}

int GifDecoder::NextCode() {
    while (bitCount_ < width_) {
        bits_ |= static_cast<uint32_t>(NextByte()) << bitCount_;
        bitCount_ += 8;
    }
    const int code = bits_ & ((1 << width_) - 1);
    bits_ >>= width_;
    bitCount_ -= width_;
    return code;
}

// Follows the prefixes from the last pixel to the first, hence the backward writing. It ends
// because a prefix is always smaller than the code it belongs to.
void GifDecoder::Unfold(int code, uint8_t* end) const {
    const int clear = 1 << codeSize_;
    while (code >= clear) {
        *--end = last_[code];
        code = prefix_[code];
    }
    *--end = static_cast<uint8_t>(code);
}

void GifDecoder::Read(uint8_t* to, size_t count) {
    const int clear = 1 << codeSize_;
    const size_t kept = std::min(count, pendingEnd_ - pendingAt_);
    std::memcpy(to, pending_ + pendingAt_, kept);
    pendingAt_ += kept;
    for (size_t done = kept; done < count;) {
        const int code = NextCode();
        if (code == clear) {
            Clear();
            continue;
        }
        // A new code is the previous one and the first pixel of this one, which may be the new code itself.
        const bool isNew = code == next_ && previous_ >= 0 && next_ < kMostGifCodes;
        if (code == clear + 1 || (code >= next_ && !isNew) || (previous_ < 0 && code > clear))
            throw CodedError(kErrorDecode);
        if (previous_ >= 0 && next_ < kMostGifCodes) {
            prefix_[next_] = static_cast<uint16_t>(previous_);
            first_[next_] = first_[previous_];
            // With code size 2, let the first codes be 1 and 6: 6 equals next_ and has no entry
            // yet, so it becomes run 1 plus that run's first pixel, giving 1, 1.
            last_[next_] = first_[isNew ? previous_ : code];
            length_[next_] = length_[previous_] + 1;
            next_++;
            if (next_ == 1 << width_ && width_ < kWidestCode)
                width_++;
        }
        previous_ = code;

        const size_t length = length_[code];
        if (length <= count - done) {
            Unfold(code, to + done + length);
            done += length;
        } else {
            // If 2 pixels are still wanted and the code holds 5, all 5 go to pending_, 2 are
            // copied and the next Read starts with the other 3.
            Unfold(code, pending_ + length);
            pendingAt_ = count - done;
            pendingEnd_ = length;
            std::memcpy(to + done, pending_, pendingAt_);
            done = count;
        }
    }
}

// ---- Encoding

GifEncoder::GifEncoder(int codeSize, std::vector<uint8_t>& out) : out_(out), codeSize_(codeSize) {
    Clear();
    Put(1 << codeSize_);
}

void GifEncoder::Clear() {
    // A negative code marks a free slot, so prefix_ and pixel_ need no reset.
    std::fill(std::begin(code_), std::end(code_), int16_t{-1});
    width_ = codeSize_ + 1;
    limit_ = (1 << width_) - 1;
    next_ = (1 << codeSize_) + 2;
}

void GifEncoder::PutByte(uint8_t byte) {
    block_[blockBytes_++] = byte;
    if (blockBytes_ < 255)
        return;
    out_.push_back(255);
    out_.insert(out_.end(), block_, block_ + 255);
    blockBytes_ = 0;
}

void GifEncoder::Put(int code) {
    bits_ |= static_cast<uint32_t>(code) << bitCount_;
    for (bitCount_ += width_; bitCount_ >= 8; bitCount_ -= 8) {
        PutByte(static_cast<uint8_t>(bits_));
        bits_ >>= 8;
    }
    // Tested after the code is written, to keep step with the decoder: 9 bits become 10 once next_
    // is 512. At 12 bits the limit is never passed, as next_ stops at 4096.
    if (next_ > limit_) {
        width_++;
        limit_ = width_ == kWidestCode ? kMostGifCodes : (1 << width_) - 1;
    }
}

void GifEncoder::Write(const uint8_t* pixels, size_t count) {
    const int mask = (1 << codeSize_) - 1;
    for (size_t i = 0; i < count; i++) {
        const int pixel = pixels[i] & mask;
        if (pendingCode_ == kNone) {
            pendingCode_ = pixel;
            continue;
        }
        int slot = pendingCode_ + (pixel << 4);
        if (slot >= kSlots)
            slot -= kSlots;
        // kSlots is prime, so a stride from 1 to 5002 can reach every slot, and 4096 codes cannot
        // fill them all; the search therefore ends.
        const int stride = slot == 0 ? 1 : kSlots - slot;
        while (code_[slot] >= 0 && (prefix_[slot] != pendingCode_ || pixel_[slot] != pixel)) {
            slot -= stride;
            if (slot < 0)
                slot += kSlots;
        }
        if (code_[slot] >= 0) {
            pendingCode_ = code_[slot];
            continue;
        }
        Put(pendingCode_);
        if (next_ >= kMostGifCodes) {
            Put(1 << codeSize_);
            Clear();
        } else {
            code_[slot] = static_cast<int16_t>(next_++);
            prefix_[slot] = static_cast<uint16_t>(pendingCode_);
            pixel_[slot] = static_cast<uint8_t>(pixel);
        }
        pendingCode_ = pixel;
    }
}

void GifEncoder::Finish() {
    if (pendingCode_ != kNone)
        Put(pendingCode_);
    Put((1 << codeSize_) + 1);
    // Put leaves fewer than 8 bits, so one last byte, padded with zeros, takes them.
    if (bitCount_ > 0)
        PutByte(static_cast<uint8_t>(bits_));
    if (blockBytes_ > 0) {
        out_.push_back(static_cast<uint8_t>(blockBytes_));
        out_.insert(out_.end(), block_, block_ + blockBytes_);
    }
    out_.push_back(0);
}
