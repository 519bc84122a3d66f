// For tests: keeping in step with the window manager, which is a process of its own, and with other programs.
#pragma once

// Returns once it has done all that reached it before: shown, moved and hidden windows, passed clicks on.
void WaitForWindowManager();

// A window of another program, in which the user types.
class ForeignWindow {
public:
    ForeignWindow();
    ForeignWindow(const ForeignWindow&) = delete;
    ~ForeignWindow();

    bool HasKeyboard() const;
    // Goes to another workspace, with the user.
    void LeaveWorkspace();
    void TypeKey();
    // Whether the window that has the keyboard now has asked for it with a time after the key, as many
    // desktops demand.
    bool IsLeftByRules() const;

private:
    struct _XDisplay* const display_;
    const unsigned long window_;
    unsigned long keyTime_ = 0;
};
