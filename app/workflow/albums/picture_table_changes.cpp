// Changing the arrangement, and keeping the engine's in step with it.
#include "app/workflow/albums/picture_table.h"

#include "app/shell/base/paths.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/open_picture_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/windows/application.h"
#include "app/workflow/bridge/grid_order.h"

#include <set>

namespace {

// The first picture from that place on, or else the nearest before it.
int32_t NearestPicture(const PathList& places, int32_t place) {
    const auto count = static_cast<int32_t>(places.size());
    for (int32_t i = place; i < count; ++i)
        if (!places[i].empty())
            return i;
    for (int32_t i = std::min(place, count); i-- > 0;)
        if (!places[i].empty())
            return i;
    return kNoCell;
}

PathList WithoutFreePlaces(PathList places) {
    std::erase(places, u"");
    return places;
}

ImageSize SizeOfPicture(const PictureEntry& entry) {
    return {entry.info.width, entry.info.height};
}

} // namespace

PathList CPictureTable::Paths() const {
    return WithoutFreePlaces(places_);
}

PathList CPictureTable::EngineOrder() const {
    PathList places = places_;
    TurnRowsOver(places, PlacesInLine());
    return WithoutFreePlaces(std::move(places));
}

void CPictureTable::Rearrange(PathList places, int32_t current) {
    places_ = std::move(places);
    current_ = current;
    panorama_.StitchSession().AdjustOrder(EngineOrder());
    ShowPlaces();
    UpdateCountText();
}

bool CPictureTable::CheckFilesExist() const {
    if (std::ranges::all_of(Paths(), [](const std::u16string& path) { return PathExistsDeep(path); }))
        return true;
    ProgressClose();
    ShowMessageById(kStringPictureMissing, kIconError);
    return false;
}

void CPictureTable::WarnIfCurrentIsGone() const {
    if (current_ != kNoCell && !places_[current_].empty() && !PathExistsDeep(places_[current_]))
        ShowMessageById(kStringFileGone, kIconWarning);
}

// The files may have changed since they were last read.
bool CPictureTable::Reload() {
    if (!CheckFilesExist())
        return false;
    const Pause pause(*this);
    PathList paths = EngineOrder();
    if (!isShown_)
        loader_.Open({});
    loader_.LoadThumbnailsNow(paths);
    std::vector<ImageSize> sizes;
    for (const std::u16string& path : paths)
        sizes.push_back(SizeOfPicture(*loader_.FindFileEntry(path)));

    auto bridge = std::make_shared<CStitchBridge>();
    if (!bridge->Create(kModelOptionRotation, EngineLayoutOf(panorama_.GetStitchMode()),
                        panorama_.alignmentLevel) ||
        !bridge->LoadImages(paths, sizes, false))
        return false;
    panorama_.SetStitchSession(std::move(bridge));
    ShowPlaces();
    return true;
}

void CPictureTable::RemoveCurrent() {
    if (current_ == kNoCell || places_[current_].empty())
        return;
    const std::u16string path = places_[current_];
    if (!panorama_.StitchSession().DeleteImage(path))
        return;
    const PathList places = Without(current_);
    Rearrange(places, NearestPicture(places, current_));
    loader_.Evict(path);
    if (current_ == kNoCell)
        MainView().ShowPage(kPageStep1);
    else
        RevealCurrent();
}

void CPictureTable::OnOrder() {
    if (!CheckCountForOrder() || !CheckFilesExist())
        return;
    const Pause pause(*this);
    MainView().SetStatusText(GetSkinString(kStringOrdering));
    ProgressShow(GetSkinString(kStringOrdering), MainFrameWindow(), true);
    PathList ordered, places = places_;
    GridShape shape{};
    panorama_.StitchSession().AutoOrder(ordered, &shape.rows, &shape.columns);
    if (std::ssize(ordered) == GetCount()) {
        shape = OrderedShape(shape);
        TurnRowsOver(ordered, shape.columns);
        places = PlacesOf(std::move(ordered), shape);
    }
    const auto kept = std::ranges::find(places, places_[current_]);
    Rearrange(places, kept == places.end() || kept->empty() ? 0 : int32_t(kept - places.begin()));
    RevealCurrent();
    ProgressClose();
    views_.front().TakeKeyboard();
}

// ---- Adding

void CPictureTable::OnAdd() {
    const PathList paths = ShowAddPicturesDialog();
    if (!paths.empty())
        AddPictures(paths);
}

void CPictureTable::AddPictures(const PathList& paths) {
    const Pause pause(*this);
    std::set<StringId> complaints;
    ProgressShow(GetSkinString(kStringLoading), MainFrameWindow(), true);
    for (const std::u16string& path : paths) {
        const int32_t place = PlaceForAdded();
        if (!IsSupportedPictureExtension(FindExtension(path)))
            complaints.insert(kStringCannotOpen);
        else if (place == kNoCell)
            complaints.insert(kStringGridFull);
        else if (std::ranges::count(places_, path) > 0)
            complaints.insert(kStringAlreadyInAlbum);
        else if (const int32_t code = AddPicture(path, place);
                 code != kStitchDone && code != kStitchCancelled)
            complaints.insert(code == kStitchNoMemory    ? kStringNoMemory
                              : code == kStitchNoPicture ? kStringSizesDiffer
                                                         : kStringCannotOpen);
        if (!ProgressIsOpen() || complaints.contains(kStringNoMemory))
            break;
    }
    ProgressClose();
    for (const StringId text :
         {kStringNoMemory, kStringAlreadyInAlbum, kStringCannotOpen, kStringGridFull, kStringSizesDiffer})
        if (complaints.contains(text))
            ShowMessageById(text, text == kStringNoMemory ? kIconError : kIconWarning);
}

// 0 or a StitchError.
int32_t CPictureTable::AddPicture(const std::u16string& path, int32_t place) {
    if (!loader_.LoadThumbnailNow(path))
        return kStitchFailed;
    const ImageSize size = SizeOfPicture(*loader_.FindFileEntry(path));
    if (const int32_t code = panorama_.StitchSession().AppendImages({path}, {&size, 1}))
        return code;
    PathList places = places_;
    places.resize(std::max<size_t>(places.size(), place + 1));
    places[place] = path;
    Rearrange(std::move(places), current_);
    return kStitchDone;
}
