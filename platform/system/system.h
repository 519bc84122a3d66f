// The machine and the system: version, memory, processors, and a line for whoever debugs.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

struct OSVERSIONINFOW {
    DWORD dwOSVersionInfoSize, dwMajorVersion, dwMinorVersion, dwBuildNumber, dwPlatformId;
    WCHAR szCSDVersion[128];
};

// The program takes version 6.1 as a system with all that it needs.
EXPORTED_C DWORD GetVersion();
EXPORTED_C BOOL GetVersionExW(OSVERSIONINFOW* version);

struct MEMORYSTATUS {
    DWORD dwLength, dwMemoryLoad; // bytes of the record; per cent in use
    size_t dwTotalPhys, dwAvailPhys, dwTotalPageFile, dwAvailPageFile, dwTotalVirtual, dwAvailVirtual;
};

EXPORTED_C void GlobalMemoryStatus(MEMORYSTATUS* status);

struct SYSTEM_INFO {
    DWORD dwPageSize, dwNumberOfProcessors, dwAllocationGranularity;
};

EXPORTED_C void GetSystemInfo(SYSTEM_INFO* info);

// a x b / c in 64 bits, rounded to the nearest, halves away from zero; -1 when c is 0 or it does not fit.
EXPORTED_C int MulDiv(int a, int b, int c);

// Goes to the listener, or nowhere. Answers the listener before.
using DebugListener = void (*)(const char* text);
EXPORTED_C DebugListener SetDebugListener(DebugListener listener);
EXPORTED_C void OutputDebugStringA(const char* text);
