#include "print/printers/hp_printer.h"
#include "platform/errors.h"
#include "platform/shell/common_dialogs.h"
#include "print/names.h"

#include <algorithm>
#include <cstring>

namespace printdesk {

namespace {

// The name of the answer follows it. It may lie at any address.
struct Command {
    uint32_t signature;
    uint8_t command, status;
    uint16_t number;
    uint32_t version;
    int32_t value;
};

static_assert(sizeof(Command) == 16);

constexpr uint32_t kSignature = 0xBADACC00, kSignatureBits = 0xFFFFFF00, kVersion = 0x10000;
constexpr uint8_t kNoCommand = 0, kQueryMediaType = 3, kAnswered = 0;
constexpr int32_t kMostMediaTypes = 1024;

Command CommandIn(std::span<const BYTE> record) {
    Command command;
    std::memcpy(&command, record.data(), sizeof command);
    return command;
}

std::u16string NameIn(std::span<const BYTE> record) {
    WCHAR name[kPrintNameSize] = {};
    const auto text = record.subspan(sizeof(Command));
    std::memcpy(name, text.data(),
                std::min(text.size() / sizeof(WCHAR), std::size(name) - 1) * sizeof(WCHAR));
    return name;
}

} // namespace

bool CHpPrinter::Open(const std::u16string& name) {
    if (!CGenericPrinter::Open(name))
        return false;
    DWORD size = 0;
    const bool isOffered =
        GetPrinterDataW(GetHandle(), u"CmdBufOffset", nullptr, reinterpret_cast<BYTE*>(&commandOffset_),
                        sizeof commandOffset_, &size) == ERROR_SUCCESS &&
        size == sizeof commandOffset_;
    const auto record = CommandRecord(*own_->Get());
    if (!isOffered || record.empty() || (CommandIn(record).signature & kSignatureBits) != kSignature)
        commandOffset_ = 0;
    return true;
}

DEVMODEW& CHpPrinter::Settings() {
    return attached_ ? *attached_ : *own_->Get();
}

std::span<BYTE> CHpPrinter::CommandRecord(DEVMODEW& settings) const {
    if (commandOffset_ == 0 ||
        size_t{commandOffset_} + sizeof(Command) + sizeof(WCHAR) > settings.dmDriverExtra)
        return {};
    return std::span(reinterpret_cast<BYTE*>(&settings), SizeOf(settings))
        .subspan(settings.dmSize + commandOffset_);
}

std::optional<CHpPrinter::MediaType> CHpPrinter::Query(uint16_t number) {
    const auto record = own_ ? CommandRecord(Settings()) : std::span<BYTE>();
    if (record.empty())
        return std::nullopt;
    const Command before = CommandIn(record);
    const Command question = {before.signature, kQueryMediaType, kAnswered, number, kVersion, before.value};
    std::memcpy(record.data(), &question, sizeof question);
    const LONG result = CommitDevMode(GetHandle(), GetName(), Settings());
    record[offsetof(Command, command)] = kNoCommand;
    const Command answer = CommandIn(record);
    if (result != IDOK || answer.status != kAnswered)
        return std::nullopt;
    return MediaType{answer.value, NameIn(record)};
}

std::optional<CHpPrinter::MediaType> CHpPrinter::MediaTypeAt(int32_t index) {
    return index >= 0 && index < kMostMediaTypes ? Query(static_cast<uint16_t>(index + 1)) : std::nullopt;
}

// Some drivers repeat their last answer in place of failing.
std::vector<int32_t> CHpPrinter::Values() {
    std::vector<int32_t> values;
    while (const auto type = MediaTypeAt(static_cast<int32_t>(values.size()))) {
        if (!values.empty() && type->value == values.back())
            break;
        values.push_back(type->value);
    }
    return values;
}

bool CHpPrinter::IsSupportMediaType() {
    return Query(0).has_value();
}

int32_t CHpPrinter::GetMediaTypeCount() {
    return static_cast<int32_t>(Values().size());
}

std::optional<std::u16string> CHpPrinter::GetMediaTypeName(int32_t index) {
    const auto type = MediaTypeAt(index);
    return type ? std::optional(type->name) : std::nullopt;
}

std::optional<int32_t> CHpPrinter::GetMediaTypeValue(int32_t index) {
    const auto type = MediaTypeAt(index);
    return type ? std::optional(type->value) : std::nullopt;
}

int32_t CHpPrinter::GetCurrentMediaType() {
    const std::vector<int32_t> values = Values();
    if (values.empty())
        return -1;
    const auto found = std::ranges::find(values, static_cast<int32_t>(Settings().dmMediaType));
    return found == values.end() ? -1 : static_cast<int32_t>(found - values.begin());
}

bool CHpPrinter::Select(int32_t value, DWORD fields) {
    DEVMODEW& settings = Settings();
    settings.dmMediaType = static_cast<DWORD>(value);
    settings.dmFields = fields;
    CommitDevMode(GetHandle(), GetName(), settings);
    return settings.dmMediaType == static_cast<DWORD>(value);
}

bool CHpPrinter::SelectMediaType(int32_t index) {
    const auto type = MediaTypeAt(index);
    return type && Select(type->value, Settings().dmFields | DM_MEDIATYPE | DM_PRINTQUALITY);
}

bool CHpPrinter::SelectMediaTypeByValue(int32_t value) {
    return own_ && commandOffset_ != 0 && Select(value, DM_MEDIATYPE);
}

} // namespace printdesk
