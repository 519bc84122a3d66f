// Private: values in the XMP text of a picture. They are changed where they stand, so that all else stays as
// its writer left it.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What segments of a JPEG file that hold XMP begin with.
constexpr std::string_view kXmpName("http://ns.adobe.com/xap/1.0/\0", 29);

// Gives a property its new value wherever it stands, as an attribute or an element. `change` gets the old
// value and returns none to keep it.
using XmpChange = std::function<std::optional<std::string>(std::string_view old)>;
void ChangeXmp(std::string& xmp, std::string_view nameSpace, std::string_view property,
               const XmpChange& change);

// Faces and other regions are named with their places in the picture, as parts of its sides. They are turned
// with it: rows and columns are exchanged first, then mirrored.
void TurnRegions(std::string& xmp, bool exchange, bool mirrorX, bool mirrorY);

// XMP may repeat what the tags say. Where it does, it says the same afterwards. No orientation: it is
// unknown.
void DescribePicture(std::string& xmp, uint32_t width, uint32_t height, std::optional<uint32_t> orientation);
void DescribePicture(std::vector<uint8_t>& xmp, uint32_t width, uint32_t height,
                     std::optional<uint32_t> orientation);
