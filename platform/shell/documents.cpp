#include "platform/shell/documents.h"

#include "platform/drawing/desktop.h"
#include "platform/errors.h"
#include "platform/kernel/paths.h"
#include "platform/system/text.h"

#include <QDesktopServices>
#include <QElapsedTimer>
#include <QProcess>
#include <QUrl>

#include <unistd.h>

namespace {

constexpr intptr_t kNoProgram = 31;

// The desktop's opener runs on by itself, also after this program's end. It says how it went when it ends;
// some end only with the program that they have started, whose end says nothing.
bool StartOpener(const QString& path, std::function<void()> onFailed) {
    constexpr qint64 kLongestSearch = 10'000; // milliseconds
    QElapsedTimer since;
    since.start();
    auto* opener = new QProcess;
    opener->setStandardInputFile(QProcess::nullDevice());
    opener->setStandardOutputFile(QProcess::nullDevice());
    opener->setStandardErrorFile(QProcess::nullDevice());
    opener->setChildProcessModifier([] { setsid(); });
    QObject::connect(opener, &QProcess::finished, [=](int code, QProcess::ExitStatus) {
        if (code != 0 && since.elapsed() < kLongestSearch)
            onFailed();
        opener->deleteLater();
    });
    opener->start(QStringLiteral("xdg-open"), {path});
    const bool isStarted = opener->waitForStarted();
    if (!isStarted)
        delete opener;
    return isStarted;
}

intptr_t Open(const WCHAR* file, const std::function<void()>& onFailed) {
    if (!file || file[0] != u'/' || !PathFileExistsW(file))
        return ERROR_FILE_NOT_FOUND;
    if (!StartDesktop())
        return kNoProgram;
    const QString path = QString::fromUtf16(file);
    // Qt knows the browsers that serve where the desktop has no opener.
    const bool opened = StartOpener(path, onFailed) || QDesktopServices::openUrl(QUrl::fromLocalFile(path));
    return opened ? kLastShellError + 1 : kNoProgram;
}

} // namespace

intptr_t ShellExecuteW(HWND, const WCHAR* verb, const WCHAR* file, const WCHAR*, const WCHAR*, int) {
    return !verb || SameIgnoringCase(verb, u"open") ? Open(file, [] {}) : kNoProgram;
}

void OpenDocument(const std::u16string& path, std::function<void()> onFailed) {
    if (Open(path.c_str(), onFailed) <= kLastShellError)
        onFailed();
}
