/*
 * Serves color profiles and transforms through handles, with Little CMS doing the color work.
 * Profile files are written into a cache folder when first asked for, and their paths are handed
 * out. An opened profile keeps its raw bytes beside the parsed form: the header and the copies for
 * a transform come from the bytes, single tags from the parsed form under its lock. A transform is
 * built from such copies and doesn't depend on the handles afterwards.
 */
#include "platform/formats/color_profiles.h"

#include "platform/drawing/monitor_colors.h"
#include "platform/kernel/file_replacement.h"
#include "platform/kernel/kernel_objects.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/numbers.h"

#include <lcms2.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace {

constexpr char kStandardProfile[] = "sRGB Color Space Profile.icm";

struct CloseProfile {
    void operator()(void* profile) const { cmsCloseProfile(profile); }
};
using Profile = std::unique_ptr<void, CloseProfile>;

struct ProfileObject : KernelObject {
    std::string bytes;
    Mutex lock;                          // the library reads tags into the profile
    Profile profile PT_GUARDED_BY(lock); // none when the bytes are no valid profile
};

struct TransformObject : KernelObject {
    ~TransformObject() override {
        if (transform)
            cmsDeleteTransform(transform);
    }
    cmsHTRANSFORM transform = nullptr;
};

// Version 2, whose description is plain text.
std::string MakeStandardProfile() {
    const Profile profile(cmsCreate_sRGBProfile());
    cmsSetProfileVersion(profile.get(), 2.1);
    cmsMLU* name = cmsMLUalloc(nullptr, 1);
    cmsMLUsetASCII(name, "en", "US", "sRGB IEC61966-2.1");
    cmsWriteTag(profile.get(), cmsSigProfileDescriptionTag, name);
    // The profile has its own copy of the tag by now.
    cmsMLUfree(name);
    cmsUInt32Number size = 0;
    std::string bytes;
    // The first call only tells the size, the second fills the buffer.
    if (cmsSaveProfileToMem(profile.get(), nullptr, &size)) {
        bytes.resize(size);
        cmsSaveProfileToMem(profile.get(), bytes.data(), &size);
    }
    return bytes;
}

std::filesystem::path ProfileFolder() {
    return CacheFolder() / "color";
}

// The path of a profile in the folder, which `make` gives when it is not there yet; empty when it can't be
// written.
template <class Make>
std::filesystem::path PrepareProfile(const std::string& name, Make make) {
    // Each type of `make` gets a lock of its own, so two different ones must not write the same
    // name.
    static Mutex lock;
    const Guard guard(lock);
    const std::filesystem::path file = ProfileFolder() / name;
    std::error_code error;
    // On failure file_size gives the highest number, not zero, so the error has to be looked at
    // too. An empty file is made anew.
    if (std::filesystem::file_size(file, error) > 0 && !error)
        return file;
    std::filesystem::create_directories(file.parent_path(), error);
    FileReplacement replacement(file);
    return replacement.Write(make()) && replacement.Commit(false) ? file : std::filesystem::path();
}

// Named by its bytes: the user's sessions share the folder, but not their monitors.
std::filesystem::path PrepareMonitorProfile() {
    const std::string& bytes = MainMonitorColors().Profile();
    if (bytes.empty())
        return PrepareProfile(kStandardProfile, MakeStandardProfile);
    return PrepareProfile("Monitor " + std::to_string(std::hash<std::string>()(bytes)) + ".icm",
                          [&] { return bytes; });
}

// Sizes include the closing zero: a path of 4 characters needs 5 bytes. An empty path needs 1 and
// counts as a failure, whatever the buffer. The size needed is told in either case, so a call
// without a buffer can ask for it.
BOOL AnswerPath(const std::filesystem::path& path, char* buffer, DWORD* size) {
    const DWORD needed = static_cast<DWORD>(path.native().size() + 1);
    const bool fits = buffer && size && *size >= needed && needed > 1;
    if (size)
        *size = needed;
    if (fits)
        std::memcpy(buffer, path.c_str(), needed);
    else
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return fits;
}

DWORD PaddedStride(DWORD width) {
    return RowStride(width);
}

} // namespace

BOOL GetColorDirectoryA(const char*, char* folder, DWORD* size) {
    return AnswerPath(PrepareProfile(kStandardProfile, MakeStandardProfile).parent_path(), folder, size);
}

// Without a context the path is empty, which AnswerPath turns into a failure.
BOOL GetICMProfileA(HDC context, DWORD* size, char* path) {
    return AnswerPath(context ? PrepareMonitorProfile() : std::filesystem::path(), path, size);
}

HPROFILE OpenColorProfileA(const PROFILE* source, DWORD, DWORD, DWORD) {
    if (!source || !source->pProfileData) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    auto object = std::make_shared<ProfileObject>();
    const char* data = static_cast<const char*>(source->pProfileData);
    if (source->dwType == PROFILE_MEMBUFFER) {
        object->bytes.assign(data, source->cbDataSize);
    } else {
        // The name may fill its buffer without a closing zero, so the search for one stops at the
        // given size.
        std::ifstream file(std::string(data, strnlen(data, source->cbDataSize)), std::ios::binary);
        object->bytes.assign(std::istreambuf_iterator(file), {});
    }
    // A file that can't be read ends up here too, as its bytes stay empty.
    if (object->bytes.empty()) {
        SetLastError(ERROR_FILE_NOT_FOUND);
        return nullptr;
    }
    // Bytes that are no profile still get a handle; IsColorProfileValid then answers no.
    object->profile.reset(
        cmsOpenProfileFromMem(object->bytes.data(), static_cast<cmsUInt32Number>(object->bytes.size())));
    return KeepObject(std::move(object));
}

// The kind is checked first, so that a handle of another kind isn't closed by mistake.
BOOL CloseColorProfile(HPROFILE profile) {
    return FindObjectOf<ProfileObject>(profile) && ForgetObject(profile);
}

BOOL IsColorProfileValid(HPROFILE handle, BOOL* valid) {
    const auto profile = FindObjectOf<ProfileObject>(handle);
    if (valid)
        *valid = profile && profile->profile;
    return profile && profile->profile;
}

// Needs only enough bytes, not a valid profile.
BOOL GetColorProfileHeader(HPROFILE handle, PROFILEHEADER* header) {
    const auto profile = FindObjectOf<ProfileObject>(handle);
    if (!profile || !header || profile->bytes.size() < sizeof *header)
        return FALSE;
    std::memcpy(header, profile->bytes.data(), sizeof *header);
    DWORD words[(sizeof *header - sizeof header->phReserved) / sizeof(DWORD)];
    std::memcpy(words, header, sizeof words);
    // The bytes 00 00 02 0C are read here as 0x0C020000 and become 0x0000020C, which is 524. The
    // reserved bytes at the end stay as they are in the file.
    for (DWORD& word : words)
        word = __builtin_bswap32(word); // files have the high byte first
    std::memcpy(static_cast<void*>(header), words, sizeof words);
    return TRUE;
}

BOOL GetColorProfileElement(HPROFILE handle, DWORD tag, DWORD offset, DWORD* size, void* buffer,
                            BOOL* shared) {
    const auto profile = FindObjectOf<ProfileObject>(handle);
    if (shared)
        *shared = FALSE;
    if (!profile || !profile->profile || !size)
        return FALSE;
    const Guard guard(profile->lock);
    const auto signature = static_cast<cmsTagSignature>(tag);
    // Without a buffer the library tells the tag's size, which is 0 when there is no such tag.
    std::vector<char> bytes(cmsReadRawTag(profile->profile.get(), signature, nullptr, 0));
    if (bytes.empty() || offset > bytes.size()) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return FALSE;
    }
    // The size told is that of the whole tag, whatever the offset.
    if (!buffer) {
        *size = static_cast<DWORD>(bytes.size());
        return TRUE;
    }
    cmsReadRawTag(profile->profile.get(), signature, bytes.data(),
                  static_cast<cmsUInt32Number>(bytes.size()));
    *size = std::min(*size, static_cast<DWORD>(bytes.size() - offset));
    // From a tag of 100 bytes at offset 90, a buffer of 64 gets 10. An offset right at the end
    // gives none and still succeeds.
    std::memcpy(buffer, bytes.data() + offset, *size);
    return TRUE;
}

// Chains the profiles in the order given. There is either one intent for all steps or one for
// each.
HTRANSFORM CreateMultiProfileTransform(const HPROFILE* handles, DWORD count, const DWORD* intents,
                                       DWORD intentCount, DWORD, DWORD) {
    if (!handles || count < 1 || count > 255 || !intents || (intentCount != 1 && intentCount != count)) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    // Holds the objects, and with them their bytes, even if another thread closes a handle
    // meanwhile.
    std::vector<std::shared_ptr<ProfileObject>> kept;
    std::vector<Profile> copies; // of our own, so that profiles may be in use on other threads
    std::vector<cmsHPROFILE> profiles;
    std::vector<cmsUInt32Number> steps;
    std::vector<cmsBool> compensations(count, FALSE);
    std::vector<cmsFloat64Number> adaptations(count, 1);
    for (DWORD i = 0; i < count; i++) {
        kept.push_back(FindObjectOf<ProfileObject>(handles[i]));
        if (!kept.back() || !kept.back()->profile)
            return nullptr;
        const std::string& bytes = kept.back()->bytes;
        copies.emplace_back(cmsOpenProfileFromMem(bytes.data(), static_cast<cmsUInt32Number>(bytes.size())));
        profiles.push_back(copies.back().get());
        steps.push_back(intents[intentCount == 1 ? 0 : i]);
    }
    auto object = std::make_shared<TransformObject>();
    // Without a cache several threads may use it at once.
    object->transform =
        cmsCreateExtendedTransform(nullptr, count, profiles.data(), compensations.data(), steps.data(),
                                   adaptations.data(), nullptr, 0, TYPE_RGB_8, TYPE_RGB_8, cmsFLAGS_NOCACHE);
    // Fails, for example, when the first or last profile isn't for RGB, since both ends are fixed
    // to 8-bit RGB.
    if (!object->transform) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    return KeepObject(std::move(object));
}

// Converts row by row, so padding between rows isn't touched. Only the one format is taken, as
// transforms are made for three bytes a pixel. The shared pointer keeps the transform alive if its
// handle is deleted on another thread meanwhile.
BOOL TranslateBitmapBits(HTRANSFORM handle, const void* source, DWORD sourceFormat, DWORD width, DWORD height,
                         DWORD sourceStride, void* target, DWORD targetFormat, DWORD targetStride,
                         ColorCallback callback, LPARAM user) {
    const auto transform = FindObjectOf<TransformObject>(handle);
    if (!transform || !source || !target || sourceFormat != BM_RGBTRIPLETS || targetFormat != BM_RGBTRIPLETS)
        return FALSE;
    // A stride of 0 means padded rows. As size_t, the offsets below are multiplied in the wider
    // type.
    const size_t from = sourceStride ? sourceStride : PaddedStride(width);
    const size_t to = targetStride ? targetStride : PaddedStride(width);
    for (DWORD y = 0; y < height; y++) {
        cmsDoTransform(transform->transform, static_cast<const char*>(source) + y * from,
                       static_cast<char*>(target) + y * to, width);
        // For 3 rows the callback gets (3, 1), (3, 2) and (3, 3). When it answers no, the rows
        // done so far stay in the target.
        if (callback && !callback(height, y + 1, user))
            return FALSE;
    }
    return TRUE;
}

BOOL DeleteColorTransform(HTRANSFORM transform) {
    return FindObjectOf<TransformObject>(transform) && ForgetObject(transform);
}
