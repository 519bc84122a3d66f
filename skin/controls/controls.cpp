// Start and stop of the controls. The program loads them as a module.
#include "skin/controls/controls.h"

#include "skin/controls/buttons/button.h"
#include "skin/controls/buttons/cell.h"
#include "skin/controls/buttons/check_box.h"
#include "skin/controls/buttons/focus_strip.h"
#include "skin/controls/buttons/radio.h"
#include "skin/controls/buttons/tab_group.h"
#include "skin/controls/buttons/tab_item.h"
#include "skin/controls/buttons/view.h"
#include "skin/controls/list/list.h"
#include "skin/controls/scrolling/scroll_bar.h"
#include "skin/controls/scrolling/scroll_link.h"
#include "skin/controls/scrolling/scroll_pane.h"
#include "skin/controls/table/album.h"
#include "skin/controls/table/table.h"
#include "skin/controls/values/alias.h"
#include "skin/controls/values/object_list.h"
#include "skin/controls/values/path_value.h"

namespace {

// Whoever adds a class to this library adds it here.
ClassList<View, Button, CheckBox, RadioButton, RadioGroup, Thumb, ScrollBar, FocusStrip, Cell, List, TabItem,
          TabGroup, Table, Album, ScrollPane, ScrollLink, PathValue, ObjectList, Alias>
    classes;

} // namespace

// Works on the same class list as Zel0Init, but with 0 for the module, and passes on what Start
// answers.
int Zel0InitCommon() {
    return classes.Start(0);
}

// Starts and stops are counted, so each successful start needs one stop of its own.
int Zel0UninitCommon() {
    return classes.Stop();
}

// Here the module of the caller reaches every class in the list.
int Zel0Init(intptr_t module) {
    classes.Start(module);
    // The answer of Start is dropped: the caller gets 1 in every case, unlike with Zel0InitCommon.
    return 1;
}

// Does the same as Zel0UninitCommon, on the same list.
int Zel0Uninit() {
    return classes.Stop();
}
