#include "app/shell/frame/main_app.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/heap.h"
#include "app/shell/base/settings.h"
#include "app/shell/frame/instances.h"
#include "app/shell/windows/callback_panel.h"
#include "platform/rects.h"
#include "platform/windows/desktop_scale.h"
#include "stitch/stitch.h"

#include <cstdio>

namespace {

// Of resources/skin/colours.skin, for what no layout describes.
constexpr uint32_t kRaisedColor = 0x383838;
constexpr uint32_t kTextColor = 0xEDEDED;

void SetUpLook() {
    const RECT work = DesktopWorkArea();
    SetDisplayScale(FittingScale(GetDesktopScale(), kSmallestMainFrame, {WidthOf(work), HeightOf(work)}));
    Zel0ConfigEngine(kConfigTipColor, kRaisedColor);
    Zel0ConfigEngine(kConfigTipTextColor, kTextColor);
    Zel0ConfigEngine(kConfigWheelUnderCursor, true);
}

} // namespace

bool CMainApp::InitInstance() {
    CSkinAppBase::InitInstance();
    RegisterCallbackPanelClass();
    Zel0SelectOSLang();
    LoadStringTable(ObjectRef::Take(Send(ResourceSet(), kResourcesOpenLayout, 0, u"stringRes.vui")));
    EnsureIniUnicodeMark();
    StoreCommandLineFiles(Config().arguments);
    if (CheckSingleInstance())
        return false;
    DeleteStaleCacheFiles();
    SetUpLook();
    InitAppHeap();
    frame_ = std::make_unique<CMainFrame>();
    if (!frame_->Open()) {
        std::fputs("Seamweave can't start: its folder UI or ZelicDll is not complete.\n", stderr);
        exitCode_ = 1;
        return false;
    }
    MosInitializeDxFrame(frame_->Window());
    return true;
}

void CMainApp::ExitInstance() {
    MosDeInitializeDxFrame();
    frame_.reset();
    ReleaseStringTable();
    DestroyAppHeap();
    UnregisterCallbackPanelClass();
    CSkinAppBase::ExitInstance();
}
