/*
 * Moves or resizes a window with the mouse, from the press on its caption or border until the left
 * button is up. StartSystemMove notes where things stood and offers the job to the desktop.
 * ContinueSystemMove then gets the mouse records before any window does, moves the window itself
 * if the desktop has not taken over, and ends the move. All of them share one state, so there is
 * one move at a time.
 */
#include "platform/windows/system_moves.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"
#include "platform/windows/window_widget.h"

#include <QGuiApplication>
#include <QWidget>
#include <QWindow>

namespace {

// The place and the mouse stay as they were at the press; a null window means that nothing is
// being moved.
struct Move {
    HWND window = nullptr;
    Qt::Edges edges;
    bool byDesktop = false;
    QRect place;
    QPoint mouse;
};

Move current;

Qt::Edges EdgesOf(int part) {
    switch (part) {
    case HTLEFT:
        return Qt::LeftEdge;
    case HTRIGHT:
        return Qt::RightEdge;
    case HTTOP:
        return Qt::TopEdge;
    case HTTOPLEFT:
        return Qt::TopEdge | Qt::LeftEdge;
    case HTTOPRIGHT:
        return Qt::TopEdge | Qt::RightEdge;
    case HTBOTTOM:
        return Qt::BottomEdge;
    case HTBOTTOMLEFT:
        return Qt::BottomEdge | Qt::LeftEdge;
    case HTBOTTOMRIGHT:
        return Qt::BottomEdge | Qt::RightEdge;
    default:
        return {};
    }
}

void Follow(const QPoint& mouse) {
    // Measured from the press and not from the last step, so that a drag past the limit and back
    // returns to the same size.
    const QPoint distance = mouse - current.mouse;
    QRect place = current.place;
    if (!current.edges) {
        place.translate(distance);
    }
    if (current.edges & Qt::LeftEdge) {
        // Stops at the opposite edge, which leaves a width of 1: with left 100 and right 299, a
        // drag by 250 gives 299 and not 350.
        place.setLeft(std::min(place.left() + distance.x(), place.right()));
    }
    if (current.edges & Qt::TopEdge) {
        place.setTop(std::min(place.top() + distance.y(), place.bottom()));
    }
    if (current.edges & Qt::RightEdge) {
        place.setRight(std::max(place.right() + distance.x(), place.left()));
    }
    if (current.edges & Qt::BottomEdge) {
        place.setBottom(std::max(place.bottom() + distance.y(), place.top()));
    }
    MoveWindow(current.window, place.x(), place.y(), place.width(), place.height(), TRUE);
}

} // namespace

void StartSystemMove(Window& topLevel, int part, const QPoint& press) {
    const Qt::Edges edges = EdgesOf(part);
    // The caption has no edges either, but it moves the whole window; other parts without edges
    // start nothing.
    if (part != HTCAPTION && !edges) {
        return;
    }
    current = {topLevel.handle, edges, false, topLevel.place, press};
    Call(topLevel, WM_ENTERSIZEMOVE, 0, 0);
    // A desktop that is asked after the button is up again holds mouse and keyboard until the next click.
    QGuiApplication::sync();
    // The release may already be in our own queue while Qt still reports the button as down, so
    // both are asked.
    const bool isHeld = QGuiApplication::mouseButtons() & Qt::LeftButton && !IsLeftReleaseWaiting();
    if (QWindow* window = isHeld && topLevel.widget ? topLevel.widget->windowHandle() : nullptr) {
        // If the desktop declines, this stays false and Follow does the work.
        current.byDesktop = edges ? window->startSystemResize(edges) : window->startSystemMove();
    }
}

bool ContinueSystemMove(const QPoint& mouse, bool buttonIsDown) {
    const auto window = FindWindowRecord(current.window);
    // The window was destroyed during the move, or there is no move: the record goes on to the
    // windows as usual.
    if (!window) {
        return false;
    }
    if (!current.byDesktop) {
        Follow(mouse);
    }
    if (!buttonIsDown) {
        // Cleared before the window is told, so that its handler can start another move without
        // losing it here. The release itself has already been followed above.
        current = {};
        Call(*window, WM_EXITSIZEMOVE, 0, 0);
    }
    return true;
}

bool DesktopMovesWindow() {
    return current.window && current.byDesktop;
}
