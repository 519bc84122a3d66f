// Colour profiles by file name, what they say of themselves, and moving colours between them.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

using HPROFILE = HANDLE;
using HTRANSFORM = HANDLE;

constexpr DWORD PROFILE_FILENAME = 1;
constexpr DWORD PROFILE_MEMBUFFER = 2;
constexpr DWORD PROFILE_READ = 1;

// Where a profile comes from: a file name in the 8-bit code page, or the profile's bytes.
struct PROFILE {
    DWORD dwType;
    void* pProfileData;
    DWORD cbDataSize;
};

// The head of a profile in the host's byte order.
struct PROFILEHEADER {
    DWORD phSize, phCMMType, phVersion, phClass, phDataColorSpace, phConnectionSpace;
    DWORD phDateTime[3];
    DWORD phSignature, phPlatform, phProfileFlags, phManufacturer, phModel;
    DWORD phAttributes[2];
    DWORD phRenderingIntent;
    DWORD phIlluminant[3];
    DWORD phCreator;
    BYTE phReserved[44];
};

static_assert(sizeof(PROFILEHEADER) == 128);

// The folder of profiles, without a separator at its end. It holds "sRGB Color Space Profile.icm". `size` is
// the buffer's size in bytes, and what is needed afterwards; 0 when the buffer is too short.
EXPORTED_C BOOL GetColorDirectoryA(const char* machine, char* folder, DWORD* size);
// The profile file of the screen: what the desktop names, else sRGB. 0 for no context or a short buffer.
EXPORTED_C BOOL GetICMProfileA(HDC context, DWORD* size, char* path);

// Null when there is no profile; only reading is supported.
EXPORTED_C HPROFILE OpenColorProfileA(const PROFILE* profile, DWORD access, DWORD share, DWORD disposition);
EXPORTED_C BOOL CloseColorProfile(HPROFILE profile);
EXPORTED_C BOOL IsColorProfileValid(HPROFILE profile, BOOL* valid);
EXPORTED_C BOOL GetColorProfileHeader(HPROFILE profile, PROFILEHEADER* header);
// Bytes of a tag as the profile holds them, from `offset` on. `size` is the buffer's size, and the bytes
// copied afterwards; without a buffer it becomes the size of the tag. `shared` tells whether another tag has
// the same bytes; that is not looked up.
EXPORTED_C BOOL GetColorProfileElement(HPROFILE profile, DWORD tag, DWORD offset, DWORD* size, void* buffer,
                                       BOOL* shared);

constexpr DWORD INTENT_PERCEPTUAL = 0;
constexpr DWORD NORMAL_MODE = 2;
constexpr DWORD BM_RGBTRIPLETS = 2;
constexpr DWORD INDEX_DONT_CARE = 0;

using ColorCallback = BOOL (*)(DWORD all, DWORD done, LPARAM user);

// Through all profiles in order, from and to three-channel colours; null when they don't fit together. One
// intent serves for all, or there is one for each.
EXPORTED_C HTRANSFORM CreateMultiProfileTransform(const HPROFILE* profiles, DWORD count, const DWORD* intents,
                                                  DWORD intentCount, DWORD flags, DWORD preferred);
// Red, green and blue bytes in this order, in place or not. Only BM_RGBTRIPLETS is taken. A stride of 0 means
// rows padded to 4 bytes. The callback stops the translation by answering 0.
EXPORTED_C BOOL TranslateBitmapBits(HTRANSFORM transform, const void* source, DWORD sourceFormat, DWORD width,
                                    DWORD height, DWORD sourceStride, void* target, DWORD targetFormat,
                                    DWORD targetStride, ColorCallback callback, LPARAM user);
EXPORTED_C BOOL DeleteColorTransform(HTRANSFORM transform);
