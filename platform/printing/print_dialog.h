// Private: the dialog of a printer's settings.
#pragma once

#include "platform/printing/print_settings.h"
#include "platform/printing/spooler.h"

// False, with the settings as they were, when it is cancelled.
bool AskForSettings(HWND owner, const SharedPrinter& printer, PrintSettings& settings);
