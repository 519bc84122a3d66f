#include "app/workflow/thumbnails/picture_entry.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/strings.h"
#include "app/shell/dialogs/long_work.h"
#include "platform/system/text.h"

#include <algorithm>
#include <sys/stat.h>
#include <tuple>

namespace {

// With the size, since memory cards count time in steps of two seconds, in which a file that is being copied
// grows.
int64_t StampOf(const struct stat& status) {
    return status.st_mtim.tv_sec * kStampsPerSecond +
           (status.st_mtim.tv_nsec + status.st_size) % kStampsPerSecond;
}

// 0 for one that can't be opened, nothing for what is no file: a pipe may wait for ever.
std::optional<int64_t> StampOfFile(const std::filesystem::path& path) {
    struct stat status = {};
    const bool isThere = stat(path.c_str(), &status) == 0;
    return !isThere || S_ISREG(status.st_mode) ? std::optional(StampOf(status)) : std::nullopt;
}

// It looks only at what is named like a picture: any folder in it may lead to a silent disk. So may a link,
// which is then listed as it was `before`. Hidden files are only listed if they were `before`: Macs leave one
// beside each picture on a card, and phones what was deleted.
FolderListing ReadListing(const std::u16string& folder, const FolderListing& before) {
    constexpr std::chrono::milliseconds kBeforeAnybodyWaits(100);
    FolderListing listing;
    std::vector<std::filesystem::path> links;
    std::error_code error;
    for (std::filesystem::directory_iterator at(ToHostPath(folder), error), end; !error && at != end;
         at.increment(error)) {
        const std::u16string name = FromHostPath(at->path().filename()), path = JoinPath(folder, name);
        if ((name.starts_with(u'.') && !before.contains(path)) || path.size() >= MAX_PATH ||
            !IsSupportedPictureExtension(FindExtension(path)))
            continue;
        std::error_code isGoing; // a share still names what is deleted while another computer has it open
        if (at->is_symlink(isGoing))
            links.push_back(at->path());
        else if (const auto stamp = isGoing ? std::nullopt : StampOfFile(at->path()))
            listing.emplace(path, ListedFile{*stamp});
    }
    if (error && listing.empty() && links.empty())
        throw std::system_error(error);
    const auto stamps = AskAboutEach(
        links, {kBeforeAnybodyWaits, [] { return !IsGivenUp(); }},
        [](const std::filesystem::path& link) { return FromHostPath(link / "."); }, StampOfFile);
    for (size_t i = 0; i < links.size(); i++) {
        const std::u16string path = JoinPath(folder, FromHostPath(links[i].filename()));
        const auto known = before.find(path);
        if (const auto stamp = stamps[i].value_or(known == before.end() ? 0 : known->second.stamp))
            listing.emplace(path, ListedFile{*stamp, true});
    }
    return listing;
}

} // namespace

int64_t FileStamp(std::u16string_view path) {
    struct stat status;
    return stat(ToHostPath(path).c_str(), &status) == 0 ? StampOf(status) : 0;
}

std::optional<FolderListing> ListPictureFolder(std::u16string_view folder, const FolderListing& before) {
    constexpr std::chrono::hours kUntilCancelled(24);
    const std::u16string path(folder);
    if (path.empty())
        return FolderListing();
    return RunErrand(path, LongWork(kStringLoading).ForErrand(kUntilCancelled), ReadListing, path, before);
}

void SortPictureEntries(std::vector<PictureEntry>& entries) {
    std::ranges::sort(entries, {}, [](const PictureEntry& entry) {
        return std::tie(entry.info.captureTime != 0 ? entry.info.captureTime : entry.fileTime, entry.path);
    });
}
