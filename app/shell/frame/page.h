// A page of the main window, and the commands that the menu sends it.
#pragma once

#include "skin/engine/engine.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

class Panorama;

enum Command : int {
    kCommandCheckUpdate = 2,
    kCommandHowToShootVideo = 6,
    kCommandExportImages = 9,
    kCommandOpenVideo = 10,
    kCommandNew = 11,
    kCommandOpen = 12,
    kCommandSave = 13,
    kCommandExport = 14,
    kCommandPrintSetup = 15,
    kCommandPrint = 16,
    kCommandExit = 17,
    kCommandZoomIn = 18,
    kCommandZoomOut = 19,
    kCommandFullScreen = 20,
    kCommandFileProperties = 21,
    kCommandHelp = 22,
    kCommandHowToShoot = 23,
    kCommandChecklist = 24,
    kCommandAbout = 25,
    kCommandShowTooltip = 27,
    kCommandReserved = 28,
    kCommandVideoChecklist = 31,
};

// Which commands the menu offers: all, but for those that a page takes out.
class MenuState {
public:
    void Hide(std::initializer_list<Command> commands) {
        Clear(visible_, commands);
        Disable(commands);
    }
    // They stay in sight.
    void Disable(std::initializer_list<Command> commands) { Clear(enabled_, commands); }

    bool IsVisible(Command command) const { return visible_ & BitOf(command); }
    bool IsEnabled(Command command) const { return enabled_ & BitOf(command); }

private:
    static constexpr uint32_t BitOf(Command command) { return 1u << command; }
    static void Clear(uint32_t& mask, std::initializer_list<Command> commands) {
        for (const Command command : commands)
            mask &= ~BitOf(command);
    }

    uint32_t visible_ = ~0u;
    uint32_t enabled_ = ~0u;
};

// What the main view knows of a page.
class CSubLayoutBase {
public:
    CSubLayoutBase() = default;
    CSubLayoutBase(const CSubLayoutBase&) = delete;
    CSubLayoutBase& operator=(const CSubLayoutBase&) = delete;
    virtual ~CSubLayoutBase() = default;

    // Whoever replaces these two calls them too.
    virtual void Show();
    virtual void Hide();
    bool IsLive() const { return isLive_; }
    // The root of the page's layout.
    ZelObject Child() const { return child_; }

    // ---- While the page is live

    // The messages of the main window.
    virtual LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled);
    // The user has chosen the command in the menu.
    virtual void OnCommand(Command) {}
    // Takes out the commands that the page doesn't have, or can't run now.
    virtual void LimitMenu(MenuState&) const {}
    // Asks where, and saves the panorama as the page shows it. Answers whether it did; nothing when the page
    // leaves that to the one before it.
    virtual std::optional<bool> SaveResult() { return std::nullopt; }

    // Before the panorama goes: notes what was just typed, and asks about what only the page holds, unless
    // the panorama is given up.
    virtual bool MayBeLeft() { return true; }

    // Does what the user would do to come nearer to the first page: start over, leave, cancel or go back,
    // with the questions that belong to it. The main view calls it until the first page shows or a page
    // stays.
    virtual void StepTowardsStart() = 0;
    // For the first page: another start of the program has left pictures in the settings.
    virtual void ApplyHandedOverFiles() {}
    // Those that have still to be shown.
    virtual std::vector<std::u16string> HandedOverFiles() const { return {}; }

protected:
    ObjectRef parent_;
    ObjectRef child_;

private:
    bool isLive_ = false;
};

// A layout that fills its parent, as its last child. Pages derive from this and from CSkinEventTarget
// (app/shell/windows/event_target.h), and end their constructor with AttachRoot(Child()).
class CSubLayout : public CSubLayoutBase {
public:
    CSubLayout(Panorama& panorama, ZelObject parent, const char16_t* layout);
    ~CSubLayout() override { Destroy(); }

    // Takes the layout out of its parent and lets go of both.
    void Destroy();

protected:
    // What all pages work on.
    Panorama& panorama_;
};
