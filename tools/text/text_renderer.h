// Private: sets a text as a layer of its colour, whose mask holds the letters.
#pragma once

#include "tools/base/layers.h"
#include "tools/text/text.h"

namespace tools {

// The text starts at the picture's corner; a shadow may reach out beyond that. The layer carries the record.
// Null without a text block or a font, or when it would be larger than a layer can be.
LooseLayer RenderTextLayer(const TextFonts& fonts, const TextLayerRecord& record, int32_t depth);

// How far the shadow lies beyond the text's corner: 0 or less.
POINT ReachBeforeText(const TextLayerRecord& record);

} // namespace tools
