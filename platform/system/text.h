// Text in UTF-16, in the 8-bit code page (which is UTF-8), and as the names of files. Comparisons without
// regard to case fold the letters of ASCII only.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <filesystem>
#include <string>
#include <string_view>

constexpr UINT CP_ACP = 0;
constexpr UINT CP_UTF8 = 65001;
constexpr DWORD MB_ERR_INVALID_CHARS = 0x08;
constexpr DWORD WC_ERR_INVALID_CHARS = 0x80;

// A length of -1 means up to and with the final zero. Without a target they answer the size that is needed,
// in units of the target; 0 on failure or when the target is too short. What is not valid becomes U+FFFD, or
// a failure when the flag asks for it. Every code page is UTF-8.
EXPORTED_C int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, WCHAR* target,
                                   int size);
EXPORTED_C int WideCharToMultiByte(UINT codePage, DWORD flags, const WCHAR* text, int length, char* target,
                                   int size, const char* standIn, BOOL* standInUsed);

// Null counts as an empty text.
EXPORTED_C int lstrlenW(const WCHAR* text);
EXPORTED_C int lstrcmpW(const WCHAR* a, const WCHAR* b);
EXPORTED_C int lstrcmpiW(const WCHAR* a, const WCHAR* b);
EXPORTED_C WCHAR* lstrcpyW(WCHAR* target, const WCHAR* text);
EXPORTED_C WCHAR* lstrcatW(WCHAR* target, const WCHAR* text);
// Copies at most size - 1 units and ends them with a zero.
EXPORTED_C WCHAR* lstrcpynW(WCHAR* target, const WCHAR* text, int size);

// --- For C++ callers -------------------------------------------------------------------------------------

// What is not valid becomes U+FFFD.
EXPORTED std::string ToUtf8(std::u16string_view text);
EXPORTED std::u16string ToUtf16(std::string_view text);
// The same, but bytes that are not UTF-8 are read as Latin-1, so that old texts stay readable.
EXPORTED std::u16string ToUtf16OrLatin1(std::string_view text);

// Any name that the disk holds survives the way there and back, also one that is not valid UTF-8: such bytes
// travel as single units from U+DC80 to U+DCFF.
EXPORTED std::filesystem::path ToHostPath(std::u16string_view path);
EXPORTED std::u16string FromHostPath(const std::filesystem::path& path);

// For a place that shows one line: names of files and folders may hold line ends, and letters that can't be
// shown.
EXPORTED std::u16string OnOneLine(std::u16string_view name);

constexpr char16_t LowerCase(char16_t unit) {
    return unit >= u'A' && unit <= u'Z' ? char16_t(unit + 32) : unit;
}

constexpr char16_t UpperCase(char16_t unit) {
    return unit >= u'a' && unit <= u'z' ? char16_t(unit - 32) : unit;
}

// Below 0, 0 or above 0, by unit.
EXPORTED int CompareIgnoringCase(std::u16string_view a, std::u16string_view b);

inline bool SameIgnoringCase(std::u16string_view a, std::u16string_view b) {
    return a.size() == b.size() && CompareIgnoringCase(a, b) == 0;
}

// Copies as much as fits with the final zero, never half a surrogate pair. True when all of it fitted.
EXPORTED bool CopyText(char16_t* target, size_t size, std::u16string_view text);
// The same for UTF-8, never half a letter. Answers the bytes copied without the zero.
EXPORTED size_t CopyText(char* target, size_t size, std::string_view text);
