/*
 * Keeps a twin of a context's fullImage in device memory, with two flags for its state:
 * deviceImageCurrent for the colours and retinexReady for the gain plane. Steps that make the
 * picture on the device go through MakeOnDevice, which writes the twin and then downloads it, so
 * both sides agree. GpuFillLightRetinex and outside callers take the twin from CurrentDeviceImage,
 * which uploads whatever the flags call stale. New colours clear retinexReady, so the gains have
 * to follow them.
 */
#include "raw/gpu/full_image.h"

#include "raw/gpu/choice.h"
#include "raw/gpu/modules/fill_light.h"
#include "raw/gpu/modules/interpolation.h"
#include "raw/gpu/modules/process.h"
#include "raw/gpu/tables.h"
#include "raw/gpu/transfers.h"
#include "raw/stages/fill_light.h"

#include <cstring>

namespace raw {
namespace {

constexpr int32_t kTileSide = 256;
constexpr int32_t kSlabRows = 256;

Pixels WorkImage(RawContext& context) {
    return DeviceImage(context.deviceWorkImage.data(), {context.fullWidth, context.fullHeight});
}

// The colours now match on both sides, but the twin's gain plane holds whatever the step left
// there. Clearing retinexReady has the gains sent again before they are used.
void GpuDownloadContextImage(RawContext& context) {
    DownloadImage(WorkImage(context), context.fullImage.data());
    context.deviceImageCurrent = true;
    context.retinexReady = false;
}

void GpuCopyOriginalForRetinex(RawContext& context) {
    const Pixels image = WorkImage(context);
    Buffer<int16_t> slab = kDevice.Allocate<int16_t>(size_t(image.width) * kSlabRows);
    for (int32_t first = 0; first < image.height; first += kSlabRows) {
        // A picture of 600 rows goes over in slabs of 256, 256 and 88; the minimum keeps the last
        // one inside fillLightSource.
        const PixelView<const int16_t> rows{slab.data(), image.width,
                                            std::min(kSlabRows, image.height - first), 1};
        kDevice.Upload(slab.data(), &context.fillLightSource[size_t(first) * image.width], rows.Count());
        LaunchRetinexSlab(image, first, rows);
    }
    context.retinexReady = true;
}

template <typename Sample>
void SendTiles(Pixels image, const uint8_t* topRow, ptrdiff_t rowStep, const uint16_t* decode) {
    constexpr size_t kRowSamples = kTileSide * kSamplesPerPixel,
                     kPixelBytes = kSamplesPerPixel * sizeof(Sample);
    Buffer<Sample> tile = kDevice.Allocate<Sample>(kRowSamples * kTileSide), staging;
    // Thrown so that MakeOnDevice reports a lack of pinned memory like a lack of device memory.
    if (!AllocatePinned(staging, tile.size()))
        throw std::bad_alloc();
    for (int32_t top = 0; top < image.height; top += kTileSide)
        for (int32_t left = 0; left < image.width; left += kTileSide) {
            const int32_t width = std::min(kTileSide, image.width - left),
                          height = std::min(kTileSide, image.height - top);
            for (int32_t y = 0; y < height; ++y)
                std::memcpy(&staging[y * kRowSamples], topRow + (top + y) * rowStep + left * kPixelBytes,
                            width * kPixelBytes);
            // A narrow tile keeps the full step of kRowSamples in staging, so the count takes in
            // the unused row ends and the view below has the same step.
            kDevice.Upload(tile.data(), staging.data(), height * kRowSamples);
            LaunchSubHdr(image,
                         PixelView<const Sample>{tile.data(), width, height, kSamplesPerPixel, kRowSamples},
                         left, top, decode);
        }
}

// The step makes the twin anew, and the host fetches it.
template <typename Step>
bool MakeOnDevice(RawContext& context, Step step) {
    const auto work = [&] {
        step(WorkImage(context));
        GpuDownloadContextImage(context);
    };
    // The buffers must exist before the step takes WorkImage. The download comes last, so a step
    // that throws leaves fullImage untouched.
    return GpuAllocImageBuffers(context) && Guarded([&] { WithDevice(context, work); }) == kIspOk;
}

} // namespace

bool GpuAllocImageBuffers(RawContext& context) {
    const auto allocate = [&] {
        if (!DeviceSdk())
            throw std::bad_alloc();
        // WorkImage is used here before there is memory behind it, for its pixel count alone. A
        // buffer that exists is kept, so repeated calls cost little.
        if (!context.deviceWorkImage)
            context.deviceWorkImage =
                kDevice.Allocate<uint16_t>(WorkImage(context).Count() * kDeviceSamplesPerPixel);
        if (!context.deviceContextCurve)
            context.deviceContextCurve = kDevice.TableFrom(context.clipRampTable);
    };
    return Guarded([&] { WithDevice(context, allocate); }) == kIspOk;
}

void GpuFreeImageBuffers(RawContext& context) {
    ContextDeviceWork& work = context;
    // Replaces the whole device part of the context: the buffers are released and both flags
    // cleared, and only useGpu survives.
    work = {context.useGpu, {}, false, false, {}};
}

bool GpuDemosaic(RawContext& context) {
    return MakeOnDevice(context, [&](Pixels image) {
        constexpr std::array<uint32_t, kSamplesPerPixel> kUnitGains = {kFixedOne, kFixedOne, kFixedOne};
        // Uploaded directly, as the interpolation overwrites the gain plane and would waste an
        // upload of the gains.
        UploadImage(image, context.fullImage.data());
        LaunchInterpolation(image, context.fullFilterPattern,
                            context.wbScaleDone ? kUnitGains : context.wbGains);
    });
}

bool GpuCreateSubHdrImage(RawContext& context, const uint8_t* topRow, ptrdiff_t rowStep, bool is16) {
    return MakeOnDevice(context, [&](Pixels image) {
        if (is16)
            SendTiles<uint16_t>(image, topRow, rowStep, DeviceSdk()->gamma18Decode16.data());
        else
            SendTiles<uint8_t>(image, topRow, rowStep, DeviceSdk()->gamma18Decode8.data());
    });
}

std::optional<double> GpuFillLightRetinex(RawContext& context, int16_t* gainPlane) {
    if (!GpuAllocImageBuffers(context))
        return std::nullopt;
    try {
        const Pixels image = CurrentDeviceImage(context);
        const double amount = RunRetinexGain(kDevice, image, GainPlaneOf(image));
        // The null leaves the host's colours alone, and only the gains are fetched. Twin and host
        // then hold the same plane, hence retinexReady.
        DownloadImage(image, nullptr, gainPlane);
        context.retinexReady = true;
        return amount;
    } catch (const std::bad_alloc&) {
        return std::nullopt;
    }
}

// Allocates no twin itself, so GpuAllocImageBuffers must have succeeded before.
Pixels CurrentDeviceImage(RawContext& context) {
    if (!context.deviceImageCurrent) {
        UploadImage(WorkImage(context), context.fullImage.data());
        context.deviceImageCurrent = true;
        context.retinexReady = false;
    }
    // Has to come after the colour upload, which clears retinexReady. Without a fillLightSource
    // there are no gains to send.
    if (context.fillLightSource && !context.retinexReady)
        GpuCopyOriginalForRetinex(context);
    return WorkImage(context);
}

} // namespace raw
