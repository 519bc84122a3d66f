// Effects that make a drawing or a pattern of a photograph. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"
