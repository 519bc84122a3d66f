// The one place that knows all pages. They include the shell; the shell only includes this file's header.
#include "app/shell/frame/pages.h"

#include "app/result/frame/frame_page.h"
#include "app/result/page/result_page.h"
#include "app/result/printing/print_page.h"
#include "app/view/overlays/result_document.h"
#include "app/workflow/albums/album_page.h"
#include "app/workflow/bridge/stitch_bridge.h"
#include "app/workflow/seams/adjust_page.h"
#include "app/workflow/seams/fine_tune_page.h"
#include "app/workflow/step1/step1_page.h"

// Picks the class by slot and hands the new page to the caller. The upright and the wide form of a
// page share one class, which learns from the slot, or from the layout belonging to it, which form
// to build.
std::unique_ptr<CSubLayoutBase> MakePage(Panorama& panorama, ZelObject parent, PageSlot slot) {
    switch (slot) {
    case kPageStep1:
        return std::make_unique<CStep1Page>(panorama, parent);

    case kPageAlbum:
    case kPageAlbumVertical:
    case kPageTileAlbum:
        return std::make_unique<CAlbumPage>(panorama, parent, slot);

    case kPageResult:
    case kPageResultVertical:
        return std::make_unique<CResultPage>(panorama, parent, slot);

    case kPageFrame:
    case kPageFrameVertical:
        return std::make_unique<CFramePage>(panorama, parent, slot);

    case kPagePrint:
        return std::make_unique<CPrintPage>(panorama, parent);

    case kPageFineTune:
    case kPageFineTuneVertical:
        // This page and the adjust page get the layout itself rather than the slot, so the table
        // needs an entry for both forms.
        return std::make_unique<CFineTunePage>(panorama, parent, kPageLayouts[slot]);

    case kPageAdjust:
    case kPageAdjustVertical:
        return std::make_unique<CAdjustPage>(panorama, parent, kPageLayouts[slot]);

    // Named instead of a default, so that a compiler can warn when a new slot has no case. It is
    // no page and yields null.
    case kPageCount:
        break;
    }
    return nullptr;
}

std::shared_ptr<CStitchBridge> MakeStitchBridge() {
    // Each call makes a new object; none is kept here.
    return std::make_shared<CStitchBridge>();
}

std::shared_ptr<CResultDoc> MakeResultDoc() {
    return std::make_shared<CResultDoc>();
}
