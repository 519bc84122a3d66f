#include "raw/gpu/planes.h"

#include "raw/gpu/choice.h"
#include "raw/gpu/full_image.h"
#include "raw/gpu/modules/process.h"
#include "raw/gpu/tables.h"
#include "raw/gpu/transfers.h"

namespace raw {
namespace {

constexpr int32_t kCorrectedPlane = 2; // among planeSizes

uint16_t* HostPlane(const ParamRecord& record, Role role) {
    if (record.previewMode)
        return role == Role::kSource ? record.previewSource : record.previewImage;
    uint16_t* const planes[] = {record.sourceImage, record.image, record.image, record.imageAux[0],
                                record.imageAux[1]};
    return planes[static_cast<size_t>(role)];
}

size_t DeviceSamples(Size size) {
    return DeviceImage(nullptr, size).Count() * kDeviceSamplesPerPixel;
}

// The block only grows. The old one goes first, since the device's memory is scarce.
void Reserve(Buffer<uint16_t>& buffer, size_t count) {
    if (count <= buffer.size())
        return;
    buffer.Release();
    buffer = kDevice.Allocate<uint16_t>(count);
    device::cudaMemset(buffer.data(), 0, buffer.bytes());
}

void LayOutDevicePlanes(ParamRecord& record) {
    const size_t large =
        std::max(DeviceSamples(record.imageSize), DeviceSamples(record.planeSizes[kCorrectedPlane]));
    const size_t small = DeviceSamples(record.planeSizes[0]);
    record.devicePlanes = {};
    Reserve(record.deviceBuffer, 2 * (large + small));
    uint16_t* first = record.deviceBuffer.data();
    record.devicePlanes = {first, first + large, first + 2 * large, first + 2 * large + small};
}

void Download(const ParamRecord& record, Role role) {
    DownloadImage(DevicePlane(record, role), HostPlane(record, role));
}

int32_t Upload(RawContext& context, const ParamRecord& record, Role role) {
    if (!RunsOnDevice(context, record))
        return kIspOk;
    return WithDevice(context, [&] { UploadImage(DevicePlane(record, role), HostPlane(record, role)); });
}

} // namespace

bool RunsOnDevice(const RawContext& context, const ParamRecord& record) {
    return context.useGpu && !record.imageOnHost &&
           (record.previewMode ? record.previewOnDevice : record.devicePlanes[0] != nullptr);
}

Pixels DevicePlane(const ParamRecord& record, Role role) {
    if (record.previewMode)
        return DeviceImage(record.previewDevicePlanes[role == Role::kSource], record.previewSize);
    const auto& hosts = record.hostPlanes;
    uint16_t* twin =
        record
            .devicePlanes[std::find(hosts.begin(), hosts.end() - 1, HostPlane(record, role)) - hosts.begin()];
    return DeviceImage(twin, role <= Role::kImage
                                 ? record.imageSize
                                 : record.planeSizes[role == Role::kCorrected ? kCorrectedPlane : 0]);
}

void GpuAllocRecordBuffers(RawContext& context, ParamRecord& record) {
    if (context.useGpu && GpuAllocImageBuffers(context) && !GpuAllocRecordTables(record))
        GpuFallBackToCpu(context);
}

int32_t GpuPrepareRegionImage(RawContext& context, ParamRecord& record) {
    return WithDevice(context, [&] {
        LayOutDevicePlanes(record);
        const Pixels image = CurrentDeviceImage(context), source = DevicePlane(record, Role::kSource);
        const int32_t top = record.planeRects.back().top / context.fullAspectY + context.visibleTop;
        const int32_t left = record.planeRects.back().left / context.fullAspectX + context.visibleLeft;
        if (record.viewShift == 0)
            LaunchSubImage(source, image, top, left);
        else
            LaunchThumbReduce(image, context.fullAspectX, context.fullAspectY, top, left, source,
                              record.viewShift);
    });
}

int32_t GpuUploadSourceImage(RawContext& context, ParamRecord& record) {
    return WithDevice(context, [&] {
        LayOutDevicePlanes(record);
        UploadImage(DevicePlane(record, Role::kSource), record.sourceImage, record.hostFillPlane);
    });
}

int32_t GpuCopyImageToRecord(RawContext& context, ParamRecord& record) {
    return WithDevice(context, [&] {
        const size_t samples = DeviceSamples(record.previewSize);
        Reserve(record.previewDevicePair, 2 * samples);
        uint16_t *image = record.previewDevicePair.data(), *source = image + samples;
        record.previewDevicePlanes = {image, source};
        UploadImage(DeviceImage(source, record.previewSize), record.previewSource, record.fillLightImage);
        kDevice.Copy(image, source, samples);
        record.previewOnDevice = true;
    });
}

int32_t GpuDownloadRecordImage(RawContext& context, ParamRecord& record, Role role) {
    return RunsOnDevice(context, record) ? WithDevice(context, [&] { Download(record, role); }) : kIspOk;
}

int32_t GpuDownloadRegion(RawContext& context, ParamRecord& record) {
    if (record.previewMode || record.planesFetched || !RunsOnDevice(context, record))
        return kIspOk;
    return WithDevice(context, [&] {
        for (Role role : {Role::kSource, Role::kCorrected, Role::kDetail, Role::kFinished})
            Download(record, role);
        record.planesFetched = true;
    });
}

int32_t GpuDownloadWorkImages(RawContext& context, ParamRecord& record) {
    if (!RunsOnDevice(context, record) || !NeedsHostPass(context, record))
        return kIspOk;
    return WithDevice(context, [&] {
        Download(record, Role::kSource);
        Download(record, Role::kImage);
        record.imageOnHost = true;
    });
}

int32_t GpuUploadWorkImage(RawContext& context, ParamRecord& record) {
    return std::exchange(record.imageOnHost, false) ? Upload(context, record, Role::kImage) : kIspOk;
}

int32_t GpuUploadAfterSharpen(RawContext& context, ParamRecord& record) {
    return Upload(context, record, Role::kDetail);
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
