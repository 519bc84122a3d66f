// A search reads the names of its folder once, sorted, and looks at each file when it is asked for.
#include "platform/kernel/folders.h"

#include "platform/errand.h"
#include "platform/kernel/file_private.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <dirent.h>
#include <optional>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <vector>

namespace {

struct Entry {
    std::string name;
    bool isFile;                       // surely, and so on the disk of its folder
    std::optional<struct stat> status; // of all else, as far as it is there
};

// Folder and entries are filled in before KeepObject hands out the handle and are only read
// afterwards, so the lock guards nothing but the position.
struct SearchObject : KernelObject {
    Mutex lock;
    std::string folder; // with its separator
    std::vector<Entry> entries;
    size_t next GUARDED_BY(lock) = 0;
};

// `loose` is where the ending begins that matches without regard to case.
bool Matches(std::u16string_view pattern, std::u16string_view name, size_t loose) {
    // Only the last star needs another try. With "*.jpg" on "a.b.jpg" the first dot fits but "b"
    // isn't "j", so the star takes more until it holds "a.b" and the rest fits.
    size_t star = pattern.npos, retry = 0; // the last "*", and what it has taken so far
    size_t p = 0, n = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == u'*') {
            star = p++;
            retry = n;
        } else if (p < pattern.size() && (pattern[p] == u'?' || pattern[p] == name[n] ||
                                          (n >= loose && LowerCase(pattern[p]) == LowerCase(name[n])))) {
            p++;
            n++;
        } else if (star != pattern.npos) {
            p = star + 1;
            n = ++retry;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of(u'*', p) == pattern.npos;
}

class Pattern {
public:
    explicit Pattern(std::u16string_view text) : text_(text) {
        plain_ = text.find_first_of(u"*?") == text.npos;
        anyEnding_ = text.ends_with(u".*");
    }
    bool Takes(std::u16string_view name) const {
        if (plain_)
            return name == text_;
        // The dot counts as part of the ending. "b.JPG" has it at 1, so "*.jpg" takes that name
        // but "B.*" doesn't. Without a dot this is npos, and no character is matched loosely.
        const size_t loose = name.rfind(u'.');
        // Any ending is also none.
        return Matches(text_, name, loose) ||
               (anyEnding_ && Matches(text_.substr(0, text_.size() - 2), name, loose));
    }

private:
    // Only a view: the text must outlive the pattern, as the path in FindFirst does.
    std::u16string_view text_;
    bool plain_, anyEnding_;
};

std::vector<Entry> ListEntries(const std::string& folder, const Pattern& pattern) {
    std::vector<Entry> entries;
    DIR* open = opendir(folder.c_str());
    // A folder that can't be opened keeps the error of opendir; ERROR_FILE_NOT_FOUND below is for
    // one without matches.
    if (!Succeeded(open ? 0 : -1))
        return entries;
    // Some file systems leave d_type as DT_UNKNOWN. Such an entry doesn't count as a file and is
    // asked about like a link or a folder.
    while (const dirent* entry = readdir(open))
        if (pattern.Takes(FromHostPath(entry->d_name)))
            entries.push_back({entry->d_name, entry->d_type == DT_REG, {}});
    closedir(open);
    const auto rank = [](const std::string& name) { return name == "." ? 0 : name == ".." ? 1 : 2; };
    std::sort(entries.begin(), entries.end(), [&](const Entry& a, const Entry& b) {
        return rank(a.name) != rank(b.name) ? rank(a.name) < rank(b.name) : a.name < b.name;
    });
    if (entries.empty())
        SetLastError(ERROR_FILE_NOT_FOUND);
    return entries;
}

FILETIME ToFileTime(const timespec& time) {
    constexpr int64_t kSecondsFrom1601To1970 = 11'644'473'600;
    // Time 0 of the host gives 116,444,736,000,000,000 steps. Adding the seconds first keeps times
    // between 1601 and 1970, negative on the host, above zero.
    const auto steps = uint64_t((time.tv_sec + kSecondsFrom1601To1970) * 10'000'000 + time.tv_nsec / 100);
    return {DWORD(steps), DWORD(steps >> 32)};
}

// What both forms of the record share.
template <class FindData>
void Describe(const std::string& name, const struct stat& status, FindData* found) {
    *found = {};
    found->dwFileAttributes = AttributesOf(name, status);
    found->ftCreationTime = ToFileTime(status.st_ctim);
    found->ftLastAccessTime = ToFileTime(status.st_atim);
    found->ftLastWriteTime = ToFileTime(status.st_mtim);
    // A folder's size stays zero. A file of 5 GiB, 0x140000000 bytes, gives 1 in the high half and
    // 0x40000000 in the low one.
    if (!S_ISDIR(status.st_mode)) {
        found->nFileSizeHigh = DWORD(uint64_t(status.st_size) >> 32);
        found->nFileSizeLow = DWORD(status.st_size);
    }
}

void SetName(const std::string& name, WIN32_FIND_DATAW* found) {
    CopyText(found->cFileName, MAX_PATH, FromHostPath(name));
}

void SetName(const std::string& name, WIN32_FIND_DATAA* found) {
    // This copy writes no closing zero. It is there because Describe clears the whole record, and
    // so Describe has to run first.
    name.copy(found->cFileName, MAX_PATH - 1);
}

// A link that leads nowhere is the link itself; what has gone meanwhile is nothing.
std::optional<struct stat> StatusOf(const std::string& path) {
    struct stat status;
    const bool isThere = stat(path.c_str(), &status) == 0 || lstat(path.c_str(), &status) == 0;
    return isThere ? std::optional(status) : std::nullopt;
}

// Links and folders may lead to another disk than that of their folder. While it is silent, they are listed
// as folders.
void LookElsewhere(const std::string& folder, std::vector<Entry>& entries) {
    std::vector<std::string> paths;
    for (const Entry& entry : entries)
        if (!entry.isFile)
            paths.push_back(folder + entry.name);
    const auto found = AskAboutEach(std::move(paths), {kShortPatience, [] { return true; }}, FromHostPath,
                                    [](const std::string& path) { return StatusOf(path); });
    struct stat silent = {};
    silent.st_mode = S_IFDIR;
    // Answers are matched to entries by order alone, so next moves on just for those that were
    // asked about. No answer becomes the silent folder; the answer that nothing is there stays
    // empty, and Next passes over that entry.
    for (size_t i = 0, next = 0; i < entries.size(); i++)
        if (!entries[i].isFile)
            entries[i].status = found[next++].value_or(silent);
}

template <class FindData>
bool Next(SearchObject& search, FindData* found) {
    const Guard guard(search.lock);
    while (search.next < search.entries.size()) {
        // Moves on before the look, so that an entry that has gone is passed over for good.
        const auto& [name, isFile, known] = search.entries[search.next++];
        const std::string path = search.folder + name;
        const auto status = isFile ? StatusOf(path) : known;
        if (!status)
            continue;
        Describe(name, *status, found);
        SetName(name, found);
        return true;
    }
    SetLastError(ERROR_NO_MORE_FILES);
    return false;
}

template <class FindData>
HANDLE FindFirst(std::u16string_view path, FindData* found) {
    const size_t separator = path.rfind(u'/');
    const size_t start = separator == path.npos ? 0 : separator + 1;
    auto search = std::make_shared<SearchObject>();
    search->folder = start ? ToHostPath(path.substr(0, start)).native() : "./";
    search->entries = ListEntries(search->folder, Pattern(path.substr(start)));
    LookElsewhere(search->folder, search->entries);
    // No handle is made before there is a first record, so a failed search leaves nothing to
    // close.
    if (search->entries.empty() || !Next(*search, found))
        return INVALID_HANDLE_VALUE;
    return KeepObject(std::move(search));
}

template <class FindData>
BOOL FindNext(HANDLE handle, FindData* found) {
    // Holding the pointer keeps the search alive if another thread closes the handle meanwhile.
    const auto search = FindObjectOf<SearchObject>(handle);
    return search && Next(*search, found);
}

// The first of the two files that opens decides. A device with neither, such as that of a file
// system in memory, counts as not removable.
bool IsRemovable(dev_t device) {
    // A partition has the answer of the disk above it.
    for (const char* where : {"removable", "../removable"}) {
        char path[80];
        std::snprintf(path, sizeof path, "/sys/dev/block/%u:%u/%s", major(device), minor(device), where);
        if (FILE* file = std::fopen(path, "re")) {
            const int answer = std::fgetc(file);
            std::fclose(file);
            return answer == '1';
        }
    }
    return false;
}

} // namespace

HANDLE FindFirstFileW(const WCHAR* pattern, WIN32_FIND_DATAW* found) {
    return FindFirst(pattern, found);
}

HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found) {
    return FindFirst(FromHostPath(pattern), found);
}

BOOL FindNextFileW(HANDLE search, WIN32_FIND_DATAW* found) {
    return FindNext(search, found);
}

BOOL FindNextFileA(HANDLE search, WIN32_FIND_DATAA* found) {
    return FindNext(search, found);
}

BOOL FindClose(HANDLE search) {
    return CloseHandle(search);
}

BOOL CreateDirectoryW(const WCHAR* path, void*) {
    return Succeeded(mkdir(ToHostPath(path).c_str(), 0777));
}

BOOL RemoveDirectoryW(const WCHAR* path) {
    return Succeeded(rmdir(ToHostPath(path).c_str()));
}

DWORD GetLogicalDriveStringsW(DWORD size, WCHAR* buffer) {
    // Answers the room that is needed, both zeros included, and writes nothing.
    if (!buffer || size < 3)
        return 3;
    // The literal has three characters: the slash, the written zero and its own closing zero.
    std::copy_n(u"/\0", 3, buffer);
    return 2;
}

static UINT DriveTypeOf(const std::filesystem::path& folder) {
    struct statfs system;
    struct stat status;
    if (statfs(folder.c_str(), &system) != 0 || stat(folder.c_str(), &status) != 0)
        return DRIVE_NO_ROOT_DIR;
    // Where f_type is signed and 32 bits wide, a value such as 0xFE534D42 would be negative and
    // miss its case without the cast.
    switch (static_cast<uint32_t>(system.f_type)) {
    case 0x6969:     // NFS
    case 0x517B:     // SMB
    case 0xFE534D42: // SMB 2
    case 0xFF534D42: // CIFS
    case 0x01021997: // 9P
        return DRIVE_REMOTE;
    case 0x9660:     // ISO 9660
    case 0x15013346: // UDF
        return DRIVE_CDROM;
    default:
        return IsRemovable(status.st_dev) ? DRIVE_REMOVABLE : DRIVE_FIXED;
    }
}

UINT GetDriveTypeW(const WCHAR* path) {
    const std::u16string folder = path && *path ? path : u"/";
    // A null or empty path asks about the root. statfs and stat may hang on a disk that is silent,
    // so they run as an errand, and no answer counts as a remote disk.
    return RunErrand(folder, {kGlance}, DriveTypeOf, ToHostPath(folder)).value_or(DRIVE_REMOTE);
}
