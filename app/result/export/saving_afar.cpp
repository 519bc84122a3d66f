/*
 * Writes to a near disk first when the wanted one does not answer at once, then carries the files
 * over. The caller's `write` fills a NearFolder; a Delivery copies its contents while the export
 * reads Percent for the progress. Shared pointers keep folder and counters alive for a thread that
 * was left behind, and the atomics let both sides use the counters and the cancel flag.
 */
#include "app/result/export/saving_afar.h"

#include "app/result/publish/export_files.h"
#include "app/result/publish/export_progress.h"
#include "app/shell/base/paths.h"
#include "platform/background_threads.h"
#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/kernel/folders.h"
#include "platform/kernel/mounts.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <memory>
#include <vector>

namespace {

namespace fs = std::filesystem;

// Goes with all that is in it.
class NearFolder {
public:
    NearFolder() {
        char folder[MAX_PATH] = {};
        GetTempPathA(MAX_PATH, folder);
        std::string name = std::string(folder) + "save-XXXXXX";
        // mkdtemp puts a unique ending in place of the six X and creates the folder. If it fails,
        // `path_` stays empty, HasRoomFor answers no and the destructor removes nothing.
        if (mkdtemp(name.data()))
            path_ = name;
    }
    NearFolder(const NearFolder&) = delete;
    ~NearFolder() {
        std::error_code error;
        if (!path_.empty())
            fs::remove_all(path_, error);
    }
    const fs::path& Path() const { return path_; }
    bool HasRoomFor(uint64_t bytes) const {
        std::error_code error;
        // When `space` fails it reports the largest number as available, so the error must be
        // looked at after the comparison.
        return !path_.empty() && fs::space(path_, error).available > bytes && !error;
    }

private:
    fs::path path_;
};

// What was written, on its way.
class Delivery {
public:
    Delivery(std::shared_ptr<NearFolder> from, std::u16string to)
        : from_(std::move(from)), to_(std::move(to)) {}

    // Throws as exports do. What was not delivered whole is taken back.
    void Run() {
        // Sorted below by the number of path elements: /tmp/save-a/p/1.jpg has five and goes
        // before /tmp/save-a/x.html with four.
        std::vector<fs::path> files;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(from_->Path()))
            if (entry.is_regular_file()) {
                files.push_back(entry.path());
                bytes_ += entry.file_size();
            }
        // Those in folders first: a page comes after its pictures.
        std::ranges::sort(files, std::greater(),
                          [](const fs::path& path) { return std::distance(path.begin(), path.end()); });
        ProvisionalFiles made;
        for (const fs::path& file : files) {
            const std::u16string target = JoinPath(to_, FromHostPath(fs::relative(file, from_->Path())));
            CheckPathLength(target);
            // The result is ignored because the folder may well exist already.
            CreateDirectoryW(made.Expect(FolderOfPath(target)).c_str(), nullptr);
            Copy(file, made.Expect(target));
        }
        made.Keep();
    }
    // The 1 prevents a division by zero while nothing is counted yet. 3 MB of 12 give 25.
    int Percent() const { return static_cast<int>(100 * done_ / std::max<uint64_t>(bytes_, 1)); }
    void Cancel() { isCancelled_ = true; }

private:
    void Copy(const fs::path& from, const std::u16string& to) {
        constexpr uint64_t kBytesAtOnce = 1 << 20;
        const FileStream source(zelIOCreateStdStream(FromHostPath(from).c_str(), kStreamReadOnly));
        ExportFile target(to);
        std::vector<uint8_t> piece(kBytesAtOnce);
        // Each step subtracts what the last piece held: 2.5 MiB go as 1, 1 and 0.5. An empty file
        // skips the loop and is still put in place.
        for (uint64_t left = fs::file_size(from); left > 0; left -= piece.size()) {
            if (isCancelled_)
                throw CodedError(kExportCancelled);
            piece.resize(std::min(left, kBytesAtOnce));
            if (!source || source->read(source.get(), piece.data(), piece.size()) != piece.size())
                FailExport(kStringSaveFailed);
            target.Write(piece);
            done_ += piece.size();
        }
        target.PutInPlace();
    }

    const std::shared_ptr<NearFolder> from_;
    const std::u16string to_;
    std::atomic<uint64_t> bytes_ = 0, done_ = 0;
    std::atomic<bool> isCancelled_ = false;
};

} // namespace

bool WriteByWayOfNearDisk(const std::u16string& path, uint64_t mostBytes,
                          const std::function<bool(const std::u16string& path)>& write) {
    if (AnswersAt(ToHostPath(path)) == DiskAnswers::kAtOnce)
        return write(path);
    const auto folder = std::make_shared<NearFolder>();
    if (!folder->HasRoomFor(mostBytes))
        return write(path);
    // Keeps the file's name, as `write` may choose the format by its ending.
    const fs::path nearby = folder->Path() / ToHostPath(FileNameOfPath(path));
    NoteUnfinishedFile(nearby);
    if (!write(FromHostPath(nearby)))
        return false;
    return RunExport([&](ExportProgress& progress) {
        const auto delivery = std::make_shared<Delivery>(folder, FolderOfPath(path));
        // Cancels on every way out, also by an exception, so a copy still running stops before its
        // next piece.
        const struct Leaving {
            ~Leaving() { delivery.Cancel(); }
            Delivery& delivery;
        } leaving{*delivery};
        // The work holds its own share of the delivery, and through it the folder; the progress
        // uses references.
        if (!WorkOnDisk(
                {path}, [=] { delivery->Run(); }, [&] { progress.Set(delivery->Percent()); }))
            FailExport(kStringSaveFailed);
    });
}
