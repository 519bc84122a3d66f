/*
 * Encodes the few SWF structures that show a bitmap: bit-packed rectangles, matrices and edges,
 * and the tags around them. SwfShapeTag scales the bitmap to the stage and joins bounds, fill and
 * outline. Each bit-packed piece has a writer of its own, so it starts and ends on a whole byte.
 */
#include "app/result/publish/swf_records.h"

#include <cstdlib>

namespace {

constexpr int32_t kLongestEdge = 57600;

// One bit more than the magnitude needs, for the sign: 5 takes 4 bits, and so does -5. 0 takes
// none.
int SignedBitCount(int32_t value) {
    return value == 0 ? 0 : std::bit_width(uint32_t(std::abs(value))) + 1;
}

void PutEdge(SwfBitWriter& out, int32_t delta, bool isVertical) {
    constexpr int kFewestBits = 2, kStraightEdge = 0b11;
    // The count is stored less 2 in four bits, so 17 bits are the most. An edge of 57600 needs 16
    // and a sign, which is just that.
    const int bits = std::max(SignedBitCount(delta), kFewestBits);
    out.Put(kStraightEdge, 2).Put(bits - kFewestBits, 4).Put(0, 1).Put(isVertical, 1).Put(delta, bits);
}

void PutSide(SwfBitWriter& out, int32_t delta, bool isVertical) {
    for (int32_t i = 0; i < std::abs(delta) / kLongestEdge; i++)
        PutEdge(out, delta < 0 ? -kLongestEdge : kLongestEdge, isVertical);
    // The remainder keeps the sign: -130000 becomes two edges of -57600 and one of -14800.
    PutEdge(out, delta % kLongestEdge, isVertical);
}

// From the lower right corner, clockwise.
std::vector<uint8_t> Outline(SIZE size) {
    constexpr int kSetsFillAndMoves = 0b000101, kEnd = 0, kFlagBits = 6;
    SwfBitWriter out;
    out.Put(1, 4).Put(0, 4); // bits of a fill style's index, and of a line style's
    // This sets the fill to the right of the edges, which is the inside because the sides run
    // clockwise.
    out.Put(kSetsFillAndMoves, kFlagBits).PutCounted({size.cx, size.cy}).Put(1, 1);
    PutSide(out, -size.cx, false);
    PutSide(out, -size.cy, true);
    PutSide(out, size.cx, false);
    PutSide(out, size.cy, true);
    return out.Put(kEnd, kFlagBits).Bytes();
}

std::vector<uint8_t> ScalingMatrix(double scale) {
    constexpr double kFixedOne = 65536;
    const auto fixed = static_cast<int32_t>(scale * kFixedOne);
    // Scaled, not turned, not moved.
    return SwfBitWriter().Put(1, 1).PutCounted({fixed, fixed}).Put(0, 1).PutCounted({0, 0}).Bytes();
}

} // namespace

SwfBitWriter& SwfBitWriter::Put(int32_t value, int bits) {
    while (bits-- > 0) {
        if (usedBits_ == 0)
            bytes_.push_back(0);
        bytes_.back() |= (uint32_t(value) >> bits & 1) << (7 - usedBits_);
        usedBits_ = (usedBits_ + 1) % 8;
    }
    return *this;
}

SwfBitWriter& SwfBitWriter::PutCounted(std::initializer_list<int32_t> values) {
    int bits = 0;
    for (const int32_t value : values)
        bits = std::max(bits, SignedBitCount(value));
    // For zeros alone the count is 0 and no bits follow it, so {0, 0} takes 5 bits.
    Put(bits, kSwfCountBits);
    for (const int32_t value : values)
        Put(value, bits);
    return *this;
}

ByteRecord SwfTagHeader(uint32_t code, uint32_t bodyBytes) {
    return ByteRecord().U16(code << kSwfLengthBits | kSwfLongLength).U32(bodyBytes);
}

ByteRecord SwfTag(uint32_t code, const ByteRecord& body) {
    return SwfTagHeader(code, body.Size()).Bytes(body.Get());
}

ByteRecord SwfShapeTag(uint32_t shapeId, SIZE bitmap) {
    constexpr uint32_t kClippedBitmapFill = 0x41;
    const int32_t height = std::min<int32_t>(bitmap.cy, kSwfStageHeight) * kTwipsPerPixel;
    const double twipsPerPixel = double(height) / bitmap.cy;
    // A bitmap of 6000 x 1000 is shown 320 pixels high: 6400 twips, 6.4 to a pixel, and 38400
    // wide. One with 200 rows keeps 20 twips to a pixel.
    const SIZE size = {static_cast<int32_t>(bitmap.cx * twipsPerPixel), height};

    ByteRecord body;
    body.U16(shapeId).Bytes(SwfBitWriter().PutCounted({0, size.cx, 0, size.cy}).Bytes());
    body.U8(1).U8(kClippedBitmapFill).U16(shapeId - 1).Bytes(ScalingMatrix(twipsPerPixel));
    body.U8(0); // no line styles
    return SwfTag(kSwfDefineShape, body.Bytes(Outline(size)));
}
