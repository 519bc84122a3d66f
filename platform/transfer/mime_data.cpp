// Files travel as a list of file addresses. That they were cut, not copied, the two families of file managers
// each say in a format of their own.
#include "platform/transfer/mime_data.h"
#include "platform/system/text.h"

#include <QSysInfo>

namespace {

const QLatin1String kAddresses("text/uri-list");
const QLatin1String kCopiedFiles("x-special/gnome-copied-files"); // "copy" or "cut", then the addresses
const QLatin1String kCutMark("application/x-kde-cutselection");   // "1" or "0"

// By bytes, not through QUrl: names need not be valid UTF-8.
QByteArray ToAddress(const std::u16string& path) {
    return "file://" + QByteArray::fromStdString(ToHostPath(path).native()).toPercentEncoding("/");
}

// Empty for all but a file of this machine.
std::u16string ToPath(QByteArray address) {
    const QByteArray scheme = "file:";
    // Only the scheme is compared without regard to case; the path keeps its letters as they came.
    if (address.left(scheme.size()).toLower() != scheme) {
        return {};
    }
    address.remove(0, scheme.size());
    if (address.startsWith("//")) {
        // Looks for the slash that ends the host: "//localhost/c" has it at 11, so the host is
        // "localhost" and "/c" remains.
        const qsizetype root = address.indexOf('/', 2);
        const QByteArray host = address.mid(2, root - 2);
        if (root < 0 ||
            !(host.isEmpty() || host == "localhost" || host == QSysInfo::machineHostName().toUtf8())) {
            return {};
        }
        address.remove(0, root);
    }
    // Decoding comes before the last checks, since "%00" turns into a zero byte only here, and
    // such a path is refused.
    const QByteArray path = QByteArray::fromPercentEncoding(address);
    return path.startsWith('/') && !path.contains('\0') ? FromHostPath(path.toStdString()) : std::u16string();
}

std::vector<std::u16string> ToPaths(const QByteArray& list) {
    std::vector<std::u16string> paths;
    // Serves both list formats: remarks and the leading "copy" or "cut" are no file addresses, so
    // ToPath answers empty and they drop out.
    for (QByteArray line : list.split('\n')) {
        while (line.endsWith('\r') || line.endsWith('\0')) {
            line.chop(1);
        }
        if (std::u16string path = ToPath(line); !path.empty()) {
            paths.push_back(std::move(path));
        }
    }
    return paths;
}

} // namespace

// All formats are written here, once; changes to the object after this don't reach them.
OfferedData::OfferedData(IDataObject* object) : object_(InterfaceRef<IDataObject>::Keep(object)) {
    QByteArrayList addresses;
    for (const std::u16string& path : FilesOf(object)) {
        addresses.push_back(ToAddress(path));
    }
    if (!addresses.isEmpty()) {
        const bool isCut = EffectOf(object, CFSTR_PREFERREDDROPEFFECT) & DROPEFFECT_MOVE;
        setData(kAddresses, addresses.join("\r\n") + "\r\n");
        setData(kCopiedFiles, (isCut ? "cut\n" : "copy\n") + addresses.join('\n'));
        setData(kCutMark, isCut ? "1" : "0");
    }
    // Text is copied into whole characters, so an odd last byte is dropped. The QString ends at
    // the first zero, which keeps the terminator out of it.
    if (const std::string bytes = BytesOf(object, CF_UNICODETEXT); !bytes.empty()) {
        std::u16string text(bytes.size() / sizeof(char16_t), 0);
        bytes.copy(reinterpret_cast<char*>(text.data()), text.size() * sizeof(char16_t));
        setText(QString::fromUtf16(text.c_str()));
    }
}

InterfaceRef<IDataObject> ToDataObject(const QMimeData* offered) {
    // Once LetObjectGo was called, Object() is null and the formats below are read instead.
    if (const auto* own = dynamic_cast<const OfferedData*>(offered); own && own->Object()) {
        return InterfaceRef<IDataObject>::Keep(own->Object());
    }
    auto data = InterfaceRef<IDataObject>::Take(new StoredData);
    if (!offered) {
        return data;
    }
    const auto read = [&](QLatin1String format) {
        return offered->hasFormat(format) ? offered->data(format) : QByteArray();
    };
    // This format wins over the plain address list when it holds anything, because it may also say
    // "cut". Either mark is enough for a move.
    const QByteArray copied = read(kCopiedFiles);
    if (const auto paths = ToPaths(copied.isEmpty() ? read(kAddresses) : copied); !paths.empty()) {
        const bool isCut = copied.startsWith("cut") || read(kCutMark) == "1";
        SetFiles(data, paths);
        SetEffect(data, CFSTR_PREFERREDDROPEFFECT, isCut ? DROPEFFECT_MOVE : DROPEFFECT_COPY);
    } else if (offered->hasText()) {
        const std::u16string text = offered->text().toStdU16String();
        // One character more than the text is stored, for the terminating zero: "ab" takes 6
        // bytes.
        SetBytes(data, CF_UNICODETEXT,
                 {reinterpret_cast<const char*>(text.c_str()), (text.size() + 1) * sizeof(char16_t)});
    }
    return data;
}
