#include "platform/drawing/monitor_colors.h"

#include "platform/drawing/desktop.h"
#include "platform/drawing/device_context_private.h"
#include "platform/numbers.h"
#include "platform/parallel.h"

#include <QGuiApplication>

#include <lcms2.h>

#include <X11/Xlib.h>

namespace {

constexpr long kMostProfileWords = 16 << 20; // of 4 bytes
constexpr size_t kPixelsPerPiece = 1 << 15;

// Colour managers leave it on the root window.
std::string PublishedProfile() {
    const auto* x11 =
        StartDesktop() ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    Display* display = x11 ? x11->display() : nullptr;
    const Atom property = display ? XInternAtom(display, "_ICC_PROFILE", True) : None;
    Atom type = None;
    int bits = 0;
    unsigned long count = 0, rest = 0;
    unsigned char* bytes = nullptr;
    if (property == None ||
        XGetWindowProperty(display, DefaultRootWindow(display), property, 0, kMostProfileWords, False,
                           AnyPropertyType, &type, &bits, &count, &rest, &bytes) != Success)
        return {};
    const std::unique_ptr<unsigned char, int (*)(void*)> owner(bytes, XFree);
    return bytes && bits == 8 && rest == 0 ? std::string(bytes, bytes + count) : std::string();
}

} // namespace

MonitorColors::MonitorColors(std::string profile) : profile_(std::move(profile)) {
    if (profile_.empty())
        return;
    using Opened = std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)>;
    const Opened standard(cmsCreate_sRGBProfile(), cmsCloseProfile);
    const Opened monitor(
        cmsOpenProfileFromMem(profile_.data(), static_cast<cmsUInt32Number>(profile_.size())),
        cmsCloseProfile);
    if (!standard || !monitor)
        return;
    // Without a cache several threads may use it at once.
    if (const cmsHTRANSFORM transform = cmsCreateTransform(standard.get(), TYPE_BGRA_8, monitor.get(),
                                                           TYPE_BGRA_8, INTENT_PERCEPTUAL, cmsFLAGS_NOCACHE))
        transform_.reset(transform, cmsDeleteTransform);
}

void MonitorColors::Convert(std::span<uint32_t> pixels) const {
    if (!transform_)
        return;
    ParallelFor(static_cast<int>(DivideUp(pixels.size(), kPixelsPerPiece)), [&](int piece) {
        const std::span<uint32_t> rest = pixels.subspan(piece * kPixelsPerPiece);
        cmsDoTransform(transform_.get(), rest.data(), rest.data(),
                       static_cast<cmsUInt32Number>(std::min(rest.size(), kPixelsPerPiece)));
    });
}

MonitorColors& MainMonitorColors() {
    static MonitorColors colors(PublishedProfile());
    return colors;
}

bool ConvertsColors(const PlatformDeviceContext& context) {
    return context.state.colourManagement == ICM_ON && !context.device && MainMonitorColors().Converts();
}
