// Marks a function whose loops gain from wide vectors. It is built twice, with results equal to the bit, and
// the processor chooses. It must not allocate or throw: with GCC 12 an exception from it may end the process.
#pragma once

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__) &&     \
    !defined(__SANITIZE_THREAD__)
#define VECTOR_CODE __attribute__((target_clones("avx2", "default"), optimize("O3")))
#else
#define VECTOR_CODE
#endif

// For code in intrinsics, which has a plain twin: whether this processor runs it.
#if defined(__x86_64__)
inline bool HasAvx2() {
    __builtin_cpu_init();
    return __builtin_cpu_supports("avx2");
}

inline bool HasSsse3() {
    __builtin_cpu_init();
    return __builtin_cpu_supports("ssse3");
}
#endif
