#include "print/printers/epson_printer.h"
#include "print/names.h"

#include <algorithm>

namespace printdesk {

namespace {

constexpr int32_t kKitVersion = 100;

// Where the lists of the range start, and the items of the data that choose from them.
constexpr size_t kBorderList = 4, kBorderlessPaperList = 1712, kMediaList = 7620, kOpeningList = 8796;
constexpr int32_t kBorderItem = 0, kMediaItem = 7, kOpeningItem = 9;
constexpr int32_t kItemByPosition = 12; // holds a position from 1 in place of a value
constexpr int32_t kItemWithoutList = 8;
constexpr size_t kItemWithoutListCount = 8488, kItemWithoutListValue = 9300;
constexpr std::pair<int32_t, size_t> kListsOfItems[] = {{kBorderItem, kBorderList},
                                                        {1, kBorderlessPaperList},
                                                        {2, 1796},
                                                        {3, 1880},
                                                        {6, 7508},
                                                        {kMediaItem, kMediaList},
                                                        {kOpeningItem, kOpeningList},
                                                        {11, 8964},
                                                        {kItemByPosition, 9132}};

constexpr size_t kItemSize = 40, kFieldSize = 4;
constexpr int32_t kUnset = -1, kAvailable = 1;
constexpr int32_t kDiscMedia = 283, kMediaNames = 3;

struct ListEntry {
    int32_t value, state, detail;
};

std::vector<ListEntry> ListAt(const PIC_RANGEINF& range, size_t position) {
    constexpr size_t kHeadSize = 24, kEntrySize = 28;
    std::vector<ListEntry> list;
    for (size_t at = position + kHeadSize;
         std::ssize(list) < range.At(position) && at + kEntrySize <= sizeof range.bytes; at += kEntrySize)
        list.push_back({range.At(at), range.At(at + kFieldSize), range.At(at + 2 * kFieldSize)});
    return list;
}

int32_t ItemOf(const PIC_DATAINF& data, int32_t item) {
    return data.At(item * kItemSize);
}

// An item holds two pairs of a value and the flag that has it applied.
void SetItem(PIC_DATAINF& data, int32_t item, int32_t value, size_t pair = 0) {
    const size_t position = item * kItemSize + pair * 2 * kFieldSize;
    data.Set(position, value);
    data.Set(position + kFieldSize, 1);
}

struct ItemValue {
    int32_t item, value;
};

std::optional<ItemValue> FirstUnsetItem(const PIC_DATAINF& data, const PIC_RANGEINF& range) {
    for (const auto& [item, position] : kListsOfItems) {
        const std::vector<ListEntry> list = ListAt(range, position);
        const auto first = std::ranges::find(list, kAvailable, &ListEntry::state);
        if (ItemOf(data, item) == kUnset && first != list.end())
            return ItemValue{item, item == kItemByPosition ? static_cast<int32_t>(first - list.begin()) + 1
                                                           : first->value};
    }
    if (ItemOf(data, kItemWithoutList) == kUnset && range.At(kItemWithoutListCount) > 0)
        return ItemValue{kItemWithoutList, range.At(kItemWithoutListValue)};
    return std::nullopt;
}

bool SetOnly(CPicPresetLink& kit, ItemValue chosen, size_t pair = 0) {
    const BYTE buffer[kKitDataSize] = {};
    PIC_DATAINF data;
    SetItem(data, chosen.item, chosen.value, pair);
    return kit.PIC_SetData(buffer, data) == 0;
}

} // namespace

bool CEpsonPrinter::Open(const std::u16string& name) {
    if (IsOpen() || !OpenHandle(name))
        return false;
    char narrowName[kKitNameSize] = {};
    CopyText(narrowName, kKitNameSize, ToUtf8(name));
    kit_ = makeEpsonKit(kKitVersion);
    if (!kit_ || kit_->PIC_PrinterSpecifies(type_, narrowName) != 0) {
        Close();
        return false;
    }
    ChooseOpeningOption();
    FillUnsetSettings();
    return true;
}

void CEpsonPrinter::ChooseOpeningOption() {
    constexpr int32_t kOption = 3;
    for (const ListEntry& entry : ListAt(FreshRange().value_or(PIC_RANGEINF()), kOpeningList)) {
        if (entry.state == kOption && entry.detail != 0)
            SetOnly(*kit_, {kOpeningItem, kOption}, 1);
    }
}

// One choice changes what the next can be, so they are made one by one.
void CEpsonPrinter::FillUnsetSettings() {
    constexpr int kMostRounds = 100; // two items might unset each other for ever
    if (!Data())
        return;
    std::optional<int32_t> last;
    for (int round = 0; round < kMostRounds && RefreshRange(); ++round) {
        const auto data = Data();
        const auto next = data ? FirstUnsetItem(*data, range_) : std::nullopt;
        if (!next || next->item == last || !SetOnly(*kit_, *next))
            return;
        last = next->item;
    }
}

void CEpsonPrinter::Close() {
    kit_.reset();
    range_ = {};
    CloseHandle();
}

std::optional<PIC_RANGEINF> CEpsonPrinter::FreshRange() {
    PIC_RANGEINF range;
    return kit_ && kit_->PIC_GetRange(range) == 0 ? std::optional(range) : std::nullopt;
}

bool CEpsonPrinter::RefreshRange() {
    const auto range = FreshRange();
    range_ = range.value_or(range_);
    return range.has_value();
}

std::optional<PIC_DATAINF> CEpsonPrinter::Data() {
    BYTE buffer[kKitDataSize] = {};
    PIC_DATAINF data;
    return kit_ && kit_->PIC_GetData(buffer, data) == 0 ? std::optional(data) : std::nullopt;
}

bool CEpsonPrinter::ChangeItem(int32_t item, int32_t value) {
    BYTE buffer[kKitDataSize] = {};
    PIC_DATAINF data;
    if (kit_->PIC_GetData(buffer, data) != 0)
        return false;
    SetItem(data, item, value);
    return kit_->PIC_SetData(buffer, data) == 0 && ApplyDevMode();
}

std::optional<DeviceMode> CEpsonPrinter::GetDevMode() {
    int32_t size = 0;
    if (!kit_ || kit_->PIC_GetDevMode(nullptr, size) != 0 || size < 1)
        return std::nullopt;
    std::vector<BYTE> narrow(static_cast<size_t>(size));
    return kit_->PIC_GetDevMode(narrow.data(), size) == 0 ? DevModeAToW(narrow) : std::nullopt;
}

bool CEpsonPrinter::ApplyDevMode() {
    return kit_ && kit_->PIC_SetToDriver() == 0;
}

void CEpsonPrinter::PushSettings() {
    if (const std::vector<BYTE> narrow = attached_ && kit_ ? DevModeWToA(*attached_) : std::vector<BYTE>();
        !narrow.empty())
        kit_->PIC_SetDevMode(narrow.data());
}

void CEpsonPrinter::PullSettings() {
    const auto settings = attached_ ? GetDevMode() : std::nullopt;
    if (settings && SizeOf(*settings->Get()) <= SizeOf(*attached_))
        std::memcpy(attached_, settings->Get(), SizeOf(*settings->Get()));
}

void CEpsonPrinter::AttachDevMode(DEVMODEW* settings) {
    attached_ = settings;
    PushSettings();
    if (attached_)
        RefreshRange();
}

// The printable area is as wide or as high as the paper.
bool CEpsonPrinter::IsBorderless() {
    constexpr size_t kPaperWidth = 4, kPaperHeight = 8, kAreaWidth = 12, kAreaHeight = 16;
    PIC_PRINTINGINF info;
    return kit_ && kit_->PIC_GetPrintingInfo(info) == 0 &&
           (info.At(kPaperWidth) == info.At(kAreaWidth) || info.At(kPaperHeight) == info.At(kAreaHeight));
}

bool CEpsonPrinter::CanBorderless() {
    const auto range = FreshRange();
    return range && range->At(kBorderlessPaperList) >= 2;
}

bool CEpsonPrinter::SetBorderless(bool on) {
    const std::vector<ListEntry> borders = ListAt(FreshRange().value_or(PIC_RANGEINF()), kBorderList);
    if (borders.size() < 2 || !ChangeItem(kBorderItem, borders[on].value) || !RefreshRange())
        return false;
    PullSettings();
    return true;
}

bool CEpsonPrinter::SelectCDPrint() {
    if (!IsSupportMediaType() || !ChangeItem(kMediaItem, kDiscMedia) || !attached_)
        return false;
    PullSettings();
    attached_->dmDefaultSource = DMBIN_MANUAL;
    attached_->dmPaperSize = DMPAPER_A4;
    attached_->dmFields |= DM_PAPERSIZE | DM_DEFAULTSOURCE;
    AttachDevMode(attached_);
    return true;
}

std::vector<int32_t> CEpsonPrinter::MediaValues() const {
    std::vector<int32_t> values;
    for (const ListEntry& entry : ListAt(range_, kMediaList)) {
        if (entry.state == kAvailable)
            values.push_back(entry.value);
    }
    return values;
}

bool CEpsonPrinter::IsSupportMediaType() {
    return !MediaValues().empty();
}

int32_t CEpsonPrinter::GetMediaTypeCount() {
    return static_cast<int32_t>(MediaValues().size());
}

std::optional<int32_t> CEpsonPrinter::GetMediaTypeValue(int32_t index) {
    const std::vector<int32_t> values = MediaValues();
    return IsIndexOf(values, index) ? std::optional(values[index]) : std::nullopt;
}

std::optional<std::u16string> CEpsonPrinter::GetMediaTypeName(int32_t index) {
    const auto value = GetMediaTypeValue(index);
    char text[kKitTextSize] = {};
    if (!value || kit_->PIC_GetString(text, kMediaNames, *value) != 0)
        return std::nullopt;
    return ToUtf16OrLatin1({text, strnlen(text, kKitTextSize)});
}

int32_t CEpsonPrinter::GetCurrentMediaType() {
    const std::vector<int32_t> values = MediaValues();
    const auto data = Data();
    const auto found = data ? std::ranges::find(values, ItemOf(*data, kMediaItem)) : values.end();
    return found == values.end() ? -1 : static_cast<int32_t>(found - values.begin());
}

bool CEpsonPrinter::SelectMediaType(int32_t index) {
    return SelectMediaTypeByValue(GetMediaTypeValue(index).value_or(kUnset));
}

bool CEpsonPrinter::SelectMediaTypeByValue(int32_t value) {
    PushSettings();
    if (!IsSupportMediaType() || value < 0 || !ChangeItem(kMediaItem, value))
        return false;
    PullSettings();
    return true;
}

} // namespace printdesk
