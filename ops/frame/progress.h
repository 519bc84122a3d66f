// Private. A copy of the caller's progress record, or of a share of its range. Only the caller's thread may
// report or ask.
#pragma once

#include "ops/frame/frame.h"
#include "platform/errors.h"

namespace ops {

class Progress {
public:
    Progress() = default;
    Progress(const FilterProgress* record) : record_(record ? *record : FilterProgress{}) {}

    int32_t Start() const { return record_.start; }
    int32_t End() const { return record_.end; }
    int32_t At(int64_t done, int64_t total) const {
        return total > 0 ? static_cast<int32_t>(Start() + (int64_t{End()} - Start()) * done / total) : End();
    }

    Progress Between(int32_t start, int32_t end) const {
        Progress part = *this;
        part.record_.start = start;
        part.record_.end = end;
        return part;
    }
    // Share(1, 2, 3) is the second third.
    Progress Share(int64_t from, int64_t to, int64_t parts) const {
        return Between(At(from, parts), At(to, parts));
    }
    Progress FromZero() const { return Between(0, End()); }

    // Still asks for cancel.
    Progress Silent() const {
        Progress silent = *this;
        silent.record_.progress = nullptr;
        return silent;
    }

    void Report(int64_t done, int64_t total) const {
        if (record_.progress)
            record_.progress(At(done, total), record_.user);
    }
    // Throws kImagingCancelled when the caller wants no more.
    void CheckCancel() const {
        if (record_.cancel && record_.cancel(record_.user))
            throw CodedError(kImagingCancelled);
    }

    // For a call of another exported operation.
    FilterProgress Record() const { return record_; }

private:
    FilterProgress record_{};
};

} // namespace ops
