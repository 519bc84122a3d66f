/*
 * Keeps one block of device memory per record for its planes and a second one for its preview,
 * fills their sources by cutting, reducing or uploading, and copies planes to and from the host.
 * Development starts with one of the three preparing calls, which lay out the planes; the later
 * transfers first ask RunsOnDevice. The flags imageOnHost, planesFetched and previewOnDevice
 * record where the current pixels are, so their order relative to the copies matters.
 */
#include "raw/gpu/planes.h"

#include "raw/gpu/choice.h"
#include "raw/gpu/full_image.h"
#include "raw/gpu/modules/process.h"
#include "raw/gpu/tables.h"
#include "raw/gpu/transfers.h"

namespace raw {
namespace {

// The image at a null address is only asked for its pixel count and never read.
size_t DeviceSamples(Size size) {
    return DeviceImage(nullptr, size).Count() * kDeviceSamplesPerPixel;
}

// The block only grows. The old one goes first, since the device's memory is scarce.
void Reserve(Buffer<uint16_t>& buffer, size_t count) {
    // A block that is large enough keeps its old contents; only a new one is cleared.
    if (count <= buffer.size())
        return;
    buffer.Release();
    buffer = kDevice.Allocate<uint16_t>(count);
    device::cudaMemset(buffer.data(), 0, buffer.bytes());
}

void LayOutDevicePlanes(ParamRecord& record) {
    const HostPlanes& twins = record.viewPlanes;
    const size_t large = std::max(DeviceSamples(twins.image.size), DeviceSamples(twins.developed.size));
    const size_t small = DeviceSamples(twins.finished.size);
    // Emptied before Reserve can throw, so that no plane points into a released block and
    // RunsOnDevice finds a null source.
    record.devicePlanes = {};
    Reserve(record.deviceBuffer, 2 * (large + small));
    // With large = 400 and small = 100 the planes begin at 0, 400, 800 and 900 of 1000 samples.
    // Image and developed share one place. The source has to fit into large and detailed into
    // small, as neither is measured.
    uint16_t *source = record.deviceBuffer.data(), *image = source + large, *detailed = image + large;
    record.devicePlanes = {DeviceImage(source, twins.source.size), DeviceImage(image, twins.image.size),
                           DeviceImage(image, twins.developed.size),
                           DeviceImage(detailed, twins.detailed.size),
                           DeviceImage(detailed + small, twins.finished.size)};
}

} // namespace

bool RunsOnDevice(const RawContext& context, const ParamRecord& record) {
    // A preview goes by its own flag, other records by whether their planes have been laid out.
    return context.useGpu && !record.imageOnHost &&
           (record.previewMode ? record.previewOnDevice : record.devicePlanes.source.data != nullptr);
}

void GpuAllocRecordBuffers(RawContext& context, ParamRecord& record) {
    // The record's tables are tried only once the context has its buffers; if one cannot be made,
    // the whole context goes to the processor.
    if (context.useGpu && GpuAllocImageBuffers(context) && !GpuAllocRecordTables(record))
        GpuFallBackToCpu(context);
}

void GpuPrepareRegionImage(RawContext& context, ParamRecord& record) {
    return WithDevice(context, [&] {
        LayOutDevicePlanes(record);
        const Pixels image = CurrentDeviceImage(context), source = record.devicePlanes.source;
        // The rectangle is divided by the aspect and then moved by the visible margin: top 100,
        // aspect 2 and visibleTop 8 give row 58.
        const int32_t top = record.planeRects.back().top / context.fullAspectY + context.visibleTop;
        const int32_t left = record.planeRects.back().left / context.fullAspectX + context.visibleLeft;
        if (record.viewShift == 0)
            LaunchSubImage(source, image, top, left);
        else
            LaunchThumbReduce(image, context.fullAspectX, context.fullAspectY, top, left, source,
                              record.viewShift);
    });
}

void GpuUploadSourceImage(RawContext& context, ParamRecord& record) {
    return WithDevice(context, [&] {
        LayOutDevicePlanes(record);
        const HostPlanes& planes = record.viewPlanes;
        UploadImage(record.devicePlanes.source, planes.source.samples, planes.gains);
    });
}

void GpuCopyImageToRecord(RawContext& context, ParamRecord& record) {
    return WithDevice(context, [&] {
        const HostPlanes& planes = record.previewPlanes;
        const size_t samples = DeviceSamples(planes.source.size);
        // One block holds the image in its first half and the source in its second. Both halves
        // are measured by the source, so the image must not be larger.
        Reserve(record.previewDevicePair, 2 * samples);
        const Pixels image = DeviceImage(record.previewDevicePair.data(), planes.image.size),
                     source = DeviceImage(image.data + samples, planes.source.size);
        // Every stage after the source works in the same memory, each overwriting the result
        // before it.
        record.previewDevicePlanes = {source, image, image, image, image};
        UploadImage(source, planes.source.samples, planes.gains);
        record.previewOnDevice = true;
    });
}

void GpuDownload(RawContext& context, const ParamRecord& record, Pixels from, PixelBlock to) {
    if (RunsOnDevice(context, record))
        WithDevice(context, [&] { DownloadImage(from, to.samples); });
}

void GpuUpload(RawContext& context, const ParamRecord& record, PixelBlock from, Pixels to) {
    if (RunsOnDevice(context, record))
        WithDevice(context, [&] { UploadImage(to, from.samples); });
}

void GpuDownloadRegion(RawContext& context, ParamRecord& record) {
    if (record.previewMode || record.planesFetched || !RunsOnDevice(context, record))
        return;
    return WithDevice(context, [&] {
        const DevicePlanes& from = record.devicePlanes;
        const HostPlanes& to = record.viewPlanes;
        // The image plane is not fetched, because on the device developed lies in the same memory.
        DownloadImage(from.source, to.source.samples);
        DownloadImage(from.developed, to.developed.samples);
        DownloadImage(from.detailed, to.detailed.samples);
        DownloadImage(from.finished, to.finished.samples);
        // Set after the last copy, so that a download that throws does not count as done.
        record.planesFetched = true;
    });
}

void GpuDownloadWorkImages(RawContext& context, ParamRecord& record) {
    if (!RunsOnDevice(context, record) || !NeedsHostPass(context, record))
        return;
    return WithDevice(context, [&] {
        const DevicePlanes& from = DevicePlanesInWork(record);
        const HostPlanes& to = PlanesInWork(record);
        DownloadImage(from.source, to.source.samples);
        DownloadImage(from.image, to.image.samples);
        // From here RunsOnDevice is false for this record, which sends the following stages to the
        // processor.
        record.imageOnHost = true;
    });
}

void GpuUploadWorkImage(RawContext& context, ParamRecord& record) {
    // The flag has to be cleared before GpuUpload, which asks RunsOnDevice and would do nothing
    // while it is set.
    if (std::exchange(record.imageOnHost, false))
        GpuUpload(context, record, PlanesInWork(record).image, DevicePlanesInWork(record).image);
}

void GpuAllocOutputBuffer(ParamRecord& record) {
    if (AllocateOnDevice(record.deviceOutput, record.outputImage.size()))
        device::cudaMemset(record.deviceOutput.data(), 0, record.deviceOutput.bytes());
}

void GpuDownloadOutput(ParamRecord& record) {
    kDevice.Download(record.outputImage.data(), record.deviceOutput.data(), record.deviceOutput.size());
    record.deviceOutput.Release();
}

} // namespace raw
