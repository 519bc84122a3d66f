// Calls that hosts still make and that have nothing to do.
#include "imaging/imaging.h"

void zelDrawMoveBorder(intptr_t, intptr_t, intptr_t) {}

void zelEvaluteReport() {}

int32_t zelGetZoomLevel(intptr_t, intptr_t, intptr_t) {
    return 0;
}

int32_t zelGetExifInfosByStyle() {
    return 0;
}

int32_t zelLoadFilePlugInsByVector() {
    return 0;
}
