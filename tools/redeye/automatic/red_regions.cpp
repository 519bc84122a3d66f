/*
 * Builds red regions from horizontal runs and sifts them down to those that could be pupils. Runs
 * are linked to the row above as they are found, then gathered into a table of regions with box,
 * pixel count and mean level. Regions of a wrong shape go first, then those outshone or enclosed
 * by others; what overlaps is merged, and the rest must stand out from its surroundings. Rejecting
 * only marks a region, and LiveOf later closes the gaps within the same table.
 */
#include "tools/redeye/automatic/red_regions.h"

namespace redeye {
namespace {

constexpr int kMostRegions = 5000, kMostGrownRegions = 900;

using Regions = std::span<RedRegion>;

int FirstRunOf(const RunStore& store, int run) {
    while (store.runs[run].link != run)
        run = store.runs[run].link;
    return run;
}

// Runs that lie on each other and are about equally red belong together.
void LinkToRowAbove(RunStore& store, int y) {
    constexpr int kLinkTolerance = 24;
    for (RedRun& run : store.Of(y)) {
        for (const RedRun& above : store.Of(y - 1)) {
            if (run.first > above.Last() || above.first > run.Last() ||
                std::abs(run.meanLevel - above.meanLevel) >= kLinkTolerance)
                continue;
            const int one = FirstRunOf(store, run.link), other = FirstRunOf(store, above.link);
            // The higher first run is linked to the lower, so a link never leads to a later run.
            // CollectRegions relies on this.
            run.link = store.runs[std::max(one, other)].link = static_cast<int16_t>(std::min(one, other));
        }
    }
}

// Afterwards every run names the first one of its region.
RedRegions CollectRegions(void* heap, RunStore& store, int height) {
    int count = 0;
    for (int i = 0; i < store.count; ++i) {
        // Earlier runs are already resolved, so one step is enough: links 0, 0, 1 become 0, 0, 0.
        store.runs[i].link = store.runs[store.runs[i].link].link;
        count += store.runs[i].link == i;
    }
    RedRegions found{{heap, std::min(count, kMostRegions)}, 0};
    const HeapTable<int32_t> sums(heap, static_cast<int>(found.table.size()));
    for (int y = 0; y < height; ++y) {
        for (const RedRun& run : store.Of(y)) {
            const Box box{run.first, y, run.Last(), y};
            if (&run == &store.runs[run.link] && found.count < kMostRegions) {
                found.table[found.count].number = run.link;
                found.table[found.count++].SetBounds(box);
            }
            const Regions known = found.table.first(found.count);
            // Regions are opened in the order of their first runs, so the table is sorted by
            // number. One that found no room has a higher number than those in the table, and the
            // search for it answers `end()`.
            const auto region = std::ranges::lower_bound(known, run.link, {}, &RedRegion::number);
            if (region == known.end())
                continue;
            int32_t& sum = sums[region - known.begin()];
            region->SetBounds(region->Bounds().With(box));
            region->pixels += run.length;
            // The sum is kept apart so that rounding doesn't add up: 4 pixels at 100 and 2 at 118
            // give 636 / 6 = 106.
            sum += run.length * run.meanLevel;
            region->meanLevel = static_cast<int16_t>(sum / region->pixels);
        }
    }
    return found;
}

template <class Test>
void RejectIf(Regions regions, Test test) {
    // A rejection counts at once, so in RejectBeside a rejected region no longer rejects others.
    for (RedRegion& region : regions)
        if (region.IsLive() && test(region))
            region.number = RedRegion::kRejected;
}

// Rejects a region when the test holds for it and any other live one.
template <class Test>
void RejectBeside(Regions regions, Test test) {
    RejectIf(regions, [&](const RedRegion& region) {
        return std::ranges::any_of(regions, [&](const RedRegion& other) {
            return &other != &region && other.IsLive() && test(region, other);
        });
    });
}

Regions LiveOf(Regions regions) {
    // Live regions move to the front and keep their order; what lies behind the answered span is
    // left over and has no meaning.
    const auto end = std::remove_if(regions.begin(), regions.end(), [](const RedRegion& region) {
        return region.number == RedRegion::kRejected;
    });
    return regions.first(end - regions.begin());
}

bool HasWrongShape(const RedRegion& region, int extent, int largestArea) {
    const int width = region.Bounds().Width(), height = region.Bounds().Height();
    // The last test divides whole numbers: 20 pixels in 10 rows are 2 a row, and 2 * 3 < 10
    // rejects so thin a region.
    return width > extent || height > extent || width > 16 * height || height > 3 * width ||
           region.pixels > largestArea || region.pixels < 2 || region.pixels / height * 3 < height;
}

bool IsOutshone(const RedRegion& region, const RedRegion& other) {
    // A redder region well inside this one needs a lead of more than 32, another one more than 64.
    // So 100 against 60 is enough only from within.
    const int margin = region.Bounds().Grown(-3).Encloses(other.Bounds()) ? 32 : 64;
    return region.Bounds().Within(other.Bounds()).Area() > 0 && other.meanLevel - region.meanLevel > margin;
}

void MergeOverlapping(Regions regions) {
    constexpr int kMergingPercent = 67;
    // A merged box is larger and may now overlap one it was compared with before, so this goes on
    // until a pass merges nothing.
    for (bool merged = true; std::exchange(merged, false);) {
        for (size_t i = 0; i < regions.size(); ++i) {
            RedRegion& region = regions[i];
            for (RedRegion& other : regions.subspan(i + 1)) {
                const Box a = region.Bounds(), b = other.Bounds();
                // For areas of 100 and 40, 27 shared pixels merge them and 26 don't.
                if (!region.IsLive() || !other.IsLive() ||
                    100 * a.Within(b).Area() <= kMergingPercent * std::min(a.Area(), b.Area()))
                    continue;
                region.meanLevel =
                    static_cast<int16_t>((region.meanLevel * region.pixels + other.meanLevel * other.pixels) /
                                         (region.pixels + other.pixels));
                region.pixels += other.pixels;
                region.SetBounds(a.With(b));
                other.number = RedRegion::kRejected;
                merged = true;
            }
        }
    }
}

// A pupil is redder than what lies around it.
bool RegionSurroundCheck(const YccPicture& view, RedRegion& region) {
    const Box box = region.Bounds();
    const int side = std::max(box.Width(), box.Height()), x = box.CenterX(), y = box.CenterY(),
              mean = region.meanLevel;
    int sum = 0, count = 0;
    ForRing(view.Around(x, y, 3 * side / 2), Box::Around(x, y, side / 2), [&](int u, int v) {
        sum += view.LevelAt(u, v);
        ++count;
    });
    // With 40 around and a mean of 120 the threshold is 104, the larger of 100 and 104. For a side
    // of 10, up to 250 pixels of the ring may be above it.
    const int surround = sum / std::max(count, 1),
              threshold = std::min(std::max((surround + 3 * mean) >> 2, mean - 16), 128);
    // EyeFitter starts from this value as its outside mean.
    region.surroundLevel = static_cast<int16_t>(surround);
    return mean >= surround + 8 && 2 * CountInRing(view, x, y, side / 2, 3 * side / 2,
                                                   [&](Ycc c) { return RednessLevel(c) > threshold; }) <=
                                       5 * side * side;
}

} // namespace

RedRegions FindRedRegions(void* heap, const YccPicture& view) {
    RunStore store(heap, view.height);
    const int runExtent = ExtentLimit(std::max(view.width, view.height)), extent = ExtentLimit(view.width);
    // `runExtent` is the disc's diameter: 40 gives 1256 pixels.
    const int largestArea = runExtent * runExtent * 804 >> 10; // a disc
    for (int y = 0; y < view.height && store.count < RunStore::kCapacity; ++y) {
        FindRunsInRow(view, y, runExtent, store);
        if (y > 0)
            LinkToRowAbove(store, y);
    }
    RedRegions found = CollectRegions(heap, store, view.height);
    Regions regions = found.table;
    RejectIf(regions, [&](RedRegion& region) {
        return HasWrongShape(region, extent, largestArea) ||
               !GrowRegionRows(view, store, extent, largestArea, region);
    });
    regions = LiveOf(regions);
    // The tests below compare regions in pairs, so their number is limited first.
    regions = regions.first(std::min<size_t>(regions.size(), kMostGrownRegions));

    RejectBeside(regions, IsOutshone);
    RejectBeside(regions, [](const RedRegion& region, const RedRegion& other) {
        return other.Bounds().Grown(-1).Encloses(region.Bounds());
    });
    MergeOverlapping(regions);
    RejectIf(regions, [&](RedRegion& region) {
        // Merging may have made a box too large, so the extent is tested again.
        return std::max(region.Bounds().Width(), region.Bounds().Height()) >= extent ||
               !RegionSurroundCheck(view, region);
    });
    // `regions` starts where the table does, so the live ones become the table's first `count`
    // entries.
    found.count = static_cast<int>(LiveOf(regions).size());
    return found;
}

} // namespace redeye
