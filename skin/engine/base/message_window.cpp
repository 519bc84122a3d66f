/*
 * Registers a window class with the given name and procedure, and creates a window of it that
 * exists only for messages.
 */
#include "skin/engine/base/message_window.h"

HWND NewMessageWindow(const char16_t* className, WNDPROC procedure) {
    WNDCLASSEXW record = {};
    record.cbSize = sizeof(record);
    record.lpfnWndProc = procedure;
    record.lpszClassName = className;
    RegisterClassExW(&record); // fails harmlessly from the second time on
    // A class name that is already registered keeps its first procedure.
    return CreateWindowExW(0, className, u"", 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
}
