/*
 * Converts the header, table entries, names and text blocks of a layered file between bytes and
 * structs. Reading goes through a ByteView, or a StreamReader placed at an offset taken from the
 * table; writing appends to a ByteRecord field by field, so the order of the calls is the file
 * layout. Names are kept as UTF-8, while a text block holds its words and font face in both UTF-8
 * and UTF-16. A text block contains offsets to its own parts, so its place in the file must be
 * known before it is appended.
 */
#include "codec/plugins/lmd_file.h"

#include "outside/zelsys/zelsys.h"
#include "port/port.h"

#include <cmath>

namespace {

constexpr int32_t kSignature = FourBytes("QLMD");
constexpr uint32_t kVersion = 3;
constexpr uint32_t kUtf8 = 1;
constexpr size_t kTextSize = 184;
constexpr size_t kExtensionSize = 784;
constexpr size_t kFaceUnits = 32;
constexpr size_t kLongestName = 255; // bytes with the zero; readers take longer ones for damaged

// UTF-8; empty when the text is not valid UTF-16.
std::string ToBytes(const std::u16string& text) {
    char* bytes = Zel0UTF8FromUTF16(text.c_str());
    const std::string result = bytes ? bytes : "";
    Zel0UTFRelease(bytes);
    return result;
}

// UTF-8, or what older writers left in some 8-bit code.
std::u16string FromBytes(std::span<const uint8_t> bytes) {
    const std::string text(bytes.begin(), std::find(bytes.begin(), bytes.end(), uint8_t{0}));
    // A byte gives at most one UTF-16 unit, so there is room for the text and its zero. The two
    // bytes of é become one unit, and the unused rest is cut off below.
    std::u16string result(text.size() + 1, u'\0');
    zelStrFromCStr(result.data(), text.c_str());
    result.resize(zelStrLen(result.c_str()));
    return result;
}

// Cuts between two characters.
std::string AtMost(std::string text, size_t bytes) {
    // Steps back while the first byte to be dropped continues a character. For the bytes 61 C3 A9
    // (a, é) and a limit of 2, the cut would fall before A9, so it moves to 1 and just the a is
    // left.
    if (text.size() > bytes) {
        while (bytes > 0 && (text[bytes] & 0xC0) == 0x80)
            bytes--;
        text.resize(bytes);
    }
    return text;
}

std::span<const uint8_t> WithZero(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.c_str()), text.size() + 1};
}

// Reads {length, other word} and length units; lengths that the file cannot hold give an error.
std::vector<uint8_t> ReadSizedBlock(ZelIOStream* stream, uint32_t offset, size_t unit) {
    StreamReader reader(stream, offset, 4096);
    uint8_t head[8];
    reader.ReadAll(head, sizeof head);
    return reader.ReadBytes(ByteView(head).U32(0) * unit);
}

// Puts in a new block without freeing an old one, so the record must not own a text yet. The
// length leaves out the zero: seven units take 16 bytes.
void SetText(TextLayerRecord& record, const std::u16string& text) {
    HeapBlock block((text.size() + 1) * sizeof(char16_t));
    if (!block)
        throw std::bad_alloc();
    std::memcpy(block.As<char16_t>(), text.c_str(), (text.size() + 1) * sizeof(char16_t));
    record.text = block.Release();
    record.textLength = static_cast<int32_t>(text.size());
}

// Clears first because ReadLmdText may call it twice and the second face can be shorter. At most
// 31 units are copied, so a zero always follows.
void SetFace(TextLayerRecord& record, const std::u16string& face) {
    std::fill(std::begin(record.font.lfFaceName), std::end(record.font.lfFaceName), u'\0');
    std::copy_n(face.begin(), std::min(face.size(), kFaceUnits - 1), record.font.lfFaceName);
}

std::u16string FaceOf(const TextLayerRecord& record) {
    const char16_t* face = record.font.lfFaceName;
    return {face, std::find(face, face + kFaceUnits - 1, u'\0')};
}

// The text ends at the first of three limits: textLength, the true size of the heap block, or a
// zero unit.
std::u16string TextOf(const TextLayerRecord& record) {
    const HeapLock lock(nullptr, record.text);
    if (!lock || record.textLength <= 0)
        return {};
    const char16_t* text = lock.As<char16_t>();
    const size_t room = zelHeapSize(nullptr, record.text) / sizeof(char16_t);
    return {text, std::find(text, text + std::min<size_t>(record.textLength, room), u'\0')};
}

} // namespace

bool LmdHeader::IsHeader(std::span<const uint8_t> bytes) {
    const ByteView view(bytes);
    return view.I32(0) == kSignature && view.U32(4) == kVersion;
}

// Checks nothing itself; OpenLmdFile tests signature and version before, and LmdReader::ReadInfo
// tests the values after.
LmdHeader LmdHeader::Read(const ByteView& bytes) {
    return {bytes.I32(8),  bytes.I32(12), bytes.I32(16), bytes.I32(20),
            bytes.I32(24), bytes.U32(28), bytes.U32(36)};
}

void LmdHeader::Append(ByteRecord& out) const {
    out.I32(kSignature).U32(kVersion).I32(width).I32(height).I32(depth).I32(perMetreX).I32(perMetreY);
    out.U32(layerCount).U32(0).U32(compositeOffset).U32(0).U32(0);
}

LmdLayer LmdLayer::Read(const ByteView& bytes) {
    return {bytes.U32(8),  bytes.U32(12), bytes.I32(16), bytes.I32(20),
            bytes.I32(24), bytes.U32(28), bytes.U32(32), bytes.U32(36)};
}

void LmdLayer::Append(ByteRecord& out) const {
    // Offset 0 belongs to the header, so no picture can start there, and zero can mean that the
    // layer is not yet written.
    const bool isWritten = imageOffset != 0;
    out.U32(isWritten ? kLmdLayerSize : 0).U32(textOffset ? 2 : 0).U32(nameOffset).U32(flags);
    out.I32(left).I32(bottom).I32(opacity).U32(imageOffset).U32(maskOffset).U32(textOffset).U32(0).U32(0);
}

void AppendLmdBlockHead(ByteRecord& out, LmdBlockType type) {
    out.U32(kLmdBlockHeadSize).U32(type).U32(0).U32(0);
}

std::u16string ReadLmdName(ZelIOStream* stream, uint32_t offset) {
    uint8_t bytes[8 + kLongestName] = {};
    StreamReader(stream, offset, sizeof bytes).ReadOrZero(bytes, sizeof bytes);
    const uint32_t length = ByteView(bytes).U32(0);
    // The limit keeps subspan inside the buffer; a greater length gives an empty name, not an
    // error.
    return length <= kLongestName ? FromBytes(std::span(bytes).subspan(8, length)) : u"";
}

void AppendLmdName(ByteRecord& out, const std::u16string& name) {
    // 254 bytes and the zero make 255, the longest that ReadLmdName accepts.
    const std::string text = AtMost(ToBytes(name), kLongestName - 1);
    out.U32(static_cast<uint32_t>(text.size() + 1)).U32(kUtf8).Bytes(WithZero(text));
}

bool ReadLmdText(ZelIOStream* stream, uint32_t offset, TextLayerRecord& text) {
    uint8_t bytes[kLmdBlockHeadSize + kTextSize];
    StreamReader(stream, offset, sizeof bytes).ReadAll(bytes, sizeof bytes);
    if (ByteView(bytes).U32(4) != kLmdTextBlock)
        return false;
    const ByteView t{std::span(bytes).subspan(kLmdBlockHeadSize)};

    text = {};
    text.size = t.I32(8);
    text.font.lfHeight = t.I32(12);
    text.font.lfWidth = t.I32(16);
    text.font.lfEscapement = t.I32(20);
    text.font.lfOrientation = t.I32(24);
    text.font.lfWeight = t.I32(28);
    // Eight one-byte fields of the font lie in a row from lfItalic on.
    std::memcpy(&text.font.lfItalic, t.Part(32, 8).data(), 8);
    SetFace(text, FromBytes(t.Part(40, 31)));
    text.color = t.U32(72);
    // One word holds two fields: 0x202 means alignment 2 in the low four bits and wrapping in bit
    // 9.
    text.alignment = t.U32(76) & 15;
    text.wraps = t.U32(76) >> 9 & 1;
    text.shadowSoftness = t.I32(80);
    text.reserved1 = t.I32(84);
    text.shadowX = t.I32(88);
    text.shadowY = t.I32(92);
    text.shadowOpacity = t.I32(96);
    text.shadowColor = t.U32(100);
    text.hasShadow = t.I32(104);
    text.wrapWidth = t.I32(116);
    for (int i = 0; i < 6; i++)
        text.reserved3[i] = t.U64(128 + 8 * i);

    std::u16string words;
    if (t.U32(4) != 0)
        words = FromBytes(ReadSizedBlock(stream, t.U32(4), 1));
    // The extension repeats face and words in UTF-16. What it holds replaces the UTF-8 forms, of
    // which the face may have been cut to 31 bytes.
    if (t.U32(176) != 0) {
        uint8_t extensionBytes[kExtensionSize];
        StreamReader(stream, t.U32(176), kExtensionSize).ReadAll(extensionBytes, kExtensionSize);
        const ByteView extension(extensionBytes);
        text.reserved2[0] = extension.I32(0);
        text.reserved2[1] = extension.I32(4);
        std::u16string face;
        // The face is stored high byte first, unlike the words; for the test against zero the
        // order makes no difference.
        for (size_t i = 0; i < kFaceUnits && extension.U16(16 + 2 * i) != 0; i++)
            face += static_cast<char16_t>(LoadBig16(extension.Part(16 + 2 * i, 2).data()));
        if (!face.empty())
            SetFace(text, face);
        if (extension.U32(8) != 0) {
            const std::vector<uint8_t> units = ReadSizedBlock(stream, extension.U32(8), sizeof(char16_t));
            words.assign(units.size() / sizeof(char16_t), u'\0');
            std::memcpy(words.data(), units.data(), units.size());
            words.resize(zelStrLen(words.c_str()));
        }
    }
    // Allocated last, so that an error while reading cannot leave a block without an owner.
    SetText(text, words);
    return true;
}

void AppendLmdText(ByteRecord& out, const TextLayerRecord& text, uint32_t offset) {
    const std::u16string words = TextOf(text);
    const std::string plain = ToBytes(words);
    const std::u16string face = FaceOf(text);
    const std::string plainFace = AtMost(ToBytes(face), kFaceUnits - 1);
    // Three parts follow the fixed fields, in the order plain, words, extension, and these sums
    // must match what is appended below. With offset 1000, nine bytes of UTF-8 and seven units
    // they are 1000 + 16 + 184 = 1200, 1200 + 8 + 10 = 1218 and 1218 + 8 + 16 = 1242.
    const uint32_t plainAt = static_cast<uint32_t>(offset + kLmdBlockHeadSize + kTextSize);
    const uint32_t wordsAt = static_cast<uint32_t>(plainAt + 8 + plain.size() + 1);
    const uint32_t extensionAt = static_cast<uint32_t>(wordsAt + 8 + 2 * (words.size() + 1));

    AppendLmdBlockHead(out, kLmdTextBlock);
    // Converting a floating-point number outside the range of int32_t is undefined, hence the
    // clamp.
    out.U32(kTextSize).U32(plainAt).I32(static_cast<int32_t>(std::clamp(text.size, -1e9, 1e9)));
    out.I32(text.font.lfHeight)
        .I32(text.font.lfWidth)
        .I32(text.font.lfEscapement)
        .I32(text.font.lfOrientation);
    out.I32(text.font.lfWeight).Bytes({&text.font.lfItalic, 8});
    out.Text(plainFace.c_str()).Zeros(kFaceUnits - plainFace.size());
    out.U32(text.color).U32((text.alignment & 15) | (text.wraps ? 1 << 9 : 0));
    out.I32(text.shadowSoftness).I32(text.reserved1).I32(text.shadowX).I32(text.shadowY);
    out.I32(text.shadowOpacity).U32(text.shadowColor).I32(text.hasShadow);
    // The zeros keep the fields in place: ReadLmdText expects wrapWidth at 116 and reserved3 at
    // 128.
    out.U32(0).U32(0).I32(text.wrapWidth).U32(0).U32(0);
    for (const uint64_t value : text.reserved3)
        out.U64(value);
    out.U32(extensionAt).U32(0);

    out.U32(static_cast<uint32_t>(plain.size() + 1)).U32(0).Bytes(WithZero(plain));
    out.U32(static_cast<uint32_t>(words.size() + 1)).U32(0);
    out.Bytes({reinterpret_cast<const uint8_t*>(words.c_str()), 2 * (words.size() + 1)});

    out.I32(text.reserved2[0]).I32(text.reserved2[1]).U32(wordsAt).U32(0);
    for (size_t i = 0; i < kFaceUnits; i++) {
        const uint32_t unit = i < face.size() ? face[i] : 0;
        out.U8(unit >> 8).U8(unit & 255);
    }
    out.Zeros(kExtensionSize - 16 - 2 * kFaceUnits);
}
