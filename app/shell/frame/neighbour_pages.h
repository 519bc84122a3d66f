// What the result page and the pages that it leads to ask of each other. Such a page derives from its
// interface here, beside CSubLayout; the others find it in its slot of the main view. CMainView::Visit shows
// a page and then calls its BeginVisit.
#pragma once

#include "app/shell/frame/pages.h"

class ResultPageInterface {
public:
    // Asks where, and saves the part of the picture as the panorama. True when the file is written.
    virtual bool ExportPart(ZelObject picture, const RECT& part) = 0;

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
    // With what Panorama::BeginCorrections gives. Overlaps and seams are those of the panorama's stitch.
    virtual void BeginVisit(ObjectRef picture) = 0;

protected:
    ~FineTunePageInterface() = default;
};

// Frame page and print page get what is kept of the finished picture, and simply drop it when they leave.
class FramePageInterface {
public:
    virtual void BeginVisit(ZelObject picture) = 0;

protected:
    ~FramePageInterface() = default;
};

class PrintPageInterface {
public:
    // Before it is shown. False when nothing can be printed, after saying why; the page is then deleted.
    virtual bool Prepare(bool portrait) = 0;
    // It leads back to that page.
    virtual void BeginVisit(ZelObject picture, PageSlot from) = 0;

protected:
    ~PrintPageInterface() = default;
};
