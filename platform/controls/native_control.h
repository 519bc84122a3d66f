// Private to the platform: a window that a widget of Qt fills and draws.
//
// Mouse and keys never reach that widget directly. They become messages like all input, so the window's
// procedure can be replaced and can keep them back; what arrives at Handle is given to the widget as events.
// The widget's signals therefore fire inside Handle, where messages may be sent to the parent. If one of
// those destroys the window, control and widget live on until the outermost Handle has returned.
//
// A class is a descendant and a line in BuiltInClasses (built_in_classes.cpp):
//
//     class TreeView : public NativeControl {
//         explicit TreeView(HWND window) : NativeControl(window) { Show(new QTreeWidget); }
//         LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
//     };
//     LRESULT TreeViewProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
//         return NativeControl::Procedure<TreeView>(window, message, wParam, lParam);
//     }
#pragma once

#include "platform/windows/messages.h"

#include <QEvent>
#include <QObject>
#include <QPointer>
#include <QWidget>

#include <memory>

class NativeControl : public QObject {
public:
    // Makes the control at WM_CREATE, which it then hears, and ends it after WM_NCDESTROY.
    template <class Control>
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_CREATE) {
            Keep(std::make_shared<Control>(window));
        }
        return Deliver(window, message, wParam, lParam);
    }

    ~NativeControl() override;

protected:
    explicit NativeControl(HWND window);

    // Follows size, focus, enabling and WM_SETFONT; gives the widget the mouse, the wheel, the keys that type
    // nothing and WM_CHAR; leaves the rest to DefWindowProcW. Tab never reaches the widget.
    virtual LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam);

    // From now on this widget fills the window, in place of the one before. The control owns it.
    void Show(QWidget* widget);
    QWidget* Widget() const { return widget_; }
    HWND Self() const { return window_; }
    DWORD Style() const;

    // Sends to the parent; 0 when the window is gone.
    LRESULT TellParent(UINT message, WPARAM wParam, LPARAM lParam) const;
    // The widget sees no release of a button that is down, as when a drag begins.
    void ForgetPress();

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    static void Keep(std::shared_ptr<NativeControl> control);
    static LRESULT Deliver(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    void GiveMouse(UINT message, WPARAM held, QPoint point);
    bool GiveWheel(WPARAM wParam, QPoint screen);
    void GiveKey(QEvent::Type type, int key, const QString& text, bool isRepeat);
    void GiveLetter(char16_t unit);
    void TakeComposedText(const QInputMethodEvent& event);
    void FollowPointer(QWidget* part);
    void SetFont(HFONT font);

    const HWND window_;
    QWidget* frame_; // the window's own widget, until the window ends
    QWidget* widget_ = nullptr;
    QPointer<QWidget> pressed_, hovered_; // parts of the widget
    HFONT font_ = nullptr;
    char16_t firstHalf_ = 0; // of a letter that takes two messages
    bool isComposing_ = false;
};
