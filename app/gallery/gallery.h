// The window of the gallery and what its controls do.
#pragma once

#include "app/gallery/picture_page.h"
#include "skin/controls/controls.h"
#include "skin/surface/surface.h"

#include <initializer_list>
#include <string>

class Gallery {
public:
    // The folder has the compiled layouts. The picture is the path of a file to show, or empty.
    Gallery(const std::u16string& folder, const std::u16string& picture);
    ~Gallery();

    // The language as two letters, the first one in the high byte. Replaces the window that is open.
    bool Open(int language, const std::string& page);
    bool IsOpen() const;
    // After each message: opens the window in the language that was chosen last.
    void FollowLanguage();

private:
    static intptr_t Handle(ZelObject element, uint32_t code, intptr_t param, intptr_t gallery);
    void HandleWindow(const std::string& name, uint32_t code);
    void HandleBars(const std::string& name, uint32_t code);
    static bool HandleAlbum(const ControlOf<kClassAlbum>& album, uint32_t code, intptr_t param);
    static void ShowItem(const ControlOf<kClassAlbum>& album, int32_t index);
    static void ShowSigns(const ControlOf<kClassAlbum>& album, const ItemState& state,
                          std::initializer_list<ControlName> signs);

    void Listen();
    void ShowStates();
    void FillLists();
    void FillAlbum();
    void FillMenus();
    void OpenContextMenu();
    void ShowValue(int32_t value);
    void OpenDialog();
    void OpenPanel(ZelObject anchor);
    // In the status row: what a control told.
    void Report(const std::string& name, uint32_t code, intptr_t param);

    ZelObject Surface() const { return CSurfaceManage::GetSurfaceManage()->GetSurface(window_); }
    ZelObject Find(ControlName name) const { return FindIn(root_, name); }
    template <uint32_t kind>
    ControlOf<kind> Find(ControlNameOf<kind> name) const {
        return FindIn(root_, name);
    }
    std::string CurrentPage() const;

    ObjectRef resources_;
    PicturePage picturePage_;
    ObjectRef root_;
    HWND window_ = nullptr;
    int wantedLanguage_ = 0; // until the window has changed to it
};
