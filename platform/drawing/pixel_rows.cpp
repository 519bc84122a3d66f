// Reading and writing rows of pixels. Known depths are 1, 4, 8, 16, 24 and 32 bits; surfaces use 1, 8, 24
// and 32.
#include "platform/drawing/pixel_rows.h"

#include "platform/vector_code.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cstring>
#ifdef __SSE2__
#include <tmmintrin.h>
#endif

size_t ColourTableEntries(const BITMAPINFOHEADER& head) {
    if (head.biBitCount < 1 || head.biBitCount > 8) {
        return 0;
    }
    const size_t most = size_t{1} << head.biBitCount;
    // A count of 0 means a full table: 16 entries at 4 bits. Larger counts are cut, so 300 at 8
    // bits gives 256.
    return head.biClrUsed == 0 ? most : std::min<size_t>(head.biClrUsed, most);
}

size_t HeadBytes(const BITMAPINFOHEADER& head) {
    // Only the plain header has its three 4-byte masks behind it. Longer headers already count
    // them in biSize, and adding 12 would misplace the colour table.
    const bool masksFollow = head.biSize == sizeof(BITMAPINFOHEADER) && head.biCompression == BI_BITFIELDS;
    return head.biSize + (masksFollow ? 12 : 0);
}

PixelRows::PixelRows(DrawingSurface& surface) {
    QImage& image = surface.image;
    if (image.isNull()) {
        return;
    }
    width_ = image.width();
    height_ = image.height();
    bits_ = image.depth();
    stride_ = image.bytesPerLine();
    // bits() detaches an image that shares its data, so later writes do not reach other copies.
    top_ = image.bits();
    if (surface.bottomUp) {
        // Row 0 is the top of the picture, also when it is stored last. With 3 rows of 8 bytes,
        // top_ starts at byte 16 and the stride is -8.
        top_ += stride_ * (height_ - 1);
        stride_ = -stride_;
    }
    if (bits_ <= 8) {
        SetColours(image.colorTable());
    }
}

PixelRows::PixelRows(const BITMAPINFO& info, const void* bits, int rowsThere) {
    const BITMAPINFOHEADER& head = info.bmiHeader;
    const int depth = head.biBitCount;
    const bool known = depth == 1 || depth == 4 || depth == 8 || depth == 16 || depth == 24 || depth == 32;
    const bool masked = head.biCompression == BI_BITFIELDS && (depth == 16 || depth == 32);
    // INT_MIN is refused because std::abs cannot represent its positive value. A refused bitmap
    // returns before any size is set.
    if (!bits || !known || head.biWidth <= 0 || head.biHeight == 0 || head.biHeight == INT_MIN ||
        (head.biCompression != BI_RGB && !masked)) {
        return;
    }
    width_ = head.biWidth;
    // The caller may hold fewer rows than the header tells, and no more than those may be reached.
    height_ = std::clamp(rowsThere, 0, std::abs(head.biHeight));
    bits_ = depth;
    stride_ = static_cast<ptrdiff_t>(RowStride<size_t>(width_, depth));
    // The caller's memory is used in place, so it must outlive this object, and Write would change
    // it despite the const.
    top_ = static_cast<uint8_t*>(const_cast<void*>(bits));
    if (head.biHeight > 0 && height_ > 0) {
        // A positive height means the lowest row comes first in memory. With a height of 10 and 4
        // rows there, the fourth stored row becomes row 0.
        top_ += stride_ * (height_ - 1);
        stride_ = -stride_;
    }
    if (masked) {
        // The masks lie at the same offset in both cases, right behind the plain header or as the
        // next fields of a longer one.
        std::memcpy(masks_, reinterpret_cast<const uint8_t*>(&info) + sizeof(BITMAPINFOHEADER),
                    sizeof masks_);
    } else if (depth == 16) {
        // 16 bits without masks means five bits for each colour.
        masks_[0] = 0x7C00, masks_[1] = 0x03E0, masks_[2] = 0x001F;
    }
    // These masks describe the layout that Read delivers anyway. Clearing them spares it the work
    // on each channel.
    if (depth == 32 && masks_[0] == 0xFF0000 && masks_[1] == 0xFF00 && masks_[2] == 0xFF) {
        masks_[0] = masks_[1] = masks_[2] = 0;
    }
    const size_t entries = ColourTableEntries(head);
    const uint8_t* colours = reinterpret_cast<const uint8_t*>(&info) + HeadBytes(head);
    QList<QRgb> table;
    for (size_t i = 0; i < entries; ++i) {
        // The table stores blue, green, red and an unused byte.
        table.append(qRgb(colours[i * 4 + 2], colours[i * 4 + 1], colours[i * 4]));
    }
    SetColours(table);
}

void PixelRows::SetColours(const QList<QRgb>& colours) {
    // Indexes beyond the given colours read as opaque black. All entries get full alpha, since
    // Write compares them with opaque colours.
    table_.fill(0xFF000000);
    colours_ = static_cast<int>(std::min<qsizetype>(colours.size(), 256));
    std::transform(colours.begin(), colours.begin() + colours_, table_.begin(),
                   [](QRgb colour) { return colour | 0xFF000000; });
}

bool PixelRows::SameColours(const PixelRows& other) const {
    // Compares only the entries that were given, not the black filling behind them.
    return colours_ == other.colours_ &&
           std::equal(table_.begin(), table_.begin() + colours_, other.table_.begin());
}

static uint32_t Channel(uint32_t pixel, uint32_t mask) {
    // Has to come first: an empty mask would lead to a shift by 32 bits, which is undefined, and
    // to a division by 0.
    if (mask == 0) {
        return 0;
    }
    const int low = std::countr_zero(mask);
    const uint64_t most = mask >> low;
    // Stretches the channel to 0 to 255. For mask 0x7C00 `most` is 31, so 16 becomes 131 and 31
    // becomes 255. The product needs 64 bits when a mask is wide.
    return static_cast<uint32_t>(((pixel & mask) >> low) * uint64_t{255} / most);
}

// Whole windows come this way, 24 bits a pixel. Answers how many pixels are done.
#ifdef __SSE2__
__attribute__((target("ssse3"))) static int ReadSixteens(const uint8_t* from, int count, uint32_t* pixels) {
    // An index of -1 yields a zero byte, which leaves the place of the alpha free for `opaque`.
    const __m128i spread = _mm_setr_epi8(0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11, -1);
    const __m128i opaque = _mm_set1_epi32(static_cast<int>(0xFF000000));
    int i = 0;
    // 16 pixels are exactly 48 bytes, so the three loads never read past the pixels asked for.
    for (; i + 16 <= count; i += 16, from += 48) {
        const auto* words = reinterpret_cast<const __m128i*>(from);
        const __m128i a = _mm_loadu_si128(words);
        const __m128i b = _mm_loadu_si128(words + 1);
        const __m128i c = _mm_loadu_si128(words + 2);
        // Four pixels take 12 bytes, so the parts begin at bytes 0, 12, 24 and 36 of the 48.
        const __m128i fours[] = {a, _mm_alignr_epi8(b, a, 12), _mm_alignr_epi8(c, b, 8),
                                 _mm_srli_si128(c, 4)};
        for (int four = 0; four < 4; ++four) {
            _mm_storeu_si128(reinterpret_cast<__m128i*>(pixels + i + 4 * four),
                             _mm_or_si128(_mm_shuffle_epi8(fours[four], spread), opaque));
        }
    }
    return i;
}
#else
static int ReadSixteens(const uint8_t*, int, uint32_t*) {
    return 0;
}
#endif

static bool HasShuffles() {
#ifdef __SSE2__
    // Asked while running, because ReadSixteens is compiled for SSSE3 even when the rest of the
    // program is not. The answer is kept.
    static const bool has = HasSsse3();
    return has;
#else
    return false;
#endif
}

void PixelRows::Read(int x, int y, int count, uint32_t* pixels) const {
    const uint8_t* row = Row(y);
    // Pixels of 16 and 32 bits go on to the masks at the end; the other depths return finished.
    switch (bits_) {
    case 32:
        std::memcpy(pixels, row + ptrdiff_t{4} * x, size_t{4} * count);
        for (int i = 0; i < count; ++i) {
            pixels[i] |= 0xFF000000;
        }
        break;
    case 24: {
        const uint8_t* from = row + ptrdiff_t{3} * x;
        // 23 pixels are read as 16, then 4, then 3 single ones. Without SSSE3 the first step does
        // nothing.
        int i = HasShuffles() ? ReadSixteens(from, count, pixels) : 0;
        from += ptrdiff_t{3} * i;
        // Four pixels are three words.
        for (; i + 4 <= count; i += 4, from += 12) {
            uint32_t words[3];
            std::memcpy(words, from, 12);
            // The word's top byte is the next pixel's blue; the alpha covers it here, and the next
            // line fetches it again.
            pixels[i] = words[0] | 0xFF000000;
            pixels[i + 1] = words[0] >> 24 | words[1] << 8 | 0xFF000000;
            pixels[i + 2] = words[1] >> 16 | words[2] << 16 | 0xFF000000;
            pixels[i + 3] = words[2] >> 8 | 0xFF000000;
        }
        for (; i < count; ++i, from += 3) {
            pixels[i] = 0xFF000000 | from[2] << 16 | from[1] << 8 | from[0];
        }
        return;
    }
    case 16:
        for (int i = 0; i < count; ++i) {
            uint16_t value;
            std::memcpy(&value, row + ptrdiff_t{2} * (x + i), 2);
            pixels[i] = value;
        }
        break;
    case 8:
        for (int i = 0; i < count; ++i) {
            pixels[i] = table_[row[x + i]];
        }
        return;
    case 4:
        for (int i = 0; i < count; ++i) {
            // The left pixel is in the upper half of the byte: for x + i = 3 this takes the lower
            // half of byte 1.
            pixels[i] = table_[row[(x + i) / 2] >> ((x + i) % 2 ? 0 : 4) & 15];
        }
        return;
    case 1:
        for (int i = 0; i < count; ++i) {
            pixels[i] = table_[row[(x + i) / 8] >> (7 - (x + i) % 8) & 1];
        }
        return;
    default:
        return;
    }
    if (masks_[0] | masks_[1] | masks_[2]) {
        for (int i = 0; i < count; ++i) {
            pixels[i] = 0xFF000000 | Channel(pixels[i], masks_[0]) << 16 |
                        Channel(pixels[i], masks_[1]) << 8 | Channel(pixels[i], masks_[2]);
        }
    }
}

uint8_t PixelRows::NearestEntry(uint32_t colour) {
    if (found_.empty()) {
        found_.resize(1024);
    }
    // The top 10 bits of the product choose one of 1024 slots. Colours that share a slot replace
    // each other, which costs a new search but never gives a wrong entry, as the colour is
    // compared.
    Found& known = found_[(colour * 0x9E3779B1u) >> 22];
    if (known.entry >= 0 && known.colour == colour) {
        return static_cast<uint8_t>(known.entry);
    }
    int best = 0;
    int least = INT_MAX;
    // Stops at an exact match. Of equally near entries the first wins, and an empty table gives 0.
    for (int i = 0; i < colours_ && least > 0; ++i) {
        const int red = qRed(table_[i]) - qRed(colour);
        const int green = qGreen(table_[i]) - qGreen(colour);
        const int blue = qBlue(table_[i]) - qBlue(colour);
        const int distance = red * red + green * green + blue * blue;
        if (distance < least) {
            least = distance;
            best = i;
        }
    }
    known = {colour, best};
    return static_cast<uint8_t>(best);
}

void PixelRows::Write(int x, int y, int count, const uint32_t* pixels) {
    uint8_t* row = Row(y);
    // Depths without a case, 4 and 16 bits among them, are left unwritten.
    switch (bits_) {
    case 32:
        std::memcpy(row + ptrdiff_t{4} * x, pixels, size_t{4} * count);
        break;
    case 24: {
        uint8_t* to = row + ptrdiff_t{3} * x;
        for (int i = 0; i < count; ++i, to += 3) {
            to[0] = static_cast<uint8_t>(pixels[i]);
            to[1] = static_cast<uint8_t>(pixels[i] >> 8);
            to[2] = static_cast<uint8_t>(pixels[i] >> 16);
        }
        break;
    }
    case 8:
        for (int i = 0; i < count; ++i) {
            // An index that already shows the colour stays. When two entries have the same colour,
            // a search would replace the second with the first, even where nothing was painted.
            if (table_[row[x + i]] != (pixels[i] | 0xFF000000)) {
                row[x + i] = NearestEntry(pixels[i] | 0xFF000000);
            }
        }
        break;
    case 1:
        for (int i = 0; i < count; ++i) {
            const int shift = 7 - (x + i) % 8;
            uint8_t& byte = row[(x + i) / 8];
            if (table_[byte >> shift & 1] != (pixels[i] | 0xFF000000)) {
                // Clears the one bit and puts the entry there, leaving the seven neighbours alone.
                // For x + i = 10 that is bit 5 of byte 1.
                byte = static_cast<uint8_t>((byte & ~(1 << shift)) | NearestEntry(pixels[i] | 0xFF000000)
                                                                         << shift);
            }
        }
        break;
    default:
        break;
    }
}
