// Start and stop of the second module of controls. The program loads it as a module.
#include "skin/controls/plus/plus.h"

#include "platform/windows/window_classes.h"
#include "skin/controls/plus/fields/combo_box.h"
#include "skin/controls/plus/fields/edit_field.h"
#include "skin/controls/plus/fields/region_element.h"
#include "skin/controls/plus/fields/text_field.h"
#include "skin/controls/plus/menus/check_menu_item.h"
#include "skin/controls/plus/menus/menu_button.h"
#include "skin/controls/plus/menus/menu_entry.h"
#include "skin/controls/plus/menus/menu_list.h"
#include "skin/controls/plus/menus/menu_manager.h"
#include "skin/controls/plus/menus/state_images.h"
#include "skin/controls/plus/window_parts/drag_areas.h"
#include "skin/controls/plus/window_parts/fit_container.h"
#include "skin/controls/plus/window_parts/splitter.h"
#include "skin/controls/plus/window_parts/window_shape.h"

namespace {

// Whoever adds a class to this library adds it here.
ClassList<EditField, ComboBox, Splitter, RegionElement, TextField, FitContainer, StateImages, MenuEntry,
          MenuList, RegionVector, ShapeBuilder, MoveArea, ResizeGrip, CheckMenuItem, MenuButton>
    classes;

// Registered by the controls when they first need them.
constexpr const WCHAR* kWindowClasses[] = {TextField::kWindowClass, u"MenuMgr"};

} // namespace

int Zel0InitCommonET() {
    return classes.Start(0);
}

int Zel0UninitCommonET() {
    Menus().Stop();
    const int starts = classes.Stop();
    if (starts == 0)
        for (const WCHAR* name : kWindowClasses)
            UnregisterClassW(name, nullptr);
    return starts;
}

int Zel0Init(intptr_t module) {
    classes.Start(module);
    return 1;
}

int Zel0Uninit() {
    return Zel0UninitCommonET();
}
