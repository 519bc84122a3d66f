// Web pages from templates in UTF-16LE, where "%s" stands for the name of a file or folder beside the page.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The text up to its first zero. Empty when the file is missing, too long, or ends in half a unit.
std::u16string ReadPageTemplate(const std::u16string& path, size_t mostBytes);

// The name as part of a relative link: what would mean something to a URL or to HTML is written as "%XX".
std::u16string NameInLink(std::u16string_view name);

enum class DoubledPercent { kStays, kBecomesOne };
// Answers the bytes of the page.
std::vector<uint8_t> FillPageTemplate(std::u16string_view text, std::u16string_view name,
                                      DoubledPercent doubled);
