#include "app/shell/frame/main_app.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/heap.h"
#include "app/shell/base/settings.h"
#include "app/shell/frame/instances.h"
#include "app/shell/windows/callback_panel.h"
#include "platform/background_threads.h"
#include "platform/controls/native_look.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/rects.h"
#include "platform/transfer/interfaces.h"
#include "platform/windows/desktop_scale.h"
#include "platform/windows/session_end.h"
#include "stitch/stitch.h"

#include <cstdio>
#include <cstdlib>

namespace {

void SetUpLook() {
    const RECT work = DesktopWorkArea();
    SetDisplayScale(FittingScale(GetDesktopScale(), kSmallestMainFrame, {WidthOf(work), HeightOf(work)}));
    Zel0ConfigEngine(kConfigTipColor, kNativeRaised);
    Zel0ConfigEngine(kConfigTipTextColor, kNativeText);
    Zel0ConfigEngine(kConfigWheelUnderCursor, true);
}

// What a program that was killed has left: its results, what it was writing beside the photographs, and the
// engine's working files, which the engine removes when a stitch is made.
void DeleteLeftovers() {
    DeleteStaleCacheFiles();
    RemoveUnfinishedFiles();
    const StitchCallbacks none = {};
    MosReleaseStitch(MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &none));
}

} // namespace

bool CMainApp::InitInstance() {
    CSkinAppBase::InitInstance();
    RegisterCallbackPanelClass();
    Zel0SelectOSLang();
    LoadStringTable(ObjectRef::Take(Send(ResourceSet(), kResourcesOpenLayout, 0, u"stringRes.vui")));
    CoInitialize(nullptr);
    EnsureIniUnicodeMark();
    if (CheckSingleInstance(Config().arguments))
        return false;
    SetUpLook(); // starts Qt, which sets environment variables: no other thread may read them meanwhile
    DeleteLeftovers();
    InitAppHeap();
    frame_ = std::make_unique<CMainFrame>();
    if (!frame_->Open()) {
        std::fputs("Seamweave can't start: its folder UI or ZelicDll is not complete.\n", stderr);
        exitCode_ = 1;
        return false;
    }
    FollowEndingSignals();
    MosInitializeDxFrame(frame_->Window());
    return true;
}

void CMainApp::ExitInstance() {
    MosDeInitializeDxFrame();
    frame_.reset();
    if (!WaitForBackgroundThreads(std::chrono::seconds(2))) {
        LetNextInstanceStart();
        std::fflush(nullptr);
        std::_Exit(exitCode_); // a thread that still waits for its disk would come back to what is gone
    }
    ReleaseStringTable();
    CoUninitialize();
    DestroyAppHeap();
    UnregisterCallbackPanelClass();
    CSkinAppBase::ExitInstance();
    LetNextInstanceStart();
}
