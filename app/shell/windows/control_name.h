// The name by which code finds a control of a layout. A name that no layout has doesn't compile, and neither
// does one of a control of another class: otherwise a slip of the pen would bind nothing, and say nothing.
#pragma once

#include "control_names.h" // the build makes it of the layouts

#include <algorithm>

class ControlName {
public:
    // Of no control.
    constexpr ControlName() = default;
    consteval ControlName(const char* name) : text_(name) {
        if (!std::ranges::binary_search(kLayoutControls, std::string_view(name), {}, &LayoutControl::name))
            NoLayoutHasThisName();
    }

    constexpr const char* Text() const { return text_; }
    friend bool operator==(ControlName one, std::string_view other) { return one.text_ == other; }

private:
    static void NoLayoutHasThisName(); // not constexpr: a call ends the compilation

    const char* text_ = "";
};

// The same for a control that gets messages of its class (kClassCheckBox, ...).
template <uint32_t kind>
class ControlNameOf : public ControlName {
public:
    consteval ControlNameOf(const char* name) : ControlName(name) {
        const auto isThis = [&](const LayoutControl& one) {
            return one.kind == kind && one.name == std::string_view(name);
        };
        if (!std::ranges::any_of(kLayoutControls, isThis))
            TheLayoutsSayAnotherClass();
    }

private:
    static void TheLayoutsSayAnotherClass();
};
