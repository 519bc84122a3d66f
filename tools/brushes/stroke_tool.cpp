/*
 * Turns pointer and pen messages into a stroke on a brush. A press asks the tool for a brush,
 * moves add points, and the release or an ending cancel finishes it; input_ remembers which device
 * began, so the other cannot interfere. Calls into the brush can lead back here through the host,
 * and so state is settled or a reference held before them.
 */
#include "tools/brushes/stroke_tool.h"

namespace tools::brushes {
namespace {

constexpr double kPressureUnit = 0.001;

// Only pen messages carry a pressure, in thousandths: 500 gives 0.5. The pointer gives 0.
Dab DabOf(const Call& call, const Site& site) {
    const intptr_t thousandths = call.message == kToolStrokeInput ? call.A(kToolStrokeInput) : 0;
    return {site.ToPicture(PointerOf(call)), static_cast<float>(thousandths * kPressureUnit)};
}

} // namespace

Word StrokeGesture::Answer(const Call& call, const Manners& manners, const PressFunction& press) {
    switch (call.message) {
    case kToolPointerDown:
        return Begin(call, Input::kPointer, manners, press);
    case kToolPointerMove:
        return Move(call, Input::kPointer);
    case kToolPointerUp:
        return End(call, Input::kPointer) ? manners.answerToUp : 0;
    case kToolStrokeInput:
        if (!manners.takesPen)
            break;
        // No pressure means that the pen was lifted. The first message with pressure begins a
        // stroke, and later ones continue it.
        if (call.A(kToolStrokeInput) == 0)
            return End(call, Input::kPen);
        return IsByPen() ? Move(call, Input::kPen) : Begin(call, Input::kPen, manners, press);
    case kToolRefresh:
        // The local reference keeps the brush alive if the host ends the gesture during the flush.
        if (const auto brush = brush_; brush && ControlOf(call.self))
            brush->Flush();
        return 1;
    case kToolCancel:
        Cancel(call, manners.cancel);
        break;
    }
    return call.Base();
}

bool StrokeGesture::Begin(const Call& call, Input input, const Manners& manners, const PressFunction& press) {
    const Site site = Site::OfTool(call.self);
    if (input_ != Input::kNone || !call.b || !site || !site.CurrentLayer())
        return false;
    // Set before the press is tried, so that after a refusal input_ still blocks a new press until
    // the matching release. Moves meanwhile find no brush and answer 0.
    const Dab point = DabOf(call, site);
    if (manners.refusalLastsUntilUp)
        input_ = input;
    const auto brush = brush_ = press(site, point);
    if (!brush)
        return false;
    input_ = input;
    TakeCapture(site.control);
    brush->BeginStroke(point);
    return true;
}

bool StrokeGesture::Move(const Call& call, Input input) {
    if (input_ != input || !brush_ || !call.b)
        return false;
    const Site site = Site::OfTool(call.self);
    if (!site)
        return false;
    if (input == Input::kPointer)
        TakeCapture(site.control);
    brush_->AddPoint(DabOf(call, site));
    return true;
}

// The stroke ends at the last move.
bool StrokeGesture::End(const Call& call, Input input) {
    if (input_ != input)
        return false;
    // Both members are cleared before EndStroke runs, so a message that arrives during it finds no
    // stroke to continue or end twice.
    input_ = Input::kNone;
    const ZelObject control = ControlOf(call.self);
    GiveCaptureBack(control);
    if (const auto brush = std::exchange(brush_, nullptr))
        brush->EndStroke();
    return control != nullptr;
}

void StrokeGesture::Cancel(const Call& call, Manners::Cancel how) {
    if (!brush_ || how == Manners::kIsIgnored)
        return;
    // Without a brush, End still gives the capture back and resets the input but skips EndStroke.
    if (how == Manners::kDropsStroke)
        brush_ = nullptr;
    End(call, input_);
}

bool HasColorLayer(const Site& site) {
    const int32_t depth = DepthOf(site.CurrentLayer());
    if (depth != kPixel24)
        NotifyHost(site.control, kNotifyPictureChanged, depth);
    return depth == kPixel24;
}

} // namespace tools::brushes
