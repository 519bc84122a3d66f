#include "skin/surface/images/text/font.h"

#include "platform/system/text.h"

#include <cstring>

namespace {

FontRecordA ToRecordA(const FontRecord& font) {
    FontRecordA result = {font.height, font.width, {}, {}};
    std::memcpy(result.attributes, font.attributes, sizeof(result.attributes));
    const char16_t* end = std::char_traits<char16_t>::find(font.face, std::size(font.face), u'\0');
    CopyText(result.face, std::size(result.face), ToUtf8({font.face, end ? end : std::end(font.face)}));
    return result;
}

FontRecord ToRecord(const FontRecordA& font) {
    FontRecord result = {font.height, font.width, {}, {}};
    std::memcpy(result.attributes, font.attributes, sizeof(result.attributes));
    CopyText(result.face, std::size(result.face),
             ToUtf16({font.face, strnlen(font.face, sizeof(font.face))}));
    return result;
}

} // namespace

Word FontDesc::Handle(const Call& call) {
    switch (call.message) {
    case kFontGetA: {
        static FontRecordA answer;
        answer = ToRecordA(record);
        return call.Answer(kFontGetA, &answer);
    }
    case kFontSetA:
        if (const FontRecordA* wanted = call.B(kFontSetA))
            record = ToRecord(*wanted);
        return call.B(kFontSetA) != nullptr;
    case kFontGet:
        return call.Answer(kFontGet, &record);
    case kFontSet:
        if (const FontRecord* wanted = call.B(kFontSet))
            record = *wanted;
        return call.B(kFontSet) != nullptr;
    }
    return call.Base();
}
