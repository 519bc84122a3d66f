// Private: the bytes of one metafile record, least significant byte first. Reading beyond
// them throws, so that a damaged record ends the drawing.
#pragma once

#include "platform/bytes.h"

using RecordBytes = BoundedBytes<ERROR_INVALID_PARAMETER>;
