// Private to raw/. The device's twins of a record's planes and preview, and their way to the host and back.
//
// The host's planes are laid out as ever, but hold only what was fetched. Whatever fails here for lack of
// memory falls back to the processor.
#pragma once

#include "raw/core/context/context.h"
#include "raw/gpu/modules/device_image.h"

namespace raw {

// Whether the record's next stage is the device's.
bool RunsOnDevice(const RawContext& context, const ParamRecord& record);

// With useGpu, makes what context and record lack. A failure only leaves them to the processor.
void GpuAllocRecordBuffers(RawContext& context, ParamRecord& record);

// ---- The start of a development. The host's planes or preview are laid out.

// Cuts or reduces the view's source out of the finished full image.
void GpuPrepareRegionImage(RawContext& context, ParamRecord& record);
// Takes the source that the host has made instead.
void GpuUploadSourceImage(RawContext& context, ParamRecord& record);
// Takes the preview's source, for one development of it.
void GpuCopyImageToRecord(RawContext& context, ParamRecord& record);

// ---- These do nothing for a record that does not run on the device.

// Brings the host's twin up to date, for the host to read; and the device's, after the host has changed its
// own.
void GpuDownload(RawContext& context, const ParamRecord& record, Pixels from, PixelBlock to);
void GpuUpload(RawContext& context, const ParamRecord& record, PixelBlock from, Pixels to);
// All planes of the last development, once.
void GpuDownloadRegion(RawContext& context, ParamRecord& record);
// If NeedsHostPass: the stages go on on the processor, until GpuUploadWorkImage.
void GpuDownloadWorkImages(RawContext& context, ParamRecord& record);
void GpuUploadWorkImage(RawContext& context, ParamRecord& record);

// A twin of the reserved outputImage, in which tiles are gathered. Without memory there is none.
void GpuAllocOutputBuffer(ParamRecord& record);
// Fetches and releases it, if there is one.
void GpuDownloadOutput(ParamRecord& record);

} // namespace raw
