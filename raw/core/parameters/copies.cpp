// Copies of a record and of a whole picture. Each is complete before it replaces anything.
#include "raw/core/context/switches.h"
#include "raw/core/parameters/defaults.h"
#include "raw/core/parameters/detail.h"
#include "raw/raw.h"

using namespace raw;

namespace {

// Makes independent copies of one record or of a whole picture. For a record, CloneRecord fills a
// local one, which is moved into the destination once nothing can fail any more. For a picture,
// ClonePicture builds a new context, lets CopyPixels choose which pixels the source still has,
// adds the tables and hands the context over last. Failed allocations are thrown as std::bad_alloc
// inside Guarded, which turns them into a status, so a failure leaves the destination as it was.
void CloneRecord(const RawContext& context, const ParamRecord& source, ParamRecord& copy) {
    copy.Values() = source.Values();
    // The copy needs a handle of its own, because loading a noise configuration changes the
    // handle. A source without one counts as a failure here.
    copy.denoiseHandle = source.denoiseHandle ? NewDenoiseHandle() : nullptr;
    if (!copy.denoiseHandle || !copy.exposureMap.CopyFrom(source.exposureMap))
        throw std::bad_alloc();
    *copy.edits = *source.edits;
    // The copied strokes and values stay, but no mask is shown for the copy.
    for (LocalAdjust& adjustment : copy.edits->localAdjusts)
        adjustment.values.showMask = 0;
    // The copy has no built images, so its stages must run again.
    RaiseAllStages(copy);
    // The new handle has the default configuration. An estimate method other than 0 calls for the
    // context's table.
    LoadNoiseConfig(context, copy, copy.noiseEstimateMethod != 0);
}

// A picture that was developed has lost its samples: the upright image takes their place.
bool CopyImageAsSamples(const RawContext& source, RawImageInfo& copy) {
    RawContext& context = *copy.context;
    context.sampleLayout = kThreeSamples;
    context.rawWidth = source.fullWidth;
    context.rawHeight = source.fullHeight;
    context.topMargin = source.visibleTop;
    context.leftMargin = source.visibleLeft;
    context.pixelAspectX = source.fullAspectX;
    context.pixelAspectY = source.fullAspectY;
    // Dividing by the aspect factors turns the oriented size back into a count of stored pixels.
    context.visibleWidth = source.orientedWidth / source.fullAspectX;
    context.visibleHeight = source.orientedHeight / source.fullAspectY;
    context.filterPattern = source.fullFilterPattern;
    context.preFilterDone = true;
    context.fullImageReady = false;
    // The image is upright already. Keeping the angle would turn it a second time.
    copy.rotation = 0;
    // The automatic values are measured on it, and it was made before the image had all its colours.
    context.scaledImageValid = source.scaledImageValid;
    return context.rawSamples.CopyFrom(source.fullImage) && context.scaledImage.CopyFrom(source.scaledImage);
}

// The host's picture is ready from the start, and so its copy needs all that preparing would make.
bool CopyHostImage(const RawContext& source, RawImageInfo& copy) {
    RawContext& context = *copy.context;
    const bool copied = context.fullImage.CopyFrom(source.fullImage) &&
                        context.blockStates.CopyFrom(source.blockStates) &&
                        context.workSpaceBuffer.CopyFrom(source.workSpaceBuffer) &&
                        context.scaledImage.CopyFrom(source.scaledImage) &&
                        context.clipRampTable.CopyFrom(source.clipRampTable) &&
                        context.contextExposureCurve.CopyFrom(source.contextExposureCurve) &&
                        context.contextToneCurve.CopyFrom(source.contextToneCurve) &&
                        context.exposureWarningMap.CopyFrom(source.exposureWarningMap);
    // ForgetResults cleared this pointer. It now leads to the copy's own map and not to the
    // source's.
    copy.exposureWarningMap = context.exposureWarningMap.data();
    return copied;
}

// Samples are preferred as long as they exist. Without them, a finished image is copied in the way
// that suits its origin. If there is neither, the empty sample buffer is copied.
bool CopyPixels(const RawContext& source, RawImageInfo& copy) {
    if (source.rawSamples || !source.fullImageReady)
        return copy.context->rawSamples.CopyFrom(source.rawSamples);
    return source.hostImageMode ? CopyHostImage(source, copy) : CopyImageAsSamples(source, copy);
}

// The fill light source matters only with its switch on. With the switch off it is left out and
// can't make the copy fail.
bool CopyTables(const RawContext& source, RawContext& copy) {
    return copy.embeddedRgbImage.CopyFrom(source.embeddedRgbImage) &&
           copy.styleToneTable.CopyFrom(source.styleToneTable) && copy.styleLut.CopyFrom(source.styleLut) &&
           copy.noiseEstimateTable.CopyFrom(source.noiseEstimateTable) &&
           (!switches.isFilllight || copy.fillLightSource.CopyFrom(source.fillLightSource));
}

// A plain copy of the struct carries pointers into buffers that the source owns. They would dangle
// once the source is released.
void ForgetResults(RawImageInfo& info) {
    info.outputImage = info.thumbnail = info.exposureWarningMap = nullptr;
    info.tiffImage = nullptr;
    info.outputBytes = 0;
    info.thumbnailWidth = info.thumbnailHeight = 0;
}

void ClonePicture(const RawImageInfo& sourceInfo, RawImageInfo& result) {
    RawContext& source = *sourceInfo.context;
    auto context = std::make_unique<RawContext>();
    // Assigns only the ContextValues part. The buffers are copied one by one further down.
    static_cast<ContextValues&>(*context) = source;
    context->scaledImageValid = false;
    context->progress = {};
    context->abort = {};
    // The lock belongs to the source. With the handle kept, releasing both pictures would destroy
    // it twice.
    context->mutex.handle = nullptr;

    RawImageInfo copy = sourceInfo;
    copy.context = context.get();
    ForgetResults(copy);
    if (!CopyPixels(source, copy) || !CopyTables(source, *context))
        throw std::bad_alloc();
    // A clone made from a finished image has other dimensions and rotation than its source had at
    // the start, so its frame and records are set up anew.
    if (!source.rawSamples)
        Require(ispSetParamDefault(&copy));
    context->Current().delightState = source.Current().delightState;

    // Nothing after this may fail: until here the unique_ptr frees the context, from here on the
    // caller owns it through the result.
    copy.context = context.release();
    result = copy;
}

} // namespace

int32_t ispCloneParamInfo(RawImageInfo* info, int32_t sourceIndex, int32_t destinationIndex) {
    const ParamRecord* source = GetParamRecord(info, sourceIndex);
    ParamRecord* destination = GetParamRecord(info, destinationIndex);
    // Compares records and not indices, so two indices that lead to one record are refused as
    // well.
    if (source == destination)
        return kIspBadArgument;
    return Guarded([&] {
        ParamRecord copy;
        CloneRecord(*info->context, *source, copy);
        // Comes after the clone succeeded, so running out of memory costs the destination nothing.
        // It also clears pointers in info that led to the old buffers.
        ispFreeImageBufferByParam(info, destinationIndex);
        // The destination keeps what the release left in its own tiffImage and doesn't take over
        // the source's.
        copy.tiffImage = destination->tiffImage;
        *destination = std::move(copy);
    });
}

int32_t ispCloneRawImageInfo(RawImageInfo* copy, const RawImageInfo* source) {
    if (!copy || !ContextOf(source) || copy == source)
        return kIspBadArgument;
    return Guarded([&] { return ClonePicture(*source, *copy); });
}
