// The template that callers get: plain values.
#include "platform/system/language.h"
#include "print/names.h"

#include <algorithm>

using namespace printdesk;

// 8.5 by 11 inches: 8.5 * 600 = 5100 and 11 * 600 = 6600.
static constexpr SIZE kLetterAt600 = {5100, 6600};
// Upper limit and default of both space values, and the default scaling.
static constexpr int32_t kFull = 100;

static void SetText(WCHAR* field, const WCHAR* text) {
    // Null leaves the old text in place; to clear a field, pass an empty string.
    if (text)
        CopyName(field, text);
}

CTemplate::CTemplate()
    : paper_(kLetterAt600), space_{kFull, kFull}, recommendedScaling_(kFull), inchUnit_(MeasuresInInches()) {}

// Copies have a cell list of their own, so changing the list of one template leaves the other's
// alone.
CTemplate::CTemplate(const CTemplate&) = default;
CTemplate& CTemplate::operator=(const CTemplate&) = default;
CTemplate::~CTemplate() = default;

const WCHAR* CTemplate::GetBrandName() const {
    // Points into this object: it must not outlive the template, and a later SetBrandName changes
    // the text behind it. The other two text getters work alike.
    return brandName_;
}

void CTemplate::SetBrandName(const WCHAR* text) {
    SetText(brandName_, text);
}

const WCHAR* CTemplate::GetTemplateName() const {
    return templateName_;
}

void CTemplate::SetTemplateName(const WCHAR* text) {
    SetText(templateName_, text);
}

const WCHAR* CTemplate::GetPerforatedType() const {
    return perforatedType_;
}

void CTemplate::SetPerforatedType(const WCHAR* text) {
    SetText(perforatedType_, text);
}

const std::vector<_CELLRECT>& CTemplate::GetCellList() const {
    // A reference to the template's own list, so SetCellList changes what a caller sees through
    // it. Copy it to keep it.
    return cells_;
}

int32_t CTemplate::GetCellCount() const {
    return static_cast<int32_t>(cells_.size());
}

void CTemplate::SetCellList(const std::vector<_CELLRECT>& cells) {
    cells_ = cells;
}

void CTemplate::GetTemplatePaperSize(int32_t* width, int32_t* height) const {
    GiveBoth(paper_, width, height);
}

void CTemplate::SetTemplatePaperSize(int32_t width, int32_t height) {
    // Stored unchecked, unlike the space values below.
    paper_ = {width, height};
}

void CTemplate::GetTemplateSpace(int32_t* x, int32_t* y) const {
    GiveBoth(space_, x, y);
}

void CTemplate::SetTemplateSpace(int32_t x, int32_t y) {
    // Out of range values are pulled to the nearest bound: 120 and -5 become 100 and 0.
    space_ = {std::clamp(x, 0, kFull), std::clamp(y, 0, kFull)};
}

int32_t CTemplate::GetPortrait() const {
    return portrait_;
}

void CTemplate::SetPortrait(int32_t portrait) {
    // This and the other int32_t flags keep the number they are given, without reducing it to 0 or
    // 1, so test them against zero.
    portrait_ = portrait;
}

int32_t CTemplate::IsPerforated() const {
    return perforated_;
}

void CTemplate::SetPerforated(int32_t perforated) {
    perforated_ = perforated;
}

int32_t CTemplate::IsRollPaper() const {
    return rollPaper_;
}

void CTemplate::SetRollPaper(int32_t rollPaper) {
    rollPaper_ = rollPaper;
}

int32_t CTemplate::IsGFGC() const {
    return goodForGreetingCards_;
}

void CTemplate::SetGFGC(int32_t good) {
    goodForGreetingCards_ = good;
}

uint32_t CTemplate::GetFilterState() const {
    return filterState_;
}

void CTemplate::SetFilterState(uint32_t state) {
    filterState_ = state;
}

double CTemplate::GetRecommendedScaling() const {
    return recommendedScaling_;
}

void CTemplate::SetRecommendedScaling(double scaling) {
    recommendedScaling_ = scaling;
}

int32_t CTemplate::GetInchUnit() const {
    return inchUnit_;
}

void CTemplate::SetInchUnit(int32_t inches) {
    inchUnit_ = inches;
}
