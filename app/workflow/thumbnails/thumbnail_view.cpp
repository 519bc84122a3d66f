/*
 * Fills an album control with an item for each file of a folder, gives pictures to those in and
 * near the view, and tracks which are chosen. OpenFolder lists the files and ShowListing builds
 * the items, so that one index serves the album, items_ and the loader alike. Loading is polled:
 * code that creates work calls StartRefreshing, each timer tick runs RefreshVisible, and that
 * stops the timer once its window needs nothing more. The choice is held by the album and by the
 * items; Select writes to both, and OnSelectionChanged recounts and reports it.
 */
#include "app/workflow/thumbnails/thumbnail_view.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/settings.h"
#include "app/shell/base/strings.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/workflow/thumbnails/picture_series.h"
#include "platform/numbers.h"
#include "platform/windows/input.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

#include <algorithm>

namespace {

constexpr int32_t kLeastWindow = 120; // items around the view that keep their pictures
constexpr int32_t kAtEnd = -1;

} // namespace

CThumbnailView::CThumbnailView(ZelObject root, std::function<void(int32_t)> onSelectionChanged)
    : onSelectionChanged_(std::move(onSelectionChanged)), album_(FindIn<kClassAlbum>(root, "albm_standard")) {
    AttachRoot(root);
    Send(album_, kAlbumSetTemplate, 0, App().LoadLayoutObject(u"Thumbnail_view.vui"));
    Send(album_, kAlbumSetSpreads, 0);
    // Outside group mode the album treats Ctrl as held, so that a plain click adds or releases one
    // picture. SetGroupMode must keep this in step with isGroupMode_.
    Send(album_, kAlbumHoldKeys, kModifierCtrl, !isGroupMode_);
    Send(album_, kAlbumSetVerticalBar, ScrollPolicy::kWhenNeeded);
    Send(album_, kAlbumSetSingle, 0);
    Send(album_, kAlbumSetLineScrolling, 1);
    Send(album_, kAlbumSetScrollMode, ScrollMode::kLines);
    SetThumbSize(SmallThumbSide());
}

CThumbnailView::~CThumbnailView() {
    AttachRoot(nullptr);
    Clear();
}

void CThumbnailView::BindDefaults() {
    BindControlHandler("albm_standard",
                       [this](ZelObject, uint32_t code, Word param) { return OnAlbumEvent(code, param); });
}

intptr_t CThumbnailView::OnAlbumEvent(uint32_t code, Word param) {
    const auto* state = param.As<const ItemState*>();
    switch (code) {
    case kNotifyTimer:
        RefreshVisible();
        break;
    // An item has an element only while the album shows it. It is taken away again when the cell
    // goes out of view, so item code has to cope with none.
    case kNotifyItemShown:
        if (CThumbItem* item = ItemAt(state->index))
            state->on ? BindCell(*item, state->index) : item->SetElement(nullptr);
        break;
    case kNotifyItemSelected:
        if (CThumbItem* item = ItemAt(state->index)) {
            item->SetSelected(state->on);
            OnSelectionChanged();
        }
        break;
    case kNotifyCurrentItem:
        if (CThumbItem* item = ItemAt(state->index)) {
            item->SetCurrent(state->on);
            MainView().UpdateMenu();
        }
        break;
    case kNotifyItemHit: {
        auto* press = param.As<ItemPress*>();
        const CThumbItem* item = ItemAt(press->index);
        if (item)
            press->accept = item->HitTest({press->dx, press->dy});
        return item != nullptr;
    }
    // A settled choice ends the wait for an older series. Only a plain click widens to a series: a
    // marquee, Ctrl or Shift means that the user picks the pictures one by one. GetKeyState is
    // negative while a key is down.
    case kNotifySelectionSettled:
        openSeries_.clear();
        if (isGroupMode_ && !Send(FindIn(album_, "viewMarquee"), kElementIsVisible) &&
            GetKeyState(VK_CONTROL) >= 0 && GetKeyState(VK_SHIFT) >= 0)
            SelectGroup(Send(album_, kAlbumGetCurrent));
        break;
    }
    return 0;
}

// Null for an index outside the items, such as the -1 of a path that is not in the folder. Callers
// rely on this instead of checking the range themselves.
CThumbItem* CThumbnailView::ItemAt(int32_t index) {
    return index >= 0 && index < GetFileCount() ? &items_[index] : nullptr;
}

void CThumbnailView::BindCell(CThumbItem& item, int32_t index) {
    item.SetElement(Send(album_, kAlbumGetElement, index));
    item.SetLabel(FileNameOfPath(item.GetEntry()->path));
    StartRefreshing();
}

// ---- What is shown

void CThumbnailView::Show() {
    // Set before TellSelection, which writes the status text only for a view that is shown.
    isShown_ = true;
    SetElementVisible(GetRootElement(), true);
    SetLoaderPaused(false);
    TellSelection();
    Zel0SetGValue(kSlotFocus, FindIn(album_, "table"));
}

void CThumbnailView::Hide() {
    isShown_ = false;
    SetLoaderPaused(true);
    SetElementVisible(GetRootElement(), false);
}

void CThumbnailView::SetLoaderPaused(bool paused) {
    // The flag comes first, because StartRefreshing reads it and would not start the timer while
    // it is still set.
    isPaused_ = paused;
    loader_.SetPaused(paused);
    if (paused)
        Send(album_, kTimerStop);
    else
        StartRefreshing();
}

void CThumbnailView::OpenFolder(const std::u16string& path, const std::vector<std::u16string>& named) {
    const std::u16string folder = path; // it may be our own
    wantedFolder_ = folder;
    FolderListing before = loader_.Listing();
    // Adds only the files that the listing lacks; what is known of the others stays as it is.
    for (const std::u16string& file : named)
        before.try_emplace(file);
    std::optional<FolderListing> listing;
    // Kept in a local until it is certain that this call still counts, so that a call that was
    // overtaken does not replace the complaint of the later one.
    int complaint = 0;
    try {
        listing = ListPictureFolder(folder, before);
        complaint = listing ? 0 : kStringDiskIsSilent;
    } catch (const std::system_error&) {
        listing.emplace();
        complaint = kStringFolderNotOpened;
    }
    if (wantedFolder_ != folder) // another one was opened meanwhile
        return;
    folderComplaint_ = complaint;
    // With no listing from a silent disk, the folder that is open keeps its old items, while a
    // different one is shown empty. An empty path is shown in any case.
    if (folder != folder_ || folder.empty() || (listing && loader_.HasChanged(*listing)))
        ShowListing(folder, std::move(listing).value_or(FolderListing()));
}

// Rebuilds all items from the listing. For the folder that is already open, the choice, the
// current picture and the scroll position are carried over as paths and a place, since indexes may
// shift when files come or go.
void CThumbnailView::ShowListing(const std::u16string& path, FolderListing listing) {
    // Callers pass folder_ itself, which Clear empties further down.
    const std::u16string folder = path;
    const bool isSame = folder == folder_;
    std::vector<std::u16string> chosen;
    std::u16string current;
    const std::u16string openSeries = isSame ? openSeries_ : u"";
    GridPlace firstShown{};
    if (isSame) {
        if (const PictureEntry* entry = FindCurrentEntry())
            current = entry->path;
        for (const int32_t index : SelectedIndexes())
            chosen.push_back(items_[index].GetEntry()->path);
        firstShown = TopPlace();
    }
    Clear();
    folder_ = folder;
    loader_.Open(std::move(listing));
    // Applies the view's own flag again, so that a folder opened while the view is hidden does not
    // start loading.
    loader_.SetPaused(isPaused_);

    Send(album_, kAlbumSuspendLayout, 1);
    for (int32_t i = 0; i < loader_.GetFileCount(); ++i) {
        CThumbItem& item = items_.emplace_back();
        item.SetEntry(loader_.GetFileEntry(i));
        item.SetOwnerView([this] { OnSelectionChanged(); });
        item.SetLabelSide(kLabelBottom);
        item.SetCellSize(CellSize());
        // The item is complete before the album learns of it, so a notification for index i finds
        // it through ItemAt.
        Send(album_, kAlbumInsert, kAtEnd, i);
    }
    Send(album_, kAlbumSuspendLayout, 0);
    Send(album_, kElementRelayout);
    Send(album_, kAlbumScrollTo, 0, &firstShown);
    // Negative when the current picture is gone or there was none; the album then keeps its own
    // idea of the current item.
    if (ItemState state{loader_.IndexOfPath(current), 1}; state.index >= 0)
        Send(album_, kAlbumSetCurrent, 0, &state.index);
    for (const std::u16string& picture : chosen)
        Select(loader_.IndexOfPath(picture), true);
    const int32_t anchor = loader_.IndexOfPath(openSeries);
    if (const CThumbItem* item = ItemAt(anchor); item && item->IsSelected()) // else it proved unreadable
        SelectGroup(anchor);
    // Needed even if nothing is chosen: Clear set the count to 0 without telling anyone, and
    // OnSelectionChanged speaks up only when the count differs.
    TellSelection();
    StartRefreshing();
    RefreshVisible();
}

void CThumbnailView::Clear() {
    Send(album_, kTimerStop);
    // The items go before the album is emptied, so that a notification sent meanwhile finds no
    // item and is ignored.
    items_.clear();
    Send(album_, kAlbumClear);
    selectedCount_ = topItem_ = 0;
    folder_.clear();
    openSeries_.clear();
}

SIZE CThumbnailView::CellSize() const {
    const SIZE margin = CellMargin(kLabelBottom);
    return {thumbSide_ + margin.cx, thumbSide_ + margin.cy};
}

void CThumbnailView::SetThumbSize(int32_t side) {
    thumbSide_ = side;
    for (CThumbItem& item : items_)
        item.SetCellSize(CellSize());
    Send(album_, kAlbumSetItemWidth, CellSize().cx);
    Send(album_, kAlbumSetItemHeight, CellSize().cy);
    StartRefreshing();
}

void CThumbnailView::ScrollToCurrent() {
    // Without a current item PlaceOf answers the first place, and the view goes to the top.
    const GridPlace place = PlaceOf(Send(album_, kAlbumGetCurrent));
    Send(album_, kAlbumScrollTo, 0, &place);
}

void CThumbnailView::KeepPlace() {
    // topItem_ is the item that NotePlace remembered before the lines were broken anew; its place
    // is asked for now, in the new arrangement.
    const GridPlace place = PlaceOf(topItem_);
    Send(album_, kAlbumScrollTo, 0, &place);
}

// The first place for an item that isn't there.
GridPlace CThumbnailView::PlaceOf(int32_t index) const {
    GridPlace place{};
    if (index >= 0 && index < GetFileCount())
        Send(album_, kAlbumGetPlace, index, &place);
    return place;
}

// The album's own first place lies in the line above when only the gap below that is in view.
GridPlace CThumbnailView::TopPlace() const {
    POINT offset{};
    Send(album_, kAlbumGetOffset, 0, &offset);
    const int32_t gap = Send(FindIn(album_, "table"), kContainerGetLineSpacing);
    return {0, (gap - offset.y) / (CellSize().cy + gap)};
}

// The same item as long as possible, or the view would creep upwards while the window is sized.
void CThumbnailView::NotePlace() {
    if (const GridPlace top = TopPlace(); PlaceOf(topItem_).row != top.row)
        Send(album_, kAlbumGetIndex, &topItem_, &top);
}

// ---- Loading

void CThumbnailView::StartRefreshing() {
    // A paused or empty view needs no ticks. Calling this too often does no harm beyond another
    // pass of RefreshVisible.
    if (!isPaused_ && !items_.empty())
        Send(album_, kTimerStart, 1);
}

CThumbnailView::Range CThumbnailView::VisibleRange() const {
    GridPlace firstPlace{}, lastPlace{};
    Send(album_, kAlbumGetFirstPlace, 0, &firstPlace);
    Send(album_, kAlbumGetLastPlace, 0, &lastPlace);
    int32_t first = 0, last = GetFileCount() - 1;
    Send(album_, kAlbumGetIndex, &first, &firstPlace);
    Send(album_, kAlbumGetIndex, &last, &lastPlace);
    first = std::clamp(first, 0, GetFileCount());
    // The end is exclusive and never lies before first, so an empty album gives 0 to 0 and the
    // loops over the range do nothing.
    return {first, std::clamp(last + 1, first, GetFileCount())};
}

// Each request goes to the front of the queue, so what is needed first is asked for last: the thumbnails in
// view, before them the larger ones in view, and before those the ones around, the nearest last.
void CThumbnailView::RefreshVisible() {
    if (isPaused_)
        return;
    // ShowListing ends with a refresh of its own, so this pass has nothing left to do.
    if (loader_.WasListedTooSoon())
        return ShowListing(folder_, loader_.Listing());
    NotePlace();
    const Range visible = VisibleRange();
    const int32_t count = GetFileCount(), center = (visible.first + visible.end) / 2;
    // At least kLeastWindow items, more if the view holds more, but never more than there are.
    // That keeps count - length from being negative, which the clamp below needs.
    const int32_t length = std::min(std::max(visible.end - visible.first, kLeastWindow), count);
    // Centred on the view and pushed back inside the folder. Of 1000 items with 500 to 540 in
    // view, the window is 460 to 580; with 980 to 1000 in view, it would start at 930 and is moved
    // to 880.
    const int32_t start = std::clamp(std::min(center - length / 2, visible.first), 0, count - length);
    const Range window{start, start + length};
    DropPicturesOutside(window);

    // The larger side is a whole multiple of the small one, so small changes of the thumbnail size
    // often ask for the same picture.
    const int32_t small = SmallThumbSide(), large = DivideUp(thumbSide_, small) * small;
    bool isComplete = !loader_.IsStillLooking();
    loader_.SetPaused(true); // or it would begin with the least urgent
    loader_.ClearRequests();
    for (int32_t away = length; away > 0; --away) {
        // The operator &= always evaluates its right side. With a short-circuiting && the first
        // unfinished item would keep all later ones from being requested.
        if (visible.first - away >= window.first)
            isComplete &= LoadIf(visible.first - away, kThumbWaiting, small);
        if (visible.end - 1 + away < window.end)
            isComplete &= LoadIf(visible.end - 1 + away, kThumbWaiting, small);
    }
    for (int32_t i = visible.end - 1; i >= visible.first; --i)
        isComplete &= LoadIf(i, kThumbReduced, large);
    for (int32_t i = visible.end - 1; i >= visible.first; --i)
        isComplete &= LoadIf(i, kThumbWaiting, small);
    // Right without looking at isPaused_, since a paused view has left at the top.
    loader_.SetPaused(false);

    OnSelectionChanged(); // a chosen picture may have proved unreadable
    // Otherwise the timer goes on and the next tick asks again, which is how pictures that the
    // loader finishes later reach their items.
    if (isComplete) {
        Send(album_, kTimerStop);
        loader_.TrimCache(center);
    }
}

void CThumbnailView::DropPicturesOutside(Range window) {
    // Chosen items keep their pictures only while they are no more than the window holds. With a
    // window of 120, at most 240 items have pictures, even if thousands are chosen.
    const bool keepsSelected = selectedCount_ <= window.end - window.first;
    for (int32_t i = 0; i < GetFileCount(); ++i) {
        CThumbItem& item = items_[i];
        if ((i < window.first || i >= window.end) && item.GetPicture() &&
            !(keepsSelected && item.IsSelected())) {
            item.SetPicture(nullptr);
            // Makes LoadIf ask again when the item comes back near the view. Unreadable items have
            // no picture, are passed over here and so keep their state.
            item.SetState(kThumbWaiting);
        }
    }
}

// True when the item needs nothing more.
bool CThumbnailView::LoadIf(int32_t index, ThumbState state, int32_t side) {
    return items_[index].GetState() != state || LoadItem(index, side);
}

bool CThumbnailView::LoadItem(int32_t index, int32_t side) {
    CThumbItem& item = items_[index];
    ObjectRef picture;
    const ThumbState state = loader_.GetThumbnail(item.GetEntry()->path, picture, {side, side});
    // While the loader has nothing yet, the item keeps what it shows. The test for no picture lets
    // an error through: the item may have none either, and the two would compare as equal.
    if (state != kThumbWaiting && (picture != item.GetPicture() || !picture)) {
        item.SetPicture(picture);
        item.SetState(state);
    }
    if (item.GetState() == kThumbReady || item.GetState() == kThumbError)
        return true;
    loader_.QueueRequest({index, side}, true);
    return false;
}

// ---- The choice

void CThumbnailView::SetGroupMode(bool on) {
    isGroupMode_ = on;
    openSeries_.clear();
    Send(album_, kAlbumHoldKeys, kModifierCtrl, !on);
}

void CThumbnailView::SelectCurrentGroup() {
    if (const int32_t current = Send(album_, kAlbumGetCurrent); current >= 0) {
        // Must come first, because SelectGroup takes an anchor that is not chosen as the order to
        // release everything.
        Select(current, true);
        SelectGroup(current);
    }
}

void CThumbnailView::Select(int32_t index, bool selected) {
    CThumbItem* item = ItemAt(index);
    if (!item)
        return;
    ItemState state{index, selected};
    Send(album_, kAlbumSelect, 0, &state);
    item->SetSelected(selected);
    OnSelectionChanged();
}

bool CThumbnailView::SelectByPath(std::u16string_view path) {
    ItemState current{loader_.IndexOfPath(path), 1};
    if (!ItemAt(current.index))
        return false;
    Select(current.index, true);
    Send(album_, kAlbumSetCurrent, 0, &current.index);
    return true;
}

std::vector<int32_t> CThumbnailView::SelectedIndexes() const {
    std::vector<int32_t> indexes(std::max<intptr_t>(Send(album_, kAlbumSelectedCount), 0));
    if (!indexes.empty())
        Send(album_, kAlbumGetAllSelected, indexes.size(), indexes.data());
    // The album's answer is not relied on for range or order: indexes without an item are dropped,
    // and callers get the rest ascending.
    std::erase_if(indexes, [this](int32_t index) { return index < 0 || index >= GetFileCount(); });
    std::ranges::sort(indexes);
    return indexes;
}

void CThumbnailView::SelectGroup(int32_t index) {
    const CThumbItem* anchor = ItemAt(index);
    if (!anchor || anchor->IsUnreadable())
        return;
    // Noted before the capture time is tested, as that may still be 0 only because the file was
    // not looked into yet. ShowListing and CollectSelected complete the series later.
    if (anchor->IsSelected() && (loader_.IsStillLooking() || loader_.WasListedTooSoon()))
        openSeries_ = anchor->GetEntry()->path;
    if (anchor->GetEntry()->info.captureTime == 0)
        return;
    if (!anchor->IsSelected()) {
        // SelectedIndexes returns a copy, so releasing items does not disturb the loop.
        for (const int32_t selected : SelectedIndexes())
            Select(selected, false);
        return;
    }
    std::vector<const PictureEntry*> entries;
    // Unreadable items leave a null instead of a hole, so that positions in the list remain item
    // indexes, for the anchor as well as for the members that come back.
    for (const CThumbItem& item : items_)
        entries.push_back(item.IsUnreadable() ? nullptr : item.GetEntry());
    for (const int32_t member : FindSeries(entries, index, GetGroupMaxImages()))
        Select(member, true);
}

void CThumbnailView::OnSelectionChanged() {
    // Select below calls this method again, and so may the album's notifications. Those inner
    // calls return at once, and the outer one finishes the count.
    if (std::exchange(isCounting_, true))
        return;
    int32_t count = 0;
    for (const int32_t index : SelectedIndexes()) {
        if (items_[index].IsSelected())
            ++count;
        else if (items_[index].IsUnreadable())
            Select(index, false);
    }
    isCounting_ = false;
    if (std::exchange(selectedCount_, count) != count)
        TellSelection();
}

void CThumbnailView::TellSelection() {
    if (isShown_)
        MainView().SetStatusText(selectedCount_ > 0
                                     ? WFormat(GetSkinString(kStringPicturesChosen), {selectedCount_})
                                     : GetSkinString(kStringReady));
    onSelectionChanged_(selectedCount_);
}

const PictureEntry* CThumbnailView::FindCurrentEntry() const {
    const auto current = std::ranges::find_if(items_, &CThumbItem::IsCurrent);
    return current == items_.end() ? nullptr : current->GetEntry();
}

std::vector<std::u16string> CThumbnailView::SelectedPaths() const {
    std::vector<std::u16string> paths;
    for (const CThumbItem& item : items_)
        if (item.IsSelected())
            paths.push_back(item.GetEntry()->path);
    return paths;
}

std::optional<std::vector<ChosenPicture>>
CThumbnailView::CollectSelected(const std::vector<std::u16string>& others) {
    // Only a series that may be incomplete makes the look worth waiting for. Showing the listing
    // again then selects the members that have become known.
    bool isAnswered = openSeries_.empty() || loader_.WaitForLook();
    if (isAnswered && !openSeries_.empty())
        ShowListing(folder_, loader_.Listing());
    std::vector<std::u16string> paths = SelectedPaths(), missing;
    for (const std::u16string& path : others)
        if (std::ranges::find(paths, path) == paths.end())
            paths.push_back(path);
    // Once a wait has failed, the && skips the later ones, so a silent disk costs the user one
    // wait and not three.
    isAnswered = isAnswered && loader_.WaitForPictures(paths);
    std::ranges::copy_if(paths, std::back_inserter(missing),
                         [&](auto& path) { return !loader_.IsCached(path); });
    isAnswered = isAnswered && loader_.LoadThumbnailsNow(missing);
    if (!isAnswered) {
        ShowMessageById(kStringDiskIsSilent, kIconError);
        return std::nullopt;
    }

    std::vector<ChosenPicture> chosen;
    // No thumbnail after all that loading means that the file can't be read, and it is left out.
    for (const std::u16string& path : paths)
        if (ObjectRef thumbnail = loader_.GetCached(path))
            chosen.push_back({*loader_.FindFileEntry(path), std::move(thumbnail)});
    return chosen;
}

// Those that their disk holds back come when it answers.
void CThumbnailView::Reload(const std::vector<std::u16string>& paths) {
    loader_.LoadThumbnailsNow(paths);
    for (const std::u16string& path : paths) {
        const int32_t index = loader_.IndexOfPath(path);
        if (!ItemAt(index))
            continue;
        // Without this the item would go on showing the old picture, and RefreshVisible would not
        // ask for a new one, since LoadIf requests only for items in the waiting or reduced state.
        items_[index].SetPicture(nullptr);
        items_[index].SetState(kThumbWaiting);
        LoadItem(index, SmallThumbSide());
    }
    StartRefreshing();
}
