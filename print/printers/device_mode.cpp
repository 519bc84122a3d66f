#include "print/printers/device_mode.h"
#include "platform/shell/common_dialogs.h"
#include "print/names.h"

#include <algorithm>
#include <cstring>

namespace printdesk {

namespace {

// The 8-bit form: device name, numbers, form name, the rest. Each name is half as long.
constexpr size_t kNameBytes = CCHDEVICENAME, kBytesSaved = 2 * kNameBytes;
constexpr size_t kNumbers = offsetof(DEVMODEW, dmSpecVersion), kRest = offsetof(DEVMODEW, dmLogPixels);
constexpr size_t kNumbersSize = offsetof(DEVMODEW, dmFormName) - kNumbers;
constexpr size_t kNarrowSizeField = offsetof(DEVMODEW, dmSize) - kNameBytes;
constexpr size_t kNarrowFormName = kNameBytes + kNumbersSize, kNarrowRest = kRest - kBytesSaved;

void AppendNarrow(std::vector<BYTE>& bytes, const WCHAR* name) {
    char field[kNameBytes] = {};
    CopyText(field, kNameBytes, ToUtf8(TextInField(name, CCHDEVICENAME)));
    bytes.insert(bytes.end(), std::begin(field), std::end(field));
}

void Widen(const BYTE* field, WCHAR* name) {
    const auto* text = reinterpret_cast<const char*>(field);
    CopyText(name, CCHDEVICENAME, ToUtf16({text, strnlen(text, kNameBytes)}));
}

} // namespace

DeviceMode::DeviceMode(size_t size) : bytes_(std::max(size, sizeof(DEVMODEW))) {}

DeviceMode::DeviceMode(std::span<const BYTE> bytes) : DeviceMode(bytes.size()) {
    std::ranges::copy(bytes, bytes_.begin());
}

DeviceMode DeviceMode::CopyOf(const DEVMODEW& record) {
    return DeviceMode({reinterpret_cast<const BYTE*>(&record), SizeOf(record)});
}

std::optional<DeviceMode> GetDriverDevMode(HANDLE printer, const std::u16string& name) {
    const LONG size = DocumentPropertiesW(nullptr, printer, name.c_str(), nullptr, nullptr, 0);
    if (size < 1)
        return std::nullopt;
    DeviceMode settings(static_cast<size_t>(size));
    if (DocumentPropertiesW(nullptr, printer, name.c_str(), settings.Get(), nullptr, DM_OUT_BUFFER) != IDOK)
        return std::nullopt;
    return settings;
}

LONG CommitDevMode(HANDLE printer, const std::u16string& name, DEVMODEW& settings) {
    return DocumentPropertiesW(nullptr, printer, name.c_str(), &settings, &settings,
                               DM_IN_BUFFER | DM_OUT_BUFFER);
}

std::vector<BYTE> DevModeWToA(const DEVMODEW& wide) {
    if (wide.dmSize < kRest)
        return {};
    const auto* bytes = reinterpret_cast<const BYTE*>(&wide);
    std::vector<BYTE> narrow;
    AppendNarrow(narrow, wide.dmDeviceName);
    narrow.insert(narrow.end(), bytes + kNumbers, bytes + kNumbers + kNumbersSize);
    AppendNarrow(narrow, wide.dmFormName);
    narrow.insert(narrow.end(), bytes + kRest, bytes + SizeOf(wide));
    const auto size = static_cast<WORD>(wide.dmSize - kBytesSaved);
    std::memcpy(&narrow[kNarrowSizeField], &size, sizeof size);
    return narrow;
}

std::optional<DeviceMode> DevModeAToW(std::span<const BYTE> narrow) {
    if (narrow.size() < kNarrowRest)
        return std::nullopt;
    DeviceMode wide(narrow.size() + kBytesSaved);
    auto* bytes = reinterpret_cast<BYTE*>(wide.Get());
    Widen(narrow.data(), wide->dmDeviceName);
    std::ranges::copy(narrow.subspan(kNameBytes, kNumbersSize), bytes + kNumbers);
    Widen(&narrow[kNarrowFormName], wide->dmFormName);
    std::ranges::copy(narrow.subspan(kNarrowRest), bytes + kRest);
    if (wide->dmSize < kNarrowRest || wide->dmSize > UINT16_MAX - kBytesSaved ||
        SizeOf(*wide.Get()) > narrow.size())
        return std::nullopt;
    wide->dmSize += kBytesSaved;
    return wide;
}

} // namespace printdesk
