// Private: the desktop's side of a window. Qt hears here what our records say, and shows the
// pictures.
#pragma once

#include "platform/types.h"

#include <QPoint>
#include <QRect>

#include <optional>

class QEvent;
struct Window;

// Makes the widget behind a window with a display, hidden.
void MakeWidget(Window& window);
void EndWidget(Window& window);
// After the window got another parent or owner.
void MoveWidget(Window& window);

// These bring the widget to what the record says.
void FollowPlace(Window& window); // a child's or a top-level window's rectangle
void FollowVisibility(Window& window, bool activates);
void FollowState(Window& window); // minimised, maximised or neither
void FollowShape(const Window& window);
void FollowOpacity(const Window& window);
void FollowTitle(const Window& window);
void FollowOrder(const Window& window);

// Gives the picture a new size; what lies in both stays.
void ResizePicture(Window& window, const QSize& size);
// Hands what was drawn since the last call to Qt, which shows it when it next handles events.
void ShowDrawnPixels();
// The same for one window, at once.
void ShowDrawnPixelsNow(const Window& window);

// --- attention
void AskForAttention(const Window& topLevel);
// Without taking the keyboard.
void AskForALook(const Window& topLevel);
// On whichever workspace it lies. Desktops refuse the keyboard to who asks with the time of an event that is
// older than the user's last key elsewhere; this makes an event of now, for later requests too.
void AskToBeShown(const Window& topLevel);
void FocusWidget(const Window& window);
// The top-level window that the desktop gives the keys to.
HWND GetDesktopFocus();
// It is a window of the program that has no record, such as a file dialog.
bool DesktopFocusIsForeign();
// The toolkit shows a menu of its own, such as that of an edit box.
bool DesktopShowsMenu();
// Sends all mouse events to the program. False while the window has not appeared yet.
bool HoldMouse(const Window& topLevel);
void LetMouseGo(const Window& topLevel);

// Puts mouse and keyboard events of a widget into the input queue. False for other events.
bool QueueDesktopInput(HWND topLevel, QEvent& event);
