// How controls look: backgrounds, icons and texts in every state, made into image sets.
#pragma once

#include "skin/compiler/vocabulary.h"
#include "skin/compiler/vui_file.h"

class LookWriter {
public:
    LookWriter(const Definitions& definitions, VuiFile& file) : definitions_(definitions), file_(file) {}

    // Whether a property of an element says how it looks.
    static bool IsAppearance(std::string_view property);

    // The pictures of an element, as properties of its markup.
    std::string Write(const ElementKind& kind, const std::vector<const Property*>& appearance);

    // The number of an image set that shows a look in its normal state: "name [icon]".
    int UseLook(const Property& property);

private:
    const Definitions& definitions_;
    VuiFile& file_;
};
