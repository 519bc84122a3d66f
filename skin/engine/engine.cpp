// Start and stop of the engine.
#include "skin/engine/engine.h"

#include "platform/system/clock.h"
#include "platform/system/modules.h"
#include "platform/system/text.h"
#include "skin/engine/animation/animation.h"
#include "skin/engine/animation/fades.h"
#include "skin/engine/animation/keyframe_animation.h"
#include "skin/engine/animation/timeline.h"
#include "skin/engine/base/node.h"
#include "skin/engine/base/settings.h"
#include "skin/engine/base/timers.h"
#include "skin/engine/containers/container.h"
#include "skin/engine/containers/overlay_cell.h"
#include "skin/engine/containers/spacer.h"
#include "skin/engine/elements/element.h"
#include "skin/engine/elements/focus_group.h"
#include "skin/engine/elements/surface_root.h"
#include "skin/engine/elements/tooltips.h"
#include "skin/engine/reading/layout_file.h"

#include <algorithm>
#include <cstdlib>
#include <string>

namespace {

// Counts starts and stops of the engine and ties process-wide work to the first and the last of
// them. The exported calls go through Start and Stop, which first pass the call to this class list
// and then act on the count it answers: at 1 the timer resolution is raised and the suite settings
// are read, at 0 this is undone. timerPeriod carries the chosen resolution from one to the other.
ClassList<SurfaceRoot, Node, Element, Container, Spacer, OverlayCell, FocusGroup, TimerObject, TimerClient,
          EngineSettings, TimerWindowHook, LayoutFile, Timeline, Animation, KeyframeAnimation, ElementSet,
          StateSet>
    classes;

UINT timerPeriod = 0;

// An installation may bring a library that knows the scale of the display and the language of its suite.
void ReadSuiteSettings() {
    const char* folder = std::getenv("CommonProgramFiles");
    if (!folder || *folder != '/')
        return;
    std::u16string path = ToUtf16(folder);
    // The appended part begins with a slash, so "/opt/a/" must become "/opt/a" first.
    if (path.ends_with(u'/'))
        path.pop_back();
    HMODULE link = LoadLibraryW((path + u"/Velsora/Bin/VelLink.dll").c_str());
    if (!link)
        return;
    // The two exports are looked up separately, so a library that has just one of them still
    // supplies its setting.
    if (auto resolution = reinterpret_cast<double (*)()>(GetProcAddress(link, "VELLINK_GetMRAResolution"))) {
        double scale = resolution();
        Zel0ConfigEngine(kConfigScale, reinterpret_cast<intptr_t>(&scale));
    }
    if (auto language = reinterpret_cast<int (*)()>(GetProcAddress(link, "VELLINK_GetMUILanguage")))
        SetSetting(kSettingLanguage, language());
    // Both function pointers die here, so calls into the library belong above this line.
    FreeLibrary(link);
}

int Start(intptr_t module) {
    const int starts = classes.Start(module);
    if (starts == 1) {
        TIMECAPS caps = {1, 1};
        timeGetDevCaps(&caps, sizeof(caps));
        // Takes the finest period of at least 1 ms that the device supports: a minimum of 0 gives
        // 1, a minimum of 5 gives 5.
        timerPeriod = std::min(std::max(1u, caps.wPeriodMin), caps.wPeriodMax);
        timeBeginPeriod(timerPeriod);
        ReadSuiteSettings();
    }
    return starts;
}

int Stop() {
    const int starts = classes.Stop();
    // A nonzero period shows that a first start was completed, so a stop without one skips the
    // cleanup.
    if (starts == 0 && timerPeriod) {
        HideTooltip();
        EndTimers();
        OpenLayout::ForgetAll();
        // timeEndPeriod needs the same value that timeBeginPeriod got; zeroing it keeps a repeated
        // stop from ending the period twice.
        timeEndPeriod(std::exchange(timerPeriod, 0));
    }
    return starts;
}

} // namespace

int Zel0InitEngine() {
    return Start(0);
}

int Zel0UninitEngine() {
    return Stop();
}

// Unlike Zel0InitEngine, this answers 1 whatever the count is.
int Zel0Init(intptr_t module) {
    Start(module);
    return 1;
}

int Zel0Uninit() {
    return Stop();
}
