// Sends a poster to the printer, sheet by sheet and each sheet in small cells, so that the largest picture
// needs no more memory than a small one.
#pragma once

#include "app/result/printing/poster_layout.h"
#include "app/view/overlays/result_document.h"
#include "outside/zelbase/zelbase.h"

#include <functional>

class CPrintDesk;

// Only a printed job reaches the printer.
enum class PrintOutcome { kPrinted, kCancelled, kFailed };

// With the frame and the texts of the document. `isCancelled` hears how far the job is, in per cent.
PrintOutcome PrintPoster(CPrintDesk& desk, const Poster& poster, ZelObject picture,
                         const CResultDoc& document, const std::function<bool(int percent)>& isCancelled);
