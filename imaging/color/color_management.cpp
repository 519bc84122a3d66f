/*
 * Converts areas of a picture between colour profiles, into a caller's buffer or for showing on
 * the screen. Both exports pass through GetBits, which checks the arguments, and ConvertArea,
 * which opens the profiles and chooses a transform, to Translate, which reads the area over white
 * and writes the output. Failures on that path travel as CodedError. Drawing takes another path:
 * DisplayTransform makes one transform and keeps it with the picture, and ConvertColors applies a
 * transform to the cells of a layer in place.
 */
#include "imaging/color/color_management.h"

#include "platform/formats/color_profiles.h"
#include "platform/windows/window_painting.h"

#include <array>

namespace {

const ZelColorSystem* Colors() {
    return zelGetDefaultColorSystem();
}

// Closed with its scope unless it is the screen's, which the colour system owns.
class Profile {
public:
    explicit Profile(const ZelProfileRecord* record)
        : profile_(record ? Colors()->openProfile(record) : Colors()->defaultProfile(Colors())),
          isOwned_(record != nullptr) {}
    // A copy would close the same profile a second time.
    Profile(const Profile&) = delete;
    Profile& operator=(const Profile&) = delete;
    ~Profile() {
        // Ownership follows from the record, not from success, so a profile that could not be
        // opened is owned but null and must be skipped here.
        if (isOwned_ && profile_)
            Colors()->closeProfile(Colors(), profile_);
    }
    operator ZelProfile() const { return profile_; }

private:
    ZelProfile profile_;
    const bool isOwned_;
};

// The picture's, or the screen's when it has none.
class PictureProfile {
public:
    // Asks for the size with no buffer first, then fetches the bytes. A negative answer counts as
    // 0, which leaves the vector empty.
    explicit PictureProfile(CPicture& picture)
        : bytes_(std::max(picture.GetProperty(kItemColorProfile, nullptr, 0), 0)) {
        picture.GetProperty(kItemColorProfile, bytes_.data(), static_cast<int32_t>(bytes_.size()));
        // The record points into bytes_, so it is valid only while this object lives.
        record_ = {2, bytes_.data(), bytes_.size()};
    }
    // Null makes Profile fall back to the screen's.
    const ZelProfileRecord* Record() const { return bytes_.empty() ? nullptr : &record_; }

private:
    std::vector<uint8_t> bytes_;
    ZelProfileRecord record_;
};

struct TransformReleaser {
    void operator()(ZelColorTransform transform) const { Colors()->releaseTransform(transform); }
};
using Transform = std::unique_ptr<std::remove_pointer_t<ZelColorTransform>, TransformReleaser>;

// The comparison is an optional entry of the colour system. Without it two profiles count as
// different and the conversion goes ahead.
bool AreSame(ZelProfile a, ZelProfile b) {
    return Colors()->isSameProfile && Colors()->isSameProfile(a, b);
}

// What both calls are given.
struct ColorRequest {
    // Picture and area are borrowed, so a request must not outlive the call that built it. A null
    // target means the screen's profile, and a negative stride writes rows upwards in memory.
    CPicture& picture;
    const ZelProfileRecord* target;
    uint32_t intent;
    const RECT& area;
    uint8_t* output;
    uint32_t format;
    ptrdiff_t stride;
    const ColorProgress* progress;
};

// The area of the picture over white, packed for the colour system.
Owned<CBlock> ReadArea(const ColorRequest& request, int32_t bitsPerPixel) {
    Owned<CBlock> block;
    try {
        block = CBlock::MakeFor(request.area, bitsPerPixel);
    } catch (const std::bad_alloc&) {
        throw CodedError(kImagingNotMade);
    }
    block->FillRect(request.area, 0xFFFFFFFF);
    const RECT& area = request.area;
    // Whatever error code comes back here, the caller sees kImagingRefused.
    if (zelGetPictureBits(block.get(), request.picture.Handle(), area.left, area.top, area.right, area.bottom,
                          0) != 0)
        throw CodedError(kImagingRefused);
    return block;
}

// Returns nonzero to continue. Progress is reported before cancel is asked, and either callback
// may be null. A nonzero answer from cancel becomes 0, which stops the translation.
int GoOn(uint32_t done, uint32_t, void* user) {
    const auto& progress = *static_cast<const ColorProgress*>(user);
    if (progress.progress)
        progress.progress(static_cast<int32_t>(done), progress.user);
    return !progress.cancel || !progress.cancel(progress.user);
}

void Translate(const ColorRequest& request, ZelColorTransform transform, bool hasFourInks) {
    // The colour system knows no 32-bit pixels without inks.
    const int32_t bitsPerPixel = request.picture.bitsPerPixel == kPixel48 ? kPixel48 : kPixel24;
    const auto block = ReadArea(request, bitsPerPixel);
    const int32_t width = WidthOf(request.area), height = HeightOf(request.area);
    const auto translate = [&](uint32_t format, uint8_t* output, ptrdiff_t stride) {
        // GoOn reads its user pointer unchecked, so it is passed only when there is a progress
        // structure. A cancelled run ends in the same kImagingRefused as a failed one.
        if (!Colors()->translateBits(transform, bitsPerPixel == kPixel48 ? kColorBgr48 : kColorBgr24,
                                     block->data, width, height, block->stride, format, output, stride,
                                     request.progress ? GoOn : nullptr,
                                     const_cast<ColorProgress*>(request.progress)))
            throw CodedError(kImagingRefused);
    };
    if (!hasFourInks)
        return translate(request.format, request.output, request.stride);

    // Shown as what the inks leave of white light.
    std::vector<uint8_t> inks(size_t(width) * height * 4);
    translate(kColorCmyk32Inverted, inks.data(), ptrdiff_t{width} * 4);
    const uint8_t* ink = inks.data();
    // A stride of 0 stands for rows without padding, three bytes a pixel.
    const ptrdiff_t stride = request.stride ? request.stride : ptrdiff_t{width} * 3;
    for (int32_t y = 0; y < height; ++y) {
        uint8_t* pixel = request.output + stride * y;
        // The inks are inverted, so 255 means no ink and the product is the light that remains:
        // 200 with a fourth value of 128 gives 25600 / 255 = 100. Counting down from channel 2
        // writes blue, green and red in that order.
        for (int32_t x = 0; x < width; ++x, ink += 4)
            for (int32_t channel = 2; channel >= 0; --channel)
                *pixel++ = static_cast<uint8_t>(ink[channel] * ink[3] / 255);
    }
}

// Raises the codes of both calls.
void ConvertArea(const ColorRequest& request, bool isPreview) {
    // Must come first, because Profile calls through Colors() unchecked.
    if (!Colors())
        throw CodedError(kImagingRefused);
    // Declared before the source profile, so that the bytes outlive the profile opened from them.
    const PictureProfile own(request.picture);
    const Profile source(own.Record()), target(request.target);
    const Profile screen(nullptr);
    if (!source)
        throw CodedError(kImagingRefused);
    // A target that cannot be opened, or that equals the source, counts as the caller's mistake,
    // while an unusable source is a refusal. The comparison needs both profiles to be non-null.
    if (!target || AreSame(source, target))
        throw CodedError(kImagingArgument);
    // These tests are optional entries too, and a missing one answers no.
    const auto answers = [&](int (*test)(ZelProfile)) { return test && test(target); };
    const bool isDirect = !isPreview && answers(Colors()->isRgbProfile);
    const bool hasFourInks = !isPreview && !isDirect && answers(Colors()->isCmykProfile);
    // Declared after the profiles, so it is released before they are closed.
    Transform transform;
    if (isDirect || hasFourInks) {
        transform.reset(Colors()->createTransform(source, target, request.intent, 3));
    } else {
        // Previews, and targets that are neither RGB nor CMYK, go through the target and on to the
        // screen, so the output holds screen colours.
        const std::array<ZelProfile, 3> profiles{source, target, screen};
        const std::array<uint32_t, 3> intents{request.intent, request.intent, isPreview ? 3u : 0u};
        transform.reset(Colors()->createMultiTransform(profiles.data(), 3, intents.data(), 3, 2));
    }
    if (!transform)
        throw CodedError(kImagingRefused);
    Translate(request, transform.get(), hasFourInks);
}

// Only success counts and the path is dropped. A missing device context gives false as well.
bool HasScreenProfile() {
    const HDC device = GetDC(nullptr);
    char path[MAX_PATH];
    DWORD size = sizeof(path);
    const bool hasProfile = device && GetICMProfileA(device, &size, path);
    if (device)
        ReleaseDC(nullptr, device);
    return hasProfile;
}

int32_t GetBits(ZelPicture* picture, const ZelProfileRecord* target, uint32_t intent, const RECT* area,
                void* output, uint32_t format, int32_t stride, const ColorProgress* progress,
                bool isPreview) {
    return Answer([&]() -> int32_t {
        auto found = Find<CPicture>(picture);
        if (!found || !area || !output || IsEmpty(*area))
            return kImagingArgument;
        // Only a preview depends on the screen having a profile of its own; the other call goes on
        // without one.
        if (isPreview && !HasScreenProfile())
            return kImagingRefused;
        ConvertArea({*found, target, intent, *area, static_cast<uint8_t*>(output), format, stride, progress},
                    isPreview);
        return 0;
    });
}

} // namespace

ZelColorTransform DisplayTransform(CPicture& picture) {
    // A kept transform is returned without another look at the profile, so whatever changes the
    // profile must also drop the transform. A null result is not remembered, and the next call
    // tries again.
    if (picture.colorTransform || !Colors())
        return picture.colorTransform;
    const PictureProfile own(picture);
    if (!own.Record())
        return nullptr;
    const Profile source(own.Record()), screen(nullptr);
    // ConvertColors feeds 24-bit pixels of three channels, so profiles known to be of another kind
    // are left out. If the colour system cannot tell, the profile is taken as RGB.
    const bool isUsable = source && (!Colors()->isRgbProfile || Colors()->isRgbProfile(source));
    if (isUsable && !AreSame(source, screen))
        picture.SetColorTransform(Colors()->createTransform(source, screen, 0, 3));
    return picture.colorTransform;
}

void ConvertColors(CLayer& layer, const RECT& part, ZelColorTransform transform) {
    layer.Data()->ForCellsOf(part, [&](int32_t cell) {
        LockedBlock block = layer.Data()->Lock(cell);
        if (!block || !block->data)
            return;
        // A cell can reach beyond the part, and pixels outside it must keep their values.
        const RECT shared = Intersect(part, block->rect);
        uint8_t* first = block->Pixel(shared.left, shared.top);
        // Source and destination are the same pixels with the same format and step. A second call
        // over the same part would therefore convert it twice.
        Colors()->translateBits(transform, kColorBgr24, first, WidthOf(shared), HeightOf(shared),
                                block->RowStep(), kColorBgr24, first, block->RowStep(), nullptr, nullptr);
        block.SetModified();
    });
}

// ---- Exports

int32_t zelGetBitsInTargetCS(ZelPicture* picture, const ZelProfileRecord* target, uint32_t intent,
                             const RECT* area, void* output, uint32_t outputFormat, int32_t outputStride,
                             const ColorProgress* progress) {
    return GetBits(picture, target, intent, area, output, outputFormat, outputStride, progress, false);
}

int32_t zelGetBitsInPrintPreview(ZelPicture* picture, const ZelProfileRecord* target, uint32_t intent,
                                 const RECT* area, void* output, uint32_t outputFormat, int32_t outputStride,
                                 const ColorProgress* progress) {
    return GetBits(picture, target, intent, area, output, outputFormat, outputStride, progress, true);
}
