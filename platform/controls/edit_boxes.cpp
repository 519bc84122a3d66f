/*
 * Wraps two Qt text widgets so that a caller can read, replace, select and undo text without
 * knowing which one it has. Make chooses the widget once; after that, style bits reach it through
 * FollowStyle. Both classes report a selection as anchor and caret, not as start and end, so one
 * made backwards survives being read by Selected and handed to Select. Neither class deletes its
 * widget, so a box can go before the widget does.
 */
#include "platform/controls/edit_boxes.h"
#include "platform/controls/edit.h"
#include "platform/windows/windows.h"

#include <QAbstractTextDocumentLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTextBlock>

namespace {

// Centre is tested first: a style with both bits, 0x0003, is centred, and one with neither is
// aligned left.
Qt::Alignment AlignmentOf(unsigned style) {
    return style & ES_CENTER ? Qt::AlignHCenter : style & ES_RIGHT ? Qt::AlignRight : Qt::AlignLeft;
}

// Keeps its selection when the focus goes: whether that shows is a matter of colours.
class LineWidget : public QLineEdit {
protected:
    // QLineEdit deselects when it loses the focus, except for a few reasons. A changed window is
    // one of them, so the base class is handed an event with that reason in place of the real one.
    void focusOutEvent(QFocusEvent*) override {
        QFocusEvent withoutDeselecting(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
        QLineEdit::focusOutEvent(&withoutDeselecting);
    }
};

class OneLine : public EditBox {
public:
    OneLine() {
        widget_->setFrame(false);
        // Lifts Qt's default limit of 32767 units, which would also cut a text given to SetText.
        widget_->setMaxLength(std::numeric_limits<int>::max());
    }

    QWidget* Widget() const override { return widget_; }
    void FollowStyle(unsigned style) override {
        widget_->setAlignment(AlignmentOf(style) | Qt::AlignVCenter);
        widget_->setReadOnly(style & ES_READONLY);
        widget_->setEchoMode(style & ES_PASSWORD ? QLineEdit::Password : QLineEdit::Normal);
    }

    QString Text() const override { return widget_->text(); }
    void SetText(const QString& text) override {
        widget_->setText(text);
        // setText leaves the caret behind the last letter.
        widget_->setCursorPosition(0);
    }
    void Insert(const QString& text) override { widget_->insert(text); }
    Selection Selected() const override {
        const int caret = widget_->cursorPosition();
        // Without a selection, selectionStart answers -1, so the caret has to stand for both ends.
        if (!widget_->hasSelectedText()) {
            return {caret, caret};
        }
        // Qt tells only the ordered ends, so the anchor is the end where the caret is not. With 4
        // to 7 selected and the caret at 4, this gives {7, 4}.
        return {caret == widget_->selectionStart() ? widget_->selectionEnd() : widget_->selectionStart(),
                caret};
    }
    void Select(Selection selection) override {
        widget_->setCursorPosition(selection.anchor);
        // The length may be negative: {7, 4} selects -3 units from 7 and leaves the caret at 4.
        widget_->setSelection(selection.anchor, selection.caret - selection.anchor);
    }
    std::vector<int> LineStarts() const override { return {0}; }

    void Cut() override { widget_->cut(); }
    void Copy() override { widget_->copy(); }
    bool CanUndo() const override { return widget_->isUndoAvailable(); }
    void Undo() override { widget_->undo(); }

private:
    QLineEdit* const widget_ = new LineWidget;
};

// A selection is never dragged away as text: that would start a loop of Qt's own.
class LinesWidget : public QPlainTextEdit {
protected:
    void mousePressEvent(QMouseEvent* event) override {
        // Moving the caret first drops the selection, so the base class does not find the press
        // inside one. With Shift the anchor must stay, since the press extends the selection.
        if (event->button() == Qt::LeftButton && !(event->modifiers() & Qt::ShiftModifier)) {
            setTextCursor(cursorForPosition(event->position().toPoint()));
        }
        QPlainTextEdit::mousePressEvent(event);
    }
};

class SeveralLines : public EditBox {
public:
    explicit SeveralLines(std::function<void()> scrolled) {
        constexpr int kMargin = 2; // as that of one line
        widget_->setFrameShape(QFrame::NoFrame);
        widget_->document()->setDocumentMargin(kMargin);
        // The connection belongs to the widget, not to this box: what the callback uses must live
        // as long as the widget.
        QObject::connect(widget_->verticalScrollBar(), &QScrollBar::valueChanged, widget_,
                         std::move(scrolled));
    }

    QWidget* Widget() const override { return widget_; }
    void FollowStyle(unsigned style) override {
        const auto policy = [&](unsigned bar) {
            return style & bar ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff;
        };
        widget_->setHorizontalScrollBarPolicy(policy(WS_HSCROLL));
        widget_->setVerticalScrollBarPolicy(policy(WS_VSCROLL));
        widget_->setLineWrapMode(style & (ES_AUTOHSCROLL | WS_HSCROLL) ? QPlainTextEdit::NoWrap
                                                                       : QPlainTextEdit::WidgetWidth);
        // A read-only text can still be selected with mouse and keyboard, and so be copied.
        widget_->setTextInteractionFlags(style & ES_READONLY
                                             ? Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard
                                             : Qt::TextEditorInteraction);
        // Changes the alignment alone; a fresh option would reset the document's others, such as
        // the wrapping.
        QTextOption option = widget_->document()->defaultTextOption();
        option.setAlignment(AlignmentOf(style));
        widget_->document()->setDefaultTextOption(option);
    }

    QString Text() const override { // toPlainText would turn protected blanks into ordinary ones
        // Each separator is one unit and becomes one unit, so positions stay true.
        QString text = widget_->document()->toRawText();
        return text.replace(QChar::ParagraphSeparator, u'\n').replace(QChar::LineSeparator, u'\n');
    }
    void SetText(const QString& text) override { widget_->setPlainText(text); }
    void Insert(const QString& text) override {
        widget_->insertPlainText(text);
        widget_->ensureCursorVisible();
    }
    Selection Selected() const override {
        return {widget_->textCursor().anchor(), widget_->textCursor().position()};
    }
    void Select(Selection selection) override {
        QTextCursor cursor = widget_->textCursor();
        cursor.setPosition(selection.anchor);
        cursor.setPosition(selection.caret, QTextCursor::KeepAnchor);
        widget_->setTextCursor(cursor);
    }
    // A block is a paragraph, and its first line begins where it does; textStart counts from
    // there. For "one\nthree" this gives 0 and 4, and also 7 if the second paragraph wraps after
    // "thr". An empty document still has one block, hence {0}.
    std::vector<int> LineStarts() const override {
        std::vector<int> starts;
        const QTextDocument* document = widget_->document();
        for (QTextBlock block = document->begin(); block.isValid(); block = block.next()) {
            // Layout is lazy: without this call a block not yet laid out could lack its wrapped
            // lines.
            document->documentLayout()->blockBoundingRect(block); // lays it out
            starts.push_back(block.position());
            for (int line = 1; line < block.layout()->lineCount(); ++line) {
                starts.push_back(block.position() + block.layout()->lineAt(line).textStart());
            }
        }
        return starts;
    }

    void Cut() override { widget_->cut(); }
    void Copy() override { widget_->copy(); }
    bool CanUndo() const override { return widget_->document()->isUndoAvailable(); }
    void Undo() override { widget_->undo(); }

private:
    QPlainTextEdit* const widget_ = new LinesWidget;
};

} // namespace

// The kind is fixed here: to change it takes a new box. One line does not scroll vertically, so
// `scrolled` is dropped for it.
std::unique_ptr<EditBox> EditBox::Make(bool isMultiLine, std::function<void()> scrolled) {
    if (isMultiLine) {
        return std::make_unique<SeveralLines>(std::move(scrolled));
    }
    return std::make_unique<OneLine>();
}
