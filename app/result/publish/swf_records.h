// The records of SWF files that are written here. Lengths are in twips. The build's tool for the viewer movie
// uses them too.
#pragma once

#include "platform/byte_record.h"
#include "platform/types.h"

constexpr int32_t kTwipsPerPixel = 20;
constexpr int32_t kSwfStageHeight = 320; // pixels

// A tag's first word is its code, then six bits of length; all six set say that a longer one follows.
constexpr uint32_t kSwfLengthBits = 6, kSwfLongLength = 63;
constexpr uint32_t kSwfDefineShape = 2, kSwfDefineBits = 6, kSwfDefineBitsJpeg2 = 21;
// Behind the signature and the version, the file's length; behind that, the stage's rectangle.
constexpr size_t kSwfFileLengthAt = 4, kSwfStageAt = 8;
// Of the field that says how many bits the fields behind it have.
constexpr int kSwfCountBits = 5;

// Fields of any number of bits, the most significant first. The last byte is filled up with zeros.
class SwfBitWriter {
public:
    // The low bits of the value, which may be negative.
    SwfBitWriter& Put(int32_t value, int bits);
    // The number of bits that the largest needs, then each of them in so many.
    SwfBitWriter& PutCounted(std::initializer_list<int32_t> values);
    const std::vector<uint8_t>& Bytes() const { return bytes_; }

private:
    std::vector<uint8_t> bytes_;
    int usedBits_ = 0; // of the last byte
};

// In the long form.
ByteRecord SwfTagHeader(uint32_t code, uint32_t bodyBytes);
ByteRecord SwfTag(uint32_t code, const ByteRecord& body);

// A rectangle filled with the bitmap whose id is one less, at most as high as the stage.
ByteRecord SwfShapeTag(uint32_t shapeId, SIZE bitmap);
