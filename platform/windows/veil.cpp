/*
 * Darkens a window with a translucent black child widget that ignores the mouse. SetVeil replaces
 * the veil that a window has, and the widget then looks after itself: through an event filter it
 * follows the size of its parent and stays above its siblings. What it blackens is worked out anew
 * at each painting.
 */
#include "platform/windows/veil.h"

#include "platform/windows/window_private.h"

#include <QChildEvent>
#include <QPainter>
#include <QWidget>

namespace {

constexpr char kName[] = "veil";

// One more child, as large as the window, that keeps itself on top.
class Veil : public QWidget {
public:
    Veil(QWidget* parent, BYTE opacity, bool coversAll)
        : QWidget(parent), opacity_(opacity), coversAll_(coversAll) {
        setObjectName(kName);
        setAttribute(Qt::WA_TransparentForMouseEvents);
        resize(parent->size());
        parent->installEventFilter(this);
        // Children that exist already are watched here, later ones from their ChildAdded event on.
        for (QWidget* sibling : Siblings())
            sibling->installEventFilter(this);
        show();
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        const QEvent::Type type = event->type();
        // Its own events are not watched, so raising itself does not lead back here.
        if (watched != parent()) {
            if (type == QEvent::Show || type == QEvent::ZOrderChange)
                raise();
        } else if (type == QEvent::Resize) {
            resize(parentWidget()->size());
        } else if (type == QEvent::ChildAdded) {
            static_cast<QChildEvent*>(event)->child()->installEventFilter(this);
        }
        return false;
    }

    void paintEvent(QPaintEvent*) override {
        // The places are joined into one region before painting, so that overlapping children are
        // darkened once. At opacity 115 one layer is about 45% black, two would be about 70%.
        QRegion covered = coversAll_ ? rect() : QRect();
        for (const QWidget* sibling : Siblings()) {
            const QRegion place = sibling->geometry();
            if (sibling->isVisible())
                covered +=
                    sibling->mask().isEmpty() ? place : place & sibling->mask().translated(sibling->pos());
        }
        QPainter painter(this);
        for (const QRect& part : covered)
            painter.fillRect(part, QColor(0, 0, 0, opacity_));
    }

private:
    QList<QWidget*> Siblings() const {
        QList<QWidget*> siblings = parentWidget()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
        siblings.removeIf([&](const QWidget* other) { return other == this || other->isWindow(); });
        return siblings;
    }

    const BYTE opacity_;
    const bool coversAll_;
};

void SetVeil(HWND handle, BYTE opacity, bool coversAll) {
    const auto window = FindWindowRecord(handle);
    if (!window || !window->widget)
        return;
    // The old veil goes first, or a second call would darken twice. With opacity 0 no new one
    // follows.
    delete window->widget->findChild<QWidget*>(kName, Qt::FindDirectChildrenOnly);
    if (opacity)
        new Veil(window->widget, opacity, coversAll);
}

} // namespace

void VeilChildWindows(HWND window, BYTE opacity) {
    SetVeil(window, opacity, false);
}

void VeilWindow(HWND window, BYTE opacity) {
    SetVeil(window, opacity, true);
}
