// Private: windows that the user moves and resizes by their caption and edges.
#pragma once

#include <QPoint>

struct Window;

// `part` is what the button went down on, such as HTCAPTION, and `press` where on the screen: a busy
// program hears of it when the mouse is somewhere else already.
void StartSystemMove(Window& topLevel, int part, const QPoint& press);
// Follows the mouse when the desktop leaves the moving to us, and tells the window when it is over. True when
// the event belongs to the move.
bool ContinueSystemMove(const QPoint& mouse, bool buttonIsDown);
// The desktop moves a window at the moment, and its attention comes and goes.
bool DesktopMovesWindow();
