/*
 * Reports on work through the shared progress dialog, which is opened once the work has lasted
 * more than 300 ms. A dialog that somebody else has open is left alone: hasDialog_ says whether
 * this object opened it and so may set and close it.
 */
#include "app/result/view/long_work.h"

#include "app/shell/base/strings.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/windows/application.h"

#include <future>

using namespace std::chrono_literals;

LongWork::~LongWork() {
    if (hasDialog_)
        ProgressClose();
}

void LongWork::Report(int percent) {
    constexpr auto kPatience = 300ms;
    if (!ProgressIsOpen() && std::chrono::steady_clock::now() - start_ > kPatience) {
        ProgressShow(GetSkinString(stringId_), MainFrameWindow(), false);
        hasDialog_ = true;
    }
    if (hasDialog_)
        ProgressSetPercent(nullptr, percent);
}

// The result holds a bare pointer to this object, which has to outlive the saving.
SaveProgress LongWork::AsSaveProgress() {
    return {0, 100, [](int32_t percent, void* self) { static_cast<LongWork*>(self)->Report(percent); },
            nullptr, this};
}

void LongWork::RunAside(const std::function<void()>& work) {
    // The bar is half way after this time, and never arrives.
    constexpr auto kUsual = 1s;
    constexpr auto kBetweenReports = 40ms;
    std::future<void> done = std::async(std::launch::async, work);
    while (done.wait_for(kBetweenReports) != std::future_status::ready) {
        const auto spent = std::chrono::steady_clock::now() - start_;
        // 1 s after the start this gives 50, after 3 s 75.
        Report(static_cast<int>(100 * spent / (spent + kUsual)));
    }
    // An exception from the work is thrown again here, on the calling thread.
    done.get();
}
