// The print manager: the printers of the machine with their papers, print templates, and jobs whose pages are
// made of small bitmaps, the cells.
//
//     CPrintDesk desk;                  // the default printer is selected
//     desk.SetPortrait(0);
//     desk.GetPrintArea(&area);
//     bool good = desk.StartPrint(u"Panorama") && desk.StartPage() && desk.PrintOneCell(area, bitmap, 0) &&
//                 desk.EndPage();
//     good = desk.EndPrint(!good) && good;
//
// Calls answer 1 for success and 0 for failure unless they say otherwise. A buffer for a name holds
// kPrintNameSize units. All desks share one list of printers, one selected printer and one catalogue; any
// thread may use them, but only one at a time, and the dialogs need the desktop's thread.
#pragma once

#include "platform/drawing/smooth_text.h"
#include "platform/export.h"
#include "platform/types.h"

#include <string>
#include <vector>

constexpr int32_t kPrintNameSize = 260;
constexpr int32_t kPrintOffsetsPerInch = 64;   // the user's offsets, which reach one inch either way
constexpr int32_t kOtherPrinterChosen = 666;   // from DoPrintSetup2
constexpr int32_t kTemplateOnCustomPaper = -1; // the printer has no paper of the template's size
constexpr size_t kPrinterSettingSize = 6424;

enum PRINTER_TYPE : int32_t { kGenericPrinter = 1, kEpsonPrinter = 2, kCanonPrinter = 3, kHpPrinter = 4 };

enum Mos_ERROR : int32_t {
    kSettingRestored = 0,
    kSettingMissing = 1,
    kSettingPrinterGone = 2,
    kSettingTemplateGone = 3,
    kSettingMediaTypeGone = 4, // all else is restored
    kSettingRejected = 5,
};

struct _CELLRECT {
    RECT rect = {};
    std::u16string maskPath, objectName; // empty when there is none
};

// Stored for the caller. Index prints get cells of their own when the third or fourth value is not 0.
struct _IndexPrintInfo {
    int32_t values[4] = {};
};

// A picture of the colour test page.
struct tagColorManageDib {
    HANDLE dib = nullptr;          // as for PrintOneCell
    int32_t width = 0, height = 0; // only their ratio counts
    WCHAR name[kPrintNameSize] = {};
};

// A layout of cells on a sheet, in device pixels of the printer that it was made for.
class EXPORTED CTemplate {
public:
    CTemplate();
    CTemplate(const CTemplate& other);
    CTemplate& operator=(const CTemplate& other);
    virtual ~CTemplate();

    const WCHAR* GetBrandName() const;
    const WCHAR* GetTemplateName() const;
    const WCHAR* GetPerforatedType() const;
    // Null changes nothing.
    void SetBrandName(const WCHAR* text);
    void SetTemplateName(const WCHAR* text);
    void SetPerforatedType(const WCHAR* text);

    const std::vector<_CELLRECT>& GetCellList() const;
    int32_t GetCellCount() const;
    void SetCellList(const std::vector<_CELLRECT>& cells);

    void GetTemplatePaperSize(int32_t* width, int32_t* height) const;
    void SetTemplatePaperSize(int32_t width, int32_t height);
    void GetTemplateSpace(int32_t* x, int32_t* y) const;
    void SetTemplateSpace(int32_t x, int32_t y); // 0 to 100

    int32_t GetPortrait() const;
    void SetPortrait(int32_t portrait);
    int32_t IsPerforated() const;
    void SetPerforated(int32_t perforated);
    int32_t IsRollPaper() const;
    void SetRollPaper(int32_t rollPaper);
    int32_t IsGFGC() const; // good for greeting cards
    void SetGFGC(int32_t good);
    uint32_t GetFilterState() const; // a bit for each standard photo size among the cells
    void SetFilterState(uint32_t state);
    double GetRecommendedScaling() const;
    void SetRecommendedScaling(double scaling);
    int32_t GetInchUnit() const;
    void SetInchUnit(int32_t inches);

private:
    WCHAR brandName_[kPrintNameSize] = {}, templateName_[kPrintNameSize] = {},
          perforatedType_[kPrintNameSize] = {};
    std::vector<_CELLRECT> cells_;
    int32_t portrait_ = 1, perforated_ = 0, rollPaper_ = 0, goodForGreetingCards_ = 0;
    SIZE paper_, space_;
    uint32_t filterState_ = 0;
    double recommendedScaling_;
    int32_t inchUnit_;
};

class EXPORTED CPrintDesk {
public:
    CPrintDesk();
    CPrintDesk(const CPrintDesk& other);
    CPrintDesk& operator=(const CPrintDesk& other);
    virtual ~CPrintDesk();

    // Lists the printers, the default one first, and selects the first that opens. When none does, the list
    // is emptied. 0 only when the machine has none.
    int32_t Init();
    void UnInit();
    void SetNoPrinterAvailable();
    // Reads the folder's ".xml" files. A missing "/" is appended to the caller's buffer.
    int32_t LoadLabelSpec(WCHAR* folder);

    // ---- Printers. The list is that of Init: its indices stay, also when a printer goes away.

    int32_t GetPrinterCount();
    WCHAR* GetPrinterNameByIndex(int32_t index, WCHAR* buffer);
    WCHAR* GetPrinterDriverNameByIndex(int32_t index, WCHAR* buffer);
    WCHAR* GetCurrentPrinterName(WCHAR* buffer);
    int32_t GetCurrentPrinterIndex(); // -1 for none
    int32_t SelectPrinter(int32_t index);
    PRINTER_TYPE GetPrinterType(const char* name);
    // Whether a template's own paper size stands for the printer's. Answers the setting before.
    int32_t EnableFakeMode(int32_t on);
    int32_t IsColor();
    // The printers that the machine has at this moment.
    static std::vector<std::u16string> GetInstalledPrinters();

    // ---- Paper

    int32_t GetSupportPaperCount();
    int32_t GetSupportPaperName(int32_t index, WCHAR* buffer);
    int32_t GetCurrentPaperName(WCHAR* buffer);
    int32_t SelectPaperName(const WCHAR* name);
    int32_t GetPrintArea(RECT* area);                      // device pixels from the corner of the sheet
    int32_t GetPaperSize(int32_t* width, int32_t* height); // device pixels
    int32_t SetPaperSize(double width, double height);     // inches
    int32_t GetPaperSizeByIndex(int32_t index, double& width, double& height);
    int32_t GetPixel(int32_t* x, int32_t* y); // dots an inch
    int32_t GetPortrait();
    int32_t SetPortrait(int32_t portrait);

    // ---- Other settings

    int32_t IsSupportMediaType();
    int32_t GetMediaTypeCount();
    int32_t GetMediaTypeName(int32_t index, WCHAR* buffer);
    int32_t GetMediaTypeValue(int32_t index, int32_t& value);
    int32_t GetCurrentMediaType(); // -1 for none
    int32_t SelectMediaType(int32_t index);
    int32_t SelectMediaTypeByValue(int32_t value);
    int32_t GetPrintQuality(int16_t& quality);
    int32_t SetPrintQuality(int16_t quality);
    int32_t GetPrintSource(); // -1 for none
    int32_t SetPrintSource(int32_t source);
    int32_t GetPrintCopies();
    int32_t SetPrintCopies(int32_t copies); // 1 to 999; answers the count before
    int32_t IsSupportCollate();
    int32_t IsCollate();
    int32_t SetCollate(int32_t on);
    // Offsets by which all that is printed moves, in device pixels or in 1/64 inch.
    int32_t SetMargin(int32_t x, int32_t y, int32_t inPixels);
    int32_t GetMargin(int32_t* x, int32_t* y, int32_t inPixels);
    int32_t IsBorderless();
    int32_t CanBorderless();
    int32_t SetBorderless(int32_t on);
    int32_t SelectCDPrint();

    // The printer's own settings; 0 when cancelled. Brand and name of a template may be null.
    int32_t DoPrintSetup(HWND owner, const WCHAR* brand, const WCHAR* name);
    // The same with a choice of the printer: then kOtherPrinterChosen, and that printer is selected.
    int32_t DoPrintSetup2(HWND owner, const WCHAR* brand, const WCHAR* name);

    // A block of kPrinterSettingSize bytes that the caller frees with HeapFree; null without memory.
    void* SavePrinterSetting();
    Mos_ERROR LoadPrinterSetting(const void* block, int32_t withoutTemplate);

    // ---- Templates. Generic brands are photo sizes, tiled anew for the current paper.

    int32_t GetBrandCount();
    int32_t GetBrandName(int32_t index, WCHAR* buffer);
    int32_t GetTemplateCountByBrandName(const WCHAR* brand);
    int32_t GetTemplateNameByBrandName(const WCHAR* brand, int32_t index, WCHAR* buffer);
    int32_t IsGenericBrand(const WCHAR* brand);
    int32_t GetCurrentTemplateName(WCHAR* brand, WCHAR* name);
    void SetFitAreaGenericName(const WCHAR* name);
    void SetIndexBrandName(const WCHAR* name);
    int32_t TemplateHaveCell(const CTemplate* layout, int32_t width, int32_t height, int32_t rotated);
    // The caller deletes the template. With `apply` the printer's paper is made to match, and `result` is 1
    // or kTemplateOnCustomPaper.
    CTemplate* GetTemplateByName(const WCHAR* brand, const WCHAR* name, int32_t apply, int32_t* result);
    CTemplate* GetTemplateByID(const WCHAR* brand, int32_t index, int32_t apply, int32_t* result);
    // 1, kTemplateOnCustomPaper, or 0 when there is no such template.
    int32_t SelectTemplateByName(const WCHAR* brand, const WCHAR* name);
    int32_t ReloadTemplateBaseOnPaper(const WCHAR* brand, const WCHAR* name);
    int32_t ReloadGenericTemplate(const WCHAR* brand);
    void EnableIndexPrint(int32_t on);
    int32_t IsIndexPrint();
    void SetIndexPrintInfo(const _IndexPrintInfo* info);
    void GetIndexPrintInfo(_IndexPrintInfo* info);

    // ---- Jobs. Places are in device pixels from the corner of the sheet.

    // Whatever it answers, EndPrint follows.
    int32_t StartPrint(const WCHAR* documentName);
    int32_t StartPage();
    int32_t EndPage(); // 0 when the page could not be stored: the job is then lost
    // The printer gets the job only now, and nothing with `abort`. 0 when it could not be handed over.
    int32_t EndPrint(int32_t abort);
    HDC GetPrinterDC(); // its origin is the corner of the printable area
    void SetPrintMode(int32_t colorsAreManaged);
    // `dib` is a block for GlobalLock with a BITMAPINFOHEADER and, right behind it, the rows; 8 bits a pixel
    // or fewer are grays. A failure ends the page.
    int32_t PrintOneCell(RECT rect, void* dib, int32_t unused);
    int32_t PrintOneCellNoPrinterICM(RECT rect, void* dib, int32_t unused);
    int32_t DrawLine(HPEN pen, POINT from, POINT to);
    // `origin` is the upper left corner of the text's box, about whose middle it is turned by `angle` degrees
    // and mirrored. `shadowAlpha` is in per cent.
    GpStatus DrawString(const WCHAR* text, int32_t length, const GpFont* font, const GpPointF& origin,
                        const GpStringFormat* format, const GpBrush* brush, int32_t angle, int32_t mirror,
                        const GpPointF* shadowOrigin, int32_t shadowAlpha, int32_t hint);

    // A job of its own: one sheet with up to nine pictures and their names. The title may be null.
    int32_t PrintColorManage(const std::vector<tagColorManageDib*>* pictures, const WCHAR* title);

private:
    int32_t FinishSetup(bool wasBorderless, const WCHAR* brand, const WCHAR* name);
    void PreferBorderless();
    POINT SheetToContext();
    bool DrawCell(const RECT& rect, void* dib);

    WCHAR brandName_[kPrintNameSize] = {}, templateName_[kPrintNameSize] = {},
          indexBrandName_[kPrintNameSize] = {};
    int32_t offsetX_ = 0, offsetY_ = 0;
    HDC printerDC_ = nullptr;
    int32_t indexPrint_ = 0;
    _IndexPrintInfo indexInfo_;
    int32_t borderlessOffByUser_ = 0;
};

// For support: every printer's media types into "printmedia.txt", and its paper sources into
// "papersource.txt", beside the library.
EXPORTED_C void PrintMediatype();
EXPORTED_C void PrintPaperSource();
