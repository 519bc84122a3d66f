// A borderless window that shows a layout. Its object has an owner like any other, and may be used for one
// window after another; when the object goes, so does its window.
#pragma once

#include "app/shell/windows/event_target.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"

// What a control does for its window.
enum class ControlRole { kClose, kMinimize, kMaximize, kCaption, kResizeGrip, kOk, kCancel };

class CSkinWindow : public CSkinEventTarget {
public:
    ~CSkinWindow() override;

    // False when the layout is missing. The window stays hidden. Without a rectangle, or with an empty one,
    // it gets the size of its layout.
    bool CreateFromLayout(const char16_t* layout, const RECT* rectangle, HWND parent);
    virtual void BindByRole(ControlName name, ControlRole role);

    // Null before the window is made and after it is gone.
    HWND Window() const { return window_; }
    HWND Parent() const { return parent_; }
    static CSkinWindow* GetSkinWindowObject(HWND window);

    void Show(int command);
    void Enable(bool enabled);
    bool IsEnabled() const;
    void SetResizable(bool resizable) { isResizable_ = resizable; }
    // Closes it now, when CanClose agrees.
    void SendClose();
    void Minimize();
    void ToggleMaximize();
    // In the middle of the main window's monitor.
    void CenterOnScreen();
    void CenterIn(const RECT& area);

    // Which part of the window lies at a point of the screen: HTCLIENT, HTCAPTION or a border.
    int HitTest(POINT point) const;

    // Modal windows hold the others. A window is disabled from the first hold to the last release.
    void Hold();
    void Release();
    bool IsHeld() const { return holds_ > 0; }

protected:
    void BindDefaults() override;

    virtual bool IsMainWindow() const { return false; }
    virtual bool CanCreate() { return true; }
    virtual void AdjustWindowClass(WNDCLASSEXW*) {}
    virtual void PreCreateWindow(CREATESTRUCTW*) {}
    virtual void OnCreated() {}
    // At the first Hold, and at the last Release.
    virtual void OnHeld(bool) {}
    virtual bool CanClose() { return true; }
    // The window and its controls still exist.
    virtual void OnClosed() {}
    // The window is gone, in whatever way.
    virtual void OnDestroyed() {}
    // Sees every message first, but WM_SIZE after the layout followed it.
    virtual LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled);

private:
    static LRESULT SkinWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled);
    void CreateNativeWindow(const RECT& rectangle, HWND parent);
    ZelObject CreateSurface(const char16_t* layout);
    void FollowSize(SIZE size);
    void ForgetWindow();
    bool IsOnCaption(POINT client) const;

    HWND window_ = nullptr;
    HWND parent_ = nullptr;
    ControlName maximizeName_, gripName_, captionName_;
    bool isResizable_ = false;
    int holds_ = 0;
    bool wasEnabled_ = true; // before the first hold
};

// The resizable window whose end is the end of the program.
class CSkinFrame : public CSkinWindow {
protected:
    bool IsMainWindow() const override { return true; }
    void OnCreated() override { SetResizable(true); }
};

constexpr bool IsKeyDown(UINT message) {
    return message == WM_KEYDOWN || message == WM_SYSKEYDOWN;
}

// Of lParam of such a message: the key was down before.
constexpr bool IsRepeatedKey(LPARAM details) {
    return details & 1 << 30;
}

// Waits for a message and handles it; false for WM_QUIT.
bool HandleNextMessage();
// Handles all messages that wait, and returns.
void DrainMessages();
