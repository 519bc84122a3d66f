// The desktop's clipboard. It belongs to the thread of the desktop.
#pragma once

#include "platform/transfer/data_objects.h"

// Keeps a reference until something else is put there, by whichever program. Null empties the clipboard.
EXPORTED_C HRESULT OleSetClipboard(IDataObject* data);
// The object that this program put there, or one with what another program did; one reference the caller's.
EXPORTED_C HRESULT OleGetClipboard(IDataObject** data);
// Leaves the data on the clipboard and lets their object go.
EXPORTED_C HRESULT OleFlushClipboard();
