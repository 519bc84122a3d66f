// Photo denoising: pictures in memory lose their noise and keep their edges and texture.
//
// Make a handle, give it a noise configuration (estimated, kept from earlier, or the default) and denoise
// any number of pictures with it. Results are 0 or a negative DenoiseError.
#pragma once

#include "platform/export.h"

#include <cstddef>
#include <cstdint>

enum DenoiseError : int32_t {
    kDenoiseNoHandle = -1,
    kDenoiseBadRecord = -2, // also: input and output don't match, or no usable noise configuration
    kDenoiseBadFormat = -101,
    kDenoiseOddSize = -103, // a subsampled picture of odd width or height
    kDenoiseOutOfMemory = -201,
    kDenoiseBadFilter = -801, // the denoiser type asks for a filter that doesn't exist
};

enum DenoiseImageFormat : int32_t {
    kDenoiseBGR = 1,                    // 8 bits: blue, green, red
    kDenoiseYCbCr422CbFirst = 2,        // 4 bytes for 2 pixels: Cb, Y0, Cr, Y1
    kDenoiseYCbCr444 = 4,               // 8 bits: Y, Cb, Cr
    kDenoiseYCbCr444Wide = 6,           // 16 bits: 0..16383, Cb and Cr centred on 8192
    kDenoiseThreeChannels = 7,          // 8 bits, filtered like kDenoiseYCbCr444
    kDenoiseYCbCr420SemiPlanar = 8,     // a Y plane and one of Cb, Cr pairs
    kDenoiseYCbCr422Planar = 9,         // a plane each; colour has half the columns
    kDenoiseYCbCr420Planar = 10,        // a plane each; colour has half the columns and rows
    kDenoiseYCbCr422 = 12,              // 4 bytes for 2 pixels: Y0, Cb, Y1, Cr
    kDenoiseYCbCr422GroupsOfEight = 13, // 16 bytes for 8 pixels: 8 x Y, 4 x Cb, 4 x Cr
};

// A picture in the caller's memory. Interleaved and packed formats use the first five fields. A planar
// picture has its strides and planes, or lies in one buffer: then `pixels` is set and planes[0] is null.
struct DenoiseImage {
    int32_t width, height;
    int32_t format;
    intptr_t stride; // bytes from row to row, of plane 0 in planar formats
    union {
        void* pixels;
        intptr_t stride1;
    };
    intptr_t stride2, stride3;
    void* planes[4];
};

struct DenoiseVersion {
    int32_t numbers[4];
    const char* name;
    const char* date;
    const char* notice;
};

struct DenoiseHandle;

// A piece of the caller's memory that the library allocates from; null stands for the process heap.
struct DenoisePool;

// Percent runs from 1 to 100, reserved is 0. A result other than 0 stops the work and becomes its result.
// Called on the thread that called NRX_Denoise.
typedef int32_t (*DenoiseProgress)(int32_t percent, int32_t reserved, void* user);

// The configuration that NRX_AccessNoiseConfig shows and NRX_NoiseConfigFromMemory takes back.
constexpr size_t kNoiseConfigSize = 4096;

EXPORTED_C int32_t NRX_CreateHandle(DenoisePool* pool, DenoiseHandle** handle);
EXPORTED_C void NRX_ReleaseHandle(DenoiseHandle* handle);

// `in` and `out` may be the same record. Without a configuration the noise is estimated from `in`. The first
// channel is filtered as luminance: convert kDenoiseBGR to a YCbCr format first, or fine texture suffers.
EXPORTED_C int32_t NRX_Denoise(DenoiseHandle* handle, const DenoiseImage* in, DenoiseImage* out,
                               DenoiseProgress progress, void* user);

// Not exported: for a library that carries this one and denoises a picture part by part.
// NRX_Denoise sizes its tiles by the picture and the processors, and its result differs slightly with them.
// Here they are squares of `tileSide`, a multiple of kDenoiseReach, and only those that touch the rectangle
// are filtered. A tile comes out the same in every picture that holds it and kDenoiseReach pixels around it.
constexpr int32_t kDenoiseReach = 64;
struct DenoiseArea {
    int32_t left, top, right, bottom;
    int32_t tileSide;
};
int32_t DenoiseInArea(DenoiseHandle* handle, const DenoiseImage& in, const DenoiseImage& out,
                      const DenoiseArea& area);

// Each answers the previous value. Group 0 is luminance, any other chrominance. Selectors: 0 detail boost,
// 1 noise level, 2 reduction. Scale 0 is the finest of four.
EXPORTED_C int32_t NRX_SetDenoiserType(DenoiseHandle* handle, int32_t type);
EXPORTED_C int32_t NRX_SetTunerLevel(DenoiseHandle* handle, int32_t value, int32_t group, int32_t selector);
EXPORTED_C int32_t NRX_InchingTunerLevel(DenoiseHandle* handle, int32_t value, int32_t group, int32_t scale,
                                         int32_t selector);

EXPORTED_C int32_t NRX_NoiseConfigFromImage(DenoiseHandle* handle, const DenoiseImage* image);
EXPORTED_C int32_t NRX_NoiseConfigFromMemory(DenoiseHandle* handle, const void* source);
EXPORTED_C int32_t NRX_SetDefaultNoiseConfig(DenoiseHandle* handle);
EXPORTED_C void* NRX_AccessNoiseConfig(DenoiseHandle* handle);

EXPORTED_C const DenoiseVersion* NRX_GetVersion();

EXPORTED_C int32_t NRX_CreateImgData(DenoisePool* pool, DenoiseImage* image, int32_t format, int32_t width,
                                     int32_t height);
EXPORTED_C void NRX_ReleaseImgData(DenoisePool* pool, const DenoiseImage* image);

// Between kDenoiseBGR and each YCbCr format; the destination is at least as large as the source.
EXPORTED_C int32_t NRX_ImgFmtTrans(const DenoiseImage* source, DenoiseImage* destination);

// A pool lives in its buffer and has no release of its own. It serves one thread at a time.
EXPORTED_C DenoisePool* PoolInit(void* buffer, size_t size);
EXPORTED_C void* PoolBlockAlloc(DenoisePool* pool, size_t size);
EXPORTED_C void PoolBlockFree(DenoisePool* pool, void* block);

// The same, with the process heap when pool is null.
EXPORTED_C void* PoolAlloc(DenoisePool* pool, size_t size);
EXPORTED_C void PoolFree(DenoisePool* pool, void* block);
EXPORTED_C void PoolFillBytes(void* destination, int32_t value, size_t count);
