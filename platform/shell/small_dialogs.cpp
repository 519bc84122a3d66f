// The message box and the colour dialog.
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/painting.h"
#include "platform/drawing/text_layout.h"
#include "platform/shell/dialog_run.h"
#include "platform/shell/shell_private.h"
#include "platform/windows/messages.h"

#include <QColorDialog>
#include <QEvent>
#include <QMessageBox>

namespace {

// Links what Qt shows to what the Windows caller expects: MessageBoxW adds boxes' buttons by the
// first field and returns the second.
struct Button {
    QMessageBox::StandardButton button;
    int answer;
};

constexpr Button kOk = {QMessageBox::Ok, IDOK}, kCancel = {QMessageBox::Cancel, IDCANCEL},
                 kYes = {QMessageBox::Yes, IDYES}, kNo = {QMessageBox::No, IDNO};

// The last one also stands for closing the box.
std::vector<Button> ButtonsOf(UINT type) {
    // A type without a case of its own gets a lone OK, so the list is never empty and MessageBoxW
    // may take its first and last element unchecked.
    switch (type & MB_TYPEMASK) {
    case MB_OKCANCEL:
        return {kOk, kCancel};
    case MB_YESNOCANCEL:
        return {kYes, kNo, kCancel};
    case MB_YESNO:
        return {kYes, kNo};
    default:
        return {kOk};
    }
}

QMessageBox::Icon IconOf(UINT type) {
    switch (type & MB_ICONMASK) {
    case MB_ICONERROR:
        return QMessageBox::Critical;
    case MB_ICONQUESTION:
        return QMessageBox::Question;
    case MB_ICONEXCLAMATION:
        return QMessageBox::Warning;
    case MB_ICONINFORMATION:
        return QMessageBox::Information;
    default:
        return QMessageBox::NoIcon;
    }
}

// Transparency is dropped, and red ends up in the low byte: pure red (255, 0, 0) becomes 0x0000FF.
COLORREF FromColor(const QColor& color) {
    return RGB(color.red(), color.green(), color.blue());
}

// A click into the field of hues keeps the brightness, and black would stay black.
class HuesForBlack : public QObject {
public:
    // QColorPicker is private to Qt, so it is found by its class name at run time. The dialog must
    // have built its parts by now, and must be Qt's own; without a match nothing is filtered.
    explicit HuesForBlack(QColorDialog& dialog) : dialog_(dialog) {
        for (QWidget* part : dialog.findChildren<QWidget*>()) {
            if (part->inherits("QColorPicker")) {
                part->installEventFilter(this);
            }
        }
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        // Brightness is the value in HSV, 0 for black alone. White has the value 255, so the hue
        // that this click picks shows at full brightness.
        if (event->type() == QEvent::MouseButtonPress && dialog_.currentColor().value() == 0) {
            dialog_.setCurrentColor(Qt::white);
        }
        // The press goes on to the picker, which still has to choose the hue.
        return false;
    }

private:
    // Must outlive the filter; ChooseColorW declares the dialog first, so it is destroyed last.
    QColorDialog& dialog_;
};

} // namespace

int MessageBoxW(HWND owner, const WCHAR* text, const WCHAR* title, UINT type) {
    if (!PrepareDialogs()) {
        return 0;
    }
    const std::vector<Button> buttons = ButtonsOf(type);
    QMessageBox box(IconOf(type), ToText(title ? title : u"", -1), QString());
    box.setTextFormat(Qt::PlainText); // it may hold the name of a file
    box.setText(ToText(text ? text : u"", -1));
    for (const Button& each : buttons) {
        box.addButton(each.button);
    }
    // The condition serves as an index, 0 or 1: MB_YESNO with MB_DEFBUTTON2 gives 1, which is No.
    // A lone OK stays at 0 whatever the flag says.
    box.setDefaultButton(buttons[type & MB_DEFBUTTON2 && buttons.size() > 1].button);
    box.setEscapeButton(buttons.back().button);
    // A result that matches none of the buttons counts as the last one, so for MB_YESNOCANCEL it
    // becomes IDCANCEL.
    const auto pressed = std::ranges::find(buttons, DialogRun(box, owner).Run(), &Button::button);
    return (pressed == buttons.end() ? buttons.back() : *pressed).answer;
}

BOOL ChooseColorW(CHOOSECOLORW* request) {
    if (!request || !PrepareDialogs()) {
        return FALSE;
    }
    // Without an array from the caller this is 0, and none of the loops below touches it.
    const int own = request->lpCustColors ? std::min(kCustomColors, QColorDialog::customCount()) : 0;
    // Qt keeps custom colours for the whole process, so those of an earlier call would still be
    // there when the current colour is set.
    for (int i = 0; i < own; ++i) {
        QColorDialog::setCustomColor(i, Qt::white);
    }
    QColorDialog dialog;
    // The filter for black needs the widgets of Qt's own dialog.
    dialog.setOption(QColorDialog::DontUseNativeDialog);
    dialog.setWindowTitle(ToText(TextOf(ShellText::kChooseColor).c_str(), -1));
    dialog.setCurrentColor(ToColour(request->Flags & CC_RGBINIT ? request->rgbResult : 0));
    // Only now: the next one would replace the one that the dialog finds to be the current colour.
    for (int i = 0; i < own; ++i) {
        QColorDialog::setCustomColor(i, ToColour(request->lpCustColors[i]));
    }
    const HuesForBlack hues(dialog);
    DialogRun run(dialog, request->hwndOwner);
    // The hook is called once, before the dialog runs, and gets the request as a dialog procedure
    // would get it in its last parameter.
    if (request->Flags & CC_ENABLEHOOK && request->lpfnHook) {
        request->lpfnHook(run.StandIn(), WM_INITDIALOG, 0, reinterpret_cast<LPARAM>(request));
    }
    const bool isChosen = run.Run() == QDialog::Accepted;
    // Custom colours go back to the caller even after a cancel; only rgbResult waits for the
    // dialog to be accepted.
    for (int i = 0; i < own; ++i) {
        request->lpCustColors[i] = FromColor(QColorDialog::customColor(i));
    }
    if (isChosen) {
        request->rgbResult = FromColor(dialog.selectedColor());
    }
    return isChosen;
}
