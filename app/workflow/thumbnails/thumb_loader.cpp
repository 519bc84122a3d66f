#include "app/workflow/thumbnails/thumb_loader.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/pictures/picture_files.h"
#include "platform/errors.h"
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

void CThumbLoader::OpenFolder(std::u16string_view path) {
    const std::u16string folder(path); // it may be our own
    StopWorker();
    std::erase_if(cache_, [&](const auto& cached) {
        return folder != folder_ || cached.second.fileStamp != FileStamp(cached.first);
    });
    folder_ = folder;
    listing_ = ListPictureFolder(folder);
    for (PictureEntry& entry : ScanPictureFolder(listing_)) {
        indexes_.emplace(entry.path, GetFileCount());
        files_.push_back(std::move(entry));
    }
    worker_ = std::thread([this] { Work(); });
}

void CThumbLoader::Stop() {
    StopWorker();
    cache_.clear();
    folder_.clear();
    listing_.clear();
}

bool CThumbLoader::HasFolderChanged() const {
    return ListPictureFolder(folder_) != listing_;
}

void CThumbLoader::StopWorker() {
    {
        const std::lock_guard guard(lock_);
        stopping_ = true;
    }
    changed_.notify_all();
    if (worker_.joinable())
        worker_.join();
    stopping_ = paused_ = false;
    queue_.clear();
    files_.clear();
    indexes_.clear();
}

void CThumbLoader::SetPaused(bool paused) {
    {
        const std::lock_guard guard(lock_);
        paused_ = paused;
    }
    changed_.notify_all();
}

void CThumbLoader::WaitForPicturesInHand() {
    std::unique_lock guard(lock_);
    changed_.wait(guard, [this] { return inHand_.empty(); });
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
    const std::lock_guard guard(lock_);
    if (const auto cached = cache_.find(entry.path); cached != cache_.end())
        entry.info = cached->second.info;
    return &entry;
}

PictureEntry& CThumbLoader::Listed(std::u16string_view path) {
    if (indexes_.emplace(path, GetFileCount()).second)
        files_.push_back({std::u16string(path), FileModificationTime(path), {}});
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
    bool isLarge = false;
    {
        const std::lock_guard guard(lock_);
        const auto cached = cache_.find(path);
        if (cached == cache_.end())
            return kThumbWaiting;
        isLarge = wantsLarge && cached->second.large;
        picture = isLarge ? cached->second.large : cached->second.small;
    }
    if (picture && mayDecode && wantsLarge && !isLarge)
        picture = LoadThumbnailFromPath(path, wanted);
    return picture ? kThumbReady : kThumbError;
}

// Any thread may call. Without a picture it is decoded here.
ObjectRef CThumbLoader::PutSmall(const std::u16string& path, ObjectRef picture) {
    Cached cached;
    cached.fileStamp = FileStamp(path);
    cached.small = picture ? picture : LoadThumbnailFromPath(path, {SmallThumbSide(), SmallThumbSide()});
    // Not from the thumbnail: one that was embedded in the file does not know the picture's size.
    ReadPhotoInfoFromFile(path, cached.info);
    picture = cached.small;
    const std::lock_guard guard(lock_);
    std::swap(cache_[path], cached);
    return picture;
}

ObjectRef CThumbLoader::LoadThumbnailNow(std::u16string_view path, ObjectRef picture) {
    picture = PutSmall(std::u16string(path), std::move(picture));
    Listed(path);
    return picture;
}

void CThumbLoader::LoadThumbnailsNow(const std::vector<std::u16string>& paths) {
    for (const std::u16string& path : paths)
        if (listing_.contains(path))
            listing_[path] = FileStamp(path);
    ParallelFor(static_cast<int>(paths.size()), [&](int i) { PutSmall(paths[i], {}); });
    for (const std::u16string& path : paths)
        Listed(path);
}

ObjectRef CThumbLoader::GetCached(std::u16string_view path) const {
    const std::lock_guard guard(lock_);
    const auto cached = cache_.find(path);
    return cached == cache_.end() ? ObjectRef() : cached->second.small;
}

bool CThumbLoader::IsCached(std::u16string_view path) const {
    const std::lock_guard guard(lock_);
    return cache_.contains(path);
}

int32_t CThumbLoader::CachedCount() const {
    const std::lock_guard guard(lock_);
    return static_cast<int32_t>(cache_.size());
}

bool CThumbLoader::Evict(std::u16string_view path) {
    const std::lock_guard guard(lock_);
    return cache_.erase(std::u16string(path)) > 0;
}

void CThumbLoader::TrimCache(int32_t center) {
    const std::lock_guard guard(lock_);
    for (int32_t first = 0, last = GetFileCount() - 1;
         first < last && std::ssize(cache_) > kMostCachedThumbs;)
        cache_.erase(files_[std::abs(first - center) >= std::abs(last - center) ? first++ : last--].path);
    for (auto& [path, cached] : cache_)
        cached.large.Reset();
}

// ---- Requests

bool CThumbLoader::QueueRequest(ThumbRequest request, bool atFront) {
    if (request.index < 0 || request.index >= GetFileCount())
        return false;
    const auto isLike = [&](const ThumbRequest& other) {
        return other.index == request.index && IsLarge(other.size) == IsLarge(request.size);
    };
    {
        const std::lock_guard guard(lock_);
        if (std::ranges::any_of(inHand_, isLike))
            return true;
        std::erase_if(queue_, [&](const Job& job) { return isLike(job.request); });
        queue_.insert(atFront ? queue_.begin() : queue_.end(), {request, files_[request.index].path});
    }
    changed_.notify_all();
    return true;
}

void CThumbLoader::CancelRequest(ThumbRequest request) {
    const std::lock_guard guard(lock_);
    std::erase_if(queue_, [&](const Job& job) { return job.request == request; });
}

bool CThumbLoader::HasPendingRequests() const {
    const std::lock_guard guard(lock_);
    return !queue_.empty() || !inHand_.empty();
}

void CThumbLoader::ClearRequests() {
    const std::lock_guard guard(lock_);
    queue_.clear();
}

// ---- The worker. While there are requests it serves them on all cores but one, which is the window's.

void CThumbLoader::Work() {
    const int cores = std::max<int>(std::thread::hardware_concurrency() - 1, 1);
    for (;;) {
        {
            std::unique_lock guard(lock_);
            changed_.wait(guard, [this] { return stopping_ || (!paused_ && !queue_.empty()); });
            if (stopping_)
                return;
        }
        ParallelFor(cores, [this](int) {
            for (auto job = TakeJob({}); job; job = TakeJob(job->request))
                AnswerOr(false, [&] { return Serve(*job), true; });
        });
    }
}

std::optional<CThumbLoader::Job> CThumbLoader::TakeJob(std::optional<ThumbRequest> done) {
    const std::lock_guard guard(lock_);
    if (done) {
        std::erase(inHand_, *done);
        changed_.notify_all();
    }
    if (stopping_ || paused_ || queue_.empty())
        return std::nullopt;
    Job job = std::move(queue_.front());
    queue_.pop_front();
    inHand_.push_back(job.request);
    return job;
}

void CThumbLoader::Serve(const Job& job) {
    if (!IsCached(job.path))
        PutSmall(job.path, {});
    if (!IsLarge(job.request.size))
        return;
    const ObjectRef large = LoadThumbnailFromPath(job.path, {job.request.size, job.request.size});
    const std::lock_guard guard(lock_);
    if (const auto cached = cache_.find(job.path); cached != cache_.end()) {
        cached->second.large = large;
        if (!large) // or it would be asked for again and again
            cached->second.small.Reset();
    }
}
