// The gallery: a window with every control in every state, to look at the skins and to try the controls.
//
//     skin_gallery [en|de] [buttons|lists|album|texts]
#include "skin/gallery/gallery.h"

#include "platform/system/modules.h"
#include "platform/system/text.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"
#include "skin/surface/images/images.h"

#include <cstdio>
#include <string_view>

namespace {

// The program's libraries, as the program itself starts them.
class Libraries {
public:
    explicit Libraries(const std::u16string& folder) {
        Zel0InitCore();
        Zel0InitEngine();
        Zel0InitImage();
        Zel0InitInter();
        controls_ = Zel0LoadModuleDllW((folder + u"/ZelicDll/ZelWidgets.dll").c_str());
    }
    Libraries(const Libraries&) = delete;
    ~Libraries() {
        Zel0FreeModuleDll(controls_);
        Zel0UninitInter();
        Zel0UninitImage();
        Zel0UninitEngine();
        Zel0UninitCore();
    }
    bool AreComplete() const { return controls_; }

private:
    HMODULE controls_;
};

std::u16string ProgramFolder() {
    char16_t path[MAX_PATH] = {};
    GetModuleFileNameW(nullptr, path, MAX_PATH);
    const std::u16string file = path;
    return file.substr(0, file.rfind(u'/'));
}

} // namespace

int main(int count, char** arguments) {
    const std::u16string folder = ProgramFolder();
    const Libraries libraries(folder);
    if (!libraries.AreComplete()) {
        std::fprintf(stderr, "The controls are missing: ZelicDll/ZelWidgets.dll\n");
        return 1;
    }
    Gallery gallery(folder + u"/Gallery");
    std::string page = "buttons";
    int language = kEnglish;
    for (int i = 1; i < count; i++) {
        const std::string_view argument = arguments[i];
        if (argument.size() == 2)
            language = argument[0] << 8 | argument[1];
        else
            page = argument;
    }
    if (!gallery.Open(language, page)) {
        std::fprintf(stderr, "The layouts are missing: Gallery/Gallery.vui\n");
        return 1;
    }
    MSG message;
    while (gallery.IsOpen() && GetMessageW(&message, nullptr, 0, 0) > 0) {
        // While a panel is open, no window has the keyboard, and keys come as those of the system.
        if (message.message == WM_SYSKEYDOWN && message.wParam == VK_ESCAPE)
            CSurfaceManage::GetSurfaceManage()->DestroyPopupSurface();
        DispatchMessageW(&message);
        gallery.FollowLanguage();
    }
    return 0;
}
