// A page of the main window, and the commands that the menu sends it.
#pragma once

#include "skin/engine/engine.h"

#include <initializer_list>

enum Command : int {
    // With these three the two words of OnCommand have other meanings.
    kCommandCanClose = -3,   // a page that sets `handled` decides with its answer
    kCommandSaveResult = -2, // the page sets `handled`, and answers whether it saved
    kCommandQueryMenu = -1,  // addresses of two uint32_t, all bits set: visible and enabled commands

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

// The code that comes with a command when its menu entry was chosen.
constexpr uint32_t kCommandChosen = 0x4000;

constexpr uint32_t CommandBits(std::initializer_list<Command> commands) {
    uint32_t bits = 0;
    for (const Command command : commands)
        bits |= 1u << command % 32;
    return bits;
}

// Answers kCommandQueryMenu: takes the commands out of one of its two masks.
inline void ClearCommands(Word mask, std::initializer_list<Command> commands) {
    *static_cast<uint32_t*>(mask) &= ~CommandBits(commands);
}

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

    // The messages of the main window and the commands of its menu, while the page is live.
    virtual LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled);
    virtual intptr_t OnCommand(int command, Word code, Word element, bool* handled);

    // Does what the user would do to come nearer to the first page: start over, leave, cancel or go back,
    // with the questions that belong to it. The main view calls it until the first page shows or a page
    // stays.
    virtual void StepTowardsStart() {}
    // For the first page: another start of the program has left pictures in the settings.
    virtual void ApplyHandedOverFiles() {}

protected:
    ObjectRef parent_;
    ObjectRef child_;

private:
    bool isLive_ = false;
};

// A layout that fills its parent, as its last child. Pages derive from this and from CSkinEventTarget, and
// end their constructor with AttachRoot(Child()).
class CSubLayout : public CSubLayoutBase {
public:
    CSubLayout(ZelObject parent, const char16_t* layout);
    ~CSubLayout() override { Destroy(); }

    // Takes the layout out of its parent and lets go of both.
    void Destroy();
};
