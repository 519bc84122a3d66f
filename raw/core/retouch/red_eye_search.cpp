// Finds red eyes without the host's help, in a thumbnail of the picture as it lies before all corrections.
#include "raw/core/context/restoring.h"
#include "raw/core/parameters/setting.h"
#include "raw/core/pipeline/pipelines.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/core/scaling/resample.h"
#include "raw/raw.h"
#include "tools/redeye/redeye.h"

#include <tuple>

using namespace raw;

namespace {

constexpr Size kSearchSize = {800, 600};
constexpr float kLowestBlackPoint = -0.005f; // as ispSetParamShadows stores 0

// Into the info's thumbnail.
void RefreshUncorrected(RawImageInfo& info, RecordValues& record) {
    RawContext& context = *info.context;
    const Restoring unflipped(context.flipMode, kIspFlipNone);
    auto corrections = std::tie(record.rotation, record.distortionRate, record.persHori, record.persVert,
                                record.showCrop, record.thumbRegion);
    const std::tuple<float, float, float, float, bool, Rect> saved = corrections;
    corrections = std::tuple(0.f, 0.f, 0.f, 0.f, false,
                             SizeOf(info).Whole().Moved(context.canvasMarginX, context.canvasMarginY));
    uint8_t* picture = nullptr;
    Size size = kSearchSize;
    const int32_t status = ispGetRefreshThumbImage(&info, nullptr, &picture, &size.width, &size.height);
    corrections = saved;
    Require(status);
}

// Even the neutral black point leaves of a dark brown iris only a trace of red. To the detector, which
// measures red against lightness, that is as red as the pupil, and it would pass over the eye.
void RefreshForSearch(RawImageInfo& info, ParamRecord& record) {
    // First, for an automatic black point is put in force here.
    PrepareDevelopment(info, record);
    const Restoring blackPoint(record.shadows, kLowestBlackPoint);
    const auto forgetTables = [&] { record.Raise(kToneDirty | kCurveDirty); };
    forgetTables();
    const OnLeaving afterwards(forgetTables);
    RefreshUncorrected(info, record);
}

} // namespace

int32_t ispSetParamAutoRemoveRedEye(RawImageInfo* info, uint32_t* count, RedEyePoint** points) {
    if (!count || !points)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        RefreshForSearch(*info, record);
        const int32_t width = info->thumbnailWidth, height = info->thumbnailHeight;
        redeye::RedEyeResult eyes[redeye::kMostEyes];
        const int found =
            redeye::RedEyeDetectAll(info->thumbnail, redeye::kBlueFirst, width, height,
                                    static_cast<int>(PaddedRowBytes(width)), eyes, redeye::kMostEyes);
        if (found < 0)
            throw CodedError(found == redeye::kNoMemory ? kIspRedEyeWorkArea : kIspBadArgument);
        RedEyePoint* list = new (std::nothrow) RedEyePoint[found];
        if (!list)
            throw std::bad_alloc();
        const auto full = [shift = record.previewImageShift](int32_t length) {
            return (length << shift) + (1 << shift) / 2;
        };
        for (int i = 0; i < found; ++i)
            list[i] = {full(eyes[i].x), full(height - 1 - eyes[i].y), full(eyes[i].radius), 0};
        *count = found;
        *points = list;
    });
}

int32_t ispSetParamRemoveAutoRemoveRedEyePoint(RawImageInfo*, RedEyePoint* points) {
    delete[] points;
    return kIspOk;
}
