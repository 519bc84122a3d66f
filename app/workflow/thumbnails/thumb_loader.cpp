#include "app/workflow/thumbnails/thumb_loader.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/base/strings.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/pictures/picture_files.h"
#include "app/workflow/thumbnails/thumb_work.h"
#include "platform/parallel.h"

#include <algorithm>

namespace {

constexpr int32_t kSmallSide = 160;

bool IsLarge(int32_t size) {
    return size > SmallThumbSide();
}

} // namespace

int32_t SmallThumbSide() {
    return Scaled(kSmallSide);
}

CThumbLoader::CThumbLoader() : work_(std::make_shared<ThumbWork>()) {}

CThumbLoader::~CThumbLoader() {
    work_->Stop();
}

void CThumbLoader::Open(FolderListing listing) {
    constexpr std::chrono::milliseconds kPatience(300); // enough for a thousand pictures on a fast disk
    listing_ = std::move(listing);
    const auto before = std::exchange(work_, ThumbWork::Begin(*work_, listing_));
    before->Stop();
    isListedTooSoon_ = !work_->WaitForLook(kPatience);

    std::vector<PictureEntry> entries;
    for (const auto& [file, stamp] : listing_)
        entries.push_back({file, stamp / kStampsPerSecond, work_->InfoOf(file).value_or(PhotoInfo())});
    SortPictureEntries(entries);
    files_.clear();
    indexes_.clear();
    for (PictureEntry& entry : entries) {
        indexes_.emplace(entry.path, GetFileCount());
        files_.push_back(std::move(entry));
    }
}

void CThumbLoader::Stop() {
    std::exchange(work_, std::make_shared<ThumbWork>())->Stop();
    files_.clear();
    indexes_.clear();
    listing_.clear();
    isListedTooSoon_ = false;
}

bool CThumbLoader::IsStillLooking() const {
    return work_->IsLooking();
}

void CThumbLoader::SetPaused(bool paused) {
    work_->SetPaused(paused);
}

void CThumbLoader::WaitForPictures(const std::vector<std::u16string>& paths) {
    LongWork(kStringLoading).AskDisk(paths, [=, work = work_] { return work->WaitForPictures(paths), true; });
}

// ---- The file list

int32_t CThumbLoader::IndexOfPath(std::u16string_view path) const {
    const auto found = indexes_.find(path);
    return found == indexes_.end() ? -1 : found->second;
}

PictureEntry* CThumbLoader::GetFileEntry(int32_t index) {
    if (index < 0 || index >= GetFileCount())
        return nullptr;
    PictureEntry& entry = files_[index];
    if (std::optional<PhotoInfo> info = work_->InfoOf(entry.path))
        entry.info = std::move(*info);
    return &entry;
}

PictureEntry& CThumbLoader::Listed(std::u16string_view path) {
    const std::u16string file(path);
    if (indexes_.emplace(path, GetFileCount()).second)
        files_.push_back({file, AskDisk({file}, [=] { return FileModificationTime(file); }), {}});
    return *FindFileEntry(path);
}

// ---- Pictures

ThumbState CThumbLoader::GetThumbnail(std::u16string_view path, ObjectRef& picture, SIZE wanted,
                                      bool mayDecode) {
    const bool wantsLarge = IsLarge(std::max(wanted.cx, wanted.cy));
    picture.Reset();
    if (mayDecode && !IsCached(path))
        LoadThumbnailNow(path);
    Listed(path);
    const std::optional<ThumbWork::Cached> cached = work_->Find(path);
    if (!cached)
        return kThumbWaiting;
    const bool isLarge = wantsLarge && cached->large;
    picture = isLarge ? cached->large : cached->small;
    if (picture && mayDecode && wantsLarge && !isLarge)
        picture = LoadThumbnailFromPath(path, wanted);
    return picture ? kThumbReady : kThumbError;
}

ObjectRef CThumbLoader::LoadThumbnailNow(std::u16string_view path, ObjectRef picture) {
    if (picture) {
        work_->PutSmall(std::u16string(path), std::move(picture));
        Listed(path);
    } else {
        LoadThumbnailsNow({std::u16string(path)});
    }
    return GetCached(path);
}

void CThumbLoader::LoadThumbnailsNow(const std::vector<std::u16string>& paths) {
    if (paths.empty())
        return;
    const FolderListing looked = LongWork(kStringLoading).AskDisk(paths, [=, work = work_] {
        FolderListing stamps;
        for (const std::u16string& path : paths)
            stamps.emplace(path, FileStamp(path));
        ParallelFor(static_cast<int>(paths.size()), [&](int i) {
            work->LookAgain(paths[i]);
            work->PutSmall(paths[i]);
        });
        return stamps;
    });
    for (const std::u16string& path : paths) {
        if (looked.contains(path) && listing_.contains(path))
            listing_[path] = looked.at(path);
        Listed(path);
    }
}

ObjectRef CThumbLoader::GetCached(std::u16string_view path) const {
    const std::optional<ThumbWork::Cached> cached = work_->Find(path);
    return cached ? cached->small : ObjectRef();
}

bool CThumbLoader::IsCached(std::u16string_view path) const {
    return work_->Find(path).has_value();
}

int32_t CThumbLoader::CachedCount() const {
    return work_->CachedCount();
}

bool CThumbLoader::Evict(std::u16string_view path) {
    return work_->Evict(path);
}

void CThumbLoader::TrimCache(int32_t center) {
    for (int32_t first = 0, last = GetFileCount() - 1; first < last && CachedCount() > kMostCachedThumbs;)
        Evict(files_[std::abs(first - center) >= std::abs(last - center) ? first++ : last--].path);
    work_->DropLarge();
}

// ---- Requests

bool CThumbLoader::QueueRequest(ThumbRequest request, bool atFront) {
    if (request.index < 0 || request.index >= GetFileCount())
        return false;
    work_->Queue({request, files_[request.index].path}, atFront);
    return true;
}

void CThumbLoader::CancelRequest(ThumbRequest request) {
    work_->Cancel(request);
}

bool CThumbLoader::HasPendingRequests() const {
    return work_->HasRequests();
}

void CThumbLoader::ClearRequests() {
    work_->ClearRequests();
}
