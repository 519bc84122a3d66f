// The page of the gallery with the folder tree.
#pragma once

#include "outside/zelbase/zelbase.h"

// Shows the home folder, and gives the page's controls their handlers.
void SetUpFoldersPage(ZelObject root);
