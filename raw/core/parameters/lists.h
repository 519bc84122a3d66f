// Private to raw/. What the setters of a record's lists do alike.
#pragma once

#include "raw/core/parameters/setting.h"

namespace raw {

// Runs `change` on the current record and raises the flags if it succeeds. Without memory it must leave
// the lists as they were.
template <typename Change>
int32_t ChangeList(const RawImageInfo* info, uint32_t flags, Change change) {
    return WithRecord(info, [&](ParamRecord& record) {
        const int32_t status = Guarded([&] { return change(record); });
        if (status == kIspOk)
            record.Raise(flags);
        return status;
    });
}

template <typename List>
int32_t RemoveLast(const RawImageInfo* info, List RecordEdits::*member, uint32_t flags) {
    return ChangeList(info, flags, [&](ParamRecord& record) {
        List& list = *record.edits.*member;
        if (list.empty())
            throw CodedError(kIspBadArgument);
        list.pop_back();
    });
}

template <typename List>
bool IsIndexOf(const List& list, int32_t index) {
    return index >= 0 && index < std::ssize(list);
}

} // namespace raw
