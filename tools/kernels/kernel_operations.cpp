// The filters that run a kernel over their layer, band by band in a buffer of fixed size.
#include "tools/base/scratch_buffer.h"
#include "tools/kernels/blurs.h"
#include "tools/kernels/recoloring.h"
#include "tools/ops/filter_class.h"

namespace tools {
namespace {

constexpr uint32_t kMostTolerance = 200, kMostRadius = 100, kMostFeather = 201, kMostBlur = 121;
constexpr int32_t kMostHueShift = 180, kMostPercent = 100, kMostChannelSteps = 80;
constexpr int32_t kFinestLevel = 0; // of the channels' curves
constexpr size_t kLumaBufferSize = 4 << 20;

// Takes both signs alike, from -most to most inclusive, so one call covers several values with the
// same limit. The list must not be empty.
bool AreWithin(int32_t most, std::initializer_list<int32_t> values) {
    return std::min(values) >= -most && std::max(values) <= most;
}

// Holds the scratch buffer for as long as the object lives. The operations make it as a temporary
// inside their call of RunInBands, so it lasts until that call has returned; a span taken from it
// in a statement of its own would outlive the release.
struct ScratchInUse {
    ~ScratchInUse() { ReleaseScratchBuffer(); }
    const std::span<uint8_t> bytes = GetScratchBuffer();
};

// With a short last band, kAllBands counts it and ends at the full value, while kFullBands leaves
// it out of both the count and the reports.
enum class Reports { kNothing, kAllBands, kFullBands };

struct Bands {
    std::span<uint8_t> buffer; // a half for the source, a half for the destination
    Reports reports;
    int32_t margin = 0; // rows that the kernel needs above and below those that it gets right
};

// `top` is the first row of the images in the layer.
using BandKernel =
    std::function<bool(const KernelImage& source, const KernelImage& destination, int32_t top)>;

// Filters the rows of `core` and writes them to the result. The margin rows are read too, cut off
// at the layer's top and bottom, so that the kernel sees the true neighbours across a band's edge.
// `core` counts from the layer's corner and spans its full width.
bool RunBand(ZelLayer* layer, ZelLayer* result, const RECT& core, const Bands& bands,
             const BandKernel& kernel) {
    const RECT read = Intersect(Inflated(core, 0, bands.margin), {0, 0, core.right, HeightOf(RectOf(layer))});
    const int32_t depth = DepthOf(layer), stride = core.right * (depth / 8);
    const KernelImage source = {depth == kPixel24 ? KernelKind::kColor : KernelKind::kMask, core.right,
                                HeightOf(read), stride, bands.buffer.data()};
    KernelImage destination = source;
    destination.pixels += bands.buffer.size() / 2;
    // The buffer still holds the band before; once cleared, whatever the read leaves alone is
    // black.
    std::fill(source.pixels, source.Row(source.height), 0);
    return ReadPixels(layer, read, source.pixels, stride) && kernel(source, destination, read.top) &&
           OverwritePixels(result, core, destination.Row(core.top - read.top), stride);
}

// Returns a new layer that the caller owns, or null for another depth, an empty layer, a buffer
// that is too small, a failed band or a cancel. Bands are written to a clone and not to `layer`.
ZelLayer* RunInBands(ZelLayer* layer, const Site& site, const Bands& bands, const BandKernel& kernel) {
    const RECT rect = RectOf(layer);
    const int32_t depth = DepthOf(layer), width = WidthOf(rect), height = HeightOf(rect);
    if ((depth != kPixel24 && depth != kPixel8) || IsEmpty(rect))
        return nullptr;
    // Whole rows in half of the buffer. They must outnumber both margins, or a band would have no
    // rows of its own and the division below would meet a zero.
    const auto fitting = static_cast<int32_t>(bands.buffer.size() / 2 / (width * (depth / 8)));
    LooseLayer result = fitting > 2 * bands.margin ? CloneWholeLayer(layer) : nullptr;
    if (!result)
        return nullptr;

    // A layer that fits as a whole needs no margins. Otherwise 139 fitting rows and a margin of 22
    // leave 95 a band, so a height of 200 gives two full bands and one of 10 rows.
    const int32_t rows = fitting >= height ? height : fitting - 2 * bands.margin;
    const int32_t full = height / rows, count = full + (height % rows != 0);
    const HostProgress progress(bands.reports == Reports::kNothing ? nullptr : site.control);
    for (int32_t band = 0; band < count; band++) {
        const RECT core = {0, band * rows, width, std::min((band + 1) * rows, height)};
        if (!RunBand(layer, result, core, bands, kernel))
            return nullptr;
        if (band < full) {
            // For two full bands and a short one, kAllBands reports 0, one third and the end;
            // kFullBands reports 0 and one half. A cancel is looked for after full bands only.
            progress.Report(band * HostProgress::kAll / (bands.reports == Reports::kAllBands ? count : full));
            if (progress.IsCancelled())
                return nullptr;
        } else if (bands.reports == Reports::kAllBands) {
            progress.Report(HostProgress::kAll);
        }
    }
    return result.release();
}

// Fits a recolouring kernel to BandKernel. The arguments are copied into the closure, the band's
// row is ignored because each pixel is recoloured alone, and the answer is true because these
// kernels return nothing.
template <class Kernel, class... Arguments>
BandKernel Recoloring(Kernel kernel, Arguments... arguments) {
    return [=](const KernelImage& source, const KernelImage& destination, int32_t) {
        kernel(source, destination, arguments...);
        return true;
    };
}

ZelLayer* ShiftColors(ZelLayer* layer, const ColorSimilarityParams& params, const Site& site) {
    // The tolerance is unsigned and needs only an upper limit.
    if (params.tolerance > kMostTolerance || !AreWithin(kMostHueShift, {params.hueShift}) ||
        !AreWithin(kMostPercent, {params.saturation, params.value}))
        return nullptr;
    return RunInBands(layer, site, {ScratchInUse().bytes, Reports::kNothing},
                      Recoloring(ShiftNearColor, params));
}

ZelLayer* KeepColors(ZelLayer* layer, const ColorSimilarityLumaParams& params, const Site& site) {
    if (params.radius > kMostRadius)
        return nullptr;
    // Works in 4 MiB of its own, 2 MiB for each image. The vector must outlive the run, as Bands
    // holds just a span of it.
    std::vector<uint8_t> buffer(kLumaBufferSize);
    return RunInBands(layer, site, {buffer, Reports::kAllBands}, Recoloring(KeepNearColor, params));
}

ZelLayer* MapChannels(ZelLayer* layer, const ChannelMapParams& params, const Site& site) {
    if (!AreWithin(kMostChannelSteps, {params.lessRed, params.lessGreen, params.lessBlue, params.darker}))
        return nullptr;
    return RunInBands(layer, site, {ScratchInUse().bytes, Reports::kAllBands},
                      Recoloring(ChannelMapKernel, params, kFinestLevel));
}

// The pixel of the cells that is nearest to a point. There is at least one cell.
POINT NearestIn(const std::vector<RECT>& cells, POINT at) {
    // Right and bottom lie outside a RECT, hence the - 1. An empty cell would give clamp a lower
    // limit above its upper one.
    const auto nearestOf = [&](const RECT& cell) {
        return POINT{std::clamp(at.x, cell.left, cell.right - 1),
                     std::clamp(at.y, cell.top, cell.bottom - 1)};
    };
    // Squares order the cells as distances would, without a root. The first of equally near cells
    // wins.
    return nearestOf(std::ranges::min(cells, {}, [&](const RECT& cell) {
        const int64_t dx = nearestOf(cell).x - at.x, dy = nearestOf(cell).y - at.y;
        return dx * dx + dy * dy;
    }));
}

// Cells without a block read as black, which a blur would draw into their neighbours. Within its reach they
// take the nearest colour that is there. The image holds `band`, in picture coordinates.
void ExtendIntoEmptyCells(ZelLayer* layer, const KernelImage& image, const RECT& band, int32_t reach) {
    std::vector<RECT> filled, empty;
    const SIZE block = BlockSizeOf(layer);
    // Cells are cut to the band and moved into the image's coordinates, but the block is looked up
    // by the corner of the uncut cell.
    for (const RECT& cell : TilesOf(RectOf(layer), block))
        if (const RECT part = Moved(Intersect(cell, band), -band.left, -band.top); !IsEmpty(part))
            (HasBlockUnder(layer, {cell.left, cell.top}) ? filled : empty).push_back(part);
    const int32_t size = image.PixelSize();
    // A task writes only its own gap and reads only filled cells, so tasks can run side by side
    // without seeing each other's output.
    ParallelFor(static_cast<int>(empty.size()), [&](int index) {
        const RECT& gap = empty[index];
        // Filled cells out of reach are dropped first, which shortens the search for every pixel.
        // If none is left, the gap stays as it was read.
        std::vector<RECT> near = filled;
        std::erase_if(
            near, [&](const RECT& cell) { return IsEmpty(Intersect(cell, Inflated(gap, reach, reach))); });
        for (int32_t y = gap.top; y < gap.bottom && !near.empty(); y++)
            for (int32_t x = gap.left; x < gap.right; x++) {
                const POINT from = NearestIn(near, {x, y});
                std::copy_n(image.Row(from.y) + from.x * size, size, image.Row(y) + x * size);
            }
    });
}

ZelLayer* BlurAroundSelection(ZelLayer* layer, const MaskedBlendParams& params, const Site& site) {
    if (params.feather < 1 || params.feather > kMostFeather || params.blur < 1 || params.blur > kMostBlur ||
        !site.Selection())
        return nullptr;
    const RECT place = RectOf(layer);
    // A feather of 15 and a blur of 8 give 3 * 15 / 2 = 22 rows. The number serves both as the
    // bands' margin and as the distance within which empty cells are filled.
    const auto reach = static_cast<int32_t>(3 * std::max(params.feather, params.blur) / 2);
    std::vector<uint8_t> selected;
    const auto blend = [&](const KernelImage& source, const KernelImage& destination, int32_t top) {
        // `top` counts from the layer's first row, while cells and the selection are found by
        // picture coordinates.
        const RECT band = RectAt({place.left, place.top + top}, {source.width, source.height});
        ExtendIntoEmptyCells(layer, source, band, reach);
        // One vector serves all bands, so it is cleared each time: what the read leaves alone must
        // count as not selected.
        selected.assign(static_cast<size_t>(source.width) * source.height, 0);
        const KernelImage mask = {KernelKind::kMask, source.width, source.height, source.width,
                                  selected.data()};
        // BlendWithMask takes the blur before the feather, the reverse of their order in
        // MaskedBlendParams. Both are plain numbers, so a swap would compile.
        return ReadPixels(site.Selection(), InLayer(site.Selection(), band), mask.pixels, mask.stride) &&
               BlendWithMask(source, destination, &mask, params.blur, params.feather) == BlendResult::kDone;
    };
    return RunInBands(layer, site, {ScratchInUse().bytes, Reports::kFullBands, reach}, blend);
}

// Makes an operation class of a plain function. The function is a template argument, so Apply can
// be static; it casts the untyped parameters back to Params, whose size Answer gives to the
// filter.
template <uint32_t id, class Params, ZelLayer* (*function)(ZelLayer*, const Params&, const Site&),
          bool worksOnSelection = true>
struct KernelClass : OperClass<KernelClass<id, Params, function, worksOnSelection>, id> {
    static ZelLayer* Apply(ZelLayer* layer, void* params, const Site& site) {
        return function(layer, *static_cast<const Params*>(params), site);
    }

    Word Answer(const Call& call) {
        // False for the blur, which reads the selection itself, as its mask.
        if (call.message == kOperWorksOnSelection)
            return worksOnSelection;
        return filter.Answer({nullptr, sizeof(Params), Preview::kNone, Apply}, call);
    }

    Filter filter;
};

const ModuleClasses<KernelClass<kClassColorSimilarityOper, ColorSimilarityParams, ShiftColors>,
                    KernelClass<kClassColorSimilarityLumaOper, ColorSimilarityLumaParams, KeepColors>,
                    KernelClass<kClassChannelMapOper, ChannelMapParams, MapChannels>,
                    KernelClass<kClassMaskedBlendOper, MaskedBlendParams, BlurAroundSelection, false>>
    classes;

} // namespace
} // namespace tools
