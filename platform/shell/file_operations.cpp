// The talk with the user around copying, moving and deleting.
#include "platform/shell/file_operations.h"

#include "platform/kernel/kernel_objects.h"
#include "platform/kernel/mounts.h"
#include "platform/kernel/paths.h"
#include "platform/shell/common_dialogs.h"
#include "platform/shell/file_job.h"
#include "platform/shell/file_progress.h"
#include "platform/system/text.h"

#include <vector>

namespace {

using Path = FileJob::Path;

// Empty when one of them is not the absolute path of something in a folder.
std::vector<Path> SourcesOf(const WCHAR* list) {
    // The list is a run of strings that ends with an empty one; the + 1 steps over each string's
    // zero. "/a", "/b/" and the empty string give /a and /b. A null list gives no sources.
    std::vector<Path> sources;
    for (const WCHAR* text = list; text && *text; text += lstrlenW(text) + 1) {
        Path path = ToHostPath(text);
        if (!path.has_filename()) // with its separator, a link would mean the folder behind it
            path = path.parent_path();
        // One bad entry empties the whole result, so the caller refuses the operation before any
        // file is touched.
        if (!path.is_absolute() || !PathIsFileSpecW(FromHostPath(path.filename()).c_str()))
            return {};
        sources.push_back(std::move(path));
    }
    return sources;
}

// Names the file when there is one and gives the number when there are more. Deleting for good
// warns and has No as its default button; the trash, which can be undone, only asks.
bool MayDelete(const SHFILEOPSTRUCTW& operation, const std::vector<Path>& sources) {
    if (operation.fFlags & FOF_NOCONFIRMATION)
        return true;
    const bool trashes = operation.fFlags & FOF_ALLOWUNDO;
    const std::u16string question =
        sources.size() == 1 ? TextOf(trashes ? ShellText::kAskTrash : ShellText::kAskDelete,
                                     FromHostPath(sources[0].filename()))
                            : TextOf(trashes ? ShellText::kAskTrashMany : ShellText::kAskDeleteMany,
                                     ToUtf16(std::to_string(sources.size())));
    return ShowShellMessage(operation.hwnd, question,
                            MB_YESNO | (trashes ? MB_ICONQUESTION : MB_ICONWARNING | MB_DEFBUTTON2)) == IDYES;
}

// Run gives false when it stopped waiting for the work, which then counts as cancelled like any
// other. The work may still be running at that moment, so it has to own all it uses: the callers
// capture copies and shared pointers, no references.
void RunOrLeave(FileProgress& progress, std::u16string where, std::function<void()> work) {
    if (!progress.Run(std::move(where), std::move(work)))
        throw FileJob::Failure{{}, ECANCELED};
}

void Delete(const SHFILEOPSTRUCTW& operation, const std::vector<Path>& sources) {
    if (!MayDelete(operation, sources))
        throw FileJob::Failure{{}, ECANCELED};
    const bool trashes = operation.fFlags & FOF_ALLOWUNDO;
    const auto progress = std::make_shared<FileProgress>(operation.hwnd, ShellText::kDeleting);
    RunOrLeave(*progress, FromHostPath(sources[0]), [=] {
        for (const Path& source : sources) {
            // The order matters: the user's cancel comes first, then the check for mounts, and
            // only then is something removed. The first error ends the loop; sources before it
            // stay deleted.
            const int error = !progress->GoOn(source, 0) ? ECANCELED
                              : HoldsMount(source) ? EBUSY // the disk's pictures would go with the folder
                              : trashes
                                  ? MoveToTrash(source)
                                  : DeleteForGood(source, std::bind_front(&FileProgress::GoOn, progress));
            if (error)
                throw FileJob::Failure{source, error};
        }
    });
}

void CopyOrMove(SHFILEOPSTRUCTW& operation, const std::vector<Path>& sources) {
    const bool moves = operation.wFunc == FO_MOVE;
    const auto progress =
        std::make_shared<FileProgress>(operation.hwnd, moves ? ShellText::kMoving : ShellText::kCopying);
    const auto ask = [=](ShellText question, const Path& path) {
        // This is called from within the work, and Ask brings the question to the waiting thread.
        // Any answer but Yes and No, such as a closed box, cancels the job.
        const int answer = progress->Ask(question, path, MB_YESNOCANCEL | MB_ICONWARNING | MB_DEFBUTTON2);
        return answer == IDYES  ? FileJob::Reply::kYes
               : answer == IDNO ? FileJob::Reply::kNo
                                : FileJob::Reply::kCancel;
    };
    const auto job = std::make_shared<FileJob>(moves, operation.fFlags & FOF_RENAMEONCOLLISION, ask,
                                               std::bind_front(&FileProgress::GoOn, progress));
    const Path folder = ToHostPath(operation.pTo);
    RunOrLeave(*progress, u"", [=] { // either disk may fall silent
        // All sources are counted before the first is put, so the bar has its full length from the
        // start, and a failure in counting comes before any change.
        uint64_t bytes = 0;
        for (const Path& source : sources)
            bytes += job->BytesToCopy(source, folder);
        progress->Expect(bytes);
        for (const Path& source : sources)
            job->PutInto(source, folder);
    });
    // The work has ended here, so the job can be read without a lock. A Failure thrown in the work
    // comes out of Run and skips these lines.
    operation.fAnyOperationsAborted = job->LeftSomethingOut();
    // Told only now, since such a name doesn't stop the other files.
    if (job->Unnameable())
        throw *job->Unnameable();
}

ShellText FailureText(const SHFILEOPSTRUCTW& operation) {
    if (operation.wFunc == FO_DELETE)
        return operation.fFlags & FOF_ALLOWUNDO ? ShellText::kNotTrashed : ShellText::kNotDeleted;
    return operation.wFunc == FO_MOVE ? ShellText::kNotMoved : ShellText::kNotCopied;
}

bool IsValid(const SHFILEOPSTRUCTW& operation) {
    const bool needsTarget = operation.wFunc == FO_MOVE || operation.wFunc == FO_COPY;
    return needsTarget ? operation.pTo && *operation.pTo == u'/' : operation.wFunc == FO_DELETE;
}

} // namespace

int SHFileOperationW(SHFILEOPSTRUCTW* operation) {
    // A null operation gives no sources, and so IsValid never gets to dereference it.
    const std::vector<Path> sources = SourcesOf(operation ? operation->pFrom : nullptr);
    if (sources.empty() || !IsValid(*operation))
        return ERROR_INVALID_PARAMETER;
    operation->fAnyOperationsAborted = FALSE;
    try {
        if (operation->wFunc == FO_DELETE)
            Delete(*operation, sources);
        else
            CopyOrMove(*operation, sources);
        return 0;
    } catch (const FileJob::Failure& failure) {
        // A cancel returns 0 like a success; only the flag tells the caller about it.
        if (failure.error == ECANCELED) {
            operation->fAnyOperationsAborted = TRUE;
            return 0;
        }
        if (!(operation->fFlags & FOF_NOERRORUI))
            ShowShellError(operation->hwnd, FailureText(*operation), failure.path, failure.error);
        // Comes after the message, as showing that could change the last error.
        SetLastErrorFromHost(failure.error);
        return static_cast<int>(GetLastError());
    }
}
