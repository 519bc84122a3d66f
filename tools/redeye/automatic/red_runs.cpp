// Runs of red pixels in one row, and the tests that leave only those which could cross a pupil.
#include "tools/redeye/automatic/red_regions.h"

namespace redeye {
namespace {

// The raw scan may begin a run at luma 25, but carries it on only over pixels of 29 or more.
constexpr int kSeedLuma = 25, kContinuingLuma = 29;

bool IsRunPixel(Ycc c, int leastLuma) {
    if (c.cr <= 7 || c.y < leastLuma || c.y >= 190 || !LeansToRed(c, 20, 16))
        return false;
    const int red = (359 * c.cr + 256 * c.y) >> 8;
    return red > 48 && 40 * red < (95119 * c.cr + 80618 * c.cb) >> 8;
}

// Works through one row in steps: Scan cuts out raw stretches, Split drops their paler parts,
// GrowRun widens what is left, and Offer tests the result and stores it or joins it to the run
// before. previousEnd_ and grownEnd_ carry the position between these steps, so a scanner serves a
// single row.
class RowScanner {
public:
    RowScanner(const YccPicture& view, int y, int extent, RunStore& store)
        : view_(view), y_(y), extent_(extent), store_(store), row_(store.rows[y]) {}

    void Scan() {
        // The slice begins where the shared table ends now, so one row must be finished before the
        // next is begun.
        row_ = {static_cast<uint16_t>(store_.count), 0};
        for (int x = 0; x < view_.width; ++x) {
            if (!IsRunPixel(At(x), kSeedLuma))
                continue;
            const int first = x;
            while (x + 1 < view_.width && IsRunPixel(At(x + 1), kContinuingLuma))
                ++x;
            grownEnd_ = 0;
            if (x > first)
                Split(first, x);
            // Pixel x + 1 has failed as a continuation or lies past the row, and GrowRun has dealt
            // with all up to grownEnd_. After a run 10 to 14 that grew to 17, x becomes 17 and the
            // loop goes on at 18.
            x = std::max(x + 1, grownEnd_);
        }
    }

private:
    struct Run {
        int first, last, mean;
        int Length() const { return last - first + 1; }
    };

    Ycc At(int x) const { return view_.YccAt(x, y_); }
    int Level(int x) const { return view_.LevelAt(x, y_); }

    // Of an uneven run only the redder stretches count.
    void Split(int first, int last) {
        constexpr int kEvenSpread = 32;
        int least = 255, most = 0;
        for (int x = first; x <= last; ++x) {
            least = std::min(least, Level(x));
            most = std::max(most, Level(x));
        }
        // With a spread above 32 the threshold lies a quarter of the way up: levels 40 to 120 give
        // (120 + 120 + 2) >> 2 = 60. In an even run, -1 lets every level pass.
        const int threshold = most - least <= kEvenSpread ? -1 : (most + 3 * least + 2) >> 2;
        for (int x = first; x <= last; ++x) {
            // The run before may have grown into this stretch. Only the part behind it is then
            // measured, and a start beyond x fails the length test.
            const int start = row_.count > 0 ? std::max(x, previousEnd_ + 1) : x;
            while (x <= last && Level(x) > threshold)
                ++x;
            if (x - start >= 2 && x - start <= extent_)
                Offer(GrowRun(start, x - 1));
        }
    }

    Run GrowRun(int first, int last) {
        int sum = 0;
        for (int x = first; x <= last; ++x)
            sum += Level(x);
        Run run{first, last, 0};
        // Each round tries one pixel on either side against a mean taken at its start, and a round
        // that adds none is the last. To the left a pixel may be redder by any amount, to the
        // right it is held to both limits.
        for (int length = 0; length != run.Length();) {
            length = run.Length();
            run.mean = sum / length;
            if (run.first - 1 > previousEnd_ && Continues(At(run.first - 1), At(run.first), run.mean))
                sum += Level(--run.first);
            if (run.last + 1 < view_.width && Continues(At(run.last + 1), At(run.last), run.mean, true))
                sum += Level(++run.last);
        }
        grownEnd_ = std::max(grownEnd_, run.last);
        return run;
    }

    void Offer(const Run& run) {
        const int length = run.Length();
        // A run needs its own length of room on both sides, because RunColourTest reads flanks
        // that long.
        if (length > extent_ || run.first < length || run.last > view_.width - length ||
            !RunSpreadTest(run) || !RunColourTest(run) || !RunNeighbourTest(run))
            return;
        if (row_.count > 0 && run.first - previousEnd_ == 1) {
            RedRun& before = store_.runs[store_.count - 1];
            const int joined = before.length + length;
            // Touching runs that together reach the limit are both given up: with extent_ 20, a
            // stored run of 12 is withdrawn when one of 8 follows it.
            if (joined >= extent_) {
                --store_.count;
                previousEnd_ = --row_.count > 0 ? store_.runs[store_.count - 1].Last() + 1 : 0;
                return;
            }
            before.meanLevel =
                static_cast<uint8_t>((before.meanLevel * before.length + run.mean * length) / joined);
            before.length = static_cast<uint8_t>(joined);
        } else if (store_.count < RunStore::kCapacity) {
            // A run starts as its own link. Its index fits int16_t because kCapacity is 20000.
            store_.runs[store_.count] = {static_cast<int16_t>(store_.count), static_cast<uint16_t>(run.first),
                                         static_cast<uint8_t>(length), static_cast<uint8_t>(run.mean)};
            ++store_.count;
            ++row_.count;
        }
        previousEnd_ = run.last;
    }

    // A pupil has an edge: the run must not fade into something large.
    bool RunSpreadTest(const Run& run) const {
        // Every step compares a pixel with its neighbour and not with the run, so even a slow fade
        // is followed outwards. The test fails once the ends lie extent_ apart.
        int first = run.first, last = run.last;
        while (last - first < extent_ && first - 1 > std::max(0, run.first - extent_) &&
               IsAlike(At(first - 1), At(first), kNearLuma))
            --first;
        while (last - first < extent_ && last + 1 < std::min(view_.width - 1, run.last + extent_) &&
               IsAlike(At(last + 1), At(last), kNearLuma))
            ++last;
        return last - first < extent_;
    }

    int MeanOfFlank(int first, int length) const {
        int sum = 0;
        // Offer admits a run whose right flank ends one past the row: in a width of 100, the run
        // 91 to 95 has the flank 96 to 100. The last pixel is then read twice.
        for (int x = first; x < first + length; ++x)
            sum += SignedRednessLevel(At(std::min(x, view_.width - 1)));
        return sum / length;
    }

    bool RunColourTest(const Run& run) const {
        constexpr int kLeastMean = 37, kFlankMargin = 16;
        const int length = run.Length();
        // Each flank must be at least 16 levels less red: beside a mean of 60, a flank of 44
        // passes and one of 45 does not.
        if (run.mean < kLeastMean || std::max(MeanOfFlank(run.first - length, length),
                                              MeanOfFlank(run.last + 1, length)) > run.mean - kFlankMargin)
            return false;
        Ycc c{};
        for (int x = run.first; x <= run.last; ++x)
            c = {c.y + At(x).y, c.cb + At(x).cb, c.cr + At(x).cr};
        c = {c.y / length, c.cb / length, c.cr / length};
        if (c.cr <= 6 || !LeansToRed(c, 18, 16) || c.y <= 26 || c.y >= 190)
            return false;
        const std::optional<RedTone> tone = RedTone::Of({ToByte(c.y + (c.cr * 45941 >> 15)),
                                                         ToByte(c.y - ((c.cr * 23401 + c.cb * 11277) >> 15)),
                                                         ToByte(c.y + (c.cb * 58065 >> 15))});
        // Purer than a whole pupil needs to be.
        return tone && tone->IsOfPupil() && tone->IsRedEnough(run.mean) &&
               (c.y >= 80 || tone->saturation >= 40) && (c.y >= 64 || tone->saturation > 44) &&
               (c.y >= 48 || tone->saturation >= 50) && (c.y >= 32 || tone->saturation >= 60);
    }

    // Beyond the iris there is neither green, yellow or blue, nor more such red.
    bool RunNeighbourTest(const Run& run) const {
        constexpr int kMostPercent = 120;
        const int length = run.Length();
        int green = 0, yellow = 0, blue = 0, red = 0;
        // The nearest pixels, as many as the run is long, are left out on each side. A run of 10
        // looks at distances 11 to 30, up to 40 pixels in all, and fails when a single kind has
        // more than 12 of them.
        for (int away = length + 1; away <= 3 * length; ++away) {
            for (const int x : {run.first - away, run.last + away}) {
                if (x < 0 || x >= view_.width)
                    continue;
                const Ycc c = At(x);
                green += c.cr < 0 && (10 * c.cr < -c.y || 10 * c.cb < -c.y);
                yellow += 100 * c.cb < -30 * c.y && c.cb < -c.cr;
                blue += c.cr < c.cb && 24 * c.y < 100 * c.cb && c.cb > 7 && c.y > 64;
                red += HasGrowthColor(c) && (run.mean < Level(x) + 8 || Level(x) > 200);
            }
        }
        return std::max({green, yellow, blue, red}) * 100 <= length * kMostPercent;
    }

    const YccPicture& view_;
    const int y_, extent_;
    RunStore& store_;
    RunStore::Row& row_;
    // previousEnd_ stops growth to the left. Its 0 also stands for no run yet, which is why
    // row_.count is asked first where the difference matters.
    int previousEnd_ = 0, grownEnd_ = 0;
};

} // namespace

void FindRunsInRow(const YccPicture& view, int y, int extent, RunStore& store) {
    RowScanner(view, y, extent, store).Scan();
}

} // namespace redeye
