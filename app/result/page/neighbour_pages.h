// What the result page asks of the pages that it leads to. Such a page derives from its interface here,
// beside CSubLayout; the result page finds it in its slot of the main view.
#pragma once

#include "app/shell/frame/pages.h"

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
    // are those of the main view's stitch. It leaves through SaveResultFile and LoadResult(true), or through
    // LoadResult(false) and then puts `wasModified` back into the main view. On the first way the panorama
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
