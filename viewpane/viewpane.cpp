// Start and stop of the picture view. The program loads it as a module.
#include "viewpane/viewpane.h"

#include "viewpane/control/image_control.h"
#include "viewpane/control/view_image.h"
#include "viewpane/documents/layer_element.h"
#include "viewpane/documents/picture_element.h"
#include "viewpane/documents/plug_table.h"
#include "viewpane/tools/pan_tool.h"
#include "viewpane/tools/selection_drag_tool.h"
#include "viewpane/tools/tool_base.h"
#include "viewpane/tools/tool_list.h"
#include "viewpane/tools/zoom_rect_tool.h"
#include "viewpane/tools/zooming.h"

namespace viewpane {
namespace {

// Registers the classes of the picture view from one list that both pairs of entry points share.
// Starts are counted, so each needs its own stop, whichever pair it came through. A class has to
// stand in this list before objects of it can be made.
ClassList<ImageControl, ViewImage, PictureElement, ToolBase, ToolList, ActionElement, LayerElement, OperBase,
          PanTool, SelectionDragTool, ZoomRectTool, ZoomOutTool, ZoomOper>
    classes;

} // namespace
} // namespace viewpane

int ImageCtrlInit() {
    viewpane::classes.Start(0);
    return 1;
}

int ImageCtrlUninit() {
    viewpane::classes.Stop();
    return 1;
}

int Zel0Init(intptr_t module) {
    viewpane::classes.Start(module);
    return 1;
}

int Zel0Uninit() {
    return ImageCtrlUninit();
}

// The answer is the argument itself, so null comes back as null even though the module then uses
// its own table.
PlugTable* ImageCtrlSetFilter(PlugTable* table) {
    viewpane::SupplyPlugTable(table);
    return table;
}
