// The desk: templates, from the catalogue's records to the caller's, and the paper that goes with them.
#include "platform/errors.h"
#include "platform/kernel/folders.h"
#include "platform/kernel/paths.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "print/captions.h"
#include "print/core.h"
#include "print/names.h"

#include <algorithm>

using namespace printdesk;

namespace {

// None when the folder, which ends in a separator, can't be read.
std::optional<std::vector<std::u16string>> TemplateFilesIn(const std::u16string& folder) {
    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW((folder + u"*.*").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE)
        return std::nullopt;
    std::vector<std::u16string> paths;
    do {
        if (!(found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) &&
            SameIgnoringCase(PathFindExtensionW(found.cFileName), u".xml"))
            paths.push_back(folder + found.cFileName);
    } while (FindNextFileW(search, &found));
    FindClose(search);
    return paths;
}

tagTPLABEL* RecordAt(const WCHAR* brandName, int32_t index) {
    TemplateBrand* brand = Core().FindBrand(NameOf(brandName));
    return brand && IsIndexOf(brand->templates, index) ? &brand->templates[index] : nullptr;
}

std::vector<_CELLRECT> CellRects(const tagTPLABEL& label) {
    const bool isFraction = label.unit == u"percentage";
    const double across = isFraction ? label.paper.cx : 1, down = isFraction ? label.paper.cy : 1;
    std::vector<_CELLRECT> cells;
    for (const LabelCell& cell : label.cells) {
        const RECT rect = {ToInt(cell.x * across), ToInt(cell.y * down),
                           ToInt((cell.x + cell.width) * across), ToInt((cell.y + cell.height) * down)};
        cells.push_back({rect, cell.maskPath, cell.objectName});
    }
    return cells;
}

CTemplate* NewTemplate(const WCHAR* brand, const tagTPLABEL& label) {
    auto made = std::make_unique<CTemplate>();
    made->SetBrandName(brand);
    made->SetTemplateName(label.name.c_str());
    made->SetFilterState(label.filterState);
    made->SetTemplatePaperSize(label.paper.cx, label.paper.cy);
    made->SetPortrait(label.portrait);
    made->SetPerforated(label.perforated);
    made->SetRecommendedScaling(label.recommendedScaling);
    made->SetRollPaper(label.rollPaper);
    made->SetGFGC(label.goodForGreetingCard);
    made->SetPerforatedType(label.perforationType.c_str());
    made->SetInchUnit(!SameIgnoringCase(label.unit, u"cm") && !SameIgnoringCase(label.unit, u"mm"));
    made->SetCellList(CellRects(label));
    return made.release();
}

} // namespace

int32_t CPrintDesk::LoadLabelSpec(WCHAR* folder) {
    if (NameOf(folder).size() < 2 || GetPrinterCount() == 0)
        return 0;
    if (!NameOf(folder).ends_with(u'/'))
        lstrcatW(folder, u"/");
    return AnswerOr(0, [&] {
        const auto paths = TemplateFilesIn(folder);
        if (!paths)
            return 0;
        if (!Core().catalog)
            Core().catalog = std::make_unique<CTemplateCatalog>();
        Core().catalog->Load(*paths);
        ReloadGenericTemplate(nullptr);
        return 1;
    });
}

int32_t CPrintDesk::GetBrandCount() {
    return Core().catalog ? static_cast<int32_t>(Core().catalog->Brands().size()) : 0;
}

int32_t CPrintDesk::GetBrandName(int32_t index, WCHAR* buffer) {
    return index >= 0 && index < GetBrandCount() && CopyName(buffer, Core().catalog->Brands()[index].name);
}

int32_t CPrintDesk::GetTemplateCountByBrandName(const WCHAR* brand) {
    const TemplateBrand* found = Core().FindBrand(NameOf(brand));
    return found ? static_cast<int32_t>(found->templates.size()) : 0;
}

int32_t CPrintDesk::GetTemplateNameByBrandName(const WCHAR* brand, int32_t index, WCHAR* buffer) {
    const tagTPLABEL* record = RecordAt(brand, index);
    return record && CopyName(buffer, record->name);
}

int32_t CPrintDesk::IsGenericBrand(const WCHAR* brand) {
    return Core().catalog && Core().catalog->IsGenericBrand(NameOf(brand));
}

int32_t CPrintDesk::GetCurrentTemplateName(WCHAR* brand, WCHAR* name) {
    return brand && name && CopyName(brand, brandName_) && CopyName(name, templateName_);
}

void CPrintDesk::SetFitAreaGenericName(const WCHAR* name) {
    if (name && Core().catalog)
        Core().catalog->fitAreaName = Fitted(name);
}

void CPrintDesk::SetIndexBrandName(const WCHAR* name) {
    constexpr size_t kLongest = 257;
    if (name)
        CopyName(indexBrandName_, Fitted(name, kLongest + 1));
}

int32_t CPrintDesk::TemplateHaveCell(const CTemplate* layout, int32_t width, int32_t height,
                                     int32_t rotated) {
    return layout && std::ranges::any_of(layout->GetCellList(), [&](const _CELLRECT& cell) {
               const int64_t across = int64_t{cell.rect.right} - cell.rect.left;
               const int64_t down = int64_t{cell.rect.bottom} - cell.rect.top;
               return (across == width && down == height) || (rotated && across == height && down == width);
           });
}

CTemplate* CPrintDesk::GetTemplateByName(const WCHAR* brand, const WCHAR* name, int32_t apply,
                                         int32_t* result) {
    const tagTPLABEL* record =
        Core().catalog ? Core().catalog->LookupTemplate(NameOf(brand), NameOf(name)) : nullptr;
    const auto index = record ? static_cast<int32_t>(record - RecordAt(brand, 0)) : -1;
    return GetTemplateByID(brand, index, apply, result);
}

CTemplate* CPrintDesk::GetTemplateByID(const WCHAR* brand, int32_t index, int32_t apply, int32_t* result) {
    if (result)
        *result = 1;
    tagTPLABEL* record = RecordAt(brand, index);
    if (!record || !Printer())
        return nullptr;
    return AnswerOr<CTemplate*>(nullptr, [&] {
        BringToPrinter(*record, Printer()->IsPortrait(), Printer()->GetResolution()); // and so it stays
        tagTPLABEL label = *record;
        if (apply) {
            const int32_t applied = Core().ApplyTemplate(brand, label.name);
            if (result)
                *result = applied;
            if (Core().FindBrand(brand)->kind == TemplateBrand::kPaperDefinitions)
                CentreLabelCells(label, label.resolution, Printer()->GetPrintArea());
        }
        if (indexPrint_ && (indexInfo_.values[2] != 0 || indexInfo_.values[3] != 0)) {
            const int32_t twoLines = 2 * GetOneLineTextSize(label.resolution.cx);
            label.cells = GetIndexCellList(label, Printer()->GetPrintArea(), twoLines).value_or(label.cells);
        }
        return NewTemplate(brand, label);
    });
}

int32_t CPrintDesk::SelectTemplateByName(const WCHAR* brand, const WCHAR* name) {
    const bool apply = !IsGenericBrand(brand) || !IsGenericBrand(Core().appliedBrand.c_str());
    const auto attempt = [&] {
        int32_t result = 0;
        const std::unique_ptr<CTemplate> found(GetTemplateByName(brand, name, apply, &result));
        return found ? result : 0;
    };
    PreferBorderless();
    const int32_t result = attempt();
    if (result == 0)
        return 0;
    CopyName(brandName_, brand);
    CopyName(templateName_, NameOf(name));
    if (IsGenericBrand(brand)) {
        ReloadGenericTemplate(nullptr);
        return 1;
    }
    if (result != kTemplateOnCustomPaper)
        return result;
    SetBorderless(0); // with borders a printer has more papers
    return attempt();
}

int32_t CPrintDesk::ReloadTemplateBaseOnPaper(const WCHAR* brand, const WCHAR* name) {
    if (!brand || !name)
        return 0;
    if (IsGenericBrand(brand))
        ReloadGenericTemplate(nullptr);
    else
        Core().ApplyTemplate(brand, name);
    return 1;
}

int32_t CPrintDesk::ReloadGenericTemplate(const WCHAR* brand) {
    PreferBorderless();
    if (!Printer() || !Core().catalog)
        return 0;
    if (const tagTPLABEL* first = RecordAt(brand, 0))
        Core().ApplyTemplate(brand, first->name);
    CurrentPaper paper = {Printer()->GetPaperSize(), Printer()->GetResolution(), Printer()->GetPrintArea(),
                          Printer()->IsPortrait()};
    WCHAR paperName[kPrintNameSize] = {};
    if (!indexPrint_)
        GetCurrentPaperName(paperName);
    const bool isIndexBrand = SameIgnoringCase(brand ? brand : brandName_, indexBrandName_);
    if (isIndexBrand)
        paper.printable.bottom -= GetOneLineTextSize(paper.resolution.cx);
    return AnswerOr(false,
                    [&] { return Core().catalog->BuildGenericBrands(paper, !isIndexBrand, paperName); });
}

void CPrintDesk::EnableIndexPrint(int32_t on) {
    indexPrint_ = on;
}

int32_t CPrintDesk::IsIndexPrint() {
    return indexPrint_;
}

void CPrintDesk::SetIndexPrintInfo(const _IndexPrintInfo* info) {
    if (info)
        indexInfo_ = *info;
}

void CPrintDesk::GetIndexPrintInfo(_IndexPrintInfo* info) {
    if (info)
        *info = indexInfo_;
}
