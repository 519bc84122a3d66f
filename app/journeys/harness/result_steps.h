// For tests: what journeys do and look at on the result page.
#pragma once

#include "app/journeys/harness/user.h"
#include "platform/kernel/test_full_disk.h"

// With Ctrl+O, until the page shows it.
void OpenPicture(const std::string& path, PageSlot page = kPageResult);

// What an image control shows: the size, the pixels (blue, green, red; rows from the top), and the part in
// view.
SIZE ShownSize(const char* control = "imgc_imagcontrol");
std::string ShownPixels(const char* control = "imgc_imagcontrol");
RECT PartInView();

// On the screen: the frame that lies over an image control. Empty when there is none.
RECT FrameOver(const char* control = "imgc_imagcontrol");

// Its thumb, by so many pixels.
void DragSlider(const char* slider, int distance);

// With Ctrl+S, until the dialog is there.
void OpenSaveDialog();
// What that dialog says of the size; it is left with Esc.
SIZE SizeToSave();
// Opens a combo box and goes to a line of its list, counted from 0.
void ChooseLine(const char* combo, int line);
