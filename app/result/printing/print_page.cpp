/*
 * Runs the print page, from the choice of printer and paper to the preview and the print itself. A
 * change passes down one chain: FollowPrinter reads the sheet, BuildLayoutList lists the layouts
 * for it, SelectLayout finds the range of resolutions, and SetResolution settles the size and
 * updates the preview. The result is kept in poster_, which both the preview and PrintPoster read,
 * so the two agree. Prepare has to succeed before BeginVisit, because the printer choice has no
 * desk until then.
 */
#include "app/result/printing/print_page.h"

#include "app/result/export/export_result.h"
#include "app/result/printing/poster_printing.h"
#include "app/shell/base/cursors.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/shell/windows/skin_window.h"
#include "app/view/image_controls.h"
#include "app/view/page_focus.h"
#include "app/view/zoom_bar.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "platform/system/language.h"
#include "platform/windows/input.h"
#include "skin/controls/plus/fields.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

namespace {

constexpr ControlNameOf<kClassComboBox> kPrinterList = "comb_printer", kPaperList = "comb_papersize",
                                        kMediaList = "comb_mediatype", kLayoutList = "comb_zoom";
constexpr ControlNameOf<kClassScrollBar> kSizeSlider = "Srcl_Thumb";
constexpr ControlName kSizeLabel = "view123111";
constexpr ControlName kMediaRow = "hcata33";
constexpr ControlName kLeaveButton = "butn_cancel";

// The keys and the menu go through a layout's sizes in so many steps.
constexpr int32_t kSizeSteps = 16;

// The line that shows may be cut short.
void ShowLineAsTip(ZelObject combo) {
    SetElementTooltip(FindIn(combo, "cedt"), GetElementText(combo));
}

} // namespace

// The overlays are built from control_, so control_ has to be declared before them.
CPrintPage::CPrintPage(Panorama& panorama, ZelObject parent)
    : CSubLayout(panorama, parent, kPageLayouts[kPagePrint]),
      control_(FindIn<kClassImageControl>(Child(), "imgc_imagcontrol")),
      overlays_(control_, FindIn<kClassImageControl>(Child(), "imgc_border"),
                FindIn<kClassImageControl>(Child(), "imgc_text")) {
    AttachRoot(Child());
    cancelText_ = GetElementText(FindControl(kLeaveButton));
    // The base version just hides the page; the page's own Hide would also clear a grid and a
    // picture that are not there yet.
    CSubLayout::Hide();
    SetUpImageControl(control_);
    Send(control_, kImageControlSelectTool); // the picture stays in the middle of the sheets
    Send(FindControl(kSizeSlider), kScrollSetPageClickSteps, 0);
}

CPrintPage::~CPrintPage() {
    // The control lets go of the picture before picture_ is destroyed with the other members.
    Send(control_, kImageControlSetPicture);
}

void CPrintPage::BindDefaults() {
    using Select = bool (CPrinterChoice::*)(int32_t);
    // Three lists differ just in the method they call, so a table of member pointers binds them in
    // one loop.
    for (const auto& [name, select] :
         {std::pair<ControlNameOf<kClassComboBox>, Select>{kPrinterList, &CPrinterChoice::SelectPrinter},
          {kPaperList, &CPrinterChoice::SelectPaper},
          {kMediaList, &CPrinterChoice::SelectMediaType}}) {
        BindList(name, [this, select = select](int32_t index) {
            const WaitCursor cursor;
            (printer_.*select)(index);
            // Runs even when the choice was refused, so that the lists go back to what the printer
            // really has.
            FollowPrinter();
        });
    }
    BindList(kLayoutList, [this](int32_t index) { SelectLayout(index); });
    BindControlHandler(kSizeSlider, [this](ZelObject, uint32_t code, Word param) {
        // The position is negated back into a resolution: -750 on the slider means 750 pixels to
        // the inch.
        if (IsSliderMove(code))
            SetResolution(-static_cast<const ScrollMoved*>(param)->position);
        return 0;
    });
    BindClick("butn_printsetup", [this] { OnSetup(); });
    BindClick("butn_print", [this] { OnPrint(); });
    BindClick(kLeaveButton, [this] { OnCancel(); });
}

// The handler keeps its own copy of `chosen`, since it is called long after this method has
// returned.
void CPrintPage::BindList(ControlNameOf<kClassComboBox> name, std::function<void(int32_t)> chosen) {
    BindControlHandler(name, [this, name, chosen](ZelObject list, uint32_t code, Word param) {
        KeepGroupValueHandler(list, code, param);
        if (code == kNotifyComboChanged)
            chosen(static_cast<int32_t>(Send(FindControl(name), kComboGetSelected)));
        return 0;
    });
}

void CPrintPage::Show() {
    CSubLayout::Show();
    // A print in an earlier visit may have changed this button's text.
    SetElementText(FindControl(kLeaveButton), cancelText_);
    Send(parent_, kElementRedraw);
    FocusPageOf(Child());
}

void CPrintPage::Hide() {
    CSubLayout::Hide();
    grid_.Clear();
    overlays_.Detach();
    // Without a picture, OnMessage returns at once, so a hidden page does not react to keys or a
    // new window size.
    ShowPicture(nullptr);
}

void CPrintPage::BeginVisit(ZelObject picture, PageSlot from) {
    returnPage_ = from;
    ShowPicture(picture);
    overlays_.Attach(&panorama_.ResultDoc(), false);
    // This sets the resolution to 0, which makes FollowPrinter build the layouts anew even if the
    // sheet is the same as on the last visit. The picture's size has to be in place before that
    // call.
    poster_ = {};
    poster_.picture = PictureSize(picture);
    FollowPrinter();
}

// The control and the overlays get the new picture first; the old one is released afterwards, when
// picture_ is replaced. A null picture empties all three.
void CPrintPage::ShowPicture(ZelObject picture) {
    Send(control_, kImageControlSetPicture, picture);
    overlays_.SetPicture(picture);
    picture_ = ObjectRef::Keep(picture);
}

// ---- The choices

// Layout and size stay for as long as the sheet does.
void CPrintPage::FollowPrinter() {
    // Comes before the early return, because names and selections can change while the sheet's
    // measures don't.
    ShowChoices();
    const SheetMetrics sheet = printer_.Sheet();
    const SheetMetrics before = std::exchange(poster_.sheet, sheet);
    if (poster_.resolution != 0 && AreEqual(sheet.printArea, before.printArea) &&
        sheet.dotsPerInch.cx == before.dotsPerInch.cx && sheet.dotsPerInch.cy == before.dotsPerInch.cy)
        return;
    BuildLayoutList();
    // There is a first layout for any picture: one sheet is always listed.
    SelectLayout(0);
}

void CPrintPage::ShowChoices() {
    const NamedChoices mediaTypes = printer_.MediaTypes();
    // A printer without media types gives an empty list, and its whole row disappears.
    SetElementVisible(FindControl(kMediaRow), !mediaTypes.names.empty());
    for (const auto& [name, choices] : {std::pair{kPrinterList, printer_.Printers()},
                                        {kPaperList, printer_.Papers()},
                                        {kMediaList, mediaTypes}}) {
        FillCombo(FindControl(name), choices.names, choices.current);
        ShowLineAsTip(FindControl(name));
    }
}

// The lines stand in the order of layouts_, so the index of a chosen line is also the index of its
// layout.
void CPrintPage::BuildLayoutList() {
    layouts_ = ListPosterLayouts(poster_.picture, poster_.sheet);
    std::vector<std::u16string> lines;
    for (const PosterLayout& layout : layouts_)
        lines.push_back(WFormat(u"%d x %d ", {layout.columns, layout.rows}));
    FillCombo(FindControl(kLayoutList), lines, 0);
}

// It begins with its largest print.
void CPrintPage::SelectLayout(size_t index) {
    // A negative index from a list with nothing selected becomes a huge size_t here and is turned
    // away too.
    if (index >= layouts_.size())
        return;
    poster_.layout = layouts_[index];
    range_ = ResolutionsOf(poster_.layout, poster_.picture, poster_.sheet);
    const auto slider = FindControl(kSizeSlider);
    // Both ends are negated and swapped, so the finest and smallest print lies at the left end. A
    // range of 750 to 1500 becomes -1500 to -750, with line steps of 750 / 16 = 46.
    SetSliderRange(slider, -range_.most, -range_.least);
    Send(slider, kScrollSetLineStep, std::max((range_.most - range_.least) / kSizeSteps, 1));
    // Has to come before SetResolution, which works out the zoom from the width this gives to the
    // poster's element.
    FitPaperFrame();
    SetResolution(range_.least);
    // Lines lie between sheets, so four columns and two rows take one horizontal line and three
    // vertical ones, and a single sheet takes none.
    grid_.Create(control_, poster_.layout.rows - 1, poster_.layout.columns - 1);
    ShowLineAsTip(FindControl(kLayoutList));
}

// The slider, keys, menu and a new layout all set the size through here, which keeps the label,
// the preview and the menu in step. The clamp needs a range whose least is not above its most, as
// ResolutionsOf gives.
void CPrintPage::SetResolution(int32_t resolution) {
    poster_.resolution = std::clamp(resolution, range_.least, range_.most);
    Send(FindControl(kSizeSlider), kScrollSetPosition, -poster_.resolution);
    ShowPrintSize();
    ApplyPreviewZoom();
    MainView().UpdateMenu();
}

// 1 makes the print larger. What would be left of the way is not less than a step.
void CPrintPage::StepSize(int direction) {
    const int32_t length = range_.most - range_.least;
    const int32_t end = direction > 0 ? range_.least : range_.most;
    // In a range of 750 to 1500 a step is 46, and anything less than 93 from the end goes all the
    // way. From 850 a larger print gives 804, and the next step jumps to 750 instead of stopping
    // at 758.
    const bool isNearEnd = std::abs(end - poster_.resolution) < 2 * length / kSizeSteps;
    SetResolution(isNearEnd ? end : poster_.resolution - direction * std::max(length / kSizeSteps, 1));
}

// ---- The preview

// The poster, and around it the edges of the paper that the printer doesn't reach.
void CPrintPage::FitPaperFrame() {
    const SIZE room = SizeOf(FindControl("hcata_WorkSpace"));
    // The names bind to the fields of SheetMetrics by position, so they have to follow its order.
    const auto& [dotsPerInch, printArea, paper] = poster_.sheet;
    const SIZE poster = poster_.Size();
    const SIZE whole = {poster.cx + paper.cx - WidthOf(printArea),
                        poster.cy + paper.cy - HeightOf(printArea)};
    // Dots need not be square.
    const double pixelsPerInch =
        std::min(1.0 * room.cx * dotsPerInch.cx / whole.cx, 1.0 * room.cy * dotsPerInch.cy / whole.cy);
    for (const auto& [name, dots] : {std::pair{ControlName("whole_sheets"), whole},
                                     {ControlName("edge_above"), SIZE{0, printArea.top}},
                                     {ControlName("edge_left"), SIZE{printArea.left, 0}},
                                     {ControlName("hcata_paperSize"), poster}}) {
        const SIZE size = {ToInt(dots.cx * pixelsPerInch / dotsPerInch.cx),
                           ToInt(dots.cy * pixelsPerInch / dotsPerInch.cy)};
        Send(FindControl(name), kElementSetSpec, 0, &size);
    }
    Send(parent_, kElementRedraw);
}

void CPrintPage::ApplyPreviewZoom() {
    constexpr int32_t kDenominator = 10000;
    // Dots per picture pixel, times screen pixels per dot. At 600 dots per inch, a resolution of
    // 750 and a poster of 9600 dots shown 640 pixels wide, this is 0.8 / 15, sent as 533 out of
    // 10000.
    const double zoom = 1.0 * poster_.sheet.dotsPerInch.cx / poster_.resolution *
                        SpecOf(FindControl("hcata_paperSize")).cx / poster_.Size().cx;
    // At least 1, so that a tiny room does not bring the zoom down to zero.
    ZoomImageControl(control_, std::max(ToInt(zoom * kDenominator), 1), kDenominator);
    RedrawImageControl(control_);
    overlays_.Refresh();
}

void CPrintPage::ShowPrintSize() {
    constexpr double kCentimetersPerInch = 2.54;
    const bool isInches = MeasuresInInches();
    // 6000 pixels at a resolution of 750 are 8 inches, or 20.32 centimetres.
    const double unitsPerPixel = (isInches ? 1 : kCentimetersPerInch) / poster_.resolution;
    SetElementText(FindControl(kSizeLabel),
                   WFormat(u"%s x %s %s", {DecimalText(poster_.picture.cx * unitsPerPixel, 2),
                                           DecimalText(poster_.picture.cy * unitsPerPixel, 2),
                                           GetSkinString(isInches ? kStringInches : kStringCentimeters)}));
}

// ---- Keys and menu

LRESULT CPrintPage::OnMessage(UINT message, WPARAM wParam, LPARAM, bool* handled) {
    // Before the first visit the sheet and the resolution are still zero, and the preview would
    // divide by them.
    if (!picture_)
        return 0;
    KeepKeyboardOnPage(Child(), message);
    if (message == WM_SIZE && wParam != SIZE_MINIMIZED) {
        // The frame comes first, since the zoom is taken from its new width. The print's own size
        // stays as it is.
        FitPaperFrame();
        ApplyPreviewZoom();
    }
    const bool isListOpen =
        std::ranges::any_of(std::array{kPrinterList, kPaperList, kMediaList, kLayoutList},
                            [&](auto name) { return Send(FindControl(name), kComboIsOpen) != 0; });
    // An open list needs the arrow and Return keys for itself, and during a drag with the mouse
    // the size should not change from elsewhere.
    if (!IsKeyDown(message) || Zel0GetGValue(kSlotCapture) || isListOpen)
        return 0;
    const int direction = ZoomDirectionOf(message, wParam);
    *handled = direction != 0 || wParam == VK_RETURN;
    // Return leaves the page if the leave button has the focus, and prints from anywhere else on
    // it.
    if (direction != 0)
        StepSize(direction);
    else if (wParam == VK_RETURN)
        Zel0GetGValue(kSlotFocus) == FindControl(kLeaveButton) ? OnCancel() : OnPrint();
    return 0;
}

void CPrintPage::OnCommand(Command command) {
    if (Zel0GetGValue(kSlotCapture))
        return;
    if (command == kCommandPrintSetup)
        OnSetup();
    else if (command == kCommandPrint)
        OnPrint();
    else if (command == kCommandZoomIn || command == kCommandZoomOut)
        StepSize(command == kCommandZoomIn ? 1 : -1);
}

// Zooming in makes the print larger and so lowers the resolution, which is why it ends at the
// least value. SetResolution asks for a menu update after each change.
void CPrintPage::LimitMenu(MenuState& menu) const {
    menu.Hide({kCommandExportImages, kCommandOpenVideo, kCommandNew, kCommandOpen, kCommandSave,
               kCommandExport, kCommandFullScreen, kCommandFileProperties});
    if (poster_.resolution <= range_.least)
        menu.Disable({kCommandZoomIn});
    if (poster_.resolution >= range_.most)
        menu.Disable({kCommandZoomOut});
}

std::optional<bool> CPrintPage::SaveResult() {
    return ExportResult(panorama_, picture_);
}

// ---- Ways on and back

void CPrintPage::OnSetup() {
    // When the setup returns false, the lists, layout and size stay untouched.
    if (printer_.RunSetup(MainFrameWindow()))
        FollowPrinter();
}

void CPrintPage::OnPrint() {
    // The check has already told the user what is wrong, so there is no message here.
    if (!printer_.IsReadyToPrint())
        return;
    CMainView& main = MainView();
    main.SetStatusText(GetSkinString(kStringPrinting), true);
    ProgressShow(GetSkinString(kStringPrinting), MainFrameWindow(), true);
    const PrintOutcome outcome =
        PrintPoster(printer_.Desk(), poster_, picture_, panorama_.ResultDoc(),
                    [](int percent) { return ProgressSetPercent(nullptr, percent); });
    // The progress window goes before a message about a failure can appear.
    ProgressClose();
    main.SetStatusText(GetSkinString(outcome == PrintOutcome::kPrinted ? kStringPrintSent : kStringReady));
    if (outcome == PrintOutcome::kPrinted) {
        printer_.NotePaper();
        SetElementText(FindControl(kLeaveButton), GetSkinString(kStringBack)); // nothing is left to cancel
    }
    // A cancelled print gets no message, just the ready text in the status line.
    if (outcome == PrintOutcome::kFailed)
        ShowMessageById(kStringPrintFailed, kIconError);
}

void CPrintPage::OnCancel() {
    MainView().ShowPage(returnPage_);
}
