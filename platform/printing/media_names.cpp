/*
 * Turns keywords such as "na_letter_8.5x11in" into titles for people. PaperTitle has TitleOfSize
 * split the keyword into family, name and measures. That yields a series name, a bare size or a
 * name from TitleOfName, with KeywordTitle as the way out for what no rule or table knows.
 * Language affects the names and the decimal sign.
 */
#include "platform/printing/media_names.h"
#include "platform/shell/shell_private.h"
#include "platform/system/language.h"
#include "platform/system/text.h"

#include <QRegularExpression>

#include <algorithm>

static std::u16string TitleOfName(const QString& name) {
    static constexpr std::pair<std::string_view, std::u16string_view> kGerman[] = {
        {"small-photo", u"Kleines Foto"},
        {"medium-photo", u"Mittleres Foto"},
        {"large-photo", u"Großes Foto"},
        {"wide-photo", u"Breites Foto"},
        {"square-photo", u"Quadratisches Foto"},
        {"business-card", u"Visitenkarte"},
        {"card", u"Karte"},
        {"invite", u"Einladung"},
        {"postcard", u"Postkarte"},
        {"roll", u"Rolle"},
        {"number-9", u"Umschlag Nr. 9"},
        {"number-10", u"Umschlag Nr. 10"},
        {"number-11", u"Umschlag Nr. 11"},
        {"number-12", u"Umschlag Nr. 12"},
        {"number-14", u"Umschlag Nr. 14"},
        {"personal", u"Umschlag Nr. 6 ¾"},
        {"italian", u"Italienischer Umschlag"},
        {"govt-letter", u"US-Behördenbrief"},
        {"govt-legal", u"US-Behördenbrief lang"}};
    // The key is the middle part of the keyword: "small-photo", not "om_small-photo_100x150mm".
    const std::string keyword = name.toStdString();
    const auto* german =
        std::ranges::find(kGerman, keyword, &std::pair<std::string_view, std::u16string_view>::first);
    // A German user still gets the keyword's own words for a name that the table lacks, so
    // "letter" gives "Letter".
    return SpeaksGerman() && german != std::end(kGerman) ? std::u16string(german->second)
                                                         : KeywordTitle(keyword);
}

static std::u16string TitleOfSize(std::string_view keyword) {
    // Open at the end, so that a suffix such as "_borderless" after the unit does not prevent a
    // match.
    static const QRegularExpression parts("^([a-z]+)_([^_]+)_([0-9.]+)x([0-9.]+)(mm|in)");
    static const QRegularExpression series("^([a-c][0-9]+|dl)$"), measures("[0-9]x[0-9]");
    const QRegularExpressionMatch match = parts.match(QString::fromUtf8(keyword.data(), std::ssize(keyword)));
    if (!match.hasMatch()) {
        return KeywordTitle(keyword);
    }
    const QString family = match.captured(1), name = match.captured(2);
    std::u16string size =
        QString("%1 x %2 %3").arg(match.captured(3), match.captured(4), match.captured(5)).toStdU16String();
    // Safe on the whole text, as the units have no dot: "8.5 x 11 in" becomes "8,5 x 11 in" where
    // the sign is a comma.
    std::ranges::replace(size, u'.', DecimalSign());
    if ((family == "iso" || family == "jis") && name.contains(series)) {
        return ((family == "jis" ? "JIS " : "") + name.toUpper()).toStdU16String();
    }
    // The name "index-4x6" already holds measures, and would say the size twice.
    if (family == "custom" || name.contains(measures)) {
        return size;
    }
    const std::u16string title = TitleOfName(name);
    // These two are known by name, so they go without a size.
    return name == "letter" || name == "legal" ? title : title + u" (" + size + u")";
}

std::u16string KeywordTitle(std::string_view keyword) {
    std::u16string text = ToUtf16(keyword);
    std::ranges::replace(text, u'-', u' ');
    if (!text.empty()) {
        text[0] = UpperCase(text[0]);
    }
    return text;
}

std::u16string PaperTitle(std::string_view keyword, bool isBorderless) {
    return isBorderless ? TextOf(ShellText::kBorderless, TitleOfSize(keyword)) : TitleOfSize(keyword);
}
