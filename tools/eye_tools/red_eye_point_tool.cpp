// The tool that finds and repairs the one eye under a press.
#include "platform/system/clock.h"
#include "platform/system/system.h"
#include "tools/base/tool_class.h"
#include "tools/brushes/patch.h"
#include "tools/eye_tools/eye_tools.h"
#include "tools/redeye/redeye.h"

#include <optional>
#include <string>

namespace tools::brushes {
namespace {

// The default window of 0 x 0 falls under this limit too.
constexpr int32_t kLargestUnsetWindow = 10;

// The layer to work on. Rectangles that are handed to it are in its own coordinates.
struct Target {
    // The members depend on their order of declaration: `layer` is found through `place`, and
    // `rect` and `isUsable` are read from `layer`.
    explicit Target(const Site& site)
        : place(site.Selection() ? UppermostAt(site.picture, site.CurrentIndex())
                                 : LayerPlace{site.CurrentIndex(), false}),
          layer(place.In(site.picture)), rect(RectOf(layer)),
          isUsable(site && PropertyOf(site.picture, kPictureBitsPerPixel) == kPixel24 &&
                   DepthOf(layer) == kPixel24) {}

    RECT Bounds() const { return {0, 0, WidthOf(rect), HeightOf(rect)}; }
    // On a layer with its corner at (100, 50), a window at (10, 10) becomes one at (110, 60).
    RECT ToPicture(const RECT& inLayer) const { return Moved(inLayer, rect.left, rect.top); }

    const LayerPlace place;
    ZelLayer* const layer;
    const RECT rect;
    const bool isUsable;
};

// The library's result. After a repair, `before` holds what the rectangle was.
int RepairRedEyeInRect(const Target& target, const RECT& window, Patch& before) {
    return AnswerOr(redeye::kBadArgument, [&] {
        before = ReadPatch(target.layer, target.ToPicture(window));
        // Cells without blocks stay without them when the patch goes back, so transparent parts
        // beside an eye do not turn solid.
        before.keepsGaps = true;
        const int32_t width = WidthOf(window), height = HeightOf(window);
        const DWORD start = GetTickCount();
        const int result =
            redeye::RedEyeFixInRect(before.bytes.data(), redeye::kBlueFirst, width, height, before.Stride(),
                                    0, 0, width, height, width / 2, height / 2);
        OutputDebugStringA(("Semi Time: " + std::to_string(GetTickCount() - start) + "\n").c_str());
        // Until here `before` holds the repaired pixels; the swap puts them into the layer and
        // takes the old ones out. With a result of 0 or less the layer is not written.
        if (result > 0)
            before.SwapWith(target.layer);
        return result;
    });
}

struct RedEyePointTool : ToolClass<RedEyePointTool, kClassRedEyePointTool> {
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolSetParams:
            if (const auto* given = ParamsOf<RedEyeToolParams>(call))
                params = *given;
            // A null record leaves the parameters as they were and is answered with 0.
            return call.B(kToolSetParams) != nullptr;
        case kToolApply:
            return Apply(Site::OfTool(self), ParamsOf<RECT>(call));
        case kToolPointerDown:
            return call.B(kToolPointerDown) && Click(Site::OfTool(self), PointerOf(call));
        }
        return call.Base();
    }

    static int Apply(const Site& site, const RECT* rect) {
        const Target target(site);
        if (!rect || !target.isUsable)
            return 0;
        Patch before;
        // The cut may leave an empty rectangle, which the library then judges; its result is the
        // answer.
        const int result = RepairRedEyeInRect(target, Intersect(*rect, target.Bounds()), before);
        if (result > 0)
            Send(site.element, kPictureSetModified, 1);
        return result;
    }

    bool Click(const Site& site, POINT point) const {
        const Target target(site);
        // The press arrives in view coordinates, while the window and the layer's bounds use those
        // of the layer.
        zelVPtoLP(site.view, target.layer, &point, 1);
        const std::optional<RECT> window = target.isUsable ? WindowAt(point, target.Bounds()) : std::nullopt;
        if (!window)
            return false;

        PictureEdit edit(site);
        // Without a callback the answer is 0, so a step is recorded. A press that gets no window
        // has returned before this and tells the host nothing; from here on the host hears of the
        // end too, even when the repair fails.
        const bool wantsStep = Tell(kRedEyeNotifyStart, 0, Word(&*window)) == 0;
        Patch before;
        const int result = RepairRedEyeInRect(target, *window, before);
        Tell(kRedEyeNotifyDone, result, 0);
        if (result <= 0)
            return false;
        if (wantsStep) {
            // `before` now carries the old pixels, which is what undoing needs.
            edit.Add(PatchExchange{target.place, target.rect, std::move(before)});
            edit.Record(kClassRedEyePointTool, {.isAlwaysRecorded = true});
        } else {
            Send(site.element, kPictureSetModified, 1);
        }
        site.Redraw();
        return true;
    }

    // Centres the window on the point and cuts it to the layer: 80 x 80 at (3, 100) starts at
    // (-37, 60) and keeps a width of 43.
    std::optional<RECT> WindowAt(POINT point, const RECT& bounds) const {
        if (!Contains(bounds, point))
            return std::nullopt;
        SIZE size = {params.windowWidth, params.windowHeight};
        POINT corner = {point.x - size.cx / 2, point.y - size.cy / 2};
        // The larger side decides, so 11 x 0 is taken as given. Otherwise the library overwrites
        // both corner and size, and a negative answer means there is no window.
        if (std::max(size.cx, size.cy) <= kLargestUnsetWindow &&
            redeye::RedEyeWindowAtPoint(bounds.right, bounds.bottom, point.x, point.y, &corner.x, &corner.y,
                                        &size.cx, &size.cy) < 0)
            return std::nullopt;
        return Intersect(RectAt(corner, size), bounds);
    }

    int Tell(uint32_t code, Word a, Word b) const {
        return params.callback ? params.callback(self, code, a, b, params.user) : 0;
    }

    RedEyeToolParams params;
};

const ModuleClasses<RedEyePointTool> classes;

} // namespace
} // namespace tools::brushes
