#include "app/shell/frame/instances.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/settings.h"
#include "app/shell/frame/main_frame.h"
#include "platform/errand.h"
#include "platform/errors.h"
#include "platform/kernel/paths.h"
#include "platform/kernel/threads.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/shared_windows.h"

#include <algorithm>
#include <set>

namespace {

constexpr char16_t kInstanceMutex[] = u"Seamweave $";

constexpr DWORD kPauseMilliseconds = 50;

// The folder is looked up on the disk, where ".." behind a link leads elsewhere than in the text.
std::u16string AbsolutePath(const std::u16string& argument) {
    std::error_code error;
    const std::filesystem::path path = std::filesystem::absolute(ToHostPath(argument), error);
    std::filesystem::path folder;
    if (argument.find(u"..") != argument.npos)
        folder = RunErrand(
                     FromHostPath(path), {},
                     [](const std::filesystem::path& folder) {
                         std::error_code failure;
                         return std::filesystem::weakly_canonical(folder, failure);
                     },
                     path.parent_path())
                     .value_or(std::filesystem::path());
    return FromHostPath(folder.empty() ? path.lexically_normal() : folder / path.filename());
}

bool IsFolder(const std::u16string& path) {
    const auto ask = [](const std::u16string& path) -> bool { return PathIsDirectoryW(path.c_str()); };
    return RunErrand(path, {kGlance}, ask, path).value_or(false);
}

HANDLE firstInstance = nullptr; // the mutex, which the first process keeps until it ends

bool BecomeFirstInstance() {
    const HANDLE mutex = CreateMutexW(nullptr, TRUE, kInstanceMutex);
    if (GetLastError() != ERROR_ALREADY_EXISTS) {
        firstInstance = mutex;
        return true;
    }
    CloseHandle(mutex);
    return false;
}

} // namespace

std::vector<std::u16string> FilesOfCommandLine(const std::vector<std::u16string>& arguments) {
    std::vector<std::u16string> files;
    std::set<std::u16string> pictures; // without their endings
    for (size_t i = 0; i < arguments.size(); i++) {
        const std::u16string& argument = arguments[i];
        if (argument == u"-session") { // a desktop starts again what was open at the logout
            i++;                       // and tells the number of that
            continue;
        }
        const std::u16string path = AbsolutePath(argument.substr(0, argument.find_last_not_of(u'/') + 1));
        if (path.empty())
            continue;
        files.push_back(path);
        if (IsSupportedPictureExtension(FindExtension(path)))
            pictures.insert(WithoutExtension(path));
    }
    std::erase_if(files, [&](const std::u16string& file) {
        return !IsSupportedPictureExtension(FindExtension(file)) &&
               (pictures.contains(WithoutExtension(file)) || IsFolder(file));
    });
    return files;
}

bool CheckSingleInstance(const std::vector<std::u16string>& arguments) {
    const std::vector<std::u16string> files = FilesOfCommandLine(arguments);
    const auto store = [&] { return files.empty() || SaveHandOver(files); };
    if (BecomeFirstInstance()) {
        TakeHandOver(); // what still waited when the program was killed, and nobody asks for now
        store();
        return false;
    }
    // Without a picture, what is open there stays.
    const bool hasPictures = std::ranges::any_of(
        files, [](const std::u16string& file) { return IsSupportedPictureExtension(FindExtension(file)); });
    const std::u16string title = GetSkinString(kStringProductName);
    bool isTold = false, isStored = false;
    // However long the other one doesn't react, or takes to finish its start or its end.
    do {
        if (const HWND running = FindWindowW(kMainFrameClass, title.c_str())) {
            const bool isFirstTry = !std::exchange(isTold, true);
            if (isFirstTry)
                SetForegroundWindow(running);
            if (!isStored && (isFirstTry || !HasHandOver())) // to try writes the settings
                isStored = !hasPictures || store();
            if (HasHandOver())
                PostMessageW(running, kMessageHandOver, IsHandOverKept(), 0);
        }
        if (isStored && (!hasPictures || IsHandOverKept() || !HasHandOver()))
            return true;
        Sleep(kPauseMilliseconds);
    } while (!BecomeFirstInstance());
    KeepHandOver(); // those of another start that waited as well, or its own
    if (!isStored)
        store();
    return false;
}

void LetNextInstanceStart() {
    if (const HANDLE mutex = std::exchange(firstInstance, nullptr))
        CloseHandle(mutex);
}
