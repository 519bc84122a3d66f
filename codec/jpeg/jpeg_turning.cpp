/*
 * Turns a JPEG picture either by rearranging its DCT coefficients or, by way of decoded pixels,
 * for encoding anew. Both ways first have Describe copy the source's parameters to the target and
 * adapt size, sampling and tables; the caller then starts the target and writes the blocks or
 * rows. Each function applies the exchange first and the mirrors after it, in the turned picture's
 * own directions, so sizes, blocks, pixels and thumbnail agree. SizeAfter tells how much of the
 * picture the mirrors leave when only whole blocks can move.
 */
#include "codec/jpeg/jpeg_turning.h"

#include "platform/numbers.h"

#include <algorithm>
#include <utility>

namespace {

// A single component is stored block by block, whatever its sampling factors say.
struct BlockSize {
    // In pixels: three components with a largest sampling of 2 by 1 have blocks of 16 by 8.
    uint32_t width, height;
};
BlockSize SourceBlock(const jpeg_decompress_struct& source) {
    if (source.num_components == 1)
        return {DCTSIZE, DCTSIZE};
    return {static_cast<uint32_t>(source.max_h_samp_factor) * DCTSIZE,
            static_cast<uint32_t>(source.max_v_samp_factor) * DCTSIZE};
}

// One component of the turned picture, in blocks, with the address of each row.
struct Plane {
    // These are the turned sizes. With an exchange, `from` therefore has as many rows as the
    // turned plane has columns.
    uint32_t width, height;
    std::vector<JBLOCKROW> from, to;
};

void TurnBlock(const JCOEF* from, JCOEF* to, const Turn& turn) {
    for (int v = 0; v < DCTSIZE; v++) {
        for (int u = 0; u < DCTSIZE; u++) {
            const JCOEF value = turn.exchange ? from[u * DCTSIZE + v] : from[v * DCTSIZE + u];
            // Mirroring a block changes the sign of its odd frequencies in that direction. With
            // both mirrors, the coefficient at u = 1, v = 1 changes its sign twice and so keeps
            // it, while the one at u = 1, v = 0 is negated.
            const bool negative = (turn.mirrorX && (u & 1)) != (turn.mirrorY && (v & 1));
            to[v * DCTSIZE + u] = negative ? static_cast<JCOEF>(-value) : value;
        }
    }
}

void TurnPlane(const Plane& plane, const Turn& turn) {
    for (uint32_t y = 0; y < plane.height; y++) {
        // Goes backwards from each target block to its source. With an exchange and mirrorX in a
        // plane 3 blocks wide, the target's first block comes from row 2, column 0 of the source:
        // its lower left corner moves to the upper left.
        const uint32_t fromY = turn.mirrorY ? plane.height - 1 - y : y;
        for (uint32_t x = 0; x < plane.width; x++) {
            const uint32_t fromX = turn.mirrorX ? plane.width - 1 - x : x;
            const JCOEF* from = turn.exchange ? plane.from[fromX][fromY] : plane.from[fromY][fromX];
            TurnBlock(from, plane.to[y][x], turn);
        }
    }
}

// Each coefficient must keep its divisor when rows and columns change places. Only the part below
// the diagonal is visited, or each pair would be swapped back; table slots may be null.
void ExchangeTables(jpeg_compress_struct& target) {
    for (JQUANT_TBL* table : target.quant_tbl_ptrs) {
        for (int v = 0; table && v < DCTSIZE; v++) {
            for (int u = 0; u < v; u++)
                std::swap(table->quantval[v * DCTSIZE + u], table->quantval[u * DCTSIZE + v]);
        }
    }
}

// All that the turned picture's header says.
bool Describe(jpeg_decompress_struct& source, const TurnedSize& size, bool isExchanged, JpegEncoder& target) {
    jpeg_compress_struct& to = target.info;
    return target.Try([&] {
        // This call sets the target's defaults as well, so it has to come before all the changes
        // below.
        jpeg_copy_critical_parameters(&source, &to);
        to.image_width = size.width;
        to.image_height = size.height;
        if (to.num_components == 1)
            to.comp_info[0].h_samp_factor = to.comp_info[0].v_samp_factor = 1;
        if (isExchanged) {
            ExchangeTables(to);
            // Chroma halved across, 2 by 1, is halved downwards after the exchange, 1 by 2.
            for (int i = 0; i < to.num_components; i++)
                std::swap(to.comp_info[i].h_samp_factor, to.comp_info[i].v_samp_factor);
        }
    });
}

// The addresses hold because libjpeg keeps all blocks in memory here.
void FindRows(j_common_ptr owner, jvirt_barray_ptr array, std::vector<JBLOCKROW>& rows, boolean writable) {
    for (uint32_t y = 0; y < rows.size(); y++)
        rows[y] = *owner->mem->access_virt_barray(owner, array, y, 1, writable);
}

} // namespace

TurnedSize SizeAfter(const jpeg_decompress_struct& source, const Turn& turn) {
    uint32_t width = source.image_width, height = source.image_height;
    BlockSize block = SourceBlock(source);
    if (turn.exchange) {
        std::swap(width, height);
        std::swap(block.width, block.height);
    }
    const TurnedSize whole{width, height, false};
    // Example: 1000 by 750 with blocks of 16 by 8 is 750 by 1000 with blocks of 8 by 16 after an
    // exchange. mirrorX then cuts the width to 744; the height stays, because an incomplete block
    // may remain at the right or lower edge but can't come first.
    if (turn.mirrorX)
        width -= width % block.width;
    if (turn.mirrorY)
        height -= height % block.height;
    return {width, height, width != whole.width || height != whole.height};
}

bool TurnThumbnail(Thumbnail& thumbnail, const Turn& turn) {
    if (turn.IsNothing())
        return true;
    if (!thumbnail.Decode())
        return false;
    Thumbnail turned{thumbnail.width, thumbnail.height, thumbnail.pixels, {}};
    if (turn.exchange)
        std::swap(turned.width, turned.height);
    uint8_t* to = turned.pixels.data();
    for (int y = 0; y < turned.height; y++) {
        const int fromY = turn.mirrorY ? turned.height - 1 - y : y;
        for (int x = 0; x < turned.width; x++, to += 3) {
            const int fromX = turn.mirrorX ? turned.width - 1 - x : x;
            const int row = turn.exchange ? fromX : fromY, column = turn.exchange ? fromY : fromX;
            std::copy_n(&thumbnail.pixels[(static_cast<size_t>(row) * thumbnail.width + column) * 3], 3, to);
        }
    }
    thumbnail = std::move(turned);
    return true;
}

bool TurnPixels(JpegDecoder& source, const Turn& turn, JpegEncoder& target, std::vector<uint8_t>& pixels) {
    jpeg_decompress_struct& from = source.info;
    // Without mirrors nothing is trimmed; the sizes are just exchanged if need be.
    const TurnedSize size = SizeAfter(from, {turn.exchange, false, false});
    if (!Describe(from, size, turn.exchange, target))
        return false;
    for (JQUANT_TBL* table : target.info.quant_tbl_ptrs) { // damaged ones have zeros, by which nobody divides
        for (int i = 0; table && i < DCTSIZE2; i++)
            table->quantval[i] = std::max<UINT16>(table->quantval[i], 1);
    }
    const size_t pixelBytes = from.num_components, sourceWidth = from.image_width;
    std::vector<uint8_t> row(sourceWidth * pixelBytes);
    pixels.resize(size_t{size.width} * size.height * pixelBytes);
    JSAMPROW const line = row.data();
    uint8_t* const turned = pixels.data();
    return source.Try([&] {
        // The target was told to expect the file's own colour space, so the pixels must not be
        // converted on the way.
        from.out_color_space = from.jpeg_color_space;
        from.do_fancy_upsampling = FALSE; // what is repeated now is found again when it is averaged
        jpeg_start_decompress(&from);
        for (uint32_t y = 0; y < from.output_height; y++) {
            JSAMPROW to = line;
            jpeg_read_scanlines(&from, &to, 1);
            for (uint32_t x = 0; x < sourceWidth; x++) {
                // Goes forwards from source to target, unlike TurnPlane. With an exchange and
                // mirrorX, the first pixel of a picture 3 wide and 2 high lands in column 1 of row
                // 0, the upper right corner.
                uint32_t column = turn.exchange ? y : x, down = turn.exchange ? x : y;
                column = turn.mirrorX ? size.width - 1 - column : column;
                down = turn.mirrorY ? size.height - 1 - down : down;
                std::copy_n(line + x * pixelBytes, pixelBytes,
                            turned + (size_t{down} * size.width + column) * pixelBytes);
            }
        }
        // The last row can be ready before the end marker is read, and callers go on from the
        // position behind it.
        while (!jpeg_input_complete(&from))
            jpeg_consume_input(&from);
    });
}

bool TurnCoefficients(JpegDecoder& source, const Turn& turn, JpegEncoder& target, jvirt_barray_ptr*& arrays) {
    jpeg_decompress_struct& from = source.info;
    jpeg_compress_struct& to = target.info;
    const TurnedSize size = SizeAfter(from, turn);

    if (!source.Try([&] { arrays = jpeg_read_coefficients(&from); }))
        return false;
    const bool described = Describe(from, size, turn.exchange, target);
    // Without a turn, the source's own arrays are passed on as they are.
    if (!described || turn.IsNothing())
        return described;

    BlockSize block = SourceBlock(from);
    if (turn.exchange)
        std::swap(block.width, block.height);
    std::vector<Plane> planes(to.num_components);
    for (int i = 0; i < to.num_components; i++) {
        const jpeg_component_info& component = to.comp_info[i];
        // A width of 1000 with a component sampled 1 in a block 16 wide gives 62.5, so 63 blocks.
        planes[i].width = DivideUp(uint64_t{size.width} * component.h_samp_factor, block.width);
        planes[i].height = DivideUp(uint64_t{size.height} * component.v_samp_factor, block.height);
        planes[i].from.resize(turn.exchange ? planes[i].width : planes[i].height);
        planes[i].to.resize(planes[i].height);
    }
    jvirt_barray_ptr* const sourceArrays = arrays;
    const bool hasRoom = source.Try([&] {
        const auto owner = reinterpret_cast<j_common_ptr>(&from);
        arrays = static_cast<jvirt_barray_ptr*>(
            from.mem->alloc_small(owner, JPOOL_IMAGE, sizeof(jvirt_barray_ptr) * to.num_components));
        for (int i = 0; i < to.num_components; i++) {
            const auto across = static_cast<uint32_t>(to.comp_info[i].h_samp_factor);
            const auto down = static_cast<uint32_t>(to.comp_info[i].v_samp_factor);
            // The encoder asks for `down` rows at once, so the height is rounded up to that: 3
            // rows become 4 when it is 2. Zeroing keeps the rows that TurnPlane doesn't fill
            // defined.
            arrays[i] = from.mem->request_virt_barray(owner, JPOOL_IMAGE, TRUE,
                                                      DivideUp(planes[i].width, across) * across,
                                                      DivideUp(planes[i].height, down) * down, down);
        }
        // Has to stand between the last request and the first access, since only now do the arrays
        // get their memory.
        from.mem->realize_virt_arrays(owner);
        for (int i = 0; i < to.num_components; i++) {
            FindRows(owner, sourceArrays[i], planes[i].from, FALSE);
            FindRows(owner, arrays[i], planes[i].to, TRUE);
        }
    });
    for (size_t i = 0; hasRoom && i < planes.size(); i++)
        TurnPlane(planes[i], turn);
    return hasRoom;
}
