// Private: the base of controls whose children are parts of one control. It takes the focus for them, and the
// arrow keys go from child to child.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

struct FocusStrip : ZelClass<FocusStrip, kClassFocusStrip, kClassContainer> {
    Word Handle(const Call& call);

private:
    bool MoveByKey(const KeyRecord& key);
};
