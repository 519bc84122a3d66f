// Private: the maker's kit, as far as the Epson class uses it. There is none for this system, so the factory
// gives none and such printers are generic, unless another factory is put in its place.
#pragma once

#include "platform/types.h"

#include <cstring>
#include <functional>
#include <memory>

namespace printdesk {

// The kit's records are known only by the byte positions of their 32-bit values.
template <size_t kSize>
struct KitRecord {
    int32_t At(size_t position) const {
        int32_t value;
        std::memcpy(&value, bytes + position, sizeof value);
        return value;
    }
    void Set(size_t position, int32_t value) { std::memcpy(bytes + position, &value, sizeof value); }

    BYTE bytes[kSize] = {};
};

struct PIC_PRINTERTYPE : KitRecord<1024> {};
struct PIC_RANGEINF : KitRecord<9304> {}; // lists of what can be chosen
struct PIC_DATAINF : KitRecord<520> {};   // what is chosen
struct PIC_PRINTINGINF : KitRecord<20> {};

constexpr size_t kKitNameSize = 512, kKitDataSize = 1024, kKitTextSize = 256;

// Every call answers 0 for success. Settings have the form with 8-bit names.
class CPicPresetLink {
public:
    virtual ~CPicPresetLink() = default;

    virtual int32_t PIC_PrinterSpecifies(PIC_PRINTERTYPE& type, const char* printerName) = 0;
    virtual int32_t PIC_SetToDriver() = 0;
    virtual int32_t PIC_GetDevMode(BYTE* settings, int32_t& size) = 0; // null asks for the size
    virtual int32_t PIC_SetDevMode(const BYTE* settings) = 0;
    virtual int32_t PIC_GetPrintingInfo(PIC_PRINTINGINF& info) = 0;
    virtual int32_t PIC_SetData(const BYTE* buffer, const PIC_DATAINF& data) = 0;
    virtual int32_t PIC_GetData(BYTE* buffer, PIC_DATAINF& data) = 0;
    virtual int32_t PIC_GetRange(PIC_RANGEINF& range) = 0;
    virtual int32_t PIC_GetString(char* text, int32_t kind, int32_t value) = 0;
};

inline std::function<std::unique_ptr<CPicPresetLink>(int32_t version)> makeEpsonKit = [](int32_t) {
    return nullptr;
};

} // namespace printdesk
