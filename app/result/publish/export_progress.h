// What every export runs in: the progress dialog, the user's cancel, and one message when it fails. A writer
// ends early by an exception, and the owners of its files take them away.
#pragma once

#include "app/shell/base/strings.h"

#include <chrono>
#include <functional>

// The code of the CodedError that a cancel raises. That of a failure is the StringId of its message.
constexpr int32_t kExportCancelled = -1;

[[noreturn]] void FailExport(StringId message);

struct PercentRange {
    int from, to;
};

class ExportProgress {
public:
    // `report` answers true when the user has cancelled.
    explicit ExportProgress(std::function<bool(int percent)> report) : report_(std::move(report)) {}

    // For what has to wait: handles messages, and answers false when the user has cancelled.
    bool GoOn() {
        Report(percent_);
        return !isCancelled_;
    }
    // Both raise kExportCancelled.
    void Set(int percent);
    // As SaveImageToPath; false when the file is not written.
    bool Save(ZelObject picture, const std::u16string& path, int32_t format, PercentRange range,
              const void* options = nullptr);

private:
    void Report(int percent) {
        percent_ = percent;
        isCancelled_ = isCancelled_ || report_(percent);
    }

    std::function<bool(int)> report_;
    int percent_ = 0;
    bool isCancelled_ = false;
};

// A disk that is sent the whole file in the end says nothing for minutes, and one that has died looks the
// same. So the user hears what holds up the work, and may cancel it.
class SavingText {
public:
    StringId At(int percent, std::chrono::steady_clock::time_point now);

private:
    std::chrono::steady_clock::time_point lastStep_;
    int percent_ = -1;
};

// True when the writer came to its end. Its files go to their disk on errands, so that one that falls silent
// can be left; what else it does to that disk has to do the same.
bool RunExport(const std::function<void(ExportProgress&)>& write);
