// Private: how a new shape becomes the selection.
#pragma once

#include "tools/base/picture_edit.h"
#include "tools/select/selection_tools.h"

namespace tools {

// Combines the shape, which may be null, with the selection and records the edit as one step. Without a shape
// and a selection, or when it fails, the answer is false and the edit is left to take itself back.
bool ChangeSelection(const Site& site, PictureEdit& edit, LooseLayer shape, SelectCombineMode mode,
                     uint32_t creatorClass);

inline bool ChangeSelection(const Site& site, LooseLayer shape, SelectCombineMode mode,
                            uint32_t creatorClass) {
    PictureEdit edit(site);
    return ChangeSelection(site, edit, std::move(shape), mode, creatorClass);
}

} // namespace tools
