// How controls look: backgrounds, icons and texts in every state, made into image sets.
#pragma once

#include "skin/compiler/pictures.h"
#include "skin/compiler/vocabulary.h"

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
    struct State;

    const Statement& FindLook(const std::string& name, const Place& place) const;
    std::string WriteFaces(std::span<const Face> faces, const Statement* look,
                           const std::vector<const Property*>& own);
    int AddState(const State& state);
    void AddBox(const State& state, std::vector<Layer>& layers);
    void AddContent(const State& state, std::vector<Layer>& layers);
    int AddIcon(const State& state, const std::string& name, int size);

    const Definitions& definitions_;
    VuiFile& file_;
};
