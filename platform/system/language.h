// The user's language and measures, from the host's locale.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

using LANGID = WORD;

// The low 10 bits are the language (9 English), the others its variant.
EXPORTED_C LANGID GetUserDefaultUILanguage();

// The texts of the program are English or German.
inline bool SpeaksGerman() {
    constexpr LANGID kLanguageBits = 0x3FF, kGerman = 7;
    return (GetUserDefaultUILanguage() & kLanguageBits) == kGerman;
}

inline char16_t DecimalSign() {
    return SpeaksGerman() ? u',' : u'.';
}

constexpr DWORD LOCALE_USER_DEFAULT = 0x0400;
constexpr DWORD LOCALE_IMEASURE = 0x0D; // "0" metric, "1" inches

// Answers the size with the final zero; 0 when the buffer is too short or another question is asked.
EXPORTED_C int GetLocaleInfoW(DWORD locale, DWORD question, WCHAR* answer, int size);
EXPORTED_C int GetLocaleInfoA(DWORD locale, DWORD question, char* answer, int size);

inline bool MeasuresInInches() {
    char measure[2] = {};
    GetLocaleInfoA(LOCALE_USER_DEFAULT, LOCALE_IMEASURE, measure, sizeof measure);
    return measure[0] != '0';
}
