// seamweave [pictures]
#include "app/shell/frame/main_app.h"
#include "platform/system/text.h"
#include "platform/windows/desktop_scale.h"

#include <cstdio>

int main(int count, char** arguments) {
    // Checked before the application object is made, so that a missing display ends in a readable
    // message and exit code 1.
    if (!HasDisplay()) {
        std::fputs("Seamweave needs a display. Without one, stitch_host stitches on the command line.\n",
                   stderr);
        return 1;
    }
    AppConfig config;
    // Starts at 1 to leave out the program's own name.
    for (int i = 1; i < count; i++)
        config.arguments.push_back(FromHostPath(arguments[i]));
    return CMainApp(std::move(config)).Run();
}
