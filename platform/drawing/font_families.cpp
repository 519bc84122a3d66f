/*
 * Lists the desktop's font families to a callback, each name in an otherwise zeroed LOGFONTW. The
 * families come from QFontDatabase, and one with East Asian writing is offered a second time at
 * once, under its "@" name.
 */
#include "platform/drawing/font_families.h"

#include "platform/drawing/desktop.h"
#include "platform/system/text.h"

#include <QFontDatabase>
#include <QStringList>

static bool HasEastAsianLetters(const QString& family) {
    const QList<QFontDatabase::WritingSystem> systems = QFontDatabase::writingSystems(family);
    return systems.contains(QFontDatabase::SimplifiedChinese) ||
           systems.contains(QFontDatabase::TraditionalChinese) || systems.contains(QFontDatabase::Japanese) ||
           systems.contains(QFontDatabase::Korean);
}

int EnumFontFamiliesExW(HDC, const LOGFONTW*, FONTENUMPROCW callback, LPARAM user, DWORD) {
    StartDesktop();
    int answer = 1;
    const auto offer = [&](const QString& name, DWORD type) {
        // After an answer of 0 the loop runs on but offers nothing more, so the 0 stays the
        // result. The "@" counts towards the length: a name may fit alone and be skipped with it.
        if (answer == 0 || name.size() >= LF_FACESIZE)
            return;
        LOGFONTW font = {};
        const TEXTMETRICW metrics = {};
        CopyText(font.lfFaceName, LF_FACESIZE, name.toStdU16String());
        answer = callback(&font, &metrics, type, user);
    };
    for (const QString& family : QFontDatabase::families()) {
        const DWORD type = QFontDatabase::isSmoothlyScalable(family) ? TRUETYPE_FONTTYPE : 0;
        offer(family, type);
        if (HasEastAsianLetters(family))
            offer(u'@' + family, type);
    }
    return answer;
}
