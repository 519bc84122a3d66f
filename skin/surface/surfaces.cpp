// Start and stop of the surfaces.
#include "platform/drawing/smooth_text.h"
#include "skin/surface/event_pump.h"
#include "skin/surface/file_stream.h"
#include "skin/surface/resource_set.h"
#include "skin/surface/surface_object.h"
#include "skin/surface/surface_windows.h"

namespace {

// Whoever adds a class to this library adds it here.
ClassList<Surface, FileStream, ResourceSet> classes;

// The token of GDI+. It is not zero while GDI+ runs, and Stop goes by that.
uintptr_t textEngine = 0;

// Only the first start sets the hook, the callback and GDI+. Later ones return the count, so the
// first caller's withTextEngine decides.
int Start(intptr_t module, bool withTextEngine) {
    const int starts = classes.Start(module);
    if (starts > 1)
        return starts;
    Send(ObjectRef::New(kClassTimerWindow), kTimerWindowSetHook, 0, TimerMessageHook);
    Zel0SetCallBack(FollowElementSlots);
    if (withTextEngine) {
        const GdiplusStartupInput input;
        GdiplusStartup(&textEngine, &input, nullptr);
    }
    return starts;
}

// Mirrors Start: nothing is taken down until the count of starts is back at zero. The callback is
// removed only if it is still the one set here, which leaves another's in place.
int Stop(bool withTextEngine) {
    const int starts = classes.Stop();
    if (starts > 0)
        return starts;
    SurfaceManagerInsides::Clear();
    if (Zel0GetCallBack() == FollowElementSlots)
        Zel0SetCallBack(nullptr);
    Send(ObjectRef::New(kClassTimerWindow), kTimerWindowRemoveHook);
    UnregisterSurfaceWindows();
    if (withTextEngine && textEngine)
        GdiplusShutdown(std::exchange(textEngine, 0));
    return starts;
}

} // namespace

int Zel0InitInter() {
    return Start(0, true);
}

int Zel0InitInter1() {
    return Start(0, false);
}

// Returns 1 whatever the count of starts is, unlike Zel0InitInter.
int Zel0Init(intptr_t module) {
    Start(module, true);
    return 1;
}

int Zel0UninitInter() {
    return Stop(true);
}

int Zel0UninitInter1() {
    return Stop(false);
}

int Zel0Uninit() {
    return Stop(true);
}
