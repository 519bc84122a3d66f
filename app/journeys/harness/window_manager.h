// For tests: keeping in step with the window manager, which is a process of its own.
#pragma once

// Returns once it has done all that reached it before: shown, moved and hidden windows, passed clicks on.
void WaitForWindowManager();
