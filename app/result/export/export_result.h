// Saving and printing the panorama, for every page that offers it.
#pragma once

#include "app/result/export/export_settings.h"
#include "outside/zelbase/zelbase.h"

#include <optional>

class Panorama;

// Both of the next two, with the frame and the texts of the document. True when the file is written; after a
// picture file the result counts as saved.
bool ExportResult(Panorama& panorama, ZelObject picture);

// Proposes the last choices and remembers the new ones; but a picture file while the panorama isn't saved.
// Nothing when the user cancels.
std::optional<ExportSettings> RunExportDialog(const Panorama& panorama, ZelObject picture);
// With the place of the source pictures and the panorama's resolution. Tells the user of every failure but a
// cancel.
bool WriteExport(const Panorama& panorama, ZelObject picture, const ExportSettings& settings);

// Shows the print page with the picture, and has it return to the page that is live now. False when nothing
// can be printed.
bool PrintResult(ZelObject picture);
