// What is passed by the clipboard and by dragging: an object that gives its data in several formats, each a
// block of GlobalAlloc. Other programs get and give files, text and the preferred effect.
#pragma once

#include "platform/transfer/interfaces.h"

#include <string>
#include <vector>

using CLIPFORMAT = WORD;
using HGLOBAL = HANDLE;

constexpr CLIPFORMAT CF_UNICODETEXT = 13; // with its final zero
constexpr CLIPFORMAT CF_HDROP = 15;       // DROPFILES

// Names of formats whose block is one DROPEFFECT_... word: what the giver means, and what the taker did.
constexpr const WCHAR* CFSTR_PREFERREDDROPEFFECT = u"Preferred DropEffect";
constexpr const WCHAR* CFSTR_PERFORMEDDROPEFFECT = u"Performed DropEffect";

constexpr DWORD DROPEFFECT_NONE = 0;
constexpr DWORD DROPEFFECT_COPY = 1;
constexpr DWORD DROPEFFECT_MOVE = 2;
constexpr DWORD DROPEFFECT_LINK = 4;

// The same number for the same name, as long as the program runs.
EXPORTED_C UINT RegisterClipboardFormatW(const WCHAR* name);

constexpr DWORD DVASPECT_CONTENT = 1;
constexpr DWORD TYMED_NULL = 0;
constexpr DWORD TYMED_HGLOBAL = 1; // the only medium there is
constexpr DWORD DATADIR_GET = 1;
constexpr DWORD DATADIR_SET = 2;

constexpr HRESULT DATA_S_SAMEFORMATETC = 0x00040130;
constexpr HRESULT OLE_E_ADVISENOTSUPPORTED = static_cast<HRESULT>(0x80040003);
constexpr HRESULT DV_E_FORMATETC = static_cast<HRESULT>(0x80040064);
constexpr HRESULT DV_E_DVTARGETDEVICE = static_cast<HRESULT>(0x80040065);
constexpr HRESULT DV_E_TYMED = static_cast<HRESULT>(0x80040069);

struct FORMATETC {
    CLIPFORMAT cfFormat = 0;
    void* ptd = nullptr;
    DWORD dwAspect = DVASPECT_CONTENT;
    LONG lindex = -1;
    DWORD tymed = TYMED_HGLOBAL;
};

struct STGMEDIUM {
    DWORD tymed = TYMED_NULL;
    HGLOBAL hGlobal = nullptr;
    IUnknown* pUnkForRelease = nullptr; // owns the block; without one the holder of the medium does
};

// Releases the owner, or else frees the block, and empties the record.
EXPORTED_C void ReleaseStgMedium(STGMEDIUM* medium);

inline constexpr IID IID_IEnumFORMATETC = {0x103};
inline constexpr IID IID_IDataObject = {0x10E};

struct IEnumFORMATETC : IUnknown {
    virtual HRESULT Next(ULONG count, FORMATETC* formats, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumFORMATETC** copy) = 0;
};

struct IDataObject : IUnknown {
    virtual HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) = 0;
    virtual HRESULT QueryGetData(FORMATETC* format) = 0;
    // `release`: the object takes the medium over.
    virtual HRESULT SetData(FORMATETC* format, STGMEDIUM* medium, BOOL release) = 0;
    virtual HRESULT EnumFormatEtc(DWORD direction, IEnumFORMATETC** formats) = 0;

    // No object fills a caller's block, has two names for a format or tells of changes.
    HRESULT GetDataHere(FORMATETC* format, STGMEDIUM* medium) {
        return format && medium ? E_NOTIMPL : E_INVALIDARG;
    }
    HRESULT GetCanonicalFormatEtc(FORMATETC*, FORMATETC*) { return DATA_S_SAMEFORMATETC; }
    HRESULT DAdvise(FORMATETC*, DWORD, IUnknown*, DWORD*) { return E_NOTIMPL; }
    HRESULT DUnadvise(DWORD) { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IUnknown**) { return OLE_E_ADVISENOTSUPPORTED; }
};

// A data object that keeps a block for each format that it is given. Derive from it to hear of SetData.
class EXPORTED StoredData : public Counted<IDataObject, IID_IDataObject> {
public:
    HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) override;
    HRESULT QueryGetData(FORMATETC* format) override;
    HRESULT SetData(FORMATETC* format, STGMEDIUM* medium, BOOL release) override;
    HRESULT EnumFormatEtc(DWORD direction, IEnumFORMATETC** formats) override;

private:
    struct Entry {
        FORMATETC format;
        std::string bytes;
    };
    HRESULT Find(const FORMATETC* format, Entry** entry);

    std::vector<Entry> entries_;
};

// ---- Lists of files

// The paths follow at `pFiles`, each with its zero, and one more zero ends them.
struct DROPFILES {
    DWORD pFiles;
    POINT pt;
    BOOL fNC;
    BOOL fWide; // else they are UTF-8
};
static_assert(sizeof(DROPFILES) == 20);

// Such a block; also wParam of WM_DROPFILES, where it stays the sender's.
using HDROP = HANDLE;

// Index 0xFFFFFFFF: how many files there are. Without a buffer: the length of the path. Else the units that
// were copied, 0 when the path does not fit whole.
EXPORTED_C UINT DragQueryFileW(HDROP files, UINT index, WCHAR* path, UINT capacity);

// ---- For C++ callers

// The block of a format; empty when the object has none.
EXPORTED std::string BytesOf(IDataObject* data, UINT format);
EXPORTED bool SetBytes(IDataObject* data, UINT format, std::string_view bytes);

EXPORTED std::vector<std::u16string> FilesOf(HDROP files);
EXPORTED std::vector<std::u16string> FilesOf(IDataObject* data);
EXPORTED bool SetFiles(IDataObject* data, const std::vector<std::u16string>& paths);

// `format`: one of the two names above. DROPEFFECT_NONE when the object does not say.
EXPORTED DWORD EffectOf(IDataObject* data, const WCHAR* format);
EXPORTED bool SetEffect(IDataObject* data, const WCHAR* format, DWORD effect);
