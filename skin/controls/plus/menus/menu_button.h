// Private: a button that only reports what the pointer does, by the numbers of the inputs. It never takes the
// mouse, which the open menus hold.
#pragma once

#include "skin/controls/controls.h"
#include "skin/controls/plus/menus.h"

struct MenuButton : ZelClass<MenuButton, kClassMenuButton, kClassButton> {
    Word Handle(const Call& call);

private:
    Word TakeInput(const Call& call);
};
