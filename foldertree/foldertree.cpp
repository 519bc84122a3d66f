// Start and stop of the folder tree. The program loads it as a module.
#include "foldertree/foldertree.h"

#include "foldertree/tree_container.h"
#include "foldertree/tree_element.h"

namespace {

ClassList<foldertree::FolderTreeView, foldertree::FolderTree> classes;

int Start(intptr_t module) {
    classes.Start(module);
    return 1;
}

int Stop() {
    const int starts = classes.Stop();
    if (starts == 0)
        foldertree::EndParking();
    return starts;
}

} // namespace

int TreeControlInit() {
    return Start(0);
}

int TreeControlUninit() {
    return Stop();
}

int Zel0Init(intptr_t module) {
    return Start(module);
}

int Zel0Uninit() {
    return Stop();
}
