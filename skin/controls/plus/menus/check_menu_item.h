// Private: a check box that also keeps a label.
#pragma once

#include "skin/controls/controls.h"
#include "skin/controls/plus/menus.h"

struct CheckMenuItem : ZelClass<CheckMenuItem, kClassCheckMenuItem, kClassCheckBox> {
    Word Handle(const Call& call);

private:
    int32_t LoadLabel(ZelObject file);
    void SetLabel(const char* text);

    OwnObject label_;
};
