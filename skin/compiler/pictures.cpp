/*
 * Turns colors, drawn pictures, references to texts and stacks of layers into binary records and
 * adds them to the image and image set tables of a layout file. Larger records refer to smaller
 * ones by number, so the parts are added first and their numbers written afterwards. Painted
 * pictures are cut into planes, packed row by row and stored at both densities in one record,
 * unless a part has a single color and becomes a fill.
 */
#include "skin/compiler/pictures.h"

#include <algorithm>

namespace {

constexpr uint32_t kHeadSize = 32;
constexpr uint32_t kPixelImage = 105;

// Eight words of 4 bytes make the 32 of kHeadSize, so a new field must change both. The parameter
// carries the alpha of a fill.
Bytes ImageHead(uint32_t kind, int width, int height, uint32_t parameter = 0) {
    Bytes head;
    head.Word32(kHeadSize).Word32(0).Word32(0);
    head.Word32(static_cast<uint32_t>(width)).Word32(static_cast<uint32_t>(height)).Word32(0);
    return head.Word32(kind).Word32(parameter);
}

// Blue comes first and the last byte stays 0. Alpha is not kept here; AddFill puts it into the
// head.
std::string ColorBytes(Color color) {
    return {static_cast<char>(color.blue), static_cast<char>(color.green), static_cast<char>(color.red), 0};
}

// A count below 128 stands before that many and one more bytes, another one before a byte that repeats.
std::string PackRow(std::string_view row) {
    constexpr size_t kMost = 128;
    std::string packed;
    size_t at = 0;
    auto runAt = [&](size_t from) {
        size_t end = from;
        while (end < row.size() && row[end] == row[from] && end - from < kMost)
            end++;
        return end - from;
    };
    while (at < row.size()) {
        if (const size_t run = runAt(at); run > 1) {
            // A run of 2 gives the count 255 and a run of 128 gives 129, so a repeat never
            // collides with the counts below 128. "aaa" becomes 254, "a".
            packed += {static_cast<char>(257 - run), row[at]};
            at += run;
            continue;
        }
        size_t end = at;
        // Only a run of three or more ends the literal bytes, since stopping for a pair would save
        // nothing. "abccd" stays whole behind a 4, while "abccc" becomes 1, "ab", 254, "c". The
        // run at the first byte is 1 here, so at least one byte is taken and the loop moves on.
        while (end < row.size() && end - at < kMost && runAt(end) < 3)
            end++;
        packed += static_cast<char>(end - at - 1);
        packed += row.substr(at, end - at);
        at = end;
    }
    return packed;
}

// The plane must hold width times height bytes. The leading word tells a reader which form
// follows: 0 for plain bytes, 1 for packed rows behind a list of their lengths.
std::string Channel(const std::string& plane, int width, int height) {
    Bytes counts;
    std::string rows;
    for (int y = 0; y < height; y++) {
        const std::string row =
            PackRow(std::string_view(plane).substr(static_cast<size_t>(y) * width, width));
        counts.Word16(static_cast<uint32_t>(row.size()));
        rows += row;
    }
    // Packing has to win with the lengths counted in. Four equal bytes in one row take 2 + 2 and
    // stay plain; a hundred take the same 4 and are packed.
    if (counts.Get().size() + rows.size() >= plane.size())
        return Bytes().Word16(0).Raw(plane).Get();
    return Bytes().Word16(1).Raw(counts.Get()).Raw(rows).Get();
}

bool IsEven(const std::string& plane) {
    return std::ranges::count(plane, plane[0]) == static_cast<std::ptrdiff_t>(plane.size());
}

} // namespace

int AddFill(VuiFile& file, Color color, int width, int height) {
    const std::string bytes = ColorBytes(color);
    return file.images.Add(
        ImageHead(0, width, height, color.alpha).Word32(0).Raw(bytes).Raw(bytes).Word32(0).Get());
}

static int AddPart(VuiFile& file, const QImage& picture, const QImage& dense, const QRect& part) {
    const Planes planes = CutPicture(picture, part.x(), part.y(), part.width(), part.height());
    if (IsEven(planes.alpha) && IsEven(planes.red) && IsEven(planes.green) && IsEven(planes.blue)) {
        auto byte = [](const std::string& plane) { return static_cast<uint8_t>(plane[0]); };
        return AddFill(file, {byte(planes.red), byte(planes.green), byte(planes.blue), byte(planes.alpha)},
                       planes.width, planes.height);
    }
    // The dense picture must be exactly twice as wide and high, since the same part is found there
    // by doubling its corner and size.
    const Planes doubled = CutPicture(dense, 2 * part.x(), 2 * part.y(), 2 * part.width(), 2 * part.height());
    constexpr uint32_t kBodyHead = 10, kAlphaChannel = 0xFFFF, kFirstDoubledChannel = 0x200;
    Bytes record = ImageHead(3, planes.width, planes.height, 255);
    record.Word32(kBodyHead).Word32(kPixelImage).Word16(8);
    std::string data;
    // Ids and sizes go into the record at once, while the bytes wait in data until the table of
    // all eight channels is complete. The bytes follow in the order of that table.
    const auto addChannels = [&](const Planes& from, uint32_t firstId, uint32_t alphaId) {
        const std::pair<uint32_t, const std::string*> channels[] = {{firstId, &from.red},
                                                                    {firstId + 1, &from.green},
                                                                    {firstId + 2, &from.blue},
                                                                    {alphaId, &from.alpha}};
        for (const auto& [id, plane] : channels) {
            const std::string channel = Channel(*plane, from.width, from.height);
            record.Word16(id).Word32(static_cast<uint32_t>(channel.size()));
            data += channel;
        }
    };
    addChannels(planes, 0, kAlphaChannel);
    addChannels(doubled, kFirstDoubledChannel, kFirstDoubledChannel + 3);
    return file.images.Add(record.Raw(data).Get());
}

int AddPicture(VuiFile& file, const Painter& paint) {
    const QImage picture = paint(1);
    return AddPart(file, picture, paint(2), picture.rect());
}

int AddText(VuiFile& file, int textNumber, int fontNumber, Color color) {
    // The body is four words of 4 bytes, this size included.
    constexpr uint32_t kBodySize = 16;
    return file.images.Add(ImageHead(2, 0, 0)
                               .Word32(kBodySize)
                               .Word32(static_cast<uint32_t>(textNumber))
                               .Word32(static_cast<uint32_t>(fontNumber))
                               .Raw(ColorBytes(color))
                               .Get());
}

int AddStretching(VuiFile& file, const Painter& paint, const Margins& margins) {
    const QImage picture = paint(1), dense = paint(2);
    // Edges of the three columns: a width of 20 with margins 4 and 5 gives 0, 4, 15, 20, so pieces
    // of 4, 11 and 5. The margins together must not exceed the picture.
    const int columns[] = {0, margins.left, picture.width() - margins.right, picture.width()};
    const int rows[] = {0, margins.top, picture.height() - margins.bottom, picture.height()};
    Bytes record = ImageHead(4, picture.width(), picture.height());
    record.Word32(0).Word32(margins.left > 0).Word32(margins.top > 0).Word32(0).Word32(0);
    for (int row = 0; row < 3; row++)
        for (int column = 0; column < 3; column++) {
            const int width = columns[column + 1] - columns[column], height = rows[row + 1] - rows[row];
            // A piece without area adds no image and is written as 0, which keeps nine numbers in
            // the record, row by row.
            const int piece = width > 0 && height > 0
                                  ? AddPart(file, picture, dense, {columns[column], rows[row], width, height})
                                  : 0;
            record.Word32(static_cast<uint32_t>(piece));
        }
    return file.images.Add(record.Get());
}

int AddImageSet(VuiFile& file, const std::vector<Layer>& layers) {
    // Both sizes count the bytes written below: 12 + 16 + 8 for the head and 12 + 16 + 4 for a
    // layer. A changed field needs a changed size.
    constexpr uint32_t kHead = 36, kEntry = 32;
    auto addRectangle = [](Bytes& record, const Margins& margins) {
        for (int side : {margins.left, margins.top, margins.right, margins.bottom})
            record.Word32(static_cast<uint32_t>(side));
    };
    Bytes record;
    record.Word32(kHead).Word32(0).Word32(0);
    addRectangle(record, {});
    record.Word32(static_cast<uint32_t>(layers.size())).Word32(kEntry);
    for (const Layer& layer : layers) {
        record.Word32(static_cast<uint32_t>(layer.image)).Word32(0).Word32(0);
        addRectangle(record, layer.insets);
        // The values of Align go into the file as they are, so they can't be renumbered freely.
        record.Word16(static_cast<uint32_t>(layer.across)).Word16(static_cast<uint32_t>(layer.down));
    }
    return file.imageSets.Add(record.Get());
}
