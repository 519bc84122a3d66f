// The name by which code finds a control of a layout. A name that no layout has doesn't compile: otherwise a
// slip of the pen would bind nothing, and say nothing.
#pragma once

#include "control_names.h" // the build makes it of the layouts

#include <algorithm>

class ControlName {
public:
    // Of no control.
    constexpr ControlName() = default;
    consteval ControlName(const char* name) : text_(name) {
        if (!std::ranges::binary_search(kControlNames, std::string_view(name)))
            NoLayoutHasThisName();
    }

    constexpr const char* Text() const { return text_; }
    friend bool operator==(ControlName one, std::string_view other) { return one.text_ == other; }

private:
    static void NoLayoutHasThisName(); // not constexpr: a call ends the compilation

    const char* text_ = "";
};
