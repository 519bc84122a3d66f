// Makes a format plug of a C++ class. The class derives from Format and has a member function for each step
// that its format supports; MakePlug fills the slots of these and leaves the others 0. A step fails by
// raising a CodedError: the slot then answers 0 and keeps the code. Nothing raised leaves a slot.
//
//   void ReadInfo()                                fills info, which holds the caller's request
//   void ReadThumbInfo()
//   void EnumImageInfo(InfoItemCallback, void*)
//   void EnumLayerInfo(InfoItemCallback, void*)
//   void StartReadImage(RowFormat&)                gets a plain, visible, opaque layer over the whole picture
//   void StartReadLayer(RowFormat&)
//   int  ReadRows(int count, uint8_t* const* planes, int step)
//   void CreateImage(const ImageCreateInfo&, WriteLayout&)
//   void OpenForUpdate()                           CreateImage without a record
//   void CreateLayer(const RowFormat&, WriteLayout&)
//   bool AddImageInfo(int id, const void* data, int size)
//   bool AddLayerInfo(int id, const void* data, int size)
//   void StartWriteImage()
//   void StartWriteLayer()
//   int  WriteRows(int count, uint8_t* const* planes, int step)
//   bool NextLayer()
//   void Finish()                                  before the instance goes
//   static constexpr SaveListEntry kSaveList[]
//   static constexpr int32_t kOnlyError            what GetLastError says whatever happened
#pragma once

#include "codec/codec.h"
#include "platform/errors.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <new>
#include <string>
#include <type_traits>
#include <utility>

// How many bytes of pixels a byte of the file may stand for, given what its way of coding allows. Of pictures
// that are too large for a stitch, which takes 4 GB of colours, those that are next to empty are left out:
// they would take minutes and gigabytes for nothing.
constexpr int64_t MostPerFileByte(int64_t width, int64_t height, int64_t ofCoding) {
    constexpr int64_t kMostStitched = UINT32_MAX / 3, kMostOfGiants = 500;
    return width > 0 && height > kMostStitched / width ? std::min(ofCoding, kMostOfGiants) : ofCoding;
}

// For going back to the file of a stream: its name, also once the process has gone to another folder. Empty
// when it has none.
EXPORTED std::u16string FileNameOf(ZelIOStream* stream);

class Format {
public:
    Format(ZelIOStream* stream, int32_t mode) : stream(stream), mode(mode) { info.size = sizeof info; }
    Format(const Format&) = delete;
    Format& operator=(const Format&) = delete;

    ZelIOStream* stream;
    int32_t mode;
    ImageInfo info{};
    int32_t lastError = 0;

protected:
    // Dots per inch, as items and in files that count by the metre.
    struct Resolution {
        int32_t x = 0, y = 0;

        void Report(InfoItemCallback callback, void* user) const {
            callback(kItemXResolution, sizeof x, &x, user);
            callback(kItemYResolution, sizeof y, &y, user);
        }
        bool Take(int32_t id, const void* data, int32_t size) {
            if ((id != kItemXResolution && id != kItemYResolution) || !data || size < 4)
                return false;
            std::memcpy(id == kItemXResolution ? &x : &y, data, 4);
            return true;
        }
        static int32_t FromMetre(int64_t perMetre) {
            return static_cast<int32_t>((perMetre * 100 + 1969) / 3937);
        }
        static int32_t ToMetre(int64_t dots) { return static_cast<int32_t>((dots * 3937 + 50) / 100); }
    };

    // How many bytes of pixels a byte of the file may stand for. A cut file still shows its first rows.
    static constexpr int64_t kMostUnpacked = 64, kMostOfRunLengths = 1000;
    // Raises when the picture is larger than its file can hold.
    void CheckSize(int64_t pixelBytes, int64_t mostPerFileByte) const {
        constexpr int64_t kSmallPicture = 1 << 20;
        mostPerFileByte = MostPerFileByte(info.width, info.height, mostPerFileByte);
        if (pixelBytes > kSmallPicture && pixelBytes / mostPerFileByte > stream->seek(stream, 0, 2))
            throw CodedError(kErrorUnsupported);
    }

    // Keeps what the picture to be written is like.
    void TakePicture(const ImageCreateInfo& picture) {
        info.colorModel = picture.colorModel;
        info.bits = picture.bits;
        info.width = picture.width;
        info.height = picture.height;
        info.channelCount = picture.channelCount;
        CopyPalette(picture);
    }
    void CopyPalette(const ImageCreateInfo& picture) {
        info.hasPalette = picture.hasPalette;
        info.paletteCount = std::clamp(picture.paletteCount, 0, 256);
        std::copy(std::begin(picture.palette), std::end(picture.palette), info.palette);
    }
    void CopyPalette(RowFormat& rows) const {
        rows.hasPalette = info.hasPalette;
        rows.paletteCount = info.paletteCount;
        std::copy(std::begin(info.palette), std::end(info.palette), rows.palette);
    }
};

// The second word of a SaveOptions record, or of none; the third likewise.
inline int32_t OptionWord(const void* options, int index, int32_t fallback) {
    if (!options)
        return fallback;
    int32_t value;
    std::memcpy(&value, static_cast<const int32_t*>(options) + index, sizeof value);
    return value;
}

// Records carry their size first; only as much is copied as both sides have, and the caller's size stays.
template <class Record>
Record CopyRecordIn(const Record* from) {
    Record record{};
    if (from)
        std::memcpy(&record, from, std::clamp<size_t>(from->size < 0 ? 0 : from->size, 4, sizeof record));
    record.size = sizeof record;
    return record;
}
template <class Record>
void CopyRecordOut(const Record& from, Record* to) {
    if (!to || to->size <= 4)
        return;
    const size_t bytes = std::min<size_t>(to->size, sizeof from);
    std::memcpy(reinterpret_cast<char*>(to) + 4, reinterpret_cast<const char*>(&from) + 4, bytes - 4);
}

template <class F>
struct PlugOf final : PlugInstance {
    PlugOf(ZelIOStream* stream, int32_t mode) : PlugInstance{}, format(stream, mode) { FillSlots(); }

    F format;

private:
    template <class Step>
    static int32_t Try(PlugInstance* plug, Step step) noexcept {
        F& format = static_cast<PlugOf*>(plug)->format;
        try {
            if constexpr (std::is_void_v<decltype(step(format))>) {
                step(format);
                return 1;
            } else {
                return static_cast<int32_t>(step(format));
            }
        } catch (const CodedError& error) {
            format.lastError = error.Code();
        } catch (const std::bad_alloc&) {
            format.lastError = kErrorMemory;
        } catch (...) {
            format.lastError = kErrorUnknown;
        }
        return 0;
    }

    template <class Step>
    static int32_t TryInfo(PlugInstance* plug, ImageInfo* out, Step step) noexcept {
        if (!out)
            return 0;
        return Try(plug, [&](F& f) {
            // The record may still hold the answer of an earlier open.
            const ImageInfo request = CopyRecordIn(out);
            f.info = {};
            f.info.size = sizeof f.info;
            f.info.width = request.width;
            f.info.height = request.height;
            f.info.request = request.request;
            step(f);
            CopyRecordOut(f.info, out);
        });
    }

    template <class Step>
    static int32_t TryStart(PlugInstance* plug, RowFormat* out, Step step) noexcept {
        return Try(plug, [&](F& f) {
            RowFormat rows{};
            rows.size = sizeof rows;
            rows.kind = kLayerPlain;
            rows.planeCount = 1;
            rows.rect = {0, 0, f.info.width, f.info.height};
            rows.rowOrder = kTopRowFirst;
            rows.visible = 1;
            rows.opacity = 255;
            step(f, rows);
            CopyRecordOut(rows, out);
        });
    }

    // A null or empty request for rows reaches no format.
    template <class Step>
    static int32_t TryRows(PlugInstance* plug, int32_t count, uint8_t* const* planes, Step step) noexcept {
        if (count <= 0 || !planes || !planes[0])
            return 0;
        return Try(plug, step);
    }

    void FillSlots() {
        if constexpr (requires(F f) { f.ReadInfo(); })
            readInfo = [](PlugInstance* p, ImageInfo* out) {
                return TryInfo(p, out, [](F& f) { f.ReadInfo(); });
            };
        if constexpr (requires(F f) { f.ReadThumbInfo(); })
            readThumbInfo = [](PlugInstance* p, ImageInfo* out) {
                return TryInfo(p, out, [](F& f) { f.ReadThumbInfo(); });
            };
        if constexpr (requires(F f, InfoItemCallback c, void* u) { f.EnumImageInfo(c, u); })
            enumImageInfo = [](PlugInstance* p, InfoItemCallback callback, void* user) {
                if (callback)
                    Try(p, [&](F& f) { f.EnumImageInfo(callback, user); });
            };
        if constexpr (requires(F f, InfoItemCallback c, void* u) { f.EnumLayerInfo(c, u); })
            enumLayerInfo = [](PlugInstance* p, InfoItemCallback callback, void* user) {
                if (callback)
                    Try(p, [&](F& f) { f.EnumLayerInfo(callback, user); });
            };
        if constexpr (requires(F f, RowFormat & r) { f.StartReadImage(r); })
            startReadImage = [](PlugInstance* p, RowFormat* out) {
                return TryStart(p, out, [](F& f, RowFormat& rows) { return f.StartReadImage(rows); });
            };
        if constexpr (requires(F f, RowFormat & r) { f.StartReadLayer(r); })
            startReadLayer = [](PlugInstance* p, RowFormat* out) {
                return TryStart(p, out, [](F& f, RowFormat& rows) { return f.StartReadLayer(rows); });
            };
        if constexpr (requires(F f, uint8_t* const* planes) { f.ReadRows(1, planes, 1); })
            readRows = [](PlugInstance* p, int32_t count, uint8_t* const* planes, int32_t step) {
                return TryRows(p, count, planes, [&](F& f) { return f.ReadRows(count, planes, step); });
            };
        if constexpr (requires(F f, const ImageCreateInfo& i, WriteLayout& l) { f.CreateImage(i, l); })
            createImage = [](PlugInstance* p, const ImageCreateInfo* in, WriteLayout* out) {
                if (!in)
                    return 0;
                return Try(p, [&](F& f) {
                    const ImageCreateInfo picture = CopyRecordIn(in);
                    if (picture.width <= 0 || picture.height <= 0)
                        throw CodedError(kErrorUnsupported);
                    WriteLayout layout{sizeof layout, {0, 0}, 0, 1, kTopRowFirst, 1, 0};
                    f.CreateImage(picture, layout);
                    CopyRecordOut(layout, out);
                });
            };
        if constexpr (requires(F f) { f.OpenForUpdate(); })
            createImage = [](PlugInstance* p, const ImageCreateInfo*, WriteLayout*) {
                return Try(p, [](F& f) { f.OpenForUpdate(); });
            };
        if constexpr (requires(F f, const RowFormat& r, WriteLayout& l) { f.CreateLayer(r, l); })
            createLayer = [](PlugInstance* p, const RowFormat* in, WriteLayout* out) {
                if (!in)
                    return 0;
                return Try(p, [&](F& f) {
                    WriteLayout layout{sizeof layout, {0, 0}, 0, 1, kTopRowFirst, 1, 0};
                    if (out)
                        layout = CopyRecordIn(out);
                    f.CreateLayer(CopyRecordIn(in), layout);
                    CopyRecordOut(layout, out);
                });
            };
        if constexpr (requires(F f) { f.AddImageInfo(1, nullptr, 1); })
            addImageInfo = [](PlugInstance* p, int32_t id, const void* data, int32_t size) {
                return Try(p, [&](F& f) { return f.AddImageInfo(id, data, size); });
            };
        if constexpr (requires(F f) { f.AddLayerInfo(1, nullptr, 1); })
            addLayerInfo = [](PlugInstance* p, int32_t id, const void* data, int32_t size) {
                return Try(p, [&](F& f) { return f.AddLayerInfo(id, data, size); });
            };
        if constexpr (requires(F f) { f.StartWriteImage(); })
            startWriteImage = [](PlugInstance* p) { return Try(p, [](F& f) { f.StartWriteImage(); }); };
        if constexpr (requires(F f) { f.StartWriteLayer(); })
            startWriteLayer = [](PlugInstance* p) { return Try(p, [](F& f) { f.StartWriteLayer(); }); };
        if constexpr (requires(F f, uint8_t* const* planes) { f.WriteRows(1, planes, 1); })
            writeRows = [](PlugInstance* p, int32_t count, uint8_t* const* planes, int32_t step) {
                return TryRows(p, count, planes, [&](F& f) { return f.WriteRows(count, planes, step); });
            };
        if constexpr (requires(F f) { f.NextLayer(); })
            nextLayer = [](PlugInstance* p) { return Try(p, [](F& f) { return f.NextLayer(); }); };
        destroy = [](PlugInstance* p) {
            if constexpr (requires(F f) { f.Finish(); })
                Try(p, [](F& f) { f.Finish(); });
            delete static_cast<PlugOf*>(p);
        };
        getLastError = [](PlugInstance* p) {
            if constexpr (requires { F::kOnlyError; }) {
                (void)p;
                return static_cast<int32_t>(F::kOnlyError);
            } else {
                F& format = static_cast<PlugOf*>(p)->format;
                if (format.lastError == 0)
                    format.lastError = kErrorUnknown;
                return format.lastError;
            }
        };
        if constexpr (requires { F::kSaveList; })
            getSaveList = [](int32_t room, SaveListEntry* entries) {
                const int32_t total = static_cast<int32_t>(std::size(F::kSaveList));
                if (entries)
                    std::copy_n(F::kSaveList, std::clamp(room, 0, total), entries);
                return total;
            };
    }
};

// The instance, or 0 when there is no memory or the format refuses by raising.
template <class F>
PlugInstance* MakePlug(ZelIOStream* stream, int32_t mode) noexcept {
    try {
        return new PlugOf<F>(stream, mode);
    } catch (...) {
        return nullptr;
    }
}

// What a format's GetPlugInfo does.
inline int32_t CopyPlugInfo(const PlugInfo& info, PlugInfo* out) {
    if (!out || out->size < 0)
        return 0;
    std::memcpy(out, &info, std::min<size_t>(out->size, sizeof info));
    return 1;
}
