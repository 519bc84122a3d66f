// Private: messages that only read or write one number of an engine object, answered from a table.
#pragma once

#include "viewpane/picture_edits.h"

#include <optional>
#include <span>

namespace viewpane {

struct NumberProperty {
    int32_t id;
    Message get, set; // the second one takes the number in a
};

constexpr Message kOnlyRead = {}, kOnlyWritten = {};

// Nothing when the table does not have the message.
inline std::optional<Word> AnswerNumberProperty(std::span<const NumberProperty> table,
                                                ZelEngineObject* object, const Call& call) {
    for (const NumberProperty& property : table) {
        if (call.message == property.get)
            return PropertyOf(object, property.id);
        if (call.message == property.set)
            return SetPropertyOf(object, property.id, static_cast<int32_t>(call.a));
    }
    return std::nullopt;
}

} // namespace viewpane
