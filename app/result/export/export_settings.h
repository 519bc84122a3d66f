// What the user chose in the dialog for saving.
#pragma once

#include <cstdint>
#include <string>

// In the order of the dialog's list.
enum ExportType : int32_t {
    kExportJpeg = 0,
    kExportTiff = 1,
    kExportBmp = 2,
    kExportTga = 3,
    kExportQtvrMovie = 4,
    kExportWebPage = 5,
    kExportSwf = 6,
};

// The others publish: nothing reads the panorama back from them.
constexpr bool IsPictureFile(int32_t type) {
    return type <= kExportTga;
}

struct ExportSettings {
    int32_t width = 0, height = 0; // count only with `resize`
    std::u16string folder;
    std::u16string fileName; // with its ending
    int32_t type = kExportJpeg;
    int32_t quality = 100; // of JPEG
    bool resize = false;
    bool sizeLocked = false; // the dialog shows the size but does not let it be changed
};
