// Private: the X11 server itself, for what Qt neither tells nor asks. Without one nothing is found.
#pragma once

#include <string>
#include <string_view>

namespace x11 {

// A property of the root window, in units of bytes.
std::string RootProperty(const char* name);
// What the user's resources say to all programs, as in "Xft.dpi".
const char* Resource(const char* program, const char* name);
// What the desktop tells running programs, and how much larger than their text alone it wants them by that.
std::string Settings();
int ScaleIn(std::string_view settings);

// Qt sends its requests with the time of the last event that it has heard. This makes one for its window.
void LearnTime(unsigned long window);

} // namespace x11
