// The colour table of the picture libraries, over Little CMS.
#include "outside/zelsys/zelsys.h"

#include "platform/locks.h"
#include "platform/parallel.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <lcms2.h>
#include <memory>
#include <vector>

namespace {

struct CloseProfile {
    void operator()(void* profile) const { cmsCloseProfile(profile); }
};

// A profile lives as long as a handle or a transform needs it.
struct Profile {
    // A copy of the record's data, which IsSame compares. It stays empty for profiles that were
    // built here and not opened from a record.
    std::vector<unsigned char> bytes;
    std::unique_ptr<void, CloseProfile> opened;
};

struct DeleteTransform {
    void operator()(void* transform) const { cmsDeleteTransform(transform); }
};

using Transform = std::unique_ptr<void, DeleteTransform>;

// Ties a pixel code of the interface to the format of Little CMS. The bytes are those of a whole
// pixel, such as 3 channels of 2 bytes making 6, and must agree with the format, since all row
// sizes come from them.
struct PixelFormat {
    uint32_t code;
    cmsUInt32Number format;
    size_t bytes;
};

constexpr PixelFormat kFormats[] = {{kColorBgr24, TYPE_BGR_8, 3},
                                    {kColorBgr48, TYPE_BGR_16, 6},
                                    {kColorCmyk32Inverted, TYPE_CMYK_8_REV, 4},
                                    {kColorCmyk32, TYPE_CMYK_8, 4}};

const PixelFormat* FindFormat(uint32_t code) {
    for (const PixelFormat& format : kFormats)
        if (format.code == code)
            return &format;
    return nullptr;
}

} // namespace

struct ZelColorProfile {
    std::shared_ptr<const Profile> profile;
};

// The real transform depends on the pixel formats, which are known when the first pixels come.
struct ZelColorConversion {
    // Shared with the handles, so a caller may close its profiles while the conversion is still in
    // use. There is one intent for each profile, at the same index.
    std::vector<std::shared_ptr<const Profile>> profiles;
    std::vector<cmsUInt32Number> intents;

    Mutex mutex;
    struct Made {
        cmsUInt32Number input, output;
        Transform transform;
    };
    std::vector<Made> made GUARDED_BY(mutex);

    // Gives the transform for a pair of formats, making it on first use. The pointer stays valid
    // until the conversion is released: when the list grows, only the owning pointers move.
    cmsHTRANSFORM For(cmsUInt32Number input, cmsUInt32Number output) {
        Guard guard(mutex);
        for (const Made& known : made)
            if (known.input == input && known.output == output)
                return known.transform.get();
        // A profile in the middle is gone into and left again.
        std::vector<cmsHPROFILE> line;
        std::vector<cmsUInt32Number> lineIntents;
        for (size_t i = 0; i < profiles.size(); i++)
            for (int times = i > 0 && i + 1 < profiles.size() ? 2 : 1; times; times--) {
                line.push_back(profiles[i]->opened.get());
                lineIntents.push_back(intents[i]);
            }
        // Each entry of the line needs its own value here: no black point compensation, and full
        // adaptation to the white point.
        std::vector<cmsBool> compensations(line.size(), FALSE);
        std::vector<cmsFloat64Number> adaptations(line.size(), 1.0);
        // Without the cache of the last pixel, several threads may use one transform.
        Transform transform(cmsCreateExtendedTransform(
            nullptr, static_cast<cmsUInt32Number>(line.size()), line.data(), compensations.data(),
            lineIntents.data(), adaptations.data(), nullptr, 0, input, output, cmsFLAGS_NOCACHE));
        if (transform)
            made.push_back({input, output, std::move(transform)});
        // After a failure the last entry cannot be the wanted pair, because the search above would
        // have found it. The answer is null then, and the next call tries again.
        return made.empty() || made.back().input != input || made.back().output != output
                   ? nullptr
                   : made.back().transform.get();
    }
};

namespace {

bool IsOf(ZelProfile profile, cmsColorSpaceSignature space) {
    return profile && cmsGetColorSpace(profile->profile->opened.get()) == space;
}

// Takes only records of kind 2, with data whose size fits the 32 bits of Little CMS. The data is
// copied, so the caller's buffer is not needed afterwards. Data that is no profile gives null.
ZelProfile Open(const ZelProfileRecord* record) {
    if (!record || record->kind != 2 || !record->data || !record->size || record->size > UINT32_MAX)
        return nullptr;
    auto profile = std::make_shared<Profile>();
    auto* data = static_cast<const unsigned char*>(record->data);
    profile->bytes.assign(data, data + record->size);
    profile->opened.reset(
        cmsOpenProfileFromMem(profile->bytes.data(), static_cast<cmsUInt32Number>(record->size)));
    return profile->opened ? new ZelColorProfile{std::move(profile)} : nullptr;
}

// The same handle goes to every caller and lives until the program ends. Close must therefore
// leave it alone.
ZelProfile Default(const ZelColorSystem*) {
    static ZelProfile standard = [] {
        auto profile = std::make_shared<Profile>();
        profile->opened.reset(cmsCreate_sRGBProfile());
        return new ZelColorProfile{std::move(profile)};
    }();
    return standard;
}

// No profile for print comes with the system; callers convert by formula then.
ZelProfile DefaultCmyk(const ZelColorSystem*) {
    return nullptr;
}

// Deletes the handle only. The profile itself goes when the last conversion that shares it is
// released.
void Close(const ZelColorSystem* table, ZelProfile profile) {
    if (profile != Default(table))
        delete profile;
}

// Only collects profiles and intents. Whether they fit together and suit the pixels shows in
// Translate, when the transform is made. Too few intents or a null profile give null.
ZelColorTransform CreateChain(const ZelProfile* profiles, uint32_t count, const uint32_t* intents,
                              uint32_t intentCount, uint32_t) {
    if (!profiles || !intents || count < 2 || intentCount < count)
        return nullptr;
    auto conversion = std::make_unique<ZelColorConversion>();
    for (uint32_t i = 0; i < count; i++) {
        if (!profiles[i])
            return nullptr;
        conversion->profiles.push_back(profiles[i]->profile);
        conversion->intents.push_back(intents[i]);
    }
    return conversion.release();
}

ZelColorTransform Create(ZelProfile source, ZelProfile target, uint32_t intent, uint32_t quality) {
    const ZelProfile profiles[] = {source, target};
    const uint32_t intents[] = {intent, intent};
    return CreateChain(profiles, 2, intents, 2, quality);
}

void Release(ZelColorTransform transform) {
    delete transform;
}

// One side of a translation: where its rows begin.
struct Rows {
    const PixelFormat* format;
    char* first;
    ptrdiff_t stride;
    size_t width, height;

    Rows(const PixelFormat* pixels, const void* address, uint32_t w, uint32_t h, ptrdiff_t step)
        : format(pixels), first(static_cast<char*>(const_cast<void*>(address))), stride(step), width(w),
          height(h) {
        // A stride of 0 means that rows follow each other without padding: two pixels of 3 bytes
        // give 6.
        if (!stride)
            stride = static_cast<ptrdiff_t>(RowBytes());
    }
    size_t RowBytes() const { return width * format->bytes; }
    char* Row(size_t y) const { return first + static_cast<ptrdiff_t>(y) * stride; }
    // Low and High enclose all rows, whichever way they run. With 2 rows of 6 bytes and a stride
    // of -6, a first row at offset 6 gives 0 and 12. The height must not be 0, or height - 1 would
    // wrap around.
    const char* Low() const { return std::min(Row(0), Row(height - 1)); }
    const char* High() const { return std::max(Row(0), Row(height - 1)) + RowBytes(); }
};

int Translate(ZelColorTransform transform, uint32_t inputFormat, const void* input, uint32_t width,
              uint32_t height, ptrdiff_t inputStride, uint32_t outputFormat, void* output,
              ptrdiff_t outputStride, ZelColorCallback callback, void* user) {
    const PixelFormat* from = FindFormat(inputFormat);
    const PixelFormat* to = FindFormat(outputFormat);
    if (!transform || !from || !to || !input || !output)
        return 0;
    // Nothing to do counts as success. Leaving here also protects the division by width and the
    // bounds of the rows below.
    if (!width || !height)
        return 1;
    // Null when Little CMS cannot join the profiles with these formats, for instance CMYK pixels
    // with an RGB profile.
    cmsHTRANSFORM real = transform->For(from->format, to->format);
    if (!real)
        return 0;

    Rows source(from, input, width, height, inputStride);
    Rows target(to, output, width, height, outputStride);
    // Rows that change their place within one buffer would run over pixels that are still to come.
    std::vector<char> copy;
    // The upper ends are exclusive, so buffers that merely touch do not overlap.
    bool overlap = source.Low() < target.High() && target.Low() < source.High();
    // Working in place is fine when both sides start at the same byte with the same stride and
    // pixels do not grow. Going from 3 to 6 bytes, the first pixel written would cover the second
    // one before it is read.
    if (overlap &&
        (source.first != target.first || source.stride != target.stride || from->bytes < to->bytes)) {
        copy.resize(source.RowBytes() * height);
        for (size_t y = 0; y < height; y++)
            std::memcpy(copy.data() + y * source.RowBytes(), source.Row(y), source.RowBytes());
        // The copy has no padding, hence the stride of 0.
        source = Rows(from, copy.data(), width, height, 0);
    }

    constexpr size_t kPixelsAtOnce = 65536;
    // A strip has about 65536 pixels but at least one row. At a width of 1000 that is 65 rows; a
    // height of 2000 then rounds up to 31 strips, the last with 50 rows.
    size_t rows = std::max<size_t>(kPixelsAtOnce / width, 1);
    int strips = static_cast<int>((height + rows - 1) / rows);
    auto translate = [&](int strip) {
        size_t end = std::min<size_t>((static_cast<size_t>(strip) + 1) * rows, height);
        for (size_t y = static_cast<size_t>(strip) * rows; y < end; y++)
            cmsDoTransform(real, source.Row(y), target.Row(y), width);
    };
    // The caller is asked after every million pixels.
    int portion = callback ? 16 : strips;
    for (int first = 0; first < strips; first += portion) {
        // Asked before each portion, first with 0 rows done. When the caller stops, the rows
        // translated so far stay in the output.
        if (callback && !callback(static_cast<uint32_t>(static_cast<size_t>(first) * rows), height, user))
            return 0;
        ParallelFor(std::min(portion, strips - first), [&](int strip) { translate(first + strip); });
    }
    return 1;
}

// Whether going from one to the other leaves colours as they are, so that profiles of the same space by
// different makers count as the same.
int IsSame(ZelProfile a, ZelProfile b) {
    if (!a || !b)
        return 0;
    // Two profiles without bytes must not count as equal, since both may have been built here from
    // different colours.
    if (a->profile == b->profile || (!a->profile->bytes.empty() && a->profile->bytes == b->profile->bytes))
        return 1;
    if (!IsOf(a, cmsSigRgbData) || !IsOf(b, cmsSigRgbData))
        return 0;
    std::unique_ptr<ZelColorConversion> both(Create(a, b, INTENT_RELATIVE_COLORIMETRIC, 3));
    cmsHTRANSFORM transform = both->For(TYPE_RGB_8, TYPE_RGB_8);
    if (!transform)
        return 0;
    std::vector<unsigned char> colors;
    // Six steps for each channel, 0, 51 and so on up to 255, make 216 colours. Each channel of
    // each colour may move by 1, which leaves room for rounding.
    for (int red = 0; red <= 255; red += 51)
        for (int green = 0; green <= 255; green += 51)
            for (int blue = 0; blue <= 255; blue += 51)
                for (int value : {red, green, blue})
                    colors.push_back(static_cast<unsigned char>(value));
    std::vector<unsigned char> moved(colors.size());
    cmsDoTransform(transform, colors.data(), moved.data(), static_cast<cmsUInt32Number>(colors.size() / 3));
    return std::equal(colors.begin(), colors.end(), moved.begin(),
                      [](int before, int after) { return std::abs(before - after) <= 1; });
}

int IsRgb(ZelProfile profile) {
    return IsOf(profile, cmsSigRgbData);
}

int IsCmyk(ZelProfile profile) {
    return IsOf(profile, cmsSigCmykData);
}

// The program converts its pixels itself.
int IsDeviceManaged(HDC) {
    return 0;
}

} // namespace

const ZelColorSystem* zelGetDefaultColorSystem() {
    // The entries follow the order of the fields in ZelColorSystem, and the empty braces fill one
    // field that has no function here.
    static const ZelColorSystem table = {Open,    Default,     DefaultCmyk, Close, Create,
                                         Release, Translate,   IsSame,      IsRgb, IsDeviceManaged,
                                         {},      CreateChain, IsCmyk};
    return &table;
}

ZelProfile zelMakeAdobeRgbProfile() {
    constexpr cmsCIExyY kWhite = {0.3127, 0.3290, 1};
    constexpr cmsCIExyYTRIPLE kPrimaries = {{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}};
    // This is 2.19921875. The .0 matters, as whole numbers would divide to 2.
    constexpr double kGamma = 563 / 256.0;
    cmsToneCurve* const curve = cmsBuildGamma(nullptr, kGamma);
    cmsToneCurve* const curves[] = {curve, curve, curve};
    auto profile = std::make_shared<Profile>();
    profile->opened.reset(cmsCreateRGBProfile(&kWhite, &kPrimaries, curves));
    // The profile has its own copies of the curve by now. One curve served all three channels, so
    // it is freed once.
    cmsFreeToneCurve(curve);
    return new ZelColorProfile{std::move(profile)};
}
