// The parameters of kClassTextTool. A click says where the next text starts. kToolApply (a the control, b
// TextToolParams) then puts a text layer above the current layer, or sets the current layer anew when that is
// text. kOperApply, sent to the tool itself, always makes a new layer, at the place in the parameters, and
// answers whether it did. Neither redraws. Part of tools/tools.h.
#pragma once

#include "codec/text_layer_record.h"

// TextLayerRecord::alignment.
enum TextAlignment : int32_t { kTextLeft = 1, kTextCentred = 2, kTextRight = 4 };

struct FontTableEntry {
    const char16_t* faceName;
    const char16_t* fileName; // without a folder
    uint16_t formatCode;      // not read
};

// The fonts that the host offers; the table ends at the first null. Any other face is set in a sans-serif
// one.
struct TextFonts {
    FontTableEntry table[2000];
    char16_t fallbackFile[260]; // one of the table, for texts that are not Latin
};

enum class TextUndoMode : int32_t { kNewTextOnly = 0, kAlways = 1, kNever = 2 };

struct TextToolParams {
    TextFonts fonts;
    TextLayerRecord record; // for a new text, the tool sets its wrap width: up to the picture's edge
    TextUndoMode undoMode;
    POINT origin; // for kOperApply, in picture coordinates
};
