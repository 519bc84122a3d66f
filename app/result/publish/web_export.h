// The panorama as a web page that turns it, with the picture in a folder "<name>_files" beside the page.
#pragma once

#include "app/result/publish/export_progress.h"

// Where the picture of that page lies.
std::u16string WebPicturePath(const std::u16string& pagePath);

// Tells the user of every failure but a cancel. True when the page is written.
bool ExportWebPage(ZelObject picture, const std::u16string& path);

// Its work. The page's template lies in the first folder, what is copied beside the picture in the second.
void WriteWebSite(ZelObject picture, const std::u16string& path, const std::u16string& languageFolder,
                  const std::u16string& uiFolder, ExportProgress& progress);
