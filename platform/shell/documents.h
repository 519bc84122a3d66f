// Opening a document in the program that the user has for it.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <functional>
#include <string>

// Answers up to this number are errors.
constexpr intptr_t kLastShellError = 32;

// Only the verb "open" is known, and `file` is the absolute path of something that exists. It is handed on as
// one argument, never through a command line. The other parameters have no effect.
EXPORTED_C intptr_t ShellExecuteW(HWND owner, const WCHAR* verb, const WCHAR* file, const WCHAR* parameters,
                                  const WCHAR* folder, int show);

// The same, and calls back when nothing has opened the file, which may show only later. The call comes while
// messages are fetched, so it must handle none itself.
EXPORTED void OpenDocument(const std::u16string& path, std::function<void()> onFailed);
