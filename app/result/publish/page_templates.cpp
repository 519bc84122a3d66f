/*
 * Turns a template and a file name into the bytes of a page. The name is escaped before it goes
 * in, and only the template is searched for "%s", so nothing in a name is taken for a placeholder.
 */
#include "app/result/publish/page_templates.h"

#include "app/result/publish/export_files.h"
#include "platform/byte_record.h"

std::u16string ReadPageTemplate(const std::u16string& path, size_t mostBytes) {
    const std::vector<uint8_t> bytes = ReadTemplate(path, mostBytes);
    std::u16string text;
    // The low byte comes first: E9 00 gives 0x00E9. With an odd number of bytes the loop doesn't
    // start.
    for (size_t at = 0; bytes.size() % 2 == 0 && at < bytes.size(); at += 2)
        text += char16_t(bytes[at] | bytes[at + 1] << 8);
    return text.c_str();
}

std::u16string NameInLink(std::u16string_view name) {
    constexpr std::u16string_view kMeaningful = u"#%?&<>\"'`:\\", kDigits = u"0123456789ABCDEF";
    // A byte of a name that is not UTF-8 travels as one of these, unless it completes a pair.
    constexpr char16_t kFirstStrayByte = 0xDC80, kLastStrayByte = 0xDCFF;
    constexpr char16_t kFirstOfPairs = 0xD800, kLastOfPairs = 0xDBFF;
    std::u16string link;
    char16_t before = 0;
    for (const char16_t unit : name) {
        // The second half of a pair can lie in the same range: U+1F4A1 is D83D DCA1. The unit
        // before it tells it from a stray byte.
        const bool isStray = unit >= kFirstStrayByte && unit <= kLastStrayByte &&
                             (before < kFirstOfPairs || before > kLastOfPairs);
        const bool isLeadingBlank = unit == u' ' && link.empty(); // a browser would drop it
        // Two digits are enough, as what comes here is below 0x80 or carries its byte in the low
        // half: 0xDCE4 becomes "%E4".
        if (unit < u' ' || isStray || isLeadingBlank || kMeaningful.find(unit) != kMeaningful.npos)
            link += {u'%', kDigits[unit >> 4 & 15], kDigits[unit & 15]};
        else
            link += unit;
        before = unit;
    }
    return link;
}

std::vector<uint8_t> FillPageTemplate(std::u16string_view text, std::u16string_view name,
                                      DoubledPercent doubled) {
    const std::u16string link = NameInLink(name);
    ByteRecord page;
    while (!text.empty()) {
        const bool isName = text.starts_with(u"%s");
        // Writes one "%" and skips two, so "%%s" ends as a plain "%s". Under kStays the second "%"
        // would begin a placeholder.
        const bool isDoubled = doubled == DoubledPercent::kBecomesOne && text.starts_with(u"%%");
        for (const char16_t unit : isName ? std::u16string_view(link) : text.substr(0, 1))
            page.U16(unit);
        text.remove_prefix(isName || isDoubled ? 2 : 1);
    }
    return page.Get();
}
