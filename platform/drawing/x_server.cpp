/*
 * Reads settings from the X11 server and asks its window manager to show a window, over the
 * connection that Qt already has. The functions that need the server get it from Server first, and
 * return empty, null or without effect when there is none. Settings fetches the desktop's settings
 * as raw bytes, and ScaleIn reads the scale out of such bytes without any server. AskToBeShown
 * first waits for a time from the server, then puts it into its requests.
 */
#include "platform/drawing/x_server.h"

#include "platform/bytes.h"
#include "platform/drawing/desktop.h"
#include "platform/numbers.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <xcb/xproto.h>

#include <chrono>
#include <memory>
#include <optional>
#include <thread>

namespace {

// The desktop has to be started before qGuiApp is used. The display belongs to Qt and must not be
// closed by callers.
Display* Server() {
    const auto* x11 =
        StartDesktop() ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return x11 ? x11->display() : nullptr;
}

std::string Property(Display* server, Window window, const char* name) {
    constexpr long kMostWords = 16 << 20; // of 4 bytes
    // True asks for an existing name only, so looking for an unknown property does not create its
    // name on the server.
    const Atom property = XInternAtom(server, name, True);
    Atom type = None;
    int bits = 0;
    unsigned long count = 0, rest = 0;
    unsigned char* bytes = nullptr;
    if (property == None ||
        XGetWindowProperty(server, window, property, 0, kMostWords, False, AnyPropertyType, &type, &bits,
                           &count, &rest, &bytes) != Success)
        return {};
    const std::unique_ptr<unsigned char, int (*)(void*)> owner(bytes, XFree);
    // Only bytes are taken, and only when nothing is left over, so a value beyond the limit gives
    // an empty string and not a part.
    return bytes && bits == 8 && rest == 0 ? std::string(bytes, bytes + count) : std::string();
}

std::optional<uint32_t> Number(Display* server, Window window, const char* name) {
    Atom type = None;
    int bits = 0;
    unsigned long count = 0, rest = 0;
    unsigned char* found = nullptr;
    XGetWindowProperty(server, window, XInternAtom(server, name, False), 0, 1, False, XA_CARDINAL, &type,
                       &bits, &count, &rest, &found);
    const std::unique_ptr<unsigned char, int (*)(void*)> owner(found, XFree);
    // Xlib hands out items of 32 bits as longs, even where a long has 64, so a long is read. A
    // missing property or one of another type has a count of 0.
    return count == 1 && bits == 32 ? std::optional<uint32_t>(LoadAs<long>(found)) : std::nullopt;
}

// The window manager.
void Ask(Display* server, Window window, const char* what, long first, long second) {
    XEvent request = {};
    request.xclient.type = ClientMessage;
    request.xclient.window = window;
    request.xclient.message_type = XInternAtom(server, what, False);
    request.xclient.format = 32;
    request.xclient.data.l[0] = first;
    request.xclient.data.l[1] = second;
    // Window managers listen at the root window with these two masks, so the message goes there,
    // whichever window it is about.
    XSendEvent(server, DefaultRootWindow(server), False, SubstructureRedirectMask | SubstructureNotifyMask,
               &request);
}

// Qt takes its time from each of them, right after this.
struct ChangeOfClass : QAbstractNativeEventFilter {
    std::optional<xcb_timestamp_t> time;

    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        const auto* event = static_cast<const xcb_property_notify_event_t*>(message);
        // The top bit only marks events sent by other programs and is masked off.
        if ((event->response_type & 0x7f) == XCB_PROPERTY_NOTIFY && event->atom == XCB_ATOM_WM_CLASS)
            time = event->time;
        // False lets Qt handle the event as well, which it needs to learn the time.
        return false;
    }
};

// The byte order, a serial number and the number of settings. Each has a type, a name, a serial number and a
// value.
std::optional<int> FindSetting(std::string_view settings, std::string_view name) {
    constexpr int32_t kDamaged = -1;
    constexpr size_t kHeader = 12;
    enum Type : uint8_t { kNumber, kText, kColor };
    // Names and texts are filled up to 4 bytes: 13 becomes 16.
    const auto padded = [](uint32_t size) { return DivideUp(int64_t(size), 4) * 4; };
    try {
        const std::span bytes(reinterpret_cast<const uint8_t*>(settings.data()), settings.size());
        const bool isBig = !bytes.empty() && bytes[0] == 1;
        const BoundedBytes<kDamaged> all(bytes, isBig ? std::endian::big : std::endian::little);
        uint64_t at = kHeader;
        for (uint32_t left = all.U32(kHeader - 4); left > 0; left--) {
            const uint8_t type = all.U8(at);
            const uint16_t length = all.U16(at + 2);
            const std::span<const uint8_t> found = all.Part(at + 4, length);
            // Behind the 4 bytes of type and length come the padded name and a serial number. An
            // entry at 12 with a name of 23 bytes has its value at 12 + 4 + 24 + 4 = 44.
            const uint64_t value = at + 4 + padded(length) + 4;
            if (type == kNumber && std::ranges::equal(found, name))
                return all.I32(value);
            at = value + (type == kNumber ? 4 : type == kColor ? 8 : 4 + padded(all.U32(value)));
        }
    } catch (const CodedError&) { // another program's fault, and not worth a word
    }
    return std::nullopt;
}

} // namespace

std::string x11::RootProperty(const char* name) {
    Display* server = Server();
    return server ? Property(server, DefaultRootWindow(server), name) : std::string();
}

const char* x11::Resource(const char* program, const char* name) {
    Display* server = Server();
    // The string belongs to Xlib and must not be freed.
    return server ? XGetDefault(server, program, name) : nullptr;
}

std::string x11::Settings() {
    Display* server = Server();
    // Each screen has its own selection, such as "_XSETTINGS_S0". Its owner is the window that
    // carries the settings, and without an owner there are none.
    const std::string selection = server ? "_XSETTINGS_S" + std::to_string(DefaultScreen(server)) : "";
    const Window keeper =
        server ? XGetSelectionOwner(server, XInternAtom(server, selection.c_str(), False)) : 0;
    return keeper ? Property(server, keeper, "_XSETTINGS_SETTINGS") : std::string();
}

int x11::ScaleIn(std::string_view settings) {
    // Desktops that name this one have the scale in the resolution for text too.
    if (FindSetting(settings, "Gdk/UnscaledDPI"))
        return 1;
    return std::max(FindSetting(settings, "Gdk/WindowScalingFactor").value_or(1), 1);
}

void x11::AskToBeShown(unsigned long window) {
    constexpr std::chrono::milliseconds kLongest(300);
    Display* server = Server();
    if (!server)
        return;
    ChangeOfClass heard;
    qApp->installNativeEventFilter(&heard);
    // Appending nothing leaves the class as it is, but the server still reports a change with its
    // present time. The filter must be installed before this.
    XChangeProperty(server, window, XA_WM_CLASS, XA_STRING, 8, PropModeAppend, nullptr, 0);
    // Without the flush the request could wait in Xlib's buffer while the loop below waits for its
    // answer.
    XFlush(server);
    // Events are handled meanwhile, so other code of the program may run in here. After 300
    // milliseconds it goes on without a time.
    for (const auto end = std::chrono::steady_clock::now() + kLongest;
         !heard.time && std::chrono::steady_clock::now() < end;) {
        QCoreApplication::processEvents();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    constexpr uint32_t kOnAllWorkspaces = 0xFFFFFFFF;
    // A window without this property is treated as being on all workspaces, so no switch is asked
    // for.
    const uint32_t workspace = Number(server, window, "_NET_WM_DESKTOP").value_or(kOnAllWorkspaces);
    const long time = heard.time.value_or(CurrentTime);
    if (heard.time) // the desktop may give it the keyboard before Qt sets this
        XChangeProperty(server, window, XInternAtom(server, "_NET_WM_USER_TIME", False), XA_CARDINAL, 32,
                        PropModeReplace, reinterpret_cast<const unsigned char*>(&time), 1);
    if (workspace != kOnAllWorkspaces)
        Ask(server, DefaultRootWindow(server), "_NET_CURRENT_DESKTOP", workspace, time);
    constexpr long kFromTaskbar = 2; // a program may be refused, or only given a mark
    Ask(server, window, "_NET_ACTIVE_WINDOW", kFromTaskbar, time);
    XFlush(server);
}
