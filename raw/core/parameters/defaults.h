// Private to raw/. What a record has to build again after it got new values as a whole.
#pragma once

#include "raw/core/context/record_values.h"

namespace raw {

void RaiseAllStages(RecordValues& record);

} // namespace raw
