// The picture of the result page and its two files in the cache: "Result" is the picture as it came, "Temp"
// the edited one while the seams are corrected.
#include "app/result/page/result_page.h"

#include "app/shell/base/folders.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/heap_dib.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/view/overlays/output_pictures.h"
#include "platform/kernel/files.h"

#include <future>

namespace {

constexpr char16_t kResultName[] = u"Result.BMP";
constexpr char16_t kTempName[] = u"Temp.BMP";

// The path is emptied before the file is deleted, so an empty path means that there is no file,
// and a second call does nothing. A delete that fails goes unnoticed.
void DeleteCacheFile(std::u16string& path) {
    if (!path.empty())
        DeleteFileW(std::exchange(path, {}).c_str());
}

// Closes the progress dialog before the message comes up. Returns false, so that callers can pass
// the failure straight on.
bool ReportUnwrittenCache() {
    ProgressClose();
    ShowMessageById(kStringCacheNotWritten, kIconError);
    return false;
}

// Into a new file, which then takes the place of the one at `path`.
bool WriteCacheFile(ZelObject picture, const char16_t* name, std::u16string& path) {
    // `path` changes only when the new file is complete. If writing fails, the old file and its
    // path stay.
    std::u16string target = MakeUniqueCacheFileName(name);
    LongWork work(kStringLoading);
    if (!WritePictureToBmpFile(target, picture, [&](int percent) { work.Report(percent); }))
        return ReportUnwrittenCache();
    if (!path.empty())
        work.RunAside([&] { DeleteCacheFile(path); });
    path = std::move(target);
    return true;
}

ObjectRef LoadAside(const std::u16string& path) {
    ObjectRef picture;
    // The lambda writes into a local, so this counts on RunAside to return only when the work is
    // done.
    LongWork(kStringLoading).RunAside([&] { picture = LoadPictureFromPath(path); });
    return picture;
}

} // namespace

// ---- Writing

// The picture is made while the file is written, instead of being read back from it.
bool CResultPage::SetResultDib(HeapDib dib) {
    std::u16string path = MakeUniqueCacheFileName(kResultName);
    // The thread uses `path` and `dib` by reference, so neither may change before isWritten.get()
    // has waited for it.
    std::future<bool> isWritten =
        std::async(std::launch::async, [&] { return WriteDibToBmpFile(path, dib); });
    ObjectRef picture = CreatePictureFromDibHandle(dib);
    if (!isWritten.get())
        return ReportUnwrittenCache();
    // Not before the new file is written, so that a failure leaves the former result in place.
    DeleteCacheFile(resultPath_);
    resultPath_ = std::move(path);
    written_ = std::move(picture);
    return true;
}

bool CResultPage::SaveResultFile(ZelObject picture) {
    if (!WriteCacheFile(picture, kResultName, resultPath_))
        return false;
    // Without a picture kept here, LoadResult(true) reads the file instead.
    written_ = IsPlainPicture(picture) ? ObjectRef::Keep(picture) : ObjectRef();
    return true;
}

// A picture that was not edited needs no second file.
bool CResultPage::PutPictureAside() {
    // Also without edits: LoadResult(false) prefers this file whenever there is one, and an old
    // one would bring back an outdated picture.
    DeleteCacheFile(tempPath_);
    return !isEdited_ || WriteCacheFile(picture_, kTempName, tempPath_);
}

// ---- Reading

ObjectRef CResultPage::LoadCacheFile(const std::u16string& path) {
    ObjectRef picture = LoadAside(path);
    if (!picture) {
        ProgressClose();
        ShowMessageById(kStringNoMemory, kIconError);
    }
    return picture;
}

// With true the result as it came, from written_ if that is there, else from its file. With false
// the picture from before the visit: the Temp file, or the Result file if there were no edits to
// put aside. written_ is given up either way.
bool CResultPage::LoadResult(bool asItCame) {
    LongWork work(kStringLoading);
    ObjectRef picture = std::exchange(written_, {});
    if (!picture || !asItCame)
        picture = LoadCacheFile(asItCame || tempPath_.empty() ? resultPath_ : tempPath_);
    // Up to here the shown picture and its edit state are untouched, so a failed load leaves them
    // as they were.
    if (!picture)
        return false;
    ShowPicture(std::move(picture));
    if (asItCame) {
        isEdited_ = false;
        turns_.clear();
    }
    if (cropWasOn_)
        CropModeOn();
    // Only now, as the load above may have read from it.
    DeleteCacheFile(tempPath_);
    UpdateControls();
    return true;
}

void CResultPage::ShowPicture(ObjectRef picture) {
    if (picture && picture != view_.Picture())
        LongWork(kStringLoading).PrepareToShow(picture);
    // The view changes over while picture_ still holds the old picture, so that one is alive until
    // the view has let go of it.
    view_.SetPicture(picture);
    picture_ = std::move(picture);
}

ObjectRef CResultPage::GetOutputPicture() {
    // Without a crop frame the empty rectangle goes in, and OrWhole makes the whole picture of it.
    ObjectRef output = SharePicture(picture_, OrWhole(marquee_.IsAttached() ? marquee_.GetRect() : RECT{}));
    if (!output)
        ShowMessageById(kStringNoMemory, kIconError);
    return output;
}

void CResultPage::ReleaseAll() {
    // The frame goes before the picture that it lies on.
    marquee_.Detach();
    ShowPicture({});
    written_.Reset();
    DeleteCacheFile(resultPath_);
    DeleteCacheFile(tempPath_);
    SetCropRect({});
    isEdited_ = false;
    turns_.clear();
}
