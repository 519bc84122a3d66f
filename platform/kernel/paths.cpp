/*
 * Treats paths mainly as text: Join puts two parts together, Fold normalises the result in a
 * string of its own, and Store copies it into the caller's buffer if it fits. Because of that
 * string, source and target may be the same buffer. The functions that cut or extend a path work
 * in place on its final zero. Only the questions about existence, folders and drive numbers reach
 * the file system.
 */
#include "platform/kernel/paths.h"

#include "platform/errand.h"
#include "platform/kernel/files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <sys/stat.h>
#include <vector>

namespace {

// Folds "." and "..", and separators that follow each other. A relative path keeps the ".." at its start; one
// separator at the end stays.
std::u16string Fold(std::u16string_view path) {
    const bool absolute = path.starts_with(u'/');
    // Views into path, joined again only at the end: "/a/./b//../c/" leaves a and c, and becomes
    // "/a/c/".
    std::vector<std::u16string_view> names;
    for (size_t at = 0; at < path.size();) {
        const size_t end = std::min(path.find(u'/', at), path.size());
        const std::u16string_view name = path.substr(at, end - at);
        at = end + 1;
        if (name.empty() || name == u".")
            continue;
        // ".." takes back the name before it. With none to take back it stays in a relative path,
        // so "a/../../b" becomes "../b", and vanishes at the root, so "/../b" becomes "/b".
        if (name != u"..")
            names.push_back(name);
        else if (!names.empty() && names.back() != u"..")
            names.pop_back();
        else if (!absolute)
            names.push_back(name);
    }
    std::u16string result = absolute ? u"/" : u"";
    for (size_t i = 0; i < names.size(); i++)
        result.append(i ? u"/" : u"").append(names[i]);
    // Without names nothing is added: "/" would be doubled, and "a/../" would turn into the root.
    if (path.ends_with(u'/') && !names.empty())
        result += u'/';
    return result;
}

std::u16string Join(std::u16string_view folder, std::u16string_view name) {
    std::u16string result(folder);
    // An empty folder gets no separator, or a relative name would become absolute.
    if (!result.empty() && !result.ends_with(u'/') && !name.empty())
        result += u'/';
    return Fold(result.append(name));
}

bool Store(WCHAR* target, const std::u16string& text) {
    // The final zero needs a unit too. Refusing before the copy leaves the target as it was.
    if (text.size() >= size_t{MAX_PATH})
        return false;
    return CopyText(target, MAX_PATH, text);
}

} // namespace

BOOL PathFileExistsW(const WCHAR* path) {
    return path && GetFileAttributesW(path) != INVALID_FILE_ATTRIBUTES;
}

BOOL PathIsDirectoryW(const WCHAR* path) {
    return PathFileExistsW(path) && GetFileAttributesW(path) & FILE_ATTRIBUTE_DIRECTORY;
}

BOOL PathAppendW(WCHAR* path, const WCHAR* more) {
    if (!path || !more)
        return FALSE;
    std::u16string_view addition = more;
    // To an empty path the addition is all there is, its root included.
    if (*path)
        addition.remove_prefix(std::min(addition.find_first_not_of(u'/'), addition.size()));
    // An addition of nothing but separators is empty by now, so path is only folded.
    return Store(path, Join(path, addition));
}

WCHAR* PathCombineW(WCHAR* result, const WCHAR* folder, const WCHAR* name) {
    if (!result)
        return nullptr;
    const std::u16string_view last = name ? name : u"";
    const std::u16string whole =
        last.starts_with(u'/') ? Fold(last) : Join(folder ? std::u16string_view(folder) : u"", last);
    // Unlike PathAppendW, a failure here empties the buffer.
    if (Store(result, whole))
        return result;
    *result = 0;
    return nullptr;
}

WCHAR* PathAddBackslashW(WCHAR* path) {
    WCHAR* end = path + lstrlenW(path);
    // An empty path stays empty, since a separator would make it the root.
    if (end == path || end[-1] == u'/')
        return end;
    if (end - path >= MAX_PATH - 1)
        return nullptr;
    *end++ = u'/';
    *end = 0;
    return end;
}

WCHAR* PathRemoveBackslashW(WCHAR* path) {
    WCHAR* end = path + lstrlenW(path);
    if (end - path > 1 && end[-1] == u'/')
        *--end = 0;
    return end;
}

BOOL PathRemoveFileSpecW(WCHAR* path) {
    WCHAR* cut = PathFindFileNameW(path);
    // "/a/b" is cut at the second separator and leaves "/a"; "/a" is cut behind the first and
    // leaves "/". "/a/" loses just its last separator.
    if (cut - path > 1)
        cut--; // the separator goes too, except the root's
    const bool changes = *cut != 0;
    *cut = 0;
    return changes;
}

WCHAR* PathFindFileNameW(const WCHAR* path) {
    const std::u16string_view text = path;
    return const_cast<WCHAR*>(path) + (text.rfind(u'/') + 1); // without any, rfind gives one less than 0
}

WCHAR* PathFindExtensionW(const WCHAR* path) {
    const std::u16string_view name = PathFindFileNameW(path);
    // Without a dot rfind gives npos, and min turns that into the final zero. ".config" is an
    // extension as a whole.
    return const_cast<WCHAR*>(name.data()) + std::min(name.rfind(u'.'), name.size());
}

void PathRemoveExtensionW(WCHAR* path) {
    *PathFindExtensionW(path) = 0;
}

BOOL PathIsRootW(const WCHAR* path) {
    return lstrcmpW(path, u"/") == 0;
}

BOOL PathIsUNCW(const WCHAR*) {
    return FALSE;
}

BOOL PathIsSameRootW(const WCHAR* a, const WCHAR* b) {
    return a && b && *a == u'/' && *b == u'/';
}

BOOL PathIsFileSpecW(const WCHAR* path) {
    const std::u16string_view name = path ? path : u"";
    return !name.empty() && name != u"." && name != u".." && name.find(u'/') == name.npos;
}

static int DriveNumberOf(const std::filesystem::path& path) {
    struct stat status;
    // The mask keeps the number from being negative, so -1 can only mean failure.
    return stat(path.c_str(), &status) == 0 ? static_cast<int>(status.st_dev & 0x7FFFFFFF) : -1;
}

int PathGetDriveNumberW(const WCHAR* path) {
    if (!path || *path != u'/')
        return -1;
    return RunErrand(path, {kGlance}, DriveNumberOf, ToHostPath(path)).value_or(-1);
}

int PathCommonPrefixW(const WCHAR* a, const WCHAR* b, WCHAR* prefix) {
    const std::u16string_view first = a ? a : u"";
    const std::u16string_view second = b ? b : u"";
    size_t whole = 0;
    for (size_t i = 0;; i++) {
        const bool firstEnds = i >= first.size() || first[i] == u'/';
        const bool secondEnds = i >= second.size() || second[i] == u'/';
        // A prefix counts only where a component ends in both: "/a/b" and "/a/bc" agree for four
        // letters, but whole stays at 2, for "/a".
        if (firstEnds && secondEnds)
            whole = i;
        if (i >= first.size() || i >= second.size() || first[i] != second[i])
            break;
    }
    // "/a" and "/b" part right after the root, which the loop has noted as length 0.
    if (whole == 0 && PathIsSameRootW(a, b))
        whole = 1;
    if (prefix)
        Store(prefix, std::u16string(first.substr(0, whole)));
    return static_cast<int>(whole);
}

BOOL StrTrimW(WCHAR* text, const WCHAR* characters) {
    const std::u16string whole = text;
    const size_t start = std::min(whole.find_first_not_of(characters), whole.size());
    // If every character goes, find_last_not_of gives npos, end wraps to 0 and kept is empty.
    const size_t end = whole.find_last_not_of(characters) + 1;
    const std::u16string kept = whole.substr(start, end > start ? end - start : 0);
    lstrcpyW(text, kept.c_str());
    return kept.size() != whole.size();
}
