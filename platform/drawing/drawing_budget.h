// Private: a limit for drawings that come from files. A few bytes can ask for any amount of
// painting; beyond the budget nothing more is drawn, and the one who plays the file learns of it.
#pragma once

#include <chrono>
#include <cstdint>

// What a drawing may still cost, in all its playings.
struct DrawingWork {
    int64_t pixels;                // the unit is about the work of one
    std::chrono::nanoseconds time; // of the processor: for what can't be told beforehand
};

class DrawingBudget {
public:
    // Holds for this thread until the end of the scope.
    explicit DrawingBudget(DrawingWork& work);
    ~DrawingBudget();
    DrawingBudget(const DrawingBudget&) = delete;
    DrawingBudget& operator=(const DrawingBudget&) = delete;

    // False when the budget of this thread is used up. Without a budget it is always true.
    static bool Spend(int64_t pixels);

private:
    bool HasTime();

    DrawingWork& work_;
    DrawingBudget* const outside_;
    const std::chrono::nanoseconds start_; // on the thread's own clock
    std::chrono::steady_clock::time_point nextLook_;
};
