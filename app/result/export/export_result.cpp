/*
 * Brings a finished picture from its page to a file or to the print page. ExportResult asks for
 * the settings, holds the document's layers on the picture and calls WriteExport, which shows the
 * progress in the status bar and leaves the work to WriteCopy. That makes a copy, gives it the
 * place of the source pictures and hands it to the writer for the chosen type. WriteExport adds no
 * layers itself: a caller that wants frame and texts must hold them on the picture until it
 * returns.
 */
#include "app/result/export/export_result.h"

#include "app/result/export/export_dialog.h"
#include "app/result/publish/qtvr_export.h"
#include "app/result/publish/swf_export.h"
#include "app/result/publish/web_export.h"
#include "app/shell/base/cursors.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/settings.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/frame/neighbour_pages.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/application.h"
#include "app/view/overlays/output_pictures.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <algorithm>

namespace {

// The fixed result lets a caller report and fail in one statement.
bool ReportFailure(int stringId) {
    ShowMessageById(stringId, kIconError);
    return false;
}

// The first source picture that knows where it was taken gives its place.
void CopyPlace(const Panorama& panorama, ZelObject target) {
    // The panorama's own source is tried first. The list may name it again, so it is filtered out
    // there and not read twice. For an opened picture the list is not asked.
    std::vector<std::u16string> paths;
    if (!panorama.SourcePath().empty())
        paths.push_back(panorama.SourcePath());
    if (!panorama.IsOpenedPicture())
        std::ranges::remove_copy(panorama.GetPictureList(), std::back_inserter(paths), panorama.SourcePath());
    // Captures nothing; the paths come as an argument. Without a target, CopyGpsTags serves as the
    // test whether a source has a place at all.
    const auto find = [](const std::vector<std::u16string>& paths) {
        for (const std::u16string& path : paths)
            if (ObjectRef source = LoadPictureInfoFromPath(path); CopyGpsTags(source, nullptr))
                return source;
        return ObjectRef();
    };
    // `paths.front()` needs at least one path. An errand without a result becomes an empty
    // reference, and since nothing is returned, a missing place does not stop the saving.
    if (!paths.empty())
        CopyGpsTags(
            RunErrand(paths.front(), LongWork(kStringSaving).ForErrand(), find, paths).value_or(ObjectRef()),
            target);
}

void SetResolution(ZelObject picture, SIZE dotsPerInch) {
    constexpr int32_t kTagResolutionUnit = 11017;
    uint16_t inches = 2;
    // The record holds the address of `inches`, not its value, so the variable must outlive the
    // Send that gets it.
    const PicturePropertyRecord unit = {kTagResolutionUnit, &inches, sizeof inches};
    Send(picture, kPictureSetResolutionX, dotsPerInch.cx);
    Send(picture, kPictureSetResolutionY, dotsPerInch.cy);
    Send(picture, kPictureSetMetadata, 0, &unit);
}

bool WriteImageFile(const Panorama& panorama, ZelObject picture, const std::u16string& path,
                    const ExportSettings& settings) {
    SetResolution(picture, panorama.OutputResolution());
    // The format follows the ending of the path, but these options follow the type, so the two
    // must agree. For a TIFF the writer gets null here.
    const JpegSaveOptions jpeg = {0, settings.quality};
    return RunExport([&](ExportProgress& progress) {
        if (!progress.Save(picture, path, GetFormatIdForPath(path), {0, 100},
                           settings.type == kExportJpeg ? &jpeg : nullptr))
            FailExport(kStringSaveFailed);
    });
}

// `picture` has one layer, which may reach beyond it. Each writer tells the user itself when it fails.
bool WriteFile(const Panorama& panorama, ZelObject picture, const std::u16string& path,
               const ExportSettings& settings) {
    // The default case takes the picture types, 0 to 3. Of the others, only the web page is told
    // whether the panorama goes all the way round.
    switch (settings.type) {
    case kExportQtvrMovie:
        return ExportQtvrMovie(picture, path);
    case kExportWebPage:
        return ExportWebPage(picture, path, panorama.fullTurn);
    case kExportSwf:
        return ExportSwf(picture, path);
    default:
        return WriteImageFile(panorama, picture, path, settings);
    }
}

bool WriteCopy(const Panorama& panorama, ZelObject picture, const ExportSettings& settings) {
    const WaitCursor cursor;
    const SIZE size = PictureSize(picture);
    // Measured before any reduction, so a smaller size in the settings does not get a picture past
    // this check.
    if (IsTooLargeForLayer(size))
        return ReportFailure(kStringPanoramaTooLarge);
    const ObjectRef copy = settings.resize
                               ? MakeReducedFlatCopy(picture, settings.width, settings.height, true)
                               : SharePicture(picture, RectAt({}, size));
    if (!copy)
        return ReportFailure(kStringSaveFailed);
    CopyPlace(panorama, copy);
    return WriteFile(panorama, copy, JoinPath(settings.folder, settings.fileName), settings);
}

} // namespace

bool ExportResult(Panorama& panorama, ZelObject picture) {
    const std::optional<ExportSettings> settings =
        picture ? RunExportDialog(panorama, picture) : std::nullopt;
    if (!settings)
        return false;
    // Must live until WriteExport has returned; it is what puts frame and texts into the file.
    const DocumentLayers layers(picture, panorama.ResultDoc());
    if (!WriteExport(panorama, picture, *settings))
        return false;
    // After a movie or a page the panorama stays modified, so the next dialog proposes JPEG again.
    if (IsPictureFile(settings->type))
        panorama.SetModified(false);
    return true;
}

std::optional<ExportSettings> RunExportDialog(const Panorama& panorama, ZelObject picture) {
    ExportSettings settings;
    settings.folder = LoadDefaultExportPath(LongWork(kStringLoading).ForErrand(kShortPatience));
    settings.type = LoadLastExportType();
    // With a remembered type of 5 and unsaved changes, the dialog starts with 0. This sets the
    // proposal, not a limit.
    if (!IsPictureFile(settings.type) && panorama.IsModified())
        settings.type = kExportJpeg;
    settings.quality = LoadLastExportQuality();
    settings.sizeLocked = true;
    // The dialog writes into `settings` even when cancelled, so nothing is remembered before its
    // answer is known. After that the choices are kept even if the writing fails.
    if (CExportDialog(PictureSize(picture), settings).Run(MainFrameWindow()) != kDialogOk)
        return {};
    SaveDefaultExportPath(settings.folder);
    SaveLastExportType(settings.type);
    SaveLastExportQuality(settings.quality);
    return settings;
}

bool WriteExport(const Panorama& panorama, ZelObject picture, const ExportSettings& settings) {
    MainView().SetStatusText(GetSkinString(kStringSaving), true);
    const bool isWritten = WriteCopy(panorama, picture, settings);
    MainView().SetStatusText(isWritten ? WFormat(GetSkinString(kStringSaved), {settings.fileName})
                                       : GetSkinString(kStringReady));
    return isWritten;
}

bool PrintResult(ZelObject picture) {
    CMainView& main = MainView();
    const WaitCursor cursor;
    // Read before the print page is visited, as it names the page to come back to.
    const PageSlot from = main.CurrentPage();
    const SIZE size = PictureSize(picture);
    auto* page = dynamic_cast<PrintPageInterface*>(main.CreatePage(kPagePrint));
    // True asks for an upright sheet: 3000 by 1000 gives false. A page that can't be prepared is
    // deleted again.
    if (!page || !page->Prepare(size.cy > size.cx)) {
        main.DeletePage(kPagePrint);
        return false;
    }
    main.Visit<PrintPageInterface>(kPagePrint, picture, from);
    return true;
}
