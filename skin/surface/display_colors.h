// Private: whether the pixels of the skin, which are sRGB, are converted for the monitor.
#pragma once

// Decided once, when it is first asked: yes when the monitor is an sRGB one, or keeps colours well enough on
// the way there and back.
bool ConvertsForMonitor();
