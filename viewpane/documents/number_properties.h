// Private: messages that only read or write one number of an engine object, answered from a table.
#pragma once

#include "viewpane/picture_edits.h"

#include <optional>

namespace viewpane {

template <class Object>
struct NumberProperty {
    PropertyId<Object, int32_t> id;
    Message get, set; // the second one takes the number in a
};

constexpr Message kOnlyRead = {}, kOnlyWritten = {};

// Nothing when the table does not have the message.
template <class Object, size_t kCount>
std::optional<Word> AnswerNumberProperty(const NumberProperty<Object> (&table)[kCount], Object* object,
                                         const Call& call) {
    for (const NumberProperty<Object>& property : table) {
        if (call.message == property.get)
            return PropertyOf(object, property.id);
        if (call.message == property.set)
            return SetPropertyOf(object, property.id, static_cast<int32_t>(call.a));
    }
    return std::nullopt;
}

} // namespace viewpane
