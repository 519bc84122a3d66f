// The panorama as an SWF movie, and a page that shows it. The movie is a copy of a template in which the
// first bitmap, and the shape behind it, are replaced.
#pragma once

#include "app/result/publish/export_progress.h"

// `path` is the page's; the movie lies beside it with the ending ".swf". Tells the user of every failure but
// a cancel. True when both are written.
bool ExportSwf(ZelObject picture, const std::u16string& path);

// Its work, with the templates of that folder.
void WriteSwfFiles(ZelObject picture, const std::u16string& path, const std::u16string& uiFolder,
                   ExportProgress& progress);
