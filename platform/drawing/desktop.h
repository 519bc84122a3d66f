// Private: the connection to the desktop, which windows, screens, fonts and the clipboard
// need.
#pragma once

// Makes the connection at the first call; cheap afterwards. The first call has to come from the main thread,
// where all windows with a display then live; from another thread it answers false until that has happened.
bool StartDesktop();

// Whether the calling thread is the one where windows with a display live.
bool OnDesktopThread();

// Nothing is seen: the program runs without a display, or in a test.
bool IsOffscreen();
