#include "app/shell/dialogs/long_work.h"

#include "app/shell/base/strings.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "imaging/imaging.h"
#include "platform/windows/focus.h"
#include "viewpane/viewpane.h"

#include <future>

using namespace std::chrono_literals;

LongWork::LongWork(int stringId, bool isCancellable) : stringId_(stringId), isCancellable_(isCancellable) {
    if (outermost_)
        return;
    outermost_ = this;
    cursor_.emplace();
}

LongWork::~LongWork() {
    if (hasDialog_)
        ProgressClose();
    if (outermost_ == this)
        outermost_ = nullptr;
}

// The bar is half way after a second, and never arrives.
int LongWork::PercentByTime() const {
    const auto spent = std::chrono::steady_clock::now() - start_;
    return static_cast<int>(100 * spent / (spent + 1s));
}

void LongWork::ShowPercent(int percent) {
    constexpr auto kPatience = 200ms;
    if (!isCancelled_ && !ProgressIsOpen() && std::chrono::steady_clock::now() - start_ > kPatience) {
        ProgressShow(GetSkinString(stringId_), GetActiveWindow(), isCancellable_);
        hasDialog_ = true;
    }
    if (hasDialog_)
        isCancelled_ = isCancelled_ || ProgressSetPercent(nullptr, percent);
    else
        ProgressKeepAlive();
}

void LongWork::Report(int percent) {
    outermost_->ShowPercent(outermost_ == this ? percent : outermost_->PercentByTime());
}

void LongWork::RunAside(const std::function<void()>& work) {
    constexpr auto kBetweenReports = 40ms;
    std::future<void> done = std::async(work);
    while (done.wait_for(kBetweenReports) == std::future_status::timeout)
        Report(PercentByTime());
    done.get();
}

void LongWork::PrepareToShow(ZelObject picture) {
    constexpr int32_t kSmallWidth = 128; // the larger copies are made on the way to this one
    if (ZelLayer* const layer = Send(Send(picture, kPictureGetLayer, 1), kLayerGetHandle))
        RunAside([&] { zelGetlayerZCache(layer, kSmallWidth); });
}
