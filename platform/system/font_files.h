// The files of the installed fonts.
#pragma once

#include "platform/export.h"

#include <string>
#include <string_view>

// The host's path of the font with this bare file name, whatever its case. Without one, that of the font that
// stands in best for the family of that name. Never a file outside the font folders; empty without any fonts.
EXPORTED std::string FindFontFile(std::u16string_view fileName);
