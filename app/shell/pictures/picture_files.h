// Picture elements from files and into files. Any thread may call. A path of 260 units or more is refused.
#pragma once

#include "imaging/imaging.h"
#include "outside/zelbase/zelbase.h"
#include "platform/errand.h"

#include <string>
#include <string_view>

// ---- Loading. Null when it fails.

// Upright and in the colours of the screen. `error` gets 0 or an ImagingError. Without `singleImage` the
// layers of the file stay apart.
ObjectRef LoadPictureFromPath(std::u16string_view path, int32_t* error = nullptr, bool singleImage = true);

// As the file holds it: neither turned nor converted, and grey or with a palette where it is.
ObjectRef LoadStoredPicture(std::u16string_view path, int32_t* error, bool singleImage);

// Size and metadata, no pixels.
ObjectRef LoadPictureInfoFromPath(std::u16string_view path);

// Upright, and reduced to fit the box. Its tags still describe the file.
ObjectRef LoadThumbnailFromPath(std::u16string_view path, SIZE box);

// For a picture whose pixels were turned: its orientation tag no longer asks for it.
void MarkUpright(ZelObject picture);

// Converts the pixels from the picture's own colour profile, which it then no longer has.
void ApplyEmbeddedProfile(ZelObject picture);

// In dots per inch; 300 when the file does not say. Both stay as they are when it can't be read.
void GetPictureFileResolution(const std::u16string& path, int32_t* xDpi, int32_t* yDpi,
                              const Patience& patience = {});

// ---- Saving. The file is complete afterwards, or as it was before.

// The functions are used only when start is below end.
struct SaveProgress {
    int32_t start = 0, end = 0;
    ProgressFunction progress = nullptr;
    CancelFunction cancel = nullptr;
    void* user = nullptr;
};

// 0, or an ImagingError. `options` is the format's SaveOptions record of codec.h. JPEG and TIFF files are
// stamped with the program's name, JPEG files also with the time.
int32_t SaveImageToPath(ZelObject picture, std::u16string_view path, int32_t format,
                        const void* options = nullptr, const SaveProgress& progress = {});
bool SavePictureByExtension(ZelObject picture, std::u16string_view path, const void* options = nullptr,
                            const SaveProgress& progress = {});

// The ImageFormatId that a panorama with this ending is saved in, or kNoImageFormat.
constexpr int32_t kNoImageFormat = -1;
int32_t GetFormatIdForPath(std::u16string_view path);

// With its dot. Rows 0 to 6 are the types of the export dialog, 7 to 10 their longer endings.
std::u16string_view GetExportExtension(int32_t row);

// True when the source had any.
bool CopyGpsTags(ZelObject source, ZelObject target);

// A reduced copy of the picture becomes its EXIF thumbnail.
void SetExifThumbnail(ZelObject picture, SIZE largest);
