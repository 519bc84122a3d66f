// Opening metafiles. The chain of records is checked here once: each lies inside the file, and the last one
// says that it is the last.
#include "platform/metafiles/metafiles.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_budget.h"
#include "platform/metafiles/metafile_player.h"

#include <algorithm>
#include <cstdio>
#include <memory>

static constexpr uint32_t kSignature = 0x464D4520; // " EMF"
static constexpr uint64_t kLargest = 512 << 20;
static constexpr uint64_t kShortestHead = 88;

static bool ReadHeader(const RecordBytes& head, ENHMETAHEADER& header) {
    if (!head.Has(0, kShortestHead) || head.U32(0) != 1 || head.U32(40) != kSignature) {
        return false;
    }
    header = {};
    std::memcpy(&header, head.Data(), std::min<size_t>({sizeof header, head.U32(4), head.Size()}));
    const auto usable = [](const SIZE& size) {
        return size.cx > 0 && size.cy > 0 && size.cx <= 0xFFFF && size.cy <= 0xFFFF;
    };
    return header.nSize >= kShortestHead && header.nBytes >= header.nSize && usable(header.szlDevice) &&
           usable(header.szlMillimeters);
}

static bool RecordsAreWhole(const std::vector<uint8_t>& bytes) {
    constexpr uint32_t kEnd = 14;
    const RecordBytes all(bytes.data(), bytes.size());
    for (uint64_t at = 0; all.Has(at, 8); at += all.U32(at + 4)) {
        if (all.U32(at + 4) < 8 || !all.Has(at, all.U32(at + 4))) {
            return false;
        }
        if (all.U32(at) == kEnd) {
            return true;
        }
    }
    return false;
}

HENHMETAFILE GetEnhMetaFileA(const char* path) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(path ? std::fopen(path, "rbe") : nullptr, std::fclose);
    if (!file) {
        return nullptr;
    }
    auto metafile = std::make_unique<PlatformMetafile>();
    std::vector<uint8_t>& bytes = metafile->bytes;
    bytes.resize(sizeof(ENHMETAHEADER));
    bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file.get()));
    if (!ReadHeader({bytes.data(), bytes.size()}, metafile->header) || metafile->header.nBytes > kLargest ||
        std::fseek(file.get(), 0, SEEK_END) != 0 ||
        std::ftell(file.get()) < static_cast<long>(metafile->header.nBytes) ||
        std::fseek(file.get(), 0, SEEK_SET) != 0) {
        return nullptr;
    }
    bytes.resize(metafile->header.nBytes);
    if (std::fread(bytes.data(), 1, bytes.size(), file.get()) != bytes.size() || !RecordsAreWhole(bytes)) {
        return nullptr;
    }
    return metafile.release();
}

HENHMETAFILE SetWinMetaFileBits(UINT size, const BYTE* bits, HDC reference, const METAFILEPICT*) {
    constexpr uint64_t kHead = 18, kShortestRecord = 6;
    if (!bits || size < kHead + kShortestRecord || size > kLargest) {
        return nullptr;
    }
    const RecordBytes all(bits, size);
    if ((all.U16(0) != 1 && all.U16(0) != 2) || all.U16(2) != kHead / 2) {
        return nullptr;
    }
    uint64_t at = kHead;
    for (;; at += uint64_t{2} * all.U32(at)) {
        if (!all.Has(at, kShortestRecord) || uint64_t{2} * all.U32(at) < kShortestRecord ||
            !all.Has(at, uint64_t{2} * all.U32(at))) {
            return nullptr;
        }
        if (all.U16(at + 4) == 0) {
            break;
        }
    }
    auto metafile = std::make_unique<PlatformMetafile>();
    metafile->bytes.assign(bits, bits + at + kShortestRecord);
    metafile->enhanced = false;
    ENHMETAHEADER& header = metafile->header;
    header.iType = 1;
    header.nSize = sizeof header;
    header.dSignature = kSignature;
    header.nVersion = 0x10000;
    header.nBytes = static_cast<DWORD>(metafile->bytes.size());
    header.szlDevice = {GetDeviceCaps(reference, HORZRES), GetDeviceCaps(reference, VERTRES)};
    header.szlMillimeters = {GetDeviceCaps(reference, HORZSIZE), GetDeviceCaps(reference, VERTSIZE)};
    header.rclBounds = {0, 0, header.szlDevice.cx - 1, header.szlDevice.cy - 1};
    header.rclFrame = {0, 0, header.szlMillimeters.cx * 100, header.szlMillimeters.cy * 100};
    return metafile.release();
}

UINT GetEnhMetaFileHeader(HENHMETAFILE metafile, UINT size, ENHMETAHEADER* header) {
    if (!metafile) {
        return 0;
    }
    if (!header) {
        return sizeof *header;
    }
    const UINT given = std::min<UINT>(size, sizeof *header);
    std::memcpy(header, &metafile->header, given);
    return given;
}

BOOL PlayEnhMetaFile(HDC context, HENHMETAFILE metafile, const RECT* rectangle) {
    constexpr int64_t kMostWork = int64_t{1} << 34; // about ten seconds of one core
    if (!context || !metafile || !rectangle) {
        return FALSE;
    }
    const RECT& frame = metafile->header.rclFrame;
    if (rectangle->left == rectangle->right || rectangle->top == rectangle->bottom ||
        frame.left == frame.right || frame.top == frame.bottom) {
        return FALSE;
    }
    const DrawingBudget budget(kMostWork);
    try {
        const bool played = metafile->enhanced ? PlayEnhancedRecords(*metafile, *context, *rectangle)
                                               : PlayWindowsRecords(*metafile, *context, *rectangle);
        return played && DrawingBudget::Spend(0);
    } catch (const CodedError&) {
        return FALSE;
    }
}

BOOL DeleteEnhMetaFile(HENHMETAFILE metafile) {
    delete metafile;
    return metafile != nullptr;
}
