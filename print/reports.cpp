// Text files for support, with what every printer offers.
#include "platform/errors.h"
#include "platform/system/modules.h"
#include "print/core.h"
#include "print/names.h"

#include <climits>
#include <cstdio>
#include <fstream>

using namespace printdesk;

namespace {

std::filesystem::path LibraryFolder() {
    HMODULE library = nullptr;
    // The address of this very function finds the module that contains it, whether that is a
    // library or the program. The reference count stays as it is, so the handle needs no release.
    GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                       reinterpret_cast<const void*>(&LibraryFolder), &library);
    WCHAR path[PATH_MAX] = {};
    GetModuleFileNameW(library, path, PATH_MAX);
    return ToHostPath(path).parent_path();
}

// `describe` also hears of a printer that can't be opened, as null.
bool WriteReport(const char* fileName, std::string (*describe)(CPrinterAccess*)) {
    PrintDeskCore core;
    core.EnumeratePrinters();
    std::string text = core.printers.empty() ? "No printers found\n" : "";
    int number = 0;
    for (const ListedPrinter& printer : core.printers) {
        text += "print_" + std::to_string(++number) + " name= " + ToUtf8(printer.name) + "\n";
        // What Select returns lives until the end of this statement, so the pointer is valid
        // during the call and must not be kept by `describe`.
        text += describe(CPrinterAccess::Select(printer.name).get());
    }
    // Written beside the target and then renamed over it, so a failed write leaves an earlier
    // report whole.
    const std::string path = LibraryFolder() / fileName, fresh = path + ".tmp";
    std::ofstream file(fresh);
    file << text;
    file.close();
    // Checked after closing, because buffered text may fail to reach the disk only then.
    const bool isWritten = file && std::rename(fresh.c_str(), path.c_str()) == 0;
    if (!isWritten)
        std::remove(fresh.c_str());
    return isWritten;
}

std::string MediaTypesOf(CPrinterAccess* printer) {
    if (!printer || !printer->Object().IsSupportMediaType())
        return "not support mediatype set\n\n";
    std::string text;
    for (int32_t i = 0, count = printer->GetMediaTypeCount(); i < count; ++i) {
        char numbers[64];
        // Even the longest integers make 44 characters here, so 64 are enough. The name has no
        // such bound and is appended as a string. A value of -1 stands for one that the printer
        // didn't give.
        std::snprintf(numbers, sizeof numbers, "media_%-3d\t  value=%-5d\t name=", i,
                      printer->Object().GetMediaTypeValue(i).value_or(-1));
        text += numbers + ToUtf8(printer->Object().GetMediaTypeName(i).value_or(u"")) + " \n";
    }
    return text + "\n";
}

std::string SourcesOf(CPrinterAccess* printer) {
    // Nothing is added for a printer that can't be opened, so its name line stands alone in the
    // report.
    if (!printer)
        return "";
    std::string text;
    int number = 0;
    for (const PaperSource& source : printer->Sources()) {
        char numbers[64];
        std::snprintf(numbers, sizeof numbers, "source_%-3d value= %-5d \t name= ", ++number, source.id);
        text += numbers + ToUtf8(source.name) + "\n";
    }
    return text + "\n";
}

} // namespace

void PrintMediatype() {
    // Neither report function returns anything, so a caller doesn't learn whether the file was
    // written.
    AnswerOr(false, [] { return WriteReport("printmedia.txt", MediaTypesOf); });
}

void PrintPaperSource() {
    AnswerOr(false, [] { return WriteReport("papersource.txt", SourcesOf); });
}
