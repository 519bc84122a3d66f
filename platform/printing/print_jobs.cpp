// The device context of a printer. A page is a picture of the printable area, so everything that draws on
// bitmaps draws on it. Finished pages wait in a file without a name, which no failure can leave behind.
#include "platform/drawing/device_context_private.h"
#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/numbers.h"
#include "platform/printing/pdf_writer.h"
#include "platform/printing/print_settings.h"
#include "platform/printing/spooler.h"
#include "platform/rects.h"
#include "platform/system/memory.h"
#include "platform/system/system.h"
#include "platform/system/text.h"

#include <atomic>
#include <fcntl.h>
#include <unistd.h>

namespace {

// Returns null when the file cannot be made or opened. The last owner of the result closes the
// stream.
SharedFile MakeNamelessFile() {
    WCHAR folder[MAX_PATH] = {};
    GetTempPathW(MAX_PATH, folder);
    std::string path = ToHostPath(folder).native() + "print-XXXXXX";
    const int file = mkostemp(path.data(), O_CLOEXEC);
    if (file >= 0) {
        // The open file lives on without its name, and the system frees its space when it is
        // closed, even after a crash.
        unlink(path.c_str());
    }
    std::FILE* opened = file >= 0 ? fdopen(file, "w+b") : nullptr;
    return opened ? SharedFile(opened, std::fclose) : nullptr;
}

// Goes through three states: no job, a job while pdf_ is set, and a page while the surface has a
// picture. The calls run StartJob, then StartPage and EndPage for each page, then EndJob. DropJob
// leads back to the start from anywhere.
class PrinterDevice : public OutputDevice {
public:
    // The sheet is measured from job_, which must therefore stay declared before it, and holds for
    // the life of the device.
    PrinterDevice(PrintJob job, std::shared_ptr<DrawingSurface> surface)
        : job_(std::move(job)), sheet_(SheetOf(*job_.printer, job_.settings)), surface_(std::move(surface)) {}

    int Capability(int index) const override {
        constexpr int kTenthsPerInch = 254;
        switch (index) {
        case HORZRES:
            return WidthOf(sheet_.printable);
        case VERTRES:
            return HeightOf(sheet_.printable);
        case HORZSIZE:
            // In millimetres: 4721 pixels at 600 dots per inch are 4721 * 254 / 6000, rounded to
            // 200.
            return MulDiv(WidthOf(sheet_.printable), kTenthsPerInch, 10 * sheet_.resolution.cx);
        case VERTSIZE:
            return MulDiv(HeightOf(sheet_.printable), kTenthsPerInch, 10 * sheet_.resolution.cy);
        case LOGPIXELSX:
            return sheet_.resolution.cx;
        case LOGPIXELSY:
            return sheet_.resolution.cy;
        case PHYSICALWIDTH:
            return sheet_.size.cx;
        case PHYSICALHEIGHT:
            return sheet_.size.cy;
        case PHYSICALOFFSETX:
            return sheet_.printable.left;
        case PHYSICALOFFSETY:
            return sheet_.printable.top;
        case BITSPIXEL:
            return 24;
        case PLANES:
            return 1;
        default:
            return 0;
        }
    }

    int StartJob(std::u16string_view title) {
        static std::atomic<int> jobs;
        // Refuses a second job while one is open. The file comes last, so that none is made for a
        // job that cannot start.
        if (pdf_ || !CurrentSpooler()->TakesJobs(job_.printer->name) || !(file_ = MakeNamelessFile())) {
            return 0;
        }
        job_.title = title;
        pdf_.emplace(file_.get(), title);
        // Counts from 1 across all devices of the process, as 0 means failure.
        return ++jobs;
    }

    bool StartPage() {
        if (!pdf_ || HasPage()) {
            return false;
        }
        const int width = WidthOf(sheet_.printable), height = HeightOf(sheet_.printable);
        const size_t stride = RowStride<size_t>(width);
        // Emptied but not freed, so the next page reuses the memory. Every byte then becomes 255,
        // which is white paper. An area of 4721 x 6776 pixels takes about 96 MB.
        pixels_.clear();
        ReserveInLargePages(pixels_, stride * height);
        pixels_.resize(stride * height, UINT8_MAX);
        // The picture borrows the memory of pixels_ without a copy, so the vector must not change
        // its size while the page is open.
        surface_->Unshared() =
            QImage(pixels_.data(), width, height, qsizetype(stride), QImage::Format_BGR888);
        return HasPage();
    }

    bool EndPage() {
        if (!HasPage()) {
            return false;
        }
        // Detached first, so that nothing can draw on the pixels while they are stored.
        surface_->Unshared() = QImage();
        const bool isStored = pdf_->AddPage(sheet_, pixels_.data());
        if (!isStored) {
            // One lost page ends the whole job. The calls that follow then fail, as pdf_ is empty.
            DropJob();
        }
        return isStored;
    }

    bool EndJob() {
        // A page left open is finished here. If storing it fails, pdf_ is gone and the job counts
        // as failed.
        if (HasPage()) {
            EndPage();
        }
        // A job without pages succeeds and sends nothing. Otherwise the file is rewound, so that
        // the spooler reads it from its start.
        const bool isDone =
            pdf_ && (!pdf_->HasPages() || (pdf_->Finish() && std::fseek(file_.get(), 0, SEEK_SET) == 0 &&
                                           CurrentSpooler()->Submit(job_, file_, goesOn)));
        // Gives up the device's share of the file, whether or not the job was sent.
        DropJob();
        return isDone;
    }

    // Handed to the spooler with the job. DropJob leaves it in place, so it also holds for later
    // jobs of this device.
    std::function<bool()> goesOn = [] { return true; };

    // Can be called without a job. The picture goes before the memory it points into, and a new
    // vector frees that memory, which clear would keep.
    void DropJob() {
        surface_->Unshared() = QImage();
        pixels_ = std::vector<uint8_t>();
        pdf_.reset();
        file_.reset();
    }

private:
    bool HasPage() const { return !surface_->Unshared().isNull(); }

    PrintJob job_;
    const Sheet sheet_;
    const std::shared_ptr<DrawingSurface> surface_; // has a picture only while a page is open
    std::vector<uint8_t> pixels_;
    SharedFile file_;
    std::optional<PdfWriter> pdf_; // while a job is open
};

// A job in which memory has run out is lost.
template <class Work>
int WithPrinter(HDC context, Work work) {
    // Null and contexts of other devices give 0, the failure value of the calls below.
    auto* device = context ? dynamic_cast<PrinterDevice*>(context->device.get()) : nullptr;
    try {
        return device ? work(*device) : 0;
    } catch (const std::exception&) {
        // Only the work can throw, and it runs only with a device, so the pointer is not null
        // here.
        device->DropJob();
        return 0;
    }
}

} // namespace

HDC CreateDCW(const WCHAR*, const WCHAR* name, const WCHAR*, const DEVMODEW* wanted) {
    const SharedPrinter printer = UsablePrinter(name);
    if (!printer) {
        return nullptr;
    }
    PrintSettings settings(*printer, wanted, wanted ? wanted->dmFields : 0);
    // The context and the device share one surface: what is drawn on the context lands in the page
    // that the device opened.
    auto context = std::make_unique<PlatformDeviceContext>(std::make_shared<DrawingSurface>());
    context->device =
        std::make_unique<PrinterDevice>(PrintJob{u"", printer, settings.Record()}, context->surface);
    // The context passes to the caller.
    return context.release();
}

// Uses nothing of the document but its name, which may be absent. Returns the job's number, or 0.
int StartDocW(HDC context, const DOCINFOW* document) {
    const WCHAR* title = document && document->lpszDocName ? document->lpszDocName : u"";
    return WithPrinter(context, [&](PrinterDevice& device) { return device.StartJob(title); });
}

int StartPage(HDC context) {
    return WithPrinter(context, [](PrinterDevice& device) { return device.StartPage(); });
}

int EndPage(HDC context) {
    return WithPrinter(context, [](PrinterDevice& device) { return device.EndPage(); });
}

int EndDoc(HDC context) {
    return WithPrinter(context, [](PrinterDevice& device) { return device.EndJob(); });
}

// Has to come before EndDoc to have an effect, since the function is passed on when the job is
// submitted.
void WatchPrintJob(HDC context, std::function<bool()> goesOn) {
    WithPrinter(context, [&](PrinterDevice& device) {
        device.goesOn = std::move(goesOn);
        return true;
    });
}

// Discards the stored pages too. Succeeds on a printer's context even when no job is open.
int AbortDoc(HDC context) {
    return WithPrinter(context, [](PrinterDevice& device) {
        device.DropJob();
        return true;
    });
}
