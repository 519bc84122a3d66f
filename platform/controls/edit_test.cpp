/*
 * Tests a live edit box from outside, with window messages, desktop-like key events and queued
 * mouse input. Make builds a parent and a box, and replaces the parent's procedure with Listen,
 * which records the notices. Keys and mouse input only queue messages, so HandleAll has to run
 * before a result is checked; Key and Type do that themselves. The checks then compare the text,
 * the selection packed in two words, and the notices.
 */
#include "platform/controls/edit.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QClipboard>
#include <QInputMethodEvent>
#include <QTest>
#include <QWidget>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// Global because Listen is a plain function and has no fixture to write to. It outlives each test,
// so Make empties it.
std::vector<WORD> notices;

LRESULT Listen(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND) {
        notices.push_back(HIWORD(wParam));
    }
    return DefWindowProcW(window, message, wParam, lParam);
}

class EditBoxes : public testing::Test {
protected:
    ~EditBoxes() override { DestroyWindow(parent); }

    // Can be called repeatedly in one test: the old parent goes first and takes its box along.
    // Notices are cleared last, so those from creation and from gaining the focus do not count.
    void Make(DWORD style, const WCHAR* text = u"") {
        DestroyWindow(parent);
        parent = CreateWindowExW(0, u"STATIC", u"", WS_POPUP | WS_VISIBLE, 0, 0, 200, 100, nullptr, nullptr,
                                 nullptr, nullptr);
        SetWindowLongW(parent, GWL_WNDPROC, reinterpret_cast<intptr_t>(Listen));
        box = CreateWindowExW(0, u"EDIT", text, WS_CHILD | WS_VISIBLE | style, 0, 0, 200, 100, parent,
                              nullptr, nullptr, nullptr);
        SetFocus(box);
        HandleAll();
        notices.clear();
    }
    static void HandleAll() {
        // Peeking ends the loop once the queue is empty, where GetMessageW would wait. What a
        // handler queues meanwhile is still taken.
        for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);) {
            TranslateMessage(&message);
            DispatchMessageW(&message);
        }
    }
    // Looked up anew for each use, since a change of style can put another widget in the window.
    QWidget* Widget() const { return FindWindowRecord(box)->widget->focusProxy(); }
    // As the desktop sends them.
    void Key(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        // QTest marks its key events as spontaneous, which is how the control tells them from
        // those it makes itself.
        QTest::keyClick(Widget(), key, modifiers);
        HandleAll();
    }
    void Type(const char* text) {
        QTest::keyClicks(Widget(), QString::fromLatin1(text));
        HandleAll();
    }
    void Paste(const char16_t* text) {
        QApplication::clipboard()->setText(QString::fromUtf16(text));
        Key(Qt::Key_V, Qt::ControlModifier);
    }
    std::u16string Text() const {
        // Holds 63 units and the final zero; a longer text would come back cut.
        WCHAR text[64];
        GetWindowTextW(box, text, std::size(text));
        return text;
    }
    // wParam is signed here so that -1 can be passed; the cast turns it into all ones.
    LRESULT Ask(UINT message, int wParam = 0, LPARAM lParam = 0) const {
        return SendMessageW(box, message, static_cast<WPARAM>(wParam), lParam);
    }

    HWND parent = nullptr, box = nullptr;
};

TEST_F(EditBoxes, TakeTypingAccentsSelectingPastingAndUndo) {
    for (const DWORD style : {0u, ES_MULTILINE}) {
        Make(style);
        Type("Caf");
        QInputMethodEvent accent;
        accent.setCommitString(QStringLiteral("é😀"));
        QApplication::sendEvent(Widget(), &accent);
        Type("!");
        EXPECT_EQ(Text(), u"Café😀!");
        notices.clear();
        Key(Qt::Key_Left, Qt::ShiftModifier);
        Key(Qt::Key_Left, Qt::ShiftModifier);
        // The text has 7 units, as the emoji takes two. The first step goes from 7 to 6, the
        // second over both halves to 4.
        EXPECT_EQ(Ask(EM_GETSEL), MAKELPARAM(4, 7));
        Key(Qt::Key_X, Qt::ControlModifier);
        EXPECT_THAT(notices, ElementsAre(EN_UPDATE, EN_CHANGE));
        Key(Qt::Key_Z, Qt::ControlModifier);
        EXPECT_EQ(Text(), u"Café😀!");
        Ask(EM_SETSEL, 0, 1);
        Key(Qt::Key_V, Qt::ControlModifier);
        // The cut text "😀!" replaces the selected "C".
        EXPECT_EQ(Text(), u"😀!afé😀!");
    }
}

// Line ends count as two units: "ab", "\r\n" and "c" fill the limit of 5, so "d" is lost. An emoji
// after "abcd" would need 6, and no half of it is taken. Text dropped because of a line end or a
// style brings no EN_MAXTEXT.
TEST_F(EditBoxes, StylesAndTheLimitHoldForPasting) {
    const struct {
        DWORD style;
        const char16_t *pasted, *taken;
        bool isCut;
    } cases[] = {
        {0, u"ab\ncd", u"ab", false},      {0, u"abcdefg", u"abcde", true},
        {0, u"abcd😀", u"abcd", true},      {ES_MULTILINE, u"ab\ncd", u"ab\r\nc", true},
        {ES_NUMBER, u"12a", u"", false},   {ES_NUMBER, u"12", u"12", false},
        {ES_UPPERCASE, u"ä", u"Ä", false}, {ES_READONLY, u"a", u"", false},
    };
    for (const auto& each : cases) {
        Make(each.style);
        Ask(EM_LIMITTEXT, 5);
        Paste(each.pasted);
        EXPECT_EQ(Text(), each.taken);
        EXPECT_EQ(std::ranges::count(notices, EN_MAXTEXT), each.isCut);
    }
    // The limit of 5 and the read-only style of the last case are still in force, yet neither
    // holds for a text set by the program.
    SetWindowTextW(box, u"longer than the limit");
    EXPECT_EQ(GetWindowTextLengthW(box), 21);
}

TEST_F(EditBoxes, PositionsCountBothUnitsOfALineEnd) {
    Make(ES_MULTILINE | ES_WANTRETURN, u"one\r\nthree");
    // Position 6 lies behind the "t": "one" takes 0 to 2, the line end 3 and 4, so the second line
    // starts at 5.
    Ask(EM_SETSEL, 6, 6);
    EXPECT_EQ(Ask(EM_GETLINECOUNT), 2);
    EXPECT_EQ(Ask(EM_LINEFROMCHAR, -1), 1);
    EXPECT_EQ(Ask(EM_LINEINDEX, -1), 5);
    EXPECT_EQ(Ask(EM_LINELENGTH, 0), 3);
    EXPECT_EQ(Ask(EM_LINELENGTH, 6), 5);
    Key(Qt::Key_Return);
    EXPECT_EQ(Text(), u"one\r\nt\r\nhree");
    Ask(EM_SETSEL, 0, -1);
    EXPECT_EQ(Ask(EM_GETSEL), MAKELPARAM(0, 12));
}

TEST_F(EditBoxes, TheMouseSelectsAndTheSelectionOutlivesTheFocus) {
    Make(0, u"Jordan Pond");
    SetFocus(parent);
    QueueMouseForTests(WM_LBUTTONDOWN, 1, 50, MK_LBUTTON);
    // 400 lies outside the box, which is 200 wide, so the capture has to bring this move. It
    // selects up to the end, all 11 units.
    QueueMouseForTests(WM_MOUSEMOVE, 400, 50, MK_LBUTTON);
    QueueMouseForTests(WM_LBUTTONUP, 400, 50, 0);
    HandleAll();
    EXPECT_EQ(GetFocus(), box);
    EXPECT_EQ(GetCapture(), nullptr);
    SetFocus(parent);
    EXPECT_EQ(Ask(EM_GETSEL), MAKELPARAM(0, 11));
}

TEST_F(EditBoxes, AReplacedProcedureCanKeepLettersBack) {
    // Static, because a lambda that captures could not become a WNDPROC.
    static WNDPROC own;
    Make(0);
    const WNDPROC withoutB = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        return message == WM_CHAR && wParam == 'b' ? 0
                                                   : CallWindowProcW(own, window, message, wParam, lParam);
    };
    own = reinterpret_cast<WNDPROC>(SetWindowLongW(box, GWL_WNDPROC, reinterpret_cast<intptr_t>(withoutB)));
    Type("abc");
    SetWindowLongW(box, GWL_STYLE, GetWindowLongW(box, GWL_STYLE) | ES_MULTILINE);
    // Puts the caret at the end, wherever the change of widget left it. That "b" is still held
    // back shows that the replaced procedure outlived the change.
    Key(Qt::Key_End);
    Type("bd");
    EXPECT_EQ(Text(), u"acd");
}

} // namespace
