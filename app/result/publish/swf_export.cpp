/*
 * Writes a web page and an SWF movie from two templates. The panorama is saved as a temporary
 * JPEG, then spliced into the movie's template in place of its first bitmap and the tag after it.
 * Both templates are read before the slow saving of the picture, so a bad one fails early. Page
 * and movie are both complete before either is put in place.
 */
#include "app/result/publish/swf_export.h"

#include "app/result/publish/export_files.h"
#include "app/result/publish/page_templates.h"
#include "app/result/publish/swf_records.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/pictures/picture_layers.h"
#include "platform/bytes.h"
#include "platform/kernel/files.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/numbers.h"
#include "platform/system/text.h"

namespace {

constexpr size_t kLongestPageTemplate = 4096, kLongestMovieTemplate = 16 << 20;
constexpr PercentRange kPictureProgress = {0, 80}, kSpliceProgress = {80, 90};

using TemplateBytes = BoundedBytes<kStringSaveFailed>;

struct TemplateTag {
    uint32_t code;
    size_t start, body, end;
};

// A template, cut open where the panorama goes.
struct MovieTemplate {
    ByteRecord before, after;
    uint32_t bitmapCode, bitmapId;
};

// The head of a tag takes two bytes, or six in the long form. The word 0x0085 is code 2 with 5
// bytes, and the body lies at start + 2. The word 0x057F is code 21 with all length bits set, so
// the length comes from the next four bytes and the body lies at start + 6.
TemplateTag TagAt(const TemplateBytes& file, size_t start) {
    const uint32_t word = file.U16(start);
    const bool isLong = (word & kSwfLongLength) == kSwfLongLength;
    const size_t body = start + sizeof(uint16_t) + (isLong ? sizeof(uint32_t) : 0);
    const size_t length = isLong ? file.U32(start + sizeof(uint16_t)) : word & kSwfLongLength;
    return {word >> kSwfLengthBits, start, body, body + file.Part(body, length).size()};
}

size_t FirstTagOf(const TemplateBytes& file) {
    constexpr size_t kRateAndCountBytes = 4;
    const int fieldBits = file.U8(kSwfStageAt) >> (8 - kSwfCountBits);
    // The rectangle is a 5-bit count and four fields of that many bits, rounded up to whole bytes.
    // With 15 bits a field it takes 65 bits or 9 bytes, so the first tag lies at 8 + 9 + 4 = 21.
    return kSwfStageAt + DivideUp(kSwfCountBits + 4 * fieldBits, 8) + kRateAndCountBytes;
}

MovieTemplate ReadMovieTemplate(const std::u16string& path) {
    constexpr std::string_view kUncompressed = "FWS";
    const std::vector<uint8_t> bytes = ReadTemplate(path, kLongestMovieTemplate);
    const TemplateBytes file(bytes);
    if (!std::ranges::equal(file.Part(0, kUncompressed.size()), kUncompressed) ||
        file.U32(kSwfFileLengthAt) > file.Size())
        FailExport(kStringSaveFailed);
    TemplateTag bitmap = TagAt(file, FirstTagOf(file));
    // The loop has no test for the end of its own: for a template without a bitmap it relies on
    // the bounded reads of TemplateBytes.
    while (bitmap.code != kSwfDefineBits && bitmap.code != kSwfDefineBitsJpeg2)
        bitmap = TagAt(file, bitmap.end);
    // The tag straight after the bitmap is taken for its shape and left out too; SpliceSwfTemplate
    // puts a new one there.
    const size_t rest = TagAt(file, bitmap.end).end;
    return {ByteRecord().Bytes(file.Part(0, bitmap.start)),
            ByteRecord().Bytes(file.Part(rest, file.Size() - rest)), bitmap.code, file.U16(bitmap.body)};
}

void CopyJpeg(ExportFile& movie, ZelIOStream* jpeg, int64_t jpegBytes, ExportProgress& progress) {
    constexpr int64_t kPieceBytes = 1 << 20;
    const auto [from, to] = kSpliceProgress;
    std::vector<uint8_t> piece;
    jpeg->seek(jpeg, 0, SEEK_SET);
    for (int64_t done = 0; done < jpegBytes; done += kPieceBytes) {
        // A JPEG of 2.5 MiB is reported at 80, 84 and 88.
        progress.Set(from + (to - from) * done / jpegBytes);
        piece.resize(std::min(kPieceBytes, jpegBytes - done));
        if (jpeg->read(jpeg, piece.data(), piece.size()) != piece.size())
            FailExport(kStringSaveFailed);
        movie.Write(piece);
    }
}

void SpliceSwfTemplate(ExportFile& movie, MovieTemplate parts, const std::u16string& jpegPath, SIZE size,
                       ExportProgress& progress) {
    const FileStream jpeg(zelIOCreateStdStream(jpegPath.c_str(), kStreamReadOnly));
    const int64_t jpegBytes = jpeg ? jpeg->seek(jpeg.get(), 0, SEEK_END) : 0;
    if (jpegBytes <= 0)
        FailExport(kStringSaveFailed);
    ByteRecord& head = parts.before;
    // The tag's body is the two bytes of the id and then the JPEG, which CopyJpeg streams behind
    // this header in pieces.
    head.Bytes(SwfTagHeader(parts.bitmapCode, jpegBytes + sizeof(uint16_t)).U16(parts.bitmapId).Get());
    const ByteRecord tail = SwfShapeTag(parts.bitmapId + 1, size).Bytes(parts.after.Get());
    const uint64_t fileBytes = head.Size() + jpegBytes + tail.Size();
    // This covers the 32-bit length in the bitmap's tag as well, which is smaller than the file's.
    // Nothing has been written to the movie yet.
    if (fileBytes > UINT32_MAX)
        FailExport(kStringPanoramaTooLarge);
    head.SetU32(kSwfFileLengthAt, fileBytes);

    movie.Write(head.Get());
    CopyJpeg(movie, jpeg.get(), jpegBytes, progress);
    movie.Write(tail.Get());
}

void WriteSwfMovie(ExportFile& movie, const std::u16string& templatePath, ZelObject picture,
                   ExportProgress& progress) {
    MovieTemplate parts = ReadMovieTemplate(templatePath);
    char16_t folder[MAX_PATH] = {}, jpeg[MAX_PATH] = {};
    GetTempPathW(MAX_PATH, folder);
    if (!GetTempFileNameW(folder, u"", 0, jpeg))
        FailExport(kStringSaveFailed);
    NoteUnfinishedFile(ToHostPath(jpeg));
    // Keep is not called on this one, so the JPEG stays provisional. It outlives the stream on it,
    // which SpliceSwfTemplate closes when it returns.
    ProvisionalFiles temporary;
    temporary.Add(jpeg);
    if (!progress.Save(picture, jpeg, kFormatJpeg, kPictureProgress))
        FailExport(kStringSaveFailed);
    SpliceSwfTemplate(movie, std::move(parts), jpeg, PictureSize(picture), progress);
}

void WriteSwfPage(ExportFile& page, const std::u16string& templatePath, const std::u16string& name) {
    const std::u16string text = ReadPageTemplate(templatePath, kLongestPageTemplate);
    if (text.empty())
        FailExport(kStringSaveFailed);
    page.Write(FillPageTemplate(text, name, DoubledPercent::kStays));
}

} // namespace

bool ExportSwf(ZelObject picture, const std::u16string& path) {
    return RunExport([&](ExportProgress& progress) {
        WriteSwfFiles(picture, path, GetProgramFolder() + u"UI", progress);
    });
}

void WriteSwfFiles(ZelObject picture, const std::u16string& path, const std::u16string& uiFolder,
                   ExportProgress& progress) {
    CheckPathLength(path);
    const std::u16string base = WithoutExtension(path), moviePath = base + u".swf";
    ExportFile page(path), movie(moviePath);
    WriteSwfPage(page, JoinPath(uiFolder, u"Template0.dat"), FileNameOfPath(base));
    WriteSwfMovie(movie, JoinPath(uiFolder, u"Template1.dat"), picture, progress);
    progress.Set(100);

    // If the page can't be put in place, Keep is not reached, and the movie doesn't count as
    // finished without its page.
    ProvisionalFiles made;
    made.Expect(moviePath);
    movie.PutInPlace();
    page.PutInPlace();
    made.Keep();
}
