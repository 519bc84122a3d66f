/*
 * Limits painting for each thread: a new budget becomes the current one, Spend charges pixels to
 * its DrawingWork and checks the processor time, and the destructor books the time used and makes
 * the outer budget current again.
 */
#include "platform/drawing/drawing_budget.h"

#include "platform/background_work.h"

#include <ctime>

using std::chrono::nanoseconds, std::chrono::seconds, std::chrono::steady_clock;

static thread_local DrawingBudget* current = nullptr;

static nanoseconds ThreadTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return seconds(time.tv_sec) + nanoseconds(time.tv_nsec);
}

DrawingBudget::DrawingBudget(DrawingWork& work)
    : work_(work), outside_(current), start_(ThreadTime()), nextLook_(steady_clock::now() + work.time) {
    current = this;
}

DrawingBudget::~DrawingBudget() {
    work_.time -= ThreadTime() - start_;
    current = outside_;
}

// The thread's clock costs more than the other, which is never behind it.
bool DrawingBudget::HasTime() {
    if (steady_clock::now() < nextLook_)
        return true;
    const nanoseconds left = work_.time - (ThreadTime() - start_);
    nextLook_ = steady_clock::now() + left;
    return left.count() > 0;
}

bool DrawingBudget::Spend(int64_t pixels) {
    if (!current)
        return true;
    int64_t& left = current->work_.pixels;
    // A negative count stays negative, so later calls fail too. With 10 left, spending 10 gives 0
    // and succeeds; spending 1 more fails.
    if (left >= 0)
        left = !current->HasTime() || IsInterrupted() ? -1 : left - pixels;
    return left >= 0;
}
