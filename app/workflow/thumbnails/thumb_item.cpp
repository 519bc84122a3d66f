/*
 * Shows one picture of an album in a cell that comes and goes. The item itself keeps picture,
 * state, size and marks, so SetElement can put them onto whatever cell it is given. The text of
 * the label is not kept: it has to be set again for a new cell, after the label side. SetFit only
 * stores its flag, which takes effect at the next SetCellSize.
 */
#include "app/workflow/thumbnails/thumb_item.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/pictures/fitting.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "app/workflow/thumbnails/photo_tip.h"
#include "platform/rects.h"
#include "platform/system/text.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

namespace {

constexpr int32_t kFrameWidth = 2;
constexpr int32_t kBandWidth = 24, kBandHeight = 16;

constexpr ControlNameOf<kClassCheckBox> kSelectedBox = "Picture_Selected";
constexpr ControlNameOf<kClassImageControl> kPictureControl = "Imgc_View";
// By LabelSide.
constexpr ControlName kBands[] = {"cata_Left", "cata_Right", "cata_Top", "cata_Bottom"};
constexpr ControlName kLabels[] = {"Left", "Right", "Top", "Bottom"};

SIZE BandSize(LabelSide side) {
    return side == kLabelLeft || side == kLabelRight ? SIZE{Scaled(kBandWidth), 0}
           : side == kLabelNone                      ? SIZE{}
                                                     : SIZE{0, Scaled(kBandHeight)};
}

SIZE Less(SIZE size, SIZE margin) {
    return {size.cx - margin.cx, size.cy - margin.cy};
}

} // namespace

// The frame counts on both sides, the label's band once: at a scale of 1 a label at the bottom
// gives 4 x 20.
SIZE CellMargin(LabelSide side) {
    const SIZE band = BandSize(side);
    return {band.cx + 2 * Scaled(kFrameWidth), band.cy + 2 * Scaled(kFrameWidth)};
}

void CThumbItem::SetElement(ZelObject cell) {
    if (cell == cell_)
        return;
    // The cell may have gone on to another item already.
    const ZelObject oldBox = FindIn(cell_, kSelectedBox);
    // The box's handler carries the item it belongs to. If that is another item, the cell already
    // shows that one's picture, and neither handler nor picture may be taken away.
    intptr_t owner = 0;
    if (Send(oldBox, kElementGetHandler, 0, &owner) && owner == Word(this)) {
        Send(oldBox, kElementSetHandler);
        Send(FindIn(cell_, kPictureControl), kImageControlSetPicture); // it only borrows ours
    }
    // Set before the calls below, which find the cell's parts through cell_.
    cell_ = ObjectRef::Keep(cell);
    if (!cell)
        return;
    Send(FindIn(cell, kSelectedBox), kElementSetHandler, &OnCheckBox, Word(this));
    Send(FindIn(cell, kPictureControl), kImageControlSetDrawnBySkin, 1);
    ShowPart("Picture_Warning", false);
    SetLabelSide(labelSide_);
    SetState(state_);
    ShowPicture();
}

intptr_t CThumbItem::OnCheckBox(ZelObject box, uint32_t code, intptr_t, intptr_t item) {
    if (code != kNotifyClick)
        return 0;
    auto* self = reinterpret_cast<CThumbItem*>(item);
    // SetSelected writes the result back into the box, so a click on an unreadable picture leaves
    // it unchecked.
    self->SetSelected(Send(ControlOf<kClassCheckBox>(box), kCheckBoxGet) != 0);
    if (self->onChecked_)
        self->onChecked_();
    return 0;
}

void CThumbItem::SetPicture(ZelObject picture) {
    if (picture == picture_)
        return;
    // The control only borrows its picture, so the old one is held until ShowPicture has handed
    // over the new one.
    const ObjectRef stillShown = std::exchange(picture_, ObjectRef::Keep(picture));
    if (cell_)
        ShowPicture();
}

void CThumbItem::ShowPicture() {
    const auto control = FindIn(cell_, kPictureControl);
    // The size comes first because the panel may take its shape from the new picture.
    SetCellSize(cellSize_);
    Send(control, kImageControlSetPicture, picture_);
    Send(control, kImageControlSetFitMode, FitMode::kFit);
    UpdateTooltip();
    UpdateMarks();
    Send(control, kImageControlInvalidate);
}

void CThumbItem::SetSelected(bool selected) {
    // SetState leaves this flag alone, so a selected picture that fails and later becomes readable
    // is selected again.
    selected_ = selected && state_ != kThumbError;
    UpdateMarks();
}

void CThumbItem::SetCurrent(bool current) {
    current_ = current && state_ != kThumbError;
    UpdateMarks();
}

void CThumbItem::SetState(ThumbState state) {
    state_ = state;
    if (!cell_)
        return;
    ShowPart("Thumbnail", ShowsPicture());
    ShowPart("Waiting", state == kThumbWaiting);
    ShowPart("Error", state == kThumbError);
    SetCellSize(cellSize_);
    UpdateMarks();
}

ThumbState CThumbItem::GetState() {
    // With a picture at hand the state follows from its size and the cell's, and replaces the one
    // that was set.
    if (picture_)
        state_ = GetState(Less(cellSize_, CellMargin(labelSide_)));
    return state_;
}

ThumbState CThumbItem::GetState(SIZE wanted) const {
    if (!picture_)
        return state_;
    const SIZE size = PictureSize(picture_);
    // Both sides must fall short, as a fitted picture may touch the box with one side only: for
    // 300 x 300, a picture of 300 x 200 is ready, one of 160 x 120 is reduced if the file has more
    // to give.
    return size.cx < wanted.cx && size.cy < wanted.cy && IsSmallerThanFile(size) ? kThumbReduced
                                                                                 : kThumbReady;
}

bool CThumbItem::IsSmallerThanFile(SIZE size) const {
    return !entry_ || (size.cx < entry_->info.width && size.cy < entry_->info.height);
}

void CThumbItem::SetCellSize(SIZE size) {
    cellSize_ = size;
    // The size is remembered even without a cell; SetElement applies it later through ShowPicture.
    if (!cell_ || size.cx <= 0 || size.cy <= 0)
        return;
    SIZE panel = Less(size, BandSize(labelSide_));
    // At a scale of 1, with the label at the bottom, a cell of 200 x 200 leaves 200 x 184. A
    // picture of 400 x 300 is fitted into 196 x 180 as 196 x 147, and with its frame the panel
    // becomes 200 x 151.
    if (picture_ && fit_) {
        const SIZE frame = CellMargin(kLabelNone);
        SIZE shown = PictureSize(picture_);
        FitSizeInto(shown, Less(panel, frame));
        panel = {shown.cx + frame.cx, shown.cy + frame.cy};
    }
    const ZelObject element = FindIn(cell_, "PanelThumb");
    SIZE before{};
    Send(element, kElementGetSpec, 0, &before);
    if (before.cx != panel.cx || before.cy != panel.cy)
        Send(element, kElementSetSpec, 0, &panel);
}

bool CThumbItem::HitTest(POINT point) const {
    const POINT corner = SurfacePositionOf(cell_);
    // The point counts from the cell's corner and is moved to the surface's coordinates. The panel
    // includes the frame, so a hit on the frame counts too.
    return Contains(GetElementRect(FindIn(cell_, "PanelThumb")), {corner.x + point.x, corner.y + point.y});
}

void CThumbItem::SetLabelSide(LabelSide side) {
    labelSide_ = side;
    // Relies on kBands standing in the order of LabelSide; kLabelNone matches no band and hides
    // them all.
    for (int32_t band = kLabelLeft; band < kLabelNone; ++band)
        ShowPart(kBands[band], band == side);
}

void CThumbItem::SetLabel(std::u16string_view text) {
    // kLabels has no entry for kLabelNone.
    if (labelSide_ != kLabelNone)
        SetElementText(FindIn(cell_, kLabels[labelSide_]), OnOneLine(text));
}

void CThumbItem::ShowPart(ControlName name, bool shown) const {
    SetElementVisible(FindIn(cell_, name), shown);
}

void CThumbItem::UpdateMarks() {
    // While a picture is waiting, its marks are hidden but its flags stay, so SetState can bring
    // the marks back.
    ShowPart("Selected", selected_ && ShowsPicture());
    Send(FindIn(cell_, kSelectedBox), kCheckBoxSet, selected_ && ShowsPicture());
    ShowPart("Current", current_ && ShowsPicture());
    ShowPart("Noncurrent", !current_ && ShowsPicture());
}

void CThumbItem::UpdateTooltip() {
    const std::u16string tip = entry_ ? PhotoTip(*entry_) : u"";
    for (ControlName name : {ControlName("Warning"), ControlName("Selected")})
        SetElementTooltip(FindIn(cell_, name), tip);
}
