// Rectangles. Sums are clamped to the range of a coordinate, so that no caller's numbers can turn one inside
// out by overflow.
#include "outside/zelsys/zelsys.h"

#include <algorithm>
#include <limits>

namespace {

// The sum is made in 64 bits and then clamped: 2147483000 + 2147483647 gives 2147483647.
LONG Add(LONG a, int64_t b) {
    return static_cast<LONG>(
        std::clamp<int64_t>(a + b, std::numeric_limits<LONG>::min(), std::numeric_limits<LONG>::max()));
}

} // namespace

// The overlap is built in a local, so the destination may be a or b. For rectangles that are apart
// or merely touch, left reaches right or top reaches bottom: {0, 0, 10, 10} and {10, 0, 20, 10}
// give left 10 and right 10, which counts as empty.
int zelRectIntersect(RECT* destination, const RECT* a, const RECT* b) {
    RECT shared = {std::max(a->left, b->left), std::max(a->top, b->top), std::min(a->right, b->right),
                   std::min(a->bottom, b->bottom)};
    bool empty = zelRectIsEmpty(&shared);
    if (destination)
        *destination = empty ? RECT{} : shared;
    return !empty;
}

// Empty inputs are sorted out first, because the minimum and maximum would stretch the result to
// wherever an empty rectangle happens to lie.
void zelRectUnion(RECT* destination, const RECT* a, const RECT* b) {
    if (zelRectIsEmpty(a))
        *destination = zelRectIsEmpty(b) ? RECT{} : *b;
    else if (zelRectIsEmpty(b))
        *destination = *a;
    else
        *destination = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
                        std::max(a->bottom, b->bottom)};
}

// Each edge is clamped by itself, so a rectangle pushed against the limit gets narrower and can
// end up empty.
void zelRectOffset(RECT* rectangle, int32_t dx, int32_t dy) {
    *rectangle = {Add(rectangle->left, dx), Add(rectangle->top, dy), Add(rectangle->right, dx),
                  Add(rectangle->bottom, dy)};
}

// dx and dy are widened before the minus sign, since -(-2147483648) does not fit 32 bits. Negative
// amounts shrink, and edges that meet or cross make the rectangle empty.
void zelRectInflate(RECT* rectangle, int32_t dx, int32_t dy) {
    *rectangle = {Add(rectangle->left, -int64_t{dx}), Add(rectangle->top, -int64_t{dy}),
                  Add(rectangle->right, dx), Add(rectangle->bottom, dy)};
}

void zelRectEmpty(RECT* rectangle) {
    *rectangle = {};
}

// Rectangles with crossed edges count as empty too, not just those without width or height.
int zelRectIsEmpty(const RECT* rectangle) {
    return rectangle->left >= rectangle->right || rectangle->top >= rectangle->bottom;
}

// Compares edges, not pixels: two empty rectangles at different places are unequal.
int zelRectIsEqual(const RECT* a, const RECT* b) {
    return a->left == b->left && a->top == b->top && a->right == b->right && a->bottom == b->bottom;
}

int zelRectIsPtIn(const RECT* rectangle, int32_t x, int32_t y) {
    return x >= rectangle->left && x < rectangle->right && y >= rectangle->top && y < rectangle->bottom;
}
