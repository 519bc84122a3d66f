/*
 * Describes one CUPS queue as a PrinterDescription and sends PDF jobs to it. Describe and Submit
 * go through AskAbilities first, which fetches what the queue can do and keeps it in abilities_;
 * the helpers that read papers, sources and media types use queue_ and abilities_ untested, so
 * they must come after it. What was chosen from the description comes back with a job, and
 * JobOptions turns it into CUPS options. Submit then creates the job, sends the file and closes
 * the job, or cancels it when a step after the creation fails. Sizes and margins are in hundredths
 * of a millimetre.
 */
#include "platform/printing/cups_queue.h"
#include "platform/errand.h"
#include "platform/printing/media_names.h"
#include "platform/printing/papers.h"
#include "platform/printing/print_settings.h"
#include "platform/shell/shell_private.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr http_t* kServer = CUPS_HTTP_DEFAULT; // the calling thread's own connection

std::string OptionOf(const cups_dest_t& queue, const char* name) {
    const char* value = cupsGetOption(name, queue.num_options, queue.options);
    return value ? value : "";
}

bool IsBorderless(const RECT& margins) {
    return margins.left == 0 && margins.top == 0 && margins.right == 0 && margins.bottom == 0;
}

RECT MarginsOf(const cups_size_t& size) {
    return {size.left, size.top, size.right, size.bottom};
}

// The two ends of the range of free sizes come among the papers, with names that begin so.
constexpr std::string_view kSmallestSize = "custom_min_", kLargestSize = "custom_max_";

bool IsLimit(std::string_view name) {
    return name.starts_with(kSmallestSize) || name.starts_with(kLargestSize);
}

// True of the two limits as well, whose names also begin with custom_; Papers drops those with
// IsLimit before it asks for a title.
bool IsUnknown(std::string_view name) {
    return name.starts_with("custom_");
}

// Drivers round sides to whole points, some by almost a millimetre. CUPS knows a paper again within half of
// one.
std::string NameOf(const cups_size_t& size) {
    // 0 comes first, so the size as given is tried before a shifted one. 182.74 x 256.47 mm is
    // 0.74 too wide and 0.53 too short for JIS B5 (182 x 257), too far for CUPS; with -50 across
    // and +50 down it becomes 182.24 x 256.97 and is found.
    constexpr int kSteps[] = {0, -50, 50};
    for (const int across : kSteps) {
        for (const int down : kSteps) {
            const pwg_media_t* near = pwgMediaForSize(size.width + across, size.length + down);
            if (IsUnknown(size.media) && near && !IsUnknown(near->pwg)) {
                return near->pwg;
            }
        }
    }
    return size.media;
}

std::u16string TitleOf(const cups_size_t& size) {
    return PaperTitle(NameOf(size), IsBorderless(MarginsOf(size)));
}

// To print beyond the edges, drivers of HP make a borderless paper 3 to 10 mm larger than the sheet, which
// they take with borders as well. Null for any other paper.
const cups_size_t* SheetOf(const cups_size_t& paper, const std::vector<cups_size_t>& papers) {
    // Both sides must exceed the sheet by 3 to 10 mm. A borderless 107.43 x 309.78 mm is 5.83 and
    // 4.98 mm larger than 101.6 x 304.8, so it belongs to the sheet of 4 x 12 in.
    constexpr int kLeast = 300, kMost = 1000;
    if (!IsBorderless(MarginsOf(paper)) || !IsUnknown(NameOf(paper))) {
        return nullptr;
    }
    const cups_size_t* sheet = nullptr;
    int nearest = kMost;
    for (const cups_size_t& other : papers) {
        const auto [less, more] = std::minmax({paper.width - other.width, paper.length - other.length});
        if (IsBorderless(MarginsOf(other))) {
            continue;
        }
        if (less == 0 && more == 0) {
            return nullptr; // the sheet itself is as large
        }
        // The smaller excess is held against the lower bound and the larger against the upper,
        // which covers both sides. The upper bound shrinks with each match, so the closest sheet
        // wins.
        if (less >= kLeast && more <= nearest) {
            sheet = &other;
            nearest = more;
        }
    }
    return sheet;
}

// Programs choose papers by name, so no two may share one.
std::u16string FreeName(const std::vector<PrinterPaper>& papers, const std::u16string& title) {
    // The title is cut before the number is added, so a long one can't lose the number that sets
    // it apart.
    constexpr size_t kLongestName = kPaperNameSize - 8; // leaves room for a number
    const std::u16string name = title.substr(0, kLongestName);
    std::u16string free = name;
    for (int number = 2; std::ranges::count(papers, free, &PrinterPaper::name); ++number) {
        free = name + ToUtf16(" (" + std::to_string(number) + ")");
    }
    return free;
}

// Papers are the same when their sizes agree and both or neither are borderless; other differences
// in margins don't count. The first one stays, with its margins.
void AddPaper(std::vector<PrinterPaper>& papers, PrinterPaper paper) {
    for (const PrinterPaper& other : papers) {
        if (other.size.cx == paper.size.cx && other.size.cy == paper.size.cy &&
            IsBorderless(other.margins) == IsBorderless(paper.margins)) {
            return;
        }
    }
    paper.name = FreeName(papers, paper.name);
    papers.push_back(std::move(paper));
}

// Owns the list that cupsAddOption allocates and frees it at the end. A copy would free the same
// list twice, so copying is barred.
class JobOptions {
public:
    JobOptions(const PrintJob& job, const cups_dest_t& queue) {
        const DEVMODEW& settings = job.settings;
        Add("media-col", MediaOf(*job.printer, settings));
        AddOwnOf(queue, "InputSlot", ChosenSource(*job.printer, settings));
        AddOwnOf(queue, "MediaType", ChosenMediaType(*job.printer, settings));
        // A lying page is turned by the server, which would do so twice if the orientation were named as
        // well.
        Add("print-scaling", "none");
        Add(CUPS_COPIES, std::to_string(settings.dmCopies));
        Add(CUPS_SIDES, CUPS_SIDES_ONE_SIDED); // the sheets of a poster lie side by side
        Add(CUPS_PRINT_COLOR_MODE, settings.dmColor == DMCOLOR_COLOR ? CUPS_PRINT_COLOR_MODE_COLOR
                                                                     : CUPS_PRINT_COLOR_MODE_MONOCHROME);
        Add(CUPS_PRINT_QUALITY, settings.dmPrintQuality == DMRES_HIGH     ? CUPS_PRINT_QUALITY_HIGH
                                : settings.dmPrintQuality == DMRES_MEDIUM ? CUPS_PRINT_QUALITY_NORMAL
                                                                          : CUPS_PRINT_QUALITY_DRAFT);
        if (job.printer->collates) {
            Add("multiple-document-handling", settings.dmCollate ? "separate-documents-collated-copies"
                                                                 : "separate-documents-uncollated-copies");
        }
    }
    JobOptions(const JobOptions&) = delete;
    ~JobOptions() { cupsFreeOptions(count, list); }

    int count = 0;
    cups_option_t* list = nullptr;

private:
    void Add(const char* name, const std::string& value) {
        // cupsAddOption may move the list and returns its new length, so both are stored. It
        // copies the texts, so value may be a temporary.
        count = cupsAddOption(name, value.c_str(), count, &list);
    }

    // Where nothing else was chosen, what the user has told CUPS in the words of the driver.
    void AddOwnOf(const cups_dest_t& queue, const char* name, const PrinterChoice* chosen) {
        // An empty keyword marks the printer's default, which Choices puts first. Only with that
        // one is the user's stored option passed on; a real choice travels in media-col, which the
        // stored option could contradict.
        const std::string own = OptionOf(queue, name);
        if (!own.empty() && chosen && chosen->keyword.empty()) {
            Add(name, own);
        }
    }

    // Writes a collection as text, for A4 beginning {media-size={x-dimension=21000
    // y-dimension=29700 }. The paper goes by its measures, not by its name, so the renaming in
    // Papers has no effect on a job.
    static std::string MediaOf(const PrinterDescription& printer, const DEVMODEW& settings) {
        const PrinterPaper paper = ChosenPaper(printer, settings);
        const auto member = [](const char* name, int value) {
            return name + ("=" + std::to_string(value)) + " ";
        };
        std::string media = "{media-size={" + member("x-dimension", paper.size.cx) +
                            member("y-dimension", paper.size.cy) + "} " +
                            member("media-left-margin", paper.margins.left) +
                            member("media-top-margin", paper.margins.top) +
                            member("media-right-margin", paper.margins.right) +
                            member("media-bottom-margin", paper.margins.bottom);
        // Choices drops keywords with blanks, braces or quotes, so this one goes in unquoted. For
        // an empty keyword the member is left out and the queue decides.
        if (const PrinterChoice* source = ChosenSource(printer, settings);
            source && !source->keyword.empty()) {
            media += "media-source=" + source->keyword + " ";
        }
        if (const PrinterChoice* type = ChosenMediaType(printer, settings); type && !type->keyword.empty()) {
            media += "media-type=" + type->keyword;
        }
        return media + "}";
    }
};

} // namespace

PrinterDescription OutlineOf(const cups_dest_t& queue) {
    PrinterDescription printer;
    printer.name = ToUtf16(queue.name);
    printer.port = ToUtf16(OptionOf(queue, "device-uri"));
    printer.driver = ToUtf16(OptionOf(queue, "printer-make-and-model"));
    printer.isDefault = queue.is_default;
    return printer;
}

// queue_ is null when CUPS finds no such queue. TakesJobs and AskAbilities test for that, and
// Describe and Submit rely on the latter.
CupsQueue::CupsQueue(std::u16string_view name)
    : queue_(cupsGetNamedDest(kServer, ToUtf8(name).c_str(), nullptr)) {}

CupsQueue::~CupsQueue() {
    cupsFreeDestInfo(abilities_);
    cupsFreeDests(queue_ ? 1 : 0, queue_);
}

bool CupsQueue::TakesJobs() const {
    return queue_ && OptionOf(*queue_, "printer-is-accepting-jobs") != "false";
}

// A success is kept for the life of the object. A failure is not, so the next call asks again.
bool CupsQueue::AskAbilities() {
    if (queue_ && !abilities_) {
        abilities_ = cupsCopyDestInfo(kServer, queue_);
    }
    return abilities_ != nullptr;
}

// With a null value the question is whether the queue knows the option at all. Describe uses that
// for colour: a queue that says nothing of colour modes counts as a colour printer.
bool CupsQueue::Supports(const char* option, const char* value) const {
    return cupsCheckDestSupported(kServer, queue_, abilities_, option, value);
}

// The user's own, else the queue's.
std::string CupsQueue::DefaultOf(const char* option) const {
    if (std::string own = OptionOf(*queue_, option); !own.empty()) {
        return own;
    }
    ipp_attribute_t* value = cupsFindDestDefault(kServer, queue_, abilities_, option);
    if (!value) {
        value = ippFindAttribute(
            ippGetCollection(cupsFindDestDefault(kServer, queue_, abilities_, "media-col"), 0), option,
            IPP_TAG_ZERO);
    }
    // Enums come out as digits, so a print-quality of 5 gives "5", the text of
    // CUPS_PRINT_QUALITY_HIGH. When no default was found, the result is "0" and not empty.
    const char* text = ippGetString(value, 0, nullptr);
    return text ? text : std::to_string(ippGetInteger(value, 0));
}

// As DefaultOf. What CUPS itself answers for a default is Letter, unless the user has one of his own.
bool CupsQueue::DefaultPaper(cups_size_t& size) const {
    const char* queues =
        ippGetString(cupsFindDestDefault(kServer, queue_, abilities_, CUPS_MEDIA), 0, nullptr);
    for (const std::string& name :
         {OptionOf(*queue_, CUPS_MEDIA), OptionOf(*queue_, "PageSize"), std::string(queues ? queues : "")}) {
        // One paper may be written iso_a4_210x297mm, iso-a4 or A4, so three ways of reading the
        // name are tried. A paper the queue doesn't take leads on to the next name.
        const pwg_media_t* paper = pwgMediaForPWG(name.c_str());
        paper = paper ? paper : pwgMediaForLegacy(name.c_str());
        paper = paper ? paper : pwgMediaForPPD(name.c_str());
        if (paper && cupsGetDestMediaBySize(kServer, queue_, abilities_, paper->width, paper->length,
                                            CUPS_MEDIA_FLAGS_DEFAULT, &size)) {
            return true;
        }
    }
    return false;
}

std::vector<PrinterPaper> CupsQueue::Papers() const {
    std::vector<PrinterPaper> papers;
    std::vector<cups_size_t> sizes;
    const auto add = [&](const cups_size_t& size) {
        if (!IsLimit(size.media) && size.width > 0 && size.length > 0) {
            AddPaper(papers, {TitleOf(size), {size.width, size.length}, MarginsOf(size)});
            // Also keeps sizes that AddPaper dropped as duplicates, so positions here don't match
            // those in papers.
            sizes.push_back(size);
        }
    };
    cups_size_t size;
    // The default leads the list because it is added first; when it comes again by index, AddPaper
    // drops it.
    if (DefaultPaper(size)) {
        add(size);
    }
    for (int i = 0; cupsGetDestMediaByIndex(kServer, queue_, abilities_, i, CUPS_MEDIA_FLAGS_DEFAULT, &size);
         ++i) {
        add(size);
    }
    // A second pass, since a sheet may be listed after its borderless paper. Papers are looked up
    // by title, and one that was renamed already is not found under its old one.
    for (const cups_size_t& each : sizes) {
        const auto paper = std::ranges::find(papers, TitleOf(each), &PrinterPaper::name);
        const cups_size_t* sheet = SheetOf(each, sizes);
        if (sheet && paper != papers.end()) {
            // Saved before the name changes: numberedBy keeps the title by measure, such as 107.43
            // x 309.78 mm, borderless, while name becomes 4 x 12 in, borderless.
            paper->numberedBy = paper->name;
            paper->name = FreeName(papers, PaperTitle(NameOf(*sheet), true));
        }
    }
    return papers.empty() ? CommonPapers() : papers; // a queue without a driver names none
}

void CupsQueue::ReadFreeSizes(PrinterDescription& printer) const {
    ipp_attribute_t* names = cupsFindDestSupported(kServer, queue_, abilities_, CUPS_MEDIA);
    for (int i = 0; i < ippGetCount(names); ++i) {
        const char* name = ippGetString(names, i, nullptr);
        // The measures are read out of the name itself. Without such names both limits stay as
        // they were.
        if (const pwg_media_t* limit = name ? pwgMediaForPWG(name) : nullptr) {
            if (std::string_view(name).starts_with(kSmallestSize)) {
                printer.smallestPaper = {limit->width, limit->length};
            } else if (std::string_view(name).starts_with(kLargestSize)) {
                printer.largestPaper = {limit->width, limit->length};
            }
        }
    }
}

// A queue may keep its default to itself. Then the first choice is to name none.
std::vector<PrinterChoice> CupsQueue::Choices(const char* option) const {
    std::vector<PrinterChoice> choices;
    const std::string usual = DefaultOf(option);
    ipp_attribute_t* values = cupsFindDestSupported(kServer, queue_, abilities_, option);
    for (int i = 0; i < ippGetCount(values); ++i) {
        const char* keyword = ippGetString(values, i, nullptr);
        // It goes into the text of an option, where these would mean something.
        if (!keyword || !*keyword || std::strpbrk(keyword, " \t\r\n{}=,'\"\\")) {
            continue;
        }
        const char* text = cupsLocalizeDestValue(kServer, queue_, abilities_, option, keyword);
        const bool hasText = text && *text && std::strcmp(text, keyword) != 0;
        choices.insert(keyword == usual ? choices.begin() : choices.end(),
                       {hasText ? ToUtf16(text) : KeywordTitle(keyword), keyword});
    }
    // Two sources and no known default give three entries: this one, whose keyword is empty, then
    // the two in the server's order.
    if (!choices.empty() && choices.front().keyword != usual) {
        choices.insert(choices.begin(), {TextOf(ShellText::kPrinterDefault)});
    }
    return choices;
}

// A printer makes a pixel's colour from several dots: its resolution is halved down to what photographs need.
int CupsQueue::Resolution() const {
    constexpr int kUsual = 300, kFinest = 400;
    int down = 0;
    ipp_res_t unit = IPP_RES_PER_INCH;
    const int across = ippGetResolution(
        cupsFindDestDefault(kServer, queue_, abilities_, "printer-resolution"), 0, &down, &unit);
    // The coarser direction counts: 1440 x 720 gives 720 and ends as 360, while 1200 ends as 300.
    // Another unit or no answer gives 0, which is lifted to 300.
    int dots = unit == IPP_RES_PER_INCH ? std::min(across, down) : 0;
    while (dots > kFinest) {
        dots /= 2;
    }
    return std::max(dots, kUsual);
}

SharedPrinter CupsQueue::Describe() {
    if (!AskAbilities()) {
        return nullptr;
    }
    PrinterDescription printer = OutlineOf(*queue_);
    const int dots = Resolution();
    printer.resolution = {dots, dots};
    printer.papers = Papers();
    ReadFreeSizes(printer);
    printer.sources = Choices(CUPS_MEDIA_SOURCE);
    printer.mediaTypes = Choices(CUPS_MEDIA_TYPE);
    // Its default is not asked: the server takes many a colour driver for black and white.
    printer.hasColor = !Supports(CUPS_PRINT_COLOR_MODE, nullptr) ||
                       Supports(CUPS_PRINT_COLOR_MODE, CUPS_PRINT_COLOR_MODE_COLOR);
    printer.collates = Supports("multiple-document-handling", "separate-documents-collated-copies");
    const std::string quality = DefaultOf(CUPS_PRINT_QUALITY);
    printer.quality = quality == CUPS_PRINT_QUALITY_HIGH    ? DMRES_HIGH
                      : quality == CUPS_PRINT_QUALITY_DRAFT ? DMRES_DRAFT
                                                            : DMRES_MEDIUM;
    return std::make_shared<PrinterDescription>(std::move(printer));
}

bool CupsQueue::Submit(const PrintJob& job, std::FILE* pdf) {
    const std::string title = ToUtf8(job.title);
    int id = 0;
    if (!AskAbilities() || IsGivenUp()) {
        return false;
    }
    const JobOptions options(job, *queue_);
    // Codes of success lie below this constant, here and in the calls further down. When the
    // creation fails there is no job to cancel, so it returns at once.
    if (cupsCreateDestJob(kServer, queue_, abilities_, &id, title.c_str(), options.count, options.list) >=
        IPP_STATUS_REDIRECTION_OTHER_SITE) {
        return false;
    }
    // Not marked as the job's last document: the job waits until it is closed, and half a file never prints.
    bool isSent = cupsStartDestDocument(kServer, queue_, abilities_, id, title.c_str(), CUPS_FORMAT_PDF, 0,
                                        nullptr, false) == HTTP_STATUS_CONTINUE;
    if (isSent) {
        isSent = ForEachBlock(pdf, [](std::string_view block) {
            return !IsGivenUp() &&
                   cupsWriteRequestData(kServer, block.data(), block.size()) == HTTP_STATUS_CONTINUE;
        });
        // Stands before isSent so that it runs even after a failed block: it ends the request and
        // reads the reply, which must be done before the connection can carry the cancellation
        // below.
        isSent =
            cupsFinishDestDocument(kServer, queue_, abilities_) < IPP_STATUS_REDIRECTION_OTHER_SITE && isSent;
    }
    // Closing lets the job print, so giving up is tested right before it, and again after, since
    // the call itself may take long.
    if (isSent && !IsGivenUp() &&
        cupsCloseDestJob(kServer, queue_, abilities_, id) < IPP_STATUS_REDIRECTION_OTHER_SITE &&
        !IsGivenUp()) {
        return true;
    }
    cupsCancelDestJob(kServer, queue_, id);
    return false;
}
