/*
 * Carries folders out of the tree by drag and drop and takes in files dropped on it. Target is
 * what the system calls; it passes each call on to TreeDragging as long as that exists and its
 * window is enabled. Enter keeps the file list and starts a timer, Over marks the item that would
 * take the files, and Leave undoes both. HoverTick works from the point that Over noted last, so
 * folders open and the view scrolls while the mouse rests. Drop reads the files again, as Leave
 * has run before it.
 */
#include "foldertree/tree_dragging.h"

#include "foldertree/folder_data.h"
#include "platform/kernel/paths.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/timers.h"
#include "platform/windows/window_placement.h"

namespace foldertree {

namespace {

constexpr UINT kHoverMilliseconds = 200;
// The tick that first meets an item counts as 0, so the folder opens at the sixth, a second after
// the first. With the wait for that first tick it takes between 1 and 1.2 seconds.
constexpr int kTicksUntilOpening = 5;

class FolderDropSource : public Counted<IDropSource, IID_IDropSource> {
    HRESULT QueryContinueDrag(BOOL escape, DWORD keys) override {
        constexpr DWORD kButtons = MK_LBUTTON | MK_RBUTTON;
        // Either button can carry the drag. Pressing the other one as well cancels it, and letting
        // go of both drops.
        return escape || (keys & kButtons) == kButtons ? DRAGDROP_S_CANCEL
               : keys & kButtons                       ? S_OK
                                                       : DRAGDROP_S_DROP;
    }
    HRESULT GiveFeedback(DWORD) override { return DRAGDROP_S_USEDEFAULTCURSORS; }
};

} // namespace

// The system may hold this object longer than the tree lives, so it has only a weak reference and
// answers E_UNEXPECTED once the tree is gone.
class TreeDragging::Target : public Counted<IDropTarget, IID_IDropTarget> {
public:
    explicit Target(std::weak_ptr<TreeDragging> tree) : tree_(std::move(tree)) {}

    HRESULT DragEnter(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        return Ask(*effect,
                   [&](TreeDragging& tree) { return tree.Enter(FilesOf(data), keys, point, *effect); });
    }
    HRESULT DragOver(DWORD keys, POINTL point, DWORD* effect) override {
        return Ask(*effect, [&](TreeDragging& tree) { return tree.Over(keys, point, *effect); });
    }
    HRESULT DragLeave() override {
        if (const auto tree = tree_.lock())
            tree->Leave();
        return S_OK;
    }
    HRESULT Drop(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        // No DragLeave follows a drop, so the timer and the mark are ended here.
        DragLeave();
        return Ask(*effect, [&](TreeDragging& tree) { return tree.Drop(data, keys, point, *effect); });
    }

private:
    template <class Question>
    HRESULT Ask(DWORD& effect, Question question) {
        // The lock keeps the tree's dragging alive until the question is answered, even if its
        // owner lets go meanwhile.
        const auto tree = tree_.lock();
        const bool answers = tree && IsWindowEnabled(tree->view_.Window());
        // On the way in, effect holds what the source allows. The question reads that before the
        // answer overwrites it.
        effect = answers ? question(*tree) : DROPEFFECT_NONE;
        return answers ? S_OK : E_UNEXPECTED;
    }

    const std::weak_ptr<TreeDragging> tree_;
};

void TreeDragging::SetTakesDrops(const std::shared_ptr<TreeDragging>& self, bool takes) {
    const HWND window = self->view_.Window();
    if (takes == self->takesDrops_)
        return;
    if (takes) {
        // If registering fails the flag stays false, so a later call tries again.
        self->takesDrops_ =
            SUCCEEDED(RegisterDragDrop(window, InterfaceRef<IDropTarget>::Take(new Target(self))));
    } else {
        RevokeDragDrop(window);
        self->takesDrops_ = false;
        self->Leave();
    }
}

void TreeDragging::Drag(HTREEITEM item) {
    if (!operations_.Allows(item, kItemDrag))
        return;
    DWORD effect = DROPEFFECT_NONE;
    // The path is copied before the drag, because the item may be gone when the drag ends.
    const std::u16string path = model_.PathOf(item);
    const auto picture = HIMAGELIST(view_.Send(TVM_CREATEDRAGIMAGE, 0, item));
    DragWithPicture(FolderDataObject::Make(view_.Window(), path),
                    InterfaceRef<IDropSource>::Take(new FolderDropSource), DROPEFFECT_COPY | DROPEFFECT_MOVE,
                    &effect, picture);
    ImageList_Destroy(picture);
    view_.Send(kMovedAwayMessage, 0, path.c_str()); // other programs don't report it
}

// Without an item: whether the files can go anywhere.
bool TreeDragging::Accepts(HTREEITEM item) const {
    // The first file speaks for all of them. One that can't be parsed rules out the whole drag.
    const auto first = files_.empty() ? std::nullopt : ShellItem::Parse(files_[0]);
    if (!first || !(OperationsOfAttributes(first->Attributes(~SFGAO_HASSUBFOLDER)) & (kItemCopy | kItemDrag)))
        return false;
    // A single folder can't go into itself or below: with /a dragged onto /a/b, PathBelow finds b
    // and the item is refused.
    return !item || files_.size() > 1 || !PathBelow(first->Path(), model_.PathOf(item));
}

// Nothing is moved that its source only allows to be copied, nor what the user wants copied.
DWORD TreeDragging::EffectOn(HTREEITEM item, DWORD keys, DWORD allowed) const {
    if (!operations_.Allows(item, kItemDrop) || !Accepts(item))
        return DROPEFFECT_NONE;
    // The trash takes only moves, whatever keys are held, so this comes before they are looked at.
    if (operations_.IsTrash(item))
        return allowed & DROPEFFECT_MOVE;
    if (keys & (MK_CONTROL | MK_SHIFT))
        return allowed & (keys & MK_CONTROL ? DROPEFFECT_COPY : DROPEFFECT_MOVE);
    const int drive = PathGetDriveNumberW(files_[0].c_str());
    // Paths without a drive both give -1, which would look like the same drive, so the number must
    // be at least 0.
    const bool staysOnDrive = drive >= 0 && drive == PathGetDriveNumberW(model_.PathOf(item).c_str());
    // On one drive the files move if the source allows it. Otherwise they are copied, or refused
    // if copying isn't allowed.
    return staysOnDrive && allowed & DROPEFFECT_MOVE ? DROPEFFECT_MOVE : allowed & DROPEFFECT_COPY;
}

DWORD TreeDragging::Enter(Paths files, DWORD keys, POINT screen, DWORD allowed) {
    files_ = std::move(files);
    if (!Accepts(nullptr))
        return DROPEFFECT_NONE;
    // Files that can't go anywhere start no timer, so nothing opens or scrolls for them.
    SetTimer(view_.Window(), kHoverTimer, kHoverMilliseconds, nullptr);
    Over(keys, screen, allowed);
    return DROPEFFECT_COPY;
}

DWORD TreeDragging::Over(DWORD keys, POINT screen, DWORD allowed) {
    // The point is kept in the window's coordinates for HoverTick, which isn't told where the
    // mouse is.
    point_ = screen;
    ScreenToClient(view_.Window(), &point_);
    const HTREEITEM item = view_.ItemAt(point_);
    const DWORD effect = EffectOn(item, keys, allowed);
    view_.Send(TVM_SELECTITEM, TVGN_DROPHILITE, effect ? item : nullptr);
    return effect;
}

void TreeDragging::Leave() {
    files_.clear();
    // The next drag has to count from the start, even if it begins over the same item.
    hovered_ = nullptr;
    KillTimer(view_.Window(), kHoverTimer);
    view_.Send(TVM_SELECTITEM, TVGN_DROPHILITE, nullptr);
}

// A source that hears of a move may delete what it has, so a drop that failed has no effect.
DWORD TreeDragging::Drop(IDataObject* data, DWORD keys, POINT point, DWORD allowed) {
    files_ = FilesOf(data);
    ScreenToClient(view_.Window(), &point);
    const HTREEITEM item = view_.ItemAt(point);
    const DWORD effect = EffectOn(item, keys, allowed);
    // The list is taken out before the transfer, so the tree holds no files of a drag that is
    // over.
    const Paths files = std::exchange(files_, {});
    if (!effect || !operations_.Transfer(item, files, effect == DROPEFFECT_MOVE, 0))
        return DROPEFFECT_NONE;
    if (effect == DROPEFFECT_MOVE)
        SetEffect(data, CFSTR_PERFORMEDDROPEFFECT, effect);
    return effect;
}

void TreeDragging::HoverTick() {
    const HTREEITEM item = view_.ItemAt(point_);
    // Moving to another item starts the count again. Moving about within one item doesn't.
    hoverTicks_ = std::exchange(hovered_, item) == item ? hoverTicks_ + 1 : 0;
    const auto* record = hoverTicks_ >= kTicksUntilOpening ? model_.Find(item) : nullptr;
    // An errand that brings no answer counts as no, so the folder stays closed.
    if (record && RunErrand(record->path, {kGlance}, &ShellItem::CanBeOpened, record->item).value_or(false))
        view_.Expand(item);

    // The strip along each edge is as wide as a row is high, and each tick scrolls one line. With
    // rows of 20 in a window 300 wide, it scrolls sideways below 20 and from 280 on. In a corner,
    // sideways wins.
    const int strip = static_cast<int>(view_.Send(TVM_GETITEMHEIGHT));
    RECT client = {};
    GetClientRect(view_.Window(), &client);
    if (point_.x < strip)
        view_.Send(WM_HSCROLL, SB_LINELEFT);
    else if (point_.x >= client.right - strip)
        view_.Send(WM_HSCROLL, SB_LINERIGHT);
    else if (point_.y < strip)
        view_.Send(WM_VSCROLL, SB_LINEUP);
    else if (point_.y >= client.bottom - strip)
        view_.Send(WM_VSCROLL, SB_LINEDOWN);
}

} // namespace foldertree
