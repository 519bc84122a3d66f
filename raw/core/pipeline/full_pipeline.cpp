// One view, region or tile through the three groups of stages. Each group keeps its plane, so a change
// repeats only its own group and those behind it.
#include "raw/core/context/restoring.h"
#include "raw/core/output/finishing.h"
#include "raw/core/output/writers.h"
#include "raw/core/pipeline/pipelines.h"
#include "raw/core/pipeline/stages.h"
#include "raw/core/pipeline/view_source.h"

namespace raw {
namespace {

// The switches of the process know no records, so each record notices their change itself.
void NoticeSwitches(ParamRecord& record) {
    Switches& known = record.developedUnder;
    if (std::exchange(known.exposureWarning, switches.exposureWarning) != switches.exposureWarning)
        record.Raise(kFinishDirty);
    if (std::exchange(known, switches) != switches)
        record.Raise(kSourceDirty);
}

int32_t CheckAbort(const ParamRecord& record) {
    return record.recordAbort.WantsStop() ? kIspAborted : kIspOk;
}

int32_t DevelopGroup(RawImageInfo& info, ParamRecord& record) {
    record.Raise(kFromDetailDirty);
    const Restoring endsHostPass(record.imageOnHost, false);
    ColorAndFillLightStages(*info.context, record);
    if (const int32_t status = InputHistogramStage(*info.context, record, record.histogramBefore))
        return status;
    ClipRampStage(*info.context, record);
    if (const int32_t status = StyleAndExposureStages(info, record))
        return status;
    if (const int32_t status = CheckAbort(record))
        return status;
    return RetouchAndLensStages(info, record);
}

int32_t DetailGroup(RawImageInfo& info, ParamRecord& record) {
    record.Raise(kFinishDirty);
    return DetailStages(*info.context, record);
}

int32_t FinishGroup(RawImageInfo& info, ParamRecord& record) {
    if (const int32_t status = BuildFinishTables(*info.context, record))
        return status;
    if (const int32_t status = FinishStages(*info.context, record, record.histogramAfter))
        return status;
    if (const int32_t status = WriteRecordOutput(info, record, record.viewPlanes.finished))
        return status;
    return record.convertRunning ? kIspOk : FinishViewOutput(info, record);
}

struct Group {
    DirtyFlag flag;
    int32_t (*run)(RawImageInfo&, ParamRecord&);
};
constexpr Group kGroups[] = {
    {kDevelopDirty, DevelopGroup}, {kDetailDirty, DetailGroup}, {kFinishDirty, FinishGroup}};

} // namespace

int32_t RunFullPipeline(RawImageInfo& info, ParamRecord& record) {
    NoticeSwitches(record);
    record.planesFetched = false;
    if (const int32_t status = PrepareViewSource(info, record))
        return status;
    BuildDevelopTables(*info.context, record);
    for (const Group& group : kGroups) {
        if (const int32_t status = CheckAbort(record))
            return status;
        if (!record.IsDirty(group.flag))
            continue;
        if (const int32_t status = group.run(info, record))
            return status;
        record.Clear(group.flag);
    }
    return kIspOk;
}

} // namespace raw
