// Private: a printer's settings with the driver's part behind them, and their form with 8-bit names.
#pragma once

#include "platform/printing/printers.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace printdesk {

inline size_t SizeOf(const DEVMODEW& record) {
    return size_t{record.dmSize} + record.dmDriverExtra;
}

// Its record stays at its address when it is moved.
class DeviceMode {
public:
    explicit DeviceMode(size_t size); // all zero
    explicit DeviceMode(std::span<const BYTE> bytes);
    static DeviceMode CopyOf(const DEVMODEW& record);

    DEVMODEW* Get() { return reinterpret_cast<DEVMODEW*>(bytes_.data()); }
    const DEVMODEW* Get() const { return reinterpret_cast<const DEVMODEW*>(bytes_.data()); }
    DEVMODEW* operator->() { return Get(); }
    const DEVMODEW* operator->() const { return Get(); }

private:
    std::vector<BYTE> bytes_; // never less than a whole record
};

// The printer's own settings.
std::optional<DeviceMode> GetDriverDevMode(HANDLE printer, const std::u16string& name);
// Has the driver check and correct the settings. Answers as DocumentPropertiesW.
LONG CommitDevMode(HANDLE printer, const std::u16string& name, DEVMODEW& settings);

// Empty, or none, when the sizes in the record can't be.
std::vector<BYTE> DevModeWToA(const DEVMODEW& wide);
std::optional<DeviceMode> DevModeAToW(std::span<const BYTE> narrow);

} // namespace printdesk
