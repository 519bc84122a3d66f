// Private to raw/. Which vector instructions the processor offers; stages choose their bodies by it.
#pragma once

namespace raw {

// Each level includes those below it.
enum SimdLevel : int { kSimdNone, kSimdMmx, kSimdConditionalMove, kSimdSse, kSimdSse2, kSimdSse3 };

inline SimdLevel GetSimdLevel() {
#if defined(__x86_64__)
    // SSE2 is part of the architecture, and the system always preserves its registers.
    return __builtin_cpu_supports("sse3") ? kSimdSse3 : kSimdSse2;
#else
    return kSimdNone;
#endif
}

} // namespace raw
