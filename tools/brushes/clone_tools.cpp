// The clone stamp and the healing brush. Each kind has one source for the whole process, which a press with
// Shift sets.
#include "platform/windows/input.h"
#include "tools/brushes/clone_brushes.h"
#include "tools/brushes/stroke_tool.h"

namespace tools::brushes {
namespace {

struct SourcePoint {
    // Whether the press is one that sets the source.
    bool TakePress(const Site& site, POINT point) {
        // GetKeyState sets the high bit of its short while the key is down, so a value that is not
        // negative means Shift is up.
        if (GetKeyState(VK_SHIFT) >= 0)
            return false;
        *this = {ObjectRef::Keep(site.element), site.view, site.CurrentIndex(), point};
        return true;
    }

    // The host hears when there is none.
    bool IsThere(const Site& site) const {
        ZelPicture* engine = Send(picture, kPictureGetHandle);
        if (zelGetLayer(engine, layerIndex, nullptr))
            return true;
        // Silent only where a picture is still referred to but gives no handle; a source never
        // set, a forgotten one and a vanished layer are reported.
        if (engine || !picture)
            NotifyHost(site.control, kNotifySourceMissing);
        return false;
    }

    // A source at (50, 60) and a press at (150, 70) give (100, 10), the destination minus source
    // that CloneSource wants.
    POINT OffsetTo(POINT point) const { return {point.x - at.x, point.y - at.y}; }

    ObjectRef picture;
    ZelView* view = nullptr; // only to compare with: it may be gone
    int32_t layerIndex = 0;
    POINT at = {};
};

struct SharedSources {
    SourcePoint stamp;
    bool isStampJustSet = false;
    POINT alignedOffset = {};
    ObjectRef sourcePicture;

    SourcePoint healing;
};

// Not destructed with the process, when the classes of its pictures may be gone.
SharedSources& Sources() {
    static SharedSources& sources = *new SharedSources;
    return sources;
}

const struct SourcesEndWithModule : ClassFamily {
    SourcesEndWithModule() : ClassFamily([](intptr_t) { starts++; }, Stop) {}

    // Only the stop that brings the count of starts back to zero drops the sources, so one user's
    // stop leaves those of another. A stop without a start changes nothing.
    static void Stop() {
        if (starts > 0 && --starts == 0)
            Sources() = {};
    }
    static inline int starts = 0;
} sourcesEndWithModule;

struct CloneStampTool : StrokeTool<CloneStampTool, kClassCloneStampTool, CloneStampParams,
                                   Manners{.cancel = Manners::kEndsStroke}> {
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolSetSourcePicture:
            Sources().sourcePicture = ObjectRef::Take(Zel0CopyObject(call.B(kToolSetSourcePicture)));
            return 1;
        case kToolForgetSource:
            Sources().stamp.picture.Reset();
            return 1;
        }
        return StrokeTool::Answer(call);
    }

    void OnDestroy() { Sources().sourcePicture.Reset(); }

    Pressed Press(const Site& site, Dab point) {
        if (!site.IsGreyOrColor() || !FindSource(site, point.at))
            return nullptr;
        const SharedSources& shared = Sources();
        // A source picture is sampled from its layer 1, yet the offset still comes from the
        // stamp's point: with that at (50, 60), an unaligned press at (20, 20) gives (-30, -40).
        const CloneSource source = {params.usesSourcePicture ? shared.sourcePicture : shared.stamp.picture,
                                    params.usesSourcePicture ? 1 : shared.stamp.layerIndex,
                                    params.isAligned ? shared.alignedOffset : shared.stamp.OffsetTo(point.at),
                                    params.samplesMerged != 0};
        return std::make_unique<CloneBrush>(SoftSetup(site, params.spacing), source,
                                            LevelOfPercent(params.opacity), StrokeNeeds{.growsLayer = true});
    }

    // False when the press paints nothing.
    bool FindSource(const Site& site, POINT point) const {
        SharedSources& shared = Sources();
        if (params.usesSourcePicture)
            return Send(shared.sourcePicture, kPictureGetHandle);
        if (shared.stamp.TakePress(site, point)) {
            shared.isStampJustSet = true;
            return false;
        }
        // The exchange stands first so that the flag is cleared in either mode. Unaligned strokes
        // renew the offset too, so a later switch to aligned goes on from the last of them.
        if (std::exchange(shared.isStampJustSet, false) || !params.isAligned)
            shared.alignedOffset = shared.stamp.OffsetTo(point);
        return shared.stamp.IsThere(site);
    }
};

struct HealingBrushTool : StrokeTool<HealingBrushTool, kClassHealingBrushTool, HealingBrushParams,
                                     Manners{.cancel = Manners::kDropsStroke}> {
    Word Answer(const Call& call) {
        if (call.message != kToolForgetSource)
            return StrokeTool::Answer(call);
        // The source is shared by the process, so only the control whose view set it may clear it.
        if (Send(call.B(kToolForgetSource), kImageControlGetView) == Sources().healing.view)
            Sources().healing = {};
        return 1;
    }

    Pressed Press(const Site& site, Dab point) {
        SourcePoint& from = Sources().healing;
        // A grey layer cannot be healed but can be a source, so its press is tested before
        // HasColorLayer turns the layer away; on a colour layer the second TakePress below does
        // it.
        const bool isSource = DepthOf(site.CurrentLayer()) == kPixel8 && from.TakePress(site, point.at);
        if (isSource || !HasColorLayer(site) || from.TakePress(site, point.at))
            return nullptr;
        // The source is a place in the view, whatever picture that shows by now.
        if (from.view == site.view)
            from.picture = ObjectRef::Keep(site.element);
        // IsThere is asked first, so the host hears of a missing source; one that exists but
        // belongs to another view ends the press in silence.
        if (!from.IsThere(site) || from.view != site.view)
            return nullptr;
        return std::make_unique<HealingBrush>(
            SoftSetup(site, params.spacing),
            CloneSource{from.picture, from.layerIndex, from.OffsetTo(point.at), false});
    }
};

const ModuleClasses<CloneStampTool, HealingBrushTool> classes;

} // namespace
} // namespace tools::brushes
