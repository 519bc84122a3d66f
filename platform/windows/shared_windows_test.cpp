/*
 * Plays both sides of window sharing in one process: it shares two windows under the same name,
 * finds the later one through its socket and posts to it. The handle found belongs to the socket,
 * not to a window here, so what is posted takes the way it would take between processes.
 */
#include "platform/windows/shared_windows.h"

#include "platform/kernel/named_lock.h"
#include "platform/kernel/test_folder.h"
#include "platform/system/text.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <unistd.h>

TEST(SharedWindows, AreFoundWhileTheyLiveAndHearWhatIsPosted) {
    const TestFolder folder;
    const auto runtime = folder.Path() / std::string(100, 'x'); // too long for a socket
    std::filesystem::create_directory(runtime);
    // ShareWindow succeeds only with a path that fits into a socket address, so PathSharedByUser
    // has to come up with one in spite of this folder.
    setenv("XDG_RUNTIME_DIR", runtime.c_str(), 1);
    WNDCLASSW record = {};
    record.lpfnWndProc = DefWindowProcW;
    record.lpszClassName = u"Shared";
    RegisterClassW(&record);
    // The process number keeps test runs at the same time from finding each other's windows.
    const std::u16string title = ToUtf16(std::to_string(getpid()));
    const auto create = [&] {
        return CreateWindowExW(0, u"Shared", title.c_str(), WS_POPUP, 0, 0, 10, 10, nullptr, nullptr, nullptr,
                               nullptr);
    };
    const HWND left = create(), window = create();
    EXPECT_FALSE(FindWindowW(u"Shared", title.c_str()));
    ASSERT_TRUE(ShareWindow(left)); // as by a process that was killed and hangs
    // Replaces the socket file of the first window, which still listens but can no longer be
    // reached by name.
    ASSERT_TRUE(ShareWindow(window));
    EXPECT_FALSE(FindWindowW(u"Shared", u"another title"));
    const HWND found = FindWindowW(u"Shared", title.c_str());
    // Messages below WM_USER are refused, as their parameters may be pointers.
    EXPECT_FALSE(PostMessageW(found, WM_SETTEXT, 0, 1));

    // Nothing else happens that would wake the loop.
    for (WPARAM round = 0; round < 3; round++) {
        ASSERT_TRUE(PostMessageW(found, WM_USER, round, 0));
        MSG message;
        // Blocks until the message is there, so a socket that failed to wake the loop would hang
        // the test here.
        GetMessageW(&message, nullptr, WM_USER, WM_USER);
        EXPECT_EQ(message.hwnd, window);
        EXPECT_EQ(message.wParam, round);
    }
    DestroyWindow(window);
    // The file is still there, but nobody listens behind it.
    EXPECT_FALSE(FindWindowW(u"Shared", title.c_str()));
    DestroyWindow(left);
    unlink(PathSharedByUser(u"Shared " + title).c_str());
    unsetenv("XDG_RUNTIME_DIR");
}
