/*
 * Shows a toolkit dialog modally over a window of the platform's own. The DialogRun constructor
 * sizes the dialog and makes a hidden window in the place where it would open. Running it gives
 * the dialog that window's place, by then perhaps moved by a hook, disables the owner, waits for
 * the result and hands the keyboard back. PrepareDialogs has to succeed before the dialog itself
 * is made. Tests queue their functions in testUses, and Run gives the front one to the dialog that
 * it is about to show, through the ShownDialog interface.
 */
#include "platform/shell/dialog_run.h"
#include "platform/controls/native_look.h"
#include "platform/drawing/desktop.h"
#include "platform/drawing/painting.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/keyboard.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

#include <QAbstractButton>
#include <QApplication>
#include <QColorDialog>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include <deque>

namespace {

std::deque<std::function<void(ShownDialog&)>> testUses;

class DialogInTest : public ShownDialog {
public:
    explicit DialogInTest(QDialog& dialog) : dialog_(dialog) {}
    virtual ~DialogInTest() = default;

    std::u16string Title() const override { return dialog_.windowTitle().toStdU16String(); }
    std::u16string Text() const override {
        if (const auto* files = qobject_cast<QFileDialog*>(&dialog_)) {
            return files->directory().absolutePath().toStdU16String();
        }
        const auto* message = qobject_cast<QMessageBox*>(&dialog_);
        return message ? message->text().toStdU16String() : u"";
    }
    RECT Place() const override { return ToRecord(dialog_.geometry()); }

    void ChoosePaths(const std::vector<std::u16string>& paths) override {
        QStringList typed;
        for (const std::u16string& path : paths) {
            const QString text = QString::fromStdU16String(path);
            // Several paths are quoted and joined by spaces, as the name field expects: /a/b and
            // /a/c become "/a/b" "/a/c". A single one goes in bare.
            typed.push_back(paths.size() > 1 ? u'"' + text + u'"' : text);
        }
        if (auto* names = dialog_.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))) {
            names->setText(typed.join(u' '));
        }
    }
    void ChooseColor(COLORREF color) override {
        if (auto* colors = qobject_cast<QColorDialog*>(&dialog_)) {
            colors->setCurrentColor(ToColour(color));
        }
    }
    bool ChooseLine(std::string_view list, std::u16string_view line) override {
        auto* lines = dialog_.findChild<QComboBox*>(QString::fromUtf8(list.data(), std::ssize(list)));
        const int index = lines ? lines->findText(QStringView(line).toString()) : -1;
        if (index >= 0) {
            lines->setCurrentIndex(index);
        }
        return index >= 0;
    }
    bool Press(int wanted) override {
        const auto role = wanted == IDOK    ? QDialogButtonBox::AcceptRole
                          : wanted == IDYES ? QDialogButtonBox::YesRole
                          : wanted == IDNO  ? QDialogButtonBox::NoRole
                                            : QDialogButtonBox::RejectRole;
        const auto* buttons = dialog_.findChild<QDialogButtonBox*>();
        for (QAbstractButton* button : buttons->buttons()) {
            if (buttons->buttonRole(button) == role) {
                // A disabled button ignores the click, so the dialog then stays open and the
                // answer is false.
                button->click();
            }
        }
        return !dialog_.isVisible();
    }

private:
    QDialog& dialog_;
};

void HandToTest(QDialog& dialog) {
    if (testUses.empty()) {
        return;
    }
    // Runs once exec handles events, and not at all if the dialog is gone by then. A dialog that
    // the test leaves open is closed, or exec would never return.
    QTimer::singleShot(0, &dialog, [&dialog, use = std::move(testUses.front())] {
        QApplication::processEvents(); // it has the keyboard before anybody can answer it
        DialogInTest shown(dialog);
        use(shown);
        if (dialog.isVisible()) {
            dialog.close();
        }
    });
    testUses.pop_front();
}

// What a new dialog stands over: the one that is open, else the owner.
QWidget* WidgetBelow(HWND owner) {
    const auto window = FindWindowRecord(owner);
    QWidget* open = QApplication::activeModalWidget();
    return open ? open : window ? window->widget : nullptr;
}

HWND TopLevelHandle(HWND handle) {
    const auto window = FindWindowRecord(handle);
    return window && window->widget ? TopLevelOf(*window).handle : nullptr;
}

} // namespace

bool PrepareDialogs() {
    if (!StartDesktop() || !OnDesktopThread()) {
        return false;
    }
    WearNativeLook();
    return true;
}

DialogRun::DialogRun(QDialog& dialog, HWND owner) : dialog_(dialog), owner_(TopLevelHandle(owner)) {
    // A dialog that was given a size keeps it.
    if (!dialog.testAttribute(Qt::WA_Resized)) {
        dialog.adjustSize();
    }
    const QWidget* below = WidgetBelow(owner_);
    const QRect room = (below ? below->screen() : QApplication::primaryScreen())->availableGeometry();
    // 820 by 520 on a screen with room for 800 by 600 becomes 800 by 520.
    QRect place({}, dialog.size().boundedTo(room.size()));
    place.moveCenter(below && below->isVisible() ? below->geometry().center() : room.center());
    standIn_ = CreateWindowExW(0, u"STATIC", u"", WS_POPUP, place.x(), place.y(), place.width(),
                               place.height(), owner_, nullptr, nullptr, nullptr);
}

DialogRun::~DialogRun() {
    DestroyWindow(standIn_);
}

int DialogRun::Run() {
    HandToTest(dialog_);
    return RunUnasked();
}

int DialogRun::RunUnasked() {
    // Asked before exec, during which the active modal widget would be this dialog itself.
    const QWidget* below = WidgetBelow(owner_);
    if (const auto standIn = FindWindowRecord(standIn_)) {
        const QRect room = (below ? below->screen() : QApplication::primaryScreen())->availableGeometry();
        QRect place = standIn->place;
        // Right and bottom come first so that the top left corner wins when the window is too
        // large: 900 wide at 50 in a room of 0 to 799, it goes to -100 and then to 0.
        place.moveBottomRight(
            {std::min(place.right(), room.right()), std::min(place.bottom(), room.bottom())});
        place.moveTopLeft({std::max(place.left(), room.left()), std::max(place.top(), room.top())});
        dialog_.setGeometry(place);
    }
    // No parent widget: that would delete the dialog, should its window end meanwhile.
    dialog_.winId();
    // The window handle exists only since winId was called.
    dialog_.windowHandle()->setTransientParent(below ? below->windowHandle() : nullptr);

    ReleaseCapture();
    // Noted before the owner is disabled, which may take the focus away.
    const HWND focus = GetFocus();
    // An owner that is already disabled, say by an outer dialog, is left so for whoever did it.
    const bool disablesOwner = IsWindowEnabled(owner_);
    if (disablesOwner) {
        EnableWindow(owner_, FALSE);
    }
    const int result = dialog_.exec();
    ReleaseAllKeys(); // the dialog took their releases
    if (disablesOwner) {
        EnableWindow(owner_, TRUE);
        SetActiveWindow(owner_); // also when we have not yet heard that the dialog took the keyboard
        // The old focus may have gone or lie in another window; then the owner itself gets it.
        SetFocus(IsChild(owner_, focus) ? focus : owner_);
        // Without a window manager nobody else gives the keyboard back.
        if (QWidget* owner = WidgetBelow(owner_)) {
            // An outer dialog that is still open comes before the owner here.
            owner->activateWindow();
        }
    }
    return result;
}

void UseNextDialogForTests(std::function<void(ShownDialog&)> use) {
    testUses.push_back(std::move(use));
}
