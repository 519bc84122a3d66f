// Start and stop of the controls. The program loads them as a module.
#include "skin/controls/controls.h"

#include "skin/controls/album.h"
#include "skin/controls/alias.h"
#include "skin/controls/button.h"
#include "skin/controls/cell.h"
#include "skin/controls/check_box.h"
#include "skin/controls/focus_strip.h"
#include "skin/controls/list.h"
#include "skin/controls/object_list.h"
#include "skin/controls/path_value.h"
#include "skin/controls/radio.h"
#include "skin/controls/scroll_bar.h"
#include "skin/controls/scroll_link.h"
#include "skin/controls/scroll_pane.h"
#include "skin/controls/tab_group.h"
#include "skin/controls/tab_item.h"
#include "skin/controls/table.h"
#include "skin/controls/view.h"

namespace {

// Whoever adds a class to this library adds it here.
ClassList<View, Button, CheckBox, RadioButton, RadioGroup, Thumb, ScrollBar, FocusStrip, Cell, List, TabItem,
          TabGroup, Table, Album, ScrollPane, ScrollLink, PathValue, ObjectList, Alias>
    classes;

} // namespace

int Zel0InitCommon() {
    return classes.Start(0);
}

int Zel0UninitCommon() {
    return classes.Stop();
}

int Zel0Init(intptr_t module) {
    classes.Start(module);
    return 1;
}

int Zel0Uninit() {
    return classes.Stop();
}
