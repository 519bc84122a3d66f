// For files that are named once and gone back to later: a relative name means another file as soon as the
// process has gone to another folder.
#pragma once

#include "platform/export.h"

#include <string>

// The absolute name, with its links as they are. The given one where the absolute one doesn't lead there, as
// when a folder above can't be entered or the current one is deleted, or would be too long.
EXPORTED std::u16string LastingPath(const std::u16string& path);
