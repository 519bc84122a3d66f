/*
 * Copies, fills and empties a record by its parts: values are copied, work buffers are dropped as
 * one, and the lists stay behind a pointer that a work copy shares.
 */
#include "raw/core/context/record.h"

namespace raw {

ParamRecord MakeWorkCopy(const ParamRecord& record) {
    ParamRecord copy{record.Values(), RecordWork(), record.edits, record.denoiseHandle, nullptr};
    copy.isTemporary = true;
    return copy;
}

void ShowPreview(ParamRecord& record, uint16_t* pair, Size size) {
    // The source lies behind the working image, so stages that write the first leave it intact for
    // the next run.
    const PixelBlock image = {pair, size}, source = {pair + PixelCount(size) * kSamplesPerPixel, size};
    record.previewPlanes = {{source, image, image, image, image}, nullptr};
    record.previewSize = size;
}

void FreeRecordWorkBuffers(ParamRecord& record) {
    static_cast<RecordWork&>(record) = RecordWork();
}

// The lists are emptied in place, so the pointer stays valid and a work copy that shares them sees
// them empty too.
void FreeRecordResources(ParamRecord& record) {
    FreeRecordWorkBuffers(record);
    record.denoiseHandle.reset();
    record.delightState.reset();
    *record.edits = RecordEdits();
}

void SetOutputGeometry(ParamRecord& record, Size size, int32_t x, int32_t y, int32_t shift, size_t bytes) {
    record.output = size;
    record.outputX = x;
    record.outputY = y;
    record.outputShift = shift;
    record.outputBytes = bytes;
}

} // namespace raw
