/*
 * Runs a writer under the progress dialog and turns its end into a single code. Percentages go
 * from the writer through ExportProgress to the dialog, whose answer brings back the cancel. That
 * comes out of Set and Save as an exception, which RunExport tells from a failure.
 */
#include "app/result/publish/export_progress.h"

#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/windows/application.h"
#include "platform/callers_patience.h"
#include "platform/errors.h"

void FailExport(StringId message) {
    throw CodedError(message);
}

void ExportProgress::Set(int percent) {
    Report(percent);
    if (isCancelled_)
        throw CodedError(kExportCancelled);
}

bool ExportProgress::Save(ZelObject picture, const std::u16string& path, int32_t format, PercentRange range,
                          const void* options) {
    // The callbacks only report and answer. The exception for a cancel waits until SaveImageToPath
    // has returned.
    const SaveProgress progress = {
        range.from, range.to,
        [](int32_t percent, void* self) { static_cast<ExportProgress*>(self)->Report(percent); },
        [](void* self) -> int32_t { return static_cast<ExportProgress*>(self)->isCancelled_; }, this};
    const bool isWritten = SaveImageToPath(picture, path, format, options, progress) == 0;
    if (!isWritten && isCancelled_)
        throw CodedError(kExportCancelled);
    return isWritten;
}

StringId SavingText::At(int percent, std::chrono::steady_clock::time_point now) {
    // A new percentage restarts the clock. As percent_ begins at -1, the first report sets
    // lastStep_ before it is read.
    if (std::exchange(percent_, percent) != percent)
        lastStep_ = now;
    return now - lastStep_ > kLongPatience / 2 ? kStringWaitingForDisk : kStringSaving;
}

bool RunExport(const std::function<void(ExportProgress&)>& write) {
    ProgressShow(GetSkinString(kStringSaving), MainFrameWindow(), true);
    SavingText text;
    ExportProgress progress([&](int percent) {
        const std::u16string now = GetSkinString(text.At(percent, std::chrono::steady_clock::now()));
        return ProgressSetPercent(now.c_str(), percent);
    });
    const CallersPatience patience({kLongPatience, [&] { return progress.GoOn(); }});
    int32_t code = Answer({kStringSaveFailed, kStringSaveFailed}, [&] {
        write(progress);
        return 0;
    });
    // GoOn still reports to the dialog, so it comes before ProgressClose. A cancel silences the
    // message of a failure, but a writer that has ended with 0 still counts as a success.
    const bool isCancelled = code == kExportCancelled || !progress.GoOn();
    ProgressClose();
    if (code == kStringSaveFailed && patience.HasEnded())
        code = kStringSaveDiskIsSilent;
    const bool isWarning = code == kStringPathTooLong;
    if (code != 0 && !isCancelled)
        ShowMessageById(code, isWarning ? kIconWarning : kIconError);
    return code == 0;
}
