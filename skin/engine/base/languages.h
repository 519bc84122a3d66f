// Private: two letters, the first one in the high byte, for the number of a language.
#pragma once

#include <cstdint>

int32_t LanguageFromId(int id);
