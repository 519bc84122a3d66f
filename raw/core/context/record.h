// Private to raw/. A parameter record: one way to develop the picture, with all that was built for it.
//
// It has three kinds of members, and a new one goes where its fate is decided:
//   RecordValues   copied as a block, and kept when the buffers are released
//   RecordWork     never copied; released as a whole and built again on demand
//   the lists and the denoise handle   copied in depth by a clone, shared by a work copy
#pragma once

#include "raw/core/context/buffer.h"
#include "raw/core/context/planes.h"
#include "raw/core/context/record_edits.h"
#include "raw/core/context/record_values.h"
#include "raw/core/context/switches.h"

#include <list>

struct DenoiseHandle;

namespace raw {

// What a record holds in device memory while its context uses the device. Images have kDeviceSamplesPerPixel.
struct RecordDeviceWork {
    Buffer<uint16_t> previewDevicePair;
    DevicePlanes previewDevicePlanes; // in it, the twins of previewPlanes
    bool previewOnDevice = false;     // for the length of one refresh

    Buffer<uint16_t> deviceBuffer; // only grows
    DevicePlanes devicePlanes;     // in it, the twins of viewPlanes
    Buffer<uint8_t> deviceOutput;  // of outputImage, while a conversion gathers its tiles
    bool planesFetched = false;    // the host has all of them as they are
    bool imageOnHost = false;      // brought back: the next stages run on the processor

    Buffer<int16_t> deviceGainTables;
    Buffer<uint16_t> deviceExposureCurve, deviceExposureMap, deviceHighlightsShadowsTable, deviceWorkingCurve;
    std::array<Buffer<uint16_t>, 3> deviceChannelTables;
};

// A Buffer owns; a plain pointer points into a Buffer of this record or of the context.
struct RecordWork : RecordDeviceWork {
    bool imageReady = false; // the tables and the preview buffer exist

    // ---- The preview: the whole picture, small
    Buffer<uint16_t> previewBuffer; // two images
    Buffer<int16_t> fillLightBuffer;
    HostPlanes previewPlanes; // two images: the source, and one for all the others

    // ---- The refresh thumbnail: two images as well, and their gain plane
    Buffer<uint16_t> thumbBuffer;
    Buffer<int16_t> thumbFillPlane;

    // ---- The view or region
    Buffer<uint16_t> hostBuffer; // holds all planes; its capacity is hostBuffer.bytes()
    HostPlanes viewPlanes;       // each 16-byte aligned; noise reduction works in the last two
    bool hasDetail = false;      // else the detail group had nothing to do, and `developed` is its result
    Switches developedUnder;     // as they stood when the planes were last developed
    Buffer<uint8_t> outputImage;
    size_t outputBytes = 0;
    std::list<SolvedPatch> solvedPatches; // a spot may lie in many tiles, or in one view after the other

    // ---- Tables, indexed by a sample unless stated
    Buffer<int16_t>
        fillLightTables;            // fill light, highlight, shadow: 65,536 gains each, entry 0 in the middle
    Buffer<uint16_t> exposureCurve; // 32,768 entries
    Buffer<uint16_t> exposureMap;
    Buffer<uint16_t> toneTable;
    std::array<Buffer<uint16_t>, 2> levelTables; // contrast; the parametric curve
    Buffer<uint16_t> workingCurve;
    std::array<Buffer<uint16_t>, 3> channelTables;
    std::array<Buffer<int32_t>, 3> hueTables;

    // The caller's 256 counts, for one run: of the finished picture, and before the clip ramp.
    uint32_t* histogramAfter = nullptr;
    uint32_t* histogramBefore = nullptr;
};

struct ParamRecord : RecordValues, RecordWork {
    std::shared_ptr<RecordEdits> edits = std::make_shared<RecordEdits>(); // never null
    // Null before the defaults, and after FreeRecordResources until EnsureDenoiseHandle.
    std::shared_ptr<DenoiseHandle> denoiseHandle;
    uint16_t* tiffImage = nullptr; // the last 16-bit result; not the record's to release

    RecordValues& Values() { return *this; }
    const RecordValues& Values() const { return *this; }
};

// The preview's planes in preview mode, else the view's.
inline const HostPlanes& PlanesInWork(const ParamRecord& record) {
    return record.previewMode ? record.previewPlanes : record.viewPlanes;
}
inline const DevicePlanes& DevicePlanesInWork(const ParamRecord& record) {
    return record.previewMode ? record.previewDevicePlanes : record.devicePlanes;
}
// Of these planes, the one that the finishing group reads.
template <typename Image>
const Image& DetailedOf(const ParamRecord& record, const Planes<Image>& planes) {
    return record.hasDetail ? planes.detailed : planes.developed;
}

// Makes a pair of images the record's preview: the second is its source.
void ShowPreview(ParamRecord& record, uint16_t* pair, Size size);

// A record to develop with other values while the original stays as it is. It has no buffers yet, and takes
// those that it gets with it.
ParamRecord MakeWorkCopy(const ParamRecord& record);

void FreeRecordWorkBuffers(ParamRecord& record);
// Also the denoise handle, the Delight values and the lists.
void FreeRecordResources(ParamRecord& record);

void SetOutputGeometry(ParamRecord& record, Size size, int32_t x, int32_t y, int32_t shift, size_t bytes);

} // namespace raw
