// Work that is over in a moment with most pictures and takes seconds with the largest. For a scope it shows
// the wait cursor; when the work goes on, it opens the progress dialog, unless that is open already.
// Work inside other work counts as a part of that.
#pragma once

#include "app/shell/base/cursors.h"
#include "outside/zelbase/zelbase.h"
#include "platform/errand.h"

#include <chrono>
#include <functional>
#include <optional>

class LongWork {
public:
    // `stringId`: what the dialog says.
    explicit LongWork(int stringId);
    LongWork(const LongWork&) = delete;
    LongWork& operator=(const LongWork&) = delete;
    ~LongWork();

    // For work that knows how far it is.
    void Report(int percent) { ShowPercent(percent, false); }
    // For work that can be given up: false when the user wants that.
    bool MayGoOn(int percent) { return ShowPercent(percent, true); }
    // For work that does not: it runs on another thread while this one keeps the windows alive. It must not
    // touch a picture that is shown.
    void RunAside(const std::function<void()>& work);
    // For an errand to the user's files, as long as this lives; the user may give it up. The short patience
    // is for questions of which the answer may be missing.
    Patience ForErrand(std::chrono::seconds time = kLongPatience) {
        return {time, [this] { return MayGoOn(PercentByTime()); }};
    }
    // Whether the user gave up the last one. He isn't told then that a disk doesn't answer.
    static bool WasCancelled() { return isCancelled_; }

    // Makes the reduced copies from which a picture is shown, which would else hold up its first drawing.
    void PrepareToShow(ZelObject picture);

private:
    int PercentByTime() const;
    bool ShowPercent(int percent, bool isCancellable);

    static inline LongWork* outermost_ = nullptr;
    static inline bool isCancelled_ = false;
    std::optional<WaitCursor> cursor_;
    const int stringId_;
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
    bool hasDialog_ = false;
};
