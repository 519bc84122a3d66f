// The trash that all programs of the desktop share: in the user's data folder, and one at the top of every
// other file system. Beside each file lies a note on where it came from, by which file managers put it back.
#include "platform/errand.h"
#include "platform/kernel/file_replacement.h"
#include "platform/kernel/mounts.h"
#include "platform/shell/file_operations.h"
#include "platform/shell/shell_private.h"
#include "platform/system/text.h"

#include <QDateTime>
#include <QFile>
#include <QStandardPaths>

#include <algorithm>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

using Path = std::filesystem::path;

constexpr char kNoteEnding[] = ".trashinfo";
// Leaves room for a number and the note's ending.
constexpr size_t kLongestName = 230;

// With the usual data folder this is ~/.local/share/Trash. The folder need not exist yet.
Path HomeTrash() {
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    return Path(QFile::encodeName(data).toStdString()) / "Trash";
}

// User 1000 gets ".Trash-1000". The effective user counts, as in IsOwnFolder, or a folder just
// made could be refused.
std::string OwnTrashName() {
    return ".Trash-" + std::to_string(geteuid());
}

// Of the path, or of the nearest folder above it that exists.
dev_t DeviceOf(const Path& path) {
    struct stat status = {};
    // The climb ends at the root, which has no relative part; should even that fail, the zeroed
    // status answers 0.
    return stat(path.c_str(), &status) == 0 || !path.has_relative_path() ? status.st_dev
                                                                         : DeviceOf(path.parent_path());
}

// Climbs until the parent lies on another device: from /media/disk/a/b, with a disk mounted at
// /media/disk, it stops at /media/disk.
Path TopOfFileSystem(Path folder) {
    while (folder.has_relative_path() && DeviceOf(folder.parent_path()) == DeviceOf(folder))
        folder = folder.parent_path();
    return folder;
}

// On a shared disk somebody else may have put a link or a folder of theirs in its place.
bool IsOwnFolder(const struct stat& status) {
    return S_ISDIR(status.st_mode) && status.st_uid == geteuid();
}

// A folder that is already there is fine if it passes the check. lstat looks at the entry itself,
// so a link is refused with EACCES even when it leads to a folder of the user's.
int MakeOwnFolder(const Path& folder) {
    struct stat status;
    if ((mkdir(folder.c_str(), S_IRWXU) != 0 && errno != EEXIST) || lstat(folder.c_str(), &status) != 0)
        return errno;
    return IsOwnFolder(status) ? 0 : EACCES;
}

int WriteNote(const Path& note, const Path& origin) {
    // Slashes stay, other special bytes are escaped: "/a b" is written as "/a%20b".
    const QByteArray text =
        "[Trash Info]\nPath=" + QByteArray(origin.c_str()).toPercentEncoding("/") +
        "\nDeletionDate=" + QDateTime::currentDateTime().toString("yyyy-MM-ddThh:mm:ss").toLatin1() + "\n";
    // O_EXCL makes the note claim the name: if another program has it, this fails with EEXIST and
    // PutInto tries the next number.
    const int file = open(note.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (file < 0)
        return errno;
    // A short write or a failed close leaves no half note behind; ENOSPC stands for both.
    const bool isWritten = write(file, text.data(), static_cast<size_t>(text.size())) == text.size();
    if (close(file) == 0 && isWritten)
        return 0;
    unlink(note.c_str());
    return ENOSPC;
}

// The outer folder comes first in the list, since mkdir makes no parents. The note is written
// before the file moves, so a file never arrives in the trash without one.
int PutInto(const Path& trash, const Path& path, const Path& origin) {
    for (const Path& folder : {trash, trash / "files", trash / "info"})
        if (const int error = MakeOwnFolder(folder))
            return error;
    for (int number = 1;; number++) {
        // 230 bytes and the 10 of the ending make 240, which leaves 15 for the number under the
        // usual limit of 255.
        const Path name = NumberedName(path.filename().native().substr(0, kLongestName), number, false);
        const Path note = trash / "info" / (name.native() + kNoteEnding);
        int error = WriteNote(note, origin);
        // The last moment to give up: the file is still in its old place, and only the note has to
        // go.
        if (!error && IsGivenUp()) {
            unlink(note.c_str());
            return ECANCELED;
        }
        if (!error && !RenameToNewName(path, trash / "files" / name)) {
            // Kept before unlink, which may set errno itself.
            error = errno;
            unlink(note.c_str());
        }
        // Only a taken name, in either folder, leads to another round; success and other errors
        // end the loop.
        if (error != EEXIST)
            return error;
    }
}

} // namespace

int MoveToTrash(const Path& path) {
    std::error_code error;
    // Only the parent is resolved. If the last part is a link, the link itself goes to the trash
    // and not what it points to.
    const Path folder = std::filesystem::canonical(path.parent_path(), error);
    if (error)
        return error.value();
    const Path whole = folder / path.filename(), home = HomeTrash();
    // A rename cannot cross file systems, so the home trash serves only files on its own device.
    // DeviceOf also answers while that trash has yet to be made.
    if (DeviceOf(folder) == DeviceOf(home)) {
        // PutInto makes the trash folder but none above it.
        std::filesystem::create_directories(home.parent_path(), error);
        return PutInto(BehindLinks(home), whole, whole);
    }
    const Path top = TopOfFileSystem(folder);
    // On other disks the note holds a path relative to the top, so it stays true wherever the disk
    // is mounted: /media/disk/a/b.txt is noted as a/b.txt.
    return PutInto(top / OwnTrashName(), whole, whole.lexically_relative(top));
}

std::vector<Path> FoldersOfTrash() {
    std::vector<Path> onDisks, folders = {HomeTrash() / "files"};
    for (const Mount& mount : Mounts())
        onDisks.push_back(Path(mount.folder) / OwnTrashName());
    const auto found =
        AskAboutEach(onDisks, {kGlance, [] { return true; }}, FromHostPath, [](const Path& trash) {
            struct stat status;
            return lstat(trash.c_str(), &status) == 0 && IsOwnFolder(status) ? std::optional(status.st_dev)
                                                                             : std::nullopt;
        });
    std::vector<dev_t> devices; // one may be mounted in several places
    for (size_t i = 0; i < found.size(); i++) {
        // Two layers become one: no answer from the disk, and no folder of the user's own there.
        // The index ties each answer to its path in onDisks.
        const auto device = found[i].value_or(std::nullopt);
        if (!device || std::ranges::count(devices, *device))
            continue;
        devices.push_back(*device);
        folders.push_back(onDisks[i] / "files");
    }
    return folders;
}

// Takes the trash itself or its "files" folder, for both kinds of trash.
BOOL PathIsTrashW(const WCHAR* text) {
    Path path = ToHostPath(text ? text : u"");
    if (path.filename() == "files")
        path = path.parent_path();
    // The name alone is not enough: the folder must lie at the top of its file system. Without an
    // answer the empty optional equals no path, and the result is FALSE.
    if (path.filename() == OwnTrashName())
        return RunErrand(FromHostPath(path), {kGlance}, TopOfFileSystem, path) == path.parent_path();
    return path.filename() == "Trash" && path == HomeTrash();
}
