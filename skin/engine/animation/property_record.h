// Private: one animated property with its value, and how values are passed and mixed.
#pragma once

#include "skin/engine/engine.h"

#include <array>

constexpr uint32_t kWindowTarget = 501; // the group of properties that belong to windows

class PropertyRecord {
public:
    PropertyRecord() { fields.value = bytes_.data(); }
    // Takes the value over too.
    explicit PropertyRecord(const AnimatedProperty& property);
    PropertyRecord(const PropertyRecord& other) : PropertyRecord(other.fields) {}
    PropertyRecord& operator=(const PropertyRecord& other);

    // Whether both are about the same property of the same element or window.
    bool IsSameAs(const PropertyRecord& other) const;
    bool IsForWindow() const { return fields.group == kWindowTarget; }
    HWND Window() const;

    // The value itself for numbers, its address for everything else.
    Word Passed() const;

    AnimatedProperty fields = {};

    static constexpr size_t kLargestValue = sizeof(RECT);

private:
    alignas(8) std::array<uint8_t, kLargestValue> bytes_ = {};
};

// The value on the way from one to another.
PropertyRecord Mix(const PropertyRecord& from, const PropertyRecord& to, double share);
