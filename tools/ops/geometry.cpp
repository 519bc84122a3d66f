// The operations that change the size, the direction or the depth of a picture. Each puts a floating layer
// down first and drops the selection last.
#include "ops/geometry/geometry.h"
#include "tools/ops/edit_class.h"

#include <utility>

namespace tools {
namespace {

constexpr int32_t kFullTurn = 360, kHalfTurn = 180, kQuarterTurn = 90;

// The part of the progress that one layer has.
struct Share {
    // In percent of the whole operation.
    int32_t start, end;
};

// `remake(layer, share)` gives the layer that takes its place, or null. All are made before the first is
// exchanged: the host may draw meanwhile.
template <class Remake>
bool RemakeLayers(const Site& site, PictureEdit& edit, bool allLayers, Remake remake) {
    if (!edit.MergeFloat())
        return false;
    // Layers are counted from 1. Both values are read after the merge, since putting the floating
    // layer down can change them.
    const int32_t first = allLayers ? 1 : site.CurrentIndex(), count = allLayers ? site.LayerCount() : 1;
    std::vector<LooseLayer> layers;
    for (int32_t i = 0; i < count; i++) {
        // Each share begins where the one before it ended, so the progress never runs backwards.
        // Three layers get 0 to 33, 33 to 66 and 66 to 100.
        const Share share = {HostProgress::kAll * i / count, HostProgress::kAll * (i + 1) / count};
        if (!layers.emplace_back(remake(site.Layer(first + i), share)))
            return false;
    }
    // One layer takes the place of one, so the indices hold throughout the loop.
    for (int32_t i = 0; i < count; i++)
        edit.ReplaceLayer(first + i, std::move(layers[i]));
    return count > 0;
}

// Takes over the new layer. Text becomes pixels here because what was made of it is a changed
// picture of the text.
LooseLayer AsPixels(ZelLayer* made) {
    TurnTextIntoPixels(made);
    return LooseLayer(made);
}

// The selection is dropped through the edit and before Record, so that it belongs to the same
// step.
void Finish(PictureEdit& edit, uint32_t operationClass) {
    edit.SetSelection(nullptr);
    edit.Record(operationClass, {.kind = ChangeKind::kPicture});
}

// ---- Depth

bool Gray(const Site& site) {
    PictureEdit edit(site);
    if (!RemakeLayers(site, edit, true, [](ZelLayer* layer, Share) {
            return LooseLayer(zopConvertLayer24ToGray(layer, nullptr));
        }))
        return false;
    // Follows the layers: the picture is declared 8-bit only once each of them has been converted.
    edit.SetProperty(kPictureBitsPerPixel, kPixel8);
    Finish(edit, kClassGrayOper);
    return true;
}

// ---- Size

bool CanCrop(const Site& site) {
    // At 16 and 48 bits only a picture with a single layer can be cropped.
    const bool isDeep = site.Depth() == kPixel16 || site.Depth() == kPixel48;
    return isDeep ? site.LayerCount() == 1 : site.IsGreyOrColor();
}

// A layer that lies outside becomes a transparent one.
LooseLayer Cropped(ZelLayer* layer, ZelLayer* selection) {
    const RECT frame = RectOf(selection);
    const bool isOutside = IsEmpty(Intersect(RectOf(layer), frame));
    LooseLayer part = AsPixels(isOutside ? CopyLayerToRect(layer, frame).release()
                                         : zopCropLayer(layer, selection, nullptr));
    // Makes the corner of the selection the new origin. With a selection from (30, 20), a part at
    // (40, 25) moves to (10, 5). The layer is not in the picture yet, so its rectangle is set
    // directly and not through the edit.
    SetPropertyOf(part, kLayerRect, Moved(RectOf(part), -frame.left, -frame.top));
    return part;
}

void Crop(const Site& site) {
    if (!CanCrop(site))
        return;
    PictureEdit edit(site);
    ZelLayer* selection = site.Selection();
    const RECT frame = RectOf(selection);
    // Without an area to keep, only the floating layer is put down. A step is recorded just when
    // that changed something.
    if (IsEmpty(frame)) {
        if (edit.MergeFloat() && !edit.IsEmpty())
            Finish(edit, kClassCropOper);
        return;
    }
    if (!RemakeLayers(site, edit, true, [&](ZelLayer* layer, Share) { return Cropped(layer, selection); }))
        return;
    edit.SetSize({WidthOf(frame), HeightOf(frame)});
    Finish(edit, kClassCropOper);
}

void SetResolution(const Site& site, PictureEdit& edit, int32_t across, int32_t down) {
    constexpr int32_t kTagAcross = kItemTagsPicture + 14, kTagDown = kItemTagsPicture + 15;
    constexpr int32_t kTagUnit = kItemTagsPicture + 17, kInches = 2;
    // The old values have to be kept first, since the calls below write to the picture without
    // going through the edit.
    for (int32_t id : {int32_t{kItemXResolution}, int32_t{kItemYResolution}, kTagAcross, kTagDown, kTagUnit})
        edit.KeepProperty(PictureProperty<>{id});
    Send(site.element, kPictureSetResolutionX, across);
    Send(site.element, kPictureSetResolutionY, down);
    zelSetExifInfo(site.picture, kTagUnit, &kInches, sizeof kInches);
}

// zopResize refuses sizes that are not above 0.
void Resize(const Site& site, const ResizeOperParams& params) {
    PictureEdit edit(site);
    HostProgress progress(site.control);
    if (!RemakeLayers(site, edit, true, [&](ZelLayer* layer, Share share) {
            return AsPixels(
                zopResize(layer, &params.resize, progress.Range(share.start, share.end), nullptr));
        }))
        return;
    edit.SetSize({params.resize.xNum, params.resize.yNum});
    // A negative value in either direction leaves both resolutions as they are.
    if (params.resolutionX >= 0 && params.resolutionY >= 0)
        SetResolution(site, edit, params.resolutionX, params.resolutionY);
    Finish(edit, kClassResizeOper);
}

bool MoveLayer(const Site& site, PictureEdit& edit, int32_t index, int64_t dx, int64_t dy) {
    const RECT rect = RectOf(site.Layer(index));
    // Added up in 64 bits, as a moved edge may not fit: 2147483640 + 10 is above the largest
    // int32_t, and the layer is then not moved.
    for (int64_t edge : {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy})
        if (!std::in_range<int32_t>(edge))
            return false;
    return edit.SetLayerProperty(index, kLayerRect,
                                 Moved(rect, static_cast<int32_t>(dx), static_cast<int32_t>(dy)));
}

// Negative growth cuts the canvas. A width of 100 with 20 on the left and -10 on the right becomes
// 110, and the layers move 20 to the right. They are only moved, not remade, so text stays text.
void CanvasSize(const Site& site, const CanvasGrowth& growth) {
    const SIZE size = site.PictureSize();
    const int64_t width = int64_t{size.cx} + growth.left + growth.right;
    const int64_t height = int64_t{size.cy} + growth.top + growth.bottom;
    PictureEdit edit(site);
    // The size is checked before the floating layer is put down. A width of 100 with -60 and -40
    // gives 0 and is refused.
    if (std::min(width, height) < 1 || std::max(width, height) > INT32_MAX || !edit.MergeFloat())
        return;
    for (int32_t index = 1; index <= site.LayerCount(); index++)
        if (!MoveLayer(site, edit, index, growth.left, growth.top))
            return;
    edit.SetSize({static_cast<int32_t>(width), static_cast<int32_t>(height)});
    Finish(edit, kClassCanvasSizeOper);
}

// ---- Direction

void Rotate(const Site& site, const RotateOperParams& params) {
    const SIZE size = site.PictureSize();
    // The two zeros are newWidth and newHeight, which zopRotateLayer fills in; hence this block is
    // not const.
    RotateParams turn = {params.angle,   size.cx,        size.cy,         0, 0,
                         params.centreX, params.centreY, params.useCentre};
    PictureEdit edit(site);
    HostProgress progress(site.control);
    if (!RemakeLayers(site, edit, params.allLayers, [&](ZelLayer* layer, Share share) {
            return AsPixels(zopRotateLayer(layer, &turn, progress.Range(share.start, share.end), nullptr));
        }))
        return;
    // A single layer, or a turn about a given centre, leaves the size of the picture alone.
    if (params.allLayers && !params.useCentre)
        edit.SetSize({turn.newWidth, turn.newHeight});
    Finish(edit, kClassRotateOper);
}

void Flip(const Site& site, const FlipOperParams& params) {
    const SIZE size = site.PictureSize();
    // Each layer is given the size of the picture, not its own, so that all of them flip about the
    // same axis.
    const FlipParams flip = {params.horizontal, size.cx, size.cy};
    PictureEdit edit(site);
    HostProgress progress(site.control);
    if (RemakeLayers(site, edit, params.allLayers, [&](ZelLayer* layer, Share share) {
            return AsPixels(zopFlipLayer(layer, &flip, progress.Range(share.start, share.end), nullptr));
        }))
        Finish(edit, kClassFlipOper);
}

// Of a layer's share; the mirror has the rest.
int32_t PercentForTurning(const FlipRotateOperParams& params) {
    constexpr int32_t kBeforeMirror = 80;
    if (params.mirror == kMirrorNone)
        return HostProgress::kAll;
    // A full turn or none leaves the whole share to the mirror.
    return params.angle % kFullTurn == 0 ? 0 : kBeforeMirror;
}

void FlipRotate(const Site& site, const FlipRotateOperParams& params) {
    const SIZE size = site.PictureSize();
    // True for 90, 270 and -90, since the remainder by 180 is then 90 or -90. With all layers a
    // picture of 160 by 120 becomes 120 by 160; a single layer leaves the sides as they are.
    const bool swapsSides = params.allLayers && std::abs(params.angle % kHalfTurn) == kQuarterTurn;
    const SIZE after = swapsSides ? SIZE{size.cy, size.cx} : size;
    RotateParams turn = {params.angle, size.cx, size.cy, 0, 0, size.cx / 2, size.cy / 2, !params.allLayers};
    // The mirror works on the turned layer, so it needs the size after the turn.
    const FlipParams flip = {params.mirror == kMirrorHorizontal, after.cx, after.cy};
    PictureEdit edit(site);
    HostProgress progress(site.control);
    if (!RemakeLayers(site, edit, params.allLayers, [&](ZelLayer* layer, Share share) {
            // For a share of 50 to 100 with a quarter turn and a mirror this is 50 + 50 * 80 / 100
            // = 90.
            const int32_t middle =
                share.start + (share.end - share.start) * PercentForTurning(params) / HostProgress::kAll;
            LooseLayer turned =
                AsPixels(zopRotateLayer(layer, &turn, progress.Range(share.start, middle), nullptr));
            // The flip reads the turned layer before reset lets go of it. Its text has already
            // become pixels, so AsPixels is not needed again.
            if (params.mirror != kMirrorNone)
                turned.reset(zopFlipLayer(turned, &flip, progress.Range(middle, share.end), nullptr));
            return turned;
        }))
        return;
    edit.SetSize(after);
    Finish(edit, kClassFlipRotateOper);
}

// Gray and Crop take no parameters and can be applied with a null pointer; for the others CallEdit
// then returns 0 without calling them. Gray alone passes its own answer on, while the void
// functions give 0.
const ModuleClasses<EditClass<kClassGrayOper, Gray>, EditClass<kClassCropOper, Crop>,
                    EditClass<kClassResizeOper, Resize>, EditClass<kClassCanvasSizeOper, CanvasSize>,
                    EditClass<kClassRotateOper, Rotate>, EditClass<kClassFlipOper, Flip>,
                    EditClass<kClassFlipRotateOper, FlipRotate>>
    classes;

} // namespace
} // namespace tools
