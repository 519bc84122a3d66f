#include "platform/windows/desktop_events.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_widget.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QThread>
#include <QTimer>
#include <QWidget>

#include <unistd.h>

using Clock = std::chrono::steady_clock;

static Clock::time_point lastHandled;

// How long messages may keep the desktop waiting.
static constexpr std::chrono::milliseconds kPatience(8);

// How deep in event loops of Qt the innermost GetMessage waits; nothing waits while a procedure runs.
static int waitingLevel = 0;

static QTimer& Alarm() {
    static QTimer* alarm = [] {
        auto* made = new QTimer(qApp);
        made->setSingleShot(true);
        made->setTimerType(Qt::PreciseTimer);
        return made;
    }();
    return *alarm;
}

static void SetAlarm(std::optional<Clock::time_point> time) {
    if (!time) {
        Alarm().stop();
        return;
    }
    // Rounded up: waking too early would only mean to wait again.
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(*time - Clock::now());
    Alarm().start(std::max(left, std::chrono::milliseconds(0)));
}

// Handles the messages that wait, but not for long. True when some are left.
static bool DispatchWaitingMessages() {
    const auto end = Clock::now() + kPatience;
    MSG message;
    while (TakeMessage(message, {}, true, false)) {
        if (message.message == WM_QUIT) { // meant for the loop below, which goes on once this one has ended
            PostQuitMessage(static_cast<int>(message.wParam));
            if (QWidget* dialog = QApplication::activeModalWidget()) {
                dialog->close();
            }
            return false;
        }
        TranslateMessage(&message);
        DispatchMessageW(&message);
        if (Clock::now() > end) {
            return true;
        }
    }
    return false;
}

// Qt runs loops of its own: dialogs, menus, dragging. Before such a one sleeps, it takes care of our windows.
static void ServeInsideForeignLoop() {
    if (QThread::currentThread()->loopLevel() <= waitingLevel) {
        return;
    }
    const bool isBusy = DispatchWaitingMessages();
    ShowDrawnPixels();
    SetAlarm(isBusy ? Clock::now() : MessageQueue::Mine()->NextTimer());
}

void ServeForeignLoops() {
    QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, qApp,
                     ServeInsideForeignLoop);
}

static void Handle(QEventLoop::ProcessEventsFlags flags) {
    ShowDrawnPixels();
    QCoreApplication::processEvents(flags);
    EnsureCapture();
    lastHandled = Clock::now();
}

void HandleDesktopEvents() {
    Handle(QEventLoop::AllEvents);
}

bool DesktopEventsAreOverdue() {
    return Clock::now() - lastHandled > kPatience;
}

void WaitForDesktopEvents(std::optional<Clock::time_point> end) {
    SetAlarm(end);
    const int levelBefore = std::exchange(waitingLevel, QThread::currentThread()->loopLevel());
    Handle(QEventLoop::WaitForMoreEvents);
    waitingLevel = levelBefore;
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // Qt leaves this to its main loop
}

void WakeDesktopThread(DWORD thread) {
    const QCoreApplication* application = QCoreApplication::instance();
    if (application && thread == static_cast<DWORD>(getpid())) {
        if (QAbstractEventDispatcher* events = QAbstractEventDispatcher::instance(application->thread())) {
            events->wakeUp();
        }
    }
}
