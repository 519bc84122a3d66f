// The first click of a double click may bring another page, or open or close a window. The second one would
// then press whatever has come under the pointer: Cancel after Print, Stitch after Next.
#pragma once

#include "platform/windows/messages.h"

void NotePageChange();

// For every press of the left button, while its message is handled. True when it is to be ignored.
bool IsStrayClick(HWND window);
