// For tests: what the pages of the running program work on.
#pragma once

#include "app/shell/frame/main_frame.h"
#include "app/shell/windows/application.h"

inline Panorama& ThePanorama() {
    return dynamic_cast<CMainFrame&>(*App().MainWindow()).GetPanorama();
}
