/*
 * Writes a PDF front to back while noting at which byte each object starts. The constructor
 * reserves the numbers of the page list and the information, AddPage writes a picture, its drawing
 * commands and the page, and Finish writes the page list, the catalog and the table of offsets.
 * All output goes through Write, which counts the bytes and remembers a failure. Pictures are
 * compressed in bands on several threads and joined in order.
 */
#include "platform/printing/pdf_writer.h"
#include "platform/numbers.h"
#include "platform/parallel.h"
#include "platform/rects.h"

#include <algorithm>
#include <charconv>
#include <cinttypes>
#include <new>
#include <zlib.h>

namespace {

// Limits the memory: at most 16 * 64 = 1024 rows are held in compressed form before they are
// written.
constexpr int kBandRows = 64, kBandsAtATime = 16;
constexpr int kBytesPerPixel = 3;

std::string Reference(int object) {
    return std::to_string(object) + " 0 R";
}

// to_chars writes a decimal point in any locale, as PDF demands. 4961 pixels at 600 dots per inch
// become "595.32000".
std::string InPoints(double pixels, int dotsPerInch) {
    constexpr int kPointsPerInch = 72, kDecimals = 5;
    char text[32];
    const double points = pixels * kPointsPerInch / dotsPerInch;
    return {text, std::to_chars(text, std::end(text), points, std::chars_format::fixed, kDecimals).ptr};
}

// A hexadecimal string of UTF-16 with its byte order mark, which needs no escapes: "Hi" becomes
// <FEFF00480069>.
std::string AsText(std::u16string_view text) {
    std::string digits = "<FEFF";
    for (const char16_t unit : text) {
        char four[5];
        std::snprintf(four, sizeof four, "%04X", unsigned{unit});
        digits += four;
    }
    return digits + ">";
}

// Rows that are compressed on their own and can be joined into one stream.
struct Band {
    std::string bytes;
    // Adler-32 of the plain bytes. Joining two such sums also takes the length of the second part,
    // hence plainSize.
    uLong checksum = 0;
    size_t plainSize = 0;
};

// Red first, and each row as its difference to the one above, which a byte before it says.
std::vector<Bytef> PredictedRows(const uint8_t* pixels, int width, int top, int bottom) {
    constexpr Bytef kFromAbove = 2;
    // The input rows are padded and the output rows are not: a width of 3 has 9 bytes of colour in
    // a stride of 12.
    const size_t stride = RowStride<size_t>(width), length = size_t{kBytesPerPixel} * width;
    const std::vector<uint8_t> zeros(length);
    std::vector<Bytef> rows((length + 1) * (bottom - top));
    Bytef* to = rows.data();
    for (int y = top; y < bottom; ++y) {
        // The row above is read from the whole picture even at the top of a band, so bands do not
        // wait for each other. The very first row is compared with zeros.
        const uint8_t *row = pixels + y * stride, *above = y > 0 ? row - stride : zeros.data();
        *to++ = kFromAbove;
        // Differences wrap around in a byte, 3 - 5 giving 254, and the reader's addition wraps
        // back.
        for (size_t i = 0; i < length; i += kBytesPerPixel) {
            *to++ = row[i + 2] - above[i + 2];
            *to++ = row[i + 1] - above[i + 1];
            *to++ = row[i] - above[i];
        }
    }
    return rows;
}

// Makes raw deflate data without head or checksum, as the negative window size asks.
// WriteCompressed adds both once for the whole picture.
Band Compress(std::vector<Bytef> plain, bool isLast) {
    constexpr int kMemoryLevel = 8, kFlushBytes = 16;
    Band band = {std::string(compressBound(plain.size()) + kFlushBytes, 0),
                 adler32_z(adler32(0, nullptr, 0), plain.data(), plain.size()), plain.size()};
    z_stream stream = {};
    // In photographs only runs repeat; looking for more costs much and gains nothing.
    if (deflateInit2(&stream, Z_BEST_SPEED, Z_DEFLATED, -MAX_WBITS, kMemoryLevel, Z_RLE) != Z_OK) {
        throw std::bad_alloc();
    }
    stream.next_in = plain.data();
    stream.avail_in = static_cast<uInt>(plain.size());
    stream.next_out = reinterpret_cast<Bytef*>(band.bytes.data());
    stream.avail_out = static_cast<uInt>(band.bytes.size());
    // A sync flush ends on a whole byte without closing the stream, so the next band can follow
    // directly. The last band must finish, or the stream has no end.
    deflate(&stream, isLast ? Z_FINISH : Z_SYNC_FLUSH);
    band.bytes.resize(stream.total_out);
    deflateEnd(&stream);
    return band;
}

} // namespace

// The page list becomes object 1 and the information object 2. NewObject appends to offsets_, so
// that member must stay declared before these two.
PdfWriter::PdfWriter(std::FILE* file, std::u16string_view title)
    : file_(file), pageList_(NewObject()), information_(NewObject()) {
    // The bytes above 127 in the second line mark the file as binary for programs that guess.
    Write("%PDF-1.4\n%\xE2\xE3\xCF\xD3\n");
    WriteObject(information_, "<< /Title " + AsText(title) + " >>");
}

// After a failure nothing more is written. The count goes on, but no longer matters.
void PdfWriter::Write(std::string_view bytes) {
    isGood_ = isGood_ && std::fwrite(bytes.data(), 1, bytes.size(), file_) == bytes.size();
    written_ += bytes.size();
}

// Empties the buffer of the stream, so that an error such as a full disk shows at this page and
// not later.
bool PdfWriter::Flush() {
    return isGood_ = isGood_ && std::fflush(file_) == 0;
}

// Hands out a number that others can refer to before the object is written. The offset stays 0
// until BeginObject sets it.
int PdfWriter::NewObject() {
    offsets_.push_back(0);
    return static_cast<int>(offsets_.size());
}

void PdfWriter::BeginObject(int number) {
    offsets_[number - 1] = written_;
    Write(std::to_string(number) + " 0 obj\n");
}

void PdfWriter::WriteObject(int number, const std::string& content) {
    BeginObject(number);
    Write(content + "\nendobj\n");
}

// Builds a zlib stream from its head, the bands and the checksum. 1000 rows make 16 bands, the
// last of them with 40 rows.
void PdfWriter::WriteCompressed(SIZE size, const uint8_t* pixels) {
    Write("\x78\x01"); // the head of a zlib stream
    uLong checksum = adler32(0, nullptr, 0);
    const auto count = static_cast<int>(DivideUp(size.cy, kBandRows));
    for (int first = 0; first < count && isGood_; first += kBandsAtATime) {
        std::vector<Band> bands(std::min(kBandsAtATime, count - first));
        ParallelFor(static_cast<int>(bands.size()), [&](int i) {
            const int top = (first + i) * kBandRows, bottom = std::min(top + kBandRows, size.cy);
            // The band that reaches the bottom row closes the stream.
            bands[i] = Compress(PredictedRows(pixels, size.cx, top, bottom), bottom == size.cy);
        });
        // Written in the order of the rows, whichever thread was done first.
        for (const Band& band : bands) {
            Write(band.bytes);
            checksum = adler32_combine(checksum, band.checksum, static_cast<z_off_t>(band.plainSize));
        }
    }
    // zlib wants the highest byte first. The length is passed along because a byte of the sum can
    // be zero.
    const char highFirst[] = {char(checksum >> 24), char(checksum >> 16), char(checksum >> 8),
                              char(checksum)};
    Write({highFirst, sizeof highFirst});
}

int PdfWriter::WritePicture(SIZE size, const uint8_t* pixels) {
    // The compressed size is unknown until the data is out, so the head refers to a second object
    // that is written afterwards.
    const int picture = NewObject(), length = NewObject();
    const std::string width = std::to_string(size.cx);
    BeginObject(picture);
    Write("<< /Type /XObject /Subtype /Image /Width " + width + " /Height " + std::to_string(size.cy) +
          " /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /FlateDecode"
          " /DecodeParms << /Predictor 12 /Colors 3 /Columns " +
          width + " >> /Length " + Reference(length) + " >>\nstream\n");
    // Counted from behind the line break after "stream", and without the one before "endstream".
    const uint64_t start = written_;
    WriteCompressed(size, pixels);
    const uint64_t bytes = written_ - start;
    Write("\nendstream\nendobj\n");
    WriteObject(length, std::to_string(bytes));
    return picture;
}

bool PdfWriter::AddPage(const Sheet& sheet, const uint8_t* pixels) {
    // Readers round outwards. An edge exactly between two pixels would claim both, and the picture be scaled.
    constexpr double kInset = 0.01;
    const auto across = [&](double length) { return InPoints(length, sheet.resolution.cx) + " "; };
    const auto down = [&](double length) { return InPoints(length, sheet.resolution.cy) + " "; };
    const RECT& area = sheet.printable;
    const int picture = WritePicture({WidthOf(area), HeightOf(area)}, pixels);
    // The matrix stretches the unit square of the picture over the printable area. PDF measures
    // from the bottom edge upwards: with a sheet of 7016 pixels and an area ending at 6896, the
    // picture starts 120 pixels, or 14.4 points at 600 dots per inch, above it.
    const std::string drawing = across(WidthOf(area) - 2 * kInset) + "0 0 " +
                                down(HeightOf(area) - 2 * kInset) + across(area.left + kInset) +
                                down(sheet.size.cy - area.bottom + kInset / 2) + "cm /Picture Do";
    const int contents = NewObject();
    WriteObject(contents,
                "<< /Length " + std::to_string(drawing.size()) + " >>\nstream\n" + drawing + "\nendstream");
    pages_.push_back(NewObject());
    // The parent is named by its reserved number, as Finish writes the page list after the last
    // page.
    WriteObject(pages_.back(), "<< /Type /Page /Parent " + Reference(pageList_) + " /MediaBox [0 0 " +
                                   across(sheet.size.cx - kInset / 2) + down(sheet.size.cy - kInset / 2) +
                                   "] /Resources << /XObject << /Picture " + Reference(picture) +
                                   " >> >> /Contents " + Reference(contents) + " >>");
    return Flush();
}

// Comes once, after all pages: the page list and the table need the final set of objects.
bool PdfWriter::Finish() {
    std::string pages;
    for (const int page : pages_) {
        pages += Reference(page) + " ";
    }
    WriteObject(pageList_,
                "<< /Type /Pages /Kids [" + pages + "] /Count " + std::to_string(pages_.size()) + " >>");
    const int catalog = NewObject();
    WriteObject(catalog, "<< /Type /Catalog /Pages " + Reference(pageList_) + " >>");

    const uint64_t table = written_;
    // One more than the objects, for the entry of object 0 that heads the table.
    const std::string count = std::to_string(offsets_.size() + 1);
    Write("xref\n0 " + count + "\n0000000000 65535 f \n");
    for (const uint64_t offset : offsets_) {
        char line[32];
        // An entry must be exactly 20 bytes long, counting the blank and the line break at its
        // end, since readers compute its position.
        std::snprintf(line, sizeof line, "%010" PRIu64 " 00000 n \n", offset);
        Write(line);
    }
    Write("trailer\n<< /Size " + count + " /Root " + Reference(catalog) + " /Info " +
          Reference(information_) + " >>\nstartxref\n" + std::to_string(table) + "\n%%EOF\n");
    return Flush();
}
