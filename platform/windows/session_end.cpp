#include "platform/windows/session_end.h"

#include "platform/windows/activation.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QSessionManager>

namespace {

std::vector<HWND> MainWindows() {
    std::vector<HWND> handles;
    for (const Window* window : Desktop().children)
        if (!window->owner && window->Has(WS_VISIBLE))
            handles.push_back(window->handle);
    return handles;
}

// The session waits for the answer, so it is given within Qt's handler.
void AskWindows(QSessionManager& session) {
    if (!session.allowsInteraction()) // nor may anybody object then
        return;
    for (const HWND handle : MainWindows()) {
        const auto window = FindWindowRecord(handle);
        if (!window)
            continue;
        WelcomeUser(*window); // wherever he is, he has to see what it asks
        if (!Call(*window, WM_QUERYENDSESSION, 0, 0)) {
            session.cancel();
            return ComeForward(handle);
        }
    }
}

// When all programs have agreed, Qt would close windows until one stays.
class EndOfSession : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* target, QEvent* event) override {
        if (target != qApp || event->type() != QEvent::Quit)
            return false;
        for (const HWND handle : MainWindows()) {
            PostMessageW(handle, WM_ENDSESSION, TRUE, 0);
            PostMessageW(handle, WM_SYSCOMMAND, SC_CLOSE, 0);
        }
        return true;
    }
};

} // namespace

void FollowSessionEnd() {
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, qApp, AskWindows, Qt::DirectConnection);
    qApp->installEventFilter(new EndOfSession(qApp));
}
