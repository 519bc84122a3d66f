// Private: how strong the noise is. For every channel and pyramid level a table maps the luminance (0..255)
// to a noise amplitude.
#pragma once

#include "denoise/denoise.h"
#include "denoise/image/planes.h"

namespace denoise {

constexpr int kLuminanceValues = 256;

struct NoiseTable {
    int shift; // of the level filter's thresholds
    const uint8_t* amplitudes;
};

// Hosts keep the bytes, so their layout is fixed: 32-bit little-endian words, with offsets from the block's
// start in place of addresses. The header {8, channels} is followed by {offset of its tables, their count}
// for every channel; then come, channel by channel, {log2 of the length, shift, offset of the amplitudes}
// for every table and the amplitudes of all its tables.
class NoiseConfig {
public:
    // Writes the layout and leaves the amplitudes alone.
    void Lay(LevelCounts tables);
    void SetDefault();

    // Takes over bytes that a host kept. Answers false, and changes nothing, when they are no configuration.
    bool Load(const void* source);

    int TableCount(int channel) const;
    NoiseTable Table(int channel, int level) const;
    uint8_t* Amplitudes(int channel, int level);
    void SetShift(int channel, int level, int shift);

    // One gain for every table of a channel; 256 leaves it as it is.
    void Scale(int channel, const int32_t* gains);

private:
    size_t Entry(int channel, int level) const;
    uint32_t Word(size_t offset) const;
    void SetWord(size_t offset, uint32_t value);

    uint8_t bytes_[kNoiseConfigSize] = {};
};

static_assert(sizeof(NoiseConfig) == kNoiseConfigSize);

} // namespace denoise
