// Writes QuickTime movies, as far as a panorama needs them: all tracks last as long as the movie, and the
// samples of a track are alike in size and duration. So the whole header is known beforehand, and the file is
// written in one pass, with one sample in memory at a time.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

// Types and formats have four letters.
struct MovieTrack {
    struct Reference {
        const char* type;
        uint32_t trackId;
    };

    const char* mediaType = "vide";
    SIZE size = {};      // below 32768
    uint16_t volume = 0; // 256 is full
    bool isEnabled = true;
    std::vector<Reference> references; // the first of a type has the index 1

    const char* sampleFormat = "raw ";
    std::vector<uint8_t> description; // what follows the 16 bytes that every sample description has
    uint32_t sampleCount = 1;         // divides the movie's duration
    uint32_t sampleBytes = 0;
    // Asked for every sample once, in their order. The bytes stay valid until the next call.
    std::function<std::span<const uint8_t>(uint32_t index)> sample;
};

struct Movie {
    struct UserItem {
        const char* type;
        std::string data;
    };

    uint32_t timeScale = 600; // units a second, of the movie and of all its media
    uint32_t duration = 0;
    std::vector<MovieTrack> tracks; // their ids count from 1; only the last may reach beyond 4 GB
    std::vector<UserItem> userData;
};

// Frames without compression: red, green and blue, in rows from the top that RowStride pads.
EXPORTED MovieTrack RawVideoTrack(SIZE size, uint32_t frameCount);
// A track of one sample, whose format is called like its media.
EXPORTED MovieTrack SingleSampleTrack(const char* mediaType, SIZE size, std::vector<uint8_t> sample);

// Hands out the file from its beginning: the header, then the samples. Exceptions of the functions pass.
EXPORTED void FlattenMovie(const Movie& movie, const std::function<void(std::span<const uint8_t>)>& write);
