/*
 * Keeps the sorted file list of a folder for the user interface and leaves the reading and
 * decoding to a ThumbWork. Open replaces that work by one that takes over what is unchanged, gives
 * it a moment to look into the files, and sorts by what is known then. Infos that arrive later are
 * picked up when an entry is asked for, but the order stands until the next Open. files_ and
 * indexes_ belong together: in between, files are only appended, so indexes stay valid.
 */
#include "app/workflow/thumbnails/thumb_loader.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/base/strings.h"
#include "app/shell/dialogs/long_work.h"
#include "app/workflow/thumbnails/thumb_work.h"

#include <algorithm>
#include <thread>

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
    // Begin has to copy from the old work before that is stopped, since Stop clears what it knows.
    const auto before = std::exchange(work_, ThumbWork::Begin(*work_, listing_));
    before->Stop();
    isListedTooSoon_ = !work_->WaitForLook(kPatience);
    // Counted before the infos are fetched: one that arrives in between can cause a needless new
    // listing, but not a missed one.
    listedWith_ = work_->KnownCount();

    std::vector<PictureEntry> entries;
    // A file not looked into yet gets an empty info and so is sorted by its file time.
    for (const auto& [file, listed] : listing_)
        entries.push_back({file, listed.stamp / kStampsPerSecond, work_->InfoOf(file).value_or(PhotoInfo())});
    SortPictureEntries(entries);
    files_.clear();
    indexes_.clear();
    for (PictureEntry& entry : entries) {
        // The count before the push is the index of the new entry.
        indexes_.emplace(entry.path, GetFileCount());
        files_.push_back(std::move(entry));
    }
}

void CThumbLoader::Stop() {
    // A new work takes the old one's place, so work_ can still be called afterwards.
    std::exchange(work_, std::make_shared<ThumbWork>())->Stop();
    files_.clear();
    indexes_.clear();
    listing_.clear();
    isListedTooSoon_ = false;
}

bool CThumbLoader::IsStillLooking() const {
    return work_->IsLooking();
}

bool CThumbLoader::WasListedTooSoon() const {
    // If 600 files were known at the listing and 1000 are once the look has ended, the order may
    // be wrong. With no more than the 600, listing again would tell nothing new.
    return isListedTooSoon_ && !IsStillLooking() && work_->KnownCount() > listedWith_;
}

bool CThumbLoader::WaitForLook() {
    // WaitForLook is overloaded, so a lambda has to pick the one without a time limit.
    const auto wait = [](const std::shared_ptr<ThumbWork>& work) { work->WaitForLook(); };
    return listing_.empty() ||
           RunErrand(listing_.begin()->first, LongWork(kStringLoading).ForErrand(), wait, work_);
}

void CThumbLoader::SetPaused(bool paused) {
    work_->SetPaused(paused);
}

bool CThumbLoader::WaitForPictures(const std::vector<std::u16string>& paths) {
    return paths.empty() || RunErrand(paths.front(), LongWork(kStringLoading).ForErrand(),
                                      &ThumbWork::WaitForPictures, work_, paths);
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
    // Takes over what the threads have read since; if they know nothing, the entry keeps its info.
    if (std::optional<PhotoInfo> info = work_->InfoOf(entry.path))
        entry.info = std::move(*info);
    return &entry;
}

void CThumbLoader::List(const std::u16string& path, int64_t fileTime) {
    // A path already listed is left as it is. A new one goes to the end, unsorted, and a push_back
    // on a deque doesn't move the other entries.
    if (indexes_.emplace(path, GetFileCount()).second)
        files_.push_back({path, fileTime, {}});
}

// ---- Pictures

ThumbState CThumbLoader::GetThumbnail(std::u16string_view path, ObjectRef& picture, SIZE wanted) const {
    picture.Reset();
    const std::optional<ThumbWork::Cached> cached = work_->Find(path);
    if (!cached)
        return kThumbWaiting;
    const bool wantsLarge = IsLarge(std::max(wanted.cx, wanted.cy));
    // Until the large picture is there the small one serves. An entry without a picture was tried
    // in vain and gives kThumbError.
    picture = wantsLarge && cached->large ? cached->large : cached->small;
    return picture ? kThumbReady : kThumbError;
}

void CThumbLoader::Add(const PictureEntry& entry, ObjectRef thumbnail) {
    work_->Put(entry, std::move(thumbnail));
    List(entry.path, entry.fileTime);
}

// Several at once, but not by ParallelFor: a thread that a silent disk holds up would keep the helpers.
bool CThumbLoader::LoadThumbnailsNow(const std::vector<std::u16string>& paths) {
    LongWork waiting(kStringLoading);
    const size_t cores = std::max(std::thread::hardware_concurrency(), 1u);
    std::deque<Errand<int64_t>> underWay;
    size_t begun = 0;
    for (size_t i = 0; i < paths.size(); ++i) {
        // Errands begin and are awaited in the order of the paths, so the front one belongs to
        // paths[i]. With 4 cores, the fifth begins when the first is done.
        for (; begun < paths.size() && underWay.size() < cores; ++begun)
            underWay.emplace_back(paths[begun], &ThumbWork::ReadAgain, work_, paths[begun]);
        const std::optional<int64_t> stamp = underWay.front().Wait(waiting.ForErrand());
        if (!stamp) {
            // The rest is forgotten too, even where an errand had already begun; the files before
            // it keep their new thumbnails.
            std::for_each(paths.begin() + i, paths.end(), [&](auto& path) { work_->Forget(path); });
            return false;
        }
        underWay.pop_front();
        // Otherwise HasChanged would report a file that has just been read anew.
        if (const auto listed = listing_.find(paths[i]); listed != listing_.end())
            listed->second.stamp = *stamp;
        List(paths[i], *stamp / kStampsPerSecond);
        FindFileEntry(paths[i]); // which takes over what was read
    }
    return true;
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
    // Drops from whichever end is farther from the center: with files 0 to 999 and a center of
    // 100, the last goes first, as 899 > 100. Ends that aren't cached are just passed over.
    for (int32_t first = 0, last = GetFileCount() - 1; first < last && CachedCount() > kMostCachedThumbs;)
        Evict(files_[std::abs(first - center) >= std::abs(last - center) ? first++ : last--].path);
    work_->DropLarge();
}

// ---- Requests

bool CThumbLoader::QueueRequest(ThumbRequest request, bool atFront) {
    if (request.index < 0 || request.index >= GetFileCount())
        return false;
    // The path goes along with the index, so the threads needn't touch the file list.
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
