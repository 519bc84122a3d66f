#include "app/workflow/bridge/showing_results.h"

#include "app/shell/base/texts.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/frame/neighbour_pages.h"
#include "app/shell/pictures/heap_dib.h"
#include "app/workflow/bridge/stitch_bridge.h"

bool ShowStitchResult(Panorama& panorama, HeapDib result) {
    CStitchBridge& bridge = panorama.StitchSession();
    if (IsDibTooLarge(result)) {
        bridge.ReleaseResultDib();
        ProgressClose();
        ShowMessageById(kStringPanoramaTooLarge, kIconError);
        return false;
    }
    const SIZE size = DibSize(result);
    panorama.isPortraitResult = size.cy > size.cx;
    auto* page = dynamic_cast<ResultPageInterface*>(MainView().CreatePage(MainView().ResultPage()));
    const bool isWritten = page->SetResultDib(result);
    page->SetCropRect(bridge.GetCropRect());
    panorama.fullTurn = bridge.GetFullTurn();
    bridge.ReleaseResultDib();
    if (!isWritten || !page->LoadResult(true))
        return false;
    page->PublishModified(true);
    page->EnableBackAndFineTune(true);
    MainView().ShowPage(MainView().ResultPage());
    if (const auto pair = bridge.DoubtfulPair())
        MainView().SetStatusText(WFormat(GetSkinString(kStringDoubtfulPair), {pair->first, pair->second}));
    return true;
}
