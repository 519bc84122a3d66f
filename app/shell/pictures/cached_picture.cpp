/*
 * Keeps a picture in a cache file and, until the first Load, perhaps in memory as well. The
 * constructors write the file, and when that fails EmptyUnless tells the user and leaves the
 * object empty. Load hands out the copy in memory once and reads the file from then on. The
 * destructor deletes the file.
 */
#include "app/shell/pictures/cached_picture.h"

#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/pictures/heap_dib.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "platform/kernel/files.h"
#include "platform/shell/special_folders.h"

#include <future>

namespace {

void Complain(const std::u16string& text) {
    ProgressClose();
    ShowMessageActivated(text, kIconError);
}

} // namespace

// The picture is made while the file is written, instead of being read back from it.
CachedPicture::CachedPicture(HeapDib dib) : path_(MakeUniqueCacheFileName(u"Result.BMP")) {
    // The task uses path_ and dib by reference, so get() has to wait for it before the constructor
    // ends.
    std::future<bool> isWritten = std::async([&] { return WriteDibToBmpFile(path_, dib); });
    picture_ = CreatePictureFromDibHandle(dib);
    EmptyUnless(isWritten.get());
}

CachedPicture::CachedPicture(ZelObject picture, const char16_t* name) : path_(MakeUniqueCacheFileName(name)) {
    LongWork work(kStringLoading);
    // Any other picture is left to be read from the file by Load.
    if (IsPlainPicture(picture))
        picture_ = ObjectRef::Keep(picture);
    EmptyUnless(WritePictureToBmpFile(path_, picture, [&](int percent) { work.Report(percent); }));
}

void CachedPicture::EmptyUnless(bool isWritten) {
    if (isWritten)
        return;
    // Worked out before path_ is cleared. Without a path there was no file name, and the message
    // names the general folder.
    const std::u16string folder =
        path_.empty() ? GetSpecialFolder(CSIDL_LOCAL_APPDATA, false) : FolderOfPath(path_);
    path_.clear();
    picture_.Reset();
    Complain(GetSkinString(kStringCacheNotWritten) + u"\n" + folder);
}

CachedPicture& CachedPicture::operator=(CachedPicture&& other) noexcept {
    // The old file goes with other: at once when that is a temporary, as in an assignment of {}.
    std::swap(path_, other.path_);
    std::swap(picture_, other.picture_);
    return *this;
}

CachedPicture::~CachedPicture() {
    if (!path_.empty())
        DeleteFileW(path_.c_str());
}

ObjectRef CachedPicture::Load() {
    ObjectRef picture = std::exchange(picture_, {});
    // An empty one gives null without a message, since the user was told when it became empty.
    if (picture || path_.empty())
        return picture;
    LongWork(kStringLoading).RunAside([&] { picture = LoadPictureFromPath(path_); });
    if (!picture)
        Complain(GetSkinString(kStringNoMemory));
    return picture;
}
