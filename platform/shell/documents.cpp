#include "platform/shell/documents.h"

#include "platform/drawing/desktop.h"
#include "platform/errors.h"
#include "platform/kernel/paths.h"
#include "platform/system/text.h"

#include <QDesktopServices>
#include <QProcess>
#include <QUrl>

intptr_t ShellExecuteW(HWND, const WCHAR* verb, const WCHAR* file, const WCHAR*, const WCHAR*, int) {
    constexpr intptr_t kNoProgram = 31;
    if (!file || file[0] != u'/' || !PathFileExistsW(file))
        return ERROR_FILE_NOT_FOUND;
    if ((verb && !SameIgnoringCase(verb, u"open")) || !StartDesktop())
        return kNoProgram;
    const QString path = QString::fromUtf16(file);
    // Qt knows the browsers that serve where the desktop has no opener.
    const bool opened =
        QProcess::startDetached("xdg-open", {path}) || QDesktopServices::openUrl(QUrl::fromLocalFile(path));
    return opened ? kLastShellError + 1 : kNoProgram;
}
