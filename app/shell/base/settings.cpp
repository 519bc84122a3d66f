/*
 * Loads and saves single values in one section of the user's file, and reads the set-up from a
 * second file. Text passes through IniReadString and IniWriteString, which hide line ends from the
 * format. Pictures handed over take one of two ways: SaveHandOver writes them to the file, or to
 * the queue keptHandOvers when it can't, and KeepHandOver moves them from the file to the queue.
 * TakeHandOver empties the queue before it looks in the file. These three begin with a
 * HandOverTurn.
 */
#include "app/shell/base/settings.h"

#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/texts.h"
#include "platform/kernel/files.h"
#include "platform/kernel/settings.h"
#include "platform/kernel/threads.h"
#include "platform/shell/common_dialogs.h"
#include "platform/system/text.h"

#include <algorithm>
#include <array>
#include <climits>
#include <deque>
#include <sstream>
#include <utility>

namespace {

constexpr char16_t kSection[] = u"USER";

constexpr char16_t kLastOpenFolder[] = u"lastopenfolder";
constexpr char16_t kLastTreeFolder[] = u"lastopentreefolder";
constexpr char16_t kExportPath[] = u"DefaultExportPath";
constexpr char16_t kExportQuality[] = u"LastExportQuality";
constexpr char16_t kExportType[] = u"LastExportType";
constexpr char16_t kOwnColors[] = u"CustomColors";
constexpr char16_t kHandOverCount[] = u"MONITOR_DROG_NUM";
constexpr char16_t kHandOverFile[] = u"MONITOR_DROG_FILE";
constexpr char16_t kHandOverMode[] = u"MONITOR_DROG_MODEL";

// The oldest is in front; new ones go to the back.
std::deque<HandOver> keptHandOvers; // by this process

// Starts at the same moment would mix their pictures.
class HandOverTurn {
public:
    HandOverTurn() {
        constexpr DWORD kPatience = 5000; // milliseconds
        // The result isn't looked at: after five seconds the work goes on without the turn rather
        // than hanging.
        WaitForSingleObject(mutex_, kPatience);
    }
    // A copy would close the same handle a second time.
    HandOverTurn(const HandOverTurn&) = delete;
    ~HandOverTurn() { CloseHandle(mutex_); }

private:
    const HANDLE mutex_ = CreateMutexW(nullptr, FALSE, u"Seamweave pictures");
};

std::u16string GetStitchSetPath() {
    return GetProgramFolder() + u"Stitch.set";
}

int IniReadInt(const char16_t* key, int standard, const std::u16string& file = GetUserIniPath()) {
    return static_cast<int>(GetPrivateProfileIntW(kSection, key, standard, file.c_str()));
}

// A value has one line, and a path may have several. No path needs two separators in a row.
constexpr std::pair<std::u16string_view, std::u16string_view> kLineEnds[] = {{u"\n", u"//n"},
                                                                             {u"\r", u"//r"}};

std::u16string IniReadString(const std::u16string& key, const std::u16string& file = GetUserIniPath()) {
    // A longer value arrives cut to this size, with its closing zero.
    char16_t value[PATH_MAX] = {};
    GetPrivateProfileStringW(kSection, key.c_str(), u"", value, std::size(value), file.c_str());
    std::u16string text = value;
    // Undoes what IniWriteString did: "a//nb" becomes a, a line feed and b again.
    for (const auto& [end, written] : kLineEnds)
        text = ReplaceAllNoCase(text, written, end);
    return text;
}

bool IniWriteString(const std::u16string& key, std::u16string text) {
    for (const auto& [end, written] : kLineEnds)
        text = ReplaceAllNoCase(text, end, written);
    return WritePrivateProfileStringW(kSection, key.c_str(), text.c_str(), GetUserIniPath().c_str());
}

bool IniWriteInt(const char16_t* key, int value) {
    return IniWriteString(key, NumberText(value));
}

// What becomes of a saved folder when its disk gives no answer.
enum class WhenSilent { kStays, kIsReplaced };

// PathsExist has three answers: yes keeps the saved folder, no gives the pictures folder, and for
// none `whenSilent` decides.
std::u16string ReadFolder(const char16_t* key, WhenSilent whenSilent, const Patience& patience = {}) {
    const std::u16string path = IniReadString(key);
    return PathsExist({path}, patience).value_or(whenSilent == WhenSilent::kStays) ? path
                                                                                   : GetMyPicturesFolder();
}

// Reads the pictures left in the user's file and marks them as taken by setting their count to 0.
// The file names themselves stay there until the next ones overwrite them. Callers hold a
// HandOverTurn, as reading and clearing are separate steps.
HandOver TakeSavedHandOver() {
    HandOver taken;
    const int count = IniReadInt(kHandOverCount, 0);
    if (count <= 0)
        return taken;
    taken.mode = IniReadInt(kHandOverMode, 0);
    for (int index = 0; index < count; index++) {
        std::u16string file = IniReadString(kHandOverFile + NumberText(index));
        // A gap ends the list, even if the count promised more.
        if (file.empty())
            break;
        taken.files.push_back(std::move(file));
    }
    if (!IniWriteInt(kHandOverCount, 0))
        return {}; // they would come again and again
    // SaveHandOver writes no mode, so one left here would also apply to the next pictures.
    IniWriteInt(kHandOverMode, 0);
    return taken;
}

} // namespace

std::u16string GetUserIniPath() {
    const std::u16string folder = GetUserDataFolder();
    // Without a user folder the path is empty too, not a bare file name relative to wherever the
    // program runs.
    return folder.empty() ? folder : folder + u"Seamweave.ini";
}

void EnsureIniUnicodeMark() {
    constexpr std::array<uint8_t, 2> kMark = {0xFF, 0xFE};
    // OPEN_ALWAYS makes a missing file. Sharing is 0, so while somebody else has it open this
    // fails and the file stays as it is.
    const HANDLE file = CreateFileW(GetUserIniPath().c_str(), GENERIC_READ | GENERIC_WRITE, 0, nullptr,
                                    OPEN_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return;
    std::array<uint8_t, 2> first = {};
    DWORD moved = 0;
    // A new file reads 0 bytes without an error, so `first` stays zero, differs from the mark and
    // gets one. When reading itself fails, nothing is overwritten.
    if (ReadFile(file, first.data(), first.size(), &moved, nullptr) && first != kMark) {
        // Reading has moved the position, and the mark belongs at the very beginning.
        SetFilePointer(file, 0, nullptr, FILE_BEGIN);
        WriteFile(file, kMark.data(), kMark.size(), &moved, nullptr);
        // Cuts the file right after the mark, so old text in another encoding doesn't follow it.
        SetEndOfFile(file);
    }
    CloseHandle(file);
}

std::u16string LoadLastOpenFolder(const Patience& patience) {
    return ReadFolder(kLastOpenFolder, WhenSilent::kIsReplaced, patience);
}

void SaveLastOpenFolder(const std::u16string& folder) {
    IniWriteString(kLastOpenFolder, folder);
}

std::u16string LoadLastTreeFolder() {
    // The caller can't choose the wait here; it is fixed at kGlance.
    return ReadFolder(kLastTreeFolder, WhenSilent::kStays, {kGlance});
}

void SaveLastTreeFolder(const std::u16string& folder) {
    IniWriteString(kLastTreeFolder, folder);
}

std::u16string LoadDefaultExportPath(const Patience& patience) {
    return ReadFolder(kExportPath, WhenSilent::kStays, patience);
}

void SaveDefaultExportPath(const std::u16string& folder) {
    IniWriteString(kExportPath, folder);
}

int LoadLastOutputSize() {
    return IniReadInt(u"lastoutputsize", 0);
}

bool LoadShowTips() {
    // A missing value counts as 1; a number other than 1 turns the tips off.
    return IniReadInt(u"bShowTips", 1) == 1;
}

int LoadLastExportQuality() {
    constexpr int kBest = 100;
    return IniReadInt(kExportQuality, kBest);
}

void SaveLastExportQuality(int quality) {
    IniWriteInt(kExportQuality, quality);
}

int LoadLastExportType() {
    return IniReadInt(kExportType, 0);
}

void SaveLastExportType(int type) {
    IniWriteInt(kExportType, type);
}

std::vector<COLORREF> LoadCustomColors() {
    constexpr COLORREF kWhite = 0xFFFFFF;
    std::vector<COLORREF> colors(kCustomColors, kWhite);
    std::istringstream saved(ToUtf8(IniReadString(kOwnColors)));
    COLORREF color = 0;
    // Stops at the first thing that isn't a number. From "255 65280" come two colours, and the
    // rest stay white.
    for (size_t index = 0; index < colors.size() && saved >> color; index++)
        colors[index] = color & kWhite;
    return colors;
}

void SaveCustomColors(const std::vector<COLORREF>& colors) {
    std::u16string line;
    for (const COLORREF color : colors)
        line += (line.empty() ? u"" : u" ") + NumberText(color);
    IniWriteString(kOwnColors, line);
}

// Hands pictures over through the user's file if it can be written and is free, else through this
// process's queue. False means that others wait in the file and these were stored nowhere, so the
// caller has to try again.
bool SaveHandOver(const std::vector<std::u16string>& files) {
    const HandOverTurn turn;
    const int waiting = IniReadInt(kHandOverCount, 0);
    // Writing the same number back changes nothing but shows whether the file can be written. If
    // not, those waiting can't be cleared either, and the new ones go to the queue.
    if (waiting > 0 && IniWriteInt(kHandOverCount, waiting)) // else nobody can take them from there
        return false;
    bool isSaved = waiting <= 0;
    for (size_t index = 0; index < files.size() && isSaved; index++)
        isSaved = IniWriteString(kHandOverFile + NumberText(static_cast<int>(index)), files[index]);
    // The count comes last: HasHandOver reads it without a turn and must not see it before the
    // names are there.
    if (!isSaved || !IniWriteInt(kHandOverCount, static_cast<int>(files.size())))
        keptHandOvers.push_back({files});
    return true;
}

bool HasHandOver() {
    return IsHandOverKept() || IniReadInt(kHandOverCount, 0) > 0;
}

bool IsHandOverKept() {
    return !keptHandOvers.empty();
}

bool KeepHandOver(const std::vector<std::u16string>& inWork) {
    const HandOverTurn turn;
    // This clears the file even if the pictures are then dropped as a repetition.
    HandOver saved = TakeSavedHandOver();
    // Only the file lists are compared, not the modes. The newest in the queue counts; `inWork`
    // does only while the queue is empty.
    if (saved.files.empty() || saved.files == (IsHandOverKept() ? keptHandOvers.back().files : inWork))
        return false;
    keptHandOvers.push_back(std::move(saved));
    return true;
}

HandOver TakeHandOver() {
    const HandOverTurn turn;
    // What is in the queue came first, so the file has to wait until the queue is empty.
    if (!IsHandOverKept())
        return TakeSavedHandOver();
    HandOver first = std::move(keptHandOvers.front());
    keptHandOvers.pop_front();
    return first;
}

const std::u16string& GetAppVersionString() {
    // Read once and kept, so a change to the set-up file shows only at the next start. The same
    // goes for the two switches below.
    static const std::u16string version = [] {
        const std::u16string named = IniReadString(u"Version", GetStitchSetPath());
        return named.empty() ? u"" PROGRAM_VERSION : named;
    }();
    return version;
}

bool IsManualFrameSupported() {
    static const bool isSupported = IniReadInt(u"SupportManualFrame", 1, GetStitchSetPath());
    return isSupported;
}

bool IsNikonSupported() {
    static const bool isSupported = IniReadInt(u"IsSupportNikon", 0, GetStitchSetPath());
    return isSupported;
}

int GetGroupMaxImages() {
    constexpr int kUsual = 32;
    // Read anew at each call, unlike the values above.
    return IniReadInt(u"Groupmaximages", kUsual, GetStitchSetPath());
}
