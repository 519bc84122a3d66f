/*
 * Decodes a lossless JPEG stream to samples, a row of the stream at a time. Read hands out what is
 * left of the current row and calls DecodeRow when it is used up, so the caller's rows needn't
 * match the stream's. For each sample DecodeRowWith adds a prediction from the row and the one
 * above to a difference, which DifferenceCode takes from the ScanBits. Samples must be read in
 * order, since each depends on earlier ones.
 */
#include "raw/decode/lossless_jpeg.h"

#include "platform/vector_code.h"

namespace raw::dng {
namespace {

constexpr int32_t kPredictorCount = 7;
constexpr int32_t kRestartNumbers = 8;
// It stands for one difference, and no bits follow.
constexpr int32_t kLastCategory = 16, kLastDifference = 32768;

// True if any of the eight bytes is 0xFF. The complement of such a byte is 0, and taking 1 from it
// sets the high bit: 0xFF gives 0x80, while 0xFE gives 0.
bool HasMarkerPrefix(uint64_t word) {
    constexpr uint64_t kEveryByte = 0x0101010101010101;
    return ((~word - kEveryByte) & word & kEveryByte << 7) != 0;
}

VECTOR_CODE void ShiftSamples(const uint16_t* __restrict from, size_t count, int32_t shift,
                              uint16_t* __restrict to) {
    for (size_t k = 0; k < count; ++k)
        to[k] = static_cast<uint16_t>(from[k] << shift);
}

// The halves are shifts, which round a negative difference down. A result outside 16 bits is fine:
// the caller adds the difference first and then keeps the low 16 bits.
template <int32_t kPredictor>
int32_t Predict(int32_t left, int32_t above, int32_t corner) {
    switch (kPredictor) {
    case 1:
        return left;
    case 2:
        return above;
    case 3:
        return corner;
    case 4:
        return left + above - corner;
    case 5:
        return left + ((above - corner) >> 1);
    case 6:
        return above + ((left - corner) >> 1);
    default:
        return (left + above) >> 1;
    }
}

} // namespace

// The quick way is taken whether bits are lacking or not, since that can't be foreseen. It also brings in
// bits beyond the ready ones; they are the true ones, and are merely brought in again.
[[gnu::always_inline]] inline void ScanBits::Fill() {
    if (end_ - at_ >= 8) [[likely]] {
        const uint64_t word = uint64_t{LoadBig32(at_)} << 32 | LoadBig32(at_ + 4);
        // Without a 0xFF there is neither a marker nor a stuffed zero, so the bytes can be taken
        // as they are.
        if (!HasMarkerPrefix(word)) [[likely]] {
            cache_ |= word >> ready_;
            // Moves by the whole bytes that fit. With 20 bits ready that is 43 >> 3 = 5 bytes, and
            // 20 | 56 = 60 is the new count.
            at_ += (63 - ready_) >> 3;
            ready_ |= 56;
            return;
        }
    }
    // Near a marker or the end it goes byte by byte. FF 00 stands for one FF. At a marker at_
    // stays put, and the zeros already in the cache are counted as padding, which RanOut compares
    // with the bits not yet used.
    for (; ready_ < 32; ready_ += 8) {
        const bool stuffed = end_ - at_ >= 2 && at_[0] == kMarkerPrefix && at_[1] == 0;
        if (stuffed || (at_ < end_ && *at_ != kMarkerPrefix)) {
            cache_ |= uint64_t{*at_} << (56 - ready_);
            at_ += stuffed ? 2 : 1;
        } else {
            padding_ += 8;
        }
    }
}

void ScanBits::PassRestart(int32_t number) {
    // Fill can't step over a marker; it takes in the few bytes that may be left in front of it.
    Fill();
    // A marker may have extra FF bytes before it.
    while (end_ - at_ >= 2 && at_[0] == kMarkerPrefix && at_[1] == kMarkerPrefix)
        ++at_;
    RequireSound(end_ - at_ >= 2 && at_[0] == kMarkerPrefix &&
                 at_[1] == kFirstRestart + number % kRestartNumbers);
    *this = ScanBits({at_ + 2, end_});
}

// The table holds the number of codes of each length from 1 to 16, then the categories in the
// order of their codes. They are only viewed, so the table must outlive this object.
DifferenceCode::DifferenceCode(std::span<const uint8_t> table) {
    RequireSound(table.size() > kLongestCode);
    categories_ = table.subspan(kLongestCode);
    int32_t code = 0, index = 0;
    // Codes count up within a length and double from one to the next. With two codes of length 2
    // and one of length 3, the latter is 2 * 2 = 4, its offset is 2 - 4 = -2, and it leads to
    // category 2, counted from 0.
    for (uint8_t length = 1; length <= kLongestCode; ++length, code *= 2) {
        offsets_[length] = index - code;
        limits_[length] = code + table[length - 1];
        // More codes than a length has room for would write past the end of lookup_.
        RequireSound(limits_[length] <= 1 << length);
        for (; code < limits_[length]; ++code, ++index) {
            RequireSound(categories_[index] <= kLastCategory);
            // Each continuation of a short code gets the same entry: code 4 of length 3 fills 512
            // to 639. Longer codes leave length 0, which sends Read to LongCode.
            if (const int32_t spare = kLookupBits - length; spare >= 0)
                std::fill_n(&lookup_[code << spare], 1 << spare, Code{length, categories_[index]});
        }
    }
}

// Shorter lengths needn't be tried, since the lookup has already ruled them out. Bits that match
// no code mean a damaged file.
DifferenceCode::Code DifferenceCode::LongCode(uint32_t next16) const {
    for (uint8_t length = kLookupBits + 1; length <= kLongestCode; ++length)
        if (const int32_t code = next16 >> (kLongestCode - length); code < limits_[length])
            return {length, categories_[code + offsets_[length]]};
    throw CodedError(kIspDamagedFile);
}

[[gnu::always_inline]] inline int32_t DifferenceCode::Read(ScanBits& bits) const {
    // One filling is enough: a code of 16 bits and a category of 15 take 31.
    bits.Fill();
    Code code = lookup_[bits.Peek(kLookupBits)];
    if (code.length == 0)
        code = LongCode(bits.Peek(kLongestCode));
    if (code.category == kLastCategory) {
        bits.Skip(code.length);
        return kLastDifference;
    }
    const int32_t count = code.length + code.category, largest = (1 << code.category) - 1;
    // The lower half of the values stands for negative differences. In category 3, 5 stays 5,
    // while 2 becomes 2 - 7 = -5. Category 0 gives 0.
    const int32_t value = static_cast<int32_t>(bits.Peek(count)) & largest;
    bits.Skip(count);
    return value - (largest & -int32_t{value <= largest / 2}); // no branch: the sign is a toss-up
}

LosslessJpeg::LosslessJpeg(const FileBytes& segment) : header_(ReadJpegHeader(segment)), bits_(header_.scan) {
    const int32_t components = header_.components;
    const FileBytes& scan = header_.scanHeader;
    RequireSound(header_.frameMarker == kLosslessFrame);
    RequireSupported(components <= kMostComponents && !header_.subsampled && scan.U8(0) == components);
    for (int32_t k = 0; k < components; ++k) {
        // Two bytes for each component follow the count, with the table's number in the high half
        // of the second. With two components the predictor is then at byte 5 and the point
        // transform at byte 7.
        const size_t table = scan.U8(2 + 2 * k) >> 4;
        RequireSound(table < header_.tables.size());
        codes_.emplace_back(header_.tables[table]);
    }
    predictor_ = scan.U8(1 + 2 * components);
    pointTransform_ = scan.U8(3 + 2 * components) & 0x0F;
    // Restarts are looked for only between rows, so an interval must be whole rows. A transform
    // below the precision keeps the shift for the middle value from being negative.
    RequireSound(predictor_ >= 1 && predictor_ <= kPredictorCount && header_.precision <= 16 &&
                 pointTransform_ < header_.precision && header_.restartInterval % header_.size.width == 0);
    restartRows_ = header_.restartInterval / header_.size.width;

    // Starting as if a row had been used up makes the first Read decode one.
    handedOut_ = static_cast<size_t>(header_.size.width) * components;
    RequireSound(handedOut_ <= header_.scan.size() * 8); // a sample takes at least a bit
    row_.resize(handedOut_);
    above_.resize(handedOut_);
}

void LosslessJpeg::Read(std::span<uint16_t> samples) {
    while (!samples.empty()) {
        if (handedOut_ == row_.size())
            DecodeRow();
        const size_t count = std::min(samples.size(), row_.size() - handedOut_);
        ShiftSamples(&row_[handedOut_], count, pointTransform_, samples.data());
        handedOut_ += count;
        samples = samples.subspan(count);
    }
}

template <int32_t kPredictor>
void LosslessJpeg::DecodeRowWith(bool first) {
    ScanBits bits = bits_; // a copy stays in registers
    const size_t step = codes_.size(), count = row_.size();
    uint16_t* row = row_.data();
    const uint16_t* above = above_.data();
    const int32_t middle = 1 << (header_.precision - pointTransform_ - 1);
    // A row's first pixel has no left neighbour. It is predicted from the one above whatever the
    // predictor, or from the middle of the range, 8192 for 14 bits, if nothing is above.
    for (size_t k = 0; k < step; ++k)
        row[k] = static_cast<uint16_t>((first ? middle : above[k]) + codes_[k].Read(bits));
    for (size_t at = step; at < count;)
        for (const DifferenceCode& code : codes_) {
            row[at] = static_cast<uint16_t>(Predict<kPredictor>(row[at - step], above[at], above[at - step]) +
                                            code.Read(bits));
            ++at;
        }
    bits_ = bits;
}

// The first row, and the first after a restart, have nothing above them and predict from the left.
void LosslessJpeg::DecodeRow() {
    static constexpr std::array kDecoders = {&LosslessJpeg::DecodeRowWith<1>, &LosslessJpeg::DecodeRowWith<2>,
                                             &LosslessJpeg::DecodeRowWith<3>, &LosslessJpeg::DecodeRowWith<4>,
                                             &LosslessJpeg::DecodeRowWith<5>, &LosslessJpeg::DecodeRowWith<6>,
                                             &LosslessJpeg::DecodeRowWith<7>};
    RequireSound(rowsDone_ < header_.size.height);
    const bool restart = rowsDone_ > 0 && restartRows_ > 0 && rowsDone_ % restartRows_ == 0;
    // Numbers start at 0: with a restart every 4 rows, the one before row 8 has number 8 / 4 - 1 =
    // 1.
    if (restart)
        bits_.PassRestart(rowsDone_ / restartRows_ - 1);
    const bool first = restart || rowsDone_ == 0;
    // The finished row becomes the one above, and the older one is overwritten.
    row_.swap(above_);
    (this->*kDecoders[first ? 0 : predictor_ - 1])(first);
    // Zeros behind the end still decode within the row's bounds, so one check a row finds a stream
    // that is too short.
    RequireSound(!bits_.RanOut());
    ++rowsDone_;
    handedOut_ = 0;
}

} // namespace raw::dng
