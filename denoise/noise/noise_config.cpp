/*
 * Keeps the noise tables in one block of bytes and reaches them through offsets stored in that
 * block. Lay writes the offsets for given table counts, so it has to run before tables are looked
 * up or amplitudes filled in. Defaults are drawn as smooth curves through a few samples, and a
 * block from a host is checked and laid out anew before it replaces the present one.
 */
#include "denoise/noise/noise_config.h"

#include <cmath>
#include <cstring>

namespace denoise {

namespace {

constexpr int kChannels = 3;
constexpr int kLog2Length = 8;
// Sizes in bytes. Three channels of four tables take 32 + 3 * (4 * 12 + 4 * 256) = 3248, which
// kNoiseConfigSize has to hold.
constexpr size_t kHeader = 8, kChannelEntry = 8, kTableEntry = 12;

// The default amplitudes at every 16th luminance and at 255, for the levels from the finest.
constexpr int kSamples = 17;
constexpr int kDefaultSamples[4][kSamples] = {
    {73, 87, 101, 109, 113, 113, 109, 103, 97, 89, 82, 74, 67, 59, 50, 39, 29},
    {26, 32, 37, 40, 41, 41, 40, 38, 36, 33, 31, 28, 25, 22, 19, 14, 11},
    {15, 16, 17, 18, 19, 19, 18, 17, 16, 15, 14, 13, 11, 10, 8, 7, 5},
    {9, 9, 9, 9, 9, 9, 9, 8, 8, 7, 7, 6, 6, 5, 4, 3, 3},
};

// Sample 15 is at 240 and sample 16 at 255 instead of 256, so the last piece is only 15 wide.
int Position(int sample) {
    return std::min(16 * sample, kLuminanceValues - 1);
}

// The slope at the border of a curve, from the spacing and slope of its first two pieces.
double EndSlope(double width0, double width1, double slope0, double slope1) {
    // The one-sided three-point formula, which can overshoot. A slope against the direction of the
    // first piece becomes flat, and where the curve turns after that piece the slope is held to
    // three times the piece's own.
    const double slope = ((2 * width0 + width1) * slope0 - width0 * slope1) / (width0 + width1);
    if (slope * slope0 <= 0)
        return 0;
    if (slope0 * slope1 <= 0 && std::abs(slope) > 3 * std::abs(slope0))
        return 3 * slope0;
    return slope;
}

// A cubic through the samples that never leaves the range of its neighbours.
void DrawCurve(const int (&samples)[kSamples], uint8_t* amplitudes) {
    double width[kSamples - 1], slope[kSamples - 1], tangent[kSamples];
    for (int i = 0; i + 1 < kSamples; ++i) {
        width[i] = Position(i + 1) - Position(i);
        slope[i] = (samples[i + 1] - samples[i]) / width[i];
    }
    // A weighted harmonic mean of the slopes on both sides, which leans to the flatter one: 14/16
    // and 8/16 give about 0.64. At a peak, a dip or a flat piece the tangent is 0, which also
    // avoids dividing by 0.
    for (int i = 1; i + 1 < kSamples; ++i) {
        const double before = 2 * width[i] + width[i - 1], after = width[i] + 2 * width[i - 1];
        tangent[i] =
            slope[i - 1] * slope[i] <= 0 ? 0 : (before + after) / (before / slope[i - 1] + after / slope[i]);
    }
    constexpr int kLast = kSamples - 1;
    tangent[0] = EndSlope(width[0], width[1], slope[0], slope[1]);
    tangent[kLast] = EndSlope(width[kLast - 1], width[kLast - 2], slope[kLast - 1], slope[kLast - 2]);
    for (int value = 0; value < kLuminanceValues; ++value) {
        const int i = std::min(value / 16, kLast - 1);
        // t runs from 0 to 1 within a piece. Value 255 gives (255 - 240) / 15 = 1 and so meets the
        // last sample exactly.
        const double h = width[i], t = (value - Position(i)) / h, u = 1 - t;
        // The Hermite form: both samples and both tangents weighted by cubics in t. With the
        // tangents limited as above it stays between the two samples, so the result fits a byte.
        const double curve = samples[i] * (1 + 2 * t) * u * u + h * tangent[i] * t * u * u +
                             samples[i + 1] * t * t * (3 - 2 * t) - h * tangent[i + 1] * t * t * u;
        amplitudes[value] = static_cast<uint8_t>(std::lround(curve));
    }
}

} // namespace

uint32_t NoiseConfig::Word(size_t offset) const {
    const uint8_t* byte = bytes_ + offset;
    // The top byte is widened first, since shifting it as an int could reach the sign bit.
    return byte[0] | byte[1] << 8 | byte[2] << 16 | uint32_t(byte[3]) << 24;
}

void NoiseConfig::SetWord(size_t offset, uint32_t value) {
    for (int i = 0; i < 4; ++i)
        bytes_[offset + i] = static_cast<uint8_t>(value >> 8 * i);
}

// With four tables each, the channels' tables begin at 32, 1104 and 2176, and the amplitudes of
// the first channel at 80. Shifts are reset to 0, so SetShift has to come afterwards.
void NoiseConfig::Lay(LevelCounts tables) {
    SetWord(0, kHeader);
    SetWord(4, kChannels);
    size_t position = kHeader + kChannels * kChannelEntry;
    for (int c = 0; c < kChannels; ++c) {
        const int count = tables.Of(c);
        SetWord(kHeader + c * kChannelEntry, static_cast<uint32_t>(position));
        SetWord(kHeader + c * kChannelEntry + 4, count);
        size_t data = position + count * kTableEntry;
        for (int i = 0; i < count; ++i) {
            SetWord(position + i * kTableEntry, kLog2Length);
            SetWord(position + i * kTableEntry + 4, 0);
            SetWord(position + i * kTableEntry + 8, static_cast<uint32_t>(data));
            data += kLuminanceValues;
        }
        position = data;
    }
}

void NoiseConfig::SetDefault() {
    Lay({4, 4});
    for (int c = 0; c < kChannels; ++c) {
        for (int i = 0; i < 4; ++i)
            DrawCurve(kDefaultSamples[i], Amplitudes(c, i));
    }
}

// The source must have kNoiseConfigSize readable bytes. Work is done on two copies, so a refusal
// at any point leaves this object as it was.
bool NoiseConfig::Load(const void* source) {
    NoiseConfig loaded;
    memcpy(loaded.bytes_, source, kNoiseConfigSize);
    // The counts stand at fixed places, so they can be read before any offset is known to be
    // right.
    const LevelCounts tables = {loaded.TableCount(0), loaded.TableCount(1)};
    // Subsampled pictures have three levels of colour.
    if (loaded.Word(4) != kChannels || tables.luminance != 4 ||
        (tables.chrominance != 3 && tables.chrominance != 4) || loaded.TableCount(2) != tables.chrominance)
        return false;
    // The offsets follow from the counts; those in the block are not to be trusted.
    NoiseConfig laid;
    memcpy(laid.bytes_, source, kNoiseConfigSize);
    laid.Lay(tables);
    for (int c = 0; c < kChannels; ++c) {
        for (int i = 0; i < tables.Of(c); ++i) {
            // The place comes from the new layout, but the values from the untouched copy, because
            // Lay has already overwritten the length and the shift in the other.
            const size_t entry = laid.Entry(c, i);
            const uint32_t shift = loaded.Word(entry + 4);
            if (loaded.Word(entry) != kLog2Length || shift > 7)
                return false;
            laid.SetWord(entry + 4, shift);
        }
    }
    *this = laid;
    return true;
}

int NoiseConfig::TableCount(int channel) const {
    return static_cast<int>(Word(kHeader + channel * kChannelEntry + 4));
}

size_t NoiseConfig::Entry(int channel, int level) const {
    return Word(kHeader + channel * kChannelEntry) + level * kTableEntry;
}

// The pointer leads into this object, so it is good only as long as the object lives, and later
// changes show through it.
NoiseTable NoiseConfig::Table(int channel, int level) const {
    const size_t entry = Entry(channel, level);
    return {static_cast<int>(Word(entry + 4)), bytes_ + Word(entry + 8)};
}

uint8_t* NoiseConfig::Amplitudes(int channel, int level) {
    return bytes_ + Word(Entry(channel, level) + 8);
}

void NoiseConfig::SetShift(int channel, int level, int shift) {
    SetWord(Entry(channel, level) + 4, shift);
}

void NoiseConfig::Scale(int channel, const int32_t* gains) {
    for (int i = 0; i < TableCount(channel); ++i) {
        // Taken as unsigned, a negative gain is huge and drives amplitudes to 255. The product
        // needs 64 bits for that.
        const uint64_t gain = static_cast<uint32_t>(gains[i]);
        uint8_t* amplitudes = Amplitudes(channel, i);
        for (int value = 0; value < kLuminanceValues; ++value) {
            // More than the whole also lifts what had no noise.
            const uint64_t amplitude = amplitudes[value] == 0 && gain > 256 ? 1 : amplitudes[value];
            // Adding 128 rounds to the nearest: 200 at a gain of 307 gives (61400 + 128) >> 8 =
            // 240.
            amplitudes[value] = static_cast<uint8_t>(std::min<uint64_t>((amplitude * gain + 128) >> 8, 255));
        }
    }
}

} // namespace denoise
