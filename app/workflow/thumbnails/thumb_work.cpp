/*
 * Looks into picture files and decodes their thumbnails on background threads, and keeps the
 * results until they are asked for. The threads take requests from queue_ first, then looks from
 * looks_. TakeJob moves a job into inHand_, Serve does it, and the next TakeJob takes it out again
 * and wakes those who wait on hasDone_. lock_ guards the queues and results but is not held while
 * a file is read, so callers aren't held up by a slow disk. Each thread shares ownership of the
 * work, which therefore outlives a Stop that gave up waiting for it.
 */
#include "app/workflow/thumbnails/thumb_work.h"

#include "app/shell/pictures/picture_files.h"
#include "platform/background_threads.h"
#include "platform/background_work.h"
#include "platform/errors.h"

#include <algorithm>
#include <thread>

namespace {

bool IsLarge(const ThumbRequest& request) {
    return request.size > SmallThumbSide();
}

} // namespace

std::shared_ptr<ThumbWork> ThumbWork::Begin(const ThumbWork& before, const FolderListing& listing) {
    const auto work = std::make_shared<ThumbWork>();
    // Held until all threads are started: the first ones wait in TakeJob and so find the final
    // threadCount_.
    const Guard ownGuard(work->lock_);
    {
        const Guard guard(before.lock_);
        for (const auto& [path, listed] : listing) {
            if (listed.isLink)
                work->links_.insert(path);
            // Only the same stamp proves that the file is unchanged; with any other the file is
            // looked into again.
            const auto known = before.known_.find(path);
            if (known != before.known_.end() && known->second.fileStamp == listed.stamp)
                work->known_.insert(*known);
            else
                work->looks_.push_back({{}, path, true});
            const auto cached = before.cache_.find(path);
            if (cached != before.cache_.end() && cached->second.fileStamp == listed.stamp)
                work->cache_.insert(*cached);
        }
    }
    // One core is the window's.
    const int threads = std::max<int>(std::thread::hardware_concurrency() - 1, 2);
    // Eight cores give 7 threads; a single core, or a count of 0 for unknown, gives 2. If one
    // can't be started, those begun so far have to do.
    for (; work->threadCount_ < threads; ++work->threadCount_)
        if (!AnswerOr(false, [&] { return StartBackgroundThread([work] { work->Run(); }); }))
            break;
    return work;
}

void ThumbWork::Stop() {
    constexpr std::chrono::milliseconds kPatience(100);
    Guard guard(lock_);
    isStopped_ = true;
    looks_.clear(); // before the threads end, of which WaitForLook hears
    hasWork_.notify_all();
    // A thread held up by a silent disk is not waited for any longer. It checks IsInterrupted
    // under the lock before it stores a result.
    hasDone_.wait_for(guard, kPatience, [this]() REQUIRES(lock_) { return threadCount_ == 0; });
    known_.clear();
    cache_.clear();
    queue_.clear();
}

// ---- The look into the files

// Links count as long as something is heard of any file: their disks may never answer.
bool ThumbWork::IsLookLeft() const {
    return IsLookLeft(std::chrono::steady_clock::now() < lastLook_ + kShortPatience);
}

bool ThumbWork::IsLookLeft(bool countsLinks) const {
    // Jobs in hand count as well as waiting ones: a look is over only when its thread is back in
    // TakeJob.
    const auto isLeft = [&](const Job& job) REQUIRES(lock_) {
        return job.isLook && (countsLinks || !links_.contains(job.path));
    };
    return std::ranges::any_of(looks_, isLeft) || std::ranges::any_of(inHand_, isLeft);
}

bool ThumbWork::IsLooking() const {
    const Guard guard(lock_);
    return IsLookLeft();
}

bool ThumbWork::WaitForLook(std::chrono::milliseconds atMost) {
    Guard guard(lock_);
    return hasDone_.wait_for(guard, atMost, [this]() REQUIRES(lock_) { return !IsLookLeft(); });
}

void ThumbWork::WaitForLook() {
    Guard guard(lock_);
    // First the files that aren't links, without a limit. Then the links, for as long as looks
    // keep ending: each one moves lastLook_ on. That wait needs a time, since nothing notifies
    // when the patience runs out.
    hasDone_.wait(guard, [this]() REQUIRES(lock_) { return !IsLookLeft(false); });
    while (IsLookLeft())
        hasDone_.wait_until(guard, lastLook_ + kShortPatience);
}

size_t ThumbWork::KnownCount() const {
    const Guard guard(lock_);
    return known_.size();
}

std::optional<PhotoInfo> ThumbWork::InfoOf(std::u16string_view path) const {
    const Guard guard(lock_);
    const auto known = known_.find(path);
    return known == known_.end() ? std::nullopt : std::optional(known->second.info);
}

void ThumbWork::Put(const PictureEntry& entry, ObjectRef small) {
    const Guard guard(lock_);
    // Stamp 0 doesn't match an existing file, so the next Begin takes over neither entry and looks
    // into the file itself.
    known_[entry.path] = {entry.info, 0};
    cache_[entry.path] = {std::move(small), {}, 0};
}

int64_t ThumbWork::ReadAgain(const std::u16string& path) {
    // Taken before the reading: if the file is written meanwhile, the next listing shows another
    // stamp and it is read again.
    const int64_t stamp = FileStamp(path);
    {
        const Guard guard(lock_);
        // Otherwise LookInto would find the same stamp and keep the old info.
        known_.erase(path);
    }
    DecodeSmall(path);
    return stamp;
}

void ThumbWork::Forget(const std::u16string& path) {
    const Guard guard(lock_);
    known_.erase(path);
    cache_.erase(path);
}

void ThumbWork::LookInto(const std::u16string& path) {
    Known known;
    known.fileStamp = FileStamp(path);
    {
        // The lock is released again before the file is read.
        const Guard guard(lock_);
        const auto before = known_.find(path);
        if (before != known_.end() && before->second.fileStamp == known.fileStamp)
            return;
    }
    ReadPhotoInfoFromFile(path, known.info);
    const Guard guard(lock_);
    if (!IsInterrupted())
        known_[path] = std::move(known);
}

// ---- Thumbnails

void ThumbWork::DecodeSmall(const std::u16string& path) {
    Cached cached;
    cached.fileStamp = FileStamp(path);
    // A null picture is stored too, and marks the file as tried in vain.
    cached.small = LoadThumbnailFromPath(path, {SmallThumbSide(), SmallThumbSide()});
    // Not from the thumbnail: one that was embedded in the file does not know the picture's size.
    LookInto(path);
    const Guard guard(lock_);
    // The former entry, with its large picture, ends up in `cached`, which is released only after
    // the guard has let go of the lock.
    if (!IsInterrupted())
        std::swap(cache_[path], cached);
}

std::optional<ThumbWork::Cached> ThumbWork::Find(std::u16string_view path) const {
    const Guard guard(lock_);
    const auto cached = cache_.find(path);
    return cached == cache_.end() ? std::nullopt : std::optional(cached->second);
}

int32_t ThumbWork::CachedCount() const {
    const Guard guard(lock_);
    return static_cast<int32_t>(cache_.size());
}

bool ThumbWork::Evict(std::u16string_view path) {
    const Guard guard(lock_);
    return cache_.erase(std::u16string(path)) > 0;
}

void ThumbWork::DropLarge() {
    const Guard guard(lock_);
    for (auto& [path, cached] : cache_)
        cached.large.Reset();
}

// ---- Requests

void ThumbWork::Queue(Job job, bool atFront) {
    // One small and one large request per index can stand side by side. With a small side of 160,
    // sizes 300 and 400 replace each other, but 160 and 300 don't.
    const auto isLike = [&](const Job& other) {
        return !other.isLook && other.request.index == job.request.index &&
               IsLarge(other.request) == IsLarge(job.request);
    };
    {
        const Guard guard(lock_);
        // A like job in hand makes the new one superfluous; a queued one is replaced, which also
        // moves it to the wanted end.
        if (std::ranges::any_of(inHand_, isLike))
            return;
        std::erase_if(queue_, isLike);
        queue_.insert(atFront ? queue_.begin() : queue_.end(), std::move(job));
    }
    hasWork_.notify_all();
}

void ThumbWork::Cancel(ThumbRequest request) {
    const Guard guard(lock_);
    // Takes the exact size only, and leaves a job in hand alone.
    std::erase_if(queue_, [&](const Job& job) { return job.request == request; });
}

bool ThumbWork::HasRequests() const {
    const Guard guard(lock_);
    // Looks in hand are not requests.
    return !queue_.empty() || !std::ranges::all_of(inHand_, &Job::isLook);
}

void ThumbWork::ClearRequests() {
    const Guard guard(lock_);
    queue_.clear();
}

void ThumbWork::SetPaused(bool paused) {
    {
        const Guard guard(lock_);
        // Holds back the requests only; looks go on.
        isPaused_ = paused;
    }
    hasWork_.notify_all();
}

void ThumbWork::WaitForPictures(const std::vector<std::u16string>& paths) {
    Guard guard(lock_);
    hasDone_.wait(guard, [&]() REQUIRES(lock_) {
        // Looks in hand count too, as they also read the file. Jobs still queued are not waited
        // for.
        return std::ranges::none_of(
            inHand_, [&](const Job& job) { return std::ranges::find(paths, job.path) != paths.end(); });
    });
}

// ---- The threads

void ThumbWork::Run() {
    const BackgroundWork background(isStopped_);
    // The finished job goes into the next TakeJob, which takes it out of inHand_; the first call
    // has none to hand back.
    for (std::optional<Job> job = TakeJob({}); job; job = TakeJob(job))
        AnswerOr(false, [&] { return Serve(*job), true; });
}

// Waits for one. Nothing once the work is stopped.
std::optional<ThumbWork::Job> ThumbWork::TakeJob(const std::optional<Job>& done) {
    Guard guard(lock_);
    if (done) {
        std::erase(inHand_, *done);
        if (done->isLook)
            lastLook_ = std::chrono::steady_clock::now();
        hasDone_.notify_all();
    }
    std::optional<Job> job;
    const auto takeFrom = [&](std::deque<Job>& jobs) REQUIRES(lock_) {
        const bool mayFollowLinks = MayFollowLinks();
        // Links that may not be followed now keep their place, and the first other job is taken.
        const auto next = std::ranges::find_if(jobs, [&](const Job& next) REQUIRES(lock_) {
            return mayFollowLinks || !links_.contains(next.path);
        });
        if (next == jobs.end())
            return false;
        job = std::move(*next);
        jobs.erase(next);
        return true;
    };
    hasWork_.wait(guard, [&]() REQUIRES(lock_) {
        // The condition itself takes the job, so requests go before looks, and after a stop
        // nothing is taken.
        return isStopped_ || (!isPaused_ && takeFrom(queue_)) || takeFrom(looks_);
    });
    if (isStopped_) {
        // Stop waits for this count to reach 0.
        --threadCount_;
        hasDone_.notify_all();
        return std::nullopt;
    }
    // Under the same lock as the taking, so HasRequests and IsLookLeft find the job in one place
    // or the other.
    inHand_.push_back(*job);
    return job;
}

// They may all lead to a disk that doesn't answer: one thread is left for the other pictures.
bool ThumbWork::MayFollowLinks() const {
    const auto isLink = [&](const Job& job) REQUIRES(lock_) { return links_.contains(job.path); };
    // With 7 threads a sixth link may still be taken, as 5 + 1 < 7, but no seventh. The 2 lets a
    // single thread follow links at all.
    return std::ranges::count_if(inHand_, isLink) + 1 < std::max(threadCount_, 2);
}

void ThumbWork::Serve(const Job& job) {
    if (job.isLook)
        return LookInto(job.path);
    // The small picture comes first even when a large one is wanted, as the large one is kept in
    // its entry.
    if (!Find(job.path))
        DecodeSmall(job.path);
    if (!IsLarge(job.request))
        return;
    const ObjectRef large = LoadThumbnailFromPath(job.path, {job.request.size, job.request.size});
    const Guard guard(lock_);
    // Looked up again because the entry may have been evicted during the decoding; then the large
    // picture is dropped.
    const auto cached = cache_.find(job.path);
    if (cached == cache_.end() || IsInterrupted())
        return;
    cached->second.large = large;
    if (!large) // or it would be asked for again and again
        cached->second.small.Reset();
}
