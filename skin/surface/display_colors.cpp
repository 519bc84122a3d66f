/*
 * Decides whether pixels should be converted from the standard colour profile to the monitor's.
 * Both profile files are opened and compared by header and description; if they differ, a row of
 * sample colours is sent to the monitor's profile and back, and the weighted sum of the
 * differences is held against a limit. One entry point takes any two paths, the other looks up the
 * system's files and keeps its answer for the life of the process. A finder that fails returns an
 * empty path, which opens as no profile and so ends in a no.
 */
#include "skin/surface/display_colors.h"

#include "platform/formats/color_profiles.h"
#include "platform/kernel/files.h"
#include "platform/kernel/folders.h"
#include "platform/numbers.h"
#include "platform/windows/window_painting.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <strings.h>
#include <vector>

namespace {

constexpr char kProfileName[] = "sRGB color space profile";
constexpr int kColors = 507;
// White alone reaches this when its three channels are off by 12 together, as 12 * 500 = 6000. The
// other 506 colours have 1518 channels, so they reach it at an average of almost 4 each.
constexpr int kGreatestError = 6000;
constexpr DWORD kDescription = 'd' << 24 | 'e' << 16 | 's' << 8 | 'c';

// unique_ptr calls its deleter only for a non-null handle, so a failed open closes nothing.
struct CloseProfile {
    void operator()(HPROFILE profile) const { CloseColorProfile(profile); }
};
struct DeleteTransform {
    void operator()(HTRANSFORM transform) const { DeleteColorTransform(transform); }
};
using Profile = std::unique_ptr<void, CloseProfile>;
using Transform = std::unique_ptr<void, DeleteTransform>;

// Takes a copy of the path because PROFILE wants a pointer to writable data. The size counts the
// closing zero.
Profile Open(std::string path) {
    if (path.empty())
        return nullptr;
    const PROFILE record = {PROFILE_FILENAME, path.data(), static_cast<DWORD>(path.size() + 1)};
    Profile profile(OpenColorProfileA(&record, PROFILE_READ, FILE_SHARE_READ, OPEN_EXISTING));
    BOOL isValid = FALSE;
    // The call's own result only says that the check ran; the verdict is in isValid. A rejected
    // profile is closed by its owner on the way out.
    if (!profile || !IsColorProfileValid(profile.get(), &isValid) || !isValid)
        return nullptr;
    return profile;
}

std::string FindStandardProfile() {
    char folder[MAX_PATH] = {};
    DWORD size = sizeof(folder);
    if (!GetColorDirectoryA(nullptr, folder, &size))
        return {};
    WIN32_FIND_DATAA found;
    const HANDLE search = FindFirstFileA((std::string(folder) + "/*.*").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE)
        return {};
    std::string path;
    do {
        // Compares only the prefix, without the closing zero, so any ending after the name will
        // do. Case doesn't matter, and the first match ends the search.
        if (strncasecmp(found.cFileName, kProfileName, sizeof(kProfileName) - 1) == 0)
            path = std::string(folder) + '/' + found.cFileName;
    } while (path.empty() && FindNextFileA(search, &found));
    FindClose(search);
    return path;
}

std::string FindMonitorProfile() {
    char path[MAX_PATH] = {};
    DWORD size = sizeof(path);
    const HDC screen = GetDC(nullptr);
    const BOOL found = GetICMProfileA(screen, &size, path);
    ReleaseDC(nullptr, screen);
    return found ? path : "";
}

// The start of the description, without the head of its tag.
std::string Description(HPROFILE profile) {
    constexpr size_t kHead = 12;
    char bytes[256] = {};
    DWORD size = sizeof(bytes);
    BOOL isShared;
    // The tag must be longer than its head, or the length below would wrap around.
    if (!GetColorProfileElement(profile, kDescription, 0, &size, bytes, &isShared) || size <= kHead)
        return {};
    std::string text(bytes + kHead, size - kHead);
    // Newer profiles have 16-bit letters there, with zeros among them.
    if (std::memcmp(bytes, "mluc", 4) != 0)
        text.resize(std::strlen(text.c_str()));
    return text;
}

// The letters go through unsigned char because tolower is undefined for negative values other than
// EOF.
bool AreSameText(const std::string& a, const std::string& b) {
    return std::ranges::equal(a, b,
                              [](unsigned char x, unsigned char y) { return tolower(x) == tolower(y); });
}

// If a header can't be read the profiles count as different, which leaves the decision to the
// measurement.
bool AreSame(HPROFILE a, HPROFILE b) {
    PROFILEHEADER first = {}, second = {};
    return GetColorProfileHeader(a, &first) && GetColorProfileHeader(b, &second) &&
           first.phManufacturer == second.phManufacturer && first.phModel == second.phModel &&
           AreSameText(Description(a), Description(b));
}

Transform Between(HPROFILE from, HPROFILE to) {
    const HPROFILE profiles[] = {from, to};
    const DWORD intent = INTENT_PERCEPTUAL;
    return Transform(CreateMultiProfileTransform(profiles, 2, &intent, 1, NORMAL_MODE, INDEX_DONT_CARE));
}

// A stride of 0 means rows padded to four bytes, so both buffers must have the padded length.
// `from` and `to` may be the same vector.
bool Translate(HTRANSFORM transform, const std::vector<BYTE>& from, std::vector<BYTE>& to) {
    return TranslateBitmapBits(transform, from.data(), BM_RGBTRIPLETS, kColors, 1, 0, to.data(),
                               BM_RGBTRIPLETS, 0, nullptr, 0);
}

// How far colours all over the cube are off after the way there and back; -1 when they can't be translated.
// White counts most: it is what people notice.
int RoundTripError(HTRANSFORM there, HTRANSFORM back) {
    // The multiples of the step spread over the 24-bit numbers, and each is cut into three
    // channels: k = 1 gives 0x00818A, or 0, 129, 138. The last, k = 505, gives 0xFF893A and still
    // fits.
    constexpr int kStep = 33162;
    constexpr size_t kRowBytes = RowStride(kColors);
    // White must stay first, since the sum below finds it by its index. With black and the 505
    // colours of the loop that makes kColors.
    std::vector<BYTE> colors = {255, 255, 255, 0, 0, 0};
    for (int k = 1; k <= kColors - 2; k++)
        for (int shift : {16, 8, 0})
            colors.push_back(static_cast<BYTE>(k * kStep >> shift));
    colors.resize(kRowBytes);
    std::vector<BYTE> translated(kRowBytes);
    if (!Translate(there, colors, translated) || !Translate(back, translated, translated))
        return -1;
    int error = 0;
    // Stops before the padding of the row. White coming back as 253, 253, 253 adds 6 * 500 = 3000,
    // half of what is allowed.
    for (int i = 0; i < 3 * kColors; i++)
        error += std::abs(colors[i] - translated[i]) * (i < 3 ? 500 : 1);
    return error;
}

} // namespace

bool ConvertsBetween(const std::string& standardPath, const std::string& monitorPath) {
    const Profile standard = Open(standardPath);
    const Profile monitor = Open(monitorPath);
    if (!standard || !monitor)
        return false;
    if (AreSame(standard.get(), monitor.get()))
        return true;
    const Transform there = Between(standard.get(), monitor.get());
    const Transform back = Between(monitor.get(), standard.get());
    // Once two different profiles are open, only a measured error above the limit says no. Missing
    // transforms and the -1 of a failed translation both count as yes.
    return !there || !back || RoundTripError(there.get(), back.get()) <= kGreatestError;
}

bool ConvertsForMonitor() {
    // Initialized by the first call and kept, so a monitor profile changed later has no effect
    // until the next start.
    static const bool converts = ConvertsBetween(FindStandardProfile(), FindMonitorProfile());
    return converts;
}
