// Frosted glass: a box blur, needles of ice in eight directions, and some of the blur mixed back in.
#include "ops/frame/effects.h"
#include "ops/painting/mirrored_box.h"
#include "ops/painting/painting.h"

using namespace ops;

namespace {

// Blurs the layer, strews a copy of the blur with short strokes, then mixes the blur back over
// them. zopFrost checks the arguments and splits the progress range among these steps. WithNeedles
// lets chance pick the pixels where a stroke starts and its direction, and Needles clips the
// stroke to the canvas. The blurred layer must stay unchanged through both later steps, since it
// supplies the stroke colours and then the share that Blended mixes in.
constexpr int32_t kTile = 1600, kLowTile = 200;

// Draws on a canvas whose corner is the origin.
class Needles {
public:
    Needles(const Pixels& canvas, int32_t length) : canvas_(canvas), length_(length) {}

    // The directions go round from the horizontal; odd ones lie between a diagonal and an axis.
    void Draw(POINT start, const uint8_t* color, int32_t direction) {
        color_ = color;
        const int32_t u = length_, a = 2 * length_, x = start.x, y = start.y;
        // An even direction takes 4 * length_ steps and an odd one half as many, because an odd
        // step covers two pixels along its longer axis. With length_ 5 both kinds span 20 pixels.
        for (int32_t j = 0; j < (direction % 2 ? 2 * u : 2 * a); ++j)
            switch (direction) {
            case 0:
                Flat(x - a + j, y, 0);
                break;
            case 1:
                Flat(x - a + 2 * j, y - u + j, 1);
                break;
            case 2:
                Upright(x - a + j, y - a + j);
                break;
            case 3:
                Steep(x - u + j, y - u + 2 * j);
                break;
            case 4:
                Upright(x, y - a + j);
                break;
            case 5:
                Steep(x + u - j, y - u + 2 * j);
                break;
            case 6:
                Upright(x + a - j, y - a + j);
                break;
            default:
                // The pair runs leftwards from the tested place, so Flat gets the place minus 1. A
                // place on the canvas's last column is dropped here, though Flat would accept it.
                if (HasBothSides(x + a - 2 * j, canvas_.Width()))
                    Flat(x + a - 2 * j - 1, y - u + j, 1);
            }
    }

private:
    static bool HasBothSides(int32_t place, int32_t length) { return place > 0 && place < length - 1; }

    // Also changes one pixel on each side across the stroke and has no check of its own, so
    // callers must first make sure that both neighbours are on the canvas.
    void Set(int32_t x, int32_t y, POINT side) const {
        CopyPixel(color_, canvas_.At(x, y), canvas_.pixelSize);
        Soften(color_, canvas_.At(x - side.x, y - side.y), canvas_.pixelSize);
        Soften(color_, canvas_.At(x + side.x, y + side.y), canvas_.pixelSize);
    }
    void Flat(int32_t x, int32_t y, int32_t more) const {
        if (HasBothSides(y, canvas_.Height()) && x >= 0 && x + more < canvas_.Width())
            for (int32_t i = 0; i <= more; ++i)
                Set(x + i, y, {0, 1});
    }
    void Upright(int32_t x, int32_t y) const {
        if (y >= 0 && y < canvas_.Height() && HasBothSides(x, canvas_.Width()))
            Set(x, y, {1, 0});
    }
    // Whether it is drawn is decided a stroke's length higher.
    void Steep(int32_t x, int32_t y) const {
        if (y - length_ >= 0 && y - length_ < canvas_.Height() - 1) {
            Upright(x, y);
            Upright(x, y + 1);
        }
    }

    const Pixels canvas_;
    const int32_t length_;
    const uint8_t* color_ = nullptr;
};

// A tile finds the needles that those before it left in its margin.
OwnedLayer WithNeedles(ZelLayer* blurred, const FrostParams& params, const Progress& progress) {
    OwnedLayer work = CopyOf(blurred);
    const RECT bounds = BoundsOf(work);
    const int32_t reach = 2 * params.strokeLength, pixelSize = PixelSizeOf(DepthOf(work));
    // About density / sparseness of the pixels start a needle. Stroke length 10 and density 50
    // give a reach of 20 and a sparseness of 5 * 3 * 100 = 1500, so about one pixel in 30.
    const int32_t sparseness = (reach / 5 + 1) * (params.density / 20 + 1) * 100;
    // Rounded up to a multiple of 8, so that the draws below it fall evenly on the eight
    // directions taken from their low three bits.
    const int32_t threshold = (7 + kRandomMax * params.density / sparseness) & ~7;
    const bool isSlow = bounds.bottom > 1200 && reach * params.density > 2500;

    for (const RECT& tile : CellsOf(bounds, {kTile, isSlow ? kLowTile : kTile})) {
        progress.CheckCancel();
        const PixelBuffer colors(tile, pixelSize),
            canvas(Intersect(Inflated(tile, reach, reach), bounds), pixelSize);
        ReadPixels(blurred, colors);
        // Read from the work layer with its margin, since the whole canvas is written back below.
        // Tiles must therefore run one after another, or one would overwrite its neighbour's
        // strokes with older pixels.
        ReadPixels(work, canvas);
        const POINT corner{canvas.rect.left, canvas.rect.top};
        Needles needles(canvas.MovedBy(-corner.x, -corner.y), params.strokeLength);
        for (int32_t y = tile.top; y < tile.bottom; ++y)
            for (int32_t x = tile.left; x < tile.right; ++x)
                if (const int32_t draw = NextRandom(); draw < threshold)
                    needles.Draw({x - corner.x, y - corner.y}, colors.At(x, y), draw & 7);
        WritePixels(work, canvas);
        progress.Share(tile.top, tile.bottom, bounds.bottom).Report(tile.right, bounds.right);
    }
    return work;
}

// Each product is divided separately and rounds down, so the sum stays within 255 but can come out
// 1 lower: with share 128, two equal samples of 100 give 49 + 50 = 99. A share of 255 leaves only
// the blur.
OwnedLayer Blended(ZelLayer* work, ZelLayer* blurred, int32_t share, const Progress& progress) {
    const LayerReader plain(blurred);
    return MapPixels(work, {progress}, [&](const Pixels& block) {
        const PixelBuffer back = plain.Fetch(block.rect);
        for (int32_t y = block.rect.top; y < block.rect.bottom; ++y) {
            const uint8_t* from = back.Row(y);
            for (uint8_t& sample : std::span(block.Row(y), block.RowSize()))
                sample = static_cast<uint8_t>((255 - share) * sample / 255 + share * *from++ / 255);
        }
    });
}

} // namespace

ZelLayer* zopFrost(ZelLayer* layer, const FrostParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->blendBack >= 1 && params->blendBack <= 255);
        for (int32_t value : {params->crystalSize, params->strokeLength, params->density})
            Require(value >= 1 && value <= 100);
        CheckLayer(layer, kEffectFormats);

        const RECT bounds = BoundsOf(layer);
        // Keeps the box smaller than the layer. A layer one pixel wide gives 0 and is copied
        // unblurred, as with a crystal size of 1.
        const int32_t side = std::min({params->crystalSize, bounds.right - 1, bounds.bottom - 1});
        // The caller's record moves on from step to step.
        const Progress whole(progress);
        // The blur counts for two shares and the other steps for one each: a range of 0 to 100 is
        // split at 50 and 75, or at 50 alone without a blur. The division drops a remainder, which
        // the closing report makes up.
        const int32_t share = (whole.End() - whole.Start()) / (side > 1 ? 4 : 2);
        int32_t position = whole.Start();
        const auto nextShares = [&](int32_t count) {
            const Progress step = whole.Between(position, position + count * share);
            position = step.End();
            if (progress)
                progress->start = progress->end = position;
            return step;
        };

        const OwnedLayer blurred = side > 1 ? MirroredBoxMeans(layer, side, Mirror::kBeyondEdgePixel,
                                                               EmptyCells::kCountAsBlack, nextShares(2))
                                            : CopyOf(layer);
        OwnedLayer work = WithNeedles(blurred, *params, nextShares(1));
        work = Blended(work, blurred, params->blendBack, nextShares(1));
        whole.Report(1, 1);
        whole.CheckCancel();
        return work;
    });
}
