// Private: an open printer. The classes of some makers add media types and borderless printing.
#pragma once

#include "print/printers/device_mode.h"
#include "print/printers/printer_list.h"

#include <memory>
#include <utility>

namespace printdesk {

class CPrinter {
public:
    virtual ~CPrinter() = default;

    virtual bool Open(const std::u16string& name) = 0;
    virtual bool IsOpen() const = 0;
    virtual void Close() = 0;
    virtual PRINTER_TYPE GetType() const = 0;
    // The object's own settings, which are not the attached ones.
    virtual std::optional<DeviceMode> GetDevMode() = 0;
    virtual bool ApplyDevMode() = 0;
    // The working settings, which stay their owner's. The makers' classes read and change them.
    virtual void AttachDevMode(DEVMODEW* settings) { attached_ = settings; }

    virtual bool IsBorderless() { return false; }
    virtual bool CanBorderless() { return false; }
    virtual bool SetBorderless(bool) { return false; }
    virtual bool SelectCDPrint() { return false; }

    virtual bool IsSupportMediaType() { return false; }
    virtual int32_t GetMediaTypeCount() { return 0; }
    virtual std::optional<std::u16string> GetMediaTypeName(int32_t) { return std::nullopt; }
    virtual std::optional<int32_t> GetMediaTypeValue(int32_t) { return std::nullopt; }
    virtual int32_t GetCurrentMediaType() { return -1; }
    virtual bool SelectMediaType(int32_t) { return false; }
    virtual bool SelectMediaTypeByValue(int32_t) { return false; }

    // Empty and null while it is closed.
    const std::u16string& GetName() const { return info_.name; }
    const std::u16string& GetPort() const { return info_.port; }
    HANDLE GetHandle() const { return handle_.get(); }

protected:
    bool OpenHandle(const std::u16string& name);
    void CloseHandle();

    DEVMODEW* attached_ = nullptr;

private:
    std::unique_ptr<void, BOOL (*)(HANDLE)> handle_{nullptr, ClosePrinter};
    PrinterInfo info_;
};

class CGenericPrinter : public CPrinter {
public:
    bool Open(const std::u16string& name) override;
    bool IsOpen() const override { return GetHandle() != nullptr; }
    void Close() override;
    PRINTER_TYPE GetType() const override { return kGenericPrinter; }
    std::optional<DeviceMode> GetDevMode() override { return own_; }
    bool ApplyDevMode() override;

protected:
    std::optional<DeviceMode> own_;
};

// Open, and of the driver's own class when that can open it; else null.
std::unique_ptr<CPrinter> CreatePrinterObject(const std::u16string& name);

} // namespace printdesk
