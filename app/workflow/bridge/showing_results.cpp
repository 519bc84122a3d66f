#include "app/workflow/bridge/showing_results.h"

#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/frame/neighbour_pages.h"
#include "app/shell/pictures/heap_dib.h"
#include "app/workflow/bridge/stitch_bridge.h"

bool ShowStitchResult(HeapDib result) {
    CMainView& view = MainView();
    CStitchBridge& bridge = view.StitchSession();
    if (IsDibTooLarge(result)) {
        bridge.ReleaseResultDib();
        ProgressClose();
        ShowMessageById(kStringPanoramaTooLarge, kIconError);
        return false;
    }
    const SIZE size = DibSize(result);
    view.isPortraitResult = size.cy > size.cx;
    auto* page = dynamic_cast<ResultPageInterface*>(view.CreatePage(view.ResultPage()));
    const bool isWritten = page->SetResultDib(result);
    page->SetCropRect(bridge.GetCropRect());
    view.fullTurn = bridge.GetFullTurn();
    bridge.ReleaseResultDib();
    if (!isWritten || !page->LoadResult(true))
        return false;
    page->PublishModified(true);
    page->EnableBackAndFineTune(true);
    view.ShowPage(view.ResultPage());
    return true;
}
