/*
 * Collects what a picture's tags say about camera and shot and turns it into display texts and
 * numbers. ReadPhotoInfo asks for one property after another through Item and TextItem, which give
 * nothing when the tag is missing, so that the defaults of PhotoInfo remain. Exposure and aperture
 * each have a direct tag and an APEX tag, and the second counts only when the first is absent. The
 * capture time comes from the tag or else from the file itself.
 */
#include "app/shell/pictures/photo_info.h"

#include "app/decoding/turning.h"
#include "app/shell/base/texts.h"
#include "app/shell/pictures/picture_files.h"
#include "platform/numbers.h"
#include "platform/system/text.h"
#include "viewpane/viewpane.h"

#include <cmath>
#include <cstdio>
#include <ctime>
#include <optional>
#include <sys/stat.h>

namespace {

enum PhotoItem : int32_t {
    kItemMake = kItemTagsPicture + 7,
    kItemModel = kItemTagsPicture + 8,
    kItemExposureTime = kItemTagsExif + 1,
    kItemFNumber = kItemTagsExif + 2,
    kItemIsoSpeed = kItemTagsExif + 5,
    kItemCaptureDate = kItemTagsExif + 8,
    kItemShutterSpeedValue = kItemTagsExif + 12,
    kItemApertureValue = kItemTagsExif + 13,
    kItemFocalLength = kItemTagsExif + 21,
    kItemWhiteBalance = kItemTagsExif + 47,
};

// In characters, without the final zero.
constexpr size_t kLongestText = 63;
constexpr uint32_t kLastOrientation = 8;

template <class Number>
struct Ratio {
    Number numerator, denominator;
    // Callers test the denominator first, since 0 would give infinity or no number at all.
    double Value() const { return double(numerator) / denominator; }
};
using Rational = Ratio<uint32_t>;

// The type decides how many bytes are asked for, so it has to match the way the tag is stored.
template <class Value>
std::optional<Value> Item(ZelObject picture, int32_t id) {
    Value value{};
    PicturePropertyRecord record{id, &value, sizeof value};
    return Send(picture, kPictureGetProperty, 0, &record) > 0 ? std::optional(value) : std::nullopt;
}

std::optional<std::u16string> TextItem(ZelObject picture, int32_t id) {
    // Zero-filled and one character longer than the record admits, so the text ends properly even
    // when the tag fills all of it.
    char16_t text[kLongestText + 1] = {};
    PicturePropertyRecord record{id, text, kLongestText * sizeof(char16_t)};
    return Send(picture, kPictureGetProperty, 0, &record) > 0 ? std::optional<std::u16string>(text)
                                                              : std::nullopt;
}

std::u16string Whole(uint64_t number) {
    return ToUtf16(std::to_string(number));
}

std::u16string Rounded(double value) {
    return Whole(ToInt(value + 0.5));
}

// APEX values count in powers of two; no camera gets near this one.
double Apex(double value) {
    constexpr double kLimit = 30;
    // At the limits the results are 2 to the power of 30 or its reciprocal, which still fit an int
    // after rounding.
    return std::clamp(value, -kLimit, kLimit);
}

// Whether 1/n names it well: 1/3 s does, but 0.4 s would become the same, and 0.99 s would be 1/1.
bool IsFraction(double seconds) {
    constexpr double kShortestDecimal = 0.28, kTolerance = 0.05;
    const double parts = std::round(1 / seconds);
    // 0.3 s gives 3 parts, and 3 * 0.3 = 0.9 is off by 0.1, so it stays a decimal. 0.33 s gives
    // 0.99 and becomes 1/3.
    return seconds < kShortestDecimal || (parts > 1 && std::abs(parts * seconds - 1) < kTolerance);
}

std::u16string ExposureText(ZelObject picture) {
    if (const auto time = Item<Rational>(picture, kItemExposureTime)) {
        const auto [n, d] = *time;
        // A time that is present but has no valid denominator gives an empty text. The shutter
        // speed is not asked then.
        if (d == 0)
            return {};
        // Takes a numerator of 0 as well, which would otherwise lead to a division by zero in 1 /
        // seconds.
        if (n % d == 0)
            return Whole(n / d);
        const double seconds = time->Value();
        // 10/2500 becomes 1/250, while 3/10 and even 1/10 stay decimals because the file itself
        // counts in tenths.
        return d == 10 || !IsFraction(seconds) ? DecimalText(seconds, 1) : u"1/" + Rounded(1 / seconds);
    }
    const auto speed = Item<Ratio<int32_t>>(picture, kItemShutterSpeedValue);
    if (!speed || speed->denominator == 0)
        return {};
    constexpr double kShortestDecimal = 0.28, kLongestDecimal = 4;
    // Each step up halves the time: 8 gives 1/256 s, 1 gives 0.5 s and -3 gives 8 s.
    const double time = std::pow(0.5, Apex(speed->Value()));
    if (time >= kShortestDecimal && time < kLongestDecimal)
        return DecimalText(time, 1);
    return time >= 1 ? Rounded(time) : u"1/" + Rounded(1 / time);
}

std::u16string ApertureText(ZelObject picture) {
    if (const auto number = Item<Rational>(picture, kItemFNumber)) {
        const auto [n, d] = *number;
        if (d == 0)
            return {};
        // 8/1 is whole, 28/10 gets one decimal and 280/100 is given two.
        return u"F/" + (n % d == 0 ? Whole(n / d) : DecimalText(number->Value(), d == 10 ? 1 : 2));
    }
    const auto value = Item<Rational>(picture, kItemApertureValue);
    if (!value || value->denominator == 0)
        return {};
    // The f-number is the square root of 2 to the power of the value: 4 gives F/4, and 3 gives
    // 2.83 and so F/2.8. The test looks at the tenths after rounding, so that 3.98 also becomes
    // F/4.
    const double number = std::pow(2, Apex(value->Value()) / 2);
    return u"F/" + (ToInt(number * 10 + 0.5) % 10 != 0 ? DecimalText(number, 1) : Rounded(number));
}

std::u16string TextOf(const std::tm& date) {
    char text[80];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d:%02d", date.tm_year + 1900, date.tm_mon + 1,
                  date.tm_mday, date.tm_hour, date.tm_min, date.tm_sec);
    return ToUtf16(text);
}

// False for blanks or zeros, which stand there when the camera's clock wasn't set.
bool TakeCaptureDate(const std::u16string& text, PhotoInfo& info) {
    std::tm date{};
    // The month is still counted from 1 here, so 0 really means unset. On failure `info` is left
    // untouched.
    if (std::sscanf(ToUtf8(text).c_str(), "%4d:%4d:%4d %4d:%4d:%4d", &date.tm_year, &date.tm_mon,
                    &date.tm_mday, &date.tm_hour, &date.tm_min, &date.tm_sec) != 6 ||
        date.tm_mon == 0 || date.tm_mday == 0)
        return false;
    date.tm_year -= 1900;
    date.tm_mon -= 1;
    // Lets mktime find out whether daylight saving time applied.
    date.tm_isdst = -1;
    // The text is made before mktime, which may change the fields, so it shows what the camera
    // wrote.
    info.captureDate = TextOf(date);
    info.captureTime = std::mktime(&date);
    return true;
}

} // namespace

PhotoInfo ReadPhotoInfo(ZelObject picture, std::u16string_view path) {
    PhotoInfo info;
    info.make = TextItem(picture, kItemMake).value_or(u"");
    info.model = TextItem(picture, kItemModel).value_or(u"");
    if (const auto iso = Item<uint16_t>(picture, kItemIsoSpeed))
        info.iso = Whole(*iso);
    info.exposure = ExposureText(picture);
    info.aperture = ApertureText(picture);
    if (const auto length = Item<Rational>(picture, kItemFocalLength); length && length->denominator != 0)
        info.focalLength = length->Value();
    if (const auto date = TextItem(picture, kItemCaptureDate);
        !(date && TakeCaptureDate(*date, info)) && !path.empty())
        info.captureTime = FileModificationTime(path);
    // Other values than 0 and 1 leave the balance Unknown.
    if (const auto balance = Item<uint16_t>(picture, kItemWhiteBalance); balance && *balance <= 1)
        info.whiteBalance = *balance == 0 ? WhiteBalance::Automatic : WhiteBalance::Manual;

    const uint32_t orientation = Item<uint16_t>(picture, kItemOrientation).value_or(0);
    info.orientation = orientation <= kLastOrientation ? orientation : 0;
    // The stored sides are those before turning. With orientation 6, a quarter turn, 4000 x 3000
    // becomes 3000 x 4000.
    const SIZE size = PixelTurn::OfOrientation(orientation)
                          .SizeAfter({Item<int32_t>(picture, kItemFullWidth).value_or(0),
                                      Item<int32_t>(picture, kItemFullHeight).value_or(0)});
    info.width = size.cx;
    info.height = size.cy;
    return info;
}

bool ReadPhotoInfoFromFile(std::u16string_view path, PhotoInfo& info) {
    const ObjectRef picture = LoadPictureInfoFromPath(path);
    // When the file can't be loaded, `info` keeps what it held.
    if (picture)
        info = ReadPhotoInfo(picture, path);
    return picture != nullptr;
}

int64_t FileModificationTime(std::u16string_view path) {
    struct stat status;
    return stat(ToHostPath(path).c_str(), &status) == 0 ? status.st_mtime : 0;
}

std::u16string DateText(int64_t time) {
    const std::time_t seconds = time;
    std::tm date{};
    // The _r form writes into the local `date` and not into a buffer shared by threads. A time
    // that can't be converted gives an empty text.
    return localtime_r(&seconds, &date) ? TextOf(date) : std::u16string();
}
