// The panorama as a web page that turns it, with the picture in a folder "<name>_files" beside the page.
#pragma once

#include "app/result/publish/export_progress.h"

// Where the picture of that page lies.
std::u16string WebPicturePath(const std::u16string& pagePath);

// `fullTurn`: how many columns of the picture make one, or 0 when nobody knows. The page goes all round only
// when its ends continue each other. Tells the user of every failure but a cancel. True when the page is
// written.
bool ExportWebPage(ZelObject picture, const std::u16string& path, int32_t fullTurn);

// Its work. The page's template lies in the first folder, what is copied beside the picture in the second.
void WriteWebSite(ZelObject picture, const std::u16string& path, int32_t fullTurn,
                  const std::u16string& languageFolder, const std::u16string& uiFolder,
                  ExportProgress& progress);
