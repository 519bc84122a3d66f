#include "app/shell/frame/opening_pictures.h"

#include "app/shell/base/paths.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/open_picture_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "codec/rewriting.h"

void OpenPictureAsResult(Panorama& panorama) {
    constexpr int32_t kLeastWidth = 200;
    const std::u16string path = ShowOpenPictureDialog();
    if (path.empty())
        return;
    LongWork work(kStringLoading);
    const auto load = [](const std::u16string& path) { // a grey rest would be taken for the picture
        return zelIsCutOff(path.c_str()) ? ObjectRef() : LoadPictureFromPath(path);
    };
    const bool isOpenable = IsOpenablePictureExtension(FindExtension(path));
    const auto loaded = isOpenable ? RunErrand(path, work.ForErrand(), load, path) : ObjectRef();
    const ObjectRef picture = loaded.value_or(ObjectRef());
    const SIZE size = PictureSize(picture);
    if (size.cx < kLeastWidth) {
        ProgressClose();
        ShowMessageById(!loaded   ? kStringDiskIsSilent
                        : picture ? kStringPictureTooSmall
                                  : kStringCannotOpen,
                        kIconWarning);
        return;
    }
    SIZE resolution = panorama.OutputResolution();
    GetPictureFileResolution(path, &resolution.cx, &resolution.cy, work.ForErrand(kShortPatience));
    const bool isTaken = panorama.TakeOpened(CachedPicture(picture), path, resolution);
    ProgressClose();
    if (isTaken) {
        MainView().ShowPage(MainView().ResultPage());
        MainView().SetStatusText(GetSkinString(kStringReady)); // also where that page showed another one
    }
}

bool CheckPicturesExist(const std::vector<std::u16string>& paths) {
    const auto missing = MissingFiles(paths, LongWork(kStringLoading).ForErrand());
    if (missing && missing->empty())
        return true;
    ProgressClose();
    missing ? ShowMessageAboutFiles(*missing, kStringPictureMissing, kIconError)
            : ShowMessageById(kStringDiskIsSilent, kIconError);
    return false;
}

void WarnIfFileIsGone(const std::u16string& path) {
    if (const auto exists = PathsExist({path}, LongWork(kStringLoading).ForErrand()); exists != true)
        ShowMessageById(exists ? kStringFileGone : kStringDiskIsSilent, kIconWarning);
}
