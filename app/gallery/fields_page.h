// The page of the gallery with fields, the desktop's dialogs, the clipboard and dragging.
#pragma once

#include "skin/engine/engine.h"

#include <string>

// Once the root has its window.
void FillFieldsPage(ZelObject root);
// Hears what every control of the gallery tells.
void HandleFieldsPage(ZelObject element, const std::string& name, uint32_t code);
