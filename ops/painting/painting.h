// Effects that paint a photograph over or put weather on it. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"
