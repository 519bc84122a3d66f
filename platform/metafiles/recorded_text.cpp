/*
 * Turns the letters of a text record into UTF-16. ReadText takes each unit of the record, looks it
 * up in the table of a symbol font or decodes it by the character set of the font, and keeps it
 * unchanged when neither knows it. Distances are carried along, so that they still belong to the
 * right letters when several bytes become one letter or one symbol becomes two units.
 */
#include "platform/metafiles/recorded_text.h"
#include "platform/system/encodings.h"
#include "platform/system/text.h"

#include <QString>

#include <algorithm>
#include <optional>

namespace {

struct Encoding {
    int characterSet;
    const char* name;
};

constexpr Encoding kEncodings[] = {
    {77, "MACINTOSH"}, {128, "CP932"}, // Japanese
    {129, "CP949"},                    // Korean
    {130, "JOHAB"},                    // Korean
    {134, "GBK"},                      // simplified Chinese
    {136, "BIG5"},                     // traditional Chinese
    {161, "CP1253"},                   // Greek
    {162, "CP1254"},                   // Turkish
    {163, "CP1258"},                   // Vietnamese
    {177, "CP1255"},                   // Hebrew
    {178, "CP1256"},                   // Arabic
    {186, "CP1257"},                   // Baltic
    {204, "CP1251"},                   // Cyrillic
    {222, "CP874"},                    // Thai
    {238, "CP1250"},                   // central European
    {255, "CP437"},                    // of terminals
};

// Sets that are not in the table, 0 among them, are read as CP1252.
const char* EncodingOf(int characterSet) {
    const auto* found = std::ranges::find(kEncodings, characterSet, &Encoding::characterSet);
    return found == std::end(kEncodings) ? "CP1252" : found->name;
}

// What the letters from 0x20 on show; a blank stands for nothing.
constexpr std::u32string_view kSymbol = U" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
                                        U"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
                                        U"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼ "
                                        U"                                "
                                        U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
                                        U"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
                                        U"◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ 〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭ ";
constexpr std::u32string_view kWingdings = U" ✏✂✁👓🔔📖🕯☎✆✉🖃📪📫📬📭"
                                           U"📁📂📄🗏🗐🗄⌛⌨🖰🖲🖳🖴🖫🖬✇✍"
                                           U"🖎✌👌👍👎☜☞☝☟✋☺😐☹💣☠⚐"
                                           U"🏱✈☼💧❄✝✞🕈✠✡☪☯ॐ☸♈♉"
                                           U"♊♋♌♍♎♏♐♑♒♓&&●❍■□"
                                           U"◻❑❒⬧⧫◆❖⬥⌧⍓⌘❀✿❝❞▯"
                                           U"⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹"
                                           U"❺❻❼❽❾❿🙢🙠🙡🙣🙞🙜🙝🙟·•"
                                           U"▪○○○◉◎🔿▪◻▴✦★✶✴✹✵"
                                           U"⯐⌖⟡⌑⯑✪✰🕐🕑🕒🕓🕔🕕🕖🕗🕘"
                                           U"🕙🕚🕛⮰⮱⮲⮳⮴⮵⮶⮷🙪🙫🙕🙔🙗"
                                           U"🙖🙐🙑🙒🙓⌫⌦⮘➢⮙⮛⮈➲⮉⮋←"
                                           U"→↑↓↖↗↙↘⬅➔⬆⬇⬉⬈⬋⬊⇦"
                                           U"⇨⇧⇩⬄⇳⬁⬀⬃⬂▭▫✗✓☒☑ ";
// A symbol is found by its code minus 0x20, so 0xE0 entries cover 0x20 to 0xFF. One character too
// few or too many would shift all that follow.
static_assert(kSymbol.size() == 0xE0 && kWingdings.size() == 0xE0);

// The name of the font decides, not its character set. For other fonts the view is empty, which is
// what lets ReadText use the decoder.
std::u32string_view SymbolsOf(const LOGFONTW& font) {
    return SameIgnoringCase(font.lfFaceName, u"Symbol")      ? kSymbol
           : SameIgnoringCase(font.lfFaceName, u"Wingdings") ? kWingdings
                                                             : U"";
}

} // namespace

// `distances` is empty or holds `steps` numbers for each unit of the record. The result has
// `steps` numbers for each UTF-16 unit in the same way.
RecordedText ReadText(const RecordBytes& bytes, bool wide, const std::vector<int>& distances, size_t steps,
                      const LOGFONTW& font) {
    constexpr size_t kLongestLetter = 2;
    const std::u32string_view symbols = SymbolsOf(font);
    std::optional<TextDecoder> decoder;
    // Without a decoder, units that no symbol table replaces stay as they are. That holds for wide
    // text and for symbol character sets.
    if (!wide && font.lfCharSet != SYMBOL_CHARSET) {
        decoder.emplace(EncodingOf(font.lfCharSet));
    }
    RecordedText text;
    text.fromSymbols = !symbols.empty();
    const size_t count = wide ? bytes.Size() / 2 : bytes.Size();
    for (size_t i = 0, units = 1; i < count; i += units) {
        const char16_t unit = wide ? bytes.U16(i * 2) : bytes.U8(i);
        std::u16string letter(1, unit); // it stays when the set has nothing here
        units = 1;
        // Symbols may also come as 0xF020 to 0xF0FF: both 0x61 and 0xF061 lead to entry 0x41, an
        // alpha in Symbol. Units below 0x20 wrap to a huge number and fail the comparison below.
        const size_t symbol = (unit & 0xFF00) == 0xF000 ? unit - 0xF020 : unit - 0x20;
        if (symbol < symbols.size() && symbols[symbol] != U' ') {
            // A symbol beyond 0xFFFF becomes two UTF-16 units, so `letter` may be longer than one.
            letter = QString::fromUcs4(&symbols[symbol], 1).toStdU16String();
        }
        // Tries one byte, then two. In CP932 0x93 alone is no letter, but 0x93 0xFA is. Bytes
        // below 0x80 need no decoding, and a first half at the very end of the text stays as it
        // is.
        for (size_t size = 1; decoder && symbols.empty() && unit >= 0x80 && size <= kLongestLetter; ++size) {
            const auto read = bytes.Has(i, size)
                                  ? decoder->ToUtf8({reinterpret_cast<const char*>(bytes.Data() + i), size})
                                  : std::nullopt;
            if (read) {
                letter = ToUtf16(*read);
                // Makes the loop skip the second byte, which would otherwise be read as a letter
                // of its own.
                units = size;
                break;
            }
        }
        text.letters += letter;
        if (!distances.empty()) {
            const size_t first = text.distances.size();
            // New entries start at 0. The first unit of a letter gets the whole distance, and the
            // second unit of a pair keeps 0.
            text.distances.resize(text.letters.size() * steps);
            for (size_t k = 0; k < units * steps; ++k) {
                // With two steps, two bytes bring the numbers a, b, c, d, and k % 2 adds them up
                // as a + c and b + d.
                int& distance = text.distances[first + k % steps];
                // Added as unsigned numbers, because distances from a record can be large enough
                // to overflow an int.
                distance = static_cast<int>(uint32_t(distance) + uint32_t(distances[i * steps + k]));
            }
        }
    }
    return text;
}
