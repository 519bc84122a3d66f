// Showing the arrangement. picture_table_changes.cpp has what changes it.
#include "app/workflow/albums/picture_table.h"

#include "app/shell/base/cursors.h"
#include "app/shell/base/strings.h"
#include "app/shell/base/texts.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_layers.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

namespace {

// Whose timer runs while there is something to refresh.
constexpr ControlName kRefreshClock = "butn_order";

} // namespace

CPictureTable::~CPictureTable() {
    // The timer is stopped while the root is still attached, so that its control can be found by
    // name.
    Send(FindControl(kRefreshClock), kTimerStop);
    AttachRoot(nullptr);
}

void CPictureTable::BindDefaults() {
    BindClick("butn_order", [this] { OnOrder(); });
    BindClick("butn_add", [this] { OnAdd(); });
    BindClick("butn_remove", [this] { RemoveCurrent(); });
    BindAction(kRefreshClock, kNotifyTimer, [this] { Refresh(); });
}

AlbumView& CPictureTable::AddView(ControlNameOf<kClassAlbum> name, bool isUpright, LabelSide labels) {
    // The handler keeps a reference to the view, and callers may keep the returned one. Both stay
    // valid when more views are added, because a deque does not move its elements on emplace_back.
    AlbumView& view = views_.emplace_back(FindControl(name), isUpright, labels);
    BindControlHandler(name, [this, &view](ZelObject, uint32_t code, Word param) {
        return OnAlbumEvent(view, code, param);
    });
    return view;
}

// ---- Coming and going

void CPictureTable::Show() {
    // Set before OnResize, whose timer would otherwise find the page inactive in Refresh and stop
    // again.
    isShown_ = true;
    OnResize();
    if (views_.front().Count() == 0) // SetPictures follows
        return;
    Send(GetRootElement(), kElementRedraw);
    RevealCurrent();
    UpdateCountText();
    views_.front().TakeKeyboard();
}

void CPictureTable::Hide() {
    isShown_ = false;
    panorama_.SetPictureList(Paths());
    // Emptying the albums may make them report another current item. The flag keeps OnAlbumEvent
    // from taking that over, so current_ and places_ outlive the hidden time.
    isArranging_ = true;
    for (AlbumView& view : views_) {
        Send(view.Element(), kAlbumCancelDrag);
        view.SetCount(0);
    }
    isArranging_ = false;
    loader_.Stop();
}

void CPictureTable::OnResize() {
    Layout();
    RefreshSoon();
}

void CPictureTable::SetPictures(const std::vector<ChosenPicture>& pictures, GridShape shape) {
    loader_.Open({});
    PathList paths;
    for (const auto& [entry, thumbnail] : pictures) {
        loader_.Add(entry, thumbnail);
        paths.push_back(entry.path);
    }
    // The list must stand before Layout runs, since a layout may ask for Aspects, which reads
    // places_ and the loader's cache. firstPlaces_ is what IsChanged compares with later.
    places_ = firstPlaces_ = PlacesOf(std::move(paths), shape);
    Layout();
    Rearrange(places_, 0);
    RevealCurrent();
    views_.front().TakeKeyboard();
}

// ---- What is shown

int32_t CPictureTable::GetCount() const {
    // Counts pictures, not places: sixteen places with five pictures give 5.
    return static_cast<int32_t>(Paths().size());
}

void CPictureTable::UpdateCountText() const {
    MainView().SetStatusText(WFormat(GetSkinString(kStringPicturesInPanorama), {GetCount()}));
}

std::vector<float> CPictureTable::Aspects() const {
    // Places without a known size are skipped, so the result can be shorter than places_ or empty,
    // and its indices are not those of the places.
    std::vector<float> aspects;
    for (const std::u16string& path : places_)
        if (const SIZE size = PictureSize(loader_.GetCached(path)); size.cx > 0 && size.cy > 0)
            aspects.push_back(static_cast<float>(size.cy) / static_cast<float>(size.cx));
    return aspects;
}

void CPictureTable::ShowPlaces() {
    isArranging_ = true;
    for (AlbumView& view : views_)
        view.SetCount(static_cast<int32_t>(places_.size()));
    isArranging_ = false;
    // The answer can be ignored, because SetCurrent ends by starting the timer and Refresh then
    // asks again.
    LoadPictures();
    SetCurrent(current_);
    UpdateButtons();
}

void CPictureTable::SetCurrent(int32_t place) {
    current_ = place;
    // Marking an item may come back as kNotifyCurrentItem. Without the flag that report would call
    // this method again from within its own loop.
    isArranging_ = true;
    for (AlbumView& view : views_)
        view.SetCurrent(place);
    isArranging_ = false;
    RefreshSoon();
}

// ---- Loading

CPictureTable::Pause::Pause(CPictureTable& table) : table_(table) {
    // Pauses may nest, so they are counted: when the inner of two ends, the count falls to 1 and
    // the loader stays paused.
    ++table.pauses_;
    table.loader_.SetPaused(true);
}

CPictureTable::Pause::~Pause() {
    table_.loader_.SetPaused(--table_.pauses_ > 0);
    // A tick during the pause finds the table inactive and stops the timer, so it has to be
    // started again here.
    table_.RefreshSoon();
}

void CPictureTable::RefreshSoon() {
    Send(FindControl(kRefreshClock), kTimerStart, 1);
}

void CPictureTable::Refresh() {
    // While this is false LoadPictures is not called and the timer stops. Show, the end of a pause
    // and ShowPlaces each start it again.
    const bool isActive = isShown_ && pauses_ == 0 && views_.front().Count() > 0;
    if (!isActive || LoadPictures())
        Send(FindControl(kRefreshClock), kTimerStop);
    if (isActive)
        UpdateButtons();
}

// True when no item waits for a better picture. Requests go to the front, so the first place is asked last.
bool CPictureTable::LoadPictures() {
    // The &= below still calls LoadItem after an earlier item was incomplete; a short-circuiting
    // && would leave the remaining items without their entries and requests. Each album must have
    // no more items than places_ has entries.
    bool isComplete = true;
    for (AlbumView& view : views_)
        for (int32_t i = view.Count(); i-- > 0;)
            isComplete &= LoadItem(view[i], places_[i]);
    return isComplete;
}

// The small thumbnails are always there. A larger one is fetched for a cell in sight that needs it.
bool CPictureTable::LoadItem(CThumbItem& item, const std::u16string& path) {
    const SIZE cell = item.GetCellSize();
    // The longer side is rounded up to a multiple of the small thumbnail's. If that were 100, a
    // cell of 250 by 180 would ask for 300, and so would one of 290 by 180.
    const int32_t side = DivideUp(std::max(cell.cx, cell.cy), SmallThumbSide()) * SmallThumbSide();
    ObjectRef picture;
    const ThumbState state = path.empty() ? kThumbReady : loader_.GetThumbnail(path, picture, {side, side});
    item.SetEntry(loader_.FindFileEntry(path));
    if (picture != item.GetPicture() || (!picture && state != item.GetState())) {
        item.SetPicture(picture);
        item.SetState(state);
    }
    // An item without an element has nothing to wait for now; kNotifyItemShown starts the timer
    // when its cell appears. A cell no larger than a small thumbnail makes do with what it has.
    if (!item.GetElement() || item.GetState() != kThumbReduced || side <= SmallThumbSide())
        return true;
    loader_.QueueRequest({loader_.IndexOfPath(path), side}, true);
    // Keeps the timer running, so that a later tick can fetch the finished thumbnail.
    return false;
}

// ---- What the albums report

intptr_t CPictureTable::OnAlbumEvent(AlbumView& view, uint32_t code, Word param) {
    switch (code) {
    case kNotifyItemShown:
        RefreshSoon();
        break;
    case kNotifyCurrentItem:
        // Only an item that becomes current counts, not the one that loses the mark, and only when
        // the change did not come from the table itself.
        if (const auto* state = param.As<const ItemState*>();
            state->on && state->index != kNoCell && !isArranging_) {
            SetCurrent(state->index);
            // The reporting album is left where it is, and the others bring the same place into
            // sight.
            for (AlbumView& other : views_)
                if (&other != &view)
                    other.Reveal(current_);
        }
        break;
    case kNotifyDragOffer: {
        auto* press = param.As<ItemPress*>();
        dragSource_ = press->index;
        // A free place cannot be dragged.
        press->accept = !places_[dragSource_].empty();
        return 1;
    }
    case kNotifyDragMotion:
        // With the album's timer running, DragOver goes on being called while the cursor rests.
        Send(view.Element(), kTimerStart, 1);
        [[fallthrough]];
    case kNotifyTimer:
        FollowDrag(view);
        break;
    case kNotifyDragEnd:
        EndDrag(view, param.As<const POINT*>());
        break;
    }
    return view.OnEvent(code, param);
}

void CPictureTable::FollowDrag(const AlbumView& view) {
    if (POINT point{}; Send(SurfaceOf(view.Element()), kSurfaceGetCursorPoint, 0, &point))
        SetAppCursor(DragOver(dragSource_, point));
}

// The point is in the album, and null when the drag was cancelled.
void CPictureTable::EndDrag(const AlbumView& view, const POINT* dropPoint) {
    // This much is done for a cancelled drag too, so that neither the timer nor the drag cursor
    // outlasts it.
    Send(view.Element(), kTimerStop);
    DragEnded();
    SetAppCursor(IDC_ARROW);
    // Cleared before Drop, which may rearrange the places and make the old index meaningless.
    const int32_t source = std::exchange(dragSource_, kNoCell);
    const POINT corner = SurfacePositionOf(view.Element());
    // Drop expects a point of the window: with the album's corner at (100, 40), a drop at (15, 20)
    // becomes (115, 60).
    if (dropPoint && source != kNoCell)
        Drop(source, {corner.x + dropPoint->x, corner.y + dropPoint->y});
}
