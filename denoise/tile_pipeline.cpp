// A tile is taken apart into pyramids, its noise is looked up from the coarsest luminance level, and every
// level is filtered while the pyramids are rebuilt from coarse to fine.
#include "denoise/tile_pipeline.h"

#include "denoise/filter/level_filter.h"
#include "denoise/image/pyramid.h"
#include "denoise/image/tile_transfer.h"
#include "platform/vector_code.h"

#include <optional>

namespace denoise {

namespace {

// Detail of 8 bits is amplified in 16-bit steps, except for the last samples of a row.
VECTOR_CODE void Amplify(int8_t* row, int width, int gain) {
    // Halves the gain until a byte times it fits 16 bits, and shifts less at the end. Gain 307
    // becomes 153 with shift 1: 10 gives (1530 + 64) >> 7 = 12. The lost bit can show: 98 gives
    // 117 here but 118 in the exact loop for the rest of the row.
    int shift = 0;
    while (gain >> shift > 256)
        ++shift;
    const int reduced = gain >> shift, half = 128 >> shift;
    const int inSteps = width & ~7;
    for (int x = 0; x < inSteps; ++x) {
        const int product = std::clamp(row[x] * reduced + half, -32768, 32767);
        row[x] = static_cast<int8_t>(std::clamp(product >> (8 - shift), -128, 127));
    }
    for (int x = inSteps; x < width; ++x)
        row[x] = static_cast<int8_t>(std::clamp((row[x] * gain + 128) >> 8, -128, 127));
}

VECTOR_CODE void Amplify(int16_t* row, int width, int gain) {
    for (int x = 0; x < width; ++x)
        row[x] = static_cast<int16_t>(std::clamp((row[x] * gain + 128) >> 8, -32768, 32767));
}

void Amplify(const Plane& detail, int gain) {
    if (gain == 256)
        return;
    // The margins are amplified as well, so that the surroundings match the tile.
    for (int y = 0; y < detail.height; ++y) {
        if (detail.type == SampleType::kS8)
            Amplify(detail.Row<int8_t>(y), detail.width, gain);
        else
            Amplify(detail.Row<int16_t>(y), detail.width, gain);
    }
}

class Tile {
public:
    Tile(DenoisePool* pool, const ImageView& source, const Rect& area, const Settings& settings)
        : pool_(pool), settings_(settings),
          format_(*source.format), levels_{settings.luminance.scales, settings.chrominance.scales},
          set_(pool, source, source.format->type, area, ContextOf(levels_), 8, levels_) {
        ImportTile(source, set_);
        for (ChannelPyramid& channel : set_.channels)
            Decompose(channel);
    }

    void AmplifyDetail() {
        for (int c = 0; c < 3; ++c) {
            // The coarsest level has no detail of its own, so the gain set for it goes unused.
            for (int i = 0; i + 1 < levels_.Of(c); ++i)
                Amplify(set_.channels[c].detail[i], settings_.Of(c).detailGain[i]);
        }
    }

    // Every filtered level gets a map as large as the coarsest luminance level: a 64 x 64 tile
    // with 4 levels has maps of 8 x 8. Colour too is looked up by the luminance there, but in its
    // own table.
    void MapNoise(const NoiseConfig& config, Size tile) {
        const int top = levels_.luminance - 1;
        const Plane& coarsest = set_.channels[0].lowPass[top];
        const Size mapSize = {tile.width >> top, tile.height >> top};
        std::optional<NoiseMap> edges;
        for (int c = 0; c < 3; ++c) {
            for (int i = levels_.Of(c) - 1; i >= 0; --i) {
                if (settings_.Of(c).mode[i] == 0)
                    continue;
                NoiseMap& map = maps_[c][i].emplace(pool_, mapSize);
                // Counts the halvings from this level to the map: with 4 levels, luminance level 1
                // gives 2, and colour of half width gives 1.
                map.shiftX = top - i - (c > 0 && format_.ColumnsPerChroma() > 1);
                map.shiftY = top - i - (c > 0 && format_.RowsPerChroma() > 1);
                map.Fill(coarsest, config.Table(c, i));
                if (c > 0 || i == top)
                    continue;
                // One edge map serves all finer luminance levels. It is never filled, so it takes
                // its inner size from a map that is.
                if (!edges) {
                    edges.emplace(pool_, mapSize);
                    edges->innerWidth = map.innerWidth;
                    edges->innerHeight = map.innerHeight;
                    edges->MarkEdges(pool_, set_.channels[0].detail[top - 1]);
                }
                map.RaiseAtEdges(pool_, *edges);
            }
        }
    }

    // Luminance is filtered as a picture at every level, colour by its detail below the coarsest level.
    void FilterAndRebuild() {
        for (int c = 0; c < 3; ++c) {
            ChannelPyramid& channel = set_.channels[c];
            const int top = levels_.Of(c) - 1;
            for (int i = top; i >= 0; --i) {
                if (i == top) {
                    Filter(c, i, channel.lowPass[i], nullptr);
                } else if (c == 0) {
                    // The level must be rebuilt from the already filtered coarser one before it is
                    // filtered itself.
                    ReconstructLevel(channel, i);
                    Filter(c, i, channel.lowPass[i], &channel.lowPass[i + 1]);
                } else {
                    // Colour goes the other way round: once added to the coarser level, its detail
                    // could not be filtered apart.
                    Filter(c, i, channel.detail[i], nullptr);
                    ReconstructLevel(channel, i);
                }
            }
        }
    }

    const PyramidSet& Planes() const { return set_; }

private:
    void Filter(int channel, int level, const Plane& plane, const Plane* coarser) {
        const GroupSettings& group = settings_.Of(channel);
        // Must come before maps_ is read, as MapNoise makes no map for such a level.
        if (group.mode[level] == 0)
            return;
        // A reduction of 204 keeps 52 of 256, and anything above 256 counts as 256 and keeps
        // nothing.
        const int keep = 256 - std::min(group.reduction[level], 256);
        FilterLevel(pool_, plane, *maps_[channel][level],
                    {keep, channel == 0, level, group.mode[level], coarser});
    }

    DenoisePool* pool_;
    const Settings& settings_;
    const Format& format_;
    LevelCounts levels_;
    PyramidSet set_;
    std::optional<NoiseMap> maps_[3][kScales];
};

} // namespace

void DenoiseTile(DenoisePool* pool, const ImageView& source, const ImageView& destination, const Rect& area,
                 const NoiseConfig& config, const Settings& settings) {
    Tile tile(pool, source, area, settings);
    // Comes first because MapNoise marks edges in the amplified detail; the filters in turn need
    // the maps.
    tile.AmplifyDetail();
    tile.MapNoise(config, {area.right - area.left, area.bottom - area.top});
    tile.FilterAndRebuild();
    ExportTile(tile.Planes(), destination);
}

} // namespace denoise
