// Recorded drawings: enhanced metafiles and the older Windows metafiles, played into device contexts. The
// bytes come from anywhere: what is damaged is refused or ends the drawing early.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

using HENHMETAFILE = struct PlatformMetafile*;

constexpr DWORD ERROR_TIMEOUT = 1460;

struct ENHMETAHEADER {
    DWORD iType, nSize;
    RECT rclBounds; // pixels of the device it was recorded on
    RECT rclFrame;  // hundredths of a millimetre
    DWORD dSignature, nVersion, nBytes, nRecords;
    WORD nHandles, sReserved;
    DWORD nDescription, offDescription, nPalEntries;
    SIZE szlDevice;
    SIZE szlMillimeters;
    DWORD cbPixelFormat, offPixelFormat, bOpenGL;
    SIZE szlMicrometers;
};

struct METAFILEPICT {
    LONG mm, xExt, yExt;
    HANDLE hMF;
};

// 0 for everything that is no enhanced metafile, after reading only its head. The path is UTF-8.
EXPORTED_C HENHMETAFILE GetEnhMetaFileA(const char* path);
// Makes an enhanced metafile of the records of a Windows metafile, from its METAHEADER on, as if it were
// played on the reference device, the screen when that is 0. Its frame holds all that it draws. With a
// description of the picture the frame has that size, and shows the window that the records name, or more
// when they draw beyond it.
EXPORTED_C HENHMETAFILE SetWinMetaFileBits(UINT size, const BYTE* bits, HDC reference,
                                           const METAFILEPICT* picture);
EXPORTED_C UINT GetEnhMetaFileHeader(HENHMETAFILE metafile, UINT size, ENHMETAHEADER* header);
// Scales the frame into the rectangle. The context keeps its state. All playings of a metafile share one
// limit of work; the one that goes beyond it, and those after it, stay incomplete and end with ERROR_TIMEOUT.
EXPORTED_C BOOL PlayEnhMetaFile(HDC context, HENHMETAFILE metafile, const RECT* rectangle);
EXPORTED_C BOOL DeleteEnhMetaFile(HENHMETAFILE metafile);
