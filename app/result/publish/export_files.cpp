/*
 * Gives the exports their access to the disk. A failure to save throws through FailExport, and on
 * the way out ProvisionalFiles removes what it has listed, unless Keep has emptied the list.
 * ReadTemplate doesn't throw but answers with no bytes, which leaves the decision to its caller.
 */
#include "app/result/publish/export_files.h"

#include "app/result/publish/export_progress.h"
#include "platform/callers_patience.h"
#include "platform/kernel/folders.h"
#include "platform/kernel/paths.h"

ExportFile::ExportFile(const std::u16string& path) : file_(path.c_str()) {
    if (!file_.Stream())
        FailExport(kStringSaveFailed);
}

void ExportFile::Write(std::span<const uint8_t> bytes) {
    ZelIOStream* stream = file_.Stream();
    // A short write counts as a failure.
    if (!bytes.empty() && stream->write(stream, bytes.data(), bytes.size()) != bytes.size())
        FailExport(kStringSaveFailed);
}

void ExportFile::PutInPlace() {
    if (!file_.PutInPlace())
        FailExport(kStringSaveFailed);
}

ProvisionalFiles::~ProvisionalFiles() {
    // Goes backwards, because RemoveDirectoryW takes only an empty folder: one that was added
    // before its files has to go after them.
    const auto remove = [](const std::vector<std::u16string>& paths) {
        for (auto path = paths.rbegin(); path != paths.rend(); ++path)
            PathIsDirectoryW(path->c_str()) ? RemoveDirectoryW(path->c_str()) : DeleteFileW(path->c_str());
    };
    if (!paths_.empty())
        CleanUpForCaller(paths_.front(), remove, paths_);
}

std::u16string ProvisionalFiles::Expect(const std::u16string& path) {
    const auto isThere = [](const std::u16string& path) { return PathFileExistsW(path.c_str()) != 0; };
    // Only a clear "not there" puts the path on the list.
    if (DoForCaller(path, isThere, path) == false)
        Add(path);
    return path;
}

std::vector<uint8_t> ReadTemplate(const std::u16string& path, size_t mostBytes) {
    const FileStream file(zelIOCreateStdStream(path.c_str(), kStreamReadOnly));
    const int64_t size = file ? file->seek(file.get(), 0, SEEK_END) : 0;
    if (size <= 0 || uint64_t(size) > mostBytes)
        return {};
    std::vector<uint8_t> bytes(size);
    file->seek(file.get(), 0, SEEK_SET);
    // Half a template is as good as none.
    if (file->read(file.get(), bytes.data(), size) != size)
        bytes.clear();
    return bytes;
}

void CheckPathLength(const std::u16string& path) {
    // MAX_PATH is 260 and counts the closing zero, so 259 units are the longest path.
    if (path.size() >= MAX_PATH)
        FailExport(kStringPathTooLong);
}
