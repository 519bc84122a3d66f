/*
 * Makes cursors and icons from the desktop's shapes or from picture files, and puts cursors on
 * windows. The loading functions go through Remember, which makes an entry at the first request
 * for a number and then answers the same handle. SetCursor gives a handle's pointer to the widget
 * of the window concerned, and FollowClassCursor calls it when a class has changed. The maps have
 * no lock; loading works on the desktop's thread alone.
 */
#include "platform/windows/cursors.h"
#include "platform/drawing/desktop.h"
#include "platform/system/modules.h"
#include "platform/system/text.h"
#include "platform/windows/cursor_private.h"
#include "platform/windows/desktop_scale.h"
#include "platform/windows/input.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/window_private.h"

#include <QApplication>
#include <QCursor>
#include <QImageReader>
#include <QPixmap>
#include <QWidget>

#include <map>

// Cursors and icons share this type, but a loaded one fills only its own half and leaves the other
// at its default.
struct PlatformCursor {
    QCursor pointer;
    QIcon icon;
};

// What SetCursor was last given, kept so that the next call can answer it. Null stands for a
// hidden pointer.
static HCURSOR current = nullptr;

static const std::map<int, Qt::CursorShape>& DesktopShapes() {
    static const std::map<int, Qt::CursorShape> shapes = {
        {IDC_ARROW, Qt::ArrowCursor},        {IDC_IBEAM, Qt::IBeamCursor},
        {IDC_WAIT, Qt::WaitCursor},          {IDC_CROSS, Qt::CrossCursor},
        {IDC_SIZENWSE, Qt::SizeFDiagCursor}, {IDC_SIZENESW, Qt::SizeBDiagCursor},
        {IDC_SIZEWE, Qt::SizeHorCursor},     {IDC_SIZENS, Qt::SizeVerCursor},
        {IDC_SIZEALL, Qt::SizeAllCursor},    {IDC_NO, Qt::ForbiddenCursor},
        {IDC_HAND, Qt::PointingHandCursor}};
    return shapes;
}

// Answers a null image when the file is missing or can't be read; the callers test for that.
static QImage ReadOwnPicture(const char* folder, int number, const char* variant = "") {
    WCHAR library[MAX_PATH];
    GetModuleFileNameW(nullptr, library, MAX_PATH);
    const std::filesystem::path program = ToHostPath(library).parent_path();
    return QImage(
        QString::fromStdString(program / "UI" / folder / (std::to_string(number) + variant + ".png")));
}

// The text "x,y" that the picture brings along; its middle without one.
static QPoint HotSpot(const QImage& picture) {
    const QStringList numbers = picture.text("HotSpot").split(',');
    return numbers.size() == 2 ? QPoint(numbers[0].toInt(), numbers[1].toInt()) : picture.rect().center();
}

// Made once for each number.
template <class Make>
static HCURSOR Remember(std::map<int, std::unique_ptr<PlatformCursor>>& known, int number, Make make) {
    // Pixmaps need a running Qt application and its thread. This null is not stored, so a later
    // call can still succeed.
    if (!StartDesktop() || !OnDesktopThread()) {
        return nullptr;
    }
    const auto found = known.find(number);
    // A failed make is stored as null too, so a missing picture is not looked for again.
    return found != known.end() ? found->second.get() : (known[number] = make()).get();
}

HCURSOR LoadCursorW(HMODULE module, int number) {
    // Never deleted, so that handles stay valid to the end and no pixmap is destroyed at exit
    // after Qt's application. Two maps, as the same number may name a cursor in each.
    static auto* desktop = new std::map<int, std::unique_ptr<PlatformCursor>>;
    static auto* own = new std::map<int, std::unique_ptr<PlatformCursor>>;
    if (!module) {
        return Remember(*desktop, number, [&]() -> std::unique_ptr<PlatformCursor> {
            const auto shape = DesktopShapes().find(number);
            return shape == DesktopShapes().end()
                       ? nullptr
                       : std::make_unique<PlatformCursor>(PlatformCursor{shape->second, {}});
        });
    }
    return Remember(*own, number, [&]() -> std::unique_ptr<PlatformCursor> {
        constexpr double kLargeFrom = 1.5;
        // At a scale of 2, number 5 tries 5-large.png and then 5.png; at 1.25 only 5.png is read.
        // The choice holds from the first load, even if the scale changes later.
        QImage picture =
            GetDesktopScale() >= kLargeFrom ? ReadOwnPicture("Cursors", number, "-large") : QImage();
        if (picture.isNull()) {
            picture = ReadOwnPicture("Cursors", number);
        }
        const QPoint spot = HotSpot(picture);
        return picture.isNull() ? nullptr
                                : std::make_unique<PlatformCursor>(PlatformCursor{
                                      QCursor(QPixmap::fromImage(picture), spot.x(), spot.y()), {}});
    });
}

HCURSOR LoadCursorA(HMODULE module, int number) {
    return LoadCursorW(module, number);
}

HICON LoadIconW(HMODULE, int number) {
    static auto* icons = new std::map<int, std::unique_ptr<PlatformCursor>>;
    return Remember(*icons, number, [&]() -> std::unique_ptr<PlatformCursor> {
        const QImage picture = ReadOwnPicture("Icons", number);
        return picture.isNull()
                   ? nullptr
                   : std::make_unique<PlatformCursor>(PlatformCursor{{}, QIcon(QPixmap::fromImage(picture))});
    });
}

// The handle must not be null. One from LoadCursorW gives an empty icon.
QIcon ToIcon(HICON icon) {
    return icon->icon;
}

HCURSOR SetCursor(HCURSOR cursor) {
    const HCURSOR before = std::exchange(current, cursor);
    // The parts of a top-level window show its cursor. A window with the capture shows it everywhere.
    const auto window = FindWindowRecord(GetCapture() ? GetCapture() : WindowUnderPointer());
    // With no window found, only `current` changes.
    if (window && window->widget) {
        // Hiding needs the blank shape, because a default QCursor is an arrow.
        window->widget->window()->setCursor(cursor ? cursor->pointer : QCursor(Qt::BlankCursor));
    }
    return before;
}

// Does nothing while a window has the capture, whose cursor must stay, or when the class has no
// cursor.
void FollowClassCursor(const WindowClass& windowClass) {
    const auto window = FindWindowRecord(WindowUnderPointer());
    if (window && window->windowClass.get() == &windowClass && windowClass.cursor && !GetCapture()) {
        SetCursor(windowClass.cursor);
    }
}

// On failure the point is left untouched.
BOOL GetCursorPos(POINT* point) {
    if (!point || !StartDesktop()) {
        return FALSE;
    }
    *point = LastMousePoint();
    if (!IsOffscreen()) { // there, only the events of tests know
        const QPoint now = QCursor::pos();
        *point = {now.x(), now.y()};
    }
    return TRUE;
}
