/*
 * Describes the machine from fixed version numbers, sysinfo and the processor count, and hands
 * debug text to one listener for the whole process. That listener is the only shared state; it is
 * atomic, so it can be changed while other threads send text.
 */
#include "platform/system/system.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <sys/sysinfo.h>
#include <thread>
#include <unistd.h>

namespace {
constexpr DWORD kMajor = 6, kMinor = 1;
std::atomic<DebugListener> debugListener = nullptr;
} // namespace

DWORD GetVersion() {
    // The major number lies in the low byte, the minor one above it: 0x0106.
    return kMinor << 8 | kMajor;
}

BOOL GetVersionExW(OSVERSIONINFOW* version) {
    if (!version || version->dwOSVersionInfoSize < sizeof *version)
        return FALSE;
    *version = {version->dwOSVersionInfoSize, kMajor, kMinor, 0, 2, {}};
    return TRUE;
}

void GlobalMemoryStatus(MEMORYSTATUS* status) {
    // Zeroed, so that a failed call reports no memory and a load of 0.
    struct sysinfo info = {};
    sysinfo(&info);
    const size_t unit = info.mem_unit;
    const size_t total = info.totalram * unit;
    const size_t available = (info.freeram + info.bufferram) * unit;
    constexpr size_t kAddresses = size_t{1} << 47;
    *status = {sizeof *status,
               total ? static_cast<DWORD>((total - available) * 100.0 / total) : 0,
               total,
               available,
               total + info.totalswap * unit,
               available + info.freeswap * unit,
               kAddresses,
               kAddresses};
}

void GetSystemInfo(SYSTEM_INFO* info) {
    *info = {static_cast<DWORD>(getpagesize()), std::max(1u, std::thread::hardware_concurrency()), 0x10000};
}

int MulDiv(int a, int b, int c) {
    if (c == 0)
        return -1;
    // Two ints multiply to at most 2^62, which fits.
    const int64_t product = int64_t{a} * b;
    const int64_t divisor = std::abs(int64_t{c});
    // Rounds the size without its sign: -7 x 1 / 2 gives (7 + 1) / 2 = 4, then -4.
    const int64_t size = (std::abs(product) + divisor / 2) / divisor;
    const int64_t result = (product < 0) == (c < 0) ? size : -size;
    return result == static_cast<int>(result) ? static_cast<int>(result) : -1;
}

DebugListener SetDebugListener(DebugListener listener) {
    return debugListener.exchange(listener);
}

void OutputDebugStringA(const char* text) {
    // Read once, so a listener removed meanwhile can't turn the call into one through null.
    if (const DebugListener listener = debugListener)
        listener(text);
}
