// For tests: mouse, keyboard and screen. On an X server the events come through the server; without one they
// enter Qt where the server's would. The program handles them at its next turn.
#pragma once

#include "platform/types.h"

#include <string>

enum class Button { kLeft, kRight };

void MovePointer(POINT screen);
void SetButton(Button button, bool down);
// Both clicks at once, however slow the machine is.
void ClickTwice();
// Away from the user is positive.
void TurnWheel(int notches);

// As Qt writes keys: "Ctrl+S", "Return", "Esc", "Del", "F1", "Ctrl++"; or "Ctrl", "Shift", "Alt" alone.
void SetKey(const std::string& keys, bool down);
void PressKey(const std::string& keys);
void TypeText(const std::string& text);

bool HasXServer();
// Waits until server and window manager have done what was asked of them so far, and their events have
// arrived.
void CatchUp();
// Whether the desktop has followed the program: the window is on the screen, or has the keyboard.
bool IsOnScreen(HWND window);
bool HasKeyboard(HWND window);
bool IsTipShown();

// 0xRRGGBB.
uint32_t ScreenColorAt(POINT screen);
void SaveScreen(const std::string& path);
