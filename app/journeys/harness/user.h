// For tests: what a person sees and does, for the script of a journey. A control is known by its name; of
// several, the visible one in the newest window counts. Whatever acts on a control waits until it can be
// used. When waiting fails, so does the journey, and its process ends.
#pragma once

#include "app/journeys/harness/devices.h"
#include "app/shell/base/strings.h"
#include "app/shell/frame/pages.h"
#include "app/shell/windows/control.h"

#include <functional>
#include <vector>

// ---- Waiting

void WaitFor(const std::string& what, const std::function<bool()>& condition);
// Until the program has handled what was done to it.
void Settle();
// Until the page shows and no dialog or progress lies over it.
void WaitForPage(PageSlot slot);
void WaitForText(const char* name, const std::string& text);
// After it, only files can be looked at.
void WaitForEnd();
// Ends the process on the spot, as a crash would.
[[noreturn]] void KillProgram();

// ---- Looking

// Null when none is visible.
ZelObject FindShown(const char* name);
// In the order of the layout; below an element, or in all windows.
std::vector<ZelObject> FindAllShown(const char* name, ZelObject below = nullptr);
// Waits for it.
ZelObject Control(const char* name);
template <uint32_t kind>
ControlOf<kind> Control(const char* name) {
    return ControlOf<kind>(Control(name));
}
bool IsShown(const char* name);
bool IsEnabled(const char* name);
// Check boxes and radio buttons.
bool IsChecked(const char* name);
std::string TextOf(const char* name);
std::string TextOf(ZelObject element);
std::string StatusText();
// On the screen.
RECT PlaceOf(ZelObject element);
POINT MiddleOf(const RECT& place);
// Into the folder JOURNEY_SHOTS, if there is one.
void Screenshot(const std::string& name);

// ---- The mouse

void PointAt(POINT screen);
void Click(POINT screen, Button button = Button::kLeft);
void Click(ZelObject element);
void Click(const char* name);
void DoubleClick(POINT screen);
// `keys` are pressed before the button is let go.
void Drag(POINT from, POINT to, const std::string& keys = {});
void Wheel(POINT screen, int notches);
void ChooseMenu(const char* title, const char* entry);

// ---- The keyboard; devices.h has the names of the keys

void Press(const std::string& keys);
void Type(const std::string& text);

// ---- Windows of the shell

void DismissSplash();
// Waits for a message, compares it with that string, and clicks the button. In a string with "%s" or "%d"
// only what stands around that counts.
void AnswerMessage(StringId text, const char* button = "butn_ok");
// The same without the click.
void WaitForMessage(StringId text);
// The next dialog of the desktop that asks for files or a folder gets these.
void WillChooseFiles(const std::vector<std::string>& paths);
