/*
 * Shows one layout in two ways: as a splash window that leaves after a while, and as a modal
 * dialog. InitControls fills in the version for both and ties a left click on any part to one
 * action. The splash window then posts itself WM_CLOSE, and OnClosed tells the parent; the dialog
 * ends its modal loop.
 */
#include "app/shell/dialogs/about.h"

#include "app/shell/base/settings.h"
#include "app/shell/dialogs/help.h"
#include "platform/windows/input.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"

namespace {

constexpr char16_t kLayout[] = u"about.vui";
// 180 / 60 makes three seconds.
constexpr int kSplashTicks = 180; // sixtieths of a second
constexpr uint32_t kNotifyLeftDown = kNotifyInput + static_cast<uint32_t>(Input::kLeftDown);

void InitControls(CSkinWindow& window, const std::function<void()>& onClick) {
    const std::u16string& version = GetAppVersionString();
    SetElementText(window.FindControl("version_num"), version);
    // With no version to show, its element would stand there empty.
    SetElementVisible(window.FindControl("version_num"), !version.empty());
    // Every part of it, whatever its name.
    struct Binder {
        CSkinWindow& window;
        BoundAnyEventHandler handler;
    } binder = {window, [onClick](ZelObject, uint32_t, Word) {
                    onClick();
                    return 0;
                }};
    // The callback captures nothing, so the window and the handler reach it through the `user`
    // pointer. The binder lives in this function and serves only while the walk runs.
    NodeWalk walk = {[](ZelObject element, void* user) {
                         auto* binder = static_cast<Binder*>(user);
                         return int{binder->window.AddBinding(element, kNotifyLeftDown, binder->handler)};
                     },
                     &binder};
    // The root gets its binding by a direct call, ahead of the walk through its container.
    walk.callback(window.GetRootElement(), &binder);
    Send(window.GetRootElement(), kContainerWalk, kWalkParentsFirst, &walk);
}

class CAboutDialog : public CenteredDialog<CSkinDialog> {
    void OnCreated() override {
        CenteredDialog::OnCreated();
        InitControls(*this, [this] { EndModal(kDialogOk); });
    }

    // Claims every key press, also those that do nothing here. Escape closes with another result
    // than a click does, and F1 leaves the dialog open.
    LRESULT OnMessage(UINT message, WPARAM key, LPARAM, bool* handled) override {
        *handled = IsKeyDown(message);
        if (*handled && key == VK_ESCAPE)
            EndModal(kDialogClosed);
        else if (*handled && key == VK_F1)
            OpenTutorialLink();
        return *handled;
    }
};

} // namespace

bool CSplashWindow::Open(HWND parent, UINT endMessage) {
    // Kept before the window exists, since OnClosed needs it.
    endMessage_ = endMessage;
    if (!CreateFromLayout(kLayout, nullptr, parent))
        return false;
    // Posted, so that the window outlives the click or the timer that ends it.
    const auto dismiss = [this] { PostMessageW(Window(), WM_CLOSE, 0, 0); };
    InitControls(*this, dismiss);
    AddBinding(GetRootElement(), kNotifyTimer, [dismiss](ZelObject, uint32_t, Word) {
        dismiss();
        return 0;
    });
    // Shown before the timer starts, so the time counts from when the window can be seen.
    Show(SW_SHOW);
    Send(GetRootElement(), kTimerStart, kSplashTicks);
    // Paints at once instead of waiting for the message loop, which may be slow to run during a
    // start.
    UpdateWindow(Window());
    return true;
}

void CSplashWindow::OnClosed() {
    Send(GetRootElement(), kTimerStop);
    // Posted, so closing doesn't wait for what the parent does about it.
    PostMessageW(Parent(), endMessage_, 0, 0);
    CenteredDialog::OnClosed();
}

void ShowAboutDialog(HWND parent) {
    CAboutDialog dialog;
    dialog.CreateFromLayout(kLayout, nullptr, parent);
    dialog.DoModal();
}
