/*
 * Brings a freshly stitched bitmap to the result page. The size is checked first, then the pixels
 * go into a cached picture, and the panorama takes that with the bridge's crop and turn. The page
 * changes only when this has worked.
 */
#include "app/workflow/bridge/showing_results.h"

#include "app/shell/base/texts.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/heap_dib.h"
#include "app/workflow/bridge/grid_order.h"
#include "app/workflow/bridge/stitch_bridge.h"

bool ShowStitchResult(Panorama& panorama, HeapDib result, int32_t columns, int32_t rows) {
    CStitchBridge& bridge = panorama.StitchSession();
    if (IsDibTooLarge(result)) {
        bridge.ReleaseResultDib();
        ProgressClose();
        ShowMessageById(kStringPanoramaTooLarge, kIconError);
        return false;
    }
    // Made before the release, because the bitmap belongs to the engine. The crop is the bridge's
    // own and outlives it.
    CachedPicture stitch(result);
    bridge.ReleaseResultDib();
    if (!panorama.TakeStitch(std::move(stitch), bridge.GetCropRect(), bridge.GetFullTurn()))
        return false;
    panorama.SetSourcePath(bridge.GetPath(MiddleOfGrid(columns, rows)));
    panorama.tileColumns = columns;
    MainView().ShowPage(MainView().ResultPage());
    if (const auto pair = bridge.DoubtfulPair())
        MainView().SetStatusText(WFormat(GetSkinString(kStringDoubtfulPair), {pair->first, pair->second}));
    return true;
}
