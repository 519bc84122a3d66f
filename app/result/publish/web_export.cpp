/*
 * Publishes a panorama as a page and a folder with its JPEG and the viewer's files. The page is
 * made in memory first, so a bad template fails before anything is created, and it is written
 * last, when the picture it shows is there. The folder and its files are noted in ProvisionalFiles
 * as they are made, and kept only once the page is written.
 */
#include "app/result/publish/web_export.h"

#include "app/result/full_screen/full_turn.h"
#include "app/result/publish/export_files.h"
#include "app/result/publish/page_templates.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/texts.h"
#include "platform/callers_patience.h"
#include "platform/kernel/folders.h"
#include "platform/kernel/paths.h"

namespace {

constexpr size_t kPageBytes = 16384; // of every page: zeros fill it up
constexpr char16_t kByteOrderMark = 0xFEFF;
constexpr PercentRange kPictureProgress = {20, 70};

struct ViewerFile {
    const char16_t* name;
    int percent;
};
constexpr ViewerFile kViewerFiles[] = {{u"ptviewer.jar", 80}, {u"BrimStitch.gif", 90}};

std::u16string FolderOfPage(const std::u16string& path) {
    return WithoutExtension(path) + u"_files";
}

std::vector<uint8_t> MakeViewerPage(const std::u16string& languageFolder, const std::u16string& folderName,
                                    int32_t turn) {
    constexpr std::u16string_view kTurnPlace = u"%d";
    std::u16string text = ReadPageTemplate(JoinPath(languageFolder, u"ptviewer.tmp"), kPageBytes);
    // Done before FillPageTemplate puts the folder's name into the text, since a name may hold
    // "%d" too. Only the first place is replaced.
    if (const size_t at = text.find(kTurnPlace); at != text.npos)
        text.replace(at, kTurnPlace.size(), NumberText(turn));
    std::vector<uint8_t> page = FillPageTemplate(text, folderName, DoubledPercent::kBecomesOne);
    // An empty template has no byte order mark and so fails here too. Two bytes have to stay free,
    // so that even the longest page ends in zeros.
    if (!text.starts_with(kByteOrderMark) || page.size() + sizeof(char16_t) > kPageBytes)
        FailExport(kStringSaveFailed);
    page.resize(kPageBytes);
    return page;
}

bool MakeFolder(const std::u16string& path) {
    // The result is not looked at, because creating a folder that exists already fails. What
    // counts is that a folder is there afterwards; a file of that name gives false.
    CreateDirectoryW(path.c_str(), nullptr);
    return PathIsDirectoryW(path.c_str());
}

bool CopyViewerFile(const std::u16string& from, const std::u16string& to) {
    // An older copy is overwritten. CopyFileW carries the attributes over, and a copy left
    // read-only could not be overwritten by the next export.
    return CopyFileW(from.c_str(), to.c_str(), false) &&
           SetFileAttributesW(to.c_str(), FILE_ATTRIBUTE_NORMAL);
}

void WriteViewerPage(const std::u16string& path, const std::vector<uint8_t>& page) {
    ExportFile file(path);
    file.Write(page);
    file.PutInPlace();
}

} // namespace

std::u16string WebPicturePath(const std::u16string& pagePath) {
    return JoinPath(FolderOfPage(pagePath), u"pano.jpg");
}

bool ExportWebPage(ZelObject picture, const std::u16string& path, int32_t fullTurn) {
    return RunExport([&](ExportProgress& progress) {
        WriteWebSite(picture, path, fullTurn, GetLanguageFolder(u"ResDll"), GetProgramFolder() + u"UI",
                     progress);
    });
}

void WriteWebSite(ZelObject picture, const std::u16string& path, int32_t fullTurn,
                  const std::u16string& languageFolder, const std::u16string& uiFolder,
                  ExportProgress& progress) {
    const std::u16string folder = FolderOfPage(path), jpeg = WebPicturePath(path);
    CheckPathLength(jpeg);
    const std::vector<uint8_t> page =
        MakeViewerPage(languageFolder, FileNameOfPath(folder), FullTurnOf(picture, fullTurn));

    ProvisionalFiles made;
    if (DoForCaller(folder, MakeFolder, made.Expect(folder)) != true)
        FailExport(kStringSaveFailed);
    if (!progress.Save(picture, made.Expect(jpeg), kFormatJpeg, kPictureProgress))
        FailExport(kStringSaveFailed);
    // The page works without these.
    for (const ViewerFile& file : kViewerFiles) {
        DoForCaller(folder, CopyViewerFile, JoinPath(uiFolder, file.name),
                    made.Expect(JoinPath(folder, file.name)));
        progress.Set(file.percent);
    }
    progress.Set(100);
    WriteViewerPage(path, page);
    made.Keep();
}
