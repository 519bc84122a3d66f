/*
 * Runs slow work under a wait cursor and brings in the progress dialog only when the work outlasts
 * a short patience. The outermost object alive owns the cursor; objects made inside it pass their
 * reports up to it through a static pointer. Time is looked at only when a report comes, so work
 * that never reports never gets the dialog. RunAside makes these reports itself while another
 * thread works.
 */
#include "app/shell/dialogs/long_work.h"

#include "app/shell/base/strings.h"
#include "app/shell/dialogs/about.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "imaging/imaging.h"
#include "platform/windows/focus.h"
#include "viewpane/viewpane.h"

#include <future>

using namespace std::chrono_literals;

// Over a dialog, if one is open. The splash goes by itself, and takes along what lies over it.
static HWND OwnerOfDialog() {
    const HWND active = GetActiveWindow();
    return dynamic_cast<CSplashWindow*>(CSkinWindow::GetSkinWindowObject(active)) ? nullptr : active;
}

LongWork::LongWork(int stringId) : stringId_(stringId) {
    // An inner object takes no cursor and leaves the cancel flag as it is, so a cancel survives
    // nested work.
    if (outermost_)
        return;
    outermost_ = this;
    isCancelled_ = false;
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
    // After 3 s this is 100 * 3 / (3 + 1) = 75, after 9 s it is 90.
    return static_cast<int>(100 * spent / (spent + 1s));
}

bool LongWork::ShowPercent(int percent, bool isCancellable) {
    constexpr auto kPatience = 200ms;
    // The inner percent is dropped, or the bar would jump back with each part.
    if (outermost_ != this)
        return outermost_->ShowPercent(outermost_->PercentByTime(), isCancellable);
    if (isCancelled_ && isCancellable)
        return false;
    if (!ProgressIsOpen() && std::chrono::steady_clock::now() - start_ > kPatience) {
        ProgressShow(GetSkinString(stringId_), OwnerOfDialog(), isCancellable);
        hasDialog_ = true;
    }
    // Only the object that opened the dialog changes its button, moves its bar and closes it;
    // others just keep messages flowing.
    if (hasDialog_ && ProgressIsCancellable() != isCancellable)
        ProgressAllowCancel(isCancellable);
    const bool isCancelledNow = hasDialog_ ? ProgressSetPercent(nullptr, percent) : ProgressKeepAlive();
    isCancelled_ = isCancelled_ || isCancelledNow;
    return !isCancelled_;
}

void LongWork::RunAside(const std::function<void()>& work) {
    constexpr auto kBetweenReports = 40ms;
    std::future<void> done = std::async(work);
    // Without a launch policy the work may be deferred. The wait then doesn't time out, the loop
    // ends, and get() runs the work on this thread. It also passes on an exception of the work.
    while (done.wait_for(kBetweenReports) == std::future_status::timeout)
        Report(PercentByTime());
    done.get();
}

void LongWork::PrepareToShow(ZelObject picture) {
    constexpr int32_t kSmallWidth = 128; // the larger copies are made on the way to this one
    if (ZelLayer* const layer = Send(Send(picture, kPictureGetLayer, 1), kLayerGetHandle))
        RunAside([&] { zelGetlayerZCache(layer, kSmallWidth); });
}
