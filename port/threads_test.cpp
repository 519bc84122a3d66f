// Threads, events and locks through their records.
#include "port/port.h"

#include <gtest/gtest.h>

namespace {

// Lets a test and a second thread wait for each other through an event, a semaphore and the
// thread's end. The test holds the thread back at each stage and checks that the wait times out
// before it lets the thread go on. A second test covers null records.
struct Meeting {
    ZelEvent* go = ZelCreateEvent(1, 0);
    HANDLE places = ZelCreateSemaphore(0, 2);
    DWORD id = 0;
};

DWORD Attend(void* parameter) {
    auto* meeting = static_cast<Meeting*>(parameter);
    meeting->id = GetCurrentZelThreadID();
    ZelWaitEvent(meeting->go, INFINITE);
    ZelReleaseSemaphore(meeting->places);
    // Doesn't return, so the function needs no return value; the 7 becomes the exit code checked
    // below.
    ZelExitThread(7);
}

TEST(Threads, WaitForEachOther) {
    Meeting meeting;
    ZelThread* thread = ZelCreateThread(Attend, &meeting, 0, 1);
    ASSERT_NE(thread, nullptr);
    EXPECT_EQ(ZelWaitThread(thread, 10), 258);
    EXPECT_EQ(ZelResumeThread(thread), 1);
    // The thread runs now but is held by the event, so no place is free yet.
    EXPECT_EQ(ZelWaitSemaphore(meeting.places, 10), 258);
    EXPECT_EQ(ZelSetEvent(meeting.go), 1);
    EXPECT_EQ(ZelWaitSemaphore(meeting.places, INFINITE), 0);
    EXPECT_EQ(ZelWaitThread(thread, INFINITE), 0);
    // Read only after the thread has ended, so the two threads can't clash over the field.
    EXPECT_EQ(meeting.id, GetZelThreadID(thread));
    DWORD code = 0;
    EXPECT_EQ(GetExitCodeThread(GetZelThreadHandle(thread), &code), 1);
    EXPECT_EQ(code, 7u);
    EXPECT_EQ(ZelCloseThreadRef(thread), 1);
    // The event is manual-reset and still signalled after the thread's wait, until this call.
    EXPECT_EQ(ZelResetEvent(meeting.go), 1);
    EXPECT_EQ(ZelWaitEvent(meeting.go, 0), 258);
    EXPECT_EQ(ZelCloseEvent(meeting.go), 1);
    EXPECT_EQ(ZelCloseSemaphore(meeting.places), 1);
}

TEST(Threads, AnswerForMissingRecords) {
    EXPECT_EQ(ZelCloseThreadRef(nullptr), 0);
    EXPECT_EQ(ZelWaitThread(nullptr, 0), -1);
    EXPECT_EQ(ZelWaitEvent(nullptr, 0), 128);
    EXPECT_EQ(ZelSetEvent(nullptr), 0);
    EXPECT_EQ(ZelCloseEvent(nullptr), 0);
}

} // namespace
