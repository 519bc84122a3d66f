// Private: texts as metafiles hold them. What their letters stand for depends on the font that
// is selected.
#pragma once

#include "platform/drawing/text_drawing.h"
#include "platform/metafiles/metafile_bytes.h"

#include <string>
#include <vector>

struct RecordedText {
    std::u16string letters;
    std::vector<int> distances; // for each unit of the letters, or none at all
    bool fromSymbols = false;   // the font itself, should it be here, has other numbers for these letters
};

// Letters of one byte or two are in the character set of the font, unless the text is `wide`. Those of the
// well-known fonts of symbols become what they show, since these fonts are rarely here. `distances` has
// `steps` for each byte or wide letter, or nothing.
RecordedText ReadText(const RecordBytes& bytes, bool wide, const std::vector<int>& distances, size_t steps,
                      const LOGFONTW& font);
