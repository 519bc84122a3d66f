// Whatever is typed or pasted goes through Type, which applies the styles and the limit. The widget does the
// rest: caret, selection, deleting and undo. Changes are found by comparing the text after each message.
#include "platform/controls/edit.h"
#include "platform/controls/built_in_classes.h"
#include "platform/controls/edit_boxes.h"
#include "platform/controls/native_control.h"
#include "platform/controls/native_look.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/painting.h"
#include "platform/drawing/text_layout.h"
#include "platform/system/text.h"
#include "platform/windows/cursors.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/windows.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>

namespace {

// The limit until EM_LIMITTEXT changes it. It holds for what goes through Type, not for SetText.
constexpr int kUsualLimit = 30'000;
constexpr char16_t kPasswordSign = u'*';

// The box holds the text with one sign for each line end, while messages count two. So positions
// pass through ToInner on the way in and through ToOuter on the way out; the names inner and outer
// tell which kind a number is.
class Edit : public NativeControl {
public:
    explicit Edit(HWND window) : NativeControl(window) { FollowStyle(); }

private:
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override {
        const LRESULT answer = Answer(message, wParam, lParam);
        // Whatever has told the parent already, such as WM_SETTEXT or a message sent from within
        // this one, has also updated told_, so the parent isn't told twice.
        if (message != WM_CREATE && box_->Text() != told_) {
            TellChange();
        }
        return answer;
    }

    LRESULT Answer(UINT message, WPARAM wParam, LPARAM lParam) {
        switch (message) {
        case WM_CREATE:
            SetText(reinterpret_cast<const CREATESTRUCTW*>(lParam)->lpszName);
            // The first text is no change, so the parent hears nothing of it.
            told_ = box_->Text();
            return 0;
        case WM_STYLECHANGED:
            FollowStyle();
            return 0;
        case WM_PAINT:
            // The parent is asked for the colours before each painting; the painting itself is
            // left to the base class.
            FollowColors();
            break;
        case WM_ENABLE:
            InvalidateRect(Self(), nullptr, FALSE);
            break;
        case WM_SETFOCUS:
        case WM_KILLFOCUS:
            // The base class goes first, so the focus has settled when the parent hears of it. The
            // repaint is needed because the colours of the selection depend on the focus.
            NativeControl::Handle(message, wParam, lParam);
            InvalidateRect(Self(), nullptr, FALSE);
            Tell(message == WM_SETFOCUS ? EN_SETFOCUS : EN_KILLFOCUS);
            return 0;
        case WM_SETCURSOR:
            SetCursor(LoadCursorW(nullptr, IDC_IBEAM));
            return TRUE;
        case WM_GETDLGCODE:
            // A box of several lines also claims the keys that a dialog would take for itself,
            // such as Enter and Tab.
            return DLGC_WANTCHARS | DLGC_WANTARROWS | DLGC_HASSETSEL | (isMultiLine_ ? DLGC_WANTALLKEYS : 0);
        case WM_SETTEXT:
            SetText(reinterpret_cast<const WCHAR*>(lParam));
            // Told even when the new text equals the old one, which the comparison in Handle would
            // pass over.
            TellChange();
            return TRUE;
        case WM_GETTEXT:
            return GetText(reinterpret_cast<WCHAR*>(lParam), wParam);
        case WM_GETTEXTLENGTH:
            return OuterText().size();
        case WM_KEYDOWN:
            // A key that isn't taken goes on to the widget, which moves the caret or deletes.
            if (TakeKey(static_cast<int>(wParam))) {
                return 0;
            }
            break;
        case WM_CHAR:
            TakeLetter(static_cast<char16_t>(wParam));
            return 0;
        case WM_MBUTTONDOWN:
        case WM_MBUTTONUP:
        case WM_MBUTTONDBLCLK: // the widget would paste past the limit
            return 0;
        case WM_CONTEXTMENU:
            ShowMenu(lParam);
            return 0;
        case WM_CUT:
            IsReadOnly() ? box_->Copy() : box_->Cut();
            return 0;
        case WM_COPY:
            box_->Copy();
            return 0;
        case WM_PASTE:
            Type(QApplication::clipboard()->text());
            return 0;
        }
        // An empty answer means that the message isn't one of these; 0 is a real answer and must
        // not reach the base class.
        const std::optional<LRESULT> answer = AnswerEditMessage(message, wParam, lParam);
        return answer ? *answer : NativeControl::Handle(message, wParam, lParam);
    }

    std::optional<LRESULT> AnswerEditMessage(UINT message, WPARAM wParam, LPARAM lParam) {
        // Callers pass -1 for the current place, which only shows as negative in a signed number.
        const int number = static_cast<int>(wParam);
        switch (message) {
        case EM_GETSEL:
            return GetSelection(reinterpret_cast<DWORD*>(wParam), reinterpret_cast<DWORD*>(lParam));
        case EM_SETSEL:
            Select(number, static_cast<int>(lParam));
            return 0;
        case EM_GETLINECOUNT:
            return std::ssize(box_->LineStarts());
        case EM_LINEINDEX:
            return LineStart(number < 0 ? LineOf(box_->Selected().caret) : number);
        case EM_LINEFROMCHAR:
            return LineOf(number < 0 ? box_->Selected().Start() : ToInner(number));
        case EM_LINELENGTH:
            return LineLength(LineOf(number < 0 ? box_->Selected().caret : ToInner(number)));
        case EM_LIMITTEXT:
            // Zero lifts the limit, and so does a number too large for an int, which arrives as
            // negative.
            limit_ = number > 0 ? number : std::numeric_limits<int>::max();
            return 0;
        case EM_SETPASSWORDCHAR:
            // Only whether there is a sign counts: any sign other than zero switches the style on,
            // and the one reported is still kPasswordSign.
            SetStyleBit(ES_PASSWORD, wParam);
            return 0;
        case EM_GETPASSWORDCHAR:
            return IsPassword() ? kPasswordSign : 0;
        case EM_SETREADONLY:
            SetStyleBit(ES_READONLY, wParam);
            return TRUE;
        }
        return std::nullopt;
    }

    // ---- Styles and colours

    bool IsReadOnly() const { return Style() & ES_READONLY; }
    bool IsPassword() const { return !isMultiLine_ && Style() & ES_PASSWORD; }

    void SetStyleBit(DWORD bit, bool isSet) {
        // SetWindowLongW sends WM_STYLECHANGED, and that leads to FollowStyle.
        SetWindowLongW(Self(), GWL_STYLE, isSet ? Style() | bit : Style() & ~bit);
    }

    void FollowStyle() {
        const bool isMultiLine = Style() & ES_MULTILINE;
        if (!box_ || isMultiLine != isMultiLine_) {
            // Taken before isMultiLine_ changes, since OuterText goes by it. SetText then adapts
            // the text to the new kind of box, and told_ follows so that the exchange doesn't
            // count as a change.
            const std::u16string text = box_ ? OuterText().toStdU16String() : u"";
            isMultiLine_ = isMultiLine;
            box_ = EditBox::Make(isMultiLine, [this] { Tell(EN_VSCROLL); });
            SetText(text.c_str());
            told_ = box_->Text();
            Show(box_->Widget());
        }
        const bool isRightToLeft = GetWindowLongW(Self(), GWL_EXSTYLE) & WS_EX_RTLREADING;
        Widget()->setLayoutDirection(isRightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
        box_->FollowStyle(Style());
        InvalidateRect(Self(), nullptr, FALSE);
    }

    // Puts the usual colours into a context, lets the parent replace them there and reads back
    // what it left. A box that is disabled or read-only asks as a static control does.
    void FollowColors() {
        const bool isEnabled = IsWindowEnabled(Self());
        const HDC context = GetDC(nullptr);
        SetTextColor(context, isEnabled ? kNativeText : kNativeDisabledText);
        SetBkColor(context, kNativeField);
        TellParent(isEnabled && !IsReadOnly() ? WM_CTLCOLOREDIT : WM_CTLCOLORSTATIC,
                   reinterpret_cast<WPARAM>(context), reinterpret_cast<LPARAM>(Self()));
        // Setting a colour returns the one before it, which is how the parent's choice is read;
        // the zeros don't matter, as the context is released next.
        const QColor text = ToColour(SetTextColor(context, 0)), ground = ToColour(SetBkColor(context, 0));
        ReleaseDC(nullptr, context);

        const bool showsSelection = GetFocus() == Self() || Style() & ES_NOHIDESEL;
        QPalette palette = QApplication::palette();
        palette.setColor(QPalette::Text, text);
        palette.setColor(QPalette::Base, ground);
        // A selection that shall not show gets the colours of the ordinary text.
        palette.setColor(QPalette::Highlight, showsSelection ? ToColour(kNativeHover) : ground);
        palette.setColor(QPalette::HighlightedText, showsSelection ? ToColour(kNativeText) : text);
        // A new palette makes the widget paint again. Set at every WM_PAINT, it could keep the
        // painting going without end.
        if (palette != Widget()->palette()) {
            Widget()->setPalette(palette);
        }
    }

    // ---- Text. Outside, the end of a line takes two positions.

    QString OuterText() const {
        return isMultiLine_ ? box_->Text().replace(u'\n', QLatin1String("\r\n")) : box_->Text();
    }

    // In "a\nb" the b stands at 2 inside and at 3 outside.
    int ToOuter(int inner) const {
        return isMultiLine_ ? inner + static_cast<int>(box_->Text().left(inner).count(u'\n')) : inner;
    }

    int ToInner(int outer) const {
        // A negative number takes the whole text, so -1 means its end. A position between the two
        // signs of a line end becomes the one before it: in "a\r\nb" both 1 and 2 give 1.
        const QString before = OuterText().left(outer);
        return static_cast<int>(before.size() - (isMultiLine_ ? before.count(u'\r') : 0));
    }

    // In the case that the style asks for, with the box's own line ends.
    QString Adapted(QString text) const {
        if (isMultiLine_) {
            // The pairs must go first, or each would become two line ends.
            text.replace(QLatin1String("\r\n"), QLatin1String("\n")).replace(u'\r', u'\n');
        }
        return Style() & ES_UPPERCASE ? text.toUpper() : Style() & ES_LOWERCASE ? text.toLower() : text;
    }

    void SetText(const WCHAR* text) { box_->SetText(Adapted(text ? ToText(text, -1) : QString())); }

    LRESULT GetText(WCHAR* buffer, size_t capacity) const {
        if (!buffer || !capacity) {
            return 0;
        }
        CopyText(buffer, capacity, OuterText().toStdU16String());
        // Counts what is in the buffer, which may be less than the whole text.
        return lstrlenW(buffer);
    }

    LRESULT GetSelection(DWORD* start, DWORD* end) const {
        const int first = ToOuter(box_->Selected().Start()), last = ToOuter(box_->Selected().End());
        if (start) {
            *start = static_cast<DWORD>(first);
        }
        if (end) {
            *end = static_cast<DWORD>(last);
        }
        // Each half has only 16 bits: 70,000 appears here as 4,464. The full numbers go through
        // the pointers.
        return MAKELPARAM(first, last);
    }

    // A negative start drops the selection and leaves the caret where it is. Otherwise the caret
    // goes to the end, so 0 and -1 select everything.
    void Select(int start, int end) {
        const int caret = start < 0 ? box_->Selected().caret : ToInner(end);
        box_->Select({start < 0 ? caret : ToInner(start), caret});
    }

    int LineOf(int inner) const {
        const std::vector<int> starts = box_->LineStarts();
        return static_cast<int>(std::ranges::upper_bound(starts, inner) - starts.begin()) - 1;
    }

    int LineStart(int line) const {
        const std::vector<int> starts = box_->LineStarts();
        return line < std::ssize(starts) ? ToOuter(starts[static_cast<size_t>(line)]) : -1;
    }

    int LineLength(int line) const {
        const std::vector<int> starts = box_->LineStarts();
        const size_t index = static_cast<size_t>(line);
        const QString text = box_->Text().mid(
            starts[index], index + 1 < starts.size() ? starts[index + 1] - starts[index] : -1);
        return static_cast<int>(text.size()) - (isMultiLine_ && text.endsWith(u'\n'));
    }

    // ---- Typing

    // The keys of the clipboard become its messages, which a replaced procedure may keep back.
    bool TakeKey(int key) {
        // The state is negative while the key is down.
        const bool control = GetKeyState(VK_CONTROL) < 0, shift = GetKeyState(VK_SHIFT) < 0;
        const bool cuts = (control && key == 'X') || (shift && !control && key == VK_DELETE);
        const bool copies = control && !shift && (key == 'C' || key == VK_INSERT);
        const bool pastes = (control && key == 'V') || (shift && key == VK_INSERT);
        // With Alt held down the key is swallowed, and the widget never sees it.
        if (GetKeyState(VK_MENU) < 0) {
            return true;
        }
        if (cuts || copies || pastes) {
            SendMessageW(Self(), cuts ? WM_CUT : copies ? WM_COPY : WM_PASTE, 0, 0);
        } else if (key == VK_APPS) {
            // The -1 stands for a menu called by the keyboard, which ShowMenu places at the lower
            // left corner of the box.
            SendMessageW(Self(), WM_CONTEXTMENU, reinterpret_cast<WPARAM>(Self()), -1);
        } else if (control && key == 'A') {
            Select(0, -1);
        } else {
            return key == VK_RETURN; // comes again as a letter
        }
        return true;
    }

    void TakeLetter(char16_t unit) {
        if (GetKeyState(VK_CONTROL) < 0 &&
            GetKeyState(VK_MENU) >= 0) { // Ctrl and Alt together type on some layouts
            return;
        }
        // Letters beyond 16 bits come as two messages: U+1F600 as D83D and then DE00. The first is
        // kept until the second arrives.
        if (QChar::isHighSurrogate(unit)) {
            typed_ = QChar(unit);
            return;
        }
        // Emptied by whatever comes next, so a first half without its second is dropped.
        const QString firstHalf = std::exchange(typed_, {});
        // Shift+Tab and, without its style, Enter are meant for the window around the box.
        const bool isLineSign = isMultiLine_ && ((unit == u'\r' && Style() & ES_WANTRETURN) ||
                                                 (unit == u'\t' && GetKeyState(VK_SHIFT) >= 0));
        if (QChar::isLowSurrogate(unit)) {
            // A second half alone becomes an empty text, which Type ignores.
            Type(firstHalf.isEmpty() ? QString() : firstHalf + QChar(unit));
        } else if (isLineSign || QChar::category(unit) != QChar::Other_Control) {
            Type(QString(QChar(unit)));
        }
    }

    void Type(QString text) {
        text = Adapted(text);
        if (!isMultiLine_) {
            // A single line takes only what stands before the first line end. Without one the
            // search ends at the size of the text, and nothing is cut.
            text.truncate(std::ranges::find_if(text, [](QChar c) { return c == u'\r' || c == u'\n'; }) -
                          text.begin());
        }
        const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
        // The digits are checked for the text as a whole: a pasted "12a" is refused entirely, not
        // shortened to "12".
        if (IsReadOnly() || text.isEmpty() || (Style() & ES_NUMBER && !std::ranges::all_of(text, isDigit))) {
            return;
        }
        const Selection replaced = box_->Selected();
        // The selection is about to be replaced, so its room is free again. With a limit of 10 and
        // 9 letters, 3 of them selected, 6 are kept and 4 fit; of 5 pasted ones the last is left
        // out and the parent gets EN_MAXTEXT.
        const qsizetype kept = OuterText().size() - (ToOuter(replaced.End()) - ToOuter(replaced.Start()));
        const qsizetype fitting = CountFitting(text, limit_ - kept);
        // When nothing fits, the selection stays too; inserting an empty text would delete it.
        if (fitting > 0) {
            box_->Insert(text.left(fitting));
        }
        if (fitting < text.size()) {
            Tell(EN_MAXTEXT);
        }
    }

    // Never half a letter.
    static qsizetype CountFitting(const QString& text, qsizetype room) {
        qsizetype count = 0;
        // A line end costs two, as it does outside: of "a\nb" only the a fits into a room of 2.
        // The room is negative when SetText has put in more than the limit, and then nothing fits.
        while (count < text.size() && (room -= text[count] == u'\n' ? 2 : 1) >= 0) {
            ++count;
        }
        return count > 0 && text[count - 1].isHighSurrogate() ? count - 1 : count;
    }

    // The words are Qt's, which has them in every language.
    void ShowMenu(LPARAM place) {
        const bool hasSelection = box_->Selected().Start() < box_->Selected().End();
        // What is hidden behind password signs can't be cut or copied from the menu.
        const bool canCopy = hasSelection && !IsPassword();
        QMenu menu;
        const auto add = [&](const char* words, bool isEnabled, std::function<void()> work) {
            // The words are the keys of Qt's own translations, so a changed one, even by its
            // ampersand, would stay untranslated.
            QAction* action = menu.addAction(QCoreApplication::translate("QLineEdit", words));
            action->setEnabled(isEnabled);
            connect(action, &QAction::triggered, this, std::move(work));
        };
        const auto send = [this](UINT message) { return [=, this] { SendMessageW(Self(), message, 0, 0); }; };
        // Undo and Delete work on the box directly. The parent still hears of them, as Handle
        // compares the text once the menu has closed.
        add("&Undo", !IsReadOnly() && box_->CanUndo(), [this] { box_->Undo(); });
        menu.addSeparator();
        add("Cu&t", !IsReadOnly() && canCopy, send(WM_CUT));
        add("&Copy", canCopy, send(WM_COPY));
        add("&Paste", !IsReadOnly(), send(WM_PASTE));
        add("Delete", !IsReadOnly() && hasSelection, [this] { box_->Insert({}); });
        menu.addSeparator();
        add("Select All", !box_->Text().isEmpty(), [this] { Select(0, -1); });
        menu.exec(place == -1 ? Widget()->mapToGlobal(Widget()->rect().bottomLeft())
                              : QPoint(GET_X_LPARAM(place), GET_Y_LPARAM(place)));
    }

    // ---- Telling the parent

    void Tell(WORD notice) const {
        const int number = static_cast<int>(GetWindowLongW(Self(), GWL_ID));
        // The low half carries the number of the control, the high half the notice.
        TellParent(WM_COMMAND, static_cast<WPARAM>(MAKELPARAM(number, notice)),
                   reinterpret_cast<LPARAM>(Self()));
    }

    void TellChange() {
        // Updated before the parent is told: it may send messages to this box in answer, and each
        // would otherwise find the same change again and report it.
        told_ = box_->Text();
        Tell(EN_UPDATE);
        Tell(EN_CHANGE);
    }

    std::unique_ptr<EditBox> box_;
    bool isMultiLine_ = false;
    int limit_ = kUsualLimit;
    QString told_;  // the text of which the parent has heard
    QString typed_; // the first half of a letter
};

} // namespace

LRESULT EditProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return NativeControl::Procedure<Edit>(window, message, wParam, lParam);
}
