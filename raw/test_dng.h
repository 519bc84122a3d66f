// For tests: writes DNG files in every packing that the library reads.
#pragma once

#include "platform/byte_record.h"
#include "raw/core/color/color_spaces.h"
#include "raw/core/context/basics.h"
#include "raw/decode/jpeg_header.h"
#include "raw/jpeg/encoder.h"

#include <cmath>
#include <functional>
#include <map>
#include <string>
#include <utility>

namespace raw::dng {

// Values of each type are held as doubles, which represent 32-bit integers exactly. ValuesOf packs
// them when the directory is written.
struct TestField {
    FieldType type; // bytes, texts, shorts, longs or signed rationals
    std::vector<double> values;
};
using TestDirectory = std::map<Tag, TestField>;

// The closing zero is part of the values, since TIFF counts it in the length of a text.
inline TestField TextField(const std::string& text) {
    return {kAscii, {text.c_str(), text.c_str() + text.size() + 1}};
}

inline TestField MatrixField(const Matrix3& matrix) {
    return {kSignedRational, {matrix.begin(), matrix.end()}};
}

struct LosslessOptions {
    int32_t predictor = 1, components = 1;
    int32_t rowsJoined = 1; // rows of the tile in one row of the stream
    int32_t restartRows = 0;
};

// The categories 0 and 1 get codes of 2 bits; from there on they grow to 16.
inline std::vector<uint8_t> EncodeLossless(const std::vector<uint16_t>& samples, int32_t rowSamples,
                                           int32_t bits, LosslessOptions options) {
    // With 50 samples a row and rowsJoined 2, a line has 100 samples; with two components the
    // frame is then 50 wide. The tile's rows must be a multiple of rowsJoined, or the last ones
    // are left out.
    const int32_t step = options.components, line = rowSamples * options.rowsJoined;
    const int32_t rows = static_cast<int32_t>(samples.size()) / line;
    // JPEG headers are big-endian whatever the order of the DNG around them.
    ByteRecord out(std::endian::big);
    const auto marker = [&](uint32_t code) -> ByteRecord& { return out.U8(kMarkerPrefix).U8(code); };
    marker(kStartOfImage);
    marker(kLosslessFrame).U16(8 + 3 * step).U8(bits).U16(rows).U16(line / step).U8(step);
    for (int32_t k = 0; k < step; ++k)
        out.U8(k).U8(0x11).U8(0);
    // One code table serves all components. Three codes have 2 bits and each length from 3 to 16
    // has one, which makes the 17 codes for categories 0 to 16.
    marker(kHuffmanTables).U16(3 + 16 + 17).U8(0).U8(0).U8(3);
    for (int32_t length = 3; length <= 16; ++length)
        out.U8(1);
    for (int32_t category = 0; category <= 16; ++category)
        out.U8(category);
    // The interval counts groups of one sample per component: 2 rows of 100 samples with two
    // components make 100. Zero means no restarts.
    marker(kRestartInterval).U16(4).U16(options.restartRows * line / step);
    marker(kStartOfScan).U16(6 + 2 * step).U8(step);
    for (int32_t k = 0; k < step; ++k)
        out.U8(k).U8(0);
    // In lossless JPEG the predictor takes the place of the start of the spectral selection.
    out.U8(options.predictor).U16(0);

    uint32_t pending = 1; // the bits of a byte, behind a leading 1
    // Puts the lowest count bits, highest first. The leading 1 reaches bit 8 when eight bits have
    // gathered. A full byte of ones makes 0x1FF, and a zero must follow it so that no reader takes
    // the 0xFF for a marker.
    const auto put = [&](uint32_t value, int32_t count) {
        while (count-- > 0)
            if ((pending = pending * 2 + (value >> count & 1)) > 0xFF) {
                out.U8(pending).Zeros(pending == 0x1FF);
                pending = 1;
            }
    };
    // Without restarts the interval is the whole picture, so just row 0 counts as a first row.
    const int32_t interval = options.restartRows ? options.restartRows : rows;
    for (int32_t y = 0; y < rows; ++y) {
        const bool first = y % interval == 0;
        // The markers number from 0 to 7 and begin again. The row before has already filled up its
        // last byte.
        if (first && y > 0)
            marker(kFirstRestart + (y / interval - 1) % 8);
        for (int32_t x = 0; x < line; ++x) {
            const uint16_t* at = &samples[static_cast<size_t>(y) * line + x];
            // a is the sample to the left, b the one above and c the one above left, all of the
            // same component. After a restart nothing above may be used, so b is then half the
            // range, 2048 for 12 bits.
            const int32_t a = x < step ? 0 : at[-step], b = first ? 1 << (bits - 1) : at[-line];
            const int32_t c = first || x < step ? 0 : at[-line - step];
            // The seven predictors of the standard in their order, so options.predictor must be
            // from 1 to 7.
            const int32_t guesses[] = {a,          b, c, a + b - c, a + ((b - c) >> 1), b + ((a - c) >> 1),
                                       (a + b) / 2};
            // The first pixel of a row is predicted from b, and the rest of a first row from the
            // left, whatever the predictor. Differences are taken modulo 65536: 65535 against a
            // guess of 0 is stored as -1.
            const int32_t difference = static_cast<int16_t>(*at - (x < step ? b
                                                                   : first  ? a
                                                                           : guesses[options.predictor - 1]));
            const int32_t category = std::bit_width(static_cast<uint32_t>(std::abs(difference)));
            // Category 3 gets 8 - 2 = 6, the bits 110, and category 2 gets 10. Categories 0 and 1
            // are 00 and 01.
            put(category < 2 ? category : (1u << category) - 2, std::max(category, 2));
            // A negative difference is stored less one: -3 has category 2 and the low bits of -4,
            // 00, while 3 has 11. Category 16 stands for 32768 alone and has no further bits.
            put(difference - (difference < 0), category % 16);
        }
        // Markers must begin on a whole byte, so the last one of an interval or of the stream is
        // filled up with ones.
        while (pending != 1 && ((y + 1) % interval == 0 || y + 1 == rows))
            put(1, 1);
    }
    return marker(kEndOfImage).Get();
}

// Three 8-bit samples a pixel, red first.
inline std::vector<uint8_t> EncodeLossy(const std::vector<uint16_t>& samples, Size size) {
    const int32_t stride = size.width * 3;
    // The encoder takes blue first and the bottom row first, so both the samples of a pixel and
    // the rows are turned round.
    std::vector<uint8_t> pixels(samples.size());
    for (int32_t y = 0; y < size.height; ++y)
        for (int32_t x = 0; x < stride; x += 3)
            std::reverse_copy(&samples[y * stride + x], &samples[y * stride + x] + 3,
                              &pixels[(size.height - 1 - y) * stride + x]);
    ByteRecord out;
    jpeg::EncodeJpeg({pixels.data(), size.width, size.height, stride}, jpeg::Chroma::kFull, 100, {},
                     [&](std::span<const uint8_t> piece) {
                         out.Bytes(piece);
                         return true;
                     });
    return out.Get();
}

// Directory 0 is the raw picture: an RGGB mosaic from a camera that sees sRGB, unless `tags` say otherwise.
struct TestDng {
    Size size = {50, 38};
    int32_t planes = 1, bits = 12;
    // Must be set before Write, which calls it for each sample.
    std::function<uint16_t(int32_t x, int32_t y, int32_t plane)> sample; // planes count from red
    std::endian order = std::endian::little;
    Compression compression = kUncompressed;
    LosslessOptions lossless;
    Size tile; // none: strips
    int32_t stripRows = 16;
    // Takes a segment's samples and gives its bytes, in place of the writer's own packing.
    std::function<std::vector<uint8_t>(const std::vector<uint16_t>&, Size)> encode;
    TestDirectory tags; // they replace the writer's own; one without values is left out
    // With a preview, that is directory 0 and the raw picture its sub-directory.
    Size previewSize;
    std::vector<uint8_t> rgbPreview, jpegPreview; // one of them

    // Samples of 16 bits follow the file's byte order; narrower ones are packed from the highest
    // bit down in either order. Two 12-bit samples 0xABC and 0xDEF become AB CD EF. A sample must
    // not have more than its bits, or it would alter the one before.
    std::vector<uint8_t> Pack(const std::vector<uint16_t>& samples, Size segment) const {
        const size_t rowSamples = segment.width * planes;
        if (compression == kLossyJpeg)
            return EncodeLossy(samples, segment);
        if (compression == kLosslessJpeg)
            return EncodeLossless(samples, segment.width * planes, bits, lossless);
        ByteRecord out(order);
        uint32_t cache = 0;
        int32_t ready = 0;
        for (size_t k = 0; k < samples.size(); ++k) {
            if (bits == 16) {
                out.U16(samples[k]);
                continue;
            }
            cache = cache << bits | samples[k];
            for (ready += bits; ready >= 8; ready -= 8)
                out.U8(cache >> (ready - 8));
            // A row starts on a whole byte: leftover bits move to the top of a last byte with
            // zeros below.
            if (ready > 0 && (k + 1) % rowSamples == 0)
                out.U8(cache << (8 - std::exchange(ready, 0)));
        }
        return out.Get();
    }

    // Segments come first, then values and directories, since an offset is known only once its
    // data is in place. The header's offset of the first directory is filled in at the end.
    std::vector<uint8_t> Write() const {
        ByteRecord out(order);
        out.Text(order == std::endian::little ? "II" : "MM").U16(kTiffMagic).U32(0);
        TestDirectory raw = tags;
        // merge doesn't replace tags that are already there. So the test's own tags go before
        // those of the segments, and these before the defaults.
        raw.merge(WriteSegments(out));
        raw.merge(TestDirectory{{Tag::kDngVersion, {kByte, {1, 4, 0, 0}}},
                                {Tag::kImageWidth, Long(size.width)},
                                {Tag::kImageLength, Long(size.height)},
                                {Tag::kBitsPerSample, {kShort, std::vector<double>(planes, bits)}},
                                {Tag::kCompression, Long(compression)},
                                {Tag::kPhotometric, Long(planes == 1 ? kColorFilterArray : kLinearRaw)},
                                {Tag::kSamplesPerPixel, Long(planes)},
                                {Tag::kCfaRepeatPatternDim, {kShort, {2, 2}}},
                                {Tag::kCfaPattern, {kByte, {0, 1, 1, 2}}},
                                {Tag::kColorMatrix1, MatrixField(BuiltInSpace(kIspSrgb).fromXYZ)}});
        uint32_t first = WriteDirectory(out, raw);
        const bool isJpeg = !jpegPreview.empty();
        // With both previews given, the JPEG one is written.
        if (const std::vector<uint8_t>& bytes = isJpeg ? jpegPreview : rgbPreview; !bytes.empty()) {
            TestDirectory preview = {{Tag::kNewSubFileType, Long(1)},
                                     {Tag::kSubIfds, Long(first)},
                                     {Tag::kImageWidth, Long(previewSize.width)},
                                     {Tag::kImageLength, Long(previewSize.height)},
                                     {Tag::kBitsPerSample, {kShort, {8, 8, 8}}},
                                     {Tag::kCompression, Long(isJpeg ? kLosslessJpeg : kUncompressed)},
                                     {Tag::kPhotometric, Long(isJpeg ? kYCbCr : kRgb)},
                                     {Tag::kSamplesPerPixel, Long(3)},
                                     {Tag::kStripOffsets, Long(out.Size())},
                                     {Tag::kStripByteCounts, Long(bytes.size())}};
            // The preview takes over what it has no entry for, such as the version and the colour
            // matrix. The test's tags can't replace the preview's own entries.
            preview.merge(raw);
            // The strip's offset was taken as out.Size() above, so the bytes must be the next
            // thing written.
            first = WriteDirectory(out.Bytes(bytes), preview);
        }
        out.SetU32(4, first);
        return out.Get();
    }

    static TestField Long(double value) { return {kLong, {value}}; }

private:
    TestDirectory WriteSegments(ByteRecord& out) const {
        const bool tiled = tile.width > 0;
        const Size step = tiled ? tile : Size{size.width, stripRows};
        TestField offsets = {kLong, {}}, counts = {kLong, {}};
        for (int32_t top = 0; top < size.height; top += step.height)
            for (int32_t left = 0; left < size.width; left += step.width) {
                // The last strip is cut short, but tiles keep their full size. The default 38 rows
                // make strips of 16, 16 and 6 rows. A tile of 32 over a width of 50 repeats column
                // 49 for its last 14 columns.
                const Size segment = {step.width,
                                      tiled ? step.height : std::min(step.height, size.height - top)};
                std::vector<uint16_t> samples;
                for (int32_t y = top; y < top + segment.height; ++y)
                    for (int32_t x = left; x < left + segment.width; ++x)
                        for (int32_t plane = 0; plane < planes; ++plane)
                            samples.push_back(
                                sample(std::min(x, size.width - 1), std::min(y, size.height - 1), plane));
                const std::vector<uint8_t> bytes = encode ? encode(samples, segment) : Pack(samples, segment);
                // The offset is taken before the bytes are appended, so that it points at their
                // start.
                offsets.values.push_back(out.Size());
                counts.values.push_back(bytes.size());
                out.Bytes(bytes);
            }
        if (tiled)
            return {{Tag::kTileWidth, Long(tile.width)},
                    {Tag::kTileLength, Long(tile.height)},
                    {Tag::kTileOffsets, offsets},
                    {Tag::kTileByteCounts, counts}};
        return {{Tag::kRowsPerStrip, Long(stripRows)},
                {Tag::kStripOffsets, offsets},
                {Tag::kStripByteCounts, counts}};
    }

    ByteRecord ValuesOf(const TestField& field) const {
        // Fractions keep four decimal places: 0.8 is written as 8000 / 10000.
        constexpr int32_t kDenominator = 10000;
        ByteRecord bytes(order);
        for (const double value : field.values)
            if (field.type == kSignedRational)
                bytes.I32(static_cast<int32_t>(std::lround(value * kDenominator))).I32(kDenominator);
            else if (field.type == kLong)
                bytes.U32(static_cast<uint32_t>(value));
            else if (field.type == kShort)
                bytes.U16(static_cast<uint32_t>(value));
            else
                bytes.U8(static_cast<uint32_t>(value));
        return bytes;
    }

    // Gives its offset.
    uint32_t WriteDirectory(ByteRecord& out, TestDirectory directory) const {
        // A test drops one of the writer's tags by giving it no values. This must come before the
        // entries are counted.
        std::erase_if(directory, [](const auto& entry) { return entry.second.values.empty(); });
        ByteRecord entries(order);
        entries.U16(directory.size());
        // The map yields the tags in ascending order, as TIFF demands of a directory.
        for (const auto& [tag, field] : directory) {
            const ByteRecord values = ValuesOf(field);
            entries.U16(static_cast<uint16_t>(tag)).U16(field.type).U32(field.values.size());
            // Up to 4 bytes stand in the entry itself, filled up with zeros. Longer values go to
            // the file at once, which is why the entries gather in a record of their own until all
            // values are placed.
            if (values.Size() <= 4) {
                entries.Bytes(values.Get()).Zeros(4 - values.Size());
            } else {
                entries.U32(out.Size());
                out.Bytes(values.Get());
            }
        }
        const uint32_t offset = out.Size();
        // The closing zero says that no further directory follows.
        out.Bytes(entries.U32(0).Get());
        return offset;
    }
};

} // namespace raw::dng
