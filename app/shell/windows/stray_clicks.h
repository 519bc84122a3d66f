// The first click of a double click may bring another page, or open or close a window or a list. The second
// one would then press whatever has come under the pointer: Cancel after Print, Stitch after Next.
#pragma once

#include "platform/windows/messages.h"

void NotePageChange();

// For every message that is taken from the queue. True when it is to be dropped.
bool IsStrayClick(const MSG& message);
