#include "codec/io/pixel_order.h"

#include "platform/vector_code.h"

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace {

template <class Sample>
void CopyPlain(const Sample* from, Sample* to, int count) {
    for (int i = 0; i < count; i++, from += 3, to += 3) {
        const Sample first = from[0];
        to[1] = from[1];
        to[0] = from[2];
        to[2] = first;
    }
}

#ifdef __x86_64__
// Sixteen bytes at a time: whole pixels and a piece of the next one, which stays as it is and is written
// again with its pixel. So source and target may be the same row.
template <int kBytes>
__attribute__((target("ssse3"))) int CopyVectors(const uint8_t* from, uint8_t* to, int count) {
    const __m128i order = kBytes == 1 ? _mm_setr_epi8(2, 1, 0, 5, 4, 3, 8, 7, 6, 11, 10, 9, 14, 13, 12, 15)
                                      : _mm_setr_epi8(4, 5, 2, 3, 0, 1, 10, 11, 8, 9, 6, 7, 12, 13, 14, 15);
    constexpr int kPixels = kBytes == 1 ? 5 : 2, kStep = kPixels * 3 * kBytes;
    const auto load = [](const uint8_t* at) __attribute__((target("ssse3"))) {
        return _mm_loadu_si128(reinterpret_cast<const __m128i*>(at));
    };
    if (count * 3 * kBytes < 16)
        return 0;
    int done = 0;
    __m128i pixels = load(from);
    for (;;) {
        done += kPixels;
        from += kStep;
        // The next bytes are taken before these are stored: waiting for the byte that both have would cost
        // more than all the rest.
        const bool more = (count - done) * 3 * kBytes >= 16;
        const __m128i next = more ? load(from) : pixels;
        _mm_storeu_si128(reinterpret_cast<__m128i*>(to), _mm_shuffle_epi8(pixels, order));
        if (!more)
            break;
        pixels = next;
        to += kStep;
    }
    return done;
}

template <class Sample>
int CopyFast(const Sample* from, Sample* to, int count) {
    static const bool canShuffle = HasSsse3();
    if (!canShuffle)
        return 0;
    return CopyVectors<sizeof(Sample)>(reinterpret_cast<const uint8_t*>(from), reinterpret_cast<uint8_t*>(to),
                                       count);
}
#else
template <class Sample>
int CopyFast(const Sample*, Sample*, int) {
    return 0;
}
#endif

template <class Sample>
void Copy(const Sample* from, Sample* to, int count) {
    const int done = CopyFast(from, to, count);
    CopyPlain(from + done * 3, to + done * 3, count - done);
}

} // namespace

void SwapRedAndBlue(uint8_t* pixels, int count) {
    Copy(pixels, pixels, count);
}
void SwapRedAndBlue(uint16_t* pixels, int count) {
    Copy(pixels, pixels, count);
}
void CopySwapped(const uint8_t* from, uint8_t* to, int count) {
    Copy(from, to, count);
}
void CopySwapped(const uint16_t* from, uint16_t* to, int count) {
    Copy(from, to, count);
}
