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

void CheckAbort(const ParamRecord& record) {
    if (record.recordAbort.WantsStop())
        throw CodedError(kIspAborted);
}

void DevelopGroup(RawImageInfo& info, ParamRecord& record) {
    record.Raise(kFromDetailDirty);
    const Restoring endsHostPass(record.imageOnHost, false);
    ColorAndFillLightStages(*info.context, record);
    InputHistogramStage(*info.context, record, record.histogramBefore);
    ClipRampStage(*info.context, record);
    StyleAndExposureStages(info, record);
    CheckAbort(record);
    RetouchAndLensStages(info, record);
}

void DetailGroup(RawImageInfo& info, ParamRecord& record) {
    record.Raise(kFinishDirty);
    DetailStages(*info.context, record);
}

void FinishGroup(RawImageInfo& info, ParamRecord& record) {
    BuildFinishTables(*info.context, record);
    FinishStages(*info.context, record, record.histogramAfter);
    WriteRecordOutput(info, record, record.viewPlanes.finished);
    if (!record.convertRunning)
        FinishViewOutput(info, record);
}

struct Group {
    DirtyFlag flag;
    void (*run)(RawImageInfo&, ParamRecord&);
};
constexpr Group kGroups[] = {
    {kDevelopDirty, DevelopGroup}, {kDetailDirty, DetailGroup}, {kFinishDirty, FinishGroup}};

} // namespace

void RunFullPipeline(RawImageInfo& info, ParamRecord& record) {
    NoticeSwitches(record);
    record.planesFetched = false;
    PrepareViewSource(info, record);
    BuildDevelopTables(*info.context, record);
    for (const Group& group : kGroups) {
        CheckAbort(record);
        if (!record.IsDirty(group.flag))
            continue;
        group.run(info, record);
        record.Clear(group.flag);
    }
}

} // namespace raw
