// The loops of the engine share their helper threads with the other libraries.
#pragma once

#include "platform/parallel.h"
