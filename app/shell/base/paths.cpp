/*
 * Cuts and joins paths as plain text, with a slash as the only separator, and asks the disk about
 * them. The cutting functions find the name through StartOfName, so they agree on where it begins.
 * Questions of existence run Exists through RunErrand, which may come back without an answer.
 * PathExistsDeep turns that into false, while MissingFiles and PathsExist pass it on, so that
 * their callers can tell a silent disk from a missing file.
 */
#include "app/shell/base/paths.h"

#include "platform/system/text.h"

#include <algorithm>

namespace fs = std::filesystem;

static bool Exists(const fs::path& wanted, bool searchBelow) {
    std::error_code error;
    if (fs::exists(wanted, error))
        return true;
    if (!searchBelow)
        return false;
    // If the parent folder can't be opened, `error` is set and the loop doesn't start.
    fs::recursive_directory_iterator entry(wanted.parent_path(),
                                           fs::directory_options::skip_permission_denied, error);
    // Depth 0 is the wanted path's own folder, which the test above has already answered for.
    for (; !error && entry != end(entry); entry.increment(error))
        if (entry.depth() > 0 && entry->path().filename() == wanted.filename())
            return true;
    return false;
}

static size_t StartOfName(std::u16string_view path) {
    // Without a slash rfind gives npos, and npos + 1 wraps to 0: the whole text is the name.
    return path.rfind(u'/') + 1;
}

std::u16string FileNameOfPath(std::u16string_view path) {
    return std::u16string(path.substr(StartOfName(path)));
}

std::u16string FolderOfPath(std::u16string_view path) {
    return std::u16string(path.substr(0, StartOfName(path)));
}

std::u16string FindExtension(std::u16string_view path) {
    const size_t dot = path.rfind(u'.');
    // A dot before the name belongs to a folder: in "/a.b/c" the dot is at 2 and the name starts
    // at 5, so there is no extension.
    return std::u16string(dot != path.npos && dot >= StartOfName(path) ? path.substr(dot) : u"");
}

std::u16string WithoutExtension(std::u16string_view path) {
    return std::u16string(path.substr(0, path.size() - FindExtension(path).size()));
}

std::u16string NamesOfFiles(std::span<const std::u16string> paths) {
    constexpr size_t kMostLetters = 100;
    std::u16string names;
    for (const std::u16string& path : paths) {
        const std::u16string name = FileNameOfPath(path);
        // The first name goes in whole, however long. After one of 60 letters, one of 50 would
        // make 110, so the dots take its place.
        if (!names.empty() && names.size() + name.size() > kMostLetters)
            return names + u", …";
        names += (names.empty() ? u"" : u", ") + name;
    }
    return names;
}

std::u16string AddTrailingBackslash(std::u16string_view folder) {
    // A slash after an empty folder would turn a bare name into a path from the root.
    return std::u16string(folder) + (folder.empty() || folder.ends_with(u'/') ? u"" : u"/");
}

std::u16string JoinPath(std::u16string_view folder, std::u16string_view name) {
    return AddTrailingBackslash(folder).append(name);
}

bool CreateFolderPath(std::u16string_view path) {
    if (!path.starts_with(u'/'))
        return false;
    std::error_code error;
    fs::create_directories(ToHostPath(path), error);
    // create_directories also returns false when the folder was there already, so the disk is
    // asked instead.
    return fs::is_directory(ToHostPath(path), error);
}

bool PathExistsDeep(std::u16string_view path, bool searchBelow) {
    return RunErrand(std::u16string(path), {}, Exists, ToHostPath(path), searchBelow).value_or(false);
}

std::optional<std::vector<std::u16string>> MissingFiles(const std::vector<std::u16string>& paths,
                                                        const Patience& patience) {
    const auto dropExisting = [](std::vector<std::u16string> paths) {
        std::erase_if(paths, [](auto& path) { return Exists(ToHostPath(path), false); });
        return paths;
    };
    // front() needs at least one path. The whole list is one errand, run under the first path.
    return paths.empty() ? paths : RunErrand(paths.front(), patience, dropExisting, paths);
}

std::optional<bool> PathsExist(const std::vector<std::u16string>& paths, const Patience& patience) {
    const auto missing = MissingFiles(paths, patience);
    // An empty list has nothing missing and gives true.
    return missing ? std::optional(missing->empty()) : std::nullopt;
}
