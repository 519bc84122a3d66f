/*
 * Keeps one queue of what mouse, keyboard and desktop did and turns its records into messages when
 * they are taken. Records come in through QueueInput; TakeInput goes through them from the oldest,
 * resolves each to a window as things stand then, and brings the key states up to the message it
 * hands out. Resolving may run window procedures, which may change the queue, so entries are
 * shared pointers that can be recognised afterwards. The text of the last key taken stays behind
 * for QueueLettersOf.
 */
#include "platform/windows/input_queue.h"
#include "platform/windows/input.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QTimer>

using Entry = std::shared_ptr<InputRecord>;

static std::deque<Entry> waiting;

// The text of the key message taken last, for TranslateMessage.
static MSG lastKey;
static std::u16string lastText;

void QueueInput(InputRecord record) {
    if (auto* mouse = std::get_if<MouseRecord>(&record)) {
        SetLastMousePoint(mouse->point);
        if (mouse->message == WM_MOUSEMOVE && !waiting.empty()) { // only the last of several moves counts
            auto* before = std::get_if<MouseRecord>(waiting.back().get());
            // Moves with different buttons held stay apart, so a drag isn't joined with what went
            // before.
            if (before && before->message == WM_MOUSEMOVE && before->held == mouse->held) {
                waiting.pop_back();
            }
        }
        if (mouse->message != WM_MOUSEMOVE) {
            UseAltWithMouse();
        }
    }
    waiting.push_back(std::make_shared<InputRecord>(std::move(record)));
}

void QueueLater(std::chrono::milliseconds delay, DesktopChange change) {
    QTimer::singleShot(delay, qApp, [change = std::move(change)] { QueueInput(change); });
}

void ForgetInput(HWND window) {
    std::erase_if(waiting, [&](const Entry& entry) {
        // Only a finished message names its window; the other records are resolved when taken and
        // then find another window or none.
        const MSG* message = std::get_if<MSG>(entry.get());
        return message && message->hwnd == window;
    });
}

bool IsLeftReleaseWaiting() {
    return std::ranges::any_of(waiting, [](const Entry& entry) {
        const auto* mouse = std::get_if<MouseRecord>(entry.get());
        return mouse && mouse->message == WM_LBUTTONUP;
    });
}

static std::optional<MSG> Resolve(const InputRecord& record) {
    if (const auto* mouse = std::get_if<MouseRecord>(&record)) {
        return ResolveMouse(*mouse);
    }
    if (const auto* key = std::get_if<KeyRecord>(&record)) {
        return ResolveKey(*key);
    }
    if (const auto* left = std::get_if<PointerLeft>(&record)) {
        const auto under = FindWindowRecord(WindowUnderPointer());
        const bool isLeft = under && TopLevelOf(*under).handle == left->topLevel && !GetCapture();
        return isLeft ? MovePointerTo(nullptr, false) : std::nullopt;
    }
    return std::get<MSG>(record);
}

static void FollowState(const InputRecord& record, const MSG& message) {
    if (const auto* mouse = std::get_if<MouseRecord>(&record)) {
        const bool isKeyWaiting = std::ranges::any_of(
            waiting, [](const Entry& entry) { return std::holds_alternative<KeyRecord>(*entry); });
        FollowMouseButtons(*mouse, isKeyWaiting);
    } else if (const auto* key = std::get_if<KeyRecord>(&record)) {
        FollowKey(*key);
        lastKey = message;
        lastText = key->text;
    }
}

bool TakeInput(MSG& message, const MessageFilter& filter, bool remove) {
    for (size_t i = 0; i < waiting.size();) {
        const Entry entry = waiting[i];
        if (const auto* change = std::get_if<DesktopChange>(entry.get())) {
            // A change is followed once it has reached the front. With a key press waiting at 0
            // and an activation at 1, the key still goes to the window that had the focus.
            if (i > 0) { // what the user did before comes first
                ++i;
                continue;
            }
            waiting.pop_front();
            (*change)();
            continue;
        }
        const std::optional<MSG> resolved = Resolve(*entry);
        // `entry` still points to the record, so comparing the pointers shows whether it kept its
        // place. If not, the search starts again.
        if (i >= waiting.size() || waiting[i] != entry) { // a procedure was asked and changed the queue
            i = 0;
            continue;
        }
        const auto place = waiting.begin() + static_cast<ptrdiff_t>(i);
        if (!resolved) {
            waiting.erase(place);
            continue;
        }
        if (std::holds_alternative<PointerLeft>(*entry)) { // told only once, so it is kept as the message
            *place = std::make_shared<InputRecord>(*resolved);
            continue;
        }
        if (!filter.Passes(resolved->hwnd, resolved->message)) {
            ++i;
            continue;
        }
        message = *resolved;
        // A look without removal ends here: the entry stays and the key state isn't moved on.
        if (!remove) {
            return true;
        }
        const bool isMouse = std::holds_alternative<MouseRecord>(*entry);
        if (isMouse) {
            // When there is a message about leaving the former window, it goes in before the entry
            // and is met at the same `i` in the next round.
            if (const auto left = MovePointerTo(message.hwnd, message.message >= WM_MOUSEFIRST)) {
                waiting.insert(place, std::make_shared<InputRecord>(*left));
                continue;
            }
        }
        waiting.erase(place);
        FollowState(*entry, message);
        if (isMouse) {
            PrepareMouseMessage(message);
            // A window that is gone by now gets no message; the search begins again.
            if (!IsWindow(message.hwnd)) {
                i = 0;
                continue;
            }
        }
        return true;
    }
    return false;
}

bool QueueLettersOf(const MSG& key) {
    const bool isLast = key.hwnd == lastKey.hwnd && key.message == lastKey.message &&
                        key.wParam == lastKey.wParam && key.time == lastKey.time;
    if (!isLast || lastText.empty()) {
        return false;
    }
    const std::u16string text = std::exchange(lastText, {});
    // Pushed in front from the last unit to the first, so "ab" is taken as a, then b. The exchange
    // above empties the text, so a second call for the same key adds nothing.
    for (auto unit = text.rbegin(); unit != text.rend(); ++unit) {
        const UINT message = key.message == WM_KEYDOWN ? WM_CHAR : WM_SYSCHAR;
        waiting.push_front(
            std::make_shared<InputRecord>(MSG{key.hwnd, message, *unit, key.lParam, key.time, key.pt}));
    }
    return true;
}
