// What the result page and the pages that it leads to ask of each other. Such a page derives from its
// interface here, beside CSubLayout; the others find it in its slot of the main view.
#pragma once

#include "app/decoding/upright_bitmap.h"
#include "app/shell/frame/pages.h"

class ResultPageInterface {
public:
    // ---- A new result comes in these steps. The first two say so when the cache can't be written, and then
    // leave everything as it was.

    virtual bool SetResultDib(HeapDib dib) = 0;
    // The page may keep the picture itself instead of reading it back: nobody else changes it afterwards.
    virtual bool SaveResultFile(ZelObject picture) = 0;
    // Empty for all of the picture.
    virtual void SetCropRect(const RECT& rect) = 0;
    // The same for a panorama whose seams were corrected: a frame that the user has moved stays, as far as it
    // fits.
    virtual void FollowCropRect(const RECT& rect) = 0;
    // The result as it came, or else the edited picture that was put aside for a visit to the seams.
    virtual bool LoadResult(bool asItCame) = 0;
    virtual void PublishModified(bool modified) = 0;
    virtual void EnableBackAndFineTune(bool enabled) = 0;

    // Lets go of the result and of its files in the cache.
    virtual void ReleaseAll() = 0;

    // On to the seams; when that can't be, it says why and stays.
    virtual void OnFineTune() = 0;
    // During the visit: asks where, and saves the corrected panorama, cropped as FollowCropRect would do it.
    // True when the file is written.
    virtual bool ExportCorrected(ZelObject picture, const RECT& crop) = 0;

protected:
    ~ResultPageInterface() = default;
};

// The pages that put the pictures in order.
class AlbumPageInterface {
public:
    // Before it is shown again, with the progress dialog open. False when it cannot be, after saying why.
    virtual bool ReloadAlbum() = 0;

protected:
    ~AlbumPageInterface() = default;
};

class FineTunePageInterface {
public:
    // After it is shown: the panorama as it was stitched, which is its own from now on. Overlaps and seams
    // are those of the panorama's stitch. It leaves through SaveResultFile and LoadResult(true), or through
    // LoadResult(false) and then puts `wasModified` back into the panorama. On the first way the panorama
    // loses the edits that it has.
    virtual void BeginVisit(ObjectRef picture, bool wasModified, bool hasEdits) = 0;

protected:
    ~FineTunePageInterface() = default;
};

// Frame page and print page get the picture of CResultPage::GetOutputPicture, and simply drop it when they
// leave.
class FramePageInterface {
public:
    // After it is shown.
    virtual void SetPicture(ZelObject picture) = 0;

protected:
    ~FramePageInterface() = default;
};

class PrintPageInterface {
public:
    // Before it is shown. False when nothing can be printed, after saying why; the page is then deleted.
    virtual bool Prepare(bool portrait) = 0;
    // After it is shown.
    virtual void SetPicture(ZelObject picture) = 0;
    virtual void SetReturnPage(PageSlot page) = 0;

protected:
    ~PrintPageInterface() = default;
};
