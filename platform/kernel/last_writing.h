// When a file was last written to, for those who read it and put a changed copy in its place: what another
// program writes to it meanwhile would be lost.
#pragma once

#include "platform/system/text.h"

#include <fcntl.h>
#include <string>
#include <sys/stat.h>

class LastWriting {
public:
    // By the disk itself, since the system may answer from memory.
    explicit LastWriting(const std::u16string& path, bool onlyByDate = false) : onlyByDate_(onlyByDate) {
        statx(AT_FDCWD, ToHostPath(path).c_str(), AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &status_);
    }
    // Photographs often keep their date when a rating is written to them. But some disks tell another time of
    // the last change whenever they are asked, so that doesn't count for ever.
    bool IsAfter(const LastWriting& before) const {
        const auto isSame = [](const statx_timestamp& a, const statx_timestamp& b) {
            return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
        };
        return status_.stx_size != before.status_.stx_size ||
               !isSame(status_.stx_mtime, before.status_.stx_mtime) ||
               (!before.onlyByDate_ && !isSame(status_.stx_ctime, before.status_.stx_ctime));
    }

private:
    struct statx status_ = {};
    bool onlyByDate_;
};
