// Private: what is known of the pictures of one opened folder, and the threads that find it out. They may
// outlive the folder, and even its loader, while a disk doesn't answer. Any thread may call.
#pragma once

#include "app/workflow/thumbnails/thumb_loader.h"
#include "platform/locks.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <set>

class ThumbWork {
public:
    struct Cached {
        ObjectRef small, large;
        int64_t fileStamp = 0; // changes with the file
    };
    struct Job {
        ThumbRequest request;
        std::u16string path;
        bool isLook = false; // only into the file, for its PhotoInfo
        bool operator==(const Job&) const = default;
    };

    // Takes over what the work before found out of files that are still the same, and looks into the others
    // of the listing. Requests go before that, for on a slow disk it takes long.
    static std::shared_ptr<ThumbWork> Begin(const ThumbWork& before, const FolderListing& listing);
    // Forgets everything. Threads end as soon as they notice, which is waited for only a moment.
    void Stop();

    bool IsLooking() const;
    // False when the look into the files is not over after that time.
    bool WaitForLook(std::chrono::milliseconds atMost);
    // For errands: until it is over, but for links to disks that don't answer.
    void WaitForLook();
    void SetPaused(bool paused);
    void WaitForPictures(const std::vector<std::u16string>& paths);

    // How many files were looked into.
    size_t KnownCount() const;
    std::optional<PhotoInfo> InfoOf(std::u16string_view path) const;
    // What another page knows of a file.
    void Put(const PictureEntry& entry, ObjectRef small);
    // For errands: reads the file anew, even when it seems to be the same, and answers its FileStamp.
    int64_t ReadAgain(const std::u16string& path);
    void Forget(const std::u16string& path);
    // Nothing for a file that was not tried yet.
    std::optional<Cached> Find(std::u16string_view path) const;
    int32_t CachedCount() const;
    bool Evict(std::u16string_view path);
    void DropLarge();

    // Replaces a request like it.
    void Queue(Job job, bool atFront);
    void Cancel(ThumbRequest request);
    bool HasRequests() const;
    void ClearRequests();

private:
    struct Known {
        PhotoInfo info;
        int64_t fileStamp = 0;
    };

    void Run();
    std::optional<Job> TakeJob(const std::optional<Job>& done);
    bool IsLookLeft() const REQUIRES(lock_);
    bool IsLookLeft(bool countsLinks) const REQUIRES(lock_);
    bool MayFollowLinks() const REQUIRES(lock_);
    void Serve(const Job& job);
    void LookInto(const std::u16string& path);
    void DecodeSmall(const std::u16string& path);

    mutable Mutex lock_; // never held while a file is read
    std::condition_variable hasWork_, hasDone_;
    std::map<std::u16string, Known, std::less<>> known_ GUARDED_BY(lock_);
    std::map<std::u16string, Cached, std::less<>> cache_ GUARDED_BY(lock_);
    std::set<std::u16string> links_ GUARDED_BY(lock_);
    std::deque<Job> looks_ GUARDED_BY(lock_), queue_ GUARDED_BY(lock_);
    std::vector<Job> inHand_ GUARDED_BY(lock_);
    std::chrono::steady_clock::time_point lastLook_ GUARDED_BY(lock_) = std::chrono::steady_clock::now();
    int threadCount_ GUARDED_BY(lock_) = 0;
    bool isPaused_ GUARDED_BY(lock_) = false;
    std::atomic<bool> isStopped_ = false;
};
