// The image file library: pictures are read and written through format plugs behind the zelIO functions,
// their metadata is kept in tag datasets (ex functions), and JPEG files are turned without loss (LL
// functions).
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <memory>
#include <string>

// Opaque to callers: the plug table, an open picture, a tag dataset, an imported JPEG file.
struct PlugTable;
struct ZelIOImage;
struct TagDataset;
struct LLJpegHandle;

// A counted file reference (port/port.h). A file specification is a path of at most 259 units.
struct ZelFSRef;

// ---- Words
// -------------------------------------------------------------------------------------------------------

// Four characters as one word, the first in the lowest byte.
constexpr int32_t FourBytes(const char (&text)[5]) {
    return static_cast<int32_t>(static_cast<uint8_t>(text[0]) | static_cast<uint8_t>(text[1]) << 8 |
                                static_cast<uint8_t>(text[2]) << 16 |
                                static_cast<uint32_t>(static_cast<uint8_t>(text[3])) << 24);
}

enum ImageFormatId : int32_t {
    kFormatAny = 0,
    kFormatJpeg = 1,
    kFormatBmp = 2,
    kFormatTiff = 3,
    kFormatGif = 4,
    kFormatPcx = 5,
    kFormatPng = 6,
    kFormatTga = 7,
    kFormatLmd = 8,
    kFormatEps = 12,
    kFormatMetafile = 13,
    kFormatPhotoCd = FourBytes("PCD "),
};

enum ZelIOError : int32_t {
    kErrorMemory = -10,      // out of memory
    kErrorLock = -11,        // no such image, or a block cannot be had
    kErrorNoThumbnail = -21, // the format has no thumbnail reader
    kErrorUnsupported = -60, // content that the format does not take
    kErrorNoWriter = -61,    // no plug writes the format or opens it for update
    kErrorDecode = -70,      // the picture data cannot be decoded
    kErrorWrite = -71,       // a write to the stream fell short
    kErrorUnknown = -82,     // no plug accepts the stream, or nothing was recorded
};

enum PlugOpenMode : int32_t {
    kPlugRead = 0,   // the plug looks whether the stream is of its format
    kPlugCreate = 1, // the stream is 0 when the instance is made only for its save list
    kPlugUpdate = 2, // an existing file whose information is rewritten in place
};

enum ColorModel : int32_t {
    kColorPlanar = 1,  // planes red, green, blue; bits per sample
    kColorRgb = 2,     // interleaved blue, green, red; bits per pixel
    kColorCmyk = 4,    // four planes
    kColorPalette = 8, // one index byte a pixel
    kColorGrey = 16,   // bits per sample
};

enum RowOrder : int32_t { kTopRowFirst = 1, kBottomRowFirst = 2 };

enum LayerKind : int32_t { kLayerPlain = 1, kLayerText = 3 };

// Request words of ImageInfo.
constexpr int32_t kRequestFast = FourBytes("SSE2");     // the fast decoder will do
constexpr int32_t kRequestSizeOnly = FourBytes("GINF"); // only the size is wanted

// Modes of zelIOCreateStdStream and zelIOCreateStdStreamRef.
enum StreamMode : int32_t {
    kStreamReadOnly = 69, // an existing file, for reading
    kStreamCreate = 38,   // a new or emptied file, for writing
    kStreamUpdate = 71,   // an existing file, for reading and writing
};

// ---- Streams
// -----------------------------------------------------------------------------------------------------

// Where a format's bytes come from or go to. An implementation adds its own fields behind these five.
struct ZelIOStream {
    uint32_t (*read)(ZelIOStream* stream, void* buffer, uint32_t count);        // bytes read
    uint32_t (*write)(ZelIOStream* stream, const void* buffer, uint32_t count); // bytes written
    int64_t (*seek)(ZelIOStream* stream, int64_t offset,
                    int32_t origin);                         // new position; origin as SEEK_SET..
    int32_t (*getName)(ZelIOStream* stream, char16_t* name); // 260 units; 1 when there is one; may be 0
    int64_t (*seek64)(ZelIOStream* stream, uint32_t low, int32_t high, int32_t origin); // may be 0
};

// ---- Records
// -----------------------------------------------------------------------------------------------------

struct PaletteColor {
    uint8_t blue, green, red, reserved;
};

// What a plug says about its format. Callers set the size; at most that much is filled.
struct PlugInfo {
    int32_t size;
    int32_t version;
    int32_t format; // ImageFormatId
    int32_t formatFlag;
    int32_t canRead;
    int32_t canWrite;
    int32_t capabilities[4];
    char16_t description[260];
    char16_t extensions[260]; // "*.EXT" items separated by ";"
};
static_assert(sizeof(PlugInfo) == 1080);

// The picture as a whole. Callers clear it and set the size. A width and height given on input ask for a
// reduced decode; what comes back is the size that will be delivered.
struct ImageInfo {
    int32_t size;
    int32_t format;     // of the reading plug; 0 from BMP, PCX, TGA and metafiles
    int32_t layerCount; // 0: the picture is read through zelIOStartReadImage
    int32_t layerOrder; // 1: every further layer comes below the earlier ones
    int32_t plugWord;
    int32_t colorModel;
    int32_t bits; // see ColorModel
    int32_t channelCount;
    int32_t hasPalette;
    int32_t paletteCount;
    int32_t reserved;
    PaletteColor palette[256];
    int32_t width;
    int32_t height;
    int32_t request;
    int32_t compression; // the plug's own word
};
static_assert(sizeof(ImageInfo) == 1084);

// The rows of the picture or of one layer.
struct RowFormat {
    int32_t size;
    int32_t kind;       // LayerKind
    int32_t planeCount; // 1 for interleaved pixels; a mask is one more
    int32_t hasMask;
    int32_t hasPalette; // 0: the picture's palette or none
    int32_t paletteCount;
    int32_t reserved;
    PaletteColor palette[256];
    RECT rect;       // on the canvas
    int32_t rowStep; // bytes from row to row that the plug wants room for
    int32_t rowOrder;
    int32_t visible;
    int32_t opacity; // 0 to 255
    char16_t name[260];
};
static_assert(sizeof(RowFormat) == 1604);

// The picture to be written.
struct ImageCreateInfo {
    int32_t size;
    int32_t format;
    int32_t layerCount;
    int32_t colorModel;
    int32_t bits;
    int32_t hasPalette;
    int32_t paletteCount;
    int32_t reserved;
    PaletteColor palette[256];
    int32_t width;
    int32_t height;
    int32_t channelCount;
    const void* options; // the format's SaveOptions record, or 0
};
static_assert(sizeof(ImageCreateInfo) == 1080);

// What a writing plug wants to get.
struct WriteLayout {
    int32_t size;
    int32_t reserved[2];
    int32_t wantsLayers;
    int32_t wantsPicture; // the flattened picture
    int32_t rowOrder;
    int32_t layerOrder; // 2: from the lowest layer up
    int32_t rowStep;
};
static_assert(sizeof(WriteLayout) == 32);

// One pixel layout that a format can store.
struct SaveListEntry {
    int32_t colorModel;
    int32_t bits;
};

// SaveOptions, one record a format. The first word is a tag that only BMP reads.
struct JpegSaveOptions {
    int32_t tag;
    int32_t quality; // 0 to 100; LMD takes the same record, 100 storing without loss
};
struct TiffSaveOptions {
    int32_t tag;
    int32_t compression; // 2 and 3 CCITT groups 3 and 4, 4 JPEG, 5 Deflate, 6 LZW, else none
    int32_t quality;     // not read: JPEG data always has a quality of 90
};
struct InterlaceSaveOptions { // GIF and PNG
    int32_t tag;
    int32_t interlaced;
};
struct TgaSaveOptions {
    int32_t tag;
    int32_t bits; // 16, 24 or 32
    int32_t runLength;
};
struct BmpSaveOptions {
    int32_t tag; // kBmpOptionsTag when the last two fields are there
    int32_t bits;
    int32_t runLength;
    int32_t topDown;
    int32_t layout16; // 1: 5-6-5 bit fields
};
constexpr int32_t kBmpOptionsTag = FourBytes("DIB1");

// Progress and cancelling for a plug that decodes while it is opened.
struct PlugProcCtrl {
    int32_t progressStart;
    int32_t progressEnd;
    void (*progress)(int32_t percent, void* user);
    int32_t (*cancel)(void* user); // nonzero cancels
    void* user;
};

// ---- Information items
// -------------------------------------------------------------------------------------------

enum ImageInfoItemId : int32_t {
    kItemXResolution = 14001, // int32, dots per inch
    kItemYResolution = 14002,
    kItemFullWidth = 14003, // int32, before a reduced decode
    kItemFullHeight = 14004,
    kItemColorProfile = 14005, // ICC profile
    kItemXmp = 14006,          // XMP packet

    kItemHasTags = 10000,      // int32, 1 when tag items were reported
    kItemFlashPixFile = 10002, // UTF-16 path of a temporary file
    kItemThumbnail = 10003,    // heap handle of a ThumbnailBitmap, which the receiver owns
    kItemSegmentChain = 10004, // 16 ids, application segments 0 to 15
    kItemSegmentChainLast = 10019,
    kItemFlashPixReported = 10021, // int32, follows kItemFlashPixFile

    // Tag items: base of the group plus the tag's number in it.
    kItemTagsPicture = 11000,
    kItemTagsThumbnail = 11300,
    kItemTagsExif = 11500,
    kItemTagsGps = 11700,
    kItemTagsInterop = 11800,
    kItemTagsMaker = 11900,
    kItemTagsMeta = 12200,
    kItemTagsFace = 12300,
    kItemTagsEnd = 12400,

    // Layers.
    kItemLayerFlag0 = -107, // int32
    kItemLayerFlag2 = -115, // int32
    kItemLayerText = -117,  // TextLayerRecord
};

// Stands before height rows of rowSize bytes each: blue, green, red, top row first.
struct ThumbnailBitmap {
    int32_t colorModel; // kColorRgb
    int32_t bits;       // 24
    int32_t width;
    int32_t height;
    int32_t rowSize; // width * 3
    void* pixels;    // valid only where the block was filled
};
static_assert(sizeof(ThumbnailBitmap) == 32);

using InfoItemCallback = void (*)(int32_t id, int32_t size, const void* data, void* user);
using PlugInfoCallback = int32_t (*)(const PlugInfo* info, void* user);

// ---- Format plugs
// ------------------------------------------------------------------------------------------------

// A format at work on one stream. A slot that the format does not support is 0. Rows cross as planes:
// planes[i] is the first row of plane i, and each row advances every address by step, which may be negative.
// No exception leaves a slot.
struct PlugInstance {
    int32_t (*readInfo)(PlugInstance*, ImageInfo* info);
    int32_t (*readThumbInfo)(PlugInstance*, ImageInfo* info);
    void (*enumImageInfo)(PlugInstance*, InfoItemCallback callback, void* user);
    void (*enumLayerInfo)(PlugInstance*, InfoItemCallback callback, void* user);
    int32_t (*startReadImage)(PlugInstance*, RowFormat* rows);
    int32_t (*startReadLayer)(PlugInstance*, RowFormat* rows);
    int32_t (*readRows)(PlugInstance*, int32_t count, uint8_t* const* planes, int32_t step);
    int32_t (*passRows)(PlugInstance*, int32_t count, uint8_t* const* planes, int32_t step);
    int32_t (*createImage)(PlugInstance*, const ImageCreateInfo* info, WriteLayout* layout);
    int32_t (*createLayer)(PlugInstance*, const RowFormat* rows, WriteLayout* layout);
    int32_t (*addImageInfo)(PlugInstance*, int32_t id, const void* data, int32_t size);
    int32_t (*addLayerInfo)(PlugInstance*, int32_t id, const void* data, int32_t size);
    int32_t (*startWriteImage)(PlugInstance*);
    int32_t (*startWriteLayer)(PlugInstance*);
    int32_t (*writeRows)(PlugInstance*, int32_t count, uint8_t* const* planes, int32_t step);
    int32_t (*nextLayer)(PlugInstance*);
    void (*destroy)(PlugInstance*);
    int32_t (*getLastError)(PlugInstance*);
    int32_t (*getSaveList)(int32_t room, SaveListEntry* entries); // the format's number of entries
};

// What a plug file (name ending ".fll") exports as GetPlugStruct, GetPlugInfo and, if it likes,
// AssignProcCtrl2Plug; further formats of the same file follow under these names with 1, 2 and so on
// appended.
using GetPlugStructFunction = PlugInstance* (*)(ZelIOStream* stream, int32_t mode, int32_t format);
using GetPlugInfoFunction = int32_t (*)(PlugInfo* info);
using AssignProcCtrlFunction = void (*)(PlugInstance* plug, const PlugProcCtrl* control);

// ---- Plug tables
// -------------------------------------------------------------------------------------------------

// Wherever a table is wanted 0 will do: the plugs are then loaded for this one call or picture.
EXPORTED_C PlugTable* zelIOLoadPlugs();
EXPORTED_C PlugTable*
zelIOLoadPlugsEx(const char16_t* folder); // looks for plug files there first; 0: no folder
EXPORTED_C PlugTable* zelIOLoadPlugsByZelVector(void* unused); // always 0
EXPORTED_C void zelIOUnloadPlugs(PlugTable* table);
EXPORTED_C void zelIOEnumPlugsInfo(PlugInfoCallback callback, void* user);
EXPORTED_C void zelIOEnumPlugsInfoEx(PlugTable* table, PlugInfoCallback callback, void* user);
// All layouts that the plugs of a format store, in table order. The result is their number whatever the room.
EXPORTED_C int32_t zelIOGetSaveList(PlugTable* table, int32_t format, int32_t room, SaveListEntry* entries);

// ---- File streams
// ------------------------------------------------------------------------------------------------

EXPORTED_C ZelIOStream* zelIOCreateStdStreamRef(ZelFSRef* file, int32_t mode);
EXPORTED_C ZelIOStream* zelIOCreateStdStream(const char16_t* path, int32_t mode);
EXPORTED_C void zelIODestroyStdStream(ZelIOStream* stream);

class LastWriting; // platform/kernel/last_writing.h

// A file in the making. It is written beside its target and takes the target's place when it is finished, so
// that a full disk, a cancel or a crash leaves the old file as it was.
class EXPORTED NewFile {
public:
    explicit NewFile(const char16_t* target);
    // Removes what was not put in place.
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    // Null when no file can be made there.
    ZelIOStream* Stream() const { return stream_; }
    // Closes the stream. False when a write fell short, or when the target could not be replaced or came
    // meanwhile; it is untouched then.
    bool PutInPlace();
    // The same, but false as well when another program has written to the target since it was `seen`.
    bool PutInPlace(const LastWriting& seen);

private:
    std::u16string target_, path_;
    ZelIOStream* stream_ = nullptr;
};

// ---- Pictures
// ----------------------------------------------------------------------------------------------------

// The stream stays the caller's and must outlive the image. Results are 0, a count, or a negative ZelIOError.
EXPORTED_C ZelIOImage* zelIOOpenImage(PlugTable* table, ZelIOStream* stream, ImageInfo* info, int32_t format,
                                      int32_t* error);
EXPORTED_C ZelIOImage* zelIOOpenThumb(PlugTable* table, ZelIOStream* stream, ImageInfo* info, int32_t format,
                                      int32_t* error);
EXPORTED_C ZelIOImage* zelIOOpenImageToUpdateInfo(PlugTable* table, ZelIOStream* stream, int32_t format,
                                                  int32_t* error);
EXPORTED_C ZelIOImage* zelIOCreateImage(PlugTable* table, ZelIOStream* stream, const ImageCreateInfo* info,
                                        WriteLayout* layout, int32_t* error);
EXPORTED_C void zelIOCloseImage(ZelIOImage* image);
EXPORTED_C void zelIOAssignProcCtrl2Prepare(ZelIOImage* image, const PlugProcCtrl* control);

EXPORTED_C void zelIOEnumImageInfo(ZelIOImage* image, InfoItemCallback callback, void* user);
EXPORTED_C void zelIOEnumLayerInfo(ZelIOImage* image, InfoItemCallback callback, void* user);
EXPORTED_C int32_t zelIOStartReadImage(ZelIOImage* image, RowFormat* rows);
EXPORTED_C int32_t zelIOStartReadLayer(ZelIOImage* image, RowFormat* rows);
EXPORTED_C int32_t zelIOReadRows(ZelIOImage* image, int32_t count, uint8_t* const* planes, int32_t step);
EXPORTED_C int32_t zelIOPassRows(ZelIOImage* image, int32_t count, uint8_t* const* planes, int32_t step);

EXPORTED_C int32_t zelIOCreateLayer(ZelIOImage* image, const RowFormat* rows, WriteLayout* layout);
EXPORTED_C int32_t zelIOAddImageInfo(ZelIOImage* image, int32_t id, const void* data, int32_t size);
EXPORTED_C int32_t zelIOAddLayerInfo(ZelIOImage* image, int32_t id, const void* data, int32_t size);
EXPORTED_C int32_t zelIOStartWriteImage(ZelIOImage* image);
EXPORTED_C int32_t zelIOStartWriteLayer(ZelIOImage* image);
EXPORTED_C int32_t zelIOWriteRows(ZelIOImage* image, int32_t count, uint8_t* const* planes, int32_t step);
EXPORTED_C int32_t zelIONextLayer(ZelIOImage* image);

// ---- Tag datasets
// ------------------------------------------------------------------------------------------------

// 1 to 12 are the TIFF field types.
enum TagValueType : uint32_t {
    kTagNone = 0,
    kTagByte = 1,
    kTagAscii = 2,
    kTagShort = 3,
    kTagLong = 4,
    kTagRational = 5,
    kTagSignedByte = 6,
    kTagUndefined = 7,
    kTagSignedShort = 8,
    kTagSignedLong = 9,
    kTagSignedRational = 10,
    kTagFloat = 11,
    kTagDouble = 12,
    kTagBlock = 13,    // owned memory block, pointer-sized
    kTagHandle = 14,   // owned heap handle, pointer-sized
    kTagTempFile = 15, // UTF-16 path; the dataset deletes the file
    kTagDataset = 16,  // owned nested dataset, pointer-sized
    kTagText = 17,     // UTF-16
    kTagEightBytes = 18,
    kTagFourBytes = 19,
    kTagOutOfLine = 20, // bytes that a directory writer puts behind a LONG offset
};

EXPORTED_C TagDataset* exDatsetCreate(int32_t sign);
EXPORTED_C void exDatsetClear(TagDataset* dataset); // frees it with all that it owns
EXPORTED_C int32_t exDatsetGetTagCount(TagDataset* dataset);
EXPORTED_C int32_t exDatSetGetSign(TagDataset* dataset);
EXPORTED_C int32_t exTagSetValue(TagDataset* dataset, uint32_t tag, uint32_t type, const void* data,
                                 uint32_t count);
EXPORTED_C int32_t exTagSetULong(TagDataset* dataset, uint32_t tag, uint32_t value);
EXPORTED_C int32_t exTagSetSLong(TagDataset* dataset, uint32_t tag, int32_t value);
EXPORTED_C int32_t exTagSetDatset(TagDataset* dataset, uint32_t tag, TagDataset* nested);
// The stored count, whatever maximum says; 0 when the tag is missing or of another type.
EXPORTED_C uint32_t exTagGetValue(TagDataset* dataset, uint32_t tag, uint32_t type, void* buffer,
                                  uint32_t maximum);
EXPORTED_C uint32_t exTagGetULong(TagDataset* dataset, uint32_t tag, uint32_t fallback);
EXPORTED_C TagDataset* exTagGetDatset(TagDataset* dataset, uint32_t tag);
EXPORTED_C uint32_t exTagGetWString(TagDataset* dataset, uint32_t tag, char16_t* buffer, uint32_t maximum);
// value gets the bytes themselves when they are at most 4, else the address of the stored copy.
EXPORTED_C int32_t exTagGetItem(TagDataset* dataset, uint32_t index, uint32_t* tag, uint32_t* type,
                                uintptr_t* value, uint32_t* count);
EXPORTED_C int32_t exDataTypeWidth(uint32_t type);
EXPORTED_C int32_t exDatsetExport(TagDataset* dataset, const char16_t* path);
EXPORTED_C TagDataset* exDatsetImport(const char16_t* path);

// ---- Lossless JPEG transforms
// ------------------------------------------------------------------------------------

enum JpegTransform : int32_t {
    kTransformNone = 0,
    kMirrorLeftRight = 1,
    kMirrorTopBottom = 2,
    kTranspose = 3,
    kTransverse = 4,
    kRotate90 = 5, // clockwise
    kRotate180 = 6,
    kRotate270 = 7,
};

EXPORTED_C LLJpegHandle* LLImportJpeg(const char16_t* path);
EXPORTED_C LLJpegHandle* LLImportJpegRef(ZelFSRef* file);
EXPORTED_C int32_t LLJpegSetExifString(LLJpegHandle* jpeg, uint32_t tag, const char* text);
EXPORTED_C int32_t LLJpegSetExifInfo(LLJpegHandle* jpeg, uint32_t directory, uint32_t tag, uint32_t type,
                                     const void* data, uint32_t count);
// 0: nothing would be left, 1: fits exactly, 2: edges would be trimmed.
EXPORTED_C int32_t LLJpegCanTrans(LLJpegHandle* jpeg, int32_t transform);
// These write the turned picture into a file: 1 when that is done, else 0. A handle does it once.
EXPORTED_C int32_t LLTransJpeg(LLJpegHandle* jpeg, int32_t transform, const char16_t* path);
EXPORTED_C int32_t LLTransJpegRef(LLJpegHandle* jpeg, int32_t transform, ZelFSRef* file);
// Keeps the edges that LLTransJpeg would trim: such a picture is encoded anew, with its own tables.
// kErrorUnsupported when it would have to be and consists of inks.
EXPORTED_C int32_t LLTransWholeJpeg(LLJpegHandle* jpeg, int32_t transform, const char16_t* path);
EXPORTED_C void LLCloseJpeg(LLJpegHandle* jpeg);

// ---- Owners that close with their scope

struct FileCloser {
    void operator()(ZelIOStream* stream) const { zelIODestroyStdStream(stream); }
    void operator()(ZelIOImage* image) const { zelIOCloseImage(image); }
};
using FileStream = std::unique_ptr<ZelIOStream, FileCloser>; // made by zelIOCreateStdStream or its Ref form
using FileImage = std::unique_ptr<ZelIOImage, FileCloser>;
