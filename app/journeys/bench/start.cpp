// How long the first page takes, beside an empty window of the toolkit. Both are counted from the moment at
// which the libraries are loaded.
#include "app/journeys/harness/journey.h"
#include "app/shell/windows/application.h"

#include <QApplication>
#include <QWidget>
#include <QWindow>

#include <chrono>

namespace {

using Clock = std::chrono::steady_clock;
using StartBench = Journey;

void Report(const char* what, Clock::time_point start) {
    const std::chrono::duration<double, std::milli> passed = Clock::now() - start;
    std::printf("%-14s %5.0f ms, %5.0f ms of the processor\n", what, passed.count(),
                1000.0 * std::clock() / CLOCKS_PER_SEC);
}

TEST_F(StartBench, FirstPage) {
    desktop.hasXServer = true;
    Start({}, [] {}); // the server runs, and the files are in memory
    for (int round = 0; round < 3; round++) {
        Clock::time_point start = Clock::now();
        InOwnProcess([&] {
            int count = 0;
            QApplication application(count, nullptr);
            QWidget window;
            window.showMaximized();
            while (!window.windowHandle()->isExposed())
                QApplication::processEvents(QEventLoop::WaitForMoreEvents);
            Report("empty window", start);
        });
        start = Clock::now();
        Start({}, [&] {
            WaitFor("the first page", [] { return IsOnScreen(MainFrameWindow()); });
            Report("first page", start);
        });
    }
}

} // namespace
