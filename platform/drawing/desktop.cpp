// Starts Qt the way the whole program relies on: X11 or no display at all, one unit for one device pixel, and
// numbers that print with a point.
#include "platform/drawing/desktop.h"

#include "platform/locks.h"

#include <QApplication>
#include <QThread>

#include <array>
#include <atomic>
#include <clocale>
#include <cstdlib>
#include <optional>
#include <string>
#include <unistd.h>

namespace {

// Sets an environment variable, or removes it, until the end of the scope. Programs started later inherit the
// user's own values.
class ScopedVariable {
public:
    ScopedVariable(const char* name, const char* value) : name_(name) {
        if (const char* before = std::getenv(name)) {
            before_ = before;
        }
        Set(value);
    }
    ~ScopedVariable() { Set(before_ ? before_->c_str() : nullptr); }
    ScopedVariable(const ScopedVariable&) = delete;
    ScopedVariable& operator=(const ScopedVariable&) = delete;

private:
    void Set(const char* value) {
        if (value) {
            setenv(name_, value, 1);
        } else {
            unsetenv(name_);
        }
    }

    const char* name_;
    std::optional<std::string> before_;
};

// A Wayland session reaches the program through its X11 server: only there can a window be placed, read the
// screen and hold the mouse.
const char* WantedPlugIn() {
    if (const char* asked = std::getenv("QT_QPA_PLATFORM")) {
        return asked;
    }
    return std::getenv("DISPLAY") ? "xcb" : "offscreen";
}

// Never deleted: static objects of other libraries may still own windows and fonts when the process ends.
QApplication* MakeApplication() {
    const std::string plugIn = WantedPlugIn();
    const ScopedVariable variables[] = {{"QT_QPA_PLATFORM", plugIn.c_str()},
                                        {"QT_ENABLE_HIGHDPI_SCALING", "0"},
                                        {"QT_FONT_DPI", "96"},
                                        {"QT_SCALE_FACTOR", nullptr},
                                        {"QT_SCREEN_SCALE_FACTORS", nullptr}};
    static int count = 1;
    static std::array<char, 10> name = {"seamweave"};
    static std::array<char*, 2> arguments = {name.data(), nullptr};
    auto* application = new QApplication(count, arguments.data());
    std::setlocale(LC_NUMERIC, "C"); // Qt takes over the user's, in which a printed 1.5 may read "1,5"
    application->setQuitOnLastWindowClosed(false);
    return application;
}

} // namespace

bool StartDesktop() {
    static std::atomic<bool> started;
    static Mutex lock;
    if (started) {
        return true;
    }
    const Guard guard(lock);
    if (!started && !QCoreApplication::instance()) {
        if (gettid() != getpid()) {
            return false;
        }
        MakeApplication();
    }
    started = true;
    return true;
}

bool OnDesktopThread() {
    const QCoreApplication* application = QCoreApplication::instance();
    return application && application->thread() == QThread::currentThread();
}

bool IsOffscreen() {
    static const bool isOffscreen = QGuiApplication::platformName() == "offscreen";
    return isOffscreen;
}
