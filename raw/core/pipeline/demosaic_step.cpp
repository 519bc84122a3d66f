/*
 * Turns a request for a rectangle or for the whole picture into marks in blockStates, then runs
 * the stage that works off the marked blocks. FinishImageUnder takes the short way where blocks
 * are possible and falls back to RunDemosaicStep where they aren't. RunDemosaicStep in turn hands
 * a host's image to FinishImageUnder, which leaves through ApplyWorkSpaceHook before it could call
 * back, so the two don't loop. demosaicDone ends later calls early. The host's lock is held only
 * within RunDemosaicStep.
 */
#include "raw/core/pipeline/demosaic_step.h"

#include "raw/core/pipeline/host_image.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/core/rendering/color_scale.h"
#include "raw/core/sensor/chroma_filter.h"
#include "raw/gpu/full_image.h"
#include "raw/raw.h"
#include "raw/stages/demosaic.h"
#include "raw/stages/fill_light.h"

namespace raw {
namespace {

// Creates the host's mutex at its first use and holds it for the scope. If the host gave no
// functions, or no handle came of them, locking and unlocking both do nothing.
class HostLock {
public:
    explicit HostLock(MutexCallbacks& mutex) : mutex_(mutex) {
        if (mutex.create && !mutex.handle)
            mutex.create(&mutex.handle, mutex.user);
        Call(mutex.lock);
    }
    HostLock(const HostLock&) = delete;
    ~HostLock() {
        // An exception that left a destructor would end the process, so the host's function runs
        // inside Guarded.
        Guarded([this] { Call(mutex_.unlock); });
    }

private:
    void Call(IspMutexProc function) const {
        if (function && mutex_.handle)
            function(mutex_.handle, mutex_.user);
    }

    MutexCallbacks& mutex_;
};

Size FullSize(const RawContext& context) {
    return {context.fullWidth, context.fullHeight};
}

// Blocks that an aborted call wanted are forgotten.
void WantBlocks(RawContext& context, Rect inFullImage) {
    const int32_t side = context.hostImageMode ? kHostImageBlockSide : kDemosaicBlockSide;
    const Size grid = BlockGrid(FullSize(context), side);
    for (int32_t row = 0; row < grid.height; ++row)
        for (int32_t column = 0; column < grid.width; ++column) {
            // Right and bottom are exclusive: with a side of 100, a rectangle that ends at 100
            // touches column 0 but not column 1.
            const bool touched = column * side < inFullImage.right &&
                                 (column + 1) * side > inFullImage.left && row * side < inFullImage.bottom &&
                                 (row + 1) * side > inFullImage.top;
            uint8_t& state = context.blockStates[row * grid.width + column];
            // Only the done mark survives. A finished block that is wanted again carries both
            // marks, which ApplyWorkSpaceHook tells from a block that is merely wanted.
            state = (state & kBlockDone) | (touched ? kBlockWanted : 0);
        }
}

// A stretched pixel is blended with the next.
Rect InFullImage(const RawContext& context, Rect rect) {
    // At an aspect of 2, picture columns 10 to 21 become 5 to 12: 21 is rounded up to 11, and one
    // more column is added for the blending. At 1 nothing changes but the offset. The result may
    // pass the image's edge, as WantBlocks visits only blocks of the grid.
    return {context.visibleLeft + rect.left / context.fullAspectX,
            context.visibleLeft + (rect.right + context.fullAspectX - 1) / context.fullAspectX +
                context.fullAspectX - 1,
            context.visibleTop + rect.top / context.fullAspectY,
            context.visibleTop + (rect.bottom + context.fullAspectY - 1) / context.fullAspectY +
                context.fullAspectY - 1};
}

void BalanceOnce(RawContext& context, AbortCallback abort) {
    if (!context.wbScaleDone)
        ApplyWhiteBalanceGains(context, abort);
}

bool NeedsChromaFilter(const RawImageInfo& info) {
    return Contains(MakeOf(info), "Panasonic");
}

// The device knows one method and no blocks. False leaves the work to the processor.
bool DemosaicOnDevice(RawContext& context, int32_t method) {
    // Once the processor has balanced some rows or run the filter before demosaicing, it must also
    // finish, so the device is no longer asked.
    const bool begun = context.preFilterDone || (context.wbRowCounter > 0 && !context.wbScaleDone);
    if (!context.useGpu || begun || !IsBayer(context.fullFilterPattern) || method <= kBilinearDemosaic ||
        method > kLastDemosaicMethod)
        return false;
    ComputeWbGains(context);
    if (!GpuDemosaic(context))
        return false;
    context.wbScaleDone = context.preFilterDone = true;
    // Marks every block as done, because the device delivers the image as a whole.
    std::fill_n(context.blockStates.data(), context.blockStates.size(), kBlockDone);
    return true;
}

} // namespace

Size BlockGrid(Size image, int32_t side) {
    // Rounds up, so that a partial block at the edge counts: 1000 pixels with a side of 300 give 4
    // blocks.
    return {(image.width + side - 1) / side, (image.height + side - 1) / side};
}

void DemosaicBlocks(RawImageInfo& info, AbortCallback abort, int32_t method) {
    RawContext& context = *info.context;
    Demosaic(context.fullImage.data(), context.fullWidth, context.fullHeight,
             size_t(context.fullWidth) * kSamplesPerPixel * sizeof(uint16_t), method,
             context.fullFilterPattern, &info, abort);
}

void DemosaicWhole(RawImageInfo& info, AbortCallback abort, int32_t method) {
    RawContext& context = *info.context;
    if (context.demosaicDone)
        return;
    // Blocks that an earlier partial call finished keep their done mark through this.
    WantBlocks(context, FullSize(context).Whole());
    if (!DemosaicOnDevice(context, method)) {
        BalanceOnce(context, abort);
        DemosaicBlocks(info, abort, method);
    }
    // An empty rectangle touches no block, so this takes back all the wanted marks.
    WantBlocks(context, {});
    if (NeedsChromaFilter(info)) {
        context.deviceImageCurrent = false;
        ApplyPanasonicFilter(context);
    }
    // Set last: an exception on the way leaves it false, and the next call goes on from the marks.
    context.demosaicDone = true;
}

void RunDemosaicStep(RawImageInfo& info, AbortCallback abort) {
    RawContext& context = *info.context;
    const HostLock lock(context.mutex);
    EnsureFullImage(info, abort);
    if (context.hostImageMode)
        return FinishImageUnder(info, abort, FullSize(context).Whole());
    DemosaicWhole(info, abort, switches.demosaicMethod);
}

void FinishImageUnder(RawImageInfo& info, AbortCallback abort, Rect rect) {
    RawContext& context = *info.context;
    if (context.demosaicDone)
        return;
    WantBlocks(context, InFullImage(context, rect));
    if (context.hostImageMode)
        return ApplyWorkSpaceHook(context, abort);
    // These three know no blocks.
    if (context.useGpu || NeedsChromaFilter(info) || switches.demosaicMethod == kBilinearDemosaic)
        return RunDemosaicStep(info, abort);
    BalanceOnce(context, abort);
    DemosaicBlocks(info, abort, switches.demosaicMethod);
}

void ApplyFillLight(RawImageInfo& info, AbortCallback abort) {
    RawContext& context = *info.context;
    // The finished plane is itself the sign that the work is done. It is stored at the very end,
    // so a failure before that lets the next call try again.
    if (!switches.isFilllight || context.fillLightSource)
        return;
    RunDemosaicStep(info, abort);
    Buffer<int16_t> plane;
    if (!plane.Allocate(PixelCount(FullSize(context))))
        throw std::bad_alloc();
    // The device is tried first, and an empty result passes the work to the processor. If that has
    // none either, it counts as lack of memory.
    std::optional<double> amount = context.useGpu ? GpuFillLightRetinex(context, plane.data()) : std::nullopt;
    if (!amount)
        amount = ComputeRetinexGain({context.fullImage.data(), context.fullWidth, context.fullHeight},
                                    plane.data());
    if (!amount)
        throw std::bad_alloc();
    context.autoFillLight = static_cast<float>(*amount);
    context.fillLightSource = std::move(plane);
}

} // namespace raw

using namespace raw;

int32_t ispProcessingDemosaicking(RawImageInfo* info) {
    return RunExport(info, GetCurrentRecord(info), [](RawImageInfo& picture, ParamRecord& record) {
        return RunDemosaicStep(picture, record.recordAbort);
    });
}
