// For tests: what journeys do and look at on the frame page.
#pragma once

#include "app/journeys/harness/result_steps.h"
#include "app/view/overlays/result_document.h"

// From the result page.
void OpenFramePage();
// Clicks the swatch and then one of the colours.
void ChooseFrameColor(int index);
// Until the dialog has the keyboard.
void WaitForTextDialog();
void AddText(const std::string& text);
// Switches it on and types the name.
void AddCaption(const std::string& name);

const TextItem& TextAt(int index);
// On the screen: where a pixel of the picture shows, and the middle of a text.
POINT ScreenPointOf(POINT pixel);
POINT MiddleOfText(int index);
// In pixels of the picture.
RECT BoxOfText(int index);
