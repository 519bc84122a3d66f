// Where temporary files go that can be as large as a panorama.
#pragma once

#include "platform/export.h"

#include <string>

// That folder; or "/var/tmp", when the folder is missing, takes no files or lies in memory, as "/tmp" does on
// many systems.
EXPORTED std::string FolderOnDisk(const std::string& folder);
