// Lists the pictures of a folder, and looks into them and decodes their thumbnails in the background. Only
// the thread of the user interface calls; it asks again later for what was not there yet. It never waits for
// a file but where it says so.
#pragma once

#include "app/workflow/thumbnails/picture_entry.h"

#include <deque>
#include <map>
#include <memory>
#include <optional>

// The side of the box that small thumbnails fit into, in pixels of the screen.
int32_t SmallThumbSide();

constexpr int32_t kMostCachedThumbs = 400;

enum ThumbState : int32_t {
    kThumbError = 0,   // the file can't be decoded
    kThumbReady = 1,   // the picture is large enough
    kThumbWaiting = 2, // no picture yet
    kThumbReduced = 3, // a larger picture is wanted
};

struct ThumbRequest {
    int32_t index; // into the file list
    int32_t size;  // above SmallThumbSide(): a large picture, which is kept beside the small one
    bool operator==(const ThumbRequest&) const = default;
};

class CThumbLoader {
public:
    CThumbLoader();
    ~CThumbLoader();

    // Files can be added to the list by asking for them. The thumbnails of those that are unchanged since the
    // last listing are kept.
    void Open(FolderListing listing);
    void Stop();
    // Whether pictures have come, gone or been written since they were read, or were listed too soon.
    bool HasChanged(const FolderListing& now) const { return WasListedTooSoon() || now != listing_; }
    const FolderListing& Listing() const { return listing_; }
    // While a slow disk holds up the look into the files, they stand in the order of their file times.
    bool IsStillLooking() const;
    // Whether that has ended, and told more. Opening the same listing again gives the right order.
    bool WasListedTooSoon() const;
    // Waits until it has, and keeps the windows alive. False when a disk doesn't answer.
    bool WaitForLook();
    // The pictures in hand are still finished.
    void SetPaused(bool paused);
    // Waits until none of these is in hand, and keeps the windows alive. False when their disk doesn't
    // answer.
    bool WaitForPictures(const std::vector<std::u16string>& paths);

    // ---- The file list. Entries keep their addresses until Stop; null and -1 stand for none.

    int32_t GetFileCount() const { return static_cast<int32_t>(files_.size()); }
    int32_t IndexOfPath(std::u16string_view path) const;
    PictureEntry* GetFileEntry(int32_t index);
    PictureEntry* FindFileEntry(std::u16string_view path) { return GetFileEntry(IndexOfPath(path)); }

    // ---- Pictures

    // kThumbReady with the best picture at hand, kThumbError, or kThumbWaiting.
    ThumbState GetThumbnail(std::u16string_view path, ObjectRef& picture, SIZE wanted) const;
    // These two add a path that is not listed yet.
    // Takes over what another page knows of it.
    void Add(const PictureEntry& entry, ObjectRef thumbnail);
    // Reads the files and decodes their small thumbnails anew, and keeps the windows alive. False when their
    // disk doesn't answer: what it held back is then known no more.
    bool LoadThumbnailsNow(const std::vector<std::u16string>& paths);
    ObjectRef GetCached(std::u16string_view path) const;
    // Also true for a file that was tried in vain.
    bool IsCached(std::u16string_view path) const;
    int32_t CachedCount() const;
    bool Evict(std::u16string_view path);
    // Keeps the kMostCachedThumbs small pictures nearest to an index, and no large one.
    void TrimCache(int32_t center);

    // ---- Requests, served from the front

    bool QueueRequest(ThumbRequest request, bool atFront);
    void CancelRequest(ThumbRequest request);
    bool HasPendingRequests() const;
    void ClearRequests();

private:
    void List(const std::u16string& path, int64_t fileTime);

    FolderListing listing_;
    std::deque<PictureEntry> files_;
    std::map<std::u16string, int32_t, std::less<>> indexes_;
    bool isListedTooSoon_ = false;
    size_t listedWith_ = 0;                 // files that had been looked into by then
    std::shared_ptr<class ThumbWork> work_; // never null
};
