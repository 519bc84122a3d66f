// Private: printers whose driver answers questions for media types through a command record in its part of
// the settings. Without that record they are generic.
#pragma once

#include "print/printers/printer.h"

namespace printdesk {

class CHpPrinter : public CGenericPrinter {
public:
    bool Open(const std::u16string& name) override;
    PRINTER_TYPE GetType() const override { return kHpPrinter; }

    bool IsSupportMediaType() override;
    int32_t GetMediaTypeCount() override;
    std::optional<std::u16string> GetMediaTypeName(int32_t index) override;
    std::optional<int32_t> GetMediaTypeValue(int32_t index) override;
    int32_t GetCurrentMediaType() override;
    bool SelectMediaType(int32_t index) override;
    bool SelectMediaTypeByValue(int32_t value) override;

private:
    struct MediaType {
        int32_t value;
        std::u16string name;
    };

    DEVMODEW& Settings();
    // From the record to the end of the settings; empty when it does not lie in them.
    std::span<BYTE> CommandRecord(DEVMODEW& settings) const;
    std::optional<MediaType> Query(uint16_t number); // from 1; 0 asks whether there are any
    std::optional<MediaType> MediaTypeAt(int32_t index);
    std::vector<int32_t> Values();
    bool Select(int32_t value, DWORD fields);

    DWORD commandOffset_ = 0; // in the driver's part; 0 when there is no record
};

} // namespace printdesk
