// Qt wants the answer to a drag event before its handler returns, so targets are called from there. The drop
// itself may ask questions and take long: it runs afterwards, from the input queue.
#include "platform/transfer/dragging.h"
#include "platform/drawing/desktop.h"
#include "platform/transfer/mime_data.h"
#include "platform/windows/input.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QDrag>
#include <QDropEvent>
#include <QPointer>
#include <QWidget>

namespace {

// The order is the preference: FirstAction takes the first entry that matches.
constexpr std::pair<DWORD, Qt::DropAction> kEffects[] = {
    {DROPEFFECT_COPY, Qt::CopyAction}, {DROPEFFECT_MOVE, Qt::MoveAction}, {DROPEFFECT_LINK, Qt::LinkAction}};

DWORD ToEffects(Qt::DropActions actions) {
    DWORD effects = DROPEFFECT_NONE;
    for (const auto& [effect, action] : kEffects) {
        effects |= actions & action ? effect : 0;
    }
    return effects;
}

Qt::DropActions ToActions(DWORD effects) {
    Qt::DropActions actions;
    for (const auto& [effect, action] : kEffects) {
        actions.setFlag(action, effects & effect);
    }
    return actions;
}

// Move and link together, 2 | 4 = 6, give the move. Without a known effect the answer is
// IgnoreAction.
Qt::DropAction FirstAction(DWORD effects) {
    const auto* found =
        std::ranges::find_if(kEffects, [&](const auto& pair) { return effects & pair.first; });
    return found == std::end(kEffects) ? Qt::IgnoreAction : found->second;
}

DWORD KeysOf(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers) {
    return (buttons & Qt::LeftButton ? MK_LBUTTON : 0) | (buttons & Qt::RightButton ? MK_RBUTTON : 0) |
           (modifiers & Qt::ShiftModifier ? MK_SHIFT : 0) |
           (modifiers & Qt::ControlModifier ? MK_CONTROL : 0);
}

// A drop of this program's own drag, which DoDragDrop carries out before it returns.
std::function<DWORD()> ownDrop;
// True only while DragWithPicture is inside QDrag::exec. It tells this program's drags from those
// of others, and bars a second drag during the first.
bool isDragging = false;

// Listens to the widget of a window that has a target, and ends with it.
class DropSite : public QObject {
public:
    DropSite(const Window& window, IDropTarget* target)
        : QObject(window.widget), window_(window.handle), target_(InterfaceRef<IDropTarget>::Keep(target)) {
        window.widget->setAcceptDrops(true);
        window.widget->installEventFilter(this);
    }

    // Found among the widget's children, so no separate table has to be kept in step with the
    // windows. A window without a widget has no site.
    static DropSite* Of(const Window& window) {
        for (QObject* child : window.widget ? window.widget->children() : QObjectList()) {
            if (auto* site = dynamic_cast<DropSite*>(child)) {
                return site;
            }
        }
        return nullptr;
    }

protected:
    // Drag events end here, so the widget itself doesn't see them. Enter and move events derive
    // from QDropEvent in Qt, which makes the casts valid; a leave event does not, so Leave gets
    // none.
    bool eventFilter(QObject*, QEvent* event) override {
        switch (event->type()) {
        case QEvent::DragEnter:
            Enter(static_cast<QDropEvent&>(*event));
            return true;
        case QEvent::DragMove:
            Move(static_cast<QDropEvent&>(*event));
            return true;
        case QEvent::DragLeave:
            Leave();
            return true;
        case QEvent::Drop:
            Drop(static_cast<QDropEvent&>(*event));
            return true;
        default:
            return false;
        }
    }

private:
    POINT OnScreen(const QDropEvent& event) const {
        POINT point = {event.position().toPoint().x(), event.position().toPoint().y()};
        ClientToScreen(window_, &point);
        SetLastMousePoint(point);
        return point;
    }

    // Targets move files by themselves. Another program that hears of a move deletes them, and goes by what
    // it heard last before the drop: so it is only ever told of a copy.
    static void Answer(QDropEvent& event, DWORD effect) {
        const Qt::DropActions possible = event.possibleActions();
        // If another program offers copy and move and the target picks the move, the answer
        // becomes a copy. If it offers the move alone, the drop is refused.
        Qt::DropAction action = FirstAction(effect & ToEffects(possible));
        if (action == Qt::MoveAction && !isDragging) {
            action = possible & Qt::CopyAction ? Qt::CopyAction : Qt::IgnoreAction;
        }
        event.setDropAction(action);
        event.setAccepted(action != Qt::IgnoreAction);
    }

    // Accepted whatever the target says, or Qt would not tell of the moves, which may change its mind.
    void Enter(QDropEvent& event) {
        // Ends a drag that is still open, so that the target hears DragLeave before the next
        // DragEnter.
        Leave();
        const auto window = FindWindowRecord(window_);
        // Refused before `data_` is set, so later moves answer with no effect and the target is
        // not called.
        if (!window || TopLevelOf(*window).Has(WS_DISABLED)) {
            event.ignore();
            return;
        }
        data_ = ToDataObject(event.mimeData());
        DWORD effect = ToEffects(event.possibleActions());
        // A target that fails here is not asked again during this drag. The effect it gives is not
        // used, as Move asks through DragOver.
        isWelcome_ = SUCCEEDED(
            target_->DragEnter(data_, KeysOf(event.buttons(), event.modifiers()), OnScreen(event), &effect));
        Move(event); // the other program may drop before the first move
        event.accept();
    }

    void Move(QDropEvent& event) {
        // Goes in as what the source allows and comes back as what the target chose.
        effect_ = ToEffects(event.possibleActions());
        if (!data_ || !isWelcome_ ||
            FAILED(
                target_->DragOver(KeysOf(event.buttons(), event.modifiers()), OnScreen(event), &effect_))) {
            effect_ = DROPEFFECT_NONE;
        }
        Answer(event, effect_);
    }

    void Leave() {
        // `data_` is emptied before the call, so a second Leave does nothing, while the local
        // reference keeps the object alive until the target has returned.
        if (const auto data = std::exchange(data_, {})) {
            target_->DragLeave();
        }
    }

    void Drop(QDropEvent& event) {
        // Asks once more, because place and keys may have changed since the last move. If the
        // target refuses now, it hears DragLeave instead of Drop.
        Move(event);
        if (!event.isAccepted()) {
            Leave();
            return;
        }
        // Holds its own references to target and data, since the site may be gone by the time it
        // runs. Taking `data_` out also keeps a later Leave from reporting an end to a drag that
        // was dropped.
        const auto drop = [target = target_, data = std::exchange(data_, {}), point = OnScreen(event),
                           keys = KeysOf(event.buttons(), event.modifiers()),
                           allowed = ToEffects(event.possibleActions())] {
            DWORD effect = allowed;
            return SUCCEEDED(target->Drop(data, keys, point, &effect)) ? effect : DROPEFFECT_NONE;
        };
        // Kept for DragWithPicture, which must return the effect that the target reports. For
        // another program's drag that effect goes nowhere, as the answer was already given through
        // the event.
        if (isDragging) {
            ownDrop = drop;
            return;
        }
        QueueInput(DesktopChange([drop] { drop(); }));
    }

    const HWND window_;
    const InterfaceRef<IDropTarget> target_;
    InterfaceRef<IDataObject> data_; // while a drag is over the window
    bool isWelcome_ = false;
    DWORD effect_ = DROPEFFECT_NONE;
};

} // namespace

HRESULT RegisterDragDrop(HWND handle, IDropTarget* target) {
    const auto window = FindWindowRecord(handle);
    if (!window || !window->widget || !target) {
        return target ? DRAGDROP_E_INVALIDHWND : E_INVALIDARG;
    }
    if (DropSite::Of(*window)) {
        return DRAGDROP_E_ALREADYREGISTERED;
    }
    // The widget is its parent and deletes it, unless RevokeDragDrop does so first.
    new DropSite(*window, target);
    return S_OK;
}

HRESULT RevokeDragDrop(HWND handle) {
    const auto window = FindWindowRecord(handle);
    const DropSite* site = window ? DropSite::Of(*window) : nullptr;
    if (!site) {
        return window ? DRAGDROP_E_NOTREGISTERED : DRAGDROP_E_INVALIDHWND;
    }
    window->widget->setAcceptDrops(false);
    // Its destructor takes it off the widget as child and event filter, so the window can be
    // registered again.
    delete site;
    return S_OK;
}

HRESULT DoDragDrop(IDataObject* data, IDropSource* source, DWORD allowed, DWORD* effect) {
    return DragWithPicture(data, source, allowed, effect, nullptr);
}

// Runs the whole drag and returns when it is over. The source is asked first, then QDrag::exec
// handles events until the button is released, and a drop on one of our own windows is carried out
// last.
HRESULT DragWithPicture(IDataObject* data, IDropSource* source, DWORD allowed, DWORD* effect,
                        HIMAGELIST picture) {
    if (!data || !source || !effect) {
        return E_INVALIDARG;
    }
    *effect = DROPEFFECT_NONE;
    // QDrag::exec goes on handling events, so a handler may get here again while a drag is
    // running.
    if (!StartDesktop() || !OnDesktopThread() || isDragging) {
        return E_UNEXPECTED;
    }
    if (source->QueryContinueDrag(FALSE, static_cast<DWORD>(HeldButtonsAndKeys())) != S_OK) {
        return DRAGDROP_S_CANCEL; // the button is up already
    }
    ReleaseCapture();
    auto* drag = new QDrag(qApp); // Qt deletes it, once the other program has all that it wants
    auto* offered = new OfferedData(data);
    drag->setMimeData(offered);
    drag->setPixmap(QPixmap::fromImage(DragPictureIn(picture)));
    // The source is asked when the action changes, not at every move of the pointer.
    QObject::connect(drag, &QDrag::actionChanged, drag, [drag, source](Qt::DropAction action) {
        const DWORD keys = KeysOf(QGuiApplication::mouseButtons(), QGuiApplication::keyboardModifiers());
        if (source->QueryContinueDrag(FALSE, keys) == DRAGDROP_S_CANCEL) {
            drag->cancel();
        } else {
            source->GiveFeedback(ToEffects(action));
        }
    });
    // The drag owns `offered`, so if Qt has deleted the drag by the end of exec, neither may be
    // touched.
    const QPointer<QDrag> living = drag;
    isDragging = true;
    *effect = ToEffects(drag->exec(ToActions(allowed), FirstAction(allowed)));
    isDragging = false;
    if (living) {
        // The drag may outlive this call, but `source` is borrowed from the caller and must not be
        // called after the return.
        QObject::disconnect(drag, &QDrag::actionChanged, drag, nullptr);
        offered->LetObjectGo();
    }
    ReleaseAllKeys(); // the drag took their releases
    // Runs after `isDragging` is cleared, so the target may start a drag of its own. The exchange
    // keeps the next drag from repeating this drop. The target's effect replaces Qt's, and the
    // result is DRAGDROP_S_DROP even if that effect is none.
    if (const auto drop = std::exchange(ownDrop, nullptr)) {
        *effect = drop();
        return DRAGDROP_S_DROP;
    }
    return *effect == DROPEFFECT_NONE ? DRAGDROP_S_CANCEL : DRAGDROP_S_DROP;
}

// Sends the events of a drag straight to the widget, without a real pointer. `isDragging` isn't
// set here, so the drop is treated like one from another program: it goes through the input queue,
// and a target that picks the move is reported as a copy.
DWORD DragFilesForTests(const std::vector<std::u16string>& paths, POINT point, DWORD keys, bool drops) {
    Window* window = FindWindowRecord(WindowFromPoint(point)).get();
    // The window at the point may have no target itself; the nearest parent with one gets the
    // drag.
    while (window && !DropSite::Of(*window)) {
        window = window->parent;
    }
    if (!window) {
        return DROPEFFECT_NONE;
    }
    const auto files = InterfaceRef<IDataObject>::Take(new StoredData);
    SetFiles(files, paths);
    OfferedData offered(files);
    offered.LetObjectGo();
    Qt::KeyboardModifiers modifiers;
    modifiers.setFlag(Qt::ShiftModifier, keys & MK_SHIFT).setFlag(Qt::ControlModifier, keys & MK_CONTROL);
    // Drop events carry positions within the widget; OnScreen turns them back into points on the
    // screen.
    const QPoint at = QPoint(point.x, point.y) - OriginOnScreen(*window);
    const Qt::DropActions actions = Qt::CopyAction | Qt::MoveAction;
    QDragEnterEvent enter(at, actions, &offered, Qt::LeftButton, modifiers);
    QDragMoveEvent move(at, actions, &offered, Qt::LeftButton, modifiers);
    // By the time of a drop the button is up, so the target sees no MK_LBUTTON in its keys.
    QDropEvent drop(at, actions, &offered, Qt::NoButton, modifiers);
    QDragLeaveEvent leave;
    QApplication::sendEvent(window->widget, &enter);
    if (!enter.isAccepted()) {
        return DROPEFFECT_NONE;
    }
    QApplication::sendEvent(window->widget, &move);
    QApplication::sendEvent(window->widget, drops ? static_cast<QEvent*>(&drop) : &leave);
    MSG waiting;
    PeekMessageW(&waiting, nullptr, 0, 0, PM_NOREMOVE); // carries the drop out
    // The answer to the move, not what the target reports from the drop itself.
    return move.isAccepted() ? ToEffects(move.dropAction()) : DROPEFFECT_NONE;
}
