// The editing tools and the operations of the picture view. The module only registers classes: a host makes
// them by their ids, puts them into the tool list of an image control and talks to them with the messages of
// viewpane/viewpane.h. What an operation takes is declared in the header of its family in ops/.
//
//     Send(ObjectRef::New(kClassSharpenOper), kElementMove, toolList, kLastChild);
//     const SharpenParams gentle = {.amount = 30, .size = 3, .threshold = 0};
//     Send(control, kImageControlApply, kClassSharpenOper, &gentle);
//     Send(control, kImageControlRedraw);
//
// All of it belongs to the thread of the user interface.
#pragma once

#include "ops/ops.h"
#include "tools/brushes/brushes.h"
#include "tools/eye_tools/eye_tools.h"
#include "tools/gradients/gradients.h"
#include "tools/kernels/kernel_operations.h"
#include "tools/ops/operations.h"
#include "tools/paint/paint_tools.h"
#include "tools/select/selection_tools.h"
#include "tools/spots/spots.h"
#include "tools/stamps/stamps.h"
#include "tools/text/text.h"
#include "tools/tool_classes.h"
#include "viewpane/viewpane.h"

// Start and stop for a host that links the module, counted together with its Zel0Init and Zel0Uninit. Both
// answer 1.
EXPORTED_C int BrushworkInit();
EXPORTED_C int BrushworkUninit();
