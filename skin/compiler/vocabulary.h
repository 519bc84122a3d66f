// What the words of the layout sources mean to the program: the properties that its elements read, and the
// pictures that each kind of control shows in its states.
#pragma once

#include "skin/compiler/source.h"

#include <span>
#include <string_view>

enum class ValueType {
    kInteger,   // a number, yes or no, or one of the property's own words
    kPair,      // two numbers; the second one may be missing
    kRectangle, // left top right bottom, or sides and top and bottom, or one number for all four
    kText,      // the name of a text, or a text in quotation marks
    kName,      // a word that is kept in the element itself
    kLook,      // the name of a look
    kColor,     // the name of a colour, or #RRGGBB
    kReal,
};

struct PropertyKind {
    std::string_view name;
    std::string_view tag;
    ValueType type;
    std::string_view words = {}; // "none=0 some=1"
};

// Finds it by its name or by its tag; null when there is none.
const PropertyKind* FindProperty(std::string_view name);

// Whether a property holds others: what triggers an animation, its easing and its keyframes.
bool HoldsProperties(std::string_view tag);

// A picture of a control: the property that holds it, and when it shows, from the general to the particular.
struct Face {
    std::string_view tag;
    std::string_view state; // "normal", or "checked hover"
};

struct ElementKind {
    std::string_view tag;
    std::span<const Face> faces;
    std::string_view textTag = {}; // the property that holds the text, when it is not part of the faces
};

// What a menu keeps for its entries.
std::span<const Face> MenuFaces();

// Null when the program has no such class.
const ElementKind* FindElementKind(std::string_view tag);
