// Work that is over in a moment with most pictures and takes seconds with the largest. For a scope it shows
// the wait cursor; when the work goes on, it opens the progress dialog, unless that is open already.
// Work inside other work counts as a part of that.
#pragma once

#include "app/shell/base/cursors.h"
#include "outside/zelbase/zelbase.h"
#include "platform/background_threads.h"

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
    void Report(int percent);
    // For work that does not: it runs on another thread while this one keeps the windows alive. It must not
    // touch a picture that is shown.
    void RunAside(const std::function<void()>& work);
    // For work on the user's files. Their disk may fall silent meanwhile: then the result is an empty one,
    // and the work goes on alone, so it has to own all that it uses.
    template <class Work>
    auto AskDisk(const std::vector<std::u16string>& paths, Work work) {
        return ::AskDisk(paths, std::move(work), [this] { Report(PercentByTime()); });
    }

    // Makes the reduced copies from which a picture is shown, which would else hold up its first drawing.
    void PrepareToShow(ZelObject picture);

private:
    int PercentByTime() const;
    void ShowPercent(int percent);

    static inline LongWork* outermost_ = nullptr;
    std::optional<WaitCursor> cursor_;
    int stringId_;
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
    bool hasDialog_ = false;
};
