/*
 * Keeps one progress window for the whole program and pumps messages while the work holds the
 * thread. The free functions pass their calls to one shared object, whose window is created when
 * needed and closed after the work. Clicks and Esc only set a flag during the pumping; the next
 * SetPercent or KeepAlive returns it to the work. A wish to end the program is noted in the same
 * way and sent to the main window when this one closes.
 */
#include "app/shell/dialogs/progress_dialog.h"

#include "app/shell/base/texts.h"
#include "app/shell/dialogs/centered_dialog.h"
#include "app/shell/windows/application.h"
#include "platform/windows/input.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/controls.h"

namespace {

// The object outlives its window, so its flags carry over from one run to the next unless they are
// reset.
class CProgressDialog : public CenteredDialog<CSkinModalWindow> {
public:
    void Open(const std::u16string& text, HWND owner, bool cancelAllowed) {
        isCancelled_ = false;
        // A window that is already open is used again with the new text; the new owner then has no
        // effect.
        if (!Window() && !CreateFromLayout(u"Progress.vui", nullptr, owner))
            return;
        AllowCancel(cancelAllowed);
        // The scroll bar serves as a meter, so the user must not drag it.
        SetElementEnabled(FindControl("hscrl_process"), false);
        ShowState(text.c_str(), 0);
        Show(SW_SHOW);
        UpdateWindow(Window());
    }

    void AllowCancel(bool allowed) {
        isCancelAllowed_ = allowed;
        SetElementVisible(FindControl("view_notes"), allowed);
        SetElementEnabled(FindControl("butn_Cancel"), allowed);
    }

    bool SetPercent(const char16_t* text, int percent) {
        if (!Window())
            return false;
        // A call with the same percent and no text skips the drawing but still handles messages
        // below.
        if (text || percent != percent_)
            ShowState(text, percent);
        DrainMessages();
        // The flag can have been set just now, by a click among the messages. Close leaves it set,
        // so the result is still true.
        if (isCancelled_)
            Close();
        return isCancelled_;
    }

    bool KeepAlive() {
        if (Window())
            DrainMessages();
        // The window is asked for again after the messages; without one, a flag left from an
        // earlier run doesn't count.
        return Window() && isCancelled_;
    }

    void Close() {
        if (std::exchange(endsProgram_, false)) // before other pictures, which come when this has closed
            PostMessageW(MainFrameWindow(), WM_CLOSE, true, 0);
        // Raised only for this one call, as CanClose otherwise refuses and puts off the program's
        // end instead.
        mayClose_ = true;
        SendClose();
        mayClose_ = false;
    }

    bool PutOffEnd() {
        SetElementText(FindControl("view_title"), GetSkinString(kStringClosesWhenDone));
        // Remembers the wish only if there is a window, as only its Close passes the wish on.
        return endsProgram_ = Window();
    }

    bool IsCancellable() const { return Window() && isCancelAllowed_; }

private:
    void BindDefaults() override {
        BindClick("butn_Cancel", [this] { Cancel(); });
    }

    // The desktop's wish to close is meant for the program. It is no cancel: the user may just have saved.
    bool CanClose() override { return mayClose_ || !PutOffEnd(); }

    // Every key press counts as handled, though Esc alone does something.
    LRESULT OnMessage(UINT message, WPARAM key, LPARAM, bool* handled) override {
        *handled = IsKeyDown(message);
        if (*handled && key == VK_ESCAPE)
            Cancel();
        return 0;
    }

    // Without permission to cancel, a click or Esc leaves the work running.
    void Cancel() { isCancelled_ = isCancelAllowed_; }

    // The percent is stored first, as SetPercent compares with it to skip needless drawing. A null
    // text leaves the old one standing.
    void ShowState(const char16_t* text, int percent) {
        percent_ = percent;
        if (text)
            SetElementText(FindControl("view_text"), text);
        SetElementText(FindControl("view"), NumberText(percent) + u"%");
        ScrollInfo bar;
        bar.mask = kScrollMinimum | kScrollMaximum | kScrollPosition | kScrollPage;
        bar.maximum = 100;
        bar.position = percent;
        Send(FindControl<kClassScrollBar>("hscrl_process"), kScrollSetInfo, 0, &bar);
    }

    int percent_ = 0;
    bool isCancelled_ = false;
    bool isCancelAllowed_ = true;
    bool mayClose_ = false;
    bool endsProgram_ = false;
};

// Made at the first use and never deleted, so no destructor touches the window while the program
// ends.
CProgressDialog& Dialog() {
    static CProgressDialog& dialog =
        *new CProgressDialog; // its window ends with the main window at the latest
    return dialog;
}

} // namespace

void ProgressShow(const std::u16string& text, HWND owner, bool cancelAllowed) {
    Dialog().Open(text, owner, cancelAllowed);
}

bool ProgressSetPercent(const char16_t* text, int percent) {
    return Dialog().SetPercent(text, percent);
}

bool ProgressKeepAlive() {
    return Dialog().KeepAlive();
}

bool ProgressPutsOffEnd() {
    return Dialog().PutOffEnd();
}

void ProgressAllowCancel(bool allowed) {
    Dialog().AllowCancel(allowed);
}

void ProgressClose() {
    Dialog().Close();
}

bool ProgressIsCancellable() {
    return Dialog().IsCancellable();
}

bool ProgressIsOpen() {
    return Dialog().Window();
}
