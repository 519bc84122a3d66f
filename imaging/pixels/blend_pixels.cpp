// Mixing pixels of three bytes, which is most of what composing does. 32 pixels at a time where the machine
// can; the bytes are the same.
#include "imaging/pixels/blend_rows.h"
#include "platform/vector_code.h"

#include <algorithm>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace {

using RowFunction = void (*)(uint8_t*, const uint8_t*, const uint8_t*, int);

// Widens one coverage byte a pixel to one a channel, so that the row function can treat the bytes
// alike. The widened bytes live on the stack, hence the portions: 300 pixels go as 128, 128 and
// 44. With 0 pixels nothing is called.
void EachByte(RowFunction row, uint8_t* target, const uint8_t* source, const uint8_t* coverage, int pixels) {
    constexpr int kAtOnce = 128;
    uint8_t spread[3 * kAtOnce];
    for (int done = 0; done < pixels; done += kAtOnce) {
        const int count = std::min(kAtOnce, pixels - done);
        SpreadCoverage(spread, coverage + done, count, 3);
        row(target + 3 * done, source + 3 * done, spread, 3 * count);
    }
}

#ifdef __x86_64__
// The instruction set is named function by function, so the rest of the file still runs on
// machines without it.
#define WIDE __attribute__((target("avx2"), always_inline)) inline

WIDE __m256i Load(const uint8_t* bytes) {
    return _mm256_loadu_si256(reinterpret_cast<const __m256i*>(bytes));
}

// For 16 products of bytes: (product + 127) / 255.
WIDE __m256i Rounded(__m256i products) {
    // The high half of (product + 128) * 257 is the quotient: 127 gives 65535 and so 0, 128 gives
    // 65792 and so 1. The largest sum, 65025 + 128, still fits 16 bits.
    return _mm256_mulhi_epu16(_mm256_add_epi16(products, _mm256_set1_epi16(128)), _mm256_set1_epi16(257));
}

// Weighs the two sides by 255 - coverage and coverage and rounds them apart, as MixRow does.
// Target 100, source 200 and coverage 128 give 50 + 100 = 150.
struct Mix {
    static WIDE __m256i Half(__m256i target, __m256i source, __m256i coverage) {
        const __m256i rest = _mm256_sub_epi16(_mm256_set1_epi16(255), coverage);
        return _mm256_add_epi16(Rounded(_mm256_mullo_epi16(target, rest)),
                                Rounded(_mm256_mullo_epi16(source, coverage)));
    }
};

struct Blend {
    static WIDE __m256i Half(__m256i target, __m256i source, __m256i share) {
        // Comparing yields -1 where the share is 255, so subtracting makes it 256, the whole.
        const __m256i part = _mm256_sub_epi16(share, _mm256_cmpeq_epi16(share, _mm256_set1_epi16(255)));
        // The product may wrap, but adding target * 256 modulo 65536 brings it back into 0 to
        // 65280. Target 200, source 100 and share 128 give 51200 - 12800 = 38400, and 150 after
        // the shift. That shift must be unsigned, as sums can exceed 32767.
        const __m256i change = _mm256_mullo_epi16(_mm256_sub_epi16(source, target), part);
        return _mm256_srli_epi16(_mm256_add_epi16(_mm256_slli_epi16(target, 8), change), 8);
    }
};

template <class Kind>
WIDE void Step(uint8_t* target, const uint8_t* source, __m256i coverage) {
    const __m256i zero = _mm256_setzero_si256(), to = Load(target), from = Load(source);
    // Unpacking and packing both work within 128-bit halves, so the bytes come out in the order
    // they went in.
    const __m256i low = Kind::Half(_mm256_unpacklo_epi8(to, zero), _mm256_unpacklo_epi8(from, zero),
                                   _mm256_unpacklo_epi8(coverage, zero));
    const __m256i high = Kind::Half(_mm256_unpackhi_epi8(to, zero), _mm256_unpackhi_epi8(from, zero),
                                    _mm256_unpackhi_epi8(coverage, zero));
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(target), _mm256_packus_epi16(low, high));
}

// Gives back how many pixels are done.
template <class Kind>
__attribute__((target("avx2"))) int Wide(uint8_t* target, const uint8_t* source, const uint8_t* coverage,
                                         int pixels) {
    // Which of 16 pixels each byte belongs to, for the first, second and third 32 of 96 bytes.
    const __m256i first = _mm256_setr_epi8(0, 0, 0, 1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4, 5, //
                                           5, 5, 6, 6, 6, 7, 7, 7, 8, 8, 8, 9, 9, 9, 10, 10);
    // Pixel 10 straddles the border: two of its bytes end the first 32 and one begins the second.
    const __m256i second = _mm256_setr_epi8(10, 11, 11, 11, 12, 12, 12, 13, 13, 13, 14, 14, 14, 15, 15, 15, //
                                            0, 0, 0, 1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4, 5);
    const __m256i third = _mm256_setr_epi8(5, 5, 6, 6, 6, 7, 7, 7, 8, 8, 8, 9, 9, 9, 10, 10, //
                                           10, 11, 11, 11, 12, 12, 12, 13, 13, 13, 14, 14, 14, 15, 15, 15);
    const __m256i all = _mm256_set1_epi8(-1);
    int done = 0;
    // Coverage is indexed by done while the other two pointers advance. Fewer than 32 pixels at
    // the end are left to the caller.
    for (; done + 32 <= pixels; done += 32, target += 96, source += 96) {
        const __m256i both = Load(coverage + done);
        if (_mm256_testz_si256(both, both))
            continue; // masks have large parts that hide everything, and others that hide nothing
        if (_mm256_testc_si256(both, all)) {
            std::copy_n(source, 96, target);
            continue;
        }
        // The shuffle picks only from its own 128-bit half, so the 16 pixels needed are first put
        // in both halves. The middle 32 bytes need pixels from each half as they lie, and use the
        // load unchanged.
        const __m256i low = _mm256_permute2x128_si256(both, both, 0x00);
        const __m256i high = _mm256_permute2x128_si256(both, both, 0x11);
        Step<Kind>(target, source, _mm256_shuffle_epi8(low, first));
        Step<Kind>(target + 32, source + 32, _mm256_shuffle_epi8(both, second));
        Step<Kind>(target + 64, source + 64, _mm256_shuffle_epi8(high, third));
    }
    return done;
}

const bool hasWide = HasAvx2();
#else
constexpr bool hasWide = false;
template <class Kind>
int Wide(uint8_t*, const uint8_t*, const uint8_t*, int) {
    return 0;
}
// Only names for Wide here, so the calls below compile; the types need no body.
struct Mix;
struct Blend;
#endif

} // namespace

// Wide takes the whole groups of 32 and EachByte the rest: of 100 pixels, 96 and 4. Source and
// target have 3 bytes a pixel, coverage one, hence the different offsets.
void MixPixels(uint8_t* target, const uint8_t* source, const uint8_t* coverage, int pixels) {
    const int done = hasWide ? Wide<Mix>(target, source, coverage, pixels) : 0;
    EachByte(MixRow, target + 3 * done, source + 3 * done, coverage + done, pixels - done);
}

void BlendPixels(uint8_t* target, const uint8_t* source, const uint8_t* share, int pixels) {
    const int done = hasWide ? Wide<Blend>(target, source, share, pixels) : 0;
    EachByte(BlendRow, target + 3 * done, source + 3 * done, share + done, pixels - done);
}
