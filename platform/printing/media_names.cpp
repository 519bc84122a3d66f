#include "platform/printing/media_names.h"
#include "platform/shell/shell_private.h"
#include "platform/system/text.h"

#include <QRegularExpression>

#include <algorithm>

static std::u16string TitleOfSize(std::string_view keyword) {
    static const QRegularExpression parts("^([a-z]+)_([^_]+)_([0-9.]+)x([0-9.]+)(mm|in)");
    static const QRegularExpression series("^([a-c][0-9]+|dl)$"), measures("[0-9]x[0-9]");
    const QRegularExpressionMatch match = parts.match(QString::fromUtf8(keyword.data(), std::ssize(keyword)));
    if (!match.hasMatch()) {
        return KeywordTitle(keyword);
    }
    const QString family = match.captured(1), name = match.captured(2);
    const std::u16string size =
        QString("%1 x %2 %3").arg(match.captured(3), match.captured(4), match.captured(5)).toStdU16String();
    if ((family == "iso" || family == "jis") && name.contains(series)) {
        return ((family == "jis" ? "JIS " : "") + name.toUpper()).toStdU16String();
    }
    if (family == "custom" || name.contains(measures)) {
        return size;
    }
    const std::u16string title = KeywordTitle(name.toStdString());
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
