// The host's own descriptor of an open file, for what zelsys.h doesn't offer.
#pragma once

#include "outside/zelsys/zelsys.h"

// It is closed with the file.
EXPORTED_C int zelFileDescriptor(ZelFile file);
