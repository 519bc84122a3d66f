// The portability layer: names for files and folders, path expressions, and thin wrappers over the services
// of the platform. Paths and texts are UTF-16 and end in a zero; sizes of text buffers count units.
// Tests answer 1 or 0 where they don't answer bool.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <cstdint>

// --- File references -------------------------------------------------------------------------------------

// One record for each distinct path, counted. Two references are equal exactly when their paths are.
struct ZelFSRef;

// Up to four 8-bit characters in memory order, padded with zeros: "DATA" is the bytes D, A, T, A.
using PathKey = uint32_t;

EXPORTED_C ZelFSRef* Zel0FSRCreateAbs(const char16_t* path);
EXPORTED_C ZelFSRef* Zel0FSRCreateWithPath(const char16_t* path);
// The folder registered for the key, or 0.
EXPORTED_C ZelFSRef* Zel0FSRCreateTK(const PathKey* key);
// Answers the count before the call.
EXPORTED_C int32_t Zel0FSRRetain(ZelFSRef* reference);
EXPORTED_C void Zel0FSRRelease(ZelFSRef* reference);
// Copies when the buffer is large enough; always answers the size that is needed.
EXPORTED_C int32_t Zel0FSRToUTF16(const ZelFSRef* reference, char16_t* buffer, int32_t size);
EXPORTED_C int32_t Zel0FSRToAbs(const ZelFSRef* reference, char16_t* buffer, int32_t size);
EXPORTED_C int32_t Zel0FSRIsExist(const ZelFSRef* reference);
// Whether the reference lies at or under the base, or without a base under the key's folder.
EXPORTED_C int32_t Zel0FSRIsBaseOnKey(const ZelFSRef* reference, const PathKey* key, const ZelFSRef* base);
EXPORTED_C ZelFSRef* Zel0FSRAppendPathComponent(const ZelFSRef* reference, const char16_t* segment);
// The parent folder; the removed name goes to the buffer. Without a parent: 0, and the whole path.
EXPORTED_C ZelFSRef* Zel0FSRRemoveLastPathComponent(const ZelFSRef* reference, char16_t* buffer,
                                                    int32_t size);
EXPORTED_C int32_t Zel0FSRGetLastPathComponent(const ZelFSRef* reference, char16_t* buffer, int32_t size);

// --- Path expressions ------------------------------------------------------------------------------------

// The text by which layouts and settings name a file, wherever the program is installed:
//   P//a/b        an absolute path ("P" stands for anything)
//   $KEY/a/b      below the folder registered for a key
//   $$KEY/a/b     below the base that is given when the expression is resolved
//   .../%name/b   with the value of a path registered under a name
struct ZelFSExp;

EXPORTED_C ZelFSExp* Zel0FSExpCreateAbs(const ZelFSRef* reference);
EXPORTED_C ZelFSExp* Zel0FSExpCreateTK(const char* key);
EXPORTED_C ZelFSExp* Zel0FSExpCreateExp(const char16_t* text);
// Names the reference relative to the base, or without one to the key's folder; 0 when it lies elsewhere.
EXPORTED_C ZelFSExp* Zel0FSExpCreateAbsOnKey(const ZelFSRef* reference, const PathKey* key,
                                             const ZelFSRef* base);
// Copies when the buffer is larger than the text; always answers length + 1.
EXPORTED_C int32_t Zel0FSExpGetExp(const ZelFSExp* expression, char16_t* buffer, int32_t size);
// Whether the expression needs a base. The characters between "$$" and the separator go to the buffer; *size
// is its size on entry and the length of these characters on return, 0 when there are none or no room.
EXPORTED_C bool Zel0FSExpIsRelPath(const ZelFSExp* expression, char16_t* buffer, int32_t* size);
EXPORTED_C bool Zel0FSExpAppendSeg(ZelFSExp* expression, const char16_t* segment);
EXPORTED_C bool Zel0FSExpAppendVal(ZelFSExp* expression, const char* name);
EXPORTED_C ZelFSRef* Zel0FSExpCalculateFSRCreate(const ZelFSExp* expression, const ZelFSRef* base);
EXPORTED_C void Zel0FSExpRelease(ZelFSExp* expression);

// Both store a copy of the path when there is one, and answer the stored copy. It stays the registry's and
// lasts until the entry is registered again. A value's name has at most 15 characters.
EXPORTED_C const char16_t* Zel0TranPathRegister(const PathKey* key, const char16_t* path);
EXPORTED_C const char16_t* Zel0FSValRegister(const char* name, const char16_t* path);
EXPORTED_C void Zel0FSValRemove(const char* name);
// Grows with every change of a path value.
EXPORTED_C int32_t Zel0FSValGetModifyAccount();

// --- Text ------------------------------------------------------------------------------------------------

// Strict: text that is not valid gives 0. The result is freed with Zel0UTFRelease.
EXPORTED_C char16_t* Zel0UTF16FromUTF8(const char* text);
EXPORTED_C char* Zel0UTF8FromUTF16(const char16_t* text);
EXPORTED_C void Zel0UTFRelease(void* text);
