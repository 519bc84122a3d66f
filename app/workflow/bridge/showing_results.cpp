#include "app/workflow/bridge/showing_results.h"

#include "app/shell/base/cursors.h"
#include "app/shell/base/paths.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/open_picture_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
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
    return false;
}

void OpenPictureAsResult() {}
