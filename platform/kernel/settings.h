// Settings files: [section] lines, and lines of key=value below them. Names are found without regard to case.
// Files are UTF-16 with a byte order mark, or UTF-8.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Blanks and one pair of quotes around the value are removed. Without a key it answers all keys of the
// section, without a section all sections; each ends in a zero, the list in a second one. Answers the length
// without the last zero; what does not fit is cut.
EXPORTED_C DWORD GetPrivateProfileStringW(const WCHAR* section, const WCHAR* key, const WCHAR* standard,
                                          WCHAR* value, DWORD size, const WCHAR* path);
// Decimal, or hexadecimal after "0x"; reading stops at the first other character.
EXPORTED_C UINT GetPrivateProfileIntW(const WCHAR* section, const WCHAR* key, int standard,
                                      const WCHAR* path);
// Writes the file anew as UTF-16 and renames it into place; other writers wait meanwhile. Without a value the
// key is removed, without a key the section. Names and values with a line break are refused.
EXPORTED_C BOOL WritePrivateProfileStringW(const WCHAR* section, const WCHAR* key, const WCHAR* value,
                                           const WCHAR* path);
