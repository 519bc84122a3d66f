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

// Asks the desktop for the window as a taskbar does, so that it comes from any workspace. Qt hears of the
// present time by that, and sends its later requests with it.
void AskToBeShown(unsigned long window);

} // namespace x11
