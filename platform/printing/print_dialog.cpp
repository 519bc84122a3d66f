// One dialog serves for a printer's own settings and, with a list of the printers on top, for choosing one.
// It shows only what the printer offers.
#include "platform/printing/print_dialog.h"
#include "platform/controls/native_look.h"
#include "platform/printing/papers.h"
#include "platform/shell/dialog_run.h"
#include "platform/shell/shell_private.h"
#include "platform/system/language.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QSpinBox>

namespace {

QString Text(ShellText which) {
    return QString::fromStdU16String(TextOf(which));
}

// findData gives -1 for an unknown value, which then selects the first line.
void Choose(QComboBox* list, int value) {
    list->setCurrentIndex(std::max(list->findData(value), 0));
}

// A list without lines gives 0, as for a printer that names no sources.
int16_t Chosen(const QComboBox* list) {
    return static_cast<int16_t>(list->currentData().toInt());
}

// The rows are built once, in the constructor, and Show fills them from printer_ and settings_.
// Settings reads them back, and ChangePrinter swaps both members and fills the rows anew.
class PrintDialog : public QDialog {
public:
    PrintDialog(SharedPrinter printer, const PrintSettings& settings, bool choosesPrinter)
        : printer_(std::move(printer)), settings_(settings) {
        constexpr int kMargin = 20, kRowGap = 8, kLabelGap = 16;
        setWindowTitle(Text(ShellText::kPrinterSettings));
        // The window follows its content, growing and shrinking as rows appear and vanish.
        form_->setSizeConstraint(QLayout::SetFixedSize);
        form_->setContentsMargins(QMargins() + ScaledForNative(kMargin));
        form_->setVerticalSpacing(ScaledForNative(kRowGap));
        form_->setHorizontalSpacing(ScaledForNative(kLabelGap));
        // The order of these calls is the order of the rows. Show comes after them, as it touches
        // every control that AddSettings makes.
        AddPrinters(choosesPrinter);
        AddSettings();
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        buttons->setContentsMargins(0, ScaledForNative(kMargin - kRowGap), 0, 0);
        form_->addRow(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        Show();
        paper_->setFocus();
    }

    const PrinterDescription& Printer() const { return *printer_; }

    // Starts from a copy of the current settings, so that what has no control here is kept, and
    // has PrintSettings make the result for the printer now shown.
    PrintSettings Settings() const {
        PrintSettings wanted = settings_;
        DEVMODEW& record = wanted.Record();
        record.dmPaperSize = Chosen(paper_);
        // Rounded, since inches seldom give whole tenths of a millimetre: 8.27 in is 2100.58 and
        // becomes 2101. Both sides are read even while their rows are hidden.
        record.dmPaperWidth = static_cast<int16_t>(std::lround(width_->value() * tenthsPerUnit_));
        record.dmPaperLength = static_cast<int16_t>(std::lround(length_->value() * tenthsPerUnit_));
        record.dmOrientation = Chosen(orientation_);
        record.dmDefaultSource = Chosen(source_);
        record.dmMediaType = static_cast<DWORD>(Chosen(mediaType_));
        record.dmPrintQuality = Chosen(quality_);
        record.dmColor = Chosen(color_);
        record.dmCopies = static_cast<int16_t>(copies_->value());
        record.dmCollate = collate_->isChecked();
        return PrintSettings(*printer_, &record, kAllSettings);
    }

private:
    void AddRow(ShellText text, QWidget* field) {
        auto* label = new QLabel(Text(text));
        // As tall as the field, so that the text is centred beside it. A number box has its height
        // in the minimum, not in the hint.
        label->setMinimumHeight(std::max(field->sizeHint().height(), field->minimumHeight()));
        form_->addRow(label, field);
    }

    // Each line carries its number as item data, by which Choose and Chosen work. The texts can
    // change freely.
    QComboBox* AddList(ShellText label, const char* name,
                       std::initializer_list<std::pair<ShellText, int>> lines = {}) {
        constexpr int kWidth = 280, kLinesShown = 16;
        auto* list = new QComboBox;
        list->setObjectName(name);
        list->setMinimumWidth(ScaledForNative(kWidth));
        list->setMaxVisibleItems(kLinesShown);
        for (const auto& [text, value] : lines) {
            list->addItem(Text(text), value);
        }
        AddRow(label, list);
        return list;
    }

    // Takes its height from the paper list, so that list must exist before the first number is
    // added.
    template <class Box>
    Box* AddNumber(ShellText label) {
        auto* number = new Box;
        number->setButtonSymbols(QAbstractSpinBox::NoButtons);
        number->setMinimumHeight(paper_->sizeHint().height());
        AddRow(label, number);
        return number;
    }

    void AddPrinters(bool choosesPrinter) {
        const QString name = QString::fromStdU16String(printer_->name);
        if (!choosesPrinter) {
            auto* label = new QLabel(name);
            // Keeps a printer's name with angle brackets in it from being shown as markup.
            label->setTextFormat(Qt::PlainText);
            form_->addRow(Text(ShellText::kPrinter), label);
            return;
        }
        QComboBox* list = AddList(ShellText::kPrinter, "printer");
        for (const PrinterDescription& each : CurrentSpooler()->List()) {
            list->addItem(QString::fromStdU16String(each.name));
        }
        // Selected before the signal is connected, or the dialog would change printers while its
        // other rows do not exist yet.
        list->setCurrentText(name);
        connect(list, &QComboBox::currentTextChanged, this, [this, list](const QString& chosen) {
            if (!ChangePrinter(chosen.toStdU16String())) {
                // Without the blocker, putting the old name back would start another change of
                // printer.
                const QSignalBlocker silence(list);
                list->setCurrentText(QString::fromStdU16String(printer_->name));
            }
        });
    }

    void AddSettings() {
        constexpr double kTenthsPerInch = 254, kTenthsPerMillimeter = 10;
        paper_ = AddList(ShellText::kPaper, "paper");
        width_ = AddNumber<QDoubleSpinBox>(ShellText::kPaperWidth);
        length_ = AddNumber<QDoubleSpinBox>(ShellText::kPaperLength);
        // The record counts tenths of a millimetre: 254 to the inch, 10 to the millimetre.
        const bool inInches = MeasuresInInches();
        tenthsPerUnit_ = inInches ? kTenthsPerInch : kTenthsPerMillimeter;
        for (QDoubleSpinBox* side : {width_, length_}) {
            side->setSuffix(inInches ? " in" : " mm");
            // Must precede the range that ShowSide sets, as the box rounds its limits to these
            // decimals.
            side->setDecimals(inInches ? 2 : 1);
        }
        // Connected once width_ and length_ exist. Refilling the paper list in Show also fires it,
        // so Show need not call it.
        connect(paper_, &QComboBox::currentIndexChanged, this, &PrintDialog::ShowFreeSize);
        orientation_ =
            AddList(ShellText::kOrientation, "orientation",
                    {{ShellText::kPortrait, DMORIENT_PORTRAIT}, {ShellText::kLandscape, DMORIENT_LANDSCAPE}});
        source_ = AddList(ShellText::kPaperSource, "source");
        mediaType_ = AddList(ShellText::kMediaType, "media");
        quality_ = AddList(ShellText::kQuality, "quality",
                           {{ShellText::kDraft, DMRES_DRAFT},
                            {ShellText::kNormal, DMRES_MEDIUM},
                            {ShellText::kBest, DMRES_HIGH}});
        color_ = AddList(ShellText::kColorMode, "color",
                         {{ShellText::kInColor, DMCOLOR_COLOR}, {ShellText::kInGray, DMCOLOR_MONOCHROME}});
        copies_ = AddNumber<QSpinBox>(ShellText::kCopies);
        copies_->setRange(1, kMostCopies);
        collate_ = new QCheckBox(Text(ShellText::kCollate));
        form_->addRow(QString(), collate_);
    }

    // Paper, orientation and copies come along, as far as the other printer can.
    bool ChangePrinter(const std::u16string& name) {
        const SharedPrinter other = UsablePrinter(name.c_str());
        if (other) {
            // Settings still reads the rows of the old printer here, so this has to come before
            // printer_ changes and Show refills them.
            settings_ =
                PrintSettings(*other, &Settings().Record(),
                              DM_PAPERSIZE | DM_PAPERWIDTH | DM_PAPERLENGTH | DM_ORIENTATION | DM_COPIES);
            printer_ = other;
            Show();
        }
        return other != nullptr;
    }

    // Numbers the choices by their place, starting at first: the third source is DMBIN_USER + 2. A
    // printer without choices has the row hidden.
    void ShowChoices(QComboBox* list, const std::vector<PrinterChoice>& choices, int first, int chosen) {
        list->clear();
        for (const PrinterChoice& choice : choices) {
            list->addItem(QString::fromStdU16String(choice.name), first++);
        }
        Choose(list, chosen);
        form_->setRowVisible(list, !choices.empty());
    }

    // The limits come in paper units and the value in tenths. A largest side of 32900 is 3290
    // tenths, shown as 329.0 mm or 12.95 in.
    void ShowSide(QDoubleSpinBox* side, int smallest, int largest, int tenths) {
        // The range comes before the value, which the box would otherwise force into the old
        // range. The upper limit keeps the number within the 16 bits of the record.
        side->setRange(smallest / kPaperUnitsPerTenth / tenthsPerUnit_,
                       std::min(largest / kPaperUnitsPerTenth, INT16_MAX - 1) / tenthsPerUnit_);
        side->setValue(tenths / tenthsPerUnit_);
    }

    // The two sides matter only for the free size, so other papers hide them.
    void ShowFreeSize() {
        form_->setRowVisible(width_, Chosen(paper_) == DMPAPER_USER);
        form_->setRowVisible(length_, Chosen(paper_) == DMPAPER_USER);
    }

    void Show() {
        const DEVMODEW& record = settings_.Record();
        paper_->clear();
        // Passing the record gives the free size its measures from the settings.
        for (const NumberedPaper& paper : PapersOf(*printer_, &record)) {
            paper_->addItem(QString::fromStdU16String(paper.name), paper.id);
        }
        // A number the printer lacks selects the first paper, the same one that ChosenPaper falls
        // back on.
        Choose(paper_, record.dmPaperSize);
        ShowSide(width_, printer_->smallestPaper.cx, printer_->largestPaper.cx, record.dmPaperWidth);
        ShowSide(length_, printer_->smallestPaper.cy, printer_->largestPaper.cy, record.dmPaperLength);
        Choose(orientation_, record.dmOrientation);
        ShowChoices(source_, printer_->sources, DMBIN_USER, record.dmDefaultSource);
        ShowChoices(mediaType_, printer_->mediaTypes, DMMEDIA_USER, static_cast<int>(record.dmMediaType));
        Choose(quality_, record.dmPrintQuality);
        Choose(color_, record.dmColor);
        // Hiding a row does not clear its control, and Settings goes on reading it.
        form_->setRowVisible(color_, printer_->hasColor);
        copies_->setValue(record.dmCopies);
        collate_->setChecked(record.dmCollate);
        form_->setRowVisible(collate_, printer_->collates);
    }

    // This and settings_ belong together: the settings are made for this printer and change with
    // it.
    SharedPrinter printer_;
    PrintSettings settings_;
    double tenthsPerUnit_ = 1;
    // Made before the constructor's body runs, which adds rows to it. The dialog owns it.
    QFormLayout* form_ = new QFormLayout(this);
    QComboBox *paper_, *orientation_, *source_, *mediaType_, *quality_, *color_;
    QDoubleSpinBox *width_, *length_;
    QSpinBox* copies_;
    QCheckBox* collate_;
};

// The one that the request names, else the default one, else the first that can be used.
SharedPrinter FirstPrinter(const PRINTDLGW& request) {
    if (SharedPrinter named = UsablePrinter(PrinterInDevNames(request.hDevNames))) {
        return named;
    }
    std::vector<PrinterDescription> printers = CurrentSpooler()->List();
    // Moves the default printer to the front and leaves the others in the spooler's order.
    std::stable_partition(printers.begin(), printers.end(),
                          [](const PrinterDescription& printer) { return printer.isDefault; });
    for (const PrinterDescription& each : printers) {
        // Tried one by one, so that printers after the first usable one are not asked.
        if (SharedPrinter usable = UsablePrinter(each.name.c_str())) {
            return usable;
        }
    }
    return nullptr;
}

} // namespace

bool AskForSettings(HWND owner, const SharedPrinter& printer, PrintSettings& settings) {
    if (!PrepareDialogs()) {
        return false;
    }
    PrintDialog dialog(printer, settings, false);
    const bool isAccepted = DialogRun(dialog, owner).Run() == QDialog::Accepted;
    if (isAccepted) {
        settings = dialog.Settings();
    }
    return isAccepted;
}

// Returns FALSE for a null request, when no printer can be used and on cancel. In these cases the
// handles of the request stay as they were.
BOOL PrintDlgW(PRINTDLGW* request) {
    const SharedPrinter printer = request ? FirstPrinter(*request) : nullptr;
    if (!printer || !PrepareDialogs()) {
        return FALSE;
    }
    const auto* wanted = static_cast<const DEVMODEW*>(GlobalLock(request->hDevMode));
    // The fields marked in the caller's record say which of its values count. Without a record,
    // none do.
    PrintDialog dialog(printer, PrintSettings(*printer, wanted, wanted ? wanted->dmFields : 0), true);
    if (DialogRun(dialog, request->hwndOwner).Run() != QDialog::Accepted) {
        return FALSE;
    }
    const PrintSettings settings = dialog.Settings();
    // The copy is made before the old block is freed, and the request then holds the new handle.
    // The caller must not go on using one it saved earlier.
    GlobalFree(
        std::exchange(request->hDevMode, GlobalCopyOf(settings.Bytes().data(), settings.Bytes().size())));
    // The printer is asked of the dialog, as the user may have chosen another than the one it
    // opened with.
    GlobalFree(std::exchange(request->hDevNames, MakeDevNames(dialog.Printer().name.c_str())));
    // Succeeds only if both blocks could be made.
    return request->hDevMode && request->hDevNames;
}
