// Private to the platform: Qt's widget for one line and that for several, behind one interface. Here a line
// ends with "\n" alone, and positions count so.
#pragma once

#include <QString>

#include <functional>
#include <memory>
#include <vector>

class QWidget;

struct Selection {
    int anchor = 0, caret = 0;

    int Start() const { return std::min(anchor, caret); }
    int End() const { return std::max(anchor, caret); }
};

class EditBox {
public:
    // The widget is the caller's. `scrolled` hears when the lines move.
    static std::unique_ptr<EditBox> Make(bool isMultiLine, std::function<void()> scrolled);
    virtual ~EditBox() = default;

    virtual QWidget* Widget() const = 0;
    // ES_..., WS_HSCROLL and WS_VSCROLL.
    virtual void FollowStyle(unsigned style) = 0;

    virtual QString Text() const = 0;
    // Forgets what could be undone. The caret goes to the start.
    virtual void SetText(const QString& text) = 0;
    // In place of the selection, as if it were typed.
    virtual void Insert(const QString& text) = 0;
    virtual Selection Selected() const = 0;
    virtual void Select(Selection selection) = 0;
    // Where each line begins, as they are wrapped now; at least one.
    virtual std::vector<int> LineStarts() const = 0;

    virtual void Cut() = 0;
    virtual void Copy() = 0;
    virtual bool CanUndo() const = 0;
    virtual void Undo() = 0;
};
