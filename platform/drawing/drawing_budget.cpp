#include "platform/drawing/drawing_budget.h"

#include <limits>
#include <utility>

static constexpr int64_t kNoLimit = std::numeric_limits<int64_t>::max();
static thread_local int64_t left = kNoLimit;

DrawingBudget::DrawingBudget(int64_t pixels) : outside_(std::exchange(left, pixels)) {}

DrawingBudget::~DrawingBudget() {
    left = outside_;
}

bool DrawingBudget::Spend(int64_t pixels) {
    if (left == kNoLimit) {
        return true;
    }
    left -= left < 0 ? 0 : pixels;
    return left >= 0;
}
