/*
 * Plays mouse, keyboard and screen in one of two ways. With an X server, xdotool acts as the user,
 * and CatchUp waits for the server and the window manager before the test goes on. Without one,
 * events are handed to Qt directly, and what a server would remember is kept in the variables
 * here: the pointer, the buttons and modifiers held down, and the window that was pressed.
 * ShownWindows gives the stacking, both for finding a window by its place and for painting a
 * screen that doesn't exist.
 */
#include "app/journeys/harness/devices.h"

#include "app/journeys/harness/processes.h"
#include "app/journeys/harness/window_manager.h"
#include "platform/rects.h"
#include "platform/system/clock.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QPainter>
#include <QScreen>
#include <QTest>
#include <QWidget>
#include <QWindow>
#include <gtest/gtest.h>

namespace {

// One key in its three forms: for Qt, for xdotool, and the text its event carries, which is empty
// for keys that write nothing.
struct KeyName {
    Qt::Key key;
    const char* forX;
    const char* text;
};

constexpr KeyName kKeyNames[] = {{Qt::Key_Return, "Return", "\r"}, {Qt::Key_Escape, "Escape", "\x1b"},
                                 {Qt::Key_Delete, "Delete", ""},   {Qt::Key_Backspace, "BackSpace", "\b"},
                                 {Qt::Key_Tab, "Tab", "\t"},       {Qt::Key_Space, "space", " "},
                                 {Qt::Key_Plus, "plus", "+"},      {Qt::Key_Minus, "minus", "-"},
                                 {Qt::Key_PageUp, "Prior", ""},    {Qt::Key_PageDown, "Next", ""}};

struct Modifier {
    const char* name;
    Qt::KeyboardModifier bit;
    Qt::Key key;
};

constexpr Modifier kModifiers[] = {{"Ctrl", Qt::ControlModifier, Qt::Key_Control},
                                   {"Shift", Qt::ShiftModifier, Qt::Key_Shift},
                                   {"Alt", Qt::AltModifier, Qt::Key_Alt}};

QPoint pointer;
Qt::MouseButtons heldButtons;
Qt::KeyboardModifiers heldModifiers;
// A click may destroy its window; a QPointer is then null, so the release doesn't go to a dead
// one.
QPointer<QWindow> pressedWindow;

void Xdotool(std::vector<std::string> words) {
    words.insert(words.begin(), "xdotool");
    EXPECT_EQ(ChildProcess(words).Wait(), 0);
}

// From the bottom up, as far as their kinds and their age tell.
QWindowList ShownWindows() {
    QWindowList windows = QGuiApplication::allWindows(); // the newest first
    windows.removeIf([](const QWindow* window) { return !window->isTopLevel() || !window->isVisible(); });
    // Turned round, the oldest comes first. The sort then raises dialogs (3) above windows (1),
    // and popups (9) and tips (13) above those; it has to be stable to keep the age among equals.
    std::ranges::reverse(windows);
    std::ranges::stable_sort(windows, {}, &QWindow::type);
    return windows;
}

// The toolkit's window is known by its place; the topmost of equal ones is the newest.
QWindow* ToolkitWindow(HWND window) {
    // Climbs from a control to its top window. A child of the desktop itself is already one.
    while (GetWindowLongW(window, GWL_STYLE) & WS_CHILD && GetParent(window) != GetDesktopWindow())
        window = GetParent(window);
    RECT place = {};
    if (!GetWindowRect(window, &place))
        return nullptr;
    QWindow* found = nullptr;
    for (QWindow* candidate : ShownWindows())
        if (candidate->geometry() == QRect(place.left, place.top, WidthOf(place), HeightOf(place)))
            found = candidate;
    return found;
}

QWindow* WindowUnderPointer() {
    // While a button is held, the window that was pressed gets the moves as well, so a drag can
    // leave its edges.
    if (pressedWindow)
        return pressedWindow;
    QWindow* window = ToolkitWindow(WindowFromPoint({pointer.x(), pointer.y()}));
    return window ? window : QGuiApplication::focusWindow();
}

void SendMouse(QEvent::Type type, Qt::MouseButton button) {
    QWindow* window = WindowUnderPointer();
    // Comes after the choice of the window: on a release no button is held any more, yet the event
    // still has to reach the window that was pressed.
    pressedWindow = heldButtons ? window : nullptr;
    if (window)
        qt_handleMouseEvent(window, window->mapFromGlobal(pointer), pointer, heldButtons, button, type,
                            heldModifiers, static_cast<int>(GetTickCount() & INT_MAX));
}

void SendKey(int key, bool down, const QString& text) {
    if (QWindow* window = QGuiApplication::focusWindow())
        qt_handleKeyEvent(window, down ? QEvent::KeyPress : QEvent::KeyRelease, key, heldModifiers, text);
}

// One key without "+" in front: adds to xdotool's command, or sends it.
void SetOneKey(const std::string& name, bool down, std::vector<std::string>* command) {
    const auto* modifier =
        std::ranges::find(kModifiers, name, [](const Modifier& each) { return std::string(each.name); });
    const bool isModifier = modifier != std::end(kModifiers);
    const Qt::Key key = isModifier ? modifier->key : QKeySequence(name.c_str())[0].key();
    // Looked up by key and not by name, so that "Esc" and "Del" find "Escape" and "Delete".
    const auto* special = std::ranges::find(kKeyNames, key, &KeyName::key);
    // In lower case, as "Ctrl+Q" means the key and not a capital, which would need Shift.
    const QString letter = name.size() == 1 ? QString(name.c_str()).toLower() : "";
    if (HasXServer()) {
        command->push_back(down ? "keydown" : "keyup");
        command->push_back(special != std::end(kKeyNames) ? special->forX
                           : letter.isEmpty()             ? name
                                                          : letter.toStdString());
        return;
    }
    if (isModifier)
        heldModifiers.setFlag(modifier->bit, down);
    const QString text = special != std::end(kKeyNames) ? special->text : letter;
    // With Ctrl held a key carries no text, or a shortcut could also write its letter.
    SendKey(key, down, heldModifiers & Qt::ControlModifier ? "" : text);
}

void SetKeys(const std::string& keys, std::initializer_list<bool> movements) {
    std::vector<std::string> names, command;
    // The search for "+" begins one behind the start, so a plus can itself be a key: "Ctrl++"
    // gives "Ctrl", then from position 5 "+".
    for (size_t start = 0; start < keys.size(); start += names.back().size() + 1)
        names.push_back(keys.substr(start, keys.find('+', start + 1) - start));
    for (const bool down : movements)
        for (size_t i = 0; i < names.size(); i++)
            SetOneKey(names[down ? i : names.size() - 1 - i], down, &command);
    if (HasXServer()) {
        Xdotool(command);
        CatchUp();
    }
}

QImage Screen() {
    QScreen* screen = QGuiApplication::primaryScreen();
    if (HasXServer()) {
        CatchUp();
        return screen->grabWindow(0).toImage();
    }
    // Painted from the lowest window to the highest on black, so that upper ones cover those
    // below.
    QImage picture(screen->size(), QImage::Format_RGB32);
    picture.fill(Qt::black);
    QPainter painter(&picture);
    for (const QWindow* window : ShownWindows())
        if (QWidget* widget = QWidget::find(window->winId()))
            painter.drawPixmap(window->position(), widget->grab());
    return picture;
}

} // namespace

bool HasXServer() {
    return QGuiApplication::platformName() == "xcb";
}

void CatchUp() {
    if (!HasXServer())
        return;
    // The first sync gets our own requests to the server before the window manager is waited for;
    // the second brings in what came of them.
    QGuiApplication::sync();
    WaitForWindowManager();
    QGuiApplication::sync();
}

void MovePointer(POINT screen) {
    pointer = {screen.x, screen.y};
    if (!HasXServer())
        return SendMouse(QEvent::MouseMove, Qt::NoButton);
    Xdotool({"mousemove", std::to_string(screen.x), std::to_string(screen.y)});
    CatchUp();
}

void SetButton(Button button, bool down) {
    const Qt::MouseButton bit = button == Button::kLeft ? Qt::LeftButton : Qt::RightButton;
    // Changed before the event is sent, so a press already counts its own button as held and a
    // release no longer does.
    heldButtons.setFlag(bit, down);
    if (!HasXServer())
        return SendMouse(down ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease, bit);
    Xdotool({down ? "mousedown" : "mouseup", button == Button::kLeft ? "1" : "3"});
    CatchUp();
}

void ClickTwice() {
    if (HasXServer()) {
        // One command for both clicks, since waiting between two could make them too slow for a
        // double click.
        Xdotool({"click", "--repeat", "2", "--delay", "20", "1"});
        return CatchUp();
    }
    for (const bool down : {true, false, true, false})
        SetButton(Button::kLeft, down);
}

void TurnWheel(int notches) {
    if (HasXServer()) {
        // X has no wheel events here but buttons: 4 turns up, 5 down.
        Xdotool({"click", "--repeat", std::to_string(std::abs(notches)), "--delay", "5",
                 notches > 0 ? "4" : "5"});
        return CatchUp();
    }
    QWindow* window = WindowUnderPointer();
    for (int i = 0; window && i < std::abs(notches); i++) {
        const int turn = notches > 0 ? QWheelEvent::DefaultDeltasPerStep : -QWheelEvent::DefaultDeltasPerStep;
        QWheelEvent event(window->mapFromGlobal(pointer), pointer, {}, {0, turn}, heldButtons, heldModifiers,
                          Qt::NoScrollPhase, false);
        // Marks the event as coming from the window system; one made by hand would count as sent
        // by the program itself.
        QSpontaneKeyEvent::setSpontaneous(&event);
        qApp->notify(window, &event);
    }
}

// Keys stay down until a second call releases them, and modifiers held so apply to clicks and
// wheel turns in between.
void SetKey(const std::string& keys, bool down) {
    SetKeys(keys, {down});
}

void PressKey(const std::string& keys) {
    SetKeys(keys, {true, false});
}

void TypeText(const std::string& text) {
    // The server's keyboard has only these, and changing it for a moment is not reliable. All letters take
    // the same way, or they would overtake each other.
    const bool isAscii = std::ranges::all_of(text, [](unsigned char byte) { return byte < 0x80; });
    for (const QChar letter : QString::fromStdString(text)) {
        if (HasXServer() && isAscii) {
            // The "--" ends the options, so that a typed "-" isn't taken for one.
            Xdotool({"type", "--", std::string(1, letter.toLatin1())});
            CatchUp();
            continue;
        }
        for (const bool down : {true, false})
            SendKey(letter.toUpper().unicode(), down, letter);
    }
}

bool IsOnScreen(HWND window) {
    const QWindow* shown = ToolkitWindow(window);
    return shown && shown->isExposed();
}

bool HasKeyboard(HWND window) {
    // Without the first test, no focus and no window found would be equal nulls and pass for a
    // match.
    return QGuiApplication::focusWindow() && QGuiApplication::focusWindow() == ToolkitWindow(window);
}

bool IsTipShown() {
    return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget* widget) {
        return widget->isVisible() && widget->windowType() == Qt::ToolTip;
    });
}

uint32_t ScreenColorAt(POINT screen) {
    // The mask takes off the alpha byte and leaves 0xRRGGBB.
    return Screen().pixel(screen.x, screen.y) & 0xFFFFFF;
}

void SaveScreen(const std::string& path) {
    Screen().save(QString::fromStdString(path));
}
