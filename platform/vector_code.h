// Marks a function whose loops gain from the machine's wide vectors. It is built twice, and the processor
// that runs it chooses; the results are the same to the bit.
#pragma once

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__) &&     \
    !defined(__SANITIZE_THREAD__)
#define VECTOR_CODE __attribute__((target_clones("avx2", "default"), optimize("O3")))
#else
#define VECTOR_CODE
#endif
