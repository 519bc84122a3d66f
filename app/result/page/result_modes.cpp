// Straightening and brightness. Each has a panel; while that is open, the page shows a preview and nothing
// else can be done.
#include "app/result/page/result_page.h"

#include "app/shell/base/strings.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/fitting.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/pictures/straightening.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "imaging/layers.h"
#include "ops/adjust/adjust.h"
#include "ops/filters/filters.h"
#include "platform/rects.h"
#include "skin/controls/controls.h"
#include "tools/tools.h"

namespace {

constexpr ControlName kApplyButton = "butn_text"; // of both panels
constexpr ControlNameOf<kClassScrollBar> kAngleSlider = "Srcl_straight";
constexpr ControlNameOf<kClassScrollBar> kBrightnessSlider = "Srcl_Thumb1", kContrastSlider = "Srcl_Thumb11";

constexpr int32_t kPreviewSide = 1024;
// In tenths of a degree, so a held button or a page step turns by 2 degrees.
constexpr int kHeldAngleStep = 20;
constexpr int kLeastTone = -64, kMostTone = 63;

// The sign is written apart from the number: -25 gives a minus and then 2.5, and 0 gets no sign.
std::u16string DegreesText(int tenths) {
    return (tenths < 0 ? u"-" : u"") + DecimalText(std::abs(tenths) / 10.0, 1);
}

// Smooth, or a horizon would have steps. The copies that the picture is shown from have most of the work
// done.
ObjectRef ReducedCopyOf(ZelObject picture) {
    const SIZE size = PictureSize(picture);
    // A small picture comes back as itself, not as a copy, so the result must not be drawn into.
    if (std::max(size.cx, size.cy) <= kPreviewSide)
        return ObjectRef::Keep(picture);
    const SIZE reduced = FitSizeWithin({kPreviewSide, kPreviewSide}, size);
    const ZelObject layer = Send(picture, kPictureGetLayer, 1);
    // Null when there is no such copy; the layer itself is then resized to the same size.
    const ObjectRef shown = ObjectRef::Take(Send(layer, kLayerGetReduced, reduced.cx));
    return WrapImageInPicture(ResizeImage(shown ? shown.Get() : layer, reduced.cx, reduced.cy, true));
}

// The handler is bound last, so that setting the range and the first position does not reach
// `moved`.
void BindSlider(CPagePopup& popup, ControlNameOf<kClassScrollBar> name, int least, int most,
                std::function<void(int)> moved) {
    SetSliderRange(popup.FindControl(name), least, most);
    Send(popup.FindControl(name), kScrollSetPosition, 0);
    popup.BindControlHandler(name, [moved = std::move(moved)](ZelObject, uint32_t code, Word param) {
        // Only for a move is `param` read as ScrollMoved.
        if (IsSliderMove(code))
            moved(static_cast<const ScrollMoved*>(param)->position);
        return 0;
    });
}

} // namespace

// While a mode is open, a click closes it without applying; FollowPanorama leaves just the box of
// that mode enabled. Otherwise mode_ is set before FollowPanorama, which reads it to take away the
// crop frame and to disable the waiting controls.
void CResultPage::OnModeBox(Mode mode, ZelObject box) {
    if (mode_ != Mode::kNone)
        return LeaveMode(false);
    view_.SetZoomPosition(kZoomFit);
    panorama_.BeginTrial();
    mode_ = mode;
    FollowPanorama();
    popup_.Open(mode == Mode::kStraighten ? u"straighten.vui" : u"brightness.vui", box);
    // The buttons belong to the layout that Open has just loaded, so they can be bound only after
    // it.
    popup_.BindClick(kApplyButton, [this] { LeaveMode(true); });
    popup_.BindClick(kCancelButton, [this] { LeaveMode(false); });
    if (mode == Mode::kStraighten)
        EnterStraightenMode();
    else
        EnterBrightnessMode();
}

// May be called with no mode open, as ExportResult does. mode_ is cleared before anything else, so
// that a nested call returns at once and FollowPanorama finds the page free again. The popup
// closes before the picture is worked on, so its sliders cannot start another preview meanwhile.
void CResultPage::LeaveMode(bool apply) {
    const Mode mode = std::exchange(mode_, Mode::kNone);
    if (mode == Mode::kNone)
        return;
    popup_.Close();
    panorama_.NoteTrial(false);
    if (mode == Mode::kStraighten)
        LeaveStraightenMode(apply);
    else
        LeaveBrightnessMode(apply);
    // After the mode's own leaving, so that the page follows the panorama as it is with the
    // changes applied or dropped.
    FollowPanorama();
    MainView().SetStatusText(GetSkinString(kStringReady));
    view_.FocusPage();
}

// ---- Straightening

void CResultPage::EnterStraightenMode() {
    referenceLines_ = LoadPictureFromPath(App().UiFolder() + u"RefLine.vle");
    // Each angle is previewed from this copy and not from the last preview, so turning back and
    // forth does not add up losses.
    reducedPicture_ = ReducedCopyOf(panorama_.Picture());
    // SetStraightenAngle moves this slider too. Should the slider report that, the angle already
    // equals straightenAngle_ and the circle ends here.
    BindSlider(popup_, kAngleSlider, -kLargestStraightenAngle, kLargestStraightenAngle, [this](int angle) {
        if (angle != straightenAngle_)
            SetStraightenAngle(angle);
    });
    Send(popup_.FindControl(kAngleSlider), kScrollSetLineStep, 1);
    Send(popup_.FindControl(kAngleSlider), kScrollSetPageStep, kHeldAngleStep);
    for (const auto& [name, sign] :
         {std::pair{ControlName("butn_left"), -1}, {ControlName("butn_right"), 1}}) {
        // Held down, the left button goes from 15 to -5; a single step goes from 15 to 14. The
        // limits are kept by SetStraightenAngle.
        popup_.BindControlHandler(name, [this, direction = sign](ZelObject button, uint32_t code, Word) {
            if (const ButtonStep step = RepeatStepOf(button, code); step != ButtonStep::kNone)
                SetStraightenAngle(straightenAngle_ +
                                   direction * (step == ButtonStep::kHeld ? kHeldAngleStep : 1));
            return 0;
        });
    }
    // straightenAngle_ still has the angle of the last visit; this levels it, sets the controls
    // and builds the first preview.
    SetStraightenAngle(0);
}

// Slider and buttons both end here, so slider, text, buttons and preview stay in step. The angle
// is clamped, so a held step that would pass the limit stops on it, and the button for that
// direction is then disabled. An angle of 0 does not count as a trial.
void CResultPage::SetStraightenAngle(int angle) {
    straightenAngle_ = std::clamp(angle, -kLargestStraightenAngle, kLargestStraightenAngle);
    Send(popup_.FindControl(kAngleSlider), kScrollSetPosition, straightenAngle_);
    SetElementText(popup_.FindControl("view_angle"), DegreesText(straightenAngle_));
    SetElementEnabled(popup_.FindControl("butn_left"), straightenAngle_ > -kLargestStraightenAngle);
    SetElementEnabled(popup_.FindControl("butn_right"), straightenAngle_ < kLargestStraightenAngle);
    panorama_.NoteTrial(straightenAngle_ != 0);
    BuildStraightenPreview();
}

// It is made as large as it shows, so that the lines stay sharp.
void CResultPage::BuildStraightenPreview() {
    SIZE size = PictureSize(reducedPicture_);
    // Measured on the reduced copy, as that is the picture turned and scaled below.
    const double scale = FitSizeInto(size, UsableAreaOf(view_.Control()));
    // When no preview can be made, the last one stays.
    if (ObjectRef preview = StraightenPicture(reducedPicture_, scale, straightenAngle_)) {
        AddReferenceLines(preview, referenceLines_);
        view_.ShowPreview(std::move(preview));
    }
}

void CResultPage::LeaveStraightenMode(bool apply) {
    // Lines and copy are given up before the full picture is turned, so that they do not take up
    // memory during that work.
    referenceLines_.Reset();
    reducedPicture_.Reset();
    view_.KeepOnlyPreview();
    // An angle of 0 leaves the panorama untouched, even with the apply button.
    if (apply && straightenAngle_ != 0) {
        MainView().SetStatusText(GetSkinString(kStringStraightening), true);
        panorama_.Straighten(straightenAngle_);
    }
}

// ---- Brightness and sharpness

void CResultPage::EnterBrightnessMode() {
    SetPropertyOf(Send(panorama_.Picture(), kPictureGetHandle), kPictureSmoothEffects, 1);
    // `field` points at the member itself, so each handler stores its own value but sends both.
    // Moving the contrast thus keeps the brightness that was set before.
    for (const auto& [name, field] :
         {std::pair{kBrightnessSlider, &brightness_}, {kContrastSlider, &contrast_}}) {
        *field = 0;
        BindSlider(popup_, name, kLeastTone, kMostTone, [this, value = field](int position) {
            // Stores the new position and compares the old one; a repeated position starts no new
            // preview.
            if (std::exchange(*value, position) == position)
                return;
            panorama_.NoteTrial(brightness_ != 0 || contrast_ != 0);
            const BriAndContParams values = {static_cast<int16_t>(brightness_),
                                             static_cast<int16_t>(contrast_), 0};
            Send(view_.Control(), kImageControlStartPreview, kClassBriAndContOper, &values);
            view_.Redraw();
        });
    }
}

void CResultPage::LeaveBrightnessMode(bool apply) {
    // The preview ends on both ways, and before the operation is applied for good.
    Send(view_.Control(), kImageControlEndPreview);
    const BriAndContParams values = {static_cast<int16_t>(brightness_), static_cast<int16_t>(contrast_), 0};
    // With both values at 0 nothing is applied, so no edit is noted.
    if (apply && (brightness_ != 0 || contrast_ != 0))
        ApplyOperation(kClassBriAndContOper, &values);
    else
        view_.Redraw();
}

void CResultPage::ApplyQuickSharpen() {
    constexpr SharpenParams kGentle = {30, 3, 0};
    ApplyOperation(kClassSharpenOper, &kGentle);
}

// The control does the work inside Send and reports its progress through view_.onNotify, which
// passes it on to operationWork_. That pointer is set just for the length of the Send, because
// `work` is a local and must not be reached afterwards. An edit is noted only when the control
// reports success.
void CResultPage::ApplyOperation(uint32_t operation, const void* parameters) {
    LongWork work(kStringUpdating);
    bool isApplied = false;
    view_.RestDuring([&] {
        operationWork_ = &work;
        isApplied = Send(view_.Control(), kImageControlApply, operation, parameters);
        operationWork_ = nullptr;
        work.PrepareToShow(panorama_.Picture());
    });
    if (isApplied)
        panorama_.NoteEdit();
}
