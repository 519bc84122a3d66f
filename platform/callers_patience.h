// Libraries that write files know neither how long their caller may wait for the disk nor what keeps its
// windows alive. So the caller says it, and they work on the disk by these functions.
#pragma once

#include "platform/errand.h"

#include <utility>

// For this thread, as long as it lives. A thread that says nothing waits as long as it takes.
class EXPORTED CallersPatience {
public:
    explicit CallersPatience(Patience patience);
    ~CallersPatience();
    CallersPatience(const CallersPatience&) = delete;
    CallersPatience& operator=(const CallersPatience&) = delete;

    // Null when it said nothing.
    static CallersPatience* Find();

    template <class Answer>
    std::optional<Answer> WaitFor(Errand<Answer>& errand) {
        std::optional<Answer> answer = errand.Wait(patience_);
        hasEnded_ |= !answer;
        return answer;
    }
    // Whether an errand was given up.
    bool HasEnded() const { return hasEnded_; }

private:
    const Patience patience_;
    CallersPatience* const outside_;
    bool hasEnded_ = false;
};

// On an errand, or at once. Nothing when it was given up.
template <class Work, class... Needs>
auto DoForCaller(std::u16string where, Work work, Needs... needs) {
    using Answer = std::invoke_result_t<Work, Needs&...>;
    if (CallersPatience* patience = CallersPatience::Find()) {
        Errand<Answer> errand(std::move(where), work, std::move(needs)...);
        return patience->WaitFor(errand);
    }
    return std::optional<Answer>(std::invoke(work, needs...));
}

// For what has to be removed again, also after a cancel. It is waited for a little, since its folder may have
// to go next; but by now the user expects to go on. For destructors: copies are made where a lack of memory
// is caught.
template <class Work, class... Needs>
void CleanUpForCaller(const std::u16string& where, Work work, Needs&&... needs) {
    try {
        if (CallersPatience::Find())
            RunErrand(where, {std::chrono::seconds(1)}, work, std::forward<Needs>(needs)...);
        else
            std::invoke(work, needs...);
    } catch (...) { // nobody could do anything about it
    }
}
