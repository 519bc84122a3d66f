// Private: a limit for drawings that come from files. A few bytes can ask for any amount of
// painting; beyond the budget nothing more is drawn, and the one who plays the file learns of it.
#pragma once

#include <cstdint>

class DrawingBudget {
public:
    // Holds for this thread until the end of the scope. The unit is about the work of one pixel.
    explicit DrawingBudget(int64_t pixels);
    ~DrawingBudget();
    DrawingBudget(const DrawingBudget&) = delete;
    DrawingBudget& operator=(const DrawingBudget&) = delete;

    // False when the budget of this thread is used up. Without a budget it is always true.
    static bool Spend(int64_t pixels);

private:
    int64_t outside_;
};
