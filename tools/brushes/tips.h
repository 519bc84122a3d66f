// Private: what a brush leaves with one dab: coverage from 0 to 255, with its corner at (0, 0).
#pragma once

#include "tools/brushes/brushes.h"
#include "tools/brushes/patch.h"

namespace tools::brushes {

using Tip = std::shared_ptr<const Patch>;

// Both are 2 x radius + 1 pixels wide; a radius below 0 counts as 0.
Tip MakeSoftTip(int32_t radius, int32_t peak = kOpaque); // a bell
Tip MakeHardTip(int32_t radius);                         // a disc with a smooth rim

// A disc of `value`, or of its opposite without `keep`, on a background that reaches `margin` further.
Tip MakeDiscTip(int32_t value, int32_t radius, uint8_t background = 0, bool keep = true, int32_t margin = 0);

// Grey or colour pixels in another size, with the corner at (0, 0); empty for any other kind. With
// `alignsCorners` the last pixels of both lie on each other, as the first ones always do.
Patch ResampleBlock(const Patch& block, SIZE size, bool alignsCorners = false);

// Null when the record is none of 8 bits with pixels.
Tip MakeTipFromRecord(const TipMaskRecord* record);

inline RECT DabRect(const Patch& tip, POINT center) {
    return Moved(tip.rect, center.x - WidthOf(tip.rect) / 2, center.y - HeightOf(tip.rect) / 2);
}

} // namespace tools::brushes
