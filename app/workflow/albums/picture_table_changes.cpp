// Changing the arrangement, and keeping the engine's in step with it.
#include "app/workflow/albums/picture_table.h"

#include "app/shell/base/paths.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/open_picture_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/frame/opening_pictures.h"
#include "app/shell/windows/application.h"
#include "app/workflow/bridge/grid_order.h"

#include <map>

namespace {

// The first picture from that place on, or else the nearest before it.
int32_t NearestPicture(const PathList& places, int32_t place) {
    // With places a, free, b, a search from 1 finds 2. The place may lie just behind the end, as
    // after the last of three places was taken out: then the first loop does nothing and the
    // second starts at 1. It must not be negative.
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
    // The rows are turned while the free places still pad them to full length. In a grid four wide
    // with a, b above c, d this gives c, d, a, b. If the free places went first, the four would
    // count as one row and stay a, b, c, d.
    TurnRowsOver(places, PlacesInLine());
    return WithoutFreePlaces(std::move(places));
}

void CPictureTable::Rearrange(PathList places, int32_t current) {
    // EngineOrder reads places_, so the new list has to be in place before the session is told.
    // The session must already hold just these pictures: RemoveCurrent deletes and AddPicture
    // appends before they come here.
    places_ = std::move(places);
    current_ = current;
    panorama_.StitchSession().AdjustOrder(EngineOrder());
    ShowPlaces();
    UpdateCountText();
}

void CPictureTable::WarnIfCurrentIsGone() const {
    if (current_ != kNoCell && !places_[current_].empty())
        WarnIfFileIsGone(places_[current_]);
}

// The files may have changed since they were last read.
bool CPictureTable::Reload() {
    if (!CheckPicturesExist(Paths()))
        return false;
    const Pause pause(*this);
    PathList paths = EngineOrder();
    // While the page is shown, the albums' items point into the loader's list, so it is emptied
    // only when hidden.
    if (!isShown_)
        loader_.Open({});
    if (!loader_.LoadThumbnailsNow(paths)) {
        ShowMessageById(kStringDiskIsSilent, kIconError);
        return false;
    }
    // Runs parallel to paths, which are in the engine's order: the two must match index for index.
    std::vector<ImageSize> sizes;
    for (const std::u16string& path : paths)
        sizes.push_back(SizeOfPicture(*loader_.FindFileEntry(path)));

    // The new session is built on its own and handed over only after both steps succeed, so an
    // early return leaves the panorama's present one untouched.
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
    // A copy, because Rearrange replaces the list it comes from and Evict needs the path
    // afterwards.
    const std::u16string path = places_[current_];
    // The engine goes first: if it refuses, the arrangement stays as it was.
    if (!panorama_.StitchSession().DeleteImage(path))
        return;
    const PathList places = Without(current_);
    // The old index is looked up in the new list. Where Without closes the gap, the following
    // picture now has that index; where it leaves a free place, the search moves on from there.
    Rearrange(places, NearestPicture(places, current_));
    // Only now have the albums' items been given the entries of the new arrangement.
    loader_.Evict(path);
    if (current_ == kNoCell)
        MainView().ShowPage(kPageStep1);
    else
        RevealCurrent();
}

void CPictureTable::OnOrder() {
    if (!CheckCountForOrder() || !CheckPicturesExist(Paths()))
        return;
    const Pause pause(*this);
    MainView().SetStatusText(GetSkinString(kStringOrdering));
    ProgressShow(GetSkinString(kStringOrdering), MainFrameWindow(), true);
    // Starts as the present arrangement, which is kept if the engine does not return every
    // picture.
    PathList ordered, places = places_;
    GridShape shape{};
    panorama_.StitchSession().AutoOrder(ordered, &shape.rows, &shape.columns);
    if (std::ssize(ordered) == GetCount()) {
        shape = OrderedShape(shape);
        // The engine's order begins with the bottom row, while PlacesOf expects the upper one
        // first.
        TurnRowsOver(ordered, shape.columns);
        places = PlacesOf(std::move(ordered), shape);
    }
    // The current picture is followed by its path to its new place. If the current place was free,
    // the first place becomes current.
    const auto kept = std::ranges::find(places, places_[current_]);
    // The list is copied, not moved, since kept points into it and arguments are evaluated in no
    // fixed order.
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
    std::map<StringId, PathList> complaints;
    ProgressShow(GetSkinString(kStringLoading), MainFrameWindow(), true);
    for (const std::u16string& path : paths) {
        // Asked anew for each file, because AddPicture changes the places. The order of the tests
        // decides the complaint: a file already present is reported as not fitting when the grid
        // is full.
        const int32_t place = PlaceForAdded();
        if (!IsSupportedPictureExtension(FindExtension(path)))
            complaints[kStringCannotOpen].push_back(path);
        else if (place == kNoCell)
            complaints[kStringGridFull].push_back(path);
        else if (std::ranges::count(places_, path) > 0)
            complaints[kStringAlreadyInAlbum].push_back(path);
        else if (const StringId complaint = AddPicture(path, place))
            complaints[complaint].push_back(path);
        // After a cancel, or when memory or the disk fails, the files still to come are neither
        // tried nor mentioned.
        if (!ProgressIsOpen() || complaints.contains(kStringNoMemory) ||
            complaints.contains(kStringDiskIsSilent))
            break;
    }
    ProgressClose();
    // Gives one message for each kind of complaint, with all its files. An id that is missing from
    // this list would never be shown.
    for (const StringId text : {kStringNoMemory, kStringDiskIsSilent, kStringAlreadyInAlbum,
                                kStringCannotOpen, kStringGridFull, kStringSizesDiffer})
        if (complaints.contains(text))
            ShowMessageAboutFiles(complaints[text], text,
                                  text == kStringNoMemory ? kIconError : kIconWarning);
}

// What to tell the user; 0 when all is well, and after a cancel.
StringId CPictureTable::AddPicture(const std::u16string& path, int32_t place) {
    if (!loader_.LoadThumbnailsNow({path}))
        return kStringDiskIsSilent;
    if (!loader_.GetCached(path))
        return kStringCannotOpen;
    const ImageSize size = SizeOfPicture(*loader_.FindFileEntry(path));
    CStitchBridge& bridge = panorama_.StitchSession();
    // The engine takes the picture first; any result but kStitchDone returns before the places are
    // touched.
    switch (bridge.AppendImages({path}, {&size, 1})) {
    case kStitchDone:
        break;
    case kStitchCancelled:
        return {};
    case kStitchNoMemory:
        return kStringNoMemory;
    case kStitchNoPicture:
        return kStringSizesDiffer;
    default:
        return bridge.HasMetSilentDisk() ? kStringDiskIsSilent : kStringCannotOpen;
    }
    PathList places = places_;
    // The place may be behind the last one: with three places, place 3 makes the list four long.
    // Within a grid the size stays.
    places.resize(std::max<size_t>(places.size(), place + 1));
    places[place] = path;
    Rearrange(std::move(places), current_);
    return {};
}
