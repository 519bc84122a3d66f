#include "platform/windows/session_end.h"

#include "platform/windows/activation.h"
#include "platform/windows/focus.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QSessionManager>
#include <QSocketNotifier>

#include <csignal>
#include <sys/eventfd.h>

namespace {

std::vector<HWND> MainWindows() {
    std::vector<HWND> handles;
    for (const Window* window : Desktop().children)
        if (!window->owner && window->Has(WS_VISIBLE))
            handles.push_back(window->handle);
    return handles;
}

bool MayWindowsEnd() {
    for (const HWND handle : MainWindows()) {
        const auto window = FindWindowRecord(handle);
        if (!window)
            continue;
        WelcomeUser(*window); // wherever he is, he has to see what it asks
        if (!Call(*window, WM_QUERYENDSESSION, 0, 0)) {
            ComeForward(handle);
            return false;
        }
    }
    return true;
}

void EndWindows() {
    const std::vector<HWND> windows = MainWindows();
    if (windows.empty()) // the program is still starting, and a silent disk may hold it up
        PostQuitMessage(0);
    for (const HWND handle : windows) {
        PostMessageW(handle, WM_ENDSESSION, TRUE, 0);
        PostMessageW(handle, WM_SYSCOMMAND, SC_CLOSE, 0);
    }
}

// The session waits for the answer, so it is given within Qt's handler.
void AnswerSession(QSessionManager& session) {
    if (session.allowsInteraction() && !MayWindowsEnd()) // else nobody may object
        session.cancel();
}

// When all programs have agreed, Qt would close windows until one stays.
class EndOfSession : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* target, QEvent* event) override {
        if (target != qApp || event->type() != QEvent::Quit)
            return false;
        EndWindows();
        return true;
    }
};

int signalled = -1; // an event: in a handler of signals, hardly more than writing is allowed

} // namespace

void FollowSessionEnd() {
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, qApp, AnswerSession, Qt::DirectConnection);
    qApp->installEventFilter(new EndOfSession(qApp));
}

void FollowEndingSignals() {
    signalled = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    const auto* notifier = new QSocketNotifier(signalled, QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, qApp, [] {
        eventfd_t count;
        eventfd_read(signalled, &count);
        if (MayWindowsEnd())
            return EndWindows();
        for (const HWND handle : MainWindows())
            if (!IsWindowEnabled(handle)) // it is at work, and may close when that is done
                PostMessageW(handle, WM_CLOSE, 0, 0);
    });
    for (const int signal : {SIGHUP, SIGINT, SIGTERM})
        if (std::signal(signal, [](int) { eventfd_write(signalled, 1); }) == SIG_IGN)
            std::signal(signal, SIG_IGN); // as nohup wants it
}
