/*
 * Converts sRGB pixels to the colours of a monitor with Little CMS. The constructor builds the
 * transform from the profile's bytes, or leaves it null when a step fails, and Convert then
 * changes nothing. One shared instance serves the main monitor.
 */
#include "platform/drawing/monitor_colors.h"

#include "platform/drawing/device_context_private.h"
#include "platform/drawing/x_server.h"
#include "platform/numbers.h"
#include "platform/parallel.h"

#include <lcms2.h>

namespace {

constexpr size_t kPixelsPerPiece = 1 << 15;

} // namespace

MonitorColors::MonitorColors(std::string profile) : profile_(std::move(profile)) {
    if (profile_.empty())
        return;
    using Opened = std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)>;
    // Both profiles are closed when the constructor ends; the finished transform does not need
    // them any more.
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
    // 70000 pixels make three pieces, the last with 4464. Pieces do not overlap, so the threads
    // can convert in place.
    ParallelFor(static_cast<int>(DivideUp(pixels.size(), kPixelsPerPiece)), [&](int piece) {
        const std::span<uint32_t> rest = pixels.subspan(piece * kPixelsPerPiece);
        cmsDoTransform(transform_.get(), rest.data(), rest.data(),
                       static_cast<cmsUInt32Number>(std::min(rest.size(), kPixelsPerPiece)));
    });
}

MonitorColors& MainMonitorColors() {
    static MonitorColors colors(x11::RootProperty("_ICC_PROFILE")); // left there by colour managers
    return colors;
}

bool ConvertsColors(const PlatformDeviceContext& context) {
    // The monitor is asked last, so its profile is not loaded for contexts that the first two
    // tests rule out.
    return context.state.colourManagement == ICM_ON && !context.device && MainMonitorColors().Converts();
}
