// The tool that places a text as a layer of its own and sets such a layer anew.
#include "tools/base/tool_class.h"
#include "tools/text/text_renderer.h"

namespace tools {
namespace {

// Where the text itself starts in the picture.
POINT OriginOfText(ZelLayer* layer) {
    const auto record = PropertyOf(layer, kLayerTextRecord);
    zelHeapFree(nullptr, record.text);
    const RECT rect = RectOf(layer);
    const POINT reach = ReachBeforeText(record);
    return {rect.left - reach.x, rect.top - reach.y};
}

// The rect that RenderTextLayer gives counts from the start of the text, so it is moved by that
// start in the picture: a left edge of -3 with an origin of 100 lands at 97.
LooseLayer RenderAt(const Site& site, const TextToolParams& params, POINT origin) {
    LooseLayer layer = RenderTextLayer(params.fonts, params.record, site.Depth());
    SetPropertyOf(layer, kLayerRect, Moved(RectOf(layer), origin.x, origin.y));
    return layer;
}

// Called once the layers of the edit have been changed; a caller that fails returns before it, so
// that neither Record nor Leave runs.
void Finish(PictureEdit& edit, bool isRecorded) {
    if (isRecorded)
        edit.Record(kClassTextTool);
    else
        edit.Leave();
}

// The text stays where the old layer has it, so the tool's own origin plays no part here, and the
// wrap width is the one the caller put into the record.
bool RestyleTextLayer(const Site& site, const TextToolParams& params) {
    ZelLayer* old = site.CurrentLayer();
    LooseLayer layer = RenderAt(site, params, OriginOfText(old));
    std::array<char16_t, MAX_PATH> name = {};
    const int32_t nameSize = zelGetLayerProperty(old, kLayerName, name.data(), sizeof name, nullptr);
    // Sizes are in bytes, not characters. The reported size is cut to that of the buffer, so that
    // no more is read than the array holds.
    zelSetLayerProperty(layer, kLayerName, name.data(), std::min<int32_t>(nameSize, sizeof name), 0);
    for (const auto id : {kLayerCoverageLock, kLayerOpacity, kLayerVisible, kLayerMergeMark})
        SetPropertyOf(layer, id, PropertyOf(old, id));

    PictureEdit edit(site);
    // What the new layer takes over from the old one has to be copied before this call puts it in
    // the old one's place.
    if (!edit.ReplaceLayer(site.CurrentIndex(), std::move(layer)))
        return false;
    Finish(edit, params.undoMode == TextUndoMode::kAlways);
    return true;
}

bool PlaceTextLayer(const Site& site, TextToolParams& params, POINT& origin) {
    const SIZE size = site.PictureSize();
    // A start outside the picture falls back to 0 on that axis alone: in a picture 800 wide, 801
    // or -5 becomes 0, and 790 stays and leaves a wrap width of 10.
    const auto within = [](int32_t at, int32_t length) { return at < 0 || at > length ? 0 : at; };
    // The reference leads to the tool's own origin, so the corrected point also serves the next
    // text if no press comes in between.
    origin = {within(origin.x, size.cx), within(origin.y, size.cy)};
    params.record.wrapWidth = size.cx - origin.x;
    LooseLayer layer = RenderAt(site, params, origin);
    SetPropertyOf(layer, kLayerCoverageLock, 1);

    PictureEdit edit(site);
    // The layer is tested first, so a text that could not be rendered does not get the float
    // merged.
    if (!layer || !edit.MergeFloat())
        return false;
    edit.SetSelection(nullptr);
    // The new layer goes one above the current one. The clamp turns an index below 0 into 0, so
    // the layer then goes in at 1.
    if (!edit.InsertLayer(std::clamp(site.CurrentIndex(), 0, site.LayerCount()) + 1, std::move(layer)))
        return false;
    Finish(edit, params.undoMode == TextUndoMode::kAlways || params.undoMode == TextUndoMode::kNewTextOnly);
    return true;
}

class TextTool : public ToolClass<TextTool, kClassTextTool> {
public:
    Word Answer(const Call& call) {
        if (call.message == kToolPointerDown) {
            origin_ = Site::OfTool(call.self).ToPicture(PointerOf(call));
            return 1;
        }
        if (call.message != kToolApply && call.message != kOperApply)
            return call.Base();
        const Site site = Site::OfControl(call.A(kToolApply));
        auto* params = call.b.As<TextToolParams*>(); // it gets its wrap width
        if (!site || !params)
            return call.Base();
        if (call.message == kOperApply) {
            origin_ = params->origin;
            return Apply(site, *params, true);
        }
        // The result is dropped: as a tool, the class gives its parent's answer whether a text was
        // placed or not. As an operation it answers with the result itself.
        Apply(site, *params, false);
        return call.Base();
    }

private:
    bool Apply(const Site& site, TextToolParams& params, bool alwaysPlaces) {
        const int32_t depth = site.Depth();
        if (depth == kPixel16 || depth == kPixel48 || site.HasPalette())
            return false;
        // As an operation, a text layer that is current is left alone and a new one is made.
        if (!alwaysPlaces && IsTextLayer(site.CurrentLayer()))
            return RestyleTextLayer(site, params);
        // An empty text makes no new layer for the tool, but it passes for the operation, and also
        // when a text layer is set anew above.
        return (alwaysPlaces || params.record.textLength > 0) && PlaceTextLayer(site, params, origin_);
    }

    POINT origin_ = {}; // in the picture
};

const ModuleClasses<TextTool> classes;

} // namespace
} // namespace tools
