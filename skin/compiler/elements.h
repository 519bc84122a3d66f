// The tree of elements that a layout describes, with its pieces put in, and its markup.
#pragma once

#include "skin/compiler/looks.h"
#include "skin/compiler/vocabulary.h"
#include "skin/compiler/vui_file.h"

struct ElementSource {
    Place place;
    std::string tag;
    std::string name;
    std::vector<Property> properties;
    std::vector<ElementSource> children;
    bool isRecord = false; // a property that holds others, not an element

    const Property* Find(std::string_view property) const;
};

// Puts the pieces in where they are named.
ElementSource ExpandElement(const Definitions& definitions, const Statement& statement);

std::string WriteElement(const Definitions& definitions, const ElementSource& element, VuiFile& file);

// The elements of a layout that the program finds: their names, each with its kind.
std::set<std::pair<std::string, std::string>> NamedElementsOf(const Definitions& definitions);

// The whole binary file of a layout.
std::string CompileLayout(const Definitions& definitions);
