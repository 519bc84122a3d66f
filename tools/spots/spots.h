// The tools that look at the pixels around a click. Both need kToolSetParams first, with the control as a.
// Part of tools/tools.h.
//
// kClassSpotRepairTool has no parameters. It takes the red out of a small round blemish of the current layer
// or its floating layer; where it finds none, the host hears kNotifyNothingToRepair.
#pragma once

#include <cstdint>

// kClassColorPickerTool tells the host the mean colour of all layers composed, with kNotifyColorPicked.
struct ColorPickerParams {
    int32_t side; // of the square, in pixels of the picture
};
