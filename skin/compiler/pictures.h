// Pictures and image sets as records of a layout file.
#pragma once

#include "skin/compiler/drawing.h"
#include "skin/compiler/vui_file.h"

#include <functional>

// Draws a picture with so many pixels for one. Each is stored at 1 and at 2, which keeps it sharp on a
// display with a scale.
using Painter = std::function<QImage(int density)>;

// Each answers the number of the image.
int AddFill(VuiFile& file, Color color, int width = 0, int height = 0);
int AddPicture(VuiFile& file, const Painter& paint);
int AddText(VuiFile& file, int textNumber, int fontNumber, Color color);

// A picture that stretches between its margins. 0 leaves a side without corners.
struct Margins {
    int left = 0, top = 0, right = 0, bottom = 0;
};
int AddStretching(VuiFile& file, const Painter& paint, const Margins& margins);

enum class Align { kCentre = 0, kStart = 1, kEnd = 2 };

// An image in its place inside a set.
struct Layer {
    int image = 0;
    Margins insets = {};
    Align across = Align::kCentre, down = Align::kCentre;
};
int AddImageSet(VuiFile& file, const std::vector<Layer>& layers);
