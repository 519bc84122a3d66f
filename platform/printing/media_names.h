// Private: texts for people, made of the keywords by which print servers name papers and choices. Few servers
// have texts of their own.
#pragma once

#include <string>

// "photographic-glossy" becomes "Photographic glossy".
std::u16string KeywordTitle(std::string_view keyword);
// "iso_a4_210x297mm" becomes "A4", and "na_index-4x6_4x6in" becomes "4 x 6 in".
std::u16string PaperTitle(std::string_view keyword, bool isBorderless);
