// Where temporary files go. They can be as large as a panorama, so the folder lies on a disk and not in
// memory.
#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/kernel/kernel_objects.h"
#include "platform/system/text.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Nobody else may enter it, or could put links there in place of our files.
bool IsOursAlone(const std::string& folder) {
    struct stat status;
    return lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
           (status.st_mode & 0077) == 0;
}

std::string PrivateFolder() {
    static const std::string folder = [] {
        const std::string wanted = "/tmp/seamweave-" + std::to_string(geteuid());
        if (mkdir(wanted.c_str(), 0700) == 0 || IsOursAlone(wanted))
            return wanted;
        std::string other = wanted + "-XXXXXX";
        return mkdtemp(other.data()) ? other : std::string("/tmp");
    }();
    mkdir(folder.c_str(), 0700); // something may have cleaned up since
    return folder;
}

std::string TemporaryFolder() {
    const char* wanted = std::getenv("TMPDIR");
    struct stat status;
    std::string folder = wanted && *wanted == '/' && stat(wanted, &status) == 0 && S_ISDIR(status.st_mode)
                             ? wanted
                             : PrivateFolder();
    if (folder.back() != '/')
        folder += '/';
    return folder;
}

template <class Unit>
DWORD Answer(std::basic_string_view<Unit> text, Unit* buffer, DWORD size) {
    if (text.size() >= size || !buffer)
        return static_cast<DWORD>(text.size() + 1);
    text.copy(buffer, text.size());
    buffer[text.size()] = 0;
    return static_cast<DWORD>(text.size());
}

} // namespace

DWORD GetTempPathA(DWORD size, char* buffer) {
    return Answer<char>(TemporaryFolder(), buffer, size);
}

DWORD GetTempPathW(DWORD size, WCHAR* buffer) {
    return Answer<char16_t>(FromHostPath(TemporaryFolder()), buffer, size);
}

UINT GetTempFileNameA(const char* folder, const char* prefix, UINT number, char* out) {
    if (!folder || !*folder || !out) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    std::string path = folder;
    if (path.back() != '/')
        path += '/';
    path += std::string_view(prefix ? prefix : "").substr(0, 3);
    if (number) {
        char digits[16];
        std::snprintf(digits, sizeof digits, "%X", number & 0xFFFF);
        path += digits;
    } else {
        path += "XXXXXX";
    }
    path += ".tmp";
    if (path.size() >= size_t{MAX_PATH}) {
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
    if (number == 0) {
        const int file = mkstemps(path.data(), 4);
        if (!Succeeded(file))
            return 0;
        close(file);
    }
    std::memcpy(out, path.c_str(), path.size() + 1);
    return number ? number : 1;
}

UINT GetTempFileNameW(const WCHAR* folder, const WCHAR* prefix, UINT number, WCHAR* out) {
    if (!folder || !out) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    char path[MAX_PATH];
    const UINT result = GetTempFileNameA(
        ToHostPath(folder).c_str(), ToUtf8(std::u16string_view(prefix ? prefix : u"").substr(0, 3)).c_str(),
        number, path);
    if (result)
        CopyText(out, MAX_PATH, FromHostPath(path));
    return result;
}
