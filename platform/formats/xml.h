// XML files as a tree of elements. Nothing outside the file is ever loaded.
#pragma once

#include "platform/export.h"

#include <optional>
#include <string>
#include <vector>

struct EXPORTED XmlElement {
    std::u16string name;
    std::vector<std::pair<std::u16string, std::u16string>> attributes;
    std::vector<XmlElement> children; // elements only
    std::u16string text;              // all text below it, trimmed

    // Empty when there is none of that name.
    std::u16string_view Attribute(std::u16string_view attributeName) const;
    // Whether there is an element or a text in it.
    bool HasContent() const { return !children.empty() || !text.empty(); }
};

// The document, as an element without a name whose child is the root. None when the file can't be read, is
// not well-formed, or is larger or nested deeper than any file of settings.
EXPORTED std::optional<XmlElement> LoadXmlFile(std::u16string_view path);

struct FoundXmlElement {
    const XmlElement *element, *parent;
};

// At any depth, in the order of the document.
EXPORTED std::vector<FoundXmlElement> FindXmlElements(const XmlElement& top, std::u16string_view name);
