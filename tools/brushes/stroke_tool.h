// Private: the gesture that all brush tools share. A tool is a struct with its parameters and
//
//     Pressed Press(const Site& site, Dab point);    the checks of a press, and the brush for its stroke
//
// The site is whole and has a current layer.
#pragma once

#include "tools/base/tool_class.h"
#include "tools/brushes/brush_base.h"

namespace tools::brushes {

// Where the tools differ.
struct Manners {
    enum Cancel { kIsIgnored, kEndsStroke, kDropsStroke };

    Cancel cancel = kIsIgnored;
    int32_t answerToUp = 1;
    bool takesPen = false;
    bool refusalLastsUntilUp = false; // a refused press counts as a gesture
};

// Null refuses the press.
using Pressed = std::unique_ptr<BrushBase>;

class StrokeGesture {
public:
    using PressFunction = std::function<Pressed(const Site& site, Dab point)>;

    // Input, cancel and refresh; all else goes to the parent class.
    Word Answer(const Call& call, const Manners& manners, const PressFunction& press);

    bool IsByPen() const { return input_ == Input::kPen; }

private:
    enum class Input { kNone, kPointer, kPen };

    bool Begin(const Call& call, Input input, const Manners& manners, const PressFunction& press);
    bool Move(const Call& call, Input input);
    bool End(const Call& call, Input input);
    void Cancel(const Call& call, Manners::Cancel how);

    Input input_ = Input::kNone;
    std::shared_ptr<BrushBase> brush_; // the host may end the gesture while it hears of a redraw
};

template <class Part, uint32_t id, class Params, Manners manners>
struct StrokeTool : ToolClass<Part, id> {
    Word Answer(const Call& call) {
        Part& tool = static_cast<Part&>(*this);
        if (call.message != kToolSetParams)
            return gesture.Answer(call, manners,
                                  [&](const Site& site, Dab point) { return tool.Press(site, point); });
        auto* given = call.b.As<Params*>(); // some tools write into it
        if (given)
            tool.SetParams(*given);
        return given != nullptr;
    }

    void SetParams(const Params& given) {
        params = given;
        tip = nullptr;
    }

    // With a soft tip, which is kept until the parameters change.
    BrushSetup SoftSetup(const Site& site, int32_t spacing, int32_t peak = kOpaque) {
        if (!tip)
            tip = MakeSoftTip(params.radius, peak);
        return {site, id, tip, spacing};
    }

    Params params;
    Tip tip;
    NotCopied<StrokeGesture> gesture;
};

// Whether the current layer has 24 bits. The host hears of any other depth.
bool HasColorLayer(const Site& site);

} // namespace tools::brushes
