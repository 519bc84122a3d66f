// Private: whether the pixels of the skin, which are sRGB, are converted for the monitor.
#pragma once

#include <string>

// Decided once, when it is first asked: yes when the monitor is an sRGB one, or keeps colours well enough on
// the way there and back.
bool ConvertsForMonitor();

// The same for two profile files. Without one of them nothing is converted.
bool ConvertsBetween(const std::string& standardPath, const std::string& monitorPath);
