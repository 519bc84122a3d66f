// Start and stop of the editing tools. The program loads them as a module.
#include "tools/tools.h"

#include "tools/base/module_classes.h"

int Zel0Init(intptr_t module) {
    tools::ClassFamily::StartAll(module);
    return 1;
}

int BrushworkInit() {
    tools::ClassFamily::StartAll(0);
    return 1;
}

int BrushworkUninit() {
    tools::ClassFamily::StopAll();
    return 1;
}

int Zel0Uninit() {
    return BrushworkUninit();
}
