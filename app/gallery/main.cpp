// The gallery: a window with every control in every state, to look at the skins and to try the controls.
//
//     skin_gallery [en|de] [page, such as buttons or menus] [display scale] [path of a picture, with a /]
//
// With --once it ends as soon as the page is shown.
#include "app/gallery/gallery.h"

#include "platform/system/modules.h"
#include "platform/system/text.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"
#include "skin/surface/images/images.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <vector>

namespace {

constexpr const char16_t* kModules[] = {u"ZelWidgets.dll", u"ZelWidgetsPlus.dll", u"ViewPane.dll",
                                        u"ZelFolderTree.dll"};

// The program's libraries, as the program itself starts them.
class Libraries {
public:
    explicit Libraries(const std::u16string& folder) {
        Zel0InitCore();
        Zel0InitEngine();
        Zel0InitImage();
        Zel0InitInter();
        for (const char16_t* name : kModules)
            modules_.push_back(Zel0LoadModuleDllW((folder + u"/ZelicDll/" + name).c_str()));
    }
    Libraries(const Libraries&) = delete;
    ~Libraries() {
        std::for_each(modules_.rbegin(), modules_.rend(), Zel0FreeModuleDll);
        Zel0UninitInter();
        Zel0UninitImage();
        Zel0UninitEngine();
        Zel0UninitCore();
    }
    bool AreComplete() const { return !std::ranges::count(modules_, nullptr); }

private:
    std::vector<HMODULE> modules_;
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
        std::fprintf(stderr, "Modules with controls are missing in ZelicDll\n");
        return 1;
    }
    std::u16string picture;
    std::string page = "buttons";
    int language = kEnglish;
    bool isOnce = false;
    for (int i = 1; i < count; i++) {
        const std::string_view argument = arguments[i];
        if (argument.find('/') != argument.npos)
            picture = ToUtf16(argument);
        else if (argument == "--once")
            isOnce = true;
        else if (const double scale = std::atof(arguments[i]); scale > 0)
            Zel0ConfigEngine(kConfigScale, Word(&scale));
        else if (argument.size() == 2)
            language = argument[0] << 8 | argument[1];
        else
            page = argument;
    }
    Gallery gallery(folder + u"/Gallery", picture);
    if (!gallery.Open(language, page)) {
        std::fprintf(stderr, "The layouts are missing: Gallery/Gallery.vui\n");
        return 1;
    }
    MSG message;
    const auto goesOn = [&] { return !isOnce || PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE); };
    while (gallery.IsOpen() && goesOn() && GetMessageW(&message, nullptr, 0, 0) > 0) {
        // While a panel is open, no window has the keyboard, and keys come as those of the system.
        if (message.message == WM_SYSKEYDOWN && message.wParam == VK_ESCAPE)
            CSurfaceManage::GetSurfaceManage()->DestroyPopupSurface();
        TranslateMessage(&message);
        DispatchMessageW(&message);
        gallery.FollowLanguage();
    }
    return 0;
}
