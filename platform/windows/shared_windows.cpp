// A shared window listens on a local datagram socket. Its file stays behind, but leads nowhere once the
// process has ended, or to the last window that was shared. The kernel tells who sent each request.
#include "platform/windows/shared_windows.h"

#include "platform/kernel/named_lock.h"
#include "platform/system/text.h"
#include "platform/windows/activation.h"
#include "platform/windows/focus.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/shared_windows_private.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/window_private.h"

#include <QSocketNotifier>
#include <QWidget>

#include <cstring>
#include <map>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

struct Request {
    uint64_t message;
    WPARAM wParam;
    LPARAM lParam;
};

constexpr UINT kComeForward = WM_ACTIVATE;

class Socket {
public:
    explicit Socket(const std::u16string& name) {
        const std::string path = PathSharedByUser(name);
        if (path.size() < sizeof address_.sun_path) // or nobody finds it
            path.copy(address_.sun_path, path.size());
    }
    Socket(const Socket&) = delete;
    Socket& operator=(const Socket&) = delete;
    ~Socket() { close(file_); }

    int File() const { return file_; }
    bool Connect() { return *address_.sun_path && connect(file_, Address(), sizeof address_) == 0; }
    bool Listen() {
        const int on = 1;
        unlink(address_.sun_path); // a process that was killed may still have it
        return *address_.sun_path && setsockopt(file_, SOL_SOCKET, SO_PASSCRED, &on, sizeof on) == 0 &&
               bind(file_, Address(), sizeof address_) == 0;
    }
    bool Send(const Request& request) { return send(file_, &request, sizeof request, 0) == sizeof request; }

    // False when nothing waits, or when it comes from another user.
    bool Receive(Request* request) {
        alignas(cmsghdr) char control[CMSG_SPACE(sizeof(ucred))];
        iovec data = {request, sizeof *request};
        msghdr packet = {nullptr, 0, &data, 1, control, sizeof control, 0};
        if (recvmsg(file_, &packet, 0) != sizeof *request)
            return false;
        const cmsghdr* header = CMSG_FIRSTHDR(&packet);
        if (!header || header->cmsg_type != SCM_CREDENTIALS)
            return false;
        ucred sender;
        std::memcpy(&sender, CMSG_DATA(header), sizeof sender);
        return sender.uid == getuid();
    }

private:
    const sockaddr* Address() const { return reinterpret_cast<const sockaddr*>(&address_); }

    int file_ = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    sockaddr_un address_ = {AF_UNIX, {}};
};

std::u16string NameOf(const std::u16string& className, const std::u16string& title) {
    return className + u" " + title;
}

// The address of each is the handle that FindWindowW gives out.
Mutex foundLock;
std::map<std::u16string, Socket> found GUARDED_BY(foundLock);

bool SendTo(HWND handle, const Request& request) {
    const Guard guard(foundLock);
    for (auto& [name, socket] : found)
        if (reinterpret_cast<HWND>(&socket) == handle)
            return socket.Send(request);
    return false;
}

} // namespace

void ComeForward(HWND handle) {
    if (const auto window = FindWindowRecord(handle))
        WelcomeUser(*window);
    if (IsIconic(handle))
        ShowWindow(handle, SW_RESTORE);
    BringWindowToTop(handle);
    SetForegroundWindow(IsWindowEnabled(handle) ? handle : GetLastActivePopup(handle));
}

namespace {

void Serve(Socket& socket, HWND handle) {
    Request request;
    if (!socket.Receive(&request))
        return;
    if (request.message == kComeForward)
        QueueInput([handle] { ComeForward(handle); });
    else if (request.message >= WM_USER) // behind a request to come forward that came before
        QueueInput([=] { PostMessageW(handle, request.message, request.wParam, request.lParam); });
}

} // namespace

BOOL ShareWindow(HWND handle) {
    const auto window = FindWindowRecord(handle);
    if (!window || !window->widget)
        return FALSE;
    const auto socket = std::make_shared<Socket>(NameOf(window->windowClass->name, window->text));
    if (!socket->Listen())
        return FALSE;
    // The widget owns the notifier, and that the socket.
    auto* notifier = new QSocketNotifier(socket->File(), QSocketNotifier::Read, window->widget);
    QObject::connect(notifier, &QSocketNotifier::activated, notifier, [=] { Serve(*socket, handle); });
    return TRUE;
}

HWND FindWindowW(const WCHAR* className, const WCHAR* title) {
    if (!className || !title)
        return nullptr;
    const Guard guard(foundLock);
    const std::u16string name = NameOf(className, title);
    Socket& socket = found.try_emplace(name, name).first->second;
    return socket.Connect() ? reinterpret_cast<HWND>(&socket) : nullptr;
}

bool PostToSharedWindow(const MSG& message) {
    return message.message >= WM_USER &&
           SendTo(message.hwnd, {message.message, message.wParam, message.lParam});
}

bool BringSharedWindowForward(HWND window) {
    return SendTo(window, {kComeForward, 0, 0});
}
